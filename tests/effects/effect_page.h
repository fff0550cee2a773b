// A page with the next one behind it, on which a test runs effects by name.
#pragma once

#include <gtest/gtest.h>

#include "effects/effect_fixture.h"
#include "effects/layer/dcp_plugin_host.h"
#include "framework/frame_timing.h"
#include "framework/idle_drawing.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/sprite.h"
#include "objects/graphics.h"
#include "platform/threads.h"

namespace vn {

// Tests derive from this and go through begin, tick and pixel: begin hands an effect to the task
// list, tick moves the clock and runs the list once, pixel composes the page and reads the result.
class EffectPage : public testing::Test {
 protected:
  explicit EffectPage(Size size = {16, 8}) : size(size) {}
  void SetUp() override {
    effects.RegisterBuiltIns(game.services);
    page->Create(size.width, size.height, 32, kWithOverlay);
    next->Create(size.width, size.height, 32, kWithStage);
    page->SetNextCanvas(next.get());
    page->GetStage()->SetBackgroundColorValue(0x0000FF, true);
    // The timing is a member, so TearDown has to take its address back before the fixture dies.
    IdleDrawing::SetTiming(&timing);
  }
  void TearDown() override { IdleDrawing::SetTiming(nullptr); }

  // Ownership goes to startEffect, so the pointer returned lasts only as long as the effect
  // itself; a test that may outlive it wraps it in Weak. A refusal gives null and leaves its
  // number in code.
  LayerEffect* begin(std::string_view name, const std::vector<ArgValue>& values) {
    std::unique_ptr<LayerEffect> effect = effects.CreateObjectByName(name);
    LayerEffect* begun = effect.get();
    code = startEffect(std::move(effect), tasks, page.get(), Args(world, values));
    return code == 0 ? begun : nullptr;
  }
  // With 0 the tasks run once at an unchanged time, which tests use to let an effect take its
  // starting time.
  void tick(uint32_t milliseconds) {
    sleepFor(milliseconds);
    tasks.Tick(now());
  }
  int32_t control(LayerEffect* effect, std::initializer_list<ArgValue> values) {
    return effect->Control(Args(world, values));
  }
  uint32_t pixel(int32_t x, int32_t y) {
    page->GetStage()->Compose();
    return page->GetSurface()->GetPixel(x, y) & 0xFFFFFF;
  }

  // A picture of one colour, or one whose pixels tell their place: 0xFFyyxx.
  std::unique_ptr<DibSurface> picture(Size of, std::optional<uint32_t> color = {}) {
    auto made = std::make_unique<DibSurface>();
    made->Create(of.width, of.height, 32, kPlainSurface);
    made->setHasAlpha(color.has_value());
    made->FillArgb(0xFF000000 | color.value_or(0));
    for (int32_t y = 0; !color && y < of.height; ++y) {
      auto* row = reinterpret_cast<uint32_t*>(made->GetRowPointer(y));
      // Places stay distinct up to 256 by 256: x 5, y 2 gives 0xFF000205.
      for (int32_t x = 0; x < of.width; ++x) row[x] |= static_cast<uint32_t>(y << 8 | x);
    }
    return made;
  }
  // The same as a file of the game.
  void store(const std::string& name, Size of, std::optional<uint32_t> color = {}) {
    game.make("SYS/readme.txt");
    // A failed ASSERT leaves only this helper; the test itself goes on.
    ASSERT_EQ(picture(of, color)->SaveImage(game.images, name, 0, kBitmapLoader), 0);
  }
  // A sprite of one colour on the page.
  std::unique_ptr<Sprite> sprite(DibSurface& image, uint32_t color, const Rect& place) {
    image.Create(static_cast<int32_t>(place.width()), static_cast<int32_t>(place.height()), 32, kPlainSurface);
    image.setHasAlpha(true);
    image.FillArgb(0xFF000000 | color);
    auto made = std::make_unique<Sprite>();
    made->SetImage(&image, nullptr, place.left, place.top);
    // The list gets a bare pointer; the caller keeps both the sprite and its image.
    page->GetStage()->mainList.Insert(made.get(), 100, 0);
    return made;
  }

  const Size size;
  // The start lies 256 ms before the end of 32 bits.
  VirtualTime time{0xFFFFFF00};  // the clock wraps on the way
  ActiveGraphics graphics;
  EffectFixture game;
  ScriptWorld world;
  DcpPluginHost effects{game.files};
  FrameTiming timing;
  std::unique_ptr<SceneOverlayCanvas> page = std::make_unique<SceneOverlayCanvas>();
  std::unique_ptr<ScenePlainCanvas> next = std::make_unique<ScenePlainCanvas>();
  // Declared after the canvases and the plugin host, so the effects in it are destroyed while
  // those are still there.
  TaskList tasks;
  int code = 0;
};

}  // namespace vn
