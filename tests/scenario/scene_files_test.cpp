// Scene files: the ways through them, what is unloaded when, damaged files, and the flags that tell what was read.
#include "gamekit/scene.h"
#include "scenario/game_fixture.h"
#include "scenario/nvs/tob_file.h"

namespace vn {
namespace {

// Offers two sorts of files: make builds real scenes from source, while makeFiles writes tiny ones
// by hand whose places can be counted.
class SceneFiles : public testing::Test {
 protected:
  SceneFiles() { files.SetFolder("SCRIPT"); }

  // Keeps the built scene as well, since makeList and the damage test need its data.
  void make(const std::string& name, const std::string& source) {
    gamekit::ScriptProject project;
    scenes[name] = gamekit::makeScene(project, name, source);
    game.make("SCRIPT/" + name + ".TOB", std::string(asText(scenes[name].data)));
  }
  // Lists the scenes made so far, so it has to be called again after another make.
  void makeList() { game.make("SCRIPT/NVS_INIT.DAT", std::string(asText(gamekit::sceneList(scenes)))); }
  // The text at a place of the current file.
  std::string at(Address place) {
    // Address 0 is how a failed call, jump or return shows. Other places must lie in the current
    // file, because the length is taken from that file's end; the callers change the file inside
    // the argument, before this runs.
    if (!place) return "nowhere";
    const std::string_view text(reinterpret_cast<const char*>(game.world->memory.base() + place), files.end() - place);
    return std::string(text.substr(0, std::min(text.find('\n'), text.size())));
  }
  // Each file is its name, and "-x" behind its label x.
  void makeFiles(std::initializer_list<std::string> names) {
    for (const std::string& name : names) {
      ByteWriter file;
      file.text("TOB0");
      file.u32(8 + 7);
      file.u32(1);
      file.u8(6);
      file.zeroText("x");
      // The label lies behind the name and its line break: for "A" at 2, where "-x" begins.
      file.u32(static_cast<uint32_t>(name.size()) + 1);
      file.u32(8);
      file.u32(0);
      file.text(name + "\n-x");
      game.make("SCRIPT/" + name + ".TOB", std::string(asText(file.data())));
    }
  }

