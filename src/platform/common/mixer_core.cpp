#include "platform/common/mixer_core.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <list>
#include <mutex>
#include <utility>

#include "platform/common/heard_clock.h"
#include "platform/threads.h"

namespace vn {

namespace {

int32_t gainOf(int32_t hundredthsOfDecibel) {
  if (hundredthsOfDecibel <= -10000) return 0;
  return static_cast<int32_t>(
      std::lround(std::pow(10, std::min(hundredthsOfDecibel, 0) / 2000.0) * SamplePlayer::kFullGain));
}

// For so long a device may take nothing, as on a busy machine, and no sound is lost. Then the clock pulls in its place.
constexpr int64_t kPatience = kMixerRate / 2;  // frames
// So much longer it may need until it takes its first piece, as network speakers that wake up.
constexpr int64_t kWaking = 9 * kMixerRate / 2;
constexpr uint32_t kFarthest = 3 * kMixerRate;  // from the ear: streams have four seconds of memory

}  // namespace

struct MixerCore::State {
  Lock lock;
  MixerOptions options;
  SampleFormat format;
  bool opened = false, active = true;

  SampleFilters filters;
  std::vector<VoiceOfCore*> voices;
  std::list<SamplePlayer> leaving;  // what was stopped in its middle, for the moment of its last fade
  std::list<SamplePlayer> gone;     // what has faded: it may hold the last reference to a long sound
  std::vector<int16_t> recording;

  // How far the sound is mixed and heard, in frames since the beginning. The clock pulls exactly what is heard.
  bool pulledByDevice = false;
  int64_t mixed = 0, heard = 0;
  HeardClock clock;

  class Entry;
  Entry enter();  // takes the lock, mixes what the clock asks for, and looks what is heard
  void joinDevice(uint32_t queued);
  void mix(int16_t* stereo, int64_t frames);
};

// Holds the lock for everyone but the device, which must not wait for long. What is gone is freed after the lock, here:
// the device's thread has no time for that either.
class MixerCore::State::Entry {
 public:
  explicit Entry(State& state) : guard_(state.lock) { gone_.swap(state.gone); }

 private:
  std::list<SamplePlayer> gone_;
  std::unique_lock<Lock> guard_;  // released first
};

class MixerCore::VoiceOfCore : public Voice {
 public:
  VoiceOfCore(State& state, std::shared_ptr<SampleBlock> block, bool global)
      : state_(state), player_(std::move(block), state.filters), global_(global) {
    const auto guard = state_.enter();
    state_.opened |= state_.options.hasDevice;
    state_.voices.push_back(this);
    changeGains();
  }
  ~VoiceOfCore() override {
    const auto guard = state_.enter();
    leave();
    std::erase(state_.voices, this);
  }

