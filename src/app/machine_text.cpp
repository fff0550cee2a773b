/*
 * Turns what the platform and the application's parts report into text for people to read. Numbers
 * go through formatted, and game texts, joystick names and monitor names through toUtf8. Nothing
 * is kept between calls, so drives, processes and the window are asked anew each time. Facts that
 * are missing shorten the text or are replaced by a word of the caller's.
 */
#include "app/machine_text.h"

#include <cstdarg>
#include <cstdio>

#include "app/game_app.h"
#include "platform/encoding.h"

namespace vn {

std::string formatted(const char* format, ...) {
  va_list values, again;
  // The first pass only measures and uses up its list, so the second needs a copy.
  va_start(values, format);
  va_copy(again, values);
  // A negative result, which means a failure, gives an empty text.
  std::string text(static_cast<size_t>(std::max(0, std::vsnprintf(nullptr, 0, format, values))), 0);
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  va_end(values);
  return text;
}

std::string versionText(const GameTexts& texts) {
  // The revision is hexadecimal and left out when 0: 1, 0 and 10 give "1.00a".
  return formatted("%d.%02d", texts.major, texts.minor) + (texts.revision ? formatted("%x", texts.revision) : "");
}

std::string gameLines(const GameTexts& texts) {
  std::string lines = "「" + toUtf8(texts.title) + "」Version " + versionText(texts) + "\r\n";
  for (const std::string* each : {&texts.copyright, &texts.webAddress})
    if (!each->empty()) lines += toUtf8(*each) + "\r\n";
  return lines;
}

std::string megabytes(uint64_t bytes) { return std::to_string(bytes >> 20); }

std::string processorName(const ProcessorInfo& processor) {
  const std::string name = processor.name;
  std::string brand = processor.brand;
  // For a brand of nothing but blanks the search gives npos, and npos + 1 is 0, so all of it is
  // erased and the name stands alone.
  brand.erase(brand.find_last_not_of(' ') + 1);
  return brand.empty() ? name : brand + " [ " + name + " ]";
}

std::string clockText(float megahertz) {
  const int clock = static_cast<int>(megahertz);
  if (clock == 0) return "？？MHz";
  // Cuts rather than rounds: 3399 gives 3 and 399 / 10 = 39, so "3.39GHz".
  return clock < 1000 ? formatted("%dMHz", clock) : formatted("%d.%02dGHz", clock / 1000, clock % 1000 / 10);
}

std::string cacheText(const ProcessorInfo& processor) {
  std::string text;
  const auto add = [&](const char* name, uint32_t size, const char* unit) {
    // A size of 0 is left out together with its separator, so " / " stands only between two
    // entries.
    if (size) text += (text.empty() ? "" : " / ") + std::string(name) + " " + std::to_string(size) + unit;
  };
  // A trace cache takes the place of the instruction cache, and its size counts operations instead
  // of bytes.
  if (processor.traceCacheOps)
    add("L1 T-Cache", processor.traceCacheOps, "KμOPs");
  else
    add("L1 C-Cache", processor.level1InstructionKb, "KB");
  add("L1 D-Cache", processor.level1DataKb, "KB");
  add("L2 Cache", processor.level2Kb, "KB");
  add("L3 Cache", processor.level3Kb, "KB");
  return text;
}

const char* mark(bool present) { return present ? "○" : "×"; }

std::string joystickText(GameApp& app, const JoystickWords& words) {
  const JoystickDevice* joystick = app.input.DeviceAt(0);
  if (!joystick) return words.none;
  const DeviceFacts facts = joystick->facts();
  return formatted("No.0 / %s / %d %s / %d %s", toUtf8(facts.name).c_str(), facts.axes, words.axes, facts.buttons,
                   words.buttons);
}

namespace {

// Groups of three digits, right-aligned below each other.
std::string groupedMegabytes(uint64_t bytes) {
  // All three forms are 11 characters wide up to 999,999,999. For 1234567 the groups are 1, 1234 %
  // 1000 = 234 and 567.
  const auto size = static_cast<unsigned long long>(bytes >> 20);
  if (size >= 1'000'000) return formatted("%3llu,%03llu,%03llu", size / 1'000'000, size / 1000 % 1000, size % 1000);
  if (size >= 1000) return formatted("    %3llu,%03llu", size / 1000, size % 1000);
  return formatted("        %3llu", size);
}

}  // namespace

std::string driveLines(GameApp& app, const DriveWords& words) {
  System& system = app.platform.system();
  const std::string systemFolder = system.specialFolder(SpecialFolder::kSystem);
  const std::vector<DriveFacts> drives = system.drives();
  const DriveFacts* ofSystem = nullptr;  // the innermost one around its folder
  for (const DriveFacts& drive : drives) {
    // The longest root that begins the folder's path wins: for "/usr/lib", "/usr" beats "/". When
    // none fits, no line names the folder.
    if (systemFolder.starts_with(drive.root) && (!ofSystem || drive.root.size() > ofSystem->root.size()))
      ofSystem = &drive;
  }
  std::string lines;
  for (const DriveFacts& drive : drives) {
    lines += " [" + drive.root + "] ";
    switch (drive.kind) {
      case DriveKind::kRemovable:
        lines += words.removable;
        break;
      case DriveKind::kNetwork:
        lines += words.network;
        break;
      case DriveKind::kDisc:
        lines += words.disc;
        break;
      case DriveKind::kMemory:
        lines += words.memory;
        break;
      case DriveKind::kFixed:
        lines += groupedMegabytes(drive.free) + " / " + groupedMegabytes(drive.total) + " MB";
        // Compares addresses, which works because both loops go over the same unchanged vector.
        if (&drive == ofSystem) lines += " (" + systemFolder + ")";
        break;
      case DriveKind::kUnknown:
        lines += words.unknown;
        break;
    }
    lines += "\r\n";
  }
  return lines;
}

std::string processLines(GameApp& app) {
  std::string lines;
  for (const ProcessFacts& process : app.platform.system().processes()) lines += process.path + "\r\n";
  return lines;
}

std::string monitorName(GameApp& app) {
  const Window& window = app.platform.window();
  // A window without a position is looked up as if it stood at 0, 0.
  const Point place = window.position().value_or(Point{});
  const Size size = window.clientSize();
  const int monitor = app.monitors.MonitorAt(Rect::at(place.x, place.y, size.width, size.height));
  // The sign is tested before the cast, which would turn -1 into a huge index.
  return monitor < 0 ? "" : toUtf8(app.monitors.monitors()[static_cast<size_t>(monitor)].name);
}

std::string rendererName(GameApp& app) {
  const Window& window = app.platform.window();
  return window.isOpen() ? window.rendererName() : "";
}

// Compares with one exact name, so it tells something only while the window is open.
bool drawsInHardware(GameApp& app) { return rendererName(app) != "software"; }
const char* renderingMode(GameApp& app) { return drawsInHardware(app) ? "HAL" : "HEL"; }

}  // namespace vn
