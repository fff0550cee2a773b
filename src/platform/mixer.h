// The sound output. Voices play blocks of samples that are decoded elsewhere, never here. Without a device everything
// goes on: cursors move and sounds end in time. Any thread may call.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace vn {

struct SampleFormat {
  static constexpr uint32_t kLeastRate = 100, kMostRate = 200000;
  uint32_t rate = 44100;
  uint16_t channels = 2, bits = 16;  // 1 or 2; 8 (unsigned) or 16 (signed, little-endian)
  uint32_t frameBytes() const { return uint32_t{channels} * bits / 8; }
  bool playable() const {
    return rate >= kLeastRate && rate <= kMostRate && (channels == 1 || channels == 2) && (bits == 8 || bits == 16);
  }
  bool operator==(const SampleFormat&) const = default;
};

// Sample memory. Several voices may share one; a streaming voice's owner writes behind the play cursor.
class SampleBlock {
 public:
  SampleBlock(SampleFormat format, uint32_t bytes) : format(format), data(bytes) {}
  const SampleFormat format;
  std::vector<uint8_t> data;
  bool complete = true;  // else more follows through append(): a voice that plays waits for it and does not end
};

class Voice {
 public:
  virtual ~Voice() = default;  // stops it
  // From the cursor; a finished one starts again. A sound that begins in its middle has to enter `softly`; elsewhere
  // than at the block's beginning it does so anyway.
  virtual void play(bool loop, bool softly = false) = 0;
  virtual void stop() = 0;                       // keeps the cursor
  virtual bool playing() const = 0;              // until all is taken: what begins then is heard right behind it
  virtual uint32_t cursor() const = 0;           // in bytes: what is heard now
  virtual uint32_t safeWriteCursor() const = 0;  // in bytes: from here on nothing has been taken yet
  virtual int64_t playedFrames() const = 0;      // since the last play(), not wrapped; below 0 until they are heard
  virtual int64_t framesOnWay() const = 0;       // that the device has taken and nobody has heard yet
  virtual void setCursor(uint32_t bytes) = 0;
  virtual void setVolume(int32_t hundredthsOfDecibel) = 0;  // -10000 to 0
  virtual void setPan(int32_t hundredthsOfDecibel) = 0;     // -10000 left to 10000 right
  virtual void setRate(uint32_t samplesPerSecond) = 0;      // 0 is the block's own
  // Copies into the block under the mixer's lock (the range may wrap at the block's end).
  virtual void write(uint32_t position, const uint8_t* data, uint32_t bytes) = 0;
  // Puts more behind the end of a block that is not complete. One thread does, and it alone may read the block's data.
  virtual void append(const uint8_t* data, uint32_t bytes, bool completes) = 0;
};

struct SoundDeviceFacts {
  std::string name, driver;  // code page 932
};

class Mixer {
 public:
  virtual ~Mixer() = default;
  // Opens the device or changes its format; false when there is none (voices then play in silence). Before the first
  // call the first voice opens it with a default format.
  virtual bool open(const SampleFormat& format) = 0;
  virtual bool hasDevice() const = 0;
  virtual SampleFormat format() const = 0;
  virtual std::vector<SoundDeviceFacts> devices() = 0;
  // `global`: heard also while the program is inactive.
  virtual std::unique_ptr<Voice> createVoice(std::shared_ptr<SampleBlock> block, bool global) = 0;
  virtual void setActive(bool active) = 0;  // the window's state; an inactive program is muted, but time goes on
};

}  // namespace vn