  // Must stand before `files`, which is built from it.
  GameFixture game;
  TobFile files{*game.game};
  std::map<std::string, gamekit::SceneFile> scenes;
};

TEST_F(SceneFiles, CallsAndReturns) {
  makeFiles({"A", "B", "C"});
  // The codes tell a missing file, 2, from a second start while a file is running, 1.
  EXPECT_EQ(files.Start("NONE"), 2);
  EXPECT_EQ(files.Start("A"), 0);
  EXPECT_EQ(files.Start("B"), 1);
  EXPECT_EQ(files.Preload("c"), 0);

  files.cursor += 1;
  // The new place is put into `cursor` each time, because the next call remembers the cursor as
  // its way back.
  EXPECT_EQ(at(files.cursor = files.Call({.file = "C", .label = "x"})), "-x");  // kept
  EXPECT_EQ(at(files.cursor = files.Call({.file = "b"})), "B");                 // loaded for the call
  EXPECT_EQ(at(files.cursor = files.Call({.offset = 2})), "-x");
  // C is still waiting for a return, so it may not go: 3.
  EXPECT_EQ(files.Unload("C"), 3);
  EXPECT_EQ(at(files.cursor = files.Return({})), "B");
  EXPECT_EQ(at(files.cursor = files.Return({})), "-x");
  // The name stays as it was written when the file was loaded, here in lower case by Preload.
  EXPECT_EQ(files.name(), "c");
  EXPECT_EQ(at(files.cursor = files.Return({.label = "x"})), "-x");  // elsewhere than the call
  EXPECT_EQ(files.name(), "A");
  // The three calls are used up, so there is no way back.
  EXPECT_EQ(files.Return({}), 0u);
  EXPECT_EQ(files.Unload(""), 0);
  EXPECT_EQ(files.Unload(""), 1);

  EXPECT_EQ(at(files.Jump({.file = "B"})), "B");
  EXPECT_EQ(files.Jump({.file = "NONE"}), 0u);
  // A jump that fails leaves the current file as it was.
  EXPECT_EQ(files.name(), "B");
  EXPECT_EQ(files.Call({.label = "y"}), 0u);
  EXPECT_EQ(files.Call({.offset = 99}), 0u);
}

TEST_F(SceneFiles, ACalledPartMayGoOnInAnotherFile) {
  makeFiles({"A", "B", "C"});
  files.Start("A");
  files.cursor += 1;
  files.cursor = files.Call({.label = "x"});
  for (const char* name : {"B", "C"}) EXPECT_EQ(at(files.cursor = files.Jump({.file = name})), name);
  // A jump replaces the running file but not the remembered call, so one return leads past C and B
  // to A. The cursor was one behind the beginning of "A\n-x", at the line break, and so the text
  // there is empty.
  EXPECT_EQ(at(files.Return({})), "");
  EXPECT_EQ(files.name(), "A");
}

TEST_F(SceneFiles, KeepsItsPlacesWhenFilesAreUnloaded) {
  makeFiles({"A", "B", "C", "D"});
  files.Start("A");
  for (const char* name : {"B", "C", "D"}) files.Preload(name);
  files.cursor = files.Call({.file = "D"});
  files.cursor = files.Call({.file = "C"});
  // B was loaded before C and D. Taking it out must not shift what the current file and the
  // remembered call refer to.
  EXPECT_EQ(files.Unload("B"), 0);
  EXPECT_EQ(files.Unload("B"), 2);
  EXPECT_EQ(files.name(), "C");
  files.Return({});
  EXPECT_EQ(files.name(), "D");
}

TEST_F(SceneFiles, RefusesEndlessCalls) {
  makeFiles({"A"});
  files.Start("A");
  // The limit itself is still allowed; one call more gives 0 and leaves the earlier ones intact,
  // as the return shows.
  for (size_t i = 0; i < TobFile::kDeepestCall; ++i) EXPECT_NE(files.Call({.offset = 1}), 0u);
  EXPECT_EQ(files.Call({.offset = 1}), 0u);
  EXPECT_NE(files.Return({}), 0u);
}

TEST_F(SceneFiles, KeepsAFileOnce) {
  makeFiles({"A", "B", "C"});
  files.Start("A");
  for (const char* name : {"B", "C", "b", "B"}) EXPECT_EQ(files.Preload(name), 0);
  // Three preloads of B in two spellings need one Unload. The next finds nothing but A and gives
  // 1, whereas above it was 2 with other files loaded.
  EXPECT_EQ(files.Unload("B") + files.Unload("C"), 0);
  EXPECT_EQ(files.Unload("B"), 1);

  // Earlier versions kept one as often as a scene asked for it, and so it stands in their saves.
  constexpr uint32_t kOften = 3000;
  ByteWriter saved;
  const auto name = [&](const char* text) { saved.u16(2), saved.zeroText(text); };
  saved.u32(1), name("A");
  // C is number 0 and the copies of B are 1 to 3000.
  saved.u32(kOften + 1), name("C");
  for (uint32_t i = 0; i < kOften; ++i) name("B");
  // The call comes from number 3000, the last copy. When the copies are made into one, this number
  // has to follow, or the return would lead nowhere.
  saved.u32(1), saved.i32(kOften), saved.u32(1);  // B calls C
  // The current file is number 0, C, at its beginning.
  saved.i32(0), saved.u32(0);
  ByteReader from(saved.data());
  int code = -1;
  std::unique_ptr<TobFile::Saved> state = files.ReadState(from, code);
  ASSERT_EQ(code, 0);
  files.Take(std::move(state));
  EXPECT_EQ(files.name(), "C");
  files.Return({});
  EXPECT_EQ(files.name(), "B");
  EXPECT_EQ(files.Unload("C"), 0);
  // B is the current file after the return and cannot be unloaded.
  EXPECT_EQ(files.Unload(""), 3);
}

TEST_F(SceneFiles, SavesAndLoadsItsState) {
  makeFiles({"A", "B", "C"});
  files.Start("A");
  files.Preload("C");
  files.cursor = files.Call({.file = "C"});
  files.cursor = files.Call({.file = "B", .label = "x"});
  ByteWriter saved;
  EXPECT_EQ(files.SaveState(saved, files.cursor), 0);
  // Marks where the state ends and the traces begin, so that the loop below damages the state
  // alone.
  const size_t size = saved.position();
  files.SaveTraces(saved, files.cursor);

  TobFile other(*game.game);
  // The separator at the end and its absence in the fixture must lead to the same folder.
  other.SetFolder("SCRIPT\\");
  ByteWriter none;
  EXPECT_EQ(other.SaveState(none, 0), 1);
  ByteReader from(saved.data());
  int code = -1;
  int32_t message = -1;
  std::unique_ptr<TobFile::Saved> state = other.ReadState(from, code);
  EXPECT_EQ(code, 0);
  state->ReadTraces(from);
  // The sum of the file is the same as when it was saved, so the saved place can be used
  // unchanged. The traces are read before this, and Take comes last because it consumes the state.
  EXPECT_EQ(state->GoOn(files.sum(), true, {}, message), TobFile::Saved::Place::kSame);
  other.Take(std::move(state));
  EXPECT_TRUE(from.atEnd());
  EXPECT_EQ(other.name(), "B");
  EXPECT_EQ(other.cursor, other.begin() + 2);
  other.Return({});
  EXPECT_EQ(other.name(), "C");

  // Damaged states are refused wherever the damage is, or lead to a place that is there.
  for (size_t i = 0; i < size; ++i) {
    Bytes damaged = saved.data();
    // Changes one bit of one byte a round. A state that can still be read must at least end with
    // its cursor inside the file.
    damaged[i] ^= 0x80;
    ByteReader bad(damaged);
    if (std::unique_ptr<TobFile::Saved> read = other.ReadState(bad, code)) {
      read->GoOn(files.sum(), true, {}, message);
      other.Take(std::move(read));
      EXPECT_LE(other.cursor, other.end());
    } else {
      EXPECT_NE(code, 0);
    }
    // A state cut short is refused at every length with the same code.
    ByteReader cut(ByteView(saved.data()).first(i));
    EXPECT_EQ(other.ReadState(cut, code), nullptr);
    EXPECT_EQ(code, 1);
  }
}

TEST_F(SceneFiles, RefusesDamagedFiles) {
  make("GOOD", "*a\nテキスト\n\n*b\nつづき");
  const Bytes good = scenes["GOOD"].data;
  // Goes through the file twice a byte: once cut off before it, once with the byte inverted.
  for (size_t i = 0; i < good.size(); ++i) {
    for (const bool cut : {false, true}) {
      Bytes bad = good;
      if (cut)
        bad.resize(i);
      else
        bad[i] ^= 0xFF;
      game.make("SCRIPT/BAD.TOB", std::string(asText(bad)));
      // Made anew each round, since one that already runs a file would answer Start with 1.
      TobFile file(*game.game);
      file.SetFolder("SCRIPT");
      if (file.Start("BAD") != 0) continue;
      // A damaged file that is accepted must also bear a search for a label and a look into its
      // table.
      file.Call({.label = "a"});
      file.GetTableEntry(0);
      EXPECT_LE(file.begin(), file.end());
    }
  }
}

TEST_F(SceneFiles, RemembersWhatWasRead) {
  make("ONE", "あ\n\nい\n\n? はい\n? いいえ");
  make("TWO", "う");
  EXPECT_EQ(files.flags.LoadFlagTable("SCRIPT\\NVS_INIT.DAT"), 1);
  files.Start("ONE");
  // Without a list there are no flags for the scene, and setting one gives -1.
  EXPECT_EQ(files.flags.SetFlag(0), -1);
  files.ClearBlocks();

  makeList();
  EXPECT_EQ(files.flags.LoadFlagTable("SCRIPT\\NVS_INIT.DAT"), 0);
  // Written only so that the folder exists when the records are saved.
  game.make("SAVE/OTHER.DAT", "");
  files.flags.SetRecordFile("SAVE\\TEXT_LOG.DAT");
  EXPECT_EQ(files.flags.LoadRecords(), 1);
  make("EMPTY", "[SetBgColor 0, 0]");
  makeList();
  SceneFlags all(game.files);
  all.LoadFlagTable("SCRIPT\\NVS_INIT.DAT");
  // Five flags in ONE and one in TWO; the loop asserts that all are not yet set before it fills
  // either.
  for (const auto& [name, flags] : {std::pair("ONE", 5), std::pair("TWO", 1)}) {
    EXPECT_FALSE(all.FlagsAllSet(""));
    all.setCurrent(all.find(name));
    for (int i = 0; i < flags; ++i) all.SetFlag(i);
  }
  EXPECT_TRUE(all.FlagsAllSet("")) << "a scene without texts has none that is unread";
  makeFiles({"THREE"});
  // THREE was made after the list and is not in it, which the start reports with 4.
  EXPECT_EQ(files.Start("THREE"), 4);
  files.Start("one");
  EXPECT_EQ(files.flags.GetFlagCount("One"), 5u);  // two pages, a choice with its two answers
  EXPECT_EQ(files.flags.GetFlagCount(""), 6u);
  EXPECT_EQ(files.flags.SetFlag(1), 0);
  // With five flags the last number is 4, so 5 is refused.
  EXPECT_EQ(files.flags.SetFlag(5), 2);
  EXPECT_TRUE(files.flags.TestFlag(1));
  EXPECT_FALSE(files.flags.TestFlag(0));
  EXPECT_FALSE(files.flags.TestFlag(-1));
  EXPECT_EQ(files.flags.SaveRecords(), 0);

  // A scene with other texts begins anew, the others keep theirs.
  TobFile later(*game.game);
  later.SetFolder("SCRIPT");
  later.flags.LoadFlagTable("SCRIPT\\NVS_INIT.DAT");
  // A second object reads the saved records, so what it counts has come through the file.
  EXPECT_EQ(later.flags.LoadRecords("SAVE\\TEXT_LOG.DAT"), 0);
  EXPECT_EQ(later.flags.CountSetFlags("ONE"), 1u);
  EXPECT_FALSE(later.flags.FlagsAllSet(""));
  // The scene's text is now another one, and the mark saved for the old text must not be given to
  // it.
  make("ONE", "あ");
  makeList();
  later.flags.LoadFlagTable("SCRIPT\\NVS_INIT.DAT");
  later.flags.LoadRecords("SAVE\\TEXT_LOG.DAT");
  EXPECT_EQ(later.flags.CountSetFlags(""), 0u);

  game.make("SAVE/TEXT_LOG.DAT", "QTRG damaged");
  // A damaged record file is not thrown away: its contents are kept under a name with .BAD added.
  EXPECT_EQ(later.flags.LoadRecords("SAVE\\TEXT_LOG.DAT"), 2);
  EXPECT_EQ(game.textOf("SAVE/TEXT_LOG.DAT.BAD"), "QTRG damaged");
}

}  // namespace
}  // namespace vn
