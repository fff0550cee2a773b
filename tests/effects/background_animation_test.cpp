// Sets of pictures that play as a background.
#include "base/bytes.h"
#include "effects/effect_page.h"
#include "effects/layer/bg_anime_effect.h"

namespace vn {
namespace {

// Plays picture sets through the bg_anime effect and reads one pixel to tell which picture is up.
// SetUp saves five plain pictures into the ANIME folder, load() writes a set file that names them
// and reads it into the shared set, and play() starts the effect on that set and ticks once with
// no time so that the first frame is drawn. The tests then move the clock with tick(), give orders
// through control() and put questions through ask(). load() has to come before play(), and no
// effect is left running when a test begins the next one.
class BackgroundAnimations : public EffectPage {
 protected:
  struct Frame {
    int32_t picture, time;
    uint16_t x = 0;
  };
  void SetUp() override {
    EffectPage::SetUp();
    game.make("ANIME/readme.txt");
    for (int i = 0; i < 5; ++i) {
      ASSERT_EQ(picture(size, color(i))->SaveImage(game.images, "ANIME\\P" + std::to_string(i), 0, kBitmapLoader), 0);
    }
  }
  // The factor keeps the colours apart: picture 0 is 0x102030 and picture 4 is 0x5080F0, so no
  // byte overflows into its neighbour and none of them equals the blue 0x0000FF behind.
  static uint32_t color(int picture) { return 0x102030u * static_cast<uint32_t>(picture + 1); }
  // Groups end with {-1, 0}.
  void load(const std::vector<Frame>& frames, const std::vector<std::string>& names = {"P0", "P1", "P2", "P3", "P4"}) {
    ByteWriter file;
    file.text({"YND\0", 4});
    // Separators stand between groups, so there is one group more than separators. A negative
    // picture with another time is a mark and does not count.
    const auto groups = static_cast<uint16_t>(
        1 + std::count_if(frames.begin(), frames.end(), [](const Frame& f) { return f.picture < 0 && f.time == 0; }));
    for (const uint16_t value : {uint16_t{16}, uint16_t{8}, uint16_t{0}, groups, uint16_t{1}, uint16_t{0}}) {
      file.u16(value);
    }
    file.u32(0);
    file.u32(static_cast<uint32_t>(frames.size()));
    for (const Frame& frame : frames) {
      file.i32(frame.picture);
      file.i32(frame.time);
      file.u32(frame.x);
      file.u32(0);
    }
    file.u32(static_cast<uint32_t>(names.size()));
    for (const std::string& name : names) {
      // The length is one more than the characters, for the zero that ends the name: P0 is stored
      // with length 3.
      file.u16(static_cast<uint16_t>(name.size() + 1));
      file.zeroText(name);
      file.u32(0);
    }
    game.make("SEA.YND", std::string(asText(file.data())));
    ASSERT_EQ(set.Load(game.files, "SEA.YND"), 0);
  }
  LayerEffect* play(bool loops = false) {
    LayerEffect* anime = begin("bg_anime", {&set, "ANIME", 0, 0, loops, 1});
    EXPECT_TRUE(anime);
    tick(0);
    return anime;
  }
  int32_t ask(LayerEffect* effect, int32_t question) { return effect->Query(Args(world, {question})); }
  // Tells the group and the frame.
  std::pair<int32_t, int32_t> finish(LayerEffect* effect) {
    std::pair<int32_t, int32_t> place;
    EXPECT_EQ(control(effect, {BgAnimeEffect::kFinish, &place.first, &place.second}), 0);
    return place;
  }
  // Which picture is seen.
  int seen() {
    for (int i = 0; i < 5; ++i) {
      if (pixel(3, 3) == color(i)) return i;
    }
    return -1;
  }

