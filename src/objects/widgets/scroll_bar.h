// A track with a thumb that the player drags, pages along the track, or moves by wheel, keys and the arrows at the
// ends: volumes, and whatever does not fit into its view. Its value goes from 0 to the part that does not fit. Scripts
// make some through the factory; list boxes and the text history own theirs.
#pragma once

#include <functional>

#include "objects/widgets/scroll_arrow_button.h"

namespace vn {

class ScrollBar : public DrawnObject {
 public:
  // Of held buttons, in milliseconds.
  static constexpr uint32_t kFirstRepeat = 500, kNextRepeat = 100;

  explicit ScrollBar(YgpPluginHost& pictures) : pictures_(pictures) {}

  // --- Making it. The set-ups may be repeated; the bar then has left its container. SetRange comes next.
  struct Picture {
    std::string_view name = {};
    int32_t firstCap = 0, lastCap = 0;  // its ends, which are not stretched
  };
  struct Pictures {
    // Their frames lie across the bar, in a horizontal one below each other: normal, hovered, pressed, and, when all
    // parts have it, disabled. A thumb without caps keeps its length.
    Picture thumb, track;                      // there may be no track
    std::string_view firstArrow, secondArrow;  // as those of a SurfaceSprite
    bool disabledFrame = false;
    Point inset;  // from the bar's corner to where the thumb's way begins; along the bar, the way is shorter by it
  };
  // 0; 1: no list or no thumb; 2 to 5: the thumb, the track, the first or the second arrow cannot be loaded, and it is
  // in no list.
  int SetupFromImages(const StagePlace& place, bool vertical, const Pictures& pictures, const PictureLook& look);
  struct Colors {  // 0xAARRGGBB; the alpha is an opacity, that of `hover` and `pressed` on the thumb
    uint32_t thumb = 0xD4D0C8, track = 0xE2DFDA, hover = 0x400080FF, pressed = 0x4000FF80, arrow = 0;
  };
  // The same without pictures. 1 is also for less than 8 pixels; 2 to 5: no memory.
  int SetupPlain(const StagePlace& place, bool vertical, Point at, int32_t thickness, const Colors& colors);
  void Release();

  // --- What it scrolls.
  struct Range {
    int32_t length = 0;  // of the whole bar
    int32_t total = 0, visible = 0, value = 0;
    // Of bars with pictures: how much shorter the thumb's way is at its end.
    int32_t endMargin = 0;
    int32_t thumbMinimum = 0;  // between its caps
  };
  // 0; -1: everything fits, and there is no thumb; 1: it is not set up, or there is no total; 2, 3: no memory for track
  // or thumb.
  int SetRange(const Range& range);
  int32_t value() const { return value_; }  // -1, as the next one: everything fits
  int32_t thumbOffset() const { return offset_; }
  int32_t maximum() const { return maximum_; }
  // 0; -1: nothing has changed; 1: everything fits.
  int SetValue(int32_t value);
  int SetThumbOffset(int32_t offset);
  int Step(bool forward);                       // by one. 0; -1: everything fits
  void ScrollLine(bool forward);                // as keys and arrows do
  bool ScrollByWheel(const MouseInput& mouse);  // false: it has not moved

  int32_t lineStep = 0;  // of the value; below 0: of the thumb, in pixels; 0: Step
  // Of the value, for clicks beside the thumb: some line steps, and then only dragging leaves lines cut; 0: as far as
  // the thumb is long.
  int32_t pageStep = 0;
  bool clickJumps = false;                            // a click brings the thumb there, instead of a page nearer
  int32_t pageBackAction = 0, pageForwardAction = 0;  // GameActions; 0: none
  std::function<void()> onScroll;   // after every change; without it the container is told, as of a clicked object
  std::function<void()> onPastEnd;  // after a step forward at the end

  // --- As an object of the screen: the place is that of the whole bar, the size that of its track.
  UiKind GetType() const override { return UiKind::kScrollBar; }
  std::vector<UiObject*> GetParts() override;
  int32_t SetContent(const Args& value) override { return SetValue(value.number(0)); }
  int32_t GetContent() const override { return value_; }
  bool SetRectHitTest(bool on) override;
  bool SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) override;
  int32_t GetX() const override { return place_.x; }
  int32_t GetY() const override { return place_.y; }
  int32_t GetWidth() const override { return size_.width; }
  int32_t GetHeight() const override { return size_.height; }
  int MoveTo(int32_t x, int32_t y) override;
  void Show(bool visible) override;
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  int MoveToList(DrawList* list) override;
  void SetOpacity(uint8_t opacity) override;
  bool SetEnabled(bool enabled) override;

  bool HitTest(int32_t x, int32_t y) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

 protected:
  DrawNode& node() override { return thumb_.sprite; }

 private:
  using Arrow = std::unique_ptr<ScrollArrowButton>;
  // The thumb, or the track.
  struct Part {
    DibSurface image;  // as it was loaded or painted
    DibSurface stretched;
    Sprite sprite;
    int32_t firstCap = 0, lastCap = 0;
    int32_t frame = 0;  // from frame to frame, across the bar; 0: there is but one
    bool there() const { return image.GetWidth() > 0; }
  };
  enum class Region : int8_t { kBefore, kThumb, kBehind };

  int32_t along(int32_t x, int32_t y) const { return vertical_ ? y : x; }
  int32_t lengthOf(const Arrow& arrow) const { return arrow ? along(arrow->GetWidth(), arrow->GetHeight()) : 0; }
  int32_t lengthOf(const DibSurface& image) const { return along(image.GetWidth(), image.GetHeight()); }
  Rect slice(const DibSurface& image, int32_t from, int32_t length) const;
  Point behind(Point point, int64_t distance) const;  // along the bar
  bool scrolls() const { return offset_ >= 0; }

  template <class Work>
  void forArrows(Work work) {
    if (first_) work(*first_);
    if (second_) work(*second_);
  }

  // Pictures.
  void startAnew(const StagePlace& place, bool vertical, Point at);
  bool load(Part& part, const Picture& picture, const PictureLook& look, int32_t frames);
  int paintParts(int32_t thickness, const Colors& colors);
  int finish(const StagePlace& place, int32_t thickness);
  int fail(int code);
  bool stretch(Part& part, int32_t length);
  void show(Part& part, DibSurface& image);

  void layOut();
  void updateArrows();
  void moved();
  int32_t offsetOf(int32_t value) const;
  int64_t wholeValue(bool forward) const;

  // Input.
  void setState(ButtonState state);
  void hover();
  Region regionAt(int32_t at) const;
  bool page(bool forward);  // false: the thumb is at the end
  bool press(int32_t at);
  void hold(int32_t at);
  void endPress();

  YgpPluginHost& pictures_;
  Part thumb_, track_;
  Arrow first_, second_;
  bool vertical_ = true, plain_ = false, disabledFrame_ = false, shown_ = true, rectHitTest_ = true;
  uint8_t blendMethod_ = 0;
  Point place_, inset_;
  Size size_;

  int32_t value_ = -1, maximum_ = 0, offset_ = -1, travel_ = 0;
  int32_t thumbLength_ = 0, page_ = 0;  // in pixels

  ButtonState state_ = ButtonState::kNormal;
  Region pressed_ = Region::kThumb;  // where a press began
  int32_t grab_ = 0;                 // the point of the bar under the pointer
  uint32_t repeat_ = 0;              // when a held press pages again
  ControlSound sounds_[3];           // activation, hover, leave
};

}  // namespace vn
