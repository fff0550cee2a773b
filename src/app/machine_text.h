// What the start-up log and the system report say alike of the machine. Everything here is UTF-8; whoever makes a text
// of it converts the whole.
#pragma once

#include <cstdint>
#include <string>

namespace vn {

class GameApp;
struct GameTexts;
struct ProcessorInfo;

// As printf does it.
std::string formatted(const char* format, ...) __attribute__((format(printf, 1, 2)));

// "「TITLE」Version 1.00", then copyright and web address when the game has them.
std::string gameLines(const GameTexts& texts);
std::string versionText(const GameTexts& texts);  // "1.00a"
std::string megabytes(uint64_t bytes);            // whole ones, without a unit

std::string processorName(const ProcessorInfo& processor);  // "BRAND [ NAME ]"
std::string clockText(float megahertz);                     // "950MHz", "3.40GHz"
std::string cacheText(const ProcessorInfo& processor);
const char* mark(bool present);  // of a feature

struct JoystickWords {
  const char *axes, *buttons, *none;
};
std::string joystickText(GameApp& app, const JoystickWords& words);  // of the first one

// One line for each drive: fixed ones with their free and whole size and, on the system's drive, its folder.
struct DriveWords {
  const char *removable, *network, *disc, *memory, *unknown;
};
std::string driveLines(GameApp& app, const DriveWords& words);
std::string processLines(GameApp& app);

std::string monitorName(GameApp& app);  // of the one that shows the window
// The renderer that shows the picture; empty without a window. One that needs no graphics card is called "software".
std::string rendererName(GameApp& app);
bool drawsInHardware(GameApp& app);
const char* renderingMode(GameApp& app);  // "HAL" with a graphics card, "HEL" without

}  // namespace vn
