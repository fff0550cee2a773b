// Scripts do anything in any order. Whatever they do, the screen, which is only told what has changed, must look as if
// everything had been drawn anew.
#include <gtest/gtest.h>

#include "display/pictures.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/sprite.h"
#include "objects/graphics.h"

namespace vn {
namespace {

// The canvases, the copy of the screen and the fresh drawing share this size, so their pixels can
// be compared by index.
constexpr int32_t kWidth = 90, kHeight = 60;

// A transition that lays the second picture at half opacity over the first and ends after a given
// number of frames.
class HalfFade : public ScreenTransition {
 public:
  HalfFade(uint8_t kind, int steps) : kind_(kind), steps_(steps) {}
  uint8_t GetKind() const override { return kind_; }
  std::string_view GetName() const override { return "half"; }
  int Init(StageCanvas*, const Args&) override { return 0; }
  uint32_t Update(uint32_t) override { return 0; }
  // A value of -1 reports the end, and 0 means that frames are still to come.
  int32_t IsFinished() const override { return steps_ <= 0 ? -1 : 0; }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const Rect from = Rect::at(request.src1At.x, request.src1At.y, request.size.width, request.size.height);
    request.dest->Blt(request.src1, request.destAt.x, request.destAt.y, &from);
    if (request.src2) request.dest->OpacityBlt(request.src2, 128, request.destAt.x, request.destAt.y, &from);
    // A frame may be asked for in several pieces; only one that starts at the top counts as a
    // step.
    if (request.at.y == 0) --steps_;
    return 0;
  }

 private:
  uint8_t kind_;
  int steps_;
};

// Destroys a random object. The game tells nobody about it, so sprites, lists and stages that used
// the object have to cope.
template <class T>
void dropOne(std::vector<std::unique_ptr<T>>& objects, Dice& dice) {
  if (!objects.empty()) objects.erase(objects.begin() + dice.number(0, static_cast<int32_t>(objects.size()) - 1));
}
template <class T>
T* pick(const std::vector<std::unique_ptr<T>>& objects, Dice& dice) {
  // An empty list gives null, which the callers have to expect; it also keeps the dice from a
  // range that ends at -1.
  return objects.empty() ? nullptr : objects[dice.number(0, static_cast<int32_t>(objects.size()) - 1)].get();
}

// Owns images, nodes and canvases and changes them at random. step makes one change. show plays
// the part of the window: it copies only the reported rectangles into screen_ and compares that
// with a complete new drawing of the stage.
class RandomGame {
 public:
  // Sprites that share a turned picture see what becomes of it only when they are told, so that those games only must
  // not break anything.
  explicit RandomGame(uint32_t seed) : dice_(seed), sharing_(seed % 4 == 0) {
    makeCanvas();
    makeCanvas();
    screen_.resize(kWidth * kHeight);
  }

  void step() {
    // The numbers 9 to 19 fall to the default, so a little more than half of the steps change a
    // node.
    switch (dice_.number(0, 19)) {
      case 0:
        makeImage();
        break;
      case 1:
        if (dice_.chance(40)) dropOne(images_, dice_);
        break;
      case 2:
        if (dice_.chance(40)) dropOne(nodes_, dice_);
        break;
      case 3:
        if (dice_.chance(10)) dropOne(canvases_, dice_);
        break;
      case 4:
        makeCanvas();
        break;
      case 5:
      case 6:
        makeNode();
        break;
      case 7:
        changeBackground();
        break;
      case 8:
        pairCanvases();
        break;
      default:
        changeNode();
    }
  }

  // One frame, and whether the screen is right.
  void show() {
    StageCanvas* canvas = canvases_.empty() ? nullptr : canvases_.front().get();
    if (!canvas) return;
    // Asked before presenting, because the frame may be the last of the transition and still show
    // the mixture.
    const bool fading = canvas->IsTransitionRunning();
    if (dice_.chance(20) && canvas->Defer()) {
      // After a deferred frame no canvas counts as shown, so the next presentation has to be a
      // complete one.
      shown_ = nullptr;
      if (dice_.chance(50)) return;
      screen_ = pixelsOf(*canvas->GetSurface());
    } else {
      // Remembers the canvas and tells whether another one was shown before. The list of changes
      // is relative to the last frame, so a new canvas must be presented in full.
      const bool other = std::exchange(shown_, canvas) != canvas;
      const ScreenFrame frame = canvas->PresentChanges(!other);
      for (const Rect& rect : frame.changed) {
        // A rectangle outside the screen would make the copy below write outside screen_.
        ASSERT_TRUE((Rect{0, 0, kWidth, kHeight}.contains(rect)));
        for (int32_t y = rect.top; y < rect.bottom; ++y) {
          // The pitch counts bytes and the pixels have four each, hence the division.
          const uint32_t* row = frame.pixels + static_cast<ptrdiff_t>(y) * frame.pitch / 4;
          std::copy(row + rect.left, row + rect.right, screen_.begin() + y * kWidth + rect.left);
        }
      }
    }
    DibSurface whole;
    whole.Create(kWidth, kHeight, 32, kPlainSurface);
    // The full drawing must succeed in every game, even where its pixels are not compared below.
    ASSERT_EQ(canvas->GetStage()->ComposeInto(&whole, 0, 0, true), 0);
    if (sharing_ || fading) return;
    const std::vector<uint32_t> expected = pixelsOf(whole);
    // Finds the first differing pixel. Index 185, for example, is reported as 5, 2 in rows of 90.
    const auto [seen, right] = std::mismatch(screen_.begin(), screen_.end(), expected.begin());
    const auto at = seen - screen_.begin();
    ASSERT_TRUE(seen == screen_.end()) << std::hex << *seen << " instead of " << *right << std::dec << " at "
                                       << at % kWidth << ", " << at / kWidth;
  }

