// What scroll bars look like: loaded or painted pictures, stretched between their caps.
#include <algorithm>

#include "objects/widgets/bevel.h"
#include "objects/widgets/scroll_bar.h"

namespace vn {

// Brings the bar back to the state before a set-up. Step sizes, page actions, callbacks and sounds
// are left alone, so they outlast a repeated set-up.
void ScrollBar::Release() {
  if (parent()) parent()->RemoveChild(this);
  setDrawList(nullptr);
  for (Part* part : {&thumb_, &track_}) {
    // The sprite points to one of the two images, so it leaves its list and is reset before they
    // are released.
    if (part->sprite.list()) part->sprite.list()->Remove(&part->sprite);
    part->sprite.Reset();
    part->image.Release();
    part->stretched.Release();
    part->firstCap = part->lastCap = part->frame = 0;
  }
  first_.reset();
  second_.reset();
  size_ = {};
  inset_ = {};
  // Marks the bar as not scrolling until SetRange has run; value and offset setters refuse to work
  // until then.
  value_ = offset_ = -1;
  maximum_ = travel_ = thumbLength_ = page_ = 0;
}

int ScrollBar::fail(int code) {
  Release();
  return code;
}

void ScrollBar::startAnew(const StagePlace& place, bool vertical, Point at) {
  // Has to come first, since it clears the draw list, size and inset. Callers therefore set their
  // inset after startAnew. The direction must be known before pictures are loaded, because lengths
  // and frames are measured by it.
  Release();
  setDrawList(place.list);
  vertical_ = vertical;
  place_ = at;
}

int ScrollBar::finish(const StagePlace& place, int32_t thickness) {
  // Only the thickness is final. The size along the bar is a placeholder that SetRange replaces
  // with the length of the track.
  size_ = {thickness, thickness};
  // The pictures are shown unstretched at first; stretch() puts longer copies in their place once
  // the range is known.
  show(thumb_, thumb_.image);
  if (track_.there()) show(track_, track_.image);
  setState(IsEnabled() ? ButtonState::kNormal : ButtonState::kDisabled);
  layOut();
  updateArrows();
  return SetPriority(place.priority, place.tag, true);
}

int ScrollBar::SetupFromImages(const StagePlace& place, bool vertical, const Pictures& pictures,
                               const PictureLook& look) {
  if (!place.list || pictures.thumb.name.empty()) return 1;
  startAnew(place, vertical, {look.x, look.y});
  plain_ = false;
  inset_ = pictures.inset;
  disabledFrame_ = pictures.disabledFrame;
  blendMethod_ = look.blendMethod;
  // Thumb and track are divided by the same number, so both pictures need the same set of frames.
  const int32_t frames = disabledFrame_ ? 4 : 3;
  if (!load(thumb_, pictures.thumb, look, frames)) return fail(2);
  if (!pictures.track.name.empty() && !load(track_, pictures.track, look, frames)) return fail(3);

  const auto makeArrow = [&](Arrow& arrow, std::string_view name, bool forward) {
    if (name.empty()) return true;
    // Relies on the order of the enum, where each forward direction follows its opposite: kLeft is
    // 2, and adding 1 gives kRight.
    const int direction = (vertical ? ScrollArrowButton::kUp : ScrollArrowButton::kLeft) + forward;
    arrow = std::make_unique<ScrollArrowButton>(pictures_, *this, ScrollArrowButton::Direction(direction), 0);
    return arrow->LoadImage(place, name, {.disabled = disabledFrame_, .pressed = true}, look) == 0;
  };
  if (!makeArrow(first_, pictures.firstArrow, false)) return fail(4);
  if (!makeArrow(second_, pictures.secondArrow, true)) return fail(5);
  thumb_.sprite.SetOpacity(look.opacity);
  track_.sprite.SetOpacity(look.opacity);
  return finish(place, track_.there() ? track_.frame : thumb_.frame);
}

bool ScrollBar::load(Part& part, const Picture& picture, const PictureLook& look, int32_t frames) {
  if (!loadPicture(part.image, pictures_, picture.name, look)) return false;
  const int32_t length = lengthOf(part.image);
  part.firstCap = std::clamp(picture.firstCap, 0, length);
  // The caps may not overlap: in a picture 20 long, caps of 15 and 10 become 15 and 5.
  part.lastCap = std::clamp(picture.lastCap, 0, length - part.firstCap);
  // A picture 64 pixels across with 4 frames gives 16. One with fewer pixels than frames gives 0,
  // and loading fails.
  part.frame = (vertical_ ? part.image.GetWidth() : part.image.GetHeight()) / frames;
  return part.frame > 0;
}

int ScrollBar::SetupPlain(const StagePlace& place, bool vertical, Point at, int32_t thickness, const Colors& colors) {
  constexpr int32_t kThinnest = 8;
  if (!place.list || thickness < kThinnest) return 1;
  startAnew(place, vertical, at);
  plain_ = true;
  disabledFrame_ = false;
  blendMethod_ = 0;
  // The arrows are squares of this thickness, so the thumb's way begins right behind the first
  // one.
  inset_ = vertical ? Point{0, thickness} : Point{thickness, 0};
  if (const int code = paintParts(thickness, colors)) return fail(code);
  for (const bool forward : {false, true}) {
    Arrow& arrow = forward ? second_ : first_;
    const int direction = (vertical ? ScrollArrowButton::kUp : ScrollArrowButton::kLeft) + forward;
    arrow =
        std::make_unique<ScrollArrowButton>(pictures_, *this, ScrollArrowButton::Direction(direction), colors.arrow);
    arrow->faceColor = colors.thumb;
    arrow->tintColor = colors.hover;
    // Both arrows are made at the bar's corner; layOut moves the second one to the far end.
    if (arrow->CreateTextButton(place, "", nullptr, Rect::at(at.x, at.y, thickness, thickness), true) != 0)
      return fail(forward ? 5 : 4);
  }
  // An alpha of 0 counts as opaque, so colours may be written without one: 0xD4D0C8 gives 255,
  // 0x80D4D0C8 gives 128.
  const auto opacity = [](uint32_t color) { return color >> 24 ? static_cast<uint8_t>(color >> 24) : uint8_t{255}; };
  thumb_.sprite.SetOpacity(opacity(colors.thumb));
  track_.sprite.SetOpacity(opacity(colors.track));
  return finish(place, thickness);
}

int ScrollBar::paintParts(int32_t thickness, const Colors& colors) {
  constexpr int32_t kFrames = 3, kLength = 4;  // an edge, one line that is repeated, two edges
  const auto sized = [&](int32_t across, int32_t length) {
    return vertical_ ? Size{across, length} : Size{length, across};
  };
  // For a vertical bar of thickness 16 the thumb's picture is 48 by 4, with three frames side by
  // side, and the track's is 16 by 1. The track has no frames, so its frame distance stays 0 and
  // it looks the same in every state.
  const Size strip = sized(clampTo32(int64_t{thickness} * kFrames), kLength), track = sized(thickness, 1);
  if (thumb_.image.Create(strip.width, strip.height, 32, kPlainSurface) != 0) return 2;
  if (track_.image.Create(track.width, track.height, 32, kPlainSurface) != 0) return 3;
  // The pictures are painted opaque, because the alpha of these two colours is applied by the
  // sprites.
  track_.image.FillArgb(colors.track | 0xFF000000);
  thumb_.image.FillArgb(colors.thumb | 0xFF000000);
  for (int32_t frame = 0; frame < kFrames; frame++) {
    const int32_t at = frame * thickness;
    const Rect place = vertical_ ? Rect{at, 0, at + thickness, kLength} : Rect{0, at, kLength, at + thickness};
    paintBevel(thumb_.image, place, Bevel(colors.thumb));
    const uint32_t tint = frame == 0 ? 0 : frame == 1 ? colors.hover : colors.pressed;
    // The tint goes over the finished bevel, so the edges change colour too; the normal frame gets
    // a tint of opacity 0.
    thumb_.image.FillColor(tint >> 16, tint >> 8, tint, tint >> 24, &place);
  }
  thumb_.firstCap = 1;
  thumb_.lastCap = 2;
  thumb_.frame = thickness;
  return 0;
}

Rect ScrollBar::slice(const DibSurface& image, int32_t from, int32_t length) const {
  return vertical_ ? Rect::at(0, from, image.GetWidth(), length) : Rect::at(from, 0, length, image.GetHeight());
}

// All frames at once: the first cap, what lies between the caps as often as it takes, the last cap.
bool ScrollBar::stretch(Part& part, int32_t length) {
  const Size size = vertical_ ? Size{part.image.GetWidth(), length} : Size{length, part.image.GetHeight()};
  DibSurface& to = part.stretched;
  if (to.Create(size.width, size.height, 32, kPlainSurface) != 0) return false;
  const uint32_t key = part.image.GetColorKey();
  // With the key set, pixels of that colour would be left out of the copy.
  part.image.ClearColorKey();  // whole pixels are copied
  const auto copy = [&](int32_t from, int32_t count, int32_t at) {
    const Rect piece = slice(part.image, from, count);
    if (!piece.empty()) to.Blt(&part.image, vertical_ ? 0 : at, vertical_ ? at : 0, &piece);
  };
  const int32_t whole = lengthOf(part.image), end = length - part.lastCap;
  // Caps that fill the whole picture leave nothing between them; without the minimum of 1 the loop
  // below would never advance.
  const int32_t middle = std::max(whole - part.firstCap - part.lastCap, 1);
  copy(0, part.firstCap, 0);
  // With a first cap of 5, a middle of 10 and an end at 40, pieces go to 5, 15, 25 and 35, and the
  // last is cut to 5.
  for (int32_t at = part.firstCap; at < end; at += middle) copy(part.firstCap, std::min(middle, end - at), at);
  copy(whole - part.lastCap, part.lastCap, end);
  // The source gets its key back for the next use, and the copy needs the same one to be drawn
  // alike.
  part.image.SetRawColorKey(key);
  to.SetRawColorKey(key);
  to.setHasAlpha(part.image.hasAlpha());
  show(part, to);
  return true;
}

void ScrollBar::show(Part& part, DibSurface& image) {
  // Offset and opacity are read before the new image is set and put back afterwards, so a bar
  // stretched while hovered keeps its frame and its opacity.
  const Point offset = part.sprite.sourceOffset();
  const int32_t thickness = part.frame ? part.frame : vertical_ ? image.GetWidth() : image.GetHeight();
  const Rect frame = vertical_ ? Rect{0, 0, thickness, image.GetHeight()} : Rect{0, 0, image.GetWidth(), thickness};
  const uint8_t opacity = part.sprite.GetOpacity();
  part.sprite.SetImage(&image, &frame, part.sprite.GetX(), part.sprite.GetY());
  part.sprite.SetBlendMethod(blendMethod_);
  part.sprite.SetOpacity(opacity);
  part.sprite.SetSourceOffset(offset.x, offset.y);
}

}  // namespace vn
