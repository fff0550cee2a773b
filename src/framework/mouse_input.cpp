/*
 * Gathers button and wheel events into the state of one frame, and controls the pointer's look, be
 * it the system's or a display member's picture. Held buttons change at once, while presses and
 * wheel steps wait in the next-frame fields until Update takes them over. For a picture,
 * SetImageCursor prepares the animation and DrawImageCursor moves it and picks the frame. picture_
 * is a plain pointer to the object that image_ watches, so it may be used only while image_ is
 * set.
 */
#include "framework/mouse_input.h"

#include "platform/threads.h"
#include "platform/window.h"

namespace vn {

namespace {

constexpr int32_t kWheelStep = 120;

constexpr Cursor kShapes[] = {Cursor::kArrow,      Cursor::kCross,
                              Cursor::kHelp,       Cursor::kText,
                              Cursor::kNo,         Cursor::kMove,
                              Cursor::kResizeNesw, Cursor::kResizeVertical,
                              Cursor::kResizeNwse, Cursor::kResizeHorizontal,
                              Cursor::kUpArrow,    Cursor::kBusyArrow,
                              Cursor::kWait};

// The program's own shapes.
constexpr int32_t kHandNumber = 120, kVerticalTextNumber = 121, kLastNumber = 123;

// The text pointer, lying on its side: black with a white rim, so that it is seen on any picture.
CursorImage verticalTextCursor() {
  constexpr int32_t kWidth = 19, kHeight = 11;
  CursorImage image{{kWidth, kHeight}, {kWidth / 2, kHeight / 2}, std::vector<uint32_t>(kWidth * kHeight)};
  const auto paint = [&](Rect rect, uint32_t color) {
    for (int32_t y = rect.top; y < rect.bottom; y++) {
      for (int32_t x = rect.left; x < rect.right; x++) image.pixels[y * kWidth + x] = color;
    }
  };
  constexpr Rect kStrokes[] = {{1, 1, 2, 10}, {17, 1, 18, 10}, {1, 5, 18, 6}};
  // All rims are painted before any black: the rim of the crossbar covers column 1 in rows 4 to 6
  // and would cut into the upright stroke if that were already there.
  for (const Rect& stroke : kStrokes) {
    paint({stroke.left - 1, stroke.top - 1, stroke.right + 1, stroke.bottom + 1}, 0xFFFFFFFF);
  }
  for (const Rect& stroke : kStrokes) paint(stroke, 0xFF000000);
  return image;
}

int32_t firstBit(uint8_t bits) {
  for (int32_t code = 0; code < 3; code++) {
    if (bits >> code & 1) return code;
  }
  return -1;
}

int32_t wheelCode(int32_t wheel) {
  if (wheel == 0) return -1;
  return wheel > 0 ? MouseInput::kWheelUp : MouseInput::kWheelDown;
}

}  // namespace

// A component of -2 overrules a negative one beside it, so buttons still answer in a bar, and also
// before the first position is set.
bool MouseInput::outside() const {
  return position_.x != -2 && position_.y != -2 && (position_.x < 0 || position_.y < 0);
}

bool MouseInput::IsDown(int32_t code) const {
  // A negative code is refused here because wheelCode gives -1 for a still wheel, which a code of
  // -1 would match.
  if (outside() || code < 0) return false;
  return code <= kMiddle ? held_ >> code & 1 : code == wheelCode(wheel_);
}

bool MouseInput::IsPressed(int32_t code) const {
  if (outside() || code < 0) return false;
  // Turning through several frames is one press: with 120 in two frames running, the wheel is
  // pressed in the first and only down in the second.
  return code <= kMiddle ? pressed_ >> code & 1 : wheelBefore_ == 0 && code == wheelCode(wheel_);
}

int32_t MouseInput::FirstDown() const {
  if (outside()) return -1;
  const int32_t button = firstBit(held_);
  return button >= 0 ? button : wheelCode(wheel_);
}

int32_t MouseInput::FirstPressed() const {
  if (outside()) return -1;
  const int32_t button = firstBit(pressed_);
  return button >= 0 || wheelBefore_ != 0 ? button : wheelCode(wheel_);
}

int32_t MouseInput::GetWheel() const { return outside() ? 0 : wheel_; }

void MouseInput::Clear() {
  held_ = pulled_ = pressed_ = nextPressed_ = 0;
  wheel_ = wheelBefore_ = nextWheel_ = forgottenWheel_ = 0;
}

void MouseInput::Leave() {
  // Clear empties pulled_ too, so the buttons are saved first. Each stays pulled until OnButton
  // reports its release or Clear is called.
  const uint8_t pulled = held_ | pulled_;
  Clear();
  pulled_ = pulled;
}

void MouseInput::Update() {
  pressed_ = nextPressed_;
  nextPressed_ = 0;
  // A wheel value that ForgetPresses took away still counts as that of the frame before, so a
  // wheel that goes on turning is not a new press.
  wheelBefore_ = wheel_ ? wheel_ : forgottenWheel_;
  wheel_ = nextWheel_;
  nextWheel_ = forgottenWheel_ = 0;
}

void MouseInput::ForgetPresses() {
  pressed_ = 0;
  // Only a value other than 0 is moved, so a second call in the same frame does not wipe out the
  // remembered one.
  if (wheel_) forgottenWheel_ = std::exchange(wheel_, 0);
}

void MouseInput::OnButton(int32_t code, bool down) {
  if (code < kLeft || code > kMiddle) return;
  const uint8_t bit = 1 << code;
  if (down) {
    held_ |= bit;
    nextPressed_ |= bit;
  } else {
    held_ &= ~bit;
    pulled_ &= ~bit;
  }
}

void MouseInput::OnWheel(int32_t steps) { nextWheel_ = clampTo32(nextWheel_ + int64_t{steps} * kWheelStep); }

int MouseInput::SetSystemCursor(int32_t shape, int32_t number) {
  if (number == kHandNumber) {
    window_.setCursor(Cursor::kHand);
  } else if (number == kVerticalTextNumber) {
    window_.setCursor(verticalTextCursor());
  } else if (number > kVerticalTextNumber && number <= kLastNumber) {
    window_.setCursor(Cursor::kArrow);
  } else if (number == 0 && shape >= 0 && shape < static_cast<int32_t>(std::size(kShapes))) {
    window_.setCursor(kShapes[shape]);
  } else {
    window_.setCursor(CursorImage{{1, 1}, {}, {0}});
    return 1;
  }
  return 0;
}

void MouseInput::ShowSystemCursor(bool visible) {
  if (visible == systemShown_) return;
  systemShown_ = visible;
  window_.showCursor(visible);
}

void MouseInput::SetSystemCursorVisible(bool visible) {
  systemWanted_ = visible;
  ShowSystemCursor(visible);
}

void MouseInput::SetCursorVisible(bool visible) {
  wanted_ = visible;
  if (image_) {
    ShowImageCursor(visible);
  } else {
    SetSystemCursorVisible(visible);
  }
}

void MouseInput::ShowImageCursor(bool visible) {
  imageShown_ = visible;
  if (image_) image_->SetVisible(visible);
}

// Games that hid the system's pointer for it get that back.
void MouseInput::dropImageCursor() {
  // Goes on for a picture that was destroyed as well as for one that is still there; in both cases
  // the system's pointer takes over the visibility last asked for with SetCursorVisible.
  if (!image_ && !image_.lost()) return;
  if (image_) image_->SetVisible(false);
  image_.reset();
  SetSystemCursorVisible(wanted_);
}

int MouseInput::SetImageCursor(RegistryMember* image, uint32_t frames, uint32_t frameTime, bool pingPong, int32_t hotX,
                               int32_t hotY) {
  constexpr uint8_t kPictureOfTheDisplay = 0;  // patterns and movies are more than that
  auto* picture = image && image->GetKind() == kPictureOfTheDisplay ? dynamic_cast<PointerPicture*>(image) : nullptr;
  if (!picture) {
    dropImageCursor();
    return image ? 3 : 0;
  }
  if (!picture->HasPicture()) return 1;
  // The old picture goes back to its first frame before the source rectangle is read below. If the
  // same one is set again at frame 3 with frames 32 wide, its offset of 96 would otherwise become
  // the new base.
  if (image_ && frame_ > 0) picture_->SetSourceOffset(base_.x, base_.y);  // it may be set once more
  if (image_ && image_.get() != image) image_->SetVisible(false);
  image_ = image;
  picture_ = picture;
  frames_ = frames;
  frameTime_ = std::max(frameTime, 1u);
  if (frames) {
    const Rect source = picture->GetSourceRect();
    frameWidth_ = clampTo32(source.width());
    base_ = {source.left, source.top};
  }
  cycleTime_ = (pingPong ? 2 * frames - 1 : frames) * frameTime_;
  hotSpot_ = {hotX, hotY};
  // No frame has this number, so the first draw sets the offset even for frame 0.
  frame_ = -1;
  start_ = now();
  ShowImageCursor(wanted_);
  return 0;
}

void MouseInput::DrawImageCursor() {
  if (image_.lost()) dropImageCursor();
  if (!image_ || !imageShown_) return;
  // Hides the picture without changing imageShown_, so it comes back by itself once the pointer is
  // inside.
  const bool inside = position_.x >= 0 && position_.y >= 0;
  image_->SetVisible(inside);
  if (!inside) return;
  image_->SetPosition(clampTo32(int64_t{position_.x} - hotSpot_.x), clampTo32(int64_t{position_.y} - hotSpot_.y));
  if (!frames_) return;
  uint32_t elapsed = now() - start_;
  if (elapsed >= cycleTime_) {
    elapsed = 0;
    start_ = now();
  }
  uint32_t frame = elapsed / frameTime_;
  // There and back with 4 frames takes 7 steps, showing 0 1 2 3 2 1 0: step 4 gives 8 - 4 - 2 = 2,
  // and step 6 gives 0.
  if (frame >= frames_) frame = 2 * frames_ - frame - 2;
  if (static_cast<int32_t>(frame) == frame_) return;
  frame_ = frame;
  picture_->SetSourceOffset(clampTo32(int64_t{frameWidth_} * frame_ + base_.x), base_.y);
}

}  // namespace vn
