// Ogg Vorbis, the form of the game's music and voices: 16-bit samples, exact positions.
#pragma once

#include "sound/sound_decoder.h"

namespace vn {

class OggVorbisCodec : public SoundDecoderObject {
 public:
  // Errors: 1 not such a file; 5 no file.
  std::unique_ptr<SoundDecoder> OpenDecoder(std::unique_ptr<SoundSource>& file, int* error) override;
};

}  // namespace vn
