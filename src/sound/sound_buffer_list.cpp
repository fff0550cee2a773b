/*
 * Owns the buffers that scripts create and acts on all of them together. Each Add method makes a
 * buffer, loads it and passes it with its code to add, which keeps it or lets it go. Callers get
 * plain pointers, valid until Remove or DestroyAll.
 */
#include "sound/sound_buffer_list.h"

#include <algorithm>

#include "sound/static_sound_buffer.h"
#include "sound/streaming_sound_buffer.h"

namespace vn {

int SoundBufferList::add(SoundBuffer*& out, std::unique_ptr<SoundBuffer> buffer, int code) {
  // Any code but 0 gives the caller null, and the buffer is destroyed on return.
  out = code == 0 ? buffer.get() : nullptr;
  if (out) buffers_.push_back(std::move(buffer));
  return code;
}

int SoundBufferList::AddStatic(SoundBuffer*& out, std::string_view fileName, uint8_t loadMode) {
  auto buffer = std::make_unique<StaticSoundBuffer>(system_);
  const int code = buffer->Load(fileName, loadMode);
  return add(out, std::move(buffer), code);
}

int SoundBufferList::AddDuplicate(SoundBuffer*& out, const SoundBuffer* source) {
  auto buffer = std::make_unique<StaticSoundBuffer>(system_);
  const int code = buffer->DuplicateFrom(source);
  return add(out, std::move(buffer), code);
}

int SoundBufferList::AddStreaming(SoundBuffer*& out, std::string_view fileName, std::string_view secondName) {
  auto buffer = std::make_unique<StreamingSoundBuffer>(system_);
  const int code = buffer->Open(fileName, secondName);
  return add(out, std::move(buffer), code);
}

int SoundBufferList::Remove(const SoundBuffer* buffer) {
  if (!buffer) return 1;
  // Compares addresses only, so a pointer to a buffer that is gone is not followed.
  const auto found =
      std::find_if(buffers_.begin(), buffers_.end(), [&](const auto& own) { return own.get() == buffer; });
  if (found == buffers_.end()) return 2;
  buffers_.erase(found);
  return 0;
}

void SoundBufferList::DestroyAll() { buffers_.clear(); }

void SoundBufferList::PauseAll() {
  for (const auto& buffer : buffers_) buffer->Pause();
}

void SoundBufferList::ResumeAll() {
  // Pauses nest: a sound that was paused before PauseAll goes from 2 to 1 here and stays paused.
  for (const auto& buffer : buffers_) buffer->Resume();
}

void SoundBufferList::StopAll() {
  for (const auto& buffer : buffers_) buffer->Stop();
}

}  // namespace vn