  void play(bool loop, bool softly) override {
    const auto guard = state_.enter();
    leave();
    player_.start(loop);
    endedAt_ = 0;
    changeGains(0);
    if (softly || player_.frameAt(0) != 0) enterSoftly();
  }
  void stop() override {
    const auto guard = state_.enter();
    leave();
    player_.stop();
    endedAt_ = 0;
  }
  bool playing() const override {
    const auto guard = state_.enter();
    return player_.playing();
  }
  uint32_t cursor() const override {
    const auto guard = state_.enter();
    if (endedAt_ > 0 && state_.heard >= endedAt_) return 0;
    return player_.frameAt(std::max<int64_t>(heardOfPlayer(), 0)) * player_.block().format.frameBytes();
  }
  uint32_t safeWriteCursor() const override {
    const auto guard = state_.enter();
    return player_.nextFrame() * player_.block().format.frameBytes();
  }
  int64_t playedFrames() const override {
    const auto guard = state_.enter();
    return heardOfPlayer();
  }
  int64_t framesOnWay() const override {
    const auto guard = state_.enter();
    return player_.playedFrames() - heardOfPlayer();
  }
  void setCursor(uint32_t bytes) override {
    const auto guard = state_.enter();
    leave();
    player_.moveTo(bytes / player_.block().format.frameBytes());
    endedAt_ = 0;
    if (player_.playing()) enterSoftly();
  }
  void setVolume(int32_t hundredthsOfDecibel) override {
    const auto guard = state_.enter();
    volume_ = gainOf(hundredthsOfDecibel);
    changeGains();
  }
  void setPan(int32_t hundredthsOfDecibel) override {
    const auto guard = state_.enter();
    left_ = gainOf(-hundredthsOfDecibel);
    right_ = gainOf(hundredthsOfDecibel);
    changeGains();
  }
  void setRate(uint32_t samplesPerSecond) override {
    const uint64_t step = player_.stepOf(samplesPerSecond);
    if (step == player_.step()) return;
    const SampleFilters::Filter& filter = state_.filters.forStep(step);
    const auto guard = state_.enter();
    player_.setStep(step, filter);
  }
  void write(uint32_t position, const uint8_t* data, uint32_t bytes) override {
    const auto guard = state_.enter();
    std::vector<uint8_t>& ring = player_.block().data;
    while (bytes > 0 && position < ring.size()) {
      const uint32_t run = std::min(bytes, static_cast<uint32_t>(ring.size()) - position);
      std::memcpy(&ring[position], data, run);
      data += run;
      bytes -= run;
      position = 0;
    }
  }

  // The device waits for the lock: larger memory is filled before it is taken, and the old one freed afterwards.
  void append(const uint8_t* data, uint32_t bytes, bool completes) override {
    SampleBlock& block = player_.block();
    std::vector<uint8_t> larger;
    if (block.data.capacity() - block.data.size() < bytes) {
      larger.reserve(std::max(2 * block.data.size(), block.data.size() + bytes));
      larger.assign(block.data.begin(), block.data.end());
    }
    const auto guard = state_.enter();
    if (larger.capacity() > 0) block.data.swap(larger);
    block.data.insert(block.data.end(), data, data + bytes);
    block.complete = completes;
  }

  void mix(MixSum* sum, int64_t frames) {
    if (!player_.playing()) return;
    const int64_t done = player_.mix(sum, frames);
    if (!player_.playing()) endedAt_ = state_.mixed + done;
  }
  void enterSoftly() {
    player_.setGains(0, 0, 0);
    changeGains(SamplePlayer::kSmooth);
  }
  // A soft entry that is still to come stays one.
  void changeGains() {
    const uint32_t entry = player_.steady() ? 0 : SamplePlayer::kSmooth;
    changeGains(!player_.playing() ? 0 : player_.begun() ? SamplePlayer::kRamp : entry);
  }
  void changeGains(uint32_t ramp) {
    const bool muted = !state_.active && !global_;
    const auto gain = [&](int32_t side) { return muted ? 0 : (volume_ * side) >> 15; };
    player_.setGains(gain(left_), gain(right_), ramp);
  }

 private:
  // A wave that breaks off, or begins in its middle, clicks: a copy of the player lets the old sound fade away.
  void leave() {
    if (!player_.playing() || !player_.begun()) return;
    state_.leaving.push_back(player_);
    state_.leaving.back().setGains(0, 0, SamplePlayer::kSmooth);
  }
  int64_t heardOfPlayer() const {
    const int64_t end = player_.playing() ? state_.mixed : endedAt_, heard = state_.heard;
    const int64_t ahead = end > heard ? ((end - heard) * player_.step()) >> 32 : 0;
    return player_.playedFrames() - ahead;
  }

