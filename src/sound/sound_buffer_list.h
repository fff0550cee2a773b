// The sound buffers that scripts make, in the order of their making. Part of the SoundSystem, which destroys them
// before anything that they use.
#pragma once

#include <string_view>
#include <vector>

#include "sound/sound_buffer.h"

namespace vn {

class SoundBufferList {
 public:
  explicit SoundBufferList(SoundSystem& system) : system_(system) {}
  ~SoundBufferList() { DestroyAll(); }

  // The new buffer in `out`, or null and the code of the failed load.
  int AddStatic(SoundBuffer*& out, std::string_view fileName, uint8_t loadMode);
  int AddDuplicate(SoundBuffer*& out, const SoundBuffer* source);
  int AddStreaming(SoundBuffer*& out, std::string_view fileName, std::string_view secondName = {});
  int Remove(const SoundBuffer* buffer);  // 0; 1 for null; 2 not one of these
  void DestroyAll();
  void PauseAll();
  void ResumeAll();
  void StopAll();

 private:
  int add(SoundBuffer*& out, std::unique_ptr<SoundBuffer> buffer, int code);

  SoundSystem& system_;
  std::vector<std::unique_ptr<SoundBuffer>> buffers_;
};

}  // namespace vn
