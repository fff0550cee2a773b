#include "platform/common/mixer_core.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <random>

#include "platform/common/heard_clock.h"
#include "platform/sdl/sdl_mixer.h"
#include "platform/sdl_layer.h"
#include "platform/temporary_folder.h"
#include "platform/threads.h"

namespace vn {
namespace {

constexpr double kPi = 3.14159265358979323846;

std::shared_ptr<SampleBlock> block(SampleFormat format, const std::vector<int16_t>& samples) {
  auto result = std::make_shared<SampleBlock>(format, uint32_t(samples.size() * 2));
  std::memcpy(result->data.data(), samples.data(), result->data.size());
  return result;
}

// A sine of half the full scale.
std::shared_ptr<SampleBlock> tone(uint32_t rate, double frequency, uint32_t milliseconds) {
  std::vector<int16_t> samples(uint64_t{rate} * milliseconds / 1000);
  for (size_t i = 0; i < samples.size(); ++i)
    samples[i] = int16_t(std::lround(16384 * std::sin(2 * kPi * frequency * double(i) / rate)));
  return block({rate, 1, 16}, samples);
}

// Numbers that tell where in the sound one is.
std::shared_ptr<SampleBlock> counting(uint32_t frames) {
  std::vector<int16_t> samples;
  for (uint32_t i = 0; i < frames; ++i) samples.insert(samples.end(), {int16_t(i + 1), int16_t(-int(i) - 1)});
  return block({44100, 2, 16}, samples);
}

double loudness(const std::vector<int16_t>& sound, size_t from, size_t count, int channel = 0) {
  double sum = 0;
  for (size_t i = from; i < from + count; ++i) sum += double(sound[2 * i + channel]) * sound[2 * i + channel];
  return std::sqrt(2 * sum / double(count));
}

int steepest(const std::vector<int16_t>& sound, int channel = 0) {
  int most = 0;
  for (size_t i = 2 + channel; i < sound.size(); i += 2) most = std::max(most, std::abs(sound[i] - sound[i - 2]));
  return most;
}

// By how much the slope changes at most.
int sharpest(const std::vector<int16_t>& sound) {
  int most = 0;
  for (size_t i = 4; i < sound.size(); ++i) most = std::max(most, std::abs(sound[i] - 2 * sound[i - 2] + sound[i - 4]));
  return most;
}

// Has a device that takes the sound in pieces, and still plays others while it takes the next; or the clock takes them.
struct PulledMixer : MixerCore {
  explicit PulledMixer(bool device = true) : MixerCore({true, true}), device(device) { setPulledByDevice(device); }
  const bool device;
  std::vector<int16_t> pull(uint32_t frames = 441, uint32_t queued = 441) {
    if (!device) {
      sleepUntil(counter() + frames * (kTicksPerSecond / kMixerRate));
      return takeRecording();
    }
    std::vector<int16_t> piece(size_t{frames} * 2);
    render(piece.data(), frames, queued);
    return piece;
  }
};

struct MixerTest : testing::Test {
  VirtualTime time;
  MixerCore mixer{{true, true}};
  std::vector<int16_t> heardIn(uint32_t milliseconds) {
    sleepFor(milliseconds);
    return mixer.takeRecording();
  }
};

TEST_F(MixerTest, PlaysSamplesUnchangedAtTheirOwnRate) {
  const auto sound = counting(4410);
  const auto voice = mixer.createVoice(sound, true);
  voice->play(false);
  EXPECT_TRUE(voice->playing());
  const auto heard = heardIn(50);
  ASSERT_EQ(heard.size(), 2u * 2205);
  EXPECT_EQ(std::memcmp(heard.data(), sound->data.data(), heard.size() * 2), 0);
  EXPECT_EQ(voice->cursor(), 2205u * 4);
  EXPECT_GT(voice->safeWriteCursor(), voice->cursor());

  const auto rest = heardIn(100);
  EXPECT_EQ(rest[2 * 2204], 4410);
  EXPECT_EQ(rest[2 * 2205], 0);
  EXPECT_FALSE(voice->playing());
  EXPECT_EQ(voice->cursor(), 0u);
  EXPECT_EQ(voice->playedFrames(), 4410u);

  voice->play(false);
  EXPECT_EQ(heardIn(1)[0], 1);
}

// A block that is still being decoded: the sound pauses where the samples end, and neither loses nor repeats any.
TEST_F(MixerTest, WaitsForWhatIsStillToCome) {
  const auto whole = counting(4410);
  for (const bool loop : {false, true}) {
    const auto sound = std::make_shared<SampleBlock>(whole->format, 0);
    sound->complete = false;
    const auto voice = mixer.createVoice(sound, true);
    voice->play(loop);
    mixer.takeRecording();
    std::vector<int16_t> heard;
    for (const uint32_t end : {0u, 10u, 1000u, 4000u, 4410u}) {
      const uint32_t from = uint32_t(sound->data.size());
      voice->append(whole->data.data() + from, end * 4 - from, end == 4410);
      const auto more = heardIn(100);
      const auto silent = [&](size_t i) { return i + 1 < more.size() && more[i] == 0 && more[i + 1] == 0; };
      size_t last = more.size();
      while (last > 0 && silent(last - 2)) last -= 2;
      heard.insert(heard.end(), more.begin(), more.begin() + std::ptrdiff_t(last));
      EXPECT_TRUE(voice->playing() || end == 4410);
    }
    ASSERT_GE(heard.size(), 2u * 4410) << loop;
    EXPECT_EQ(std::memcmp(heard.data(), whole->data.data(), whole->data.size()), 0) << loop;
    EXPECT_EQ(voice->playing(), loop);
    if (loop) {
      EXPECT_EQ(heard[2 * 4410], 1);
    }
  }
}

TEST_F(MixerTest, LoopsWithoutASeam) {
  const auto voice = mixer.createVoice(counting(1000), true);
  voice->play(true);
  const auto heard = heardIn(100);
  for (int i = 0; i < 4410; ++i) ASSERT_EQ(heard[2 * i], i % 1000 + 1);
  EXPECT_EQ(voice->cursor(), 410u * 4);
  EXPECT_EQ(voice->playedFrames(), 4410u);
}

TEST_F(MixerTest, RatesChangePitchNotShape) {
  for (const uint32_t rate : {11025u, 22050u, 32000u, 48000u, 96000u}) {
    const auto voice = mixer.createVoice(tone(rate, 1000, 500), true);
    voice->play(false);
    const auto heard = heardIn(400);
    EXPECT_NEAR(loudness(heard, 441, 44100 / 4), 16384, 30) << rate;
    // What is left when the ideal tone is taken away.
    double worst = 0;
    for (int i = 441; i < 10000; ++i)
      worst = std::max(worst, std::abs(heard[2 * i] - 16384 * std::sin(2 * kPi * 1000 * i / 44100)));
    EXPECT_LT(worst, 40) << rate;
    EXPECT_EQ(voice->playedFrames(), rate * 2 / 5);
  }
  const auto voice = mixer.createVoice(tone(44100, 1000, 500), true);
  voice->setRate(88200);
  voice->play(false);
  heardIn(249);
  EXPECT_TRUE(voice->playing());
  heardIn(2);
  EXPECT_FALSE(voice->playing());
}

TEST_F(MixerTest, FastSoundsKeepTheirPitch) {
  const auto voice = mixer.createVoice(tone(192000, 1000, 500), true);
  voice->play(false);
  const auto heard = heardIn(600);
  EXPECT_NEAR(loudness(heard, 4410, 4410 * 3), 16384, 200);
  EXPECT_LT(steepest(heard), 16384 * 2 * kPi * 1000 / 44100 * 1.1);
  EXPECT_EQ(loudness(heard, 22100, 4000), 0);
}

TEST_F(MixerTest, VolumeAndPanFollowDecibels) {
  const auto voice = mixer.createVoice(tone(44100, 441, 5000), true);
  voice->setVolume(-602);
  voice->setPan(-2000);
  voice->play(true);
  auto heard = heardIn(100);
  EXPECT_NEAR(loudness(heard, 0, 4410, 0), 8192, 20);
  EXPECT_NEAR(loudness(heard, 0, 4410, 1), 819, 5);
  voice->setPan(10000);
  voice->setVolume(0);
  heardIn(20);
  heard = heardIn(100);
  EXPECT_EQ(loudness(heard, 0, 4410, 0), 0);
  EXPECT_NEAR(loudness(heard, 0, 4410, 1), 16384, 20);
}

// Whatever is done to a sound, and however much of it between two pieces that the device takes, the wave stays smooth.
// Its slope never changes by more than 400 from one sample to the next, that of a sound which breaks off by thousands.
TEST(PulledMixerTest, NothingClicks) {
  VirtualTime time;
  std::mt19937 random(1);
  const auto below = [&](uint32_t bound) { return random() % bound; };
  for (const auto& [rate, device] : {std::pair(44100u, true), {44100u, false}, {32000u, true}}) {
    const auto sound = tone(rate, 441, 3000);
    auto* const samples = reinterpret_cast<int16_t*>(sound->data.data());
    const auto count = static_cast<int>(sound->data.size() / 2);
    for (int i = 0; i < 500; ++i) {  // it begins and ends in silence
      samples[i] = int16_t(samples[i] * i / 500);
      samples[count - 1 - i] = int16_t(samples[count - 1 - i] * i / 500);
    }
    PulledMixer mixer(device);
    std::unique_ptr<Voice> voice;
    struct Change {
      const char* name;
      std::function<void()> make;
    };
    const Change changes[] = {{"play", [&] { voice->play(below(2)); }},
                              {"play softly", [&] { voice->play(true, true); }},
                              {"stop", [&] { voice->stop(); }},
                              {"jump", [&] { voice->setCursor(below(uint32_t(count)) * 2); }},
                              {"rewind", [&] { voice->setCursor(0); }},
                              {"volume", [&] { voice->setVolume(below(3) ? -int32_t(below(2000)) : -10000); }},
                              {"pan", [&] { voice->setPan(int32_t(below(4000)) - 2000); }},
                              {"rate", [&] { voice->setRate(rate + below(3) * 100); }},
                              {"inactive", [&] { mixer.setActive(false); }},
                              {"active", [&] { mixer.setActive(true); }},
                              {"another", [&] { voice = mixer.createVoice(sound, false); }}};
    changes[std::size(changes) - 1].make();
    std::string done;
    std::vector<int16_t> heard(4);
    for (int piece = 0; piece < 5000; ++piece) {
      constexpr uint32_t kFrames[] = {0, 1, 7, 441, 1024};
      if (below(3) == 0) done = std::to_string(rate) + ":";
      for (uint32_t left = done.ends_with(':') ? below(4) : 0; left > 0; --left) {
        const Change& change = changes[below(std::size(changes))];
        change.make();
        done += std::string(" ") + change.name;
      }
      const auto more = mixer.pull(kFrames[below(std::size(kFrames))]);
      heard.insert(heard.end(), more.begin(), more.end());
      ASSERT_LT(sharpest(heard), 400) << done << ", piece " << piece;
      heard.erase(heard.begin(), heard.end() - 4);
    }
  }
}

TEST_F(MixerTest, PausesKeepThePlaceAndInactiveProgramsAreSilent) {
  const auto own = mixer.createVoice(counting(30000), false);
  own->play(false);
  heardIn(100);
  own->stop();
  heardIn(100);
  EXPECT_EQ(own->cursor(), 4410u * 4);
  own->play(false);
  mixer.setActive(false);
  heardIn(20);
  EXPECT_EQ(loudness(heardIn(100), 0, 4410), 0);
  EXPECT_EQ(own->cursor(), (4410u + 5292) * 4);
  const auto global = mixer.createVoice(counting(30000), true);
  global->play(false);
  EXPECT_EQ(heardIn(10)[0], 1);
}

TEST_F(MixerTest, EightBitsAndLoudSumsStayInRange) {
  auto quiet = std::make_shared<SampleBlock>(SampleFormat{44100, 1, 8}, 100);
  std::fill(quiet->data.begin(), quiet->data.end(), 192);
  const auto voice = mixer.createVoice(quiet, true);
  voice->play(true);
  EXPECT_EQ(heardIn(1)[0], 64 * 256);
  std::vector<std::unique_ptr<Voice>> others;
  for (int i = 0; i < 1100; ++i) {
    others.push_back(mixer.createVoice(quiet, true));
    others.back()->play(true);
  }
  EXPECT_EQ(heardIn(1)[0], 32767);
}

TEST_F(MixerTest, StreamsThroughARing) {
  auto ring = std::make_shared<SampleBlock>(SampleFormat{44100, 1, 16}, 2 * 4410);
  const auto voice = mixer.createVoice(ring, true);
  int16_t next = 1;
  std::vector<int16_t> heard;
  const auto fill = [&](uint32_t from, uint32_t frames) {
    std::vector<int16_t> samples(frames);
    for (int16_t& sample : samples) sample = next++;
    voice->write(from * 2, reinterpret_cast<const uint8_t*>(samples.data()), frames * 2);
  };
  fill(0, 4410);
  voice->play(true);
  for (uint32_t i = 0; i < 35; ++i) {  // behind the cursor, up to it
    const auto piece = heardIn(10);
    heard.insert(heard.end(), piece.begin(), piece.end());
    fill(i * 441 % 4410, 441);
  }
  for (size_t i = 0; i < heard.size() / 2; ++i) ASSERT_EQ(heard[2 * i], int16_t(i + 1));
}

TEST(MixerWithoutDevice, SoundsEndInTime) {
  VirtualTime time;
  MixerCore mixer({false, true});
  EXPECT_FALSE(mixer.open({}));
  const auto voice = mixer.createVoice(counting(4410), true);
  voice->play(false);
  sleepFor(99);
  EXPECT_TRUE(voice->playing());
  sleepFor(2);
  EXPECT_FALSE(voice->playing());
  const auto heard = mixer.takeRecording();
  EXPECT_EQ(std::count(heard.begin(), heard.end(), 0), std::ptrdiff_t(heard.size()));
}

TEST(PulledMixerTest, TellsWhatIsHeard) {
  VirtualTime time;
  PulledMixer mixer;
  const auto voice = mixer.createVoice(counting(882), true);
  mixer.pull();
  voice->play(false);
  EXPECT_EQ(mixer.pull()[0], 1);
  EXPECT_EQ(voice->cursor(), 0u);
  sleepFor(5);
  EXPECT_EQ(voice->cursor(), 0u);
  sleepFor(5);
  mixer.pull();
  sleepFor(5);
  EXPECT_EQ(voice->playedFrames(), 220u);
  sleepFor(5);
  mixer.pull();
  sleepFor(9);
  EXPECT_EQ(voice->playedFrames(), 441u + 396);
  EXPECT_FALSE(voice->playing()) << "all is taken, not all is heard: another sound begins right behind it";
}

TEST(PulledMixerTest, GoesOnWhileTheDeviceTakesNothing) {
  VirtualTime time;
  PulledMixer mixer;
  const auto voice = mixer.createVoice(counting(32000), true);
  voice->play(false);
  EXPECT_EQ(mixer.pull()[0], 1);
  sleepFor(400);
  EXPECT_EQ(mixer.pull()[0], 442) << "a busy machine loses nothing";
  sleepFor(1000);
  const int64_t heard = voice->playedFrames();
  EXPECT_EQ(heard, 22050) << "half a second later the time goes on";

  // It takes again, and has a long way now: the sound is where the time will be.
  const auto piece = mixer.pull(441, 4410);
  EXPECT_EQ(piece[0], 0) << "and enters softly";
  EXPECT_EQ(piece[2 * 440], heard + 4410 + 441);
  sleepFor(10);
  EXPECT_EQ(voice->playedFrames(), heard + 441);
}

TEST(PulledMixerTest, KeepsTheFirstSoundsForADeviceThatWakesUp) {
  for (const bool wakes : {true, false}) {
    VirtualTime time;
    PulledMixer mixer;
    const auto voice = mixer.createVoice(counting(32000), true);
    voice->play(false);
    sleepFor(4900);
    EXPECT_EQ(voice->playedFrames(), 0);
    if (wakes) {
      EXPECT_EQ(mixer.pull()[0], 1);
    } else {
      sleepFor(200);
      EXPECT_EQ(voice->playedFrames(), 4410) << "nobody waits for ever";
    }
  }
}

TEST(HeardClock, GoesEvenlyWithAnOutputThatTellsInJumps) {
  VirtualTime time;
  HeardClock clock;
  std::mt19937 random(1);
  int64_t before = 0;
  for (int64_t i = 1; i < 5000; ++i) {
    sleepFor(10);
    // It plays 0.1 % more than the computer's clock says, and tells up to 40 ms too much or too little.
    const int64_t exact = i * 441 * 1001 / 1000;
    clock.follow(exact + int64_t(random() % 3529) - 1764);
    const int64_t now = clock.now();
    if (i > 200) {
      EXPECT_NEAR(double(now - before), 441, 25);
      EXPECT_NEAR(double(now), double(exact), 441);
    }
    before = now;
  }
  clock.follow(before - 13230);
  EXPECT_EQ(clock.now(), before - 13230) << "another output, with a longer way";
}

// In real time: a driver without a card takes the sound, and one that does not exist leaves it to the clock.
TEST(PulledMixerTest, LeavesFreeingToTheGame) {
  PulledMixer mixer;
  auto sound = tone(44100, 440, 1000);
  auto voice = mixer.createVoice(sound, true);
  voice->play(false);
  mixer.pull(100);
  voice.reset();
  const std::weak_ptr<SampleBlock> memory = std::exchange(sound, nullptr);
  mixer.pull(1000);
  EXPECT_FALSE(memory.expired());  // though nothing of it is heard any more
  mixer.hasDevice();
  EXPECT_TRUE(memory.expired());
}

TEST(SdlMixerTest, SoundsEndWithAndWithoutADevice) {
  for (const bool device : {true, false}) {
    setenv("SDL_AUDIODRIVER", device ? "dummy" : "none of these", 1);
    const auto mixer = makeSdlMixer();
    EXPECT_EQ(mixer->open({}), device);
    const auto voice = mixer->createVoice(counting(4410), true);
    const uint32_t start = now();
    voice->play(false);
    while (voice->playing() && now() - start < 5000) sleepFor(1);
    EXPECT_GE(now() - start, 99u);
    EXPECT_LT(now() - start, 5000u);
  }
  unsetenv("SDL_AUDIODRIVER");
}

// SDL's disk driver loses its "device" when nobody reads from the pipe into which it writes.
TEST(SdlMixerTest, GoesOnWithAnotherDeviceOrWithout) {
  if (sdlIsLayer()) GTEST_SKIP() << "this SDL goes on with another device by itself, but knows no other file";
  const TemporaryFolder folder;
  const std::string pipe = folder.path() + "/pipe", file = folder.path() + "/file";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  signal(SIGPIPE, SIG_IGN);
  setenv("SDL_AUDIODRIVER", "disk", 1);
  std::atomic<int> tries = 0;  // each begins SDL's sound anew, which tells of its devices
  const SDL_EventFilter count = [](void* tries, SDL_Event* event) {
    if (event->type == SDL_AUDIODEVICEADDED) ++*static_cast<std::atomic<int>*>(tries);
    return 0;
  };
  SDL_InitSubSystem(SDL_INIT_EVENTS);  // as the platform does
  SDL_AddEventWatch(count, &tries);
  for (const bool another : {true, false}) {
    setenv("SDL_DISKAUDIOFILE", pipe.c_str(), 1);
    const int reader = ::open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
    const auto mixer = makeSdlMixer();
    ASSERT_TRUE(mixer->open({}));
    const auto voice = mixer->createVoice(tone(44100, 441, 1000), true);
    voice->play(true);
    const uint32_t start = now();
    for (; now() - start < 1200; sleepFor(10)) {
      char heard[1 << 16];
      if (::read(reader, heard, sizeof heard) < 0) continue;
    }
    setenv("SDL_DISKAUDIOFILE", (another ? file : folder.path() + "/no/file").c_str(), 1);
    ::close(reader);
    for (const int64_t played = voice->playedFrames(); voice->playedFrames() < played + 44100;) sleepFor(10);
    EXPECT_LT(voice->playedFrames(), (now() - start + 200) * 441 / 10) << "no faster than the time";
    EXPECT_EQ(mixer->hasDevice(), another);
  }
  SDL_DelEventWatch(count, &tries);
  SDL_QuitSubSystem(SDL_INIT_EVENTS);
  EXPECT_LT(tries, 10) << "a device that cannot be opened keeps nobody busy";
  EXPECT_GT(TemporaryFolder::textOf(file).size(), 44100u * 2);
  unsetenv("SDL_DISKAUDIOFILE");
  unsetenv("SDL_AUDIODRIVER");
}

TEST(SdlMixerTest, FindsADeviceThatComesLater) {
  setenv("SDL_AUDIODRIVER", "none of these", 1);
  const auto mixer = makeSdlMixer();
  EXPECT_FALSE(mixer->open({}));
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  while (!mixer->hasDevice()) sleepFor(10);
  unsetenv("SDL_AUDIODRIVER");
}

TEST(SdlMixerTest, KeepsADeviceThatIsNotListed) {
  if (sdlIsLayer()) GTEST_SKIP() << "this SDL lists what it plays on";
  const TemporaryFolder folder;
  setenv("ALSA_CONFIG_PATH", folder.make("alsa.conf", "pcm.!default { type null }").c_str(), 1);
  setenv("SDL_AUDIODRIVER", "alsa", 1);
  const auto mixer = makeSdlMixer();
  EXPECT_TRUE(mixer->open({}));
  sleepFor(300);
  EXPECT_TRUE(mixer->hasDevice());
  unsetenv("SDL_AUDIODRIVER");
  unsetenv("ALSA_CONFIG_PATH");
}

// A place for a sound server of the test's own.
class SoundServerTest : public testing::Test {
 protected:
  SoundServerTest() {
    unsetenv("SDL_AUDIODRIVER");
    setenv("PULSE_SERVER", ("unix:" + socket_).c_str(), 1);
    setenv("PULSE_COOKIE", (folder_.path() + "/cookie").c_str(), 1);
  }
  ~SoundServerTest() override {
    unsetenv("PULSE_SERVER");
    unsetenv("PULSE_COOKIE");
  }
  static bool run(const std::string& command) { return std::system((command + " >/dev/null 2>&1").c_str()) == 0; }

