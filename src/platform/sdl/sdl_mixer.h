// Sound through the desktop's sound server, or through SDL where there is none. Without a sound device the clock pulls,
// and sounds play in silence.
#pragma once

#include <memory>

#include "platform/mixer.h"

namespace vn {

std::unique_ptr<Mixer> makeSdlMixer();

}  // namespace vn
