// Turns a sound file of any known kind into a RIFF/WAVE file.
#pragma once

#include <string_view>

namespace vn {

class YspPluginHost;

// 0; 1 a name is missing; 2 no decoder opens the source; 3 the destination cannot be created, or the game may not write
// there; 6 it cannot be written, and an older file is still there.
int DecodeToWaveFile(std::string_view source, std::string_view destination, YspPluginHost& decoders);

}  // namespace vn
