/*
 * Checks SoundChannelManager from outside, by its return codes, its state and the sound that comes
 * out of it. The fixture puts three tones of different pitch among the game's files, and the tests
 * play them as music or load them into channels. They move time on with frames() or heardIn(),
 * which also advance the fades held in tasks; heardIn() hands back the samples of that stretch,
 * for loudness() or share() to measure. A test starts with a new manager, but its later steps
 * build on the volumes, pauses and music its earlier ones left, so their order matters.
 */
#include "sound/sound_channel_manager.h"

#include <gtest/gtest.h>

#include "sound/sound_fixture.h"

namespace vn {
namespace {

// The music lasts 20 s and the effect 1 s, so a test can wait for the effect to end while the
// music still plays. The manager is built from the base's sound before the constructor body runs,
// which is why the body can already set its channel count.
struct ChannelManagerTest : SoundFixture {
  ChannelManagerTest() {
    make("BGM/A.OGG", tone(kStereo, 20000, 440));
    make("BGM/B.OGG", tone(kStereo, 20000, 660));
    make("se.ogg", tone(kStereo, 1000, 880));
    manager.SetChannelCount(8);
  }
  // Of one frequency alone, where 1 is a tone: both music and a voice can be measured while they play.
  static double share(const Samples& heard, double frequency, uint32_t fromMs, uint32_t milliseconds = 50) {
    // Correlates the first channel of the stereo pairs with a cosine and a sine, so the phase of
    // the tone does not matter. In the usual 50 ms, 440, 660 and 880 Hz make 22, 33 and 44 whole
    // cycles, so none of them leaks into the measure of another; a window that cuts a cycle would
    // lose that. An amplitude of 16384 gives 1.
    double real = 0, imaginary = 0;
    const size_t first = size_t{fromMs} * 441 / 10, count = size_t{milliseconds} * 441 / 10;
    for (size_t i = first; i < first + count; ++i) {
      const double angle = 2 * 3.14159265358979 * frequency * double(i) / 44100;
      real += heard.at(2 * i) * std::cos(angle);
      imaginary += heard.at(2 * i) * std::sin(angle);
    }
    return 2 * std::hypot(real, imaginary) / double(count) / 16384;
  }

  const BgmRequest a{"BGM\\A.OGG", "", true}, b{"BGM\\B.OGG", "", true};
  SoundChannelManager manager{sound};
};

TEST_F(ChannelManagerTest, PlaysMusicByName) {
  EXPECT_EQ(manager.PlayBgm({"", "", true}), 1);
  EXPECT_GT(manager.PlayBgm({"missing.ogg", "", true}), 0);
  EXPECT_EQ(manager.PlayBgm(a), 0);
  frames(500);
  // Case does not count in names, and music that already plays is left alone: the position stays
  // at 500 instead of going back to 0.
  EXPECT_EQ(manager.PlayBgm({"bgm\\a.ogg", "", true}), -1);
  EXPECT_EQ(manager.currentBgm().buffer.GetPositionMs(), 500);
  // The same main file with another intro is a different request, so it starts from the beginning.
  EXPECT_EQ(manager.PlayBgm({"BGM\\A.OGG", "BGM\\B.OGG", true}), 0);
  EXPECT_EQ(manager.currentBgm().buffer.GetPositionMs(), 0);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  manager.StopBgm();
  EXPECT_EQ(manager.IsBgmPlaying(), 0);
  EXPECT_TRUE(manager.currentBgm().mainName.empty());
}

TEST_F(ChannelManagerTest, SwitchesStopAndBringBack) {
  manager.SetBgmEnable(false, false);
  // Refused with -2, yet remembered: switching music on starts it without a second PlayBgm.
  EXPECT_EQ(manager.PlayBgm(a), -2);
  EXPECT_EQ(manager.SetBgmEnable(true, false), 0);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  frames(500);
  // Switching off and on must not lift a pause. Only ResumeBgm does here, and it goes on from
  // where the music stood.
  manager.PauseBgm();
  manager.SetBgmEnable(false, false);
  manager.SetBgmEnable(true, false);
  EXPECT_EQ(manager.IsBgmPlaying(), 0);
  manager.ResumeBgm();
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  EXPECT_GE(manager.currentBgm().buffer.GetPositionMs(), 500);
  manager.ResumeBgm();  // one too many must not keep the music off
  manager.SetBgmEnable(false, false);
  manager.SetBgmEnable(true, false);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);

