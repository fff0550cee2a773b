// The registry of sound decoders, the engine's own and those of plug-ins (".YSP"), and the one place that opens sound
// files. The SoundSystem owns it; game thread only.
#pragma once

#include <string_view>

#include "resources/file_system.h"
#include "sound/sound_decoder.h"

namespace vn {

constexpr uint32_t kOggVorbisType = 2;

class YspPluginHost : public DecoderRegistry<SoundDecoderObject> {
 public:
  explicit YspPluginHost(FileSystem& files);  // knows Ogg Vorbis

  // The decoder for the file's extension is asked first, then all in order. Errors: 1 no decoder accepts the file; 3 it
  // cannot be read.
  std::unique_ptr<SoundDecoder> OpenDecoder(std::string_view fileName, int* error = nullptr);

  bool wholeFileOnly = false;  // reads every file into memory at once, so that the disk is never waited for later

  FileSystem& files() { return files_; }

 private:
  FileSystem& files_;
};

}  // namespace vn
