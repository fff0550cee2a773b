#include "scenario/screens/message_box.h"

#include <algorithm>

#include "display/screen/display.h"
#include "framework/frame_runner.h"
#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "objects/compositor/draw_stage.h"
#include "objects/motion/path_motion.h"
#include "objects/motion/path_motion_ex.h"
#include "objects/text/font_system.h"
#include "objects/text/surface_text.h"
#include "objects/text/text_scan.h"
#include "platform/encoding.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/place_sprite.h"
#include "scenario/engine/player_input.h"
#include "scenario/nvs/screen_layout.h"
#include "scenario/screens/saved_controls.h"

namespace vn {

namespace {

constexpr uint32_t kPriority = 100;
constexpr uint32_t kPaper = 0xFFF9D9BB;
constexpr uint32_t kZoomTime = 140, kPointerTime = 140;

// What surrounds the paper, and the room for a text.
constexpr int32_t kSide = 68, kTop = 10, kBottom = 78;
constexpr Size kSmallestText{214, 75}, kAround{72, 60};
constexpr Point kText{38, 20};
constexpr int32_t kButtonStep = 116, kButtonWidth = 108, kButtonsAboveEnd = 34;

constexpr const char* kPictures[][2] = {
    {"SYS\\IF_OK2.YMG", nullptr}, {"SYS\\IF_OK.YMG", "SYS\\IF_CANCL.YMG"}, {"SYS\\IF_YES.YMG", "SYS\\IF_NO.YMG"}};
constexpr const char* kLabels[][2] = {{"OK", nullptr}, {"OK", "キャンセル"}, {"はい", "いいえ"}};

}  // namespace

MessageBoxWindow::MessageBoxWindow(Game& game)
    : systemFont(game.fonts.platform, game.fonts.glyphCacheCapacity),
      boxFont(game.fonts.platform, game.fonts.glyphCacheCapacity),
      game_(game),
      noticeFont_(game.fonts.platform) {
  constexpr int32_t kSystemSize = 14, kNoticeSize = 20, kBoxSize = 21;
  constexpr Point kEdge{2, 2};
  const std::string fixed = sjis("ＭＳ ゴシック"), proportional = sjis("ＭＳ Ｐゴシック");
  systemFont.SetFont(kSystemSize, false, false, fixed);
  systemFont.textColor = 0;
  systemFont.lineSpacing = 3;
  noticeFont_.SetFont(kNoticeSize, true, false, proportional);
  noticeFont_.textColor = 0xFFF000;
  noticeFont_.edgeMode = kOutlineEdge;
  noticeFont_.edgeColor = 0;
  noticeFont_.shadow = kEdge;
  boxFont.SetFont(kBoxSize, false, false, fixed);
  boxFont.edgeMode = kOutlineEdge;
  boxFont.edgeColor = 0x3A120D;
  boxFont.shadow = kEdge;
  boxFont.lineSpacing = 4;
}

// --- Notices.

void MessageBoxWindow::CancelNotice() {
  if (notice_) notice_->Cancel();
  notice_.reset();
  if (noticeSprite_.list()) noticeSprite_.list()->Remove(&noticeSprite_);
}

int MessageBoxWindow::ShowNotice(std::string_view text, uint32_t delay) {
  constexpr Point kMargin{8, 3}, kBelow{12 - kMargin.x, kScreenSize.height}, kShown{12 - kMargin.x, 689 - kMargin.y};
  constexpr uint32_t kStep = 400, kPlate = 0xFF101010;  // it may stand over the buttons of a bar
  constexpr uint8_t kBlend = 2;
  CancelNotice();
  if (text.empty()) return 0;
  DibSurface written;
  const std::string lines = noticeFont_.SetInLines(text, kScreenSize.width - 2 * kShown.x - 2 * kMargin.x);
  if (CreateFromText(written, lines, &noticeFont_, kWithContext) != 0 ||
      noticeImage_.Create(written.GetWidth() + 2 * kMargin.x, written.GetHeight() + 2 * kMargin.y, 32, kPlainSurface))
    return 1;
  noticeImage_.setHasAlpha(true);
  noticeImage_.FillArgb(kPlate);
  noticeImage_.BlendBlt3(&written, 255, kMargin.x, kMargin.y);
  const int placed = PlaceSprite(
      game_, &noticeSprite_, &noticeImage_,
      {.at = kBelow, .blendMethod = kBlend, .opacity = 0, .priority = kPriority, .visible = false, .secondList = true});
  if (placed != 0) return 2;
  noticeSprite_.id = kNotInSaves;
  auto motion = std::make_unique<PathMotion>(
      MotionTiming{.segmentTime = kStep, .delay = std::max(delay, 1U), .showMeanwhile = true}, PathMotion::Options{});
  const int32_t more = noticeFont_.MeasureString(lines).size.height - noticeFont_.MeasureString("").size.height;
  const MotionPoint shown{kShown.x, static_cast<double>(kShown.y - more), 255};
  motion->SetPoints(std::array{shown, shown, shown, shown, MotionPoint{kBelow.x, kBelow.y, 0}});
  const Weak<TimedTask> started = motion.get();
  if (MotionAlongPoints::Start(std::move(motion), game_.frameTasks, &noticeSprite_) != 0) return 3;
  notice_ = started;
  game_.channels.PlayChannel(kYesSound, false);
  return 0;
}

// --- The pointer.

int MessageBoxWindow::MovePointerTo(UiObject* object, bool wait, Weak<TimedTask>* started) {
  constexpr int kOnlyKeys = 1, kNothing = -2;
  if (!object) return kNothing;
  const DrawNode* node = object->GetSprite(0);
  if (!node || game_.pointer.IsMouseAt(kScreenSize.width - 1, kScreenSize.height - 1)) {
    game_.controls.SetFocus(object);
    return kOnlyKeys;
  }
  const Rect place = node->GetDestRect();
  TimedTask* task = nullptr;
  StartPointerMove(game_, {(place.left + place.right) / 2, (place.top + place.bottom) / 2}, kPointerTime, false,
                   CursorMover::kFinishWhileActive, &task);
  const Weak<TimedTask> move = task;
  if (started) *started = task;
  while (wait && move && !move->finished()) {
    if (game_.frames.RunFrame() == 0) return kUnwinds;
  }
  if (wait) enter(*object);
  return 0;
}

// The pointer lies on it, or was led there: it answers the keys as well.
void MessageBoxWindow::enter(UiObject& object) {
  game_.controls.FocusUnderPointer(&object);
  object.OnPointerMove(object.GetWidth() / 2, object.GetHeight() / 2);
}

// --- Questions.

struct MessageBoxWindow::Box {
  explicit Box(Game& game) : first(game.images), second(game.images) {}
  DrawList* list = nullptr;
  Rect place;
  DibSurface picture, plain;  // with the buttons while it zooms, and without
  Sprite sprite;
  SurfaceSprite first, second;
  bool two = false;
  bool keyCame = false;  // while it opened

