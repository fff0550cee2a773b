// A numbered wipe: changes a rectangle of a surface step by step, every pixel once. Scripts start them by number; the
// task list owns those that run. One ends early when a picture of it goes.
#pragma once

#include <array>
#include <memory>

#include "display/images/dib_surface.h"
#include "framework/idle_drawing.h"
#include "framework/task_list.h"

namespace vn {

class WipeEffect : public TimedTask {
 public:
  // Kind 0 turns the rectangle black, 1 white. 2 to 7 show a picture: in rows, in columns or in both at once, first
  // from the centre outwards, then from the edges inwards. 8 to 13 change colours in the same order. 14 to 17 show a
  // picture in stripes of 16 pixels, which open to the right, left, bottom and top; 18 to 21 the same, one stripe after
  // the other.
  //
  // Further words, where kLeftOut begins a group that was not given:
  //  - with a picture: its place x, y; whether it is blended by its alpha; the part of it: left, top, width, height
  //  - others: left, top, width, height; and for colours the operation, red, green, blue. Operations: 0 and those from
  //    256 on lay the colour half over it, 1 adds, 2 subtracts, 3 sets the brightness to the first colour, others lay
  //    the colour over it at that opacity.
  using Words = std::array<uint32_t, 8>;
  // A duration of 0 counts as 1 ms. Null: there is no such kind, or a picture is missing. Update it every interval()
  // ms.
  static std::unique_ptr<WipeEffect> CreateByNumber(uint32_t kind, uint32_t duration, DibSurface* target,
                                                    DibImage* picture, const Words& words);
  uint32_t interval() const { return kind_ < 2 ? duration_ >> 8 : 0; }

  int32_t GetTag() const override { return 11000; }
  bool Update(uint32_t now) override;
  int32_t Resume(uint32_t now) override;
  void DrawFinalState() { Update(start_ + duration_); }

 private:
  WipeEffect(uint32_t kind, uint32_t duration);
  void fade(uint32_t elapsed);
  uint32_t boxKind() const { return kind_ < 8 ? kind_ - 2 : kind_ - 8; }  // of 2 to 13
  void resize(uint32_t elapsed);
  void openStripes(uint32_t elapsed);
  void draw(const Rect& part);

  const uint32_t kind_, duration_;
  uint32_t start_;
  Weak<DibSurface> target_;
  Weak<DibImage> picture_;
  Rect area_;       // of the picture, or of the target where colours change
  Point toTarget_;  // from there
  bool byAlpha_ = false;
  uint8_t operation_ = 0, red_ = 0, green_ = 0, blue_ = 0;
  uint16_t value_ = 0;  // an opacity, or the brightness
  int32_t done_ = 0;    // what fades and stripes have done: levels, steps
  Rect box_;            // what has been changed, or is still to be changed
  IdleDrawing idleDrawing_;
};

}  // namespace vn
