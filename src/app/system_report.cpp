/*
 * Builds the text of the version dialog from blocks of lines. Each helper returns a finished
 * block, and SystemReport joins them behind the lines on the game and the system. The blocks are
 * put together in UTF-8, which is why names from the devices and the system pass through toUtf8,
 * and the whole is turned into code page 932 once, at the very end. The long form must have
 * measured the clock before its blocks are built, as processorLines only reads app.processor.
 */
#include "app/system_report.h"

#include "app/game_app.h"
#include "app/machine_text.h"
#include "platform/encoding.h"

namespace vn {

namespace {

const char* onOff(bool on) { return on ? "有効" : "無効"; }

// One line for each monitor, such as "1920x1080 32bit 60Hz (Primary)". The caller has already
// written the label, so later lines are indented by its 18 columns to stand below the first.
std::string displays(GameApp& app) {
  const std::vector<Monitor>& monitors = app.monitors.monitors();
  std::string text;
  for (const Monitor& monitor : monitors) {
    if (!text.empty()) text += "                  ";
    text += formatted("%dx%d %dbit", static_cast<int>(monitor.bounds.width()),
                      static_cast<int>(monitor.bounds.height()), monitor.depth);
    // A rate of 0 or less is left out rather than shown as 0Hz.
    if (monitor.refreshRate > 0) text += formatted(" %dHz", monitor.refreshRate);
    // With a single monitor the mark would tell nothing.
    if (monitors.size() > 1 && monitor.primary) text += " (Primary)";
    text += "\r\n";
  }
  // The caller relies on at least one finished line, so an empty list still gives one.
  return text.empty() ? "不明\r\n" : text;
}

// Starts with the heading for a window and replaces it in full screen, where the monitor and its
// mode are told as well.
std::string screenLines(GameApp& app) {
  const Window& window = app.platform.window();
  std::string text = "------ ウィンドウモード ------\r\n";
  if (window.fullScreen()) {
    const Size size = window.clientSize();
    text = "------ フルスクリーンモード ------\r\nディスプレイ      : ";
    // The name takes the place behind the label, so the size moves to a line of its own, indented
    // by the label's 20 columns.
    if (const std::string monitor = monitorName(app); !monitor.empty()) text += monitor + "\r\n" + std::string(20, ' ');
    // The depth comes from the settings, where WindowShell::followScreenMode writes 32 for the
    // full screen.
    text += formatted("%dx%d %dbit\r\n", size.width, size.height, app.settings.screen.colorDepth);
  }
  const std::string renderer = rendererName(app);
  // An empty name means that no renderer is at work; the lines below would then have nothing to
  // describe.
  if (renderer.empty()) return text + "GDI描画\r\n\r\n";
  text += "< DirectDraw >\r\nビデオカード      : " + renderer;
  text += "\r\nドライバファイル  : 不明\r\nドライバ Version  : 不明";
  text += "\r\n動作モード        : " + std::string(renderingMode(app));
  text += "\r\nハードウェア拡縮  : " + std::string(onOff(drawsInHardware(app)));
  text += "\r\nVSync待ち描画     : " + std::string(onOff(app.timing.blanksToWait() > 0));
  return text + "\r\n\r\n";
}

// The clock is read from app.processor as it stands, so it is current only if MeasureCpuClockMhz
// has run before.
std::string processorLines(GameApp& app) {
  const ProcessorInfo& processor = app.processor;
  std::string text = "------ CPU ------\r\nCPU情報    : " + processorName(processor) + "\r\n";
  text += formatted("             Vender %s / Type %d / Family %d / Model %d / Stepping %d\r\n", processor.vendor,
                    processor.type, processor.family, processor.model, processor.stepping);
  text += "CPUクロック: " + clockText(processor.clockMhz);
  text += formatted(" (%u CPU)\r\n", app.platform.system().facts().processors);
  text += "キャッシュ : " + cacheText(processor);
  text += formatted("\r\n拡張機能   : FPU %s / TSC %s / CMOV %s\r\n", mark(processor.fpu),
                    mark(processor.timeStampCounter), mark(processor.cmov));
  text += formatted("             MMX %s / SSE %s / SSE2 %s / SSE3 %s\r\n", mark(processor.mmx), mark(processor.sse),
                    mark(processor.sse2), mark(processor.sse3));
  text += formatted("             MMX+ %s / 3DNow! %s / 3DNow!+ %s / HTT %s\r\n\r\n", mark(processor.amdMmx),
                    mark(processor.amd3dNow), mark(processor.amd3dNowExtended), mark(processor.hyperThreading));
  return text;
}

std::string soundLines(GameApp& app) {
  Mixer& mixer = app.platform.mixer();
  const std::vector<SoundDeviceFacts> devices = mixer.devices();
  std::string text = "----- DirectSound -----\r\n";
  // With no device the block ends here, which also keeps devices[0] below within the list.
  if (devices.empty()) return text + "利用できません\r\n";
  text += "DirectSound状態 : " + std::string(onOff(mixer.hasDevice()));
  text += "\r\nサウンドカード  : " + toUtf8(devices[0].name);
  text += "\r\nドライバファイル: " + toUtf8(devices[0].driver) + "\r\n";
  // Only the first device is named above; this line tells that there are more.
  if (devices.size() > 1) text += "※複数のサウンドデバイスが接続されています。\r\n";
  return text;
}

std::string inputLines(GameApp& app) {
  std::string text = "\r\n----- 入力デバイス -----\r\n入力検知方式    : ";
  // Method 0 reads the devices through DirectInput, and only then are their keys, axes and buttons
  // listed. 1 is the Windows API; every other value counts as window messages.
  if (app.settings.user.inputMethod == 0) {
    const DeviceFacts keyboard = app.input.keyboard.facts(), mouse = app.input.mouse.facts();
    text += formatted("DirectInput\r\nキーボード      : %d キー\r\nマウス          : %d 軸 / %d ボタン\r\n",
                      keyboard.buttons, mouse.axes, mouse.buttons);
  } else {
    text += app.settings.user.inputMethod == 1 ? "Windows API\r\n" : "Window Message\r\n";
  }
  return text + "ジョイスティック: " + joystickText(app, {"軸", "ボタン", "無効"}) + "\r\n";
}

std::string detailedLines(GameApp& app) {
  std::string text = screenLines(app) + processorLines(app) + soundLines(app) + inputLines(app);
  text += "\r\n----- ドライブ情報 -----\r\n";
  text += driveLines(app, {.removable = "リムーバブルドライブ",
                           .network = "ネットワークドライブ",
                           .disc = "CD/DVD-ROM ドライブ",
                           .memory = "RAM-DISK ドライブ",
                           .unknown = "不明"});
  return text + "\r\n----- プロセス -----\r\n" + processLines(app);
}

// The heading has no line end of its own: the pieces up to the sound card begin with CR LF
// instead, so the video card can drop out without leaving an empty line.
std::string shortLines(GameApp& app) {
  Mixer& mixer = app.platform.mixer();
  const std::vector<SoundDeviceFacts> devices = mixer.devices();
  const std::string renderer = rendererName(app);
  std::string text = "------ デバイス ------";
  if (!renderer.empty()) text += "\r\nビデオカード    : " + renderer;
  text += "\r\nサウンドカード  : " + (devices.empty() ? "不明" : toUtf8(devices[0].name)) + "\r\nDirectDraw      : ";
  if (renderer.empty()) {
    text += "未初期化\r\n";
  } else {
    text += std::string(renderingMode(app)) + "\r\nVSync待ち描画   : " + onOff(app.timing.blanksToWait() > 0) + "\r\n";
  }
  const auto used = [](bool on) { return on ? "使用する" : "使用しない"; };
  text += formatted("DirectSound     : %s\r\n", onOff(mixer.hasDevice()));
  text += formatted("DirectInput     : %s\r\n", onOff(app.settings.user.inputMethod == 0));
  // The first joystick stands for all: without a device at index 0 the line says that there is
  // none.
  text += formatted("ジョイスティック: %s\r\n", onOff(app.input.DeviceAt(0) != nullptr));
  text += formatted("MMX命令         : %s\r\n", used(app.processor.mmx));
  return text + formatted("SSE命令         : %s\r\n", used(app.processor.sse));
}

}  // namespace

std::string SystemReport(GameApp& app, bool detailed) {
  System& system = app.platform.system();
  // Must come before detailedLines, which prints the clock. The short form shows only the
  // processor's name and does without the measurement.
  if (detailed) MeasureCpuClockMhz(system, app.processor);
  const SystemFacts facts = system.facts();
  std::string text = gameLines(app.store.texts) + "\r\n------ システム ------\r\n";
  text += "OS              : " + toUtf8(facts.systemName) + " (" + toUtf8(facts.systemVersion) + ") ";
  text += toUtf8(facts.language) + "\r\nDirectX         : Unknown\r\n";
  // The long form names the processor in its own block.
  if (!detailed) text += "CPU             : " + processorName(app.processor) + "\r\n";
  text +=
      "メモリ          : " + megabytes(facts.memoryTotal) + "MB (" + megabytes(facts.memoryFree) + "MB 使用可能)\r\n";
  // What is in use is the difference: 4096 MB in total with 3072 MB free shows 1024 MB in use.
  text += "ページファイル  : " + megabytes(facts.swapTotal - facts.swapFree) + "MB 使用中 / ";
  text += megabytes(facts.swapFree) + "MB 使用可能\r\n";
  text += "ディスプレイ    : " + displays(app);
  if (app.display.GetScreenImage()) text += "画面更新方法    : " + rendererName(app) + "\r\n";
  text += "実行ファイル    : " + system.programFile() + "\r\n作業フォルダ    : ";
  // A folder without a host path leaves the rest of the line empty.
  text += app.files.paths().toHost(app.files.paths().baseDirectory()).value_or("");
  text += formatted("\r\n高分解能タイマー: %s\r\nフレームスキップ: %s\r\n\r\n", onOff(app.timing.pacer.usesCounter()),
                    onOff(app.settings.game.countLateFrames));
  return sjis(text + (detailed ? detailedLines(app) : shortLines(app)));
}

}  // namespace vn
