// Music and long sounds: a thread of its own decodes them piece by piece into four seconds of memory that play in a
// circle, so that they go on while the game is busy. One file, or a lead-in that flows into a second file; what repeats
// is the last file. The joins lie inside the stream of samples: nothing is lost or doubled there.
#pragma once

#include <array>
#include <deque>
#include <string_view>

#include "framework/worker_thread.h"
#include "sound/sound_buffer.h"
#include "sound/sound_decoder.h"

namespace vn {

class StreamingSoundBuffer : public SoundBuffer {
 public:
  explicit StreamingSoundBuffer(SoundSystem& system) : SoundBuffer(system) {}
  ~StreamingSoundBuffer() override { StreamingSoundBuffer::Close(); }

  // 0; 1 no name; 2 the first file cannot be opened as sound, or is empty; 3 the same of the second; 4 the
  // two differ in their format. A failure leaves the buffer closed.
  int Open(std::string_view fileName, std::string_view secondName = {});

  bool IsStreaming() const override { return true; }
  void Close() override;
  int Pause() override;
  int Resume() override;
  int Stop() override;
  bool IsPlaying(uint32_t* play = nullptr, uint32_t* write = nullptr) const override;
  uint32_t GetDataSize() const override;
  uint32_t GetLengthMs() const override;
  int SetPositionMs(uint32_t milliseconds) override;  // 0; 1 nothing loaded; 3 no such position; 4 cannot go on there
  int32_t GetPositionMs() const override;             // -1: nothing loaded

 private:
  static constexpr uint64_t kNever = UINT64_MAX;
  // From the stream's frame `at` on, the sound's frame `sound` and the following ones are heard.
  struct Join {
    uint64_t at, sound;
  };

  int start(bool looped) override;
  bool started() const;
  void rewind();
  void fillLoop();
  void fill(uint64_t upTo);
  uint32_t decode(uint8_t* target, uint32_t frames);
  bool beginNextPart();
  uint64_t heardFrames() const;
  uint64_t framesOf(int part) const;

  // The fill thread's while it runs.
  std::array<std::unique_ptr<SoundDecoder>, 2> decoders_;
  int part_ = 0;  // the one that is being read
  bool looped_ = false;
  uint32_t ringFrames_ = 0;
  uint64_t written_ = 0;  // frames of the stream since the start, without regard to the memory's circle

  // Guards, while the thread runs, what follows and the count of pauses.
  mutable Lock lock_;
  bool started_ = false;            // playing or paused
  uint64_t position_ = 0;           // the sound's frame at which the next play starts
  uint64_t end_ = kNever;           // the stream's frame at which the sound ends and silence begins
  uint64_t playedBeforePause_ = 0;  // frames heard before the voice was last started
  std::deque<Join> joins_;

  WorkerThread filler_{"sound"};
};

}  // namespace vn