 private:
  void makeImage() {
    auto image = std::make_unique<DibSurface>();
    makeRandom(*image, dice_.number(1, 50), dice_.number(1, 50), dice_.chance(20) ? 8 : 32, dice_);
    image->setHasAlpha(dice_.chance(50));
    if (dice_.chance(20)) image->SetColorKeyAt(0, 0);
    images_.push_back(std::move(image));
  }

  void makeCanvas() {
    std::unique_ptr<StageCanvas> canvas;
    if (dice_.chance(70)) {
      canvas = std::make_unique<SceneOverlayCanvas>();
    } else {
      canvas = std::make_unique<ScenePlainCanvas>();
    }
    ASSERT_EQ(canvas->Create(kWidth, kHeight, 32, kWithOverlay), 0);
    canvases_.push_back(std::move(canvas));
  }

  void makeNode() {
    if (dice_.chance(20)) {
      auto panel = std::make_unique<ColorRectSprite>();
      panel->Setup(dice_.number(0, 40), dice_.number(0, 40), dice_.word(), dice_.number(-20, 90),
                   dice_.number(-20, 60));
      panel->SetBlendMethod(static_cast<uint8_t>(dice_.number(0, 3)));
      nodes_.push_back(std::move(panel));
    } else if (DibSurface* image = pick(images_, dice_)) {
      auto sprite = std::make_unique<Sprite>();
      sprite->SetImage(image, nullptr, dice_.number(-20, 90), dice_.number(-20, 60));
      nodes_.push_back(std::move(sprite));
    } else {
      return;
    }
    // The list gets a plain pointer, while nodes_ has become the owner above.
    insert(*nodes_.back());
  }

  void insert(DrawNode& node) {
    StageCanvas* canvas = pick(canvases_, dice_);
    if (!canvas) return;
    // Not every canvas needs to have an overlay list. If it is missing, the node stays without a
    // list until a later step inserts it.
    DrawList* list = dice_.chance(30) ? canvas->GetOverlayList() : &canvas->GetStage()->mainList;
    if (list) list->Insert(&node, static_cast<uint32_t>(dice_.number(0, 5)), 0);
  }

  void changeBackground() {
    StageCanvas* canvas = pick(canvases_, dice_);
    if (!canvas) return;
    DrawStage& stage = *canvas->GetStage();
    if (dice_.chance(40)) {
      auto image = std::make_unique<DibSurface>();
      // Half of the pictures have exactly the size of the stage; the others may leave part of it
      // uncovered or reach beyond it.
      const bool covers = dice_.chance(50);
      makeRandom(*image, covers ? kWidth : dice_.number(1, 120), covers ? kHeight : dice_.number(1, 90), 32, dice_);
      stage.SetBackgroundImage(image.get(), dice_.number(-9, 9), dice_.number(-9, 9), true);
      // The background joins the other images, so later steps may use it for a sprite, draw on it
      // or destroy it while the stage shows it.
      images_.push_back(std::move(image));
    } else if (dice_.chance(20)) {
      stage.ShakeBackground({dice_.number(-9, 9), dice_.number(-9, 9)}, dice_.chance(30));
    } else if (dice_.chance(20)) {
      stage.setBackgroundColor(dice_.word());
    } else if (dice_.chance(30)) {
      stage.SetBackgroundZoom(dice_.number(-9, 9), dice_.number(-9, 9), dice_.number(0, 511),
                              dice_.number(1, 30) / 10.0);
    } else if (dice_.chance(30)) {
      stage.PrepareBackground(dice_.number(-9, 9), dice_.number(-9, 9), dice_.number(0, 120), dice_.number(0, 90),
                              nullptr);
    } else {
      stage.SetBackgroundColorValue(dice_.word(), true);
    }
  }

