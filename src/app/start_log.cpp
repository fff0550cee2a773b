#include "app/start_log.h"

#include "app/game_app.h"
#include "app/machine_text.h"
#include "platform/encoding.h"

namespace vn {

namespace {

std::string moment() {
  const CalendarTime time = localTime();
  return formatted("%04d/%02d/%02d  %02d:%02d:%02d", time.year, time.month, time.day, time.hour, time.minute,
                   time.second);
}

}  // namespace

StartLog::StartLog(GameApp& app) : app_(app), file_(app.files) {}

StartLog::~StartLog() {
  listener_.reset();
  file_.Write(heard_);
}

// Only the thread that starts the program writes until it is done.
void StartLog::write(const std::string& utf8) { file_.Write(sjis(utf8)); }

void StartLog::hear(Level level, const std::string& line) {
  const ScopedHold hold(lock_);
  const std::string text = prefixOf(level) + line + "\r\n";
  if (starting_)
    heard_ += text;
  else
    file_.Write(text);
}

bool StartLog::Begin() {
  constexpr uint8_t kSavesInGameFolder = 1;
  const SettingsStore& store = app_.store;
  const std::string& folder = store.settings.app.saveMode == kSavesInGameFolder ? store.userFolder : store.saveFolder;
  if (file_.Create(folder + "SYS_LOG.TXT", true, WriteMode::kInPlace) != 0) return false;
  listener_ = std::make_unique<LogListener>([this](Level level, const std::string& line) { hear(level, line); });

  System& system = app_.platform.system();
  const SystemFacts facts = system.facts();
  std::string text = "< Initialize Start...  " + moment() + " >\r\n\r\n" + gameLines(app_.store.texts);
  text += "\r\n[ System ]\r\n";
  text += "OS       : " + toUtf8(facts.systemName) + " (" + toUtf8(facts.systemVersion) + ")\r\n";
  text += "Language : " + toUtf8(facts.language) + "\r\n";
  text += "Memory   : " + megabytes(facts.memoryTotal) + "MB (Avail " + megabytes(facts.memoryFree) + "MB)\r\n";

  text += "Display  : ";
  const std::vector<Monitor>& monitors = app_.monitors.monitors();
  for (size_t i = 0; i < monitors.size(); ++i) {
    const Monitor& monitor = monitors[i];
    if (i > 0) text += "\r\n           ";
    text += formatted("%d x %d  %dbit %dHz", static_cast<int>(monitor.bounds.width()),
                      static_cast<int>(monitor.bounds.height()), monitor.depth, monitor.refreshRate);
    if (monitors.size() > 1 && monitor.primary) text += " (Primary)";
  }
  if (monitors.empty()) text += "Unknown";
  text += "\r\nDirectX  : Unknown";
  text += "\r\nPageFile : " + megabytes(facts.swapTotal) + "MB (Avail " + megabytes(facts.swapFree) + "MB)";
  text += "\r\nModule   : " + system.programFile();
  text += "\r\nDirectory: " + app_.files.paths().toHost(app_.files.paths().baseDirectory()).value_or("");
  text += "\r\n\r\n\r\n";

  ProcessorInfo& processor = app_.processor;
  text += "[ CPU ]\r\nName    : " + processorName(processor);
  text += "\r\nVender  : " + std::string(processor.vendor) + "\r\n";
  text += formatted("          Type %d / Family %d / Model %d / Stepping %d\r\n", processor.type, processor.family,
                    processor.model, processor.stepping);
  if (app_.settings.user.measureClock) {
    text += "CpuClock: " + clockText(MeasureCpuClockMhz(system, processor));
    text += formatted(" (%u CPU)\r\n", facts.processors);
  }
  text += "Cache   : " + cacheText(processor);
  text += formatted("\r\nSupport : FPU %s / TSC %s / CMOV %s\r\n", mark(processor.fpu),
                    mark(processor.timeStampCounter), mark(processor.cmov));
  text += formatted("          MMX %s / SSE %s / SSE2 %s / SSE3 %s / MMX+ %s / 3DNow! %s / 3DNow!+ %s / HTT %s",
                    mark(processor.mmx), mark(processor.sse), mark(processor.sse2), mark(processor.sse3),
                    mark(processor.amdMmx), mark(processor.amd3dNow), mark(processor.amd3dNowExtended),
                    mark(processor.hyperThreading));
  write(text + "\r\n\r\n\r\n");
  return true;
}

void StartLog::WriteDevices() {
  std::string text;
  if (app_.settings.user.inputMethod == 0) {
    const DeviceFacts keyboard = app_.input.keyboard.facts(), mouse = app_.input.mouse.facts();
    text = formatted("[ DirectInput ]\r\nKeyBoard: %d Key\r\nMouse   : %d Axes / %d Button", keyboard.buttons,
                     mouse.axes, mouse.buttons);
  } else {
    text = app_.settings.user.inputMethod == 1 ? "[ Input Windows API ]" : "[ Input Window Message ]";
  }
  text += "\r\nJoyStick: " + joystickText(app_, {"Axes", "Button", "None"}) + "\r\n\r\n\r\n";

  text += "[ DirectSound ]\r\n";
  int number = 0;
  for (const SoundDeviceFacts& device : app_.platform.mixer().devices()) {
    text += formatted("<Device %d>\r\nDriver Name: %s\r\nDriver File: %s\r\n", ++number, toUtf8(device.name).c_str(),
                      toUtf8(device.driver).c_str());
  }
  write(text + (number ? "\r\n\r\n" : "Unknown\r\n\r\n\r\n"));
}

void StartLog::WriteScreen() {
  const Window& window = app_.platform.window();
  std::string text = "[ Window Mode ]\r\n";
  if (window.fullScreen()) {
    const Size size = window.clientSize();
    text = "[ FullScreen Mode ]\r\nDisplay : ";
    if (const std::string monitor = monitorName(app_); !monitor.empty())
      text += monitor + "\r\n" + std::string(10, ' ');
    text += formatted("%d x %d  %dbit\r\n", size.width, size.height, app_.settings.screen.colorDepth);
  }
  const std::string renderer = rendererName(app_);
  if (renderer.empty()) {
    text += "< GDI >";
  } else {
    text += "< DirectDraw >\r\nDriver Name   : " + renderer + "\r\nDriver File   : Unknown\r\n";
    text += "Driver Version: Unknown\r\nDirectDraw    : " + std::string(renderingMode(app_));
    text += "\r\nHAL StretchBlt: " + std::string(drawsInHardware(app_) ? "Yes" : "No ");
    text += "\r\nVideoMemory   : Unknown";
  }
  write(text + "\r\n\r\n\r\n");
}

void StartLog::End() {
  std::string text = "[ Drive Info ]\r\n";
  text += driveLines(app_, {.removable = "Removable Drive",
                            .network = "Network Drive",
                            .disc = "CD/DVD-ROM Drive",
                            .memory = "RAM-Disk Drive",
                            .unknown = "Unknown"});
  text += "\r\n\r\n[ Application ]\r\n";
  for (const std::string& title : app_.platform.system().windowTitles()) text += toUtf8(title) + "\r\n";
  text += "\r\n\r\n[ Process ]\r\n" + processLines(app_);
  write(text + "\r\n< Initialize Done...  " + moment() + " >\r\n");

  // Writing may itself be reported.
  for (std::string more;; file_.Write(more)) {
    const ScopedHold hold(lock_);
    more = std::exchange(heard_, {});
    starting_ = !more.empty();
    if (!starting_) return;
  }
}

}  // namespace vn
