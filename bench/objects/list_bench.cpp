// A long list as the player scrolls through it, line by line.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "display/images/graphics_library.h"
#include "display/images/ygp_plugin_host.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/widgets/check_list_box.h"
#include "platform/encoding.h"
#include "platform/offline/offline.h"
#include "resources/file_system.h"

namespace {

using namespace vn;

// 1: every other line has a face of its own.
void scrolledList(benchmark::State& state) {
  // The library is held here and made active as a bare pointer. The inner scope makes the canvas,
  // font, thumb and list go away while it is still active. Only then is the pointer cleared and
  // the library freed.
  const std::unique_ptr<GraphicsLibrary> library(GetLibrary());
  SetActiveGraphicsLibrary(library.get());
  {
    const auto platform = makeOfflinePlatform();
    FileSystem files(platform->disk(), platform->system());
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "stagerun_list_bench";
    std::filesystem::create_directories(folder);
    files.paths().InitBaseDirectory(folder.string());
    YgpPluginHost host(files);
    host.RegisterBuiltIns();
    DibSurface thumb;
    thumb.Create(64, 20, 32, kPlainSurface);
    thumb.FillArgb(0xFF808080);
    // The bar names THUMB.BMP as its image, so the file has to be written before Init runs.
    thumb.SaveImage(host, "THUMB.BMP", 0);
    GlyphFont font(platform->fonts());
    font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
    SceneOverlayCanvas canvas;
    canvas.Create(1280, 720, 32, kWithOverlay);

    CheckListBox list(host);
    list.Init(
        {&canvas.GetStage()->mainList, 1},
        {.font = &font, .height = 600, .width = 800, .bar = {"THUMB.BMP", 2, 2}, .barLength = 600, .barAt = {820, 0}});
    for (int line = 0; line < 10'000; ++line) {
      const bool own = state.range(0) && line % 2;
      list.AddLine(sjis("第") + std::to_string(line) + sjis("行の文章は少し長い。"), own ? sjis("ＭＳ Ｐゴシック") : "",
                   false);
    }
    // All 10,000 lines are laid down before the timing starts, so the loop below measures
    // scrolling only.
    list.Redraw();
    for (auto _ : state) {
      // At the end the bar jumps back to the top, so that every pass still has a line to scroll
      // to.
      if (list.bar().value() == list.bar().maximum()) list.bar().SetValue(0);
      list.bar().ScrollLine(true);
      canvas.PresentChanges(false);
    }
    std::filesystem::remove_all(folder);
  }
  SetActiveGraphicsLibrary(nullptr);
}
BENCHMARK(scrolledList)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
