// The bytes of a scene in a save: the scene files and the place in them, the records as they lie, the history, the
// sounds that loop, the title, and behind a length what the player has before him. docs/save_files.md lists them.
#include "scenario/nvs/saved_scene.h"

#include "base/text.h"
#include "objects/windows/choice_menu.h"
#include "platform/encoding.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {

namespace {

// The records in their order; `visit` reads or writes each.
template <class State, class Visit>
void forRecords(State& state, Visit visit) {
  visit(state.run);
  for (auto& each : state.backgrounds) visit(each);
  for (auto& each : state.sprites1) visit(each);
  for (auto& each : state.sprites0) visit(each);
  for (auto& each : state.sprites2) visit(each);
  visit(state.window);
}

void writeText(ByteWriter& to, const GatheredText& text) {
  to.u32(static_cast<uint32_t>(text.text.size()));
  if (text.text.empty()) return;
  to.text(text.text);
  to.shortText(text.speaker.view());
  to.shortText(text.voice.view());
}
void readText(ByteReader& from, GatheredText& text) {
  text.text = asText(from.bytes(from.u32()));
  if (text.text.empty()) return;
  text.speaker = from.shortText();
  text.voice = from.shortText();
}

void writeLoop(ByteWriter& to, const SceneSounds::Loop& loop) {
  constexpr size_t kLongest = 253;
  const bool kept = !loop.file.empty() && loop.file.size() <= kLongest;
  to.u8(static_cast<uint8_t>(kept ? loop.file.size() + 2 : 0));
  if (!kept) return;
  to.zeroText(loop.file);
  to.u8(loop.streamed);
}
void readLoop(ByteReader& from, SceneSounds::Loop& loop) {
  const uint8_t size = from.u8();
  if (size == 0) return;
  loop.file = from.fixedText(size - 1u);
  loop.streamed = from.u8() != 0;
}

void writeChoices(ByteWriter& to, const ChoiceMenu& menu) {
  const std::vector<ChoiceItem>& choices = menu.items();
  to.u8(static_cast<uint8_t>(choices.size()));
  if (choices.empty()) return;
  to.i32(menu.targets.marks ? static_cast<int32_t>(menu.targets.firstMark) : -1);
  for (const ChoiceItem& choice : choices) {
    to.i32(choice.value);
    to.u8(choice.disabled);
    to.shortText(choice.text);
  }
}
void readChoices(ByteReader& from, SavedScene& scene) {
  int count = from.u8();
  if (count == 0) return;
  scene.firstMark = from.i32();
  for (; count > 0 && from.ok(); --count) {
    ChoiceItem& choice = scene.choices.emplace_back();
    choice.value = from.i32();
    choice.disabled = from.u8() != 0;
    choice.text = from.shortText();
  }
}

SceneSteps sentencesOf(std::string_view page) {
  SceneSteps sentences;
  for (const std::string_view text : SceneInterpreter::TextsOf(page)) {
    const SceneSteps more = StepsOfText(text);
    sentences.insert(sentences.end(), more.begin(), more.end());
  }
  return sentences;
}

// The history, as far as there is one, and the page in the window, which is its last one.
Surroundings whatWasRead(const SavedScene& scene) {
  Surroundings read;
  const SceneSteps page = sentencesOf(scene.page.text);
  for (int i = 0; i < scene.backlog.size(); ++i) {
    const auto* text = std::get_if<BacklogList::TextBlock>(&scene.backlog.GetEntry(i)->data);
    if (!text) continue;
    const SceneSteps more = sentencesOf(text->text);
    read.before.insert(read.before.end(), more.begin(), more.end());
  }
  if (read.before.empty()) read.before = page;
  constexpr size_t kMost = PlaceTrace::kAround;
  if (read.before.size() > kMost) read.before.erase(read.before.begin(), read.before.end() - kMost);
  read.own = page.size();
  return read;
}

}  // namespace

