// How the engine sees sound files, whoever reads them: a decoder object accepts a file and opens it, and the open sound
// delivers its samples in order. Decoder plug-ins implement these interfaces too; all that they need is in this header.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/mixer.h"

namespace vn {

// The bytes of a sound file.
class SoundSource {
 public:
  virtual ~SoundSource() = default;
  virtual uint32_t GetSize() const = 0;
  virtual uint32_t Tell() const = 0;
  virtual void SeekSet(uint32_t position) = 0;
  virtual uint32_t Read(void* buffer, uint32_t count) = 0;
};

// One open sound. One thread uses it at a time.
class SoundDecoder {
 public:
  virtual ~SoundDecoder() = default;
  virtual uint32_t GetLengthMs() const = 0;
  virtual uint32_t GetTotalBytes() const = 0;               // of the samples, as the file announces them
  virtual int Seek(uint32_t milliseconds) = 0;              // 0; 5 at or beyond the end; 6 refused
  virtual uint32_t Tell() const = 0;                        // in milliseconds
  virtual bool AtEnd() const = 0;                           // the last read met the end
  virtual uint32_t Read(void* buffer, uint32_t bytes) = 0;  // fewer only at the end
  virtual SampleFormat GetFormat() const = 0;
};

// Of a sound that is open all the same: what follows in the file has another format and is left out.
constexpr int kSoundEndsEarly = -1;

class SoundDecoderObject {
 public:
  virtual ~SoundDecoderObject() = default;
  // Takes the file and returns the open sound, or leaves it to the caller and returns null; `error`, when given, tells
  // why.
  virtual std::unique_ptr<SoundDecoder> OpenDecoder(std::unique_ptr<SoundSource>& file, int* error) = 0;
};

}  // namespace vn
