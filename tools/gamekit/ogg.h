// Ogg Vorbis files from samples: the sounds of tests and of the sample game.
#pragma once

#include <span>

#include "base/bytes.h"
#include "platform/mixer.h"

namespace vn::gamekit {

// `samples`: 16-bit values, the channels of a frame side by side. Quality runs from -0.1 to 1.
Bytes makeOgg(std::span<const int16_t> samples, const SampleFormat& format, float quality = 0.5f);

}  // namespace vn::gamekit