  void pairCanvases() {
    StageCanvas *one = pick(canvases_, dice_), *two = pick(canvases_, dice_);
    // Only one needs a test for null: if there is any canvas, both picks find one.
    if (!one || one == two) return;
    ASSERT_EQ(one->SetNextCanvas(two), 0);
    // The pairing above is made first in each case; then come a swap of stages, a swap of
    // backgrounds or, in about two cases out of three, a transition.
    if (dice_.chance(20)) return one->SwapStage(two);
    if (dice_.chance(20)) return one->SwapBackground(two);
    one->BeginTransition(std::make_unique<HalfFade>(static_cast<uint8_t>(dice_.number(0, 2)), dice_.number(1, 4)),
                         static_cast<uint8_t>(dice_.number(1, 2)), dice_.chance(70), false);
  }

  void changeNode() {
    DrawNode* node = pick(nodes_, dice_);
    if (!node) return;
    // Null for a colour panel, so the cases that need a sprite leave it alone.
    auto* sprite = dynamic_cast<Sprite*>(node);
    switch (dice_.number(0, 13)) {
      case 0:
        node->SetVisible(dice_.chance(60));
        break;
      case 1:
        node->SetOpacity(static_cast<uint8_t>(dice_.chance(40) ? 255 : dice_.number(0, 255)));
        break;
      case 2:
        node->SetBlendMethod(static_cast<uint8_t>(dice_.number(0, 31)));
        break;
      case 3:
        node->SetZoomSize(dice_.number(-3, 70), dice_.number(0, 70));
        break;
      case 4:
        // Taken out before it is inserted again, as the new place may be on another canvas. If no
        // list is found there, the node is in none.
        if (node->list()) node->list()->Remove(node);
        insert(*node);
        break;
      case 5:
        if (node->list()) node->list()->SetPriority(node, static_cast<uint32_t>(dice_.number(0, 5)), true);
        break;
      case 6:
        if (sprite) sprite->SetRotation(dice_.number(0, 600), dice_.number(0, 30) / 10.0);
        break;
      case 7:
        if (sprite) sprite->SetAnchor(dice_.number(0, 5), 3, 4);
        break;
      case 8:
        // With no images left this sets null.
        if (sprite) sprite->ReplaceImage(pick(images_, dice_));
        break;
      case 9:
        if (sprite) {
          const Rect part = dice_.rect(40, 40);
          sprite->SetSourceRect(&part);
        }
        break;
      case 10:
        if (sprite) sprite->SetDrawMode(static_cast<uint8_t>(dice_.number(0, 0x14)));
        break;
      case 11:
        if (sprite && sprite->image()) {
          DibSurface& image = *sprite->image();
          // The fill may reach beyond a small image, whose sides can be as short as 1.
          image.FillXYWH(dice_.number(0, 20), dice_.number(0, 20), 9, 9, 200, 100, 50);
          // The game has painted on the image directly, so it must pass the news on itself.
          // Several sprites may show the same image, therefore all of them are told.
          for (const auto& each : nodes_) {
            if (auto* other = dynamic_cast<Sprite*>(each.get())) other->SyncImageChanges(false);
          }
          // A stage with this image as background is drawn anew as a whole.
          for (const auto& canvas : canvases_) {
            if (canvas->GetStage()->backgroundImage() == &image) canvas->GetStage()->InvalidateAll();
          }
          // The record of changes is emptied last, after all sprites had their chance to take it
          // over.
          image.region()->Clear();
        }
        break;
      case 12:
        if (sprite) {
          if (auto* other = dynamic_cast<Sprite*>(pick(nodes_, dice_))) {
            // Sharing happens only in the games set apart for it. The other sprite may be the same
            // one, so copying from itself occurs too.
            sharing_&& dice_.chance(50) ? sprite->CopyShared(other) : sprite->CopyFrom(other);
          }
        }
        break;
      default:
        node->MoveBy(dice_.number(-30, 30), dice_.number(-30, 30));
    }
  }

  // Members are destroyed from the last to the first: the canvases go before the nodes, and the
  // nodes before the images they show.
  Dice dice_;
  const bool sharing_;
  std::vector<std::unique_ptr<DibSurface>> images_;
  std::vector<std::unique_ptr<DrawNode>> nodes_;
  std::vector<std::unique_ptr<StageCanvas>> canvases_;
  StageCanvas* shown_ = nullptr;
  std::vector<uint32_t> screen_;
};

TEST(RandomStage, TheScreenAlwaysShowsWhatIsThere) {
  // Lives outside the loop, so it is there before the first game and outlasts the last one.
  ActiveGraphics graphics;
  for (uint32_t seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    RandomGame game(seed);
    for (int i = 0; i < 400; ++i) {
      SCOPED_TRACE(i);
      game.step();
      // Up to three changes pile up between two frames, so their effects have to be combined
      // correctly.
      if (i % 3 == 0) game.show();
      // A failed ASSERT leaves only the helper it stands in, so the test has to ask for it and
      // stop here.
      if (testing::Test::HasFatalFailure()) return;
    }
  }
}

}  // namespace
}  // namespace vn
