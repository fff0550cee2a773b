#include "objects/widgets/frame_animation.h"

#include <cmath>

#include "gamekit/anime.h"
#include "gamekit/ogg.h"
#include "gamekit/picture.h"
#include "objects/widgets/control_fixture.h"
#include "objects/widgets/lip_sync_animation.h"
#include "sound/sound_system.h"

namespace vn {
namespace {

// Pictures are named by a digit, which is their colour.
Bytes picture(const std::string& name) {
  return gamekit::packPicture({4, 4, std::vector<uint32_t>(16, 0xFF000000u + name[0] - '0')});
}

struct Frames : ControlFixture {
  void load(const char* source) {
    game.make("A.YNG", std::string(asText(gamekit::makeAnimation(source, picture))));
    ASSERT_EQ(set.Load(game.files, host, "A.YNG", false), 0);
  }
  // What is seen in frames of 10 ms: one digit for each 100 ms, '-' for nothing.
  std::string play(int32_t steps, uint32_t frame = 10) {
    std::string result;
    for (uint32_t time = 0; time < steps * 100u; time += frame) {
      tasks.Tick(now());
      if (time % 100 == 50) result += seen(11, 11) ? static_cast<char>('0' + seen(11, 11)) : '-';
      sleepFor(frame);
    }
    return result;
  }
  ImageSet set;
  TaskList tasks;
};

TEST_F(Frames, PlayAGroupAtATime) {
  load("1 100\n2 200 1 1\n\n3 100\n4 100");
  struct Case {
    uint32_t group;
    FrameAnimation::Options options;
    const char* seen;
  };
  const Case cases[] = {{0, {.cycles = -1}, "12212212"},
                        {0, {.cycles = 2}, "122122--"},
                        {0, {.cycles = 0}, "122---"},
                        {0, {.cycles = 0, .endsWithLast = false}, "122222"},
                        {1, {.cycles = 1, .delay = 200}, "--34--"}};
  for (Case each : cases) {
    each.options.offset = {10, 10};
    ASSERT_TRUE(FrameAnimation::Begin(tasks, &stage, &set, each.group, each.options));
    EXPECT_EQ(play(static_cast<int32_t>(strlen(each.seen))), each.seen);
    tasks.Clear();
    EXPECT_TRUE(stage.mainList.entries().empty());
  }
  EXPECT_EQ(FrameAnimation::Begin(tasks, &stage, &set, 2, {}), nullptr);

  FrameAnimation* loop = FrameAnimation::Begin(tasks, &stage, &set, 0, {.cycles = -1, .offset = {10, 10}});
  EXPECT_EQ(play(4), "1221");
  loop->GoOnWithNextGroup(2);
  EXPECT_EQ(play(8), "223434--");
}

TEST_F(Frames, CatchUpAfterAStallOrShowAll) {
  load("1 100\n2 100\n3 100\n4 100");
  for (const bool catchUp : {true, false}) {
    FrameAnimation* task = FrameAnimation::Begin(tasks, &stage, &set, 0, {.cycles = -1, .catchUp = catchUp});
    tasks.Tick(now());
    sleepFor(350);
    tasks.Tick(now());
    EXPECT_EQ(task->frame(), catchUp ? 3 : 1);
    task->Pause(now());
    sleepFor(1000);
    task->Resume(now());
    tasks.Tick(now());
    EXPECT_EQ(task->frame(), catchUp ? 3 : 1);
    tasks.Clear();
  }
}

TEST_F(Frames, EndWhenWhatTheyShowHasGone) {
  load("1 100");
  auto other = std::make_unique<ImageSet>();
  ASSERT_EQ(other->Load(game.files, host, "A.YNG", true), 0);
  FrameAnimation::Begin(tasks, &stage, other.get(), 0, {.cycles = -1});
  play(1);
  other.reset();
  play(1);
  EXPECT_TRUE(tasks.empty() && stage.mainList.entries().empty());
}

TEST_F(Frames, DamagedFilesAreRefused) {
  Bytes data = gamekit::makeAnimation("1 100\n2 100", picture);
  const auto load = [&](const Bytes& bytes) {
    game.make("B.YNG", std::string(asText(bytes)));
    return set.Load(game.files, host, "B.YNG", false);
  };
  for (size_t size = 0; size < data.size(); size += 7) EXPECT_NE(load(Bytes(data.begin(), data.begin() + size)), 0);
  EXPECT_EQ(load(data), 0);
  // Frames without time go round and round; a picture that is not there shows nothing.
  constexpr size_t kFirstFrame = 24;
  for (const size_t frame : {0, 1}) std::fill_n(&data[kFirstFrame + 16 * frame + 4], 4, 0);
  data[kFirstFrame] = 9;
  ASSERT_EQ(load(data), 0);
  ASSERT_TRUE(FrameAnimation::Begin(tasks, &stage, &set, 0, {.cycles = -1}));
  play(1);
  // More groups than the file has ends.
  data[10] = 3;
  EXPECT_EQ(load(data), 6);
  EXPECT_TRUE(set.frames().empty());
}

TEST_F(Frames, MouthsFollowTheVoice) {
  // Half a second of silence, then half a second of a tone.
  std::vector<int16_t> samples(44100);
  for (size_t i = 22050; i < samples.size(); i++) samples[i] = static_cast<int16_t>(20000 * std::sin(i * 0.1));
  game.make("V.OGG", std::string(asText(gamekit::makeOgg(samples, {.rate = 44100, .channels = 1}))));
  SoundSystem system(game.platform->mixer(), game.files);
  StaticSoundBuffer voice(system);
  const auto cells = strip(3);
  DibSurface target;
  target.Create(20, 10, 32, kPlainSurface);
  ImageStrip mouth;
  ASSERT_EQ(mouth.UseSurface(cells.get(), {.cells = 3, .interval = 50, .target = &target, .x = 0}), 0);

  ASSERT_EQ(voice.Load("V.OGG", kSoundOnly), 0);
  voice.Play();
  EXPECT_EQ(LipSyncAnimation::Begin(tasks, &mouth, &voice), nullptr);
  voice.Close();
  ASSERT_EQ(voice.Load("V.OGG", kWithLevels), 0);
  EXPECT_EQ(LipSyncAnimation::Begin(tasks, &mouth, &voice), nullptr);
  voice.Play();
  ASSERT_TRUE(LipSyncAnimation::Begin(tasks, &mouth, &voice));
  std::string seen;
  for (int32_t time = 0; time < 1200; time += 10) {
    tasks.Tick(now());
    if (time % 200 == 100) seen += static_cast<char>('0' + (target.GetPixel(5, 5) & 0xFF));
    sleepFor(10);
  }
  EXPECT_EQ(seen, "113331");
  EXPECT_TRUE(tasks.empty());
}

}  // namespace
}  // namespace vn
