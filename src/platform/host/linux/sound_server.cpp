#include <SDL.h>
#include <pulse/pulseaudio.h>

#include <algorithm>
#include <utility>

#include "platform/common/sample_player.h"
#include "platform/encoding.h"
#include "platform/host/desktop.h"

namespace vn {

namespace {

// A server that hangs keeps nobody waiting for long.
struct Connection {
  Connection() { pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr); }
  ~Connection() {
    pa_context_disconnect(context);
    pa_context_unref(context);
    pa_mainloop_free(loop);
  }
  // Lets the server's news in. False when there will be no more.
  bool goOn() {
    pa_mainloop_prepare(loop, 100'000);  // microseconds
    pa_mainloop_poll(loop);
    pa_mainloop_dispatch(loop);
    return good() && now() - answered < (ready() ? kPatience : kGreeting);
  }
  bool good() const { return PA_CONTEXT_IS_GOOD(pa_context_get_state(context)); }
  bool ready() const { return pa_context_get_state(context) == PA_CONTEXT_READY; }

  // Milliseconds. A server that was there may be silent while an output wakes up.
  static constexpr uint32_t kGreeting = 2000, kPatience = 5000;

  pa_mainloop* const loop = pa_mainloop_new();
  pa_context* const context = pa_context_new(pa_mainloop_get_api(loop), "stagerun");
  uint32_t answered = now();
};

constexpr uint32_t kFrameBytes = 4;

// How many frames will be heard before the next one, by what the server told that long ago. Its library has a figure of
// its own, which needs seconds to come near a long way.
uint32_t queuedFrames(const pa_timing_info& told, pa_usec_t age) {
  const auto framesIn = [](pa_usec_t time) { return static_cast<int64_t>(time * kMixerRate / PA_USEC_PER_SEC); };
  const int64_t atServer = (told.write_index - told.read_index) / kFrameBytes - framesIn(age);
  return static_cast<uint32_t>(std::max<int64_t>(atServer, 0) + framesIn(told.sink_usec));
}

}  // namespace

bool playOnSoundServer(const SoundPull& pull, Event& leaving) {
  constexpr pa_sample_spec kForm{PA_SAMPLE_S16NE, kMixerRate, 2};
  constexpr uint32_t kAny = UINT32_MAX;
  // What waits to be heard, the output's own buffer included: 35 ms are safe on a busy machine, and soon enough for a
  // click's sound. Some outputs have a longer way by themselves.
  constexpr uint32_t kWaiting = 1536, kAtOnce = 256;  // frames
  constexpr pa_buffer_attr kBuffer{kAny, kWaiting * kFrameBytes, kAny, kAtOnce * kFrameBytes, kAny};
  constexpr pa_usec_t kOld = PA_USEC_PER_SEC / 10;

  Connection server;
  pa_stream* stream = nullptr;
  pa_operation* asked = nullptr;
  while (server.goOn() && !leaving.wait(0)) {
    if (!stream && server.ready()) {
      SDL_SetThreadPriority(SDL_THREAD_PRIORITY_TIME_CRITICAL);
      stream = pa_stream_new(server.context, "Sound", &kForm, nullptr);
      pa_stream_connect_playback(stream, nullptr, &kBuffer, PA_STREAM_ADJUST_LATENCY, nullptr, nullptr);
    }
    if (!stream) continue;
    if (!PA_STREAM_IS_GOOD(pa_stream_get_state(stream))) break;  // the last output has gone
    if (pa_stream_get_state(stream) != PA_STREAM_READY) continue;

    // The server is asked how long the way to the ear is. Only an output that plays knows: before it takes the first
    // piece the question is asked anew. And only a server that answers is still there. To ask with every piece would
    // cost both sides a fifth more time.
    const bool answered = asked && pa_operation_get_state(asked) != PA_OPERATION_RUNNING;
    if (answered) {
      pa_operation_unref(std::exchange(asked, nullptr));
      server.answered = now();
    }
    const auto ask = [&] {
      if (!asked) asked = pa_stream_update_timing_info(stream, nullptr, nullptr);
    };
    const pa_timing_info* const told = pa_stream_get_timing_info(stream);
    const pa_usec_t age = told ? pa_timeval_age(&told->timestamp) : 0;
    if (!told || (!answered && (!told->playing || age > kOld))) {
      ask();
      continue;
    }
    size_t bytes = pa_stream_writable_size(stream);
    if (bytes == 0) continue;
    void* samples;
    pa_stream_begin_write(stream, &samples, &bytes);
    pull(static_cast<int16_t*>(samples), static_cast<uint32_t>(bytes / kFrameBytes), queuedFrames(*told, age));
    pa_stream_write(stream, samples, bytes, nullptr, 0, PA_SEEK_RELATIVE);
    if (age > kOld / 2) ask();
  }
  if (asked) pa_operation_unref(asked);
  const bool served = stream || server.good();
  if (stream) pa_stream_unref(stream);
  return served;
}

std::optional<std::vector<SoundDeviceFacts>> soundServerOutputs() {
  using Outputs = std::vector<SoundDeviceFacts>;
  Outputs outputs;
  const auto add = [](pa_context*, const pa_sink_info* output, int, void* outputs) {
    if (!output) return;  // the list's end
    static_cast<Outputs*>(outputs)->push_back({fromUtf8(output->description), kSoundServerDriver});
  };
  Connection server;
  pa_operation* asked = nullptr;
  while (server.goOn() && (!asked || pa_operation_get_state(asked) == PA_OPERATION_RUNNING)) {
    if (!asked && server.ready()) asked = pa_context_get_sink_info_list(server.context, add, &outputs);
  }
  if (!asked && !server.good()) return std::nullopt;
  if (asked) pa_operation_unref(asked);
  return outputs;
}

}  // namespace vn
