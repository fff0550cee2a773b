#include "objects/compositor/draw_stage.h"

#include <gtest/gtest.h>

#include "display/pictures.h"
#include "framework/frame_timing.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/color_rect_sprite.h"
#include "objects/graphics.h"

namespace vn {
namespace {

// A node that shows one colour everywhere.
struct Panel : ColorRectSprite {
  explicit Panel(uint32_t color, int32_t number = 0) {
    Setup(10, 10, 0xFF000000 | color, 0, 0);
    id = number;
  }
};

class StageTest : public testing::Test {
 protected:
  StageTest() {
    screen.Create(10, 10, 32, kPlainSurface);
    stage.SetTarget(&screen, true);
  }
  uint32_t composed() {
    stage.Compose();
    return screen.GetPixel(5, 5) & 0xFFFFFF;
  }
  std::vector<int32_t> order() const {  // from the front
    std::vector<int32_t> ids;
    for (const DrawListEntry& entry : stage.mainList.entries()) ids.push_back(entry.node->id);
    return ids;
  }
  using Ids = std::vector<int32_t>;

  ActiveGraphics graphics;
  DibSurface screen;
  DrawStage stage;
};

TEST_F(StageTest, LargerPrioritiesLieFurtherBack) {
  Panel a(0xA, 1), b(0xB, 2), c(0xC, 3), back(0xD, 4);
  DrawList& list = stage.mainList;
  EXPECT_EQ(list.Insert(nullptr, 0, 0), 1);
  EXPECT_EQ(list.Insert(&back, 0xFFFFFFFF, 0), 0);
  EXPECT_EQ(list.Insert(&a, 5, 0), 0);
  EXPECT_EQ(list.Insert(&b, 5, 0), 0);
  EXPECT_EQ(list.InsertAfterEqual(&c, 5, 0), 0);
  EXPECT_EQ(list.Insert(&c, 1, 0), 2);
  EXPECT_EQ(order(), (Ids{2, 1, 3, 4}));
  EXPECT_EQ(composed(), 0xBu);
  EXPECT_TRUE(list.SetPriority(&a, 5, true));
  EXPECT_FALSE(a.IsDirty());
  EXPECT_TRUE(list.SetPriority(&a, 5, false));
  EXPECT_EQ(composed(), 0xAu);
  EXPECT_TRUE(list.SetPriorityAfterEqual(&a, 5, false));
  EXPECT_EQ(order(), (Ids{2, 3, 1, 4}));
  DrawList other;
  EXPECT_FALSE(other.SetPriority(&a, 5, false));
  EXPECT_FALSE(other.Remove(&a));
}

TEST_F(StageTest, NodesAreChosenByTheirNumbers) {
  const struct {
    const char* what;
    std::function<void(DrawList&)> act;
    Ids left, visible;
  } cases[] = {
      {"a priority", [](DrawList& l) { l.RemovePriority(1, false); }, {3, 4}, {3, 4}},
      {"all other priorities", [](DrawList& l) { l.RemovePriority(1, true); }, {1, 2}, {1, 2}},
      {"a user value", [](DrawList& l) { l.RemoveWhere(7, -1, false); }, {2, 4}, {2, 4}},
      {"user value and id", [](DrawList& l) { l.RemoveWhere(7, 3, false); }, {1, 2, 4}, {1, 2, 4}},
      {"all other user values", [](DrawList& l) { l.RemoveWhere(7, -1, true); }, {1, 3}, {1, 3}},
      {"hide all", [](DrawList& l) { l.SetVisibleWhere(false, -1, -1, -1, false); }, {1, 2, 3, 4}, {}},
      {"hide what differs from any",
       [](DrawList& l) { l.SetVisibleWhere(false, -1, -1, -1, true); },
       {1, 2, 3, 4},
       {1, 2, 3, 4}},
      {"hide all but one id", [](DrawList& l) { l.SetVisibleWhere(false, -1, -1, 2, true); }, {1, 2, 3, 4}, {2}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    Panel nodes[] = {Panel(1, 1), Panel(2, 2), Panel(3, 3), Panel(4, 4)};
    for (int i = 0; i < 4; ++i) stage.mainList.InsertAfterEqual(&nodes[i], i < 2 ? 1 : 2, i % 2 ? 8 : 7);
    each.act(stage.mainList);
    EXPECT_EQ(order(), each.left);
    Ids visible;
    for (const DrawListEntry& entry : stage.mainList.entries()) {
      if (entry.node->IsVisible()) visible.push_back(entry.node->id);
    }
    EXPECT_EQ(visible, each.visible);
  }
}

TEST_F(StageTest, DrawsOnlyWhatHasChanged) {
  composed();
  Panel panel(0x112233);
  panel.SetBounds(2, 2, 1, 1);
  stage.mainList.Insert(&panel, 0, 0);
  stage.mainList.Remove(&panel);  // never seen
  EXPECT_EQ(stage.Compose(), -1);
  stage.mainList.Insert(&panel, 0, 0);
  DirtyRegion drawn;
  EXPECT_EQ(stage.Compose(&drawn, nullptr, 100, 0), 0);
  EXPECT_TRUE(drawn.empty());  // moved out of the target's size
  panel.SetVisible(false);
  panel.MoveBy(5, 0);
  EXPECT_EQ(stage.Compose(&drawn), 0);
  EXPECT_EQ(drawn.bounds(), (Rect{1, 1, 8, 3}));
  EXPECT_EQ(stage.Compose(&drawn), -1);
  panel.MoveBy(1, 0);
  stage.ClearDirty();
  EXPECT_EQ(stage.Compose(), -1);
}

TEST_F(StageTest, ForgottenChangesLeaveNoTrail) {
  Panel panel(0x112233);
  panel.SetBounds(2, 2, 0, 0);
  stage.mainList.Insert(&panel, 0, 0);
  for (const bool drawnOtherwise : {false, true}) {
    composed();
    panel.MoveBy(3, 0);
    stage.ClearDirty();
    if (drawnOtherwise) stage.ComposeInto(&screen, 0, 0, true);
    panel.MoveBy(0, 3);
    composed();
    DibSurface whole;
    whole.Create(10, 10, 32, kPlainSurface);
    stage.ComposeInto(&whole, 0, 0, true);
    EXPECT_EQ(pixelsOf(screen), pixelsOf(whole)) << drawnOtherwise;
  }
}

TEST_F(StageTest, BackgroundsAreStretchedAndTurnedOnce) {
  DibSurface image, small;
  image.Create(10, 10, 32, kPlainSurface);
  image.FillArgb(0x404040);
  image.FillArgbXYWH(0, 0, 5, 5, 0xFF0000);
  stage.SetBackgroundColor(1, 2, 3, false);
  EXPECT_FALSE(stage.PrepareBackground(0, 0, 5, 5, nullptr));
  EXPECT_FALSE(stage.SetBackgroundAnchor(0, 0, 0));
  ASSERT_TRUE(stage.SetBackgroundImage(&image, 4, 4, true));
  EXPECT_EQ(composed(), 0x404040u);
  EXPECT_EQ(screen.GetPixel(0, 0), 0xFF0000u);
  EXPECT_EQ(screen.GetPixel(1, 1), 0x404040u);

  EXPECT_TRUE(stage.PrepareBackground(4, 4, 4, 4, nullptr));
  EXPECT_FALSE(stage.PrepareBackground(4, 4, 4, 4, nullptr));
  EXPECT_EQ(composed(), 0xFF0000u);
  EXPECT_EQ(screen.GetPixel(2, 2), 0x010203u);
  EXPECT_EQ(stage.backgroundView(), (BackgroundView{{4, 4}, {4, 4}, {0, 0, 10, 10}}));
  EXPECT_TRUE(stage.PrepareBackground(0, 0, 0, 0, nullptr));
  EXPECT_FALSE(stage.backgroundView().stretched());
  EXPECT_EQ(composed(), 0x404040u);

  EXPECT_TRUE(stage.SetBackgroundZoom(0, 0, 256, 1));  // half a turn about the centre
  EXPECT_FALSE(stage.SetBackgroundZoom(0, 0, 256, 1));
  composed();
  EXPECT_EQ(screen.GetPixel(8, 8), 0xFF0000u);
  EXPECT_TRUE(stage.SetBackgroundZoom(0, 0, 512, 1));
  EXPECT_EQ(stage.backgroundCopy(), nullptr);

  small.Create(3, 3, 8, kPlainSurface);
  stage.SetBackgroundImage(&small, 0, 0, true);
  EXPECT_FALSE(stage.SetBackgroundZoom(0, 0, 9, 1));
}

// Whatever its size, and wherever it stood before.
TEST_F(StageTest, AWholeImageFillsThePageWhenItIsStretchedToIt) {
  const struct {
    int32_t size;
    Point offset;
  } cases[] = {{20, {}}, {4, {}}, {10, {}}, {10, {6, 0}}};
  for (const auto& [size, offset] : cases) {
    DibSurface image;
    image.Create(size, size, 32, kPlainSurface);
    image.FillArgb(0xFF0000);
    image.FillArgbXYWH(size / 2, 0, size / 2, size, 0x00FF00);
    stage.SetBackgroundImage(&image, offset.x, offset.y, true);
    EXPECT_TRUE(stage.PrepareBackground(0, 0, 10, 10, nullptr));
    composed();
    EXPECT_EQ(screen.GetPixel(1, 5), 0xFF0000u) << size << " " << offset.x;
    EXPECT_EQ(screen.GetPixel(8, 5), 0x00FF00u) << size << " " << offset.x;
  }
}

TEST_F(StageTest, AStretchedOrTurnedImageIsSeenUntilAnotherComes) {
  for (const auto& [how, beside] : {std::pair{0, false}, {1, false}, {1, true}, {2, true}}) {
    auto image = std::make_unique<DibSurface>();
    image->Create(10, 10, 32, kPlainSurface);
    image->FillArgb(0xFF0000);
    stage.SetBackgroundColor(0, 0, 255, true);
    stage.SetBackgroundImage(image.get(), 0, 0, true);
    if (how == 1) stage.PrepareBackground(1, 1, 8, 8, nullptr);
    if (how == 2) stage.SetBackgroundZoom(0, 0, 128, 1);
    composed();
    image.reset();
    stage.InvalidateAll();
    composed();
    EXPECT_EQ(screen.GetPixel(5, 5), how == 0 ? 0x0000FFu : 0xFF0000u) << how;
    beside ? stage.setBackgroundColor(0x00FF00) : stage.SetBackgroundColor(0, 255, 0, true);
    composed();
    EXPECT_EQ(screen.GetPixel(5, 5), 0x00FF00u) << how;
  }
}

// Windows that let the background through would otherwise be seen twice there.
TEST_F(StageTest, BackgroundsGoOnBeyondTheirEdgesWhenTheyAreMoved) {
  DibSurface room;
  room.Create(10, 10, 32, kPlainSurface);
  for (int32_t i = 0; i < 100; ++i) room.SetPixel(i % 10, i / 10, 0xFF000000u | static_cast<uint32_t>(i));
  Panel window(0xFFFFFF);
  window.SetOpacity(100);
  stage.mainList.Insert(&window, 0, 0);
  stage.SetBackgroundImage(&room, 0, 0, true);
  window.SetVisible(false);
  const auto number = [&](int32_t x, int32_t y) { return screen.GetPixel(x, y) & 0xFFFFFF; };
  const auto expectMoved = [&](Point by) {
    for (int32_t i = 0; i < 100; ++i) {
      const int32_t x = std::clamp(i % 10 + by.x, 0, 9), y = std::clamp(i / 10 + by.y, 0, 9);
      ASSERT_EQ(number(i % 10, i / 10), static_cast<uint32_t>(y * 10 + x)) << by.x << ", " << by.y << ": " << i;
    }
  };
  for (const Point by : {Point{3, 2}, {-3, -2}, {4, -1}, {-1, 4}, {12, 0}, {0, -12}, {0, 0}}) {
    window.SetVisible(true);
    stage.Compose();
    window.SetVisible(false);
    stage.ShakeBackground(by, false);
    stage.Compose();
    expectMoved(by);
  }
}

// Whatever was there before, and however the image is seen.
TEST_F(StageTest, BesideASmallBackgroundLiesItsColour) {
  DibSurface small, wide;
  small.Create(4, 3, 32, kPlainSurface);
  small.FillArgb(0x00FF00);
  wide.Create(10, 3, 32, kPlainSurface);
  wide.FillArgb(0x00FF00);
  const Rect beyond{-4, 0, 16, 20};
  const struct {
    const char* what;
    std::function<void()> show;
    Rect seen;
  } cases[] = {
      {"as it is", [&] { stage.SetBackgroundImage(&small, 0, 0, true); }, {0, 0, 4, 3}},
      {"moved", [&] { stage.SetBackgroundImage(&small, -5, 1, true); }, {5, 0, 9, 2}},
      {"far away", [&] { stage.SetBackgroundImage(&small, 50, 0, true); }, {}},
      {"shaken",
       [&] {
         stage.SetBackgroundImage(&small, 0, 0, true), stage.ShakeBackground({-2, -2}, false);
       },
       {2, 2, 6, 5}},
      {"a strip, shaken",
       [&] {
         stage.SetBackgroundImage(&wide, 0, 0, true), stage.ShakeBackground({-2, -2}, false);
       },
       {0, 2, 10, 5}},
      {"a strip, shaken in a frame",
       [&] {
         stage.SetBackgroundImage(&wide, 0, 0, true), stage.ShakeBackground({-2, -2}, true);
       },
       {2, 2, 10, 5}},
      {"from further away",
       [&] { stage.SetBackgroundImage(&small, 0, 0, true), stage.PrepareBackground(0, 0, 10, 10, &beyond); },
       {2, 0, 4, 2}},
      {"another colour",
       [&] { stage.SetBackgroundImage(&small, 0, 0, true), stage.Compose(), stage.setBackgroundColor(0x000080); },
       {0, 0, 4, 3}},
      {"another colour behind a part",
       [&] {
         stage.SetBackgroundImage(&small, 0, 0, true);
         stage.PrepareBackground(1, 1, 8, 6, nullptr);
         stage.Compose();
         stage.setBackgroundColor(0x000080);
       },
       {1, 1, 9, 7}}};
  for (const auto& each : cases) {
    screen.FillArgb(0xFF0000);
    stage.setBackgroundColor(0x000040);
    stage.ShakeBackground({}, false);
    each.show();
    stage.Compose();
    DibSurface snapshot;
    snapshot.Create(10, 10, 32, kPlainSurface);
    stage.ComposeInto(&snapshot, 0, 0, true);
    EXPECT_EQ(pixelsOf(screen), pixelsOf(snapshot)) << each.what;
    for (int32_t i = 0; i < 100; ++i) {
      const uint32_t expected = each.seen.contains(Point{i % 10, i / 10}) ? 0x00FF00 : stage.backgroundColor();
      ASSERT_EQ(screen.GetPixel(i % 10, i / 10) & 0xFFFFFF, expected) << each.what << ": " << i;
    }
  }
}

TEST_F(StageTest, SnapshotsChooseNodesAndChangeNothing) {
  Panel one(0xAA, 1), two(0xBB, 2);
  stage.mainList.Insert(&two, 1, 0);
  stage.mainList.Insert(&one, 0, 0);
  DibSurface snapshot, other;
  snapshot.Create(10, 10, 32, kPlainSurface);
  other.Create(9, 10, 32, kPlainSurface);
  for (bool banding : {false, true}) {
    DrawStage::banding = banding;
    const uint32_t expected[] = {0xAA, 0xBB, 0xAA, 0};
    for (uint8_t filter = 0; filter < 4; ++filter) {
      ASSERT_EQ(stage.ComposeInto(&snapshot, filter, 2, true), 0);
      EXPECT_EQ(snapshot.GetPixel(5, 5) & 0xFFFFFF, expected[filter]);
    }
  }
  EXPECT_TRUE(one.IsDirty());
  EXPECT_EQ(stage.ComposeInto(&other, 0, 0, true), 2);
  EXPECT_EQ(stage.ComposeInto(nullptr, 0, 0, true), 1);
}

TEST_F(StageTest, AScreenOfEightBitsIsShownInItsColours) {
  SceneOverlayCanvas canvas;
  ASSERT_EQ(canvas.Create(10, 10, 8, kWithStage), 0);
  const uint32_t colors[] = {0x111111, 0x3366CC};
  canvas.GetSurface()->SetPalette(colors, 2, 0);
  canvas.GetStage()->SetBackgroundColor(1, 0, 0, true);
  EXPECT_EQ(canvas.PresentChanges(true).pixels[0], 0x3366CCu);
  EXPECT_EQ(canvas.RecreatePicture(32), 0);
  EXPECT_EQ(canvas.PresentChanges(true).changed.size(), 1u);
  EXPECT_TRUE(canvas.PresentChanges(true).changed.empty());
}

TEST_F(StageTest, ACanvasWithoutAStageShowsWhatIsDrawnOnIt) {
  SceneOverlayCanvas canvas;
  ASSERT_EQ(canvas.Create(10, 10, 32, kWithoutStage), 0);
  canvas.PresentChanges(false);
  EXPECT_TRUE(canvas.PresentChanges(true).changed.empty());
  canvas.GetSurface()->FillXYWH(2, 3, 4, 5, 9, 9, 9);
  const ScreenFrame frame = canvas.PresentChanges(true);
  ASSERT_EQ(frame.changed.size(), 1u);
  EXPECT_EQ(frame.changed[0], (Rect{2, 3, 6, 8}));
  EXPECT_EQ(canvas.BeginTransition(nullptr, 0, true, false), 1);
}

// Counts how it is asked to draw.
class Counter : public ScreenTransition {
 public:
  Counter(uint8_t kind, std::vector<int32_t>& heights) : kind_(kind), heights_(heights) {}
  uint8_t GetKind() const override { return kind_; }
  std::string_view GetName() const override { return "counter"; }
  int Init(StageCanvas*, const Args&) override { return 0; }
  uint32_t Update(uint32_t) override { return 0; }
  int32_t IsFinished() const override { return 0; }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    heights_.push_back(request.size.height);
    return 0;
  }

 private:
  uint8_t kind_;
  std::vector<int32_t>& heights_;
};

TEST_F(StageTest, TransitionsAreDrawnInBands) {
  const struct {
    int32_t width, height;
    uint8_t kind;
    size_t bands;
    int32_t last;
  } cases[] = {{39, 200, 0, 2, 72}, {300, 100, 0, 7, 4}, {320, 80, 0, 10, 8}, {320, 80, 1, 1, 80}, {320, 80, 2, 10, 8}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.width);
    SceneOverlayCanvas canvas;
    ScenePlainCanvas next, other;
    canvas.Create(each.width, each.height, 32, kWithOverlay);
    next.Create(each.width, each.height, 32, kWithoutStage);
    other.Create(each.width, each.height + 1, 32, kWithoutStage);
    std::vector<int32_t> heights;
    const auto begin = [&](uint8_t mode) {
      return canvas.BeginTransition(std::make_unique<Counter>(each.kind, heights), mode, false, false);
    };
    EXPECT_EQ(begin(0), 2);
    EXPECT_EQ(canvas.SetNextCanvas(&next), 0);
    EXPECT_EQ(canvas.SetNextCanvas(&other), 1);
    EXPECT_EQ(canvas.GetNextCanvas(), &next);
    EXPECT_EQ(begin(1), each.kind == 2 ? 0 : 3);
    next.Create(each.width, each.height, 32, kWithStage);
    canvas.SetNextCanvas(&next);
    EXPECT_EQ(begin(2), 4);
    EXPECT_FALSE(canvas.IsTransitionRunning());
    EXPECT_EQ(begin(1), 0);
    canvas.PresentChanges(true);
    ASSERT_EQ(heights.size(), each.bands);
    EXPECT_EQ(heights.back(), each.last);
  }
}

// Shows the first picture, or the second, where it was told to find them.
class Copier : public Counter {
 public:
  Copier(uint8_t kind, bool second) : Counter(kind, heights_), second_(second) {}
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const Point from = second_ ? request.src2At : request.src1At;
    const Rect part = Rect::at(from.x, from.y, request.size.width, request.size.height);
    request.dest->Blt(second_ ? request.src2 : request.src1, request.destAt.x, request.destAt.y, &part);
    return 0;
  }

