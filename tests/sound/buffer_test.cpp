/*
 * Plays sounds through a mixer and compares the samples that come out with the decoded files.
 * StaticSoundBuffer loads a sound, StreamingSoundBuffer reads a lead-in and a main part while it
 * plays, and both share the SoundBuffer interface, so several tests run the same steps on each. In
 * the fixture's tests make writes a file, decode gives the samples to expect, and heardIn lets
 * time pass and returns what was heard. A second of 44100 Hz stereo is 88200 samples, from which
 * the offsets are computed. One test runs in real time, where only survival counts.
 */
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "sound/sound_fixture.h"
#include "sound/static_sound_buffer.h"
#include "sound/streaming_sound_buffer.h"

namespace vn {
namespace {

// Builds the expected sound from decoded parts, so seams between them are checked to the sample.
Samples joined(std::initializer_list<const Samples*> parts) {
  Samples all;
  for (const Samples* part : parts) all.insert(all.end(), part->begin(), part->end());
  return all;
}

// Compares what was heard with the beginning of what should have been.
void expectHeard(const Samples& heard, const Samples& expected) {
  // Must come first and leave the function: mismatch reads as much of the expected samples as was
  // heard.
  ASSERT_LE(heard.size(), expected.size());
  const auto differs = std::mismatch(heard.begin(), heard.end(), expected.begin());
  EXPECT_EQ(differs.first - heard.begin(), std::ptrdiff_t(heard.size())) << "differs from there on";
}

// The buffer is built on the fixture's sound system, which as a member of the base exists before
// it and is destroyed after it.
struct StaticBufferTest : SoundFixture {
  StaticSoundBuffer buffer{sound};
};

TEST_F(StaticBufferTest, PlaysTheWholeSoundOnceOrForEver) {
  make("se.ogg", tone(kStereo, 300, 523));
  ASSERT_EQ(buffer.Load("se.ogg", kSoundOnly), 0);
  // The silence is 100 ms of stereo, which fills the 400 ms heard after a sound of 300.
  const Samples once = decode("se.ogg"), silence(2 * 4410);
  EXPECT_EQ(buffer.GetLengthMs(), 300u);
  EXPECT_EQ(buffer.GetDataSize(), once.size() * 2);
  buffer.Play();
  expectHeard(heardIn(400), joined({&once, &silence}));
  EXPECT_FALSE(buffer.IsPlaying());
  buffer.PlayLooped();
  expectHeard(heardIn(800), joined({&once, &once, &once}));
  // Two rounds of 300 ms are over after 800, so the third stands at 200.
  EXPECT_EQ(buffer.GetPositionMs(), 200);
}

// Each Pause needs its own Resume, and the position holds meanwhile. A sound that has not begun
// answers 2 to both, one that has ended answers 3 to Pause.
TEST_F(StaticBufferTest, PausesNestAndPositionsHold) {
  make("se.ogg", tone(kStereo, 1000));
  ASSERT_EQ(buffer.Load("se.ogg", kSoundOnly), 0);
  EXPECT_EQ(buffer.Pause(), 2);
  EXPECT_EQ(buffer.Resume(), 2);
  buffer.Play();
  frames(300);
  EXPECT_EQ(buffer.Pause(), 0);
  EXPECT_EQ(buffer.Pause(), 0);
  frames(200);
  EXPECT_EQ(buffer.Resume(), 0);
  EXPECT_FALSE(buffer.IsPlaying());
  EXPECT_EQ(buffer.Resume(), 0);
  EXPECT_TRUE(buffer.IsPlaying());
  EXPECT_EQ(buffer.GetPositionMs(), 300);
  // From 800, the 250 ms that follow pass the end at 1000.
  EXPECT_EQ(buffer.SetPositionMs(800), 0);
  EXPECT_TRUE(buffer.IsPlaying());
  frames(250);
  EXPECT_FALSE(buffer.IsPlaying());
  EXPECT_EQ(buffer.Pause(), 3);
  // The length itself is no position any more: 0 to 999 are.
  EXPECT_EQ(buffer.SetPositionMs(1000), 3);
  EXPECT_EQ(buffer.SetPositionMs(600), 0);
  buffer.Play();
  frames(100);
  EXPECT_EQ(buffer.GetPositionMs(), 700);
}

TEST_F(StaticBufferTest, VolumesAndSettingsStayInRange) {
  // Without a sound the volume stays at 256 and the setters fail.
  EXPECT_EQ(buffer.SetVolume(300), -1);
  EXPECT_EQ(buffer.GetVolume(), 256);
  EXPECT_EQ(buffer.SetPan(0), 1);
  make("se.ogg", tone(kStereo, 10000));
  ASSERT_EQ(buffer.Load("se.ogg", kSoundOnly), 0);
  buffer.PlayLooped();
  // Loudness follows the volume evenly, as volume / 256, and a negative volume counts as 0.
  // Measuring starts 50 ms after the change, when it has been carried out.
  for (const auto& [volume, share] :
       {std::pair{256, 1.0}, {128, 0.5}, {64, 0.25}, {16, 1 / 16.0}, {0, 0.0}, {-5, 0.0}}) {
    EXPECT_EQ(buffer.SetVolume(volume), 0);
    EXPECT_NEAR(loudness(heardIn(200), 50, 150), share, 0.01 * share + 0.0001) << volume;
  }
  EXPECT_EQ(buffer.GetVolume(), 0);
  EXPECT_EQ(buffer.SetFrequency(22050), 0);
  EXPECT_EQ(buffer.SetPan(9000), 0);
  // These values are added to the present ones and the sums held in range: 0 + 300 becomes 256,
  // 9000 + 5000 becomes 10000 and 22050 - 30000 becomes 100. SetPan and SetFrequency refuse such
  // values with 2 instead.
  EXPECT_EQ(buffer.AdjustSettings(300, 5000, -30000), 0);
  EXPECT_EQ(std::tuple(buffer.GetVolume(), buffer.GetPan(), buffer.GetFrequency()), std::tuple(256, 10000, 100u));
  EXPECT_EQ(buffer.AdjustSettings(0, 0, 200000), 0);
  EXPECT_EQ(buffer.GetFrequency(), 100000u);
  EXPECT_EQ(buffer.SetPan(10001), 2);
  EXPECT_EQ(buffer.SetFrequency(99), 2);
}

TEST_F(StaticBufferTest, FadesAreEvenAndLeaveTheVolume) {
  make("se.ogg", tone(kStereo, 10000));
  ASSERT_EQ(buffer.Load("se.ogg", kSoundOnly), 0);
  buffer.SetVolume(200);
  EXPECT_EQ(buffer.FadeIn(tasks, 1000, true), 0);
  // A second fade-in is refused while the first one runs.
  EXPECT_EQ(buffer.FadeIn(tasks, 1000, true), 2);
  Samples heard = heardIn(1100);
  // Time begins with the first frame, and each step is heard one frame later.
  for (uint32_t ms = 100; ms < 1000; ms += 100) {
    // The 50 ms measured from ms + 7 on have their middle at ms + 32, which makes up for the delay
    // of the frames. At 500 the share is 0.5 * 200 / 256 = 0.39.
    EXPECT_NEAR(loudness(heard, ms + 7, 50), ms / 1000.0 * 200 / 256, 0.01) << ms;
  }
  EXPECT_EQ(buffer.GetVolume(), 200);

  EXPECT_EQ(buffer.FadeOut(tasks, 1000), 0);
  heard = heardIn(1100);
  for (uint32_t ms = 100; ms < 1000; ms += 100) {
    EXPECT_NEAR(loudness(heard, ms + 7, 50), (1 - ms / 1000.0) * 200 / 256, 0.01) << ms;
  }
  EXPECT_EQ(loudness(heard, 1040, 50), 0);
  EXPECT_FALSE(buffer.IsPlaying());
  // The fade works on the loudness alone; the volume that was set comes back when the sound has
  // stopped.
  EXPECT_EQ(buffer.GetVolume(), 200);

  // A fade-in that comes in the middle of a fade-out, and a buffer that goes in the middle of a fade.
  const int32_t position = buffer.GetPositionMs();
  EXPECT_EQ(buffer.FadeIn(tasks, 100, true), 0);
  EXPECT_EQ(buffer.GetPositionMs(), position);
  frames(200);
  EXPECT_EQ(buffer.FadeOut(tasks, 1000), 0);
  frames(500);
  EXPECT_EQ(buffer.FadeIn(tasks, 1000, true), 0);
  frames(500);
  // Closing ends the fade as well: the volume is the set one again, and no task stays behind that
  // would work on a closed buffer.
  buffer.Close();
  EXPECT_EQ(buffer.GetVolume(), 200);
  frames(50);
  EXPECT_EQ(tasks.FindActive(0), nullptr);
}

// Scripts begin a fade and then say how loud the sound is to be.
TEST_F(StaticBufferTest, FadesKnowTheVolumeOfTheirFirstStep) {
  make("se.ogg", tone(kStereo, 10000));
  ASSERT_EQ(buffer.Load("se.ogg", kSoundOnly), 0);
  EXPECT_EQ(buffer.FadeIn(tasks, 1000, true), 0);
  // Said before the fade's first step, this becomes the volume that the fade leads to: half of 128
  // / 256 in the middle and all of it at the end.
  buffer.SetVolume(128);
  Samples heard = heardIn(1100);
  EXPECT_EQ(loudness(heard, 0, 10), 0) << "nor does it click";
  EXPECT_NEAR(loudness(heard, 507, 50), 0.25, 0.01);
  EXPECT_NEAR(loudness(heard, 1040, 50), 0.5, 0.01);
  EXPECT_EQ(buffer.GetVolume(), 128);

  EXPECT_EQ(buffer.FadeOut(tasks, 1000), 0);
  // For a fade-out it is the volume to start from, so half time gives 0.5 and not 0.25.
  buffer.SetVolume(256);
  EXPECT_NEAR(loudness(heardIn(1100), 507, 50), 0.5, 0.01);
  EXPECT_EQ(buffer.GetVolume(), 256);

  // Also when it never comes to that step.
  EXPECT_EQ(buffer.FadeIn(tasks, 1000, true), 0);
  buffer.SetVolume(64);
  buffer.CancelFade();
  EXPECT_EQ(buffer.GetVolume(), 64);
  EXPECT_NEAR(loudness(heardIn(200), 100, 50), 0.25, 0.01);
}

TEST_F(StaticBufferTest, KeepsSamplesOrLevels) {
  Samples samples = tone(kMono, 200);
  std::fill(samples.begin() + 4410, samples.end(), int16_t{0});  // loud, then silent
  make("voice.ogg", samples, kMono);
  ASSERT_EQ(buffer.Load("voice.ogg", kWithSamples), 0);
  const Samples decoded = decode("voice.ogg");
  // Positions count bytes, and a mono sample has two, so 2000 is sample 1000.
  EXPECT_EQ(buffer.GetSample(2000), decoded[1000]);
  // Asked for 0 steps, GetLevel gives the plain height of the sample, divided by 128 and held at
  // 255.
  EXPECT_EQ(buffer.GetLevel(2000, 0), std::min(std::abs(decoded[1000]) / 128, 255));
  EXPECT_EQ(buffer.GetLevel(2000, 10), 0u);
  EXPECT_EQ(buffer.GetSample(buffer.GetDataSize() - 1), 0);

  buffer.Close();
  ASSERT_EQ(buffer.Load("voice.ogg", kWithLevels), 0);
  // With 8 steps the levels go from 0 to 7. Byte 16000 is sample 8000, in the silent half.
  EXPECT_EQ(buffer.GetLevel(2000, 8), 7u);
  EXPECT_EQ(buffer.GetLevel(16000, 8), 0u);
  // Levels are kept for blocks of 32 samples. Sample 1000 lies in the one from 992 to 1023, and
  // GetSample gives the mean of its heights.
  int32_t mean = 0;
  for (int i = 992; i < 1024; ++i) mean += std::abs(decoded[i]);
  EXPECT_EQ(buffer.GetSample(2000), mean / 32);

  SoundBuffer* twin;
  ASSERT_EQ(sound.buffers.AddDuplicate(twin, &buffer), 0);
  // The duplicate must go on playing when the buffer it was made from is closed.
  buffer.Close();
  twin->Play();
  EXPECT_NEAR(loudness(heardIn(90), 10, 80), 1, 0.05);
}

// Lips move from the first frame on, while the rest of a long voice is being decoded.
TEST_F(StaticBufferTest, TellsLevelsBeforeAllIsThere) {
  // A wave is 16 samples long, so each block of 32 holds two whole ones and all blocks of a part
  // have the same level. The first second is quiet and the rest 19 times as loud.
  Samples samples = tone(kMono, 60000, 44100.0 / 16);
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = int16_t(i < 44100 ? samples[i] / 10 : samples[i] * 19 / 10);
  make("voice.ogg", samples, kMono);
  ASSERT_EQ(buffer.Load("voice.ogg", kWithLevels), 0);
  buffer.Play();
  EXPECT_EQ(buffer.GetLevel(10000, 8), 4u);  // of a usual voice
  // Between the two questions the length is asked for; by then the loud part is known, and the
  // same place counts as quieter beside it.
  EXPECT_EQ(buffer.GetLengthMs(), 60000u);
  EXPECT_EQ(buffer.GetLevel(10000, 8), 1u);  // of this one
}

TEST_F(StaticBufferTest, WhatCannotBeLoadedLeavesNothing) {
  EXPECT_EQ(buffer.Load("", 0), 1);
  EXPECT_EQ(buffer.Load("missing.ogg", 0), 2);
  game.make("bad.ogg", "nothing");
  EXPECT_EQ(buffer.Load("bad.ogg", 0), 2);
  EXPECT_FALSE(buffer.IsLoaded());
  EXPECT_EQ(buffer.Play(), 1);
  // Starts as a valid pointer to show that a failed AddStatic sets it to null.
  SoundBuffer* out = &buffer;
  EXPECT_EQ(sound.buffers.AddStatic(out, "missing.ogg", 0), 2);
  EXPECT_EQ(out, nullptr);
}

struct StreamingBufferTest : SoundFixture {
  StreamingSoundBuffer buffer{sound};
};

// Lead-in and main part of odd lengths, shorter and longer than the memory in which they play.
TEST_F(StreamingBufferTest, PartsFlowIntoEachOther) {
  make("a.ogg", tone(kStereo, 1230, 440));
  make("b.ogg", tone(kStereo, 6790, 660));
  const Samples a = decode("a.ogg"), b = decode("b.ogg");
  ASSERT_EQ(buffer.Open("a.ogg", "b.ogg"), 0);
  // The length covers both parts, and positions count through them from the beginning of the
  // lead-in.
  EXPECT_EQ(buffer.GetLengthMs(), 1230u + 6790);
  ASSERT_EQ(buffer.PlayLooped(), 0);
  mixer.takeRecording();
  sleepFor(3000);  // the game is busy, nothing ticks
  EXPECT_EQ(buffer.GetPositionMs(), 3000);
  sleepFor(17000);
  expectHeard(mixer.takeRecording(), joined({&a, &b, &b, &b}));
  // The lead-in plays once and only the main part repeats: 18770 % 6790 = 5190, so the position is
  // 6420.
  EXPECT_NEAR(buffer.GetPositionMs(), 1230 + (20000 - 1230) % 6790, 1);

  ASSERT_EQ(buffer.Open("a.ogg"), 0);
  sleepFor(10);  // the other sound fades away
  buffer.PlayLooped();
  // Without a main part the one file repeats from its own beginning.
  expectHeard(heardIn(6000), joined({&a, &a, &a, &a, &a}));
  EXPECT_NEAR(buffer.GetPositionMs(), 6000 % 1230, 1);
}

TEST_F(StreamingBufferTest, EndsWithItsLastSample) {
  make("b.ogg", tone(kStereo, 5000));
  make("a.ogg", tone(kStereo, 700, 300));
  const Samples a = decode("a.ogg"), b = decode("b.ogg"), silence(44100);
  ASSERT_EQ(buffer.Open("a.ogg", "b.ogg"), 0);
  buffer.Play();
  mixer.takeRecording();
  // Both parts last 5700 ms. At 5690 the sound must still play, and 10 ms later it must have
  // ended, though its memory may hold more than the rest of it.
  sleepFor(5690);
  EXPECT_TRUE(buffer.IsPlaying());
  EXPECT_EQ(buffer.GetPositionMs(), 5690);
  sleepFor(10);
  EXPECT_FALSE(buffer.IsPlaying());
  sleepFor(400);
  expectHeard(mixer.takeRecording(), joined({&a, &b, &silence}));
  // A sound that ended stands at the beginning, so the next Play starts with the lead-in again.
  EXPECT_EQ(buffer.GetPositionMs(), 0);
  EXPECT_EQ(buffer.Pause(), 3);
  buffer.Play();
  expectHeard(heardIn(1000), joined({&a, &b}));
}

TEST_F(StreamingBufferTest, PausesPositionsAndFades) {
  make("a.ogg", tone(kStereo, 1000, 300));
  make("b.ogg", tone(kStereo, 9000));
  const Samples a = decode("a.ogg"), b = decode("b.ogg");
  ASSERT_EQ(buffer.Open("a.ogg", "b.ogg"), 0);
  buffer.PlayLooped();
  frames(1500);
  EXPECT_EQ(buffer.Pause(), 0);
  EXPECT_EQ(buffer.Pause(), 0);
  // The pause is longer than the whole sound, so time that went on counting would show in the
  // position.
  frames(10000);
  EXPECT_EQ(buffer.GetPositionMs(), 1500);
  buffer.Resume();
  // One Resume for two pauses is not enough, so nothing is heard yet.
  EXPECT_EQ(loudness(heardIn(100), 10, 90), 0);
  buffer.Resume();
  const Samples heard = heardIn(500);
  // 1500 ms is 500 into the main part, or 44100 samples. The first 400 samples, under 5 ms, are
  // skipped.
  expectHeard({heard.begin() + 400, heard.end()}, {b.begin() + 44100 + 400, b.end()});  // after its soft beginning
  EXPECT_EQ(buffer.Resume(), 2);

  // 4000 is 3000 into the main part, hence three times 88200 samples.
  EXPECT_EQ(buffer.SetPositionMs(4000), 0);  // while playing
  const Samples later = heardIn(1000);
  expectHeard({later.begin() + 400, later.end()}, {b.begin() + 3 * 88200 + 400, b.end()});
  EXPECT_EQ(buffer.GetPositionMs(), 5000);
  buffer.Stop();
  // Setting the position of a stopped sound doesn't start it, but the next Play begins there,
  // inside the lead-in.
  EXPECT_EQ(buffer.SetPositionMs(500), 0);
  EXPECT_FALSE(buffer.IsPlaying());
  EXPECT_EQ(buffer.GetPositionMs(), 500);
  buffer.Play();
  const Samples rest = heardIn(400);
  expectHeard({rest.begin() + 400, rest.end()}, {a.begin() + 44100 + 400, a.end()});
  EXPECT_EQ(buffer.SetPositionMs(10000), 3);

  // A fade-in on a sound that plays begins anew.
  buffer.PlayLooped();
  frames(2000);
  EXPECT_EQ(buffer.FadeIn(tasks, 500, true), 0);
  // 25 ms into the measured part is 282, which less the delay of 32 is half of the fade. The
  // position of 600 shows that the sound went back to its beginning.
  EXPECT_NEAR(loudness(heardIn(600), 257, 50), 0.5, 0.02);
  EXPECT_EQ(buffer.GetPositionMs(), 600);
}

// Whatever is done to it, and however much at once: a click would bend the wave by thousands.
TEST_F(StreamingBufferTest, NothingClicks) {
  // Without the soft ends the joint of the loop would itself be a click. The ramp is 1000 samples,
  // 500 for each channel.
  Samples samples = tone(kStereo, 6000);
  const auto count = static_cast<int>(samples.size());
  for (int i = 0; i < 1000; ++i) {  // it begins and ends in silence
    samples[i] = int16_t(samples[i] * i / 1000);
    samples[count - 1 - i] = int16_t(samples[count - 1 - i] * i / 1000);
  }
  make("a.ogg", samples);
  StaticSoundBuffer whole{sound};
  ASSERT_EQ(buffer.Open("a.ogg"), 0);
  ASSERT_EQ(whole.Load("a.ogg", 0), 0);
  std::mt19937 random(1);
  for (SoundBuffer* played : {static_cast<SoundBuffer*>(&buffer), static_cast<SoundBuffer*>(&whole)}) {
    played->PlayLooped();
    std::string done;
    Samples heard = heardIn(100);
    for (int i = 0; i < 1000; ++i) {
      const uint32_t value = random() % 256;
      const std::function<void()> changes[] = {
          [&] { played->PlayLooped(); },
          [&] { played->Stop(); },
          [&] { played->Pause(); },
          [&] { played->Resume(); },
          [&] { played->SetPositionMs(value * 23); },
          [&] { played->SetVolume(int(value)); },
          [&] { played->FadeIn(tasks, value, true); },
          [&] { played->FadeOut(tasks, value); },
      };
      const size_t change = random() % std::size(changes);
      changes[change]();
      // Notes the changes since the last check, so a failure names those that led to it.
      done += std::to_string(change) + " ";
      if (random() % 3 == 0) continue;  // the next one comes at once
      const Samples more = heardIn(random() % 100);
      heard.insert(heard.end(), more.begin(), more.end());
      // Stereo samples alternate, so k, k - 2 and k - 4 are neighbours in one channel. Their
      // second difference is small for a smooth wave and leaps when the wave breaks off.
      for (size_t k = 4; k < heard.size(); ++k)
        ASSERT_LT(std::abs(heard[k] - 2 * heard[k - 2] + heard[k - 4]), 400) << played->IsStreaming() << ": " << done;
      // The last two samples of each channel stay, so that the seam to the next piece is checked
      // too.
      heard.erase(heard.begin(), heard.end() - 4);
      done.clear();
    }
    played->Close();
  }
}

TEST_F(StreamingBufferTest, OtherRatesRunAsLong) {
  const SampleFormat low{11025, 1, 16};
  make("low.ogg", tone(low, 3000, 441), low);
  ASSERT_EQ(buffer.Open("low.ogg"), 0);
  // The stream must be filled four times as fast as at its own rate. After 5000 ms it has gone
  // through 20000 ms of sound, which leaves 2000 in a loop of 3000.
  buffer.SetFrequency(44100);  // four times as fast
  buffer.PlayLooped();
  const Samples heard = heardIn(5000);
  EXPECT_NEAR(loudness(heard, 100, 4800), 1, 0.02);  // it never runs dry
  EXPECT_NEAR(buffer.GetPositionMs(), 4 * 5000 % 3000, 2);
}

TEST_F(StreamingBufferTest, RefusesWhatDoesNotFit) {
  make("a.ogg", tone(kMono, 500), kMono);
  // 44100 * 2 and 22050 * 4 both give 88200, so comparing bytes a second would take the two parts
  // for alike.
  make("b.ogg", tone({22050, 2, 16}, 500), {22050, 2, 16});  // as many bytes a second
  make("empty.ogg", {});
  EXPECT_EQ(buffer.Open(""), 1);
  EXPECT_EQ(buffer.Open("missing.ogg"), 2);
  EXPECT_EQ(buffer.Open("a.ogg", "missing.ogg"), 3);
  EXPECT_EQ(buffer.Open("a.ogg", "b.ogg"), 4);
  EXPECT_EQ(buffer.Open("empty.ogg"), 2);
  // None of the failures before leaves a part open, not even when the lead-in was found and the
  // main part was not.
  EXPECT_FALSE(buffer.IsLoaded());
  EXPECT_EQ(buffer.Play(), 1);
  EXPECT_EQ(buffer.GetPositionMs(), -1);

  // Half a file still opens; it plays as far as it goes and must then end instead of waiting for
  // more.
  std::string text(asText(gamekit::makeOgg(noise(4000), kStereo)));
  game.make("cut.ogg", text.substr(0, text.size() / 2));
  ASSERT_EQ(buffer.Open("cut.ogg"), 0);
  buffer.Play();
  frames(4000);
  EXPECT_FALSE(buffer.IsPlaying());
}

// In real time, where sounds are still being decoded while they are used, shared and closed.
TEST(SoundsInRealTime, SurviveAnyOrder) {
  // No virtual time here, so loading and playing run side by side as in a game. The seed fixes the
  // order of the calls but not how they meet the other threads; the test passes if it comes to its
  // end.
  GameFolder game;
  MixerCore mixer;
  SoundSystem sound(mixer, game.files);
  for (const auto& [name, length] : {std::pair{"long.ogg", 10000}, {"short.ogg", 300}})
    game.make(name, std::string(asText(gamekit::makeOgg(tone(kStereo, length), kStereo))));
  StaticSoundBuffer wholes[2] = {StaticSoundBuffer(sound), StaticSoundBuffer(sound)};
  StreamingSoundBuffer stream(sound);
  std::mt19937 random(3);
  const auto dice = [&](uint32_t sides) { return static_cast<uint32_t>(random() % sides); };
  for (int i = 0; i < 500; ++i) {
    StaticSoundBuffer& whole = wholes[dice(2)];
    SoundBuffer& any = dice(2) ? static_cast<SoundBuffer&>(whole) : stream;
    const char* const name = dice(3) ? "long.ogg" : "short.ogg";
    switch (dice(11)) {
      case 0:
        whole.Load(name, static_cast<uint8_t>(dice(3)));
        break;
      case 1:
        stream.Open(name, dice(2) ? "short.ogg" : "");
        break;
      case 2:
        // Duplicating may meet a buffer that is empty, playing or still being decoded.
        wholes[0].DuplicateFrom(&wholes[1]);
        break;
      case 3:
        whole.GetLevel(dice(100000), 8);
        break;
      case 4:
        any.Play();
        break;
      case 5:
        any.PlayLooped();
        break;
      case 6:
        any.Pause();
        break;
      case 7:
        any.Resume();
        break;
      case 8:
        // Reaches beyond the end of every sound here; the longest has 10300 ms.
        any.SetPositionMs(dice(12000));
        break;
      case 9:
        any.Close();
        break;
      default:
        sleepFor(1);
    }
  }
}

// On an output with a long way, as wireless headphones, the next sound begins while the last one is still heard.
TEST(SoundsOnALongWay, EndBeforeTheyAreHeardToTheirEnd) {
  const VirtualTime time;
  struct : MixerCore {
    void play(uint32_t milliseconds) {
      // Renders 441 frames, 10 ms, at a time and says that they will be heard 300 ms later. The
      // milliseconds must be a multiple of 10, since the unsigned count would otherwise pass 0 and
      // wrap.
      int16_t piece[2 * 441];
      for (; milliseconds > 0; milliseconds -= 10, sleepFor(10)) render(piece, 441, 300 * 441 / 10);
    }
  } mixer;
  GameFolder game;
  SoundSystem sound(mixer, game.files);
  game.make("a.ogg", std::string(asText(gamekit::makeOgg(tone(kStereo, 500), kStereo))));
  StaticSoundBuffer whole(sound);
  StreamingSoundBuffer streamed(sound);
  ASSERT_EQ(whole.Load("a.ogg", 0), 0);
  ASSERT_EQ(streamed.Open("a.ogg"), 0);
  mixer.play(10);
  for (SoundBuffer* buffer : {static_cast<SoundBuffer*>(&whole), static_cast<SoundBuffer*>(&streamed)}) {
    buffer->Play();
    sleepFor(1);  // the stream's thread begins
    // The sound has 500 ms. After 490 it plays and after 510 it is over, but its end is heard at
    // 800: IsHeard must still hold at 790 and no longer at 910.
    mixer.play(490);
    EXPECT_TRUE(buffer->IsPlaying());
    mixer.play(20);
    EXPECT_FALSE(buffer->IsPlaying());
    mixer.play(280);
    EXPECT_TRUE(buffer->IsHeard());
    mixer.play(120);
    EXPECT_FALSE(buffer->IsHeard());
  }
}

// Passes false to the fixture, which the other tests leave at its default.
struct SilentMachineTest : SoundFixture {
  SilentMachineTest() : SoundFixture(false) {}
};

// As if somebody had turned the loudspeakers off: one that is plugged in later finds the music playing.
TEST_F(SilentMachineTest, PlaysForNobody) {
  make("a.ogg", tone(kStereo, 500));
  EXPECT_EQ(sound.SetPrimaryFormat(2, 44, 16), 2);
  StaticSoundBuffer whole(sound);
  StreamingSoundBuffer streamed(sound);
  ASSERT_EQ(whole.Load("a.ogg", 0), 0);
  ASSERT_EQ(streamed.Open("a.ogg"), 0);
  for (SoundBuffer* buffer : {static_cast<SoundBuffer*>(&whole), static_cast<SoundBuffer*>(&streamed)}) {
    // The sound of 500 ms must keep its time with no output to ask for samples: it still plays
    // after 400 ms and has ended after 600.
    buffer->Play();
    frames(400);
    EXPECT_TRUE(buffer->IsPlaying());
    frames(200);
    EXPECT_FALSE(buffer->IsPlaying());
  }
}

}  // namespace
}  // namespace vn