int NvsScene::WriteSavedState(ByteWriter& to, bool withHistory) {
  constexpr int kNothingRuns = 2;
  if (files.SaveState(to, interpreter.place()) != 0 || !windows.created()) return kNothingRuns;
  // Scripts may have begun the music, and it may have ended.
  const bool once = !game.channels.currentBgm().looped;
  state.run.musicNumber = once && !game.channels.IsBgmPlaying() ? 0 : game.musicNumber;
  state.run.musicOnce = once;
  forRecords(state, [&](const auto& record) { to.write(record); });
  withHistory = withHistory && backlog.size() > 0;
  to.u8(withHistory);
  if (withHistory) backlog.WriteStream(to);
  for (const SceneSounds::Loop& loop : sounds.loops()) writeLoop(to, loop);
  to.shortText(state.title.view());

  const size_t sizeAt = to.position();
  to.u32(0);
  writeChoices(to, windows.choices());
  const NvsTextWindow& message = windows.message();
  GatheredText page{.text = message.pageText(), .speaker = {}, .voice = {}};
  page.speaker = message.speaker();
  page.voice = message.voice();
  writeText(to, page);
  to.u32(files.sum());
  to.u8(interpreter.waits());
  writeText(to, interpreter.gathered);
  for (const int page : {0, 1}) to.write(layers.background(page).viewBefore);
  files.SaveTraces(to, interpreter.place());
  to.patch(sizeAt, static_cast<uint32_t>(to.position() - sizeAt - 4));
  return 0;
}

// Without embedded commands, and without the blanks that indent lines. Of a page that is longer than the window, what
// is seen, by which the player knows the place again.
std::string NvsScene::GetSaveMessageText() {
  constexpr uint16_t kWideBlank = 0x8140;
  const NvsTextWindow& message = windows.message();
  std::string text;
  size_t unseen = message.shownFrom();
  for (std::string_view left = message.pageText(); const size_t length = characterLength(left, 0);) {
    const bool command = left.starts_with(std::string_view("\0[", 2));
    if (left[0] == '\0' && !command) break;
    if (!command && unseen == 0 && characterAt(left, 0) != kWideBlank) text += left.substr(0, length);
    if (!command) unseen -= std::min(unseen, length);
    left.remove_prefix(command ? 2 : length);
    if (command) SceneInterpreter::SkipDeferred(left);
  }
  if (text.empty() || message.speaker().empty()) return text;
  return sjis("【") + std::string(message.speaker()) + sjis("】") + "\n" + text;
}

std::unique_ptr<SavedScene> NvsScene::ReadSavedState(ByteReader& from, bool withHistory, int& code) const {
  constexpr int kFilesFailed = 1, kHistoryFailed = 2;
  auto saved = std::make_unique<SavedScene>();
  const auto refuse = [&](int why) {
    code = why;
    return nullptr;
  };
  saved->files = files.ReadState(from, code);
  if (!saved->files) return refuse(kFilesFailed);
  forRecords(saved->state, [&]<class Record>(Record& record) { record = from.read<Record>(); });
  saved->backlog.SetCapacity(backlog.capacity());
  if (from.u8() != 0 && !saved->backlog.ReadStream(from, withHistory)) return refuse(kHistoryFailed);
  for (SceneSounds::Loop& loop : saved->loops) readLoop(from, loop);
  saved->state.title = from.shortText();

  ByteReader extension(from.bytes(from.u32()));
  readChoices(extension, *saved);
  readText(extension, saved->page);
  if (!from.ok() || !extension.ok()) return refuse(kFilesFailed);
  const uint32_t sum = extension.u32();
  const bool waits = extension.u8() != 0;
  readText(extension, saved->gathered);
  for (RecordedView& view : saved->viewsBefore) view = extension.read<RecordedView>();
  const bool whole = extension.ok();  // the first version's saves end before
  if (whole && !extension.atEnd()) saved->files->ReadTraces(extension);
  RunRecord& run = saved->state.run;
  const bool onPage = run.waiting || !saved->choices.empty();
  const TobFile::Saved::Place place = saved->files->GoOn(whole ? sum : 0, onPage, whatWasRead(*saved), run.messageId);
  if (place == TobFile::Saved::Place::kNowhere) return refuse(kFilesFailed);
  if (place == TobFile::Saved::Place::kSame) {
    saved->resume = waits ? SceneResume::kWait : SceneResume::kText;
    return saved;
  }
  // What the player had before him is gone, or built anew.
  const bool page = place == TobFile::Saved::Place::kMessage || place == TobFile::Saved::Place::kQuestion;
  if (place != TobFile::Saved::Place::kText) saved->gathered = {};
  if (place != TobFile::Saved::Place::kQuestion) saved->choices.clear();
  saved->resume = page ? SceneResume::kReread : SceneResume::kText;
  run.waiting = page;
  run.choosing = !saved->choices.empty();
  return saved;
}

void NvsScene::Take(std::unique_ptr<SavedScene> saved) {
  EndScene();
  files.Take(std::move(saved->files));
  state = saved->state;
  backlog = std::move(saved->backlog);
  interpreter.gathered = std::move(saved->gathered);
  loaded_ = std::move(saved);
}

}  // namespace vn