  template <class Work>
  void forButtons(Work work) {
    work(first);
    if (two) work(second);
  }
};

// The frame is made of pictures; where they are missing, the paper reaches to the border.
bool MessageBoxWindow::drawBox(Box& box, std::string_view question) {
  const std::string text = boxFont.SetInLines(writtenText(question), kScreenSize.width - kAround.width);
  const Size size = boxFont.MeasureString(text, true).size;
  const int32_t width = std::max(size.width, kSmallestText.width) + kAround.width;
  const int32_t height = std::max(size.height, kSmallestText.height) + kAround.height;
  DibSurface& picture = box.picture;
  if (picture.Create(width, height, 32, kPlainSurface) != 0) return false;
  picture.setHasAlpha(true);
  const auto load = [&](DibSurface& part, const char* name) {
    return part.LoadImage(game_.images, std::string("SYS\\IF_") + name + ".YMG", kPlainSurface) == 0;
  };
  const struct {
    const char* name;
    int32_t x, y, endX, endY;  // of the places that it is repeated at
  } kParts[] = {{"LT", 0, 0, 1, 1},
                {"RT", width - kSide, 0, width - kSide + 1, 1},
                {"LB", 0, height - kBottom, 1, height - kBottom + 1},
                {"RB", width - kSide, height - kBottom, width - kSide + 1, height - kBottom + 1},
                {"TBAR", kSide, 0, width - kSide, 1},
                {"BBAR", kSide, height - kBottom, width - kSide, height - kBottom + 1},
                {"LBAR", 0, kTop, 1, height - kBottom},
                {"RBAR", width - kSide, kTop, width - kSide + 1, height - kBottom}};
  bool framed = true;
  for (const auto& each : kParts) {
    DibSurface part;
    if (!load(part, each.name)) {
      framed = false;
      continue;
    }
    for (int32_t y = each.y; y < each.endY; ++y)
      for (int32_t x = each.x; x < each.endX; ++x) picture.Blt(&part, x, y);
  }
  const Rect paper{kSide, kTop, width - kSide, height - kBottom};
  picture.FillArgb(kPaper, framed ? &paper : nullptr);
  DrawTextGlyph(picture, kText.x + std::max(kSmallestText.width - size.width, 0) / 2,
                kText.y + std::max(kSmallestText.height - size.height, 0) / 2, text, &boxFont);
  box.place = {0, 0, width, height};
  return true;
}

bool MessageBoxWindow::placeButtons(Box& box, const Question& question) {
  constexpr SurfaceSprite::Frames kFrames{.disabled = false, .pressed = true};
  const int kind = static_cast<int>(question.kind);
  box.two = question.kind != Kind::kOk;
  const int32_t total = box.two ? kButtonStep + kButtonWidth : kButtonWidth;
  int32_t x = kSide + ((static_cast<int32_t>(box.place.width()) - 2 * kSide - total) >> 1);
  const int32_t y = box.place.bottom - kButtonsAboveEnd;
  const StagePlace place{.list = box.list, .priority = kPriority, .tag = kNotInSaves};
  int index = 0;
  bool made = true;
  box.forButtons([&](SurfaceSprite& button) {
    if (button.LoadImage(place, kPictures[kind][index], kFrames, {.x = x, .y = y}) != 0)
      made &= button.CreateTextButton(place, sjis(kLabels[kind][index]), &systemFont, Rect::at(x, y, kButtonWidth, 24),
                                      false) == 0;
    button.SetId(index == 0 ? kYes : kNo);
    game_.controls.AddChild(&button);
    x += kButtonStep;
    ++index;
  });
  return made;
}

// Who presses a key meanwhile knows the question, and need not wait.
int MessageBoxWindow::waitFor(Box& box, const Weak<TimedTask>& task) {
  while (task && !task->finished()) {
    if (box.keyCame) {
      task->Cancel();
      break;
    }
    if (game_.frames.RunFrame() == 0) return kUnwinds;
    box.keyCame = IsAnyKeyPressed(game_);
  }
  return 0;
}

// While the box changes its size, its buttons are a part of its picture.
int MessageBoxWindow::zoom(Box& box, bool in) {
  constexpr double kEasing = 2;
  const Rect& place = box.place;
  box.plain.CreateLike(&box.picture, kPlainSurface);
  box.forButtons([&](SurfaceSprite& button) {
    const Sprite::Picture picture = button.sprite().PictureAt(button.sprite().GetDestRect());
    if (picture.surface)
      box.picture.AlphaBlt(picture.surface, button.GetX() - place.left, button.GetY() - place.top, &picture.rect);
    button.SetOpacity(0);
  });
  if (in) {
    box.sprite.SetZoomSize(1, 1);
    box.sprite.SetPosition(static_cast<int32_t>((int64_t{place.left} + place.right) / 2),
                           static_cast<int32_t>((int64_t{place.top} + place.bottom) / 2));
    box.sprite.SetOpacity(0);
  }
  auto motion = std::make_unique<PathMotionEx>(
      MotionTiming{.segmentTime = kZoomTime, .easing = in ? -kEasing : kEasing}, PathMotionEx::Options{});
  const auto width = static_cast<double>(place.width()), height = static_cast<double>(place.height());
  motion->SetPoints(std::array{in ? MotionPoint{width, height, 255} : MotionPoint{1, 1, 0}});
  const Weak<TimedTask> task = motion.get();
  MotionAlongPoints::Start(std::move(motion), game_.frameTasks, &box.sprite);
  if (waitFor(box, task) != 0) return kUnwinds;
  if (!in) return 0;
  box.picture.Blt(&box.plain, 0, 0);
  box.forButtons([](SurfaceSprite& button) { button.SetOpacity(255); });
  box.sprite.SetZoomSize(0, 0);
  box.sprite.SetPosition(place.left, place.top);
  box.sprite.SetOpacity(255);
  return 0;
}

// Without a default button the keys have none, either, while the mouse is in use. It is not when it is parked, or when
// a key has just opened the question; then Return answers at once, with the last button.
int MessageBoxWindow::open(Box& box, const Question& question) {
  const bool byKey = IsAnyKeyPressed(game_);
  const int32_t width = box.place.right, height = box.place.bottom;
  SurfaceSprite& chosen = box.two && question.defaultButton != 0 ? box.second : box.first;
  const Point pointer = game_.pointer.position();
  const bool onScreen =
      pointer.x >= 0 && pointer.x < kScreenSize.width - 1 && pointer.y >= 0 && pointer.y < kScreenSize.height - 1;
  Point at{question.x.value_or((kScreenSize.width - width) >> 1),
           question.y.value_or((kScreenSize.height - height) >> 1)};
  if (question.underPointer && onScreen) {
    at = {pointer.x - chosen.GetX() - chosen.GetWidth() / 2, pointer.y - chosen.GetY() - chosen.GetHeight() / 2};
    at = {std::clamp(at.x, 0, std::max(kScreenSize.width - width, 0)),
          std::clamp(at.y, 0, std::max(kScreenSize.height - height, 0))};
  }
  box.place = box.place.moved(at.x, at.y);
  box.sprite.SetPosition(at.x, at.y);
  box.forButtons([&](SurfaceSprite& button) {
    const Point place = moved({button.GetX(), button.GetY()}, at);
    button.MoveTo(place.x, place.y);
  });
  Weak<TimedTask> glide;
  const bool led = question.defaultButton && MovePointerTo(&chosen, false, &glide) == 0;
  if ((question.zooms && zoom(box, true) != 0) || waitFor(box, glide) != 0) return kUnwinds;
  const Point now = game_.pointer.position();
  if (led || chosen.HitTest(now.x, now.y)) {
    enter(chosen);
  } else if (question.defaultButton || game_.pointer.parked() || (byKey && now == pointer)) {
    game_.controls.SetFocus(&chosen);
  }
  return 0;
}

int MessageBoxWindow::waitForAnswer(Box& box) {
  for (;;) {
    if (!std::exchange(box.keyCame, false) && game_.frames.RunFrame() == 0) return kUnwinds;
    const int32_t id = game_.screenInput.Take().control;
    if (id >= 0) return id;
    if (game_.keys.IsTriggered(kActionCancel) || game_.input.mouse.IsPressed(MouseInput::kRight)) {
      game_.screenInput.Spend();
      return kNo;
    }
  }
}

int MessageBoxWindow::ShowModal(const Question& question) {
  DrawStage* stage = question.stage ? question.stage : ResolveStage(game_.display.GetScreenImage());
  if (!stage || !stage->secondList()) return kNoScreen;
  const SavedControls before(game_);
  game_.screenInput.ComeUnasked();
  Box box(game_);
  box.list = stage->secondList();
  if (!drawBox(box, question.text)) return kNoScreen;
  box.sprite.SetImage(&box.picture, nullptr, 0, 0);
  box.sprite.id = kNotInSaves;
  box.list->Insert(&box.sprite, kPriority, kNotInSaves);
  if (!placeButtons(box, question)) return kNoScreen;
  if (open(box, question) != 0) return kUnwinds;
  const int result = waitForAnswer(box);
  if (result == kUnwinds) return result;
  if (result == kNo)
    game_.channels.PlayChannel(kNoSound, false);
  else if (!question.silent)
    game_.channels.PlayChannel(question.kind == Kind::kOk ? kOpenSound : kYesSound, false);
  return question.zooms && zoom(box, false) != 0 ? kUnwinds : result;
}

}  // namespace vn