 private:
  bool second_;
  std::vector<int32_t> heights_;
};

TEST_F(StageTest, TransitionsOfBackgroundsShowThemAsTheStagesDo) {
  DibSurface image;
  image.Create(30, 30, 32, kPlainSurface);
  for (int32_t i = 0; i < 900; ++i) image.FillArgbXYWH(i % 30, i / 30, 1, 1, static_cast<uint32_t>(i));
  const std::function<void(DrawStage&)> views[] = {
      [&](DrawStage& s) { s.SetBackgroundImage(&image, 0, 0, true); },
      [&](DrawStage& s) { s.SetBackgroundImage(&image, 7, 11, true); },
      [&](DrawStage& s) { s.SetBackgroundImage(&image, -3, 25, true); },  // not all of the screen is covered
      [&](DrawStage& s) {
        s.SetBackgroundImage(&image, 0, 0, true);
        s.PrepareBackground(0, 0, 10, 10, nullptr);
      }};
  for (const auto& view : views) {
    SceneOverlayCanvas canvas;
    ScenePlainCanvas next;
    canvas.Create(10, 10, 32, kWithStage);
    next.Create(10, 10, 32, kWithStage);
    canvas.SetNextCanvas(&next);
    view(*canvas.GetStage());
    view(*next.GetStage());
    const auto frame = [&] {
      const uint32_t* pixels = canvas.PresentChanges(true).pixels;
      return std::vector<uint32_t>(pixels, pixels + 100);
    };
    const std::vector<uint32_t> shown = frame();
    for (const auto& [kind, second] : {std::pair{0, false}, {1, true}, {2, false}}) {
      ASSERT_EQ(canvas.BeginTransition(std::make_unique<Copier>(kind, second), 2, false, false), 0);
      EXPECT_EQ(frame(), shown) << kind;
      canvas.EndTransition();
    }
  }
}

TEST_F(StageTest, TransitionsMayDrawInIdleTime) {
  FrameTiming timing;
  IdleDrawing::SetTiming(&timing);
  SceneOverlayCanvas canvas, next;
  canvas.Create(10, 10, 32, kWithStage);
  next.Create(10, 10, 32, kWithStage);
  canvas.SetNextCanvas(&next);
  std::vector<int32_t> heights;
  for (bool wanted : {true, false}) {
    canvas.BeginTransition(std::make_unique<Counter>(0, heights), 1, true, wanted);
    EXPECT_EQ(timing.drawsWhileIdle(), wanted);
  }
  canvas.BeginTransition(std::make_unique<Counter>(0, heights), 1, true, true);
  canvas.Release();
  EXPECT_FALSE(timing.drawsWhileIdle());
  IdleDrawing::SetTiming(nullptr);
}

}  // namespace
}  // namespace vn