  // Channel 0 is to loop and channel 1 to play once. Both calls return -1 while their kind is off,
  // but the loop is remembered and starts when the kind is switched on.
  manager.LoadChannel(0, "se.ogg", 0, false);
  manager.LoadChannel(1, "se.ogg", 0, true);
  manager.SetKindMaskEnable(false, 1, false, false);
  EXPECT_EQ(manager.PlayChannel(0, true), -1);
  EXPECT_EQ(manager.PlayChannel(1, false), -1);
  manager.SetKindMaskEnable(true, 1, false, false);
  EXPECT_TRUE(manager.IsChannelPlaying(0));
  EXPECT_FALSE(manager.IsChannelPlaying(1));  // a one-shot's time has passed

  manager.PlayChannel(1, false);
  // With true as its second argument the master switch spares the one-shot and stops only the
  // music and the loop, which both come back afterwards.
  manager.SetMasterEnable(false, true);
  EXPECT_EQ(manager.IsBgmPlaying(), 0);
  EXPECT_FALSE(manager.IsChannelPlaying(0));
  EXPECT_TRUE(manager.IsChannelPlaying(1));
  manager.SetMasterEnable(true, true);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  EXPECT_TRUE(manager.IsChannelPlaying(0));

  manager.SetChannelKind(2, 3);  // a mixed kind: the loop argument stands in for the switch
  manager.LoadChannel(2, "se.ogg", 0, false);
  EXPECT_EQ(manager.PlayChannel(2, false), -1);
  EXPECT_EQ(manager.PlayChannel(2, true), 0);
}

// Pauses and the player's switch in every order: heard is what is on and not paused.
TEST_F(ChannelManagerTest, PausedMusicComesBack) {
  manager.PlayBgm(a);
  bool paused = false, on = true;
  // Besides the plain cases, the string resumes while music is off ("p-r+") and pauses while it is
  // off ("-p+r"). The two flags are a model of what should be heard, compared after each step.
  for (const char step : std::string("p-+rp-r+-p+r-+p-r+")) {
    if (step == 'p') manager.PauseBgm(), paused = true;
    if (step == 'r') manager.ResumeBgm(), paused = false;
    if (step == '-' || step == '+') manager.SetBgmEnable(on = step == '+', false);
    frames(50);
    ASSERT_EQ(manager.IsBgmPlaying(), on && !paused) << step;
  }
}

TEST_F(ChannelManagerTest, VolumesMultiply) {
  const auto volume = [&](int index) { return manager.GetChannel(index)->active->GetVolume(); };
  manager.SetChannelKind(1, 2);
  manager.SetChannelKind(2, 4);
  // Kinds are single bits, while loadLevel is counted from 0: index 1 belongs to kind 2, and so to
  // channel 1.
  manager.loadLevel[1] = 128;
  for (int i = 0; i < 3; ++i) EXPECT_EQ(manager.LoadChannel(i, "se.ogg", 0, false), 0);
  EXPECT_EQ(std::tuple(volume(0), volume(1), volume(2)), std::tuple(256, 128, 256));
  manager.SetFlaggedVolume(128);
  EXPECT_EQ(std::tuple(volume(0), volume(1), volume(2)), std::tuple(256, 128, 128));
  // Halves all three, from 256, 128, 128 to 128, 64, 64. Channel 0 then gets 50 percent of its
  // 128, which makes 64; the -1 leaves its other value as it was.
  manager.SetVolume(128, false);
  manager.SetChannelVolume(0, 50, -1);
  EXPECT_EQ(std::tuple(volume(0), volume(1), volume(2)), std::tuple(64, 64, 64));
  manager.PlayChannel(0, true);
  manager.SetVolume(256, true);  // long sounds of kind 1 only
  EXPECT_EQ(std::tuple(volume(0), volume(1), volume(2)), std::tuple(128, 64, 64));
  // The mask 6 takes in kinds 2 and 4. The new level replaces the 128 of channel 1, and the
  // overall 256 set just before now counts for both: channel 1 has 64, and channel 2, with its
  // flagged volume, 64 * 128 / 256 = 32.
  manager.SetKindLevel(64, false, 6);
  EXPECT_EQ(std::tuple(volume(0), volume(1), volume(2)), std::tuple(128, 64, 32));
  manager.PlayBgm(a);
  // Percent and level multiply: 256 * 50 / 100 * 128 / 256 = 64.
  manager.SetBgmVolume(50, 128, true);
  EXPECT_EQ(manager.currentBgm().buffer.GetVolume(), 64);
}

TEST_F(ChannelManagerTest, ChannelsComeAndGo) {
  // Eight channels have the indexes 0 to 7, so 8 is the first one refused.
  EXPECT_EQ(manager.LoadChannel(8, "se.ogg", 0, false), 1);
  EXPECT_EQ(manager.LoadChannel(0, "missing.ogg", 0, true), 2);
  manager.LoadChannel(0, "se.ogg", 0, false);
  manager.LoadChannel(5, "se.ogg", 0, true);
  manager.PlayChannel(0, true);
  manager.PlayChannel(5, true);
  // The fade is still in tasks when its channel is removed, and the next frames run it. It must
  // cope with the missing channel, while channel 0 plays on.
  EXPECT_EQ(manager.FadeOutChannel(tasks, 500, 5), 0);
  EXPECT_EQ(manager.SetChannelCount(2), 0);
  frames(50);
  EXPECT_TRUE(manager.IsChannelPlaying(0));
  EXPECT_EQ(manager.GetChannel(5), nullptr);
  EXPECT_EQ(manager.SetChannelCount(2), 0);
  EXPECT_EQ(manager.SetChannelCount(0), 1);
  EXPECT_EQ(manager.SetChannelCount(0x7FFFFFFF), 2);
  EXPECT_EQ(manager.SetChannelKind(0, 8), 2);
}

TEST_F(ChannelManagerTest, MusicFades) {
  EXPECT_EQ(manager.FadeOutBgm(tasks, 1000), -1);
  manager.SetBgmVolume(80, -1, true);
  EXPECT_EQ(manager.FadeInBgm(tasks, 1000, a), 0);
  EXPECT_EQ(manager.GetBgmFadeState(), 2);
  Samples heard = heardIn(1100);
  // The fade climbs to the set volume of 80 percent, not to full: at 500 ms 0.8 * 500 / 1000 = 0.4
  // is expected.
  for (uint32_t ms = 100; ms < 1000; ms += 200) EXPECT_NEAR(loudness(heard, ms + 7, 50), 0.8 * ms / 1000, 0.015) << ms;
  EXPECT_EQ(manager.GetBgmFadeState(), 0);
  EXPECT_EQ(manager.FadeBgmVolume(tasks, 40, 500), 0);
  heard = heardIn(600);
  EXPECT_NEAR(loudness(heard, 257, 50), 0.6, 0.015);
  EXPECT_NEAR(loudness(heard, 550, 50), 0.4, 0.01);
  EXPECT_EQ(manager.FadeOutBgm(tasks, 1000), 0);
  frames(1050);
  EXPECT_EQ(manager.IsBgmPlaying(), 0);
  // Fading out ends in a stop but keeps the set volume, so the next music is not silent.
  EXPECT_EQ(manager.currentBgm().volume, 40);

  // An old fade-out, on whichever list, must not stop the new music.
  TaskList others;
  manager.PlayBgm(a);
  manager.FadeOutBgm(others, 500);
  manager.PlayBgm(b);
  // These frames do not tick others, so the fade-out of 500 ms is long overdue when it is ticked
  // below, with b already playing.
  frames(1000);
  others.Tick(now());
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  EXPECT_EQ(manager.currentBgm().volume, 40);
}

TEST_F(ChannelManagerTest, CrossFades) {
  manager.PlayBgm(a);
  frames(100);
  EXPECT_EQ(manager.CrossFadeBgm(tasks, 2000, 500, a, -1), -1);
  EXPECT_EQ(manager.CrossFadeBgm(tasks, 2000, 500, {"missing.ogg", "", true}, -1), 2);
  // The old music fades for 2000 ms, and the new one starts 500 ms before that ends, at 1500, with
  // a fade of 2000 ms of its own. At 2500 it is halfway to 50 percent, which gives 0.25, and at
  // 3500 it is there.
  EXPECT_EQ(manager.CrossFadeBgm(tasks, 2000, 500, b, 50), 0);
  EXPECT_EQ(manager.GetBgmFadeState(), 4);
  Samples heard = heardIn(3700);
  EXPECT_NEAR(share(heard, 440, 1007), 0.5, 0.02);
  EXPECT_LT(share(heard, 660, 1400), 0.01);
  EXPECT_NEAR(share(heard, 440, 1757), 0.125, 0.02);
  EXPECT_LT(share(heard, 440, 2050), 0.01);
  EXPECT_NEAR(share(heard, 660, 2507), 0.25, 0.02);
  EXPECT_NEAR(share(heard, 660, 3600), 0.5, 0.02);
  EXPECT_EQ(manager.currentBgm().mainName, "BGM\\B.OGG");
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  EXPECT_EQ(manager.GetBgmFadeState(), 0);

  // Cut short, it is over at once; a new one follows music that has ended by itself.
  manager.CrossFadeBgm(tasks, 1000, 1000, a, -1);
  frames(300);
  EXPECT_EQ(manager.IsBgmPlaying(), 2);
  manager.PauseBgm();
  manager.SetBgmVolume(-1, 256, true);
  EXPECT_EQ(manager.PlayBgm(b), 0);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  manager.PlayBgm({"se.ogg", "", false});
  manager.CrossFadeBgm(tasks, 3000, 0, a, -1);
  // The effect ends after 1000 ms, while the fade alone would bring in the next music at 3000.
  // What plays at 1500 is therefore the new music, begun early.
  frames(1500);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  frames(3000);
  EXPECT_EQ(manager.currentBgm().mainName, "BGM\\A.OGG");
  EXPECT_EQ(manager.IsBgmPlaying(), 1);

  // A pause stops both musics and the fade between them.
  manager.CrossFadeBgm(tasks, 2000, 2000, b, -1);
  // Stops halfway through the fade. The silence lasts longer than the 1000 ms left, so equal
  // shares after the resume show that the fade stood still too.
  frames(1000);
  EXPECT_EQ(manager.PauseBgm(), 0);
  frames(20);
  heard = heardIn(3000);
  EXPECT_EQ(loudness(heard, 0, 2990), 0);
  EXPECT_EQ(manager.ResumeBgm(), 0);
  heard = heardIn(1200);
  EXPECT_NEAR(share(heard, 440, 40), share(heard, 660, 40), 0.05);
  EXPECT_GT(share(heard, 440, 400), 0.1);
  EXPECT_LT(share(heard, 440, 1100), 0.01);
  manager.CrossFadeBgm(tasks, 1000, 0, a, -1);
  EXPECT_EQ(manager.PauseBgm(), 0);
  manager.FadeBgmVolume(tasks, 50, 100);  // which ends the other fade before its new music has begun
  EXPECT_EQ(manager.IsBgmPlaying(), 0);
  EXPECT_EQ(manager.ResumeBgm(), 0);
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
  EXPECT_EQ(manager.currentBgm().mainName, "BGM\\A.OGG");

  // Switched off before the new music has begun, it begins when music is switched on again.
  manager.CrossFadeBgm(tasks, 1000, 0, b, -1);
  frames(300);
  manager.SetBgmEnable(false, false);
  frames(1500);
  EXPECT_EQ(manager.IsBgmPlaying(), 0);
  manager.SetBgmEnable(true, false);
  EXPECT_EQ(manager.currentBgm().mainName, "BGM\\B.OGG");
  EXPECT_EQ(manager.IsBgmPlaying(), 1);
}

TEST_F(ChannelManagerTest, MusicIsLowWhileAVoiceSpeaks) {
  manager.PlayBgm(a);
  // Nothing starts without a voice playing on the channel, nor for a level of 1 or one that is not
  // a number.
  EXPECT_EQ(manager.StartBgmLevelFade(tasks, 0, 0.5), nullptr);
  manager.LoadChannel(0, "se.ogg", 0, false);
  manager.PlayChannel(0, false);
  EXPECT_EQ(manager.StartBgmLevelFade(tasks, 0, 1.0), nullptr);
  EXPECT_EQ(manager.StartBgmLevelFade(tasks, 0, std::nan("")), nullptr);
  ASSERT_NE(manager.StartBgmLevelFade(tasks, 0, 0.25), nullptr);
  Samples heard = heardIn(4000);
  // The music goes down within 500 ms: halfway from 1 to 0.25 is 0.625. The voice ends at 1000,
  // but the music is still low at 1900 and passes the middle again only near 2550.
  EXPECT_NEAR(share(heard, 440, 257), 0.625, 0.02);
  for (const uint32_t low : {540u, 1000u, 1900u}) EXPECT_NEAR(share(heard, 440, low), 0.25, 0.01) << low;
  EXPECT_NEAR(share(heard, 440, 2550), 0.625, 0.05);
  EXPECT_NEAR(share(heard, 440, 3100), 1, 0.01);

  // The next voice comes before the music has come back: it stays low until that one has ended too.
  manager.PlayChannel(0, false);
  // A negative level chooses the default, heard below as 0.5.
  manager.StartBgmLevelFade(tasks, 0, -1);
  frames(1500);
  manager.PlayChannel(0, false);
  manager.StartBgmLevelFade(tasks, 0, -1);
  heard = heardIn(3300);
  EXPECT_NEAR(share(heard, 440, 0), 0.5, 0.01);
  EXPECT_NEAR(share(heard, 440, 1900), 0.5, 0.01);
  EXPECT_NEAR(share(heard, 440, 3200), 1, 0.01);

  // The player's own volume goes its own way.
  manager.PlayChannel(0, false);
  manager.StartBgmLevelFade(tasks, 0, 0.25);
  frames(200);
  // The two factors are independent: 0.25 * 128 / 256 = 0.125 while low, and 0.5 once the music is
  // back. A fade that restored a remembered overall volume would fail here.
  for (const int volume : {256, 64, 128}) manager.SetVolume(volume, false);
  heard = heardIn(3500);
  EXPECT_NEAR(share(heard, 440, 500), 0.125, 0.01);
  EXPECT_NEAR(share(heard, 440, 3400), 0.5, 0.01);
  manager.SetVolume(256, false);

  // A level that is set ends it.
  manager.PlayChannel(0, false);
  manager.StartBgmLevelFade(tasks, 0, 0);
  frames(600);
  // The fade would have brought the level back to full by the time measured; it must leave the 128
  // alone.
  manager.SetBgmVolume(-1, 128, true);
  EXPECT_NEAR(share(heardIn(3000), 440, 2900), 0.5, 0.01);
}

TEST_F(ChannelManagerTest, ChannelFades) {
  EXPECT_EQ(manager.FadeInChannel(tasks, 500, "missing.ogg", 0, true, true), 2);
  // An empty name means the sound already loaded, and there is none yet.
  EXPECT_EQ(manager.FadeInChannel(tasks, 500, "", 0, true, true), 3);
  EXPECT_EQ(manager.FadeInChannel(tasks, 500, "se.ogg", 0, true, true), 0);
  EXPECT_EQ(manager.GetChannelFadeState(0), 2);
  EXPECT_NEAR(loudness(heardIn(600), 257, 50), 0.5, 0.02);
  EXPECT_EQ(manager.FadeChannelVolume(tasks, 0, 40, 500), 0);
  EXPECT_NEAR(loudness(heardIn(600), 257, 50), 0.7, 0.02);
  EXPECT_EQ(manager.FadeOutChannel(tasks, 500, 0), 0);
  EXPECT_EQ(manager.GetChannelFadeState(0), 3);
  frames(600);
  EXPECT_FALSE(manager.IsChannelPlaying(0));
  EXPECT_EQ(manager.GetChannel(0)->volume, 40);
  EXPECT_EQ(manager.FadeOutChannel(tasks, 500, 0), -1);
  // A fade-in that is refused must not leave the channel at the volume it would have started from.
  manager.SetKindMaskEnable(false, 1, false, false);
  EXPECT_EQ(manager.FadeInChannel(tasks, 500, "", 0, true, true), -1);
  EXPECT_EQ(manager.GetChannel(0)->volume, 40);
}

TEST_F(ChannelManagerTest, SavesWhatPlays) {
  manager.PlayBgm({"BGM\\A.OGG", "se.ogg", true});
  manager.SetBgmVolume(70, -1, true);
  manager.SetChannelKind(3, 2);
  manager.LoadChannel(3, "se.ogg", kWithLevels, false);
  manager.SetChannelVolume(3, 40, -1);
  manager.PlayChannel(3, true);
  manager.LoadChannel(4, "BGM\\B.OGG", 0, true);
  ByteWriter out;
  manager.SaveState(out);

  SoundChannelManager other(sound);
  // One byte short is enough to refuse the state, and the manager stays as it was, without
  // channels.
  ByteReader cut({out.data().data(), out.data().size() - 1});
  EXPECT_EQ(other.LoadState(cut), 1);
  EXPECT_EQ(other.GetChannel(0), nullptr);

  // Starts from a different channel count and other music, to show that loading replaces both.
  other.SetChannelCount(1);
  other.PlayBgm(b);
  ByteReader in(out.data());
  EXPECT_EQ(other.LoadState(in), 0);
  EXPECT_TRUE(in.atEnd());
  EXPECT_EQ(other.currentBgm().mainName, "BGM\\A.OGG");
  EXPECT_EQ(other.currentBgm().introName, "se.ogg");
  EXPECT_EQ(other.currentBgm().volume, 70);
  EXPECT_EQ(other.IsBgmPlaying(), 1);
  EXPECT_TRUE(other.IsChannelPlaying(3));
  EXPECT_EQ(other.GetChannel(3)->volume, 40);
  EXPECT_EQ(other.GetChannel(3)->kind, 2);
  // Levels exist only if the load flags were saved along with the name.
  EXPECT_GT(other.GetChannel(3)->whole.GetLevel(8000, 8), 0u);
  EXPECT_EQ(other.GetChannel(4)->active, &other.GetChannel(4)->streaming);
  EXPECT_FALSE(other.IsChannelPlaying(4));
}

}  // namespace
}  // namespace vn
