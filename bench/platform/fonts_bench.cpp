#include <benchmark/benchmark.h>

#include "platform/encoding.h"
#include "platform/fonts.h"

namespace vn {
namespace {

// Part of every start of the program.
void BM_FindFonts(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(makeFonts());
}
BENCHMARK(BM_FindFonts)->Unit(benchmark::kMillisecond);

// Kanji that no cache knows yet, as when a page of new text opens.
void BM_DrawGlyphs(benchmark::State& state) {
  const auto fonts = makeFonts();
  const auto face = fonts->open({sjis("ＭＳ ゴシック"), 26});
  uint16_t character = 0x889F;
  FaceGlyph glyph;
  for (auto _ : state) {
    face->glyph(character, GlyphLevels::k65, glyph);
    character = character == 0x88FC ? 0x889F : static_cast<uint16_t>(character + 1);
  }
}
BENCHMARK(BM_DrawGlyphs)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vn
