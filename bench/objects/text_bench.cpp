// A page of 400 characters of a novel, laid out and drawn into a message window.
#include <benchmark/benchmark.h>

#include "display/images/graphics_library.h"
#include "display/images/ygp_plugin_host.h"
#include "objects/compositor/draw_list.h"
#include "objects/windows/ui_window.h"
#include "platform/encoding.h"
#include "platform/offline/offline.h"

namespace {

using namespace vn;

constexpr int kCharacters = 400;

std::string novel() {
  const std::string text = sjis(
      "「吾輩は猫である。名前はまだ無い。」どこで生れたかとんと見当がつかぬ。何でも薄暗いじめじめした所でニャーニャー"
      "泣いていた事だけは記憶している。吾輩はここで始めて人間というものを見た。しかもあとで聞くとそれは書生という人間中"
      "で一番獰悪な種族であったそうだ。この書生というのは時々我々を捕えて煮て食うという話である。");
  std::string page;
  while (page.size() < 2 * kCharacters) page += text;
  // Every character of this text takes two bytes, so 800 bytes are 400 characters and the cut
  // cannot split one.
  page.resize(2 * kCharacters);
  return page;
}

// The members depend on their order: the font is built from the platform, and the window from the
// host, which needs the files. The constructor's body runs after all of them exist, and makes the
// library active before it sets the font and creates the window.
struct Page {
  explicit Page(uint16_t cacheCapacity) : font(platform->fonts(), cacheCapacity) {
    SetActiveGraphicsLibrary(library.get());
    font.SetFont(26, false, false, sjis("ＭＳ ゴシック"));
    window.Create({&list, 1, 0}, {800, 600}, {0, 0}, &font, nullptr);
  }
  ~Page() { SetActiveGraphicsLibrary(nullptr); }
  void write() {
    window.NewPage(true);
    // PutCharacter takes what it has drawn off the front of this view. The text itself stays whole
    // for the next page.
    std::string_view left = text;
    while (!left.empty() && window.PutCharacter(left) <= 0) continue;
    // The loop above also stops when PutCharacter returns a positive value. Text left over then
    // means that the page was not written in full, and its time would say nothing.
    if (!left.empty()) std::abort();
  }

  std::unique_ptr<GraphicsLibrary> library{GetLibrary()};
  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform();
  FileSystem files{platform->disk(), platform->system()};
  YgpPluginHost host{files};
  DrawList list;
  GlyphFont font;
  UiWindow window{host};
  const std::string text = novel();
};

void MessagePage(benchmark::State& state, uint16_t cacheCapacity, bool vertical, uint8_t edge) {
  Page page(cacheCapacity);
  page.font.edgeMode = edge;
  page.font.shadow = {1, 1};
  page.window.SetVertical(vertical, true);
  // One page goes first without being timed, so that work done only once, such as filling the
  // font's cache, stays out of the result.
  page.write();
  for (auto _ : state) page.write();
}
BENCHMARK_CAPTURE(MessagePage, plain, 512, false, kNoEdge)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(MessagePage, shadow, 512, false, kShadowEdge)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(MessagePage, outline, 512, false, kOutlineEdge)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(MessagePage, columns, 512, true, kOutlineEdge)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(MessagePage, withoutCache, 0, false, kOutlineEdge)->Unit(benchmark::kMicrosecond);

}  // namespace