  State& state_;
  SamplePlayer player_;
  const bool global_;
  int64_t endedAt_ = 0;  // the mixer's frame at which the sound came to its end; 0 when it did not
  int32_t volume_ = SamplePlayer::kFullGain, left_ = SamplePlayer::kFullGain, right_ = SamplePlayer::kFullGain;
};

MixerCore::State::Entry MixerCore::State::enter() {
  Entry entry(*this);
  int64_t now = clock.now();
  if (pulledByDevice && now - mixed > kPatience) {
    pulledByDevice = false;
    clock.start(now -= kPatience);
  }
  if (!pulledByDevice && now > mixed) {
    const int64_t frames = now - mixed;
    if (options.record) {
      recording.resize(recording.size() + 2 * frames);
      mix(opened ? recording.data() + recording.size() - 2 * frames : nullptr, frames);
    } else {
      mix(nullptr, frames);
    }
  }
  heard = std::max(heard, std::min(now, mixed));
  return entry;
}

// What the device takes first is heard `queued` frames from now: the sounds go on from where they will be then.
void MixerCore::State::joinDevice(uint32_t queued) {
  if (const int64_t skipped = clock.now() + queued - mixed; skipped > 0) {
    mix(nullptr, skipped);
    for (VoiceOfCore* voice : voices) voice->enterSoftly();
  }
  pulledByDevice = true;
  clock.start(mixed - queued);
}

void MixerCore::State::mix(int16_t* stereo, int64_t frames) {
  if (frames == 0) return;
  if (!stereo) {
    for (VoiceOfCore* voice : voices) voice->mix(nullptr, frames);
    gone.splice(gone.end(), leaving);
    mixed += frames;
    return;
  }
  while (frames > 0) {
    const auto piece = static_cast<uint32_t>(std::min<int64_t>(frames, MixSum::kFrames));
    MixSum sum{};
    uint32_t added = 0;
    const auto makeRoom = [&] {
      if (++added % MixSum::kMostSounds == 0) sum.limit();
    };
    for (VoiceOfCore* voice : voices) {
      voice->mix(&sum, piece);
      makeRoom();
    }
    for (auto player = leaving.begin(); player != leaving.end();) {
      const auto one = player++;
      makeRoom();
      if (one->mix(&sum, piece) < piece || one->steady()) gone.splice(gone.end(), leaving, one);
    }
    for (uint32_t i = 0; i < piece; ++i) {
      *stereo++ = static_cast<int16_t>(std::clamp((sum.left[i] + 64) >> 7, -32768, 32767));
      *stereo++ = static_cast<int16_t>(std::clamp((sum.right[i] + 64) >> 7, -32768, 32767));
    }
    mixed += piece;
    frames -= piece;
  }
}

MixerCore::MixerCore(const MixerOptions& options) : state_(std::make_unique<State>()) { state_->options = options; }
MixerCore::~MixerCore() = default;

bool MixerCore::open(const SampleFormat& format) {
  const auto guard = state_->enter();
  if (!state_->options.hasDevice) return false;
  state_->opened = true;
  state_->format = format;
  return true;
}

bool MixerCore::hasDevice() const {
  const auto guard = state_->enter();
  return state_->opened;
}

SampleFormat MixerCore::format() const {
  const auto guard = state_->enter();
  return state_->format;
}

std::vector<SoundDeviceFacts> MixerCore::devices() {
  if (!state_->options.hasDevice) return {};
  return {{"Offline sound", "offline"}};
}

std::unique_ptr<Voice> MixerCore::createVoice(std::shared_ptr<SampleBlock> block, bool global) {
  return std::make_unique<VoiceOfCore>(*state_, std::move(block), global);
}

void MixerCore::setActive(bool active) {
  const auto guard = state_->enter();
  state_->active = active;
  for (VoiceOfCore* voice : state_->voices) voice->changeGains();
}

std::vector<int16_t> MixerCore::takeRecording() {
  const auto guard = state_->enter();
  return std::exchange(state_->recording, {});
}

void MixerCore::render(int16_t* stereo, uint32_t frames, uint32_t queued) {
  const std::unique_lock guard(state_->lock);
  queued = std::min(queued, kFarthest);
  if (state_->pulledByDevice)
    state_->clock.follow(state_->mixed - queued);
  else
    state_->joinDevice(queued);
  state_->mix(stereo, frames);
}

void MixerCore::setPulledByDevice(bool device) {
  const auto guard = state_->enter();
  state_->pulledByDevice = device;
  state_->clock.start(state_->heard - (device ? kWaking : 0));
}

}  // namespace vn