  ImageSetData set;
};

TEST_F(BackgroundAnimations, PlayGroupAfterGroup) {
  for (const bool loops : {false, true}) {
    load({{0, 100}, {1, 50}, {-1, 0}, {2, 100}, {-1, 0}, {3, 100}, {4, 100}});
    LayerEffect* anime = play(loops);
    EXPECT_EQ(anime->GetTag(), 15000);
    std::vector<int> all{seen()};
    for (int i = 0; i < 6; ++i) {
      tick(100);
      all.push_back(seen());
    }
    // Without loops picture 4 stays from the fifth sample on; with loops picture 0 follows it.
    EXPECT_EQ(all, loops ? (std::vector<int>{0, 1, 2, 3, 4, 0, 1}) : (std::vector<int>{0, 1, 2, 3, 4, 4, 4}));
    EXPECT_EQ(ask(anime, BgAnimeEffect::kState), loops);
    EXPECT_EQ(control(anime, {BgAnimeEffect::kStop}), 0);
    EXPECT_EQ(pixel(3, 3), 0x0000FFu);
    tasks.Clear();
    tick(0);
  }
}

TEST_F(BackgroundAnimations, LoopBetweenMarksUntilToldToLeave) {
  constexpr int32_t kMark = 1, kBack = 2;
  // Records are numbered from 0 over the whole file, separators and marks included: the mark is 2,
  // pictures 1 and 2 are records 3 and 4, and the way back is 5.
  load({{0, 100}, {-1, 0}, {-1, kMark}, {1, 100}, {2, 100}, {-1, kBack}, {3, 0}});
  LayerEffect* anime = play();
  EXPECT_EQ(ask(anime, BgAnimeEffect::kLoops), 0);
  EXPECT_EQ(ask(anime, BgAnimeEffect::kNextMark), -1);
  EXPECT_EQ(ask(anime, BgAnimeEffect::kNextGroupWithMark), 1);
  // Play is still in group 0, outside of the loop, so there is nothing to leave and the answer is
  // 3.
  EXPECT_EQ(control(anime, {BgAnimeEffect::kLeaveLoop}), 3);
  for (const int wanted : {1, 2, 1, 2}) {
    tick(100);
    EXPECT_EQ(seen(), wanted);
  }
  // The pictures 1, 2, 1, 2 contain one jump back to the mark.
  EXPECT_EQ(ask(anime, BgAnimeEffect::kLoops), 1);
  EXPECT_EQ(control(anime, {BgAnimeEffect::kPause}), 0);
  // Paused time must not count. If it did, the tick after resuming would already jump back to
  // picture 1, and 3 could not follow 100 later.
  tick(5000);
  EXPECT_EQ(control(anime, {BgAnimeEffect::kResume}), 0);
  tick(0);
  EXPECT_EQ(control(anime, {BgAnimeEffect::kLeaveLoop}), 0);
  tick(100);
  EXPECT_EQ(seen(), 3);
  tick(100000);
  EXPECT_EQ(seen(), 3);  // without a time it stays

  // Group 1, record 4 is {2, 100}, so picture 2 is seen as soon as play goes on. Until then the
  // state is 255.
  EXPECT_EQ(control(anime, {BgAnimeEffect::kSelect, 1, 4}), 0);
  EXPECT_EQ(ask(anime, BgAnimeEffect::kState), 255);
  EXPECT_EQ(control(anime, {BgAnimeEffect::kPlay}), 0);
  EXPECT_EQ(seen(), 2);
}

// Or into the next loop, and whoever selects that frame later sees the same.
TEST_F(BackgroundAnimations, AreLedToTheirEnd) {
  constexpr int32_t kMark = 1, kBack = 2;
  load({{0, 100}, {-1, kMark}, {1, 100}, {2, 100}, {-1, kBack}, {-1, 0}, {3, 100}, {4, 100}});
  LayerEffect* anime = play();
  // Finishing stops at the mark of a loop, record 1 of group 0, and shows the first picture behind
  // it. Within the loop it changes nothing, so the pictures go on in turn.
  EXPECT_EQ(finish(anime), std::pair(0, 1));
  EXPECT_EQ(seen(), 1);
  tick(0);
  for (const int wanted : {2, 1, 2}) {
    tick(100);
    EXPECT_EQ(finish(anime), std::pair(0, 1));
    EXPECT_EQ(seen(), wanted);
  }
  EXPECT_EQ(control(anime, {BgAnimeEffect::kLeaveLoop}), 0);
  // Once the loop may be left, finishing runs through the following group to the last record, 7,
  // which holds picture 4.
  EXPECT_EQ(finish(anime), std::pair(1, 7));
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(seen(), 4);
    tick(100);
  }
  EXPECT_EQ(ask(anime, BgAnimeEffect::kState), BgAnimeEffect::kStopped);
  EXPECT_EQ(finish(anime), std::pair(1, 7));
}

TEST_F(BackgroundAnimations, EndWithAFrameThatStays) {
  load({{0, 100}, {1, 0}, {-1, 0}, {2, 100}});
  for (const bool finished : {false, true}) {
    LayerEffect* anime = play();
    if (finished) {
      // A frame with time 0 is an end of its own: group 1 is not reached, whether the frame is
      // played up to or finished to.
      EXPECT_EQ(finish(anime), std::pair(0, 1));
    }
    for (int i = 0; i < 3; ++i) tick(100);
    EXPECT_EQ(seen(), 1);
    EXPECT_EQ(ask(anime, BgAnimeEffect::kState), BgAnimeEffect::kStopped);
    tasks.Clear();
    tick(0);
  }
}

TEST_F(BackgroundAnimations, PartsLieOverTheFramesBeforeThem) {
  load({{4, 100}, {0, 100}, {1, 100, 6}, {2, 100, 11}});
  for (const bool selected : {false, true}) {
    LayerEffect* anime = play();
    if (selected) {
      EXPECT_EQ(control(anime, {BgAnimeEffect::kStop}), 0);
      // Selecting the last record must also rebuild what the records before it drew, or only
      // picture 2 would be there.
      EXPECT_EQ(control(anime, {BgAnimeEffect::kSelect, 0, 3}), 0);
      EXPECT_EQ(control(anime, {BgAnimeEffect::kPlay}), 0);
    } else {
      finish(anime);
    }
    // The parts begin at 0, 6 and 11, so each probe lies where the next part has not begun yet.
    // Picture 0 hides picture 4 at x 3.
    for (const auto& [x, picture] : {std::pair{3, 0}, {8, 1}, {13, 2}})
      EXPECT_EQ(pixel(x, 3), color(picture)) << selected;
    tasks.Clear();
  }
}

TEST_F(BackgroundAnimations, GoOnWhateverIsResumed) {
  load({{0, 100}, {1, 100}, {2, 100}});
  LayerEffect* anime = play();
  for (int i = 0; i < 3; ++i) {
    // Resuming what is not paused is refused with 3 and must not restart the frame's clock: three
    // ticks of 40 make 120, past the 100 of picture 0.
    EXPECT_EQ(control(anime, {BgAnimeEffect::kResume}), 3);
    tick(40);
  }
  EXPECT_EQ(seen(), 1);
}

TEST_F(BackgroundAnimations, FramesAreLeftOutToKeepTheTime) {
  load({{0, 50}, {1, 50}, {2, 50}, {3, 50}, {4, 50}});
  const AssistFunc skip = effects.GetCallbackAssistFunc("bg_anime");
  for (const bool skips : {false, true}) {
    skip(Args(world, {skips}));
    play();
    tick(160);
    // After 160 with 50 for each frame, skipping lands on 160 / 50 = 3; without it one tick goes
    // one frame further.
    EXPECT_EQ(seen(), skips ? 3 : 1);
    tasks.Clear();
    tick(0);
  }
}

TEST_F(BackgroundAnimations, BadSetsDoNoHarm) {
  constexpr int32_t kMark = 1, kBack = 2, kUnknown = 9;
  load({{0, 10}, {-1, kMark}, {-1, kBack}, {1, 10}});  // a loop without a picture
  play();
  // Going round between the two marks would not end, since no frame there takes time; the tick has
  // to return with picture 0 still up.
  tick(10);
  EXPECT_EQ(seen(), 0);
  tasks.Clear();
  load({{0, 10}, {-1, kUnknown}, {1, 10}});
  play();
  tick(10);
  // An unknown mark ends the effect, and the page shows its background again.
  EXPECT_TRUE(tasks.empty());
  EXPECT_EQ(pixel(3, 3), 0x0000FFu);
  load({{0, 10}, {7, 10}, {1, 10}, {2, 10}}, {"P0", "..\\ANIME\\P1", "NONE"});
  play();
  for (int i = 0; i < 3; ++i) tick(10);
  EXPECT_EQ(seen(), 0);  // no such picture, one outside of the folder, one that is missing
  set.Release();
  tick(10);  // it has its own
  tasks.Clear();
  EXPECT_EQ(pixel(3, 3), 0x0000FFu);
  // The released set is empty now, so a new effect cannot begin with it.
  EXPECT_FALSE(begin("bg_anime", {&set, "ANIME", 0, 0, 0, 1}));
  EXPECT_EQ(code, 1);
}

}  // namespace
}  // namespace vn