  const TemporaryFolder folder_;
  const std::string socket_ = folder_.path() + "/socket", heard_ = folder_.path() + "/heard";
};

TEST_F(SoundServerTest, PlaysOnWhenOutputsComeAndGo) {
  if (!run("command -v pulseaudio && command -v pactl")) GTEST_SKIP() << "needs pulseaudio";
  const std::string protocol = "module-native-protocol-unix auth-anonymous=1 auth-cookie-enabled=0 socket=" + socket_;
  ASSERT_TRUE(run("PULSE_RUNTIME_PATH=" + folder_.path() +
                  " pulseaudio -n --daemonize --use-pid-file=no --exit-idle-time=60 -L module-null-source -L '" +
                  protocol + "'"));
  const auto mixer = makeSdlMixer();
  EXPECT_FALSE(mixer->open({}));
  const auto voice = mixer->createVoice(counting(4410), true), longer = mixer->createVoice(counting(32000), true);
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(run("pactl load-module module-pipe-sink format=s16le rate=44100 channels=2 file=" + heard_));
    EXPECT_EQ(mixer->devices().size(), 1u);
    const int pipe = ::open(heard_.c_str(), O_RDONLY);
    int16_t frame[2];
    while (!mixer->hasDevice())
      ASSERT_EQ(::read(pipe, frame, sizeof frame), 4);  // one that takes nothing plays nothing
    // A busy machine may leave gaps, but loses nothing.
    voice->play(false);
    for (int16_t next = 1; next <= 4410;) {
      ASSERT_EQ(::read(pipe, frame, sizeof frame), 4);
      if (frame[0] == 0) continue;
      ASSERT_EQ(frame[0], next++);
    }
    // Nobody takes what follows, and it ends all the same.
    longer->play(false);
    while (longer->playing()) sleepFor(10);
    ASSERT_TRUE(run("pactl unload-module module-pipe-sink"));
    ::close(pipe);
    while (mixer->hasDevice()) sleepFor(10);
    voice->play(false);
    while (voice->playing()) sleepFor(10);
  }
  EXPECT_TRUE(run("pactl exit"));
}

TEST_F(SoundServerTest, NobodyWaitsForOneThatHangs) {
  const int server = ::socket(AF_UNIX, SOCK_STREAM, 0);
  sockaddr_un address{AF_UNIX, {}};
  socket_.copy(address.sun_path, sizeof address.sun_path - 1);
  ASSERT_EQ(bind(server, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  ASSERT_EQ(listen(server, 5), 0);
  const uint32_t start = now();
  {
    const auto mixer = makeSdlMixer();
    const auto voice = mixer->createVoice(counting(4410), true);
    voice->play(false);
    while (voice->playing()) sleepFor(10);
    EXPECT_LT(now() - start, 2500u) << "the game and its sounds go on";
    EXPECT_FALSE(mixer->open({}));
  }
  EXPECT_LT(now() - start, 20000u) << "the server's own library waits for half a minute";
  ::close(server);
}

}  // namespace
}  // namespace vn
