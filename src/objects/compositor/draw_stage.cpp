#include "objects/compositor/draw_stage.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "display/images/library_operations.h"
#include "display/images/quad.h"

namespace vn {

namespace {
constexpr uint32_t kSmooth = 1;  // how backgrounds are enlarged and turned
}  // namespace

bool DrawStage::banding = true;

int32_t DrawStage::bandHeight(int32_t width) {
  return width < 40 ? 128 : width < 80 ? 64 : width < 160 ? 32 : width < 320 ? 16 : 8;
}

DrawStage::DrawStage() {
  mainList.stage_ = this;
  background_.place->stage = this;
}

DrawStage::~DrawStage() {
  SetSecondList(nullptr);
  mainList.stage_ = nullptr;
}

void DrawStage::SetSecondList(DrawList* list) {
  if (DrawList* old = secondList()) old->stage_ = nullptr;
  if (list && list->stage_) list->stage_->secondList_.reset();
  secondList_ = list;
  if (list) list->stage_ = this;
}

int DrawStage::SetTarget(DibSurface* target, bool invalidate) {
  if (!target || !target->GetPixels()) return 1;
  target_ = target;
  if (invalidate) InvalidateAll();
  return 0;
}

// --- Background.

void DrawStage::backgroundChanged(bool invalidate) {
  ReleaseBackgroundCopy();
  if (invalidate) InvalidateAll();
}

bool DrawStage::SetBackgroundImage(DibSurface* image, int32_t x, int32_t y, bool invalidate) {
  if (image && !image->GetPixels()) return false;
  if (image) background_.anchor = {image->GetWidth() >> 1, image->GetHeight() >> 1};
  background_.image = image;
  background_.offset = {x, y};
  backgroundChanged(invalidate);
  return true;
}

void DrawStage::SetBackgroundColor(uint8_t red, uint8_t green, uint8_t blue, bool invalidate) {
  SetBackgroundColorValue((background_.color & 0xFF000000) | rgb(red, green, blue), invalidate);
}

void DrawStage::SetBackgroundColorValue(uint32_t color, bool invalidate) {
  background_.image.reset();
  background_.color = color;
  backgroundChanged(invalidate);
}

void DrawStage::setBackgroundColor(uint32_t color) {
  if (std::exchange(background_.color, color) == color || BackgroundCovers()) return;
  const BackgroundView view = background_.view;
  if (view != BackgroundView()) ShowBackgroundView(view);  // the colour alone, when its image has gone
  if (!backgroundCopy()) InvalidateAll();
}

bool DrawStage::BackgroundCovers() const {
  const Point offset = background_.offset;
  return target() && backgroundImage() && !backgroundCopy() &&
         backgroundImage()->GetFullRect().contains(target()->GetFullRect().moved(offset.x, offset.y));
}

bool DrawStage::SetBackgroundAnchor(int32_t mode, int32_t x, int32_t y) {
  const DibSurface* image = backgroundImage();
  if (!image) return false;
  background_.anchor = anchorPoint(mode, {image->GetWidth(), image->GetHeight()}, {x, y});
  return true;
}

void DrawStage::ReleaseBackgroundCopy() {
  background_.copy.reset();
  background_.view = {};
}

// Makes the copy as large as the target, if it isn't.
bool DrawStage::makeCopy(int bits) {
  const DibSurface& to = *target();
  std::unique_ptr<DibSurface>& copy = background_.copy;
  if (copy && copy->GetBits() == bits && copy->GetFullRect() == to.GetFullRect()) return true;
  copy = std::make_unique<DibSurface>();
  if (copy->Create(to.GetWidth(), to.GetHeight(), bits, kPlainSurface) == 0) return true;
  ReleaseBackgroundCopy();
  return false;
}

int DrawStage::CreateBackgroundCopy(bool recreate) {
  if (!target()) return 1;
  if (recreate) background_.copy.reset();
  background_.view = {};
  return makeCopy(target()->GetBits()) ? 0 : 2;
}

namespace {

void fillWith(DibSurface& surface, uint32_t color, const Rect* rect = nullptr) {
  if (surface.GetBits() == 32) {
    surface.FillArgb(color, rect);
  } else {
    surface.Fill(static_cast<uint8_t>(color >> 16), 0, 0, rect);
  }
}

}  // namespace

namespace {

// A part of an image that is stretched over a place, and both as far as the image reaches.
struct StretchedPart {
  Rect from, to;
};
StretchedPart partInside(const Rect& image, const Rect& part, const Rect& place) {
  if (image.contains(part) || part.empty()) return {part, place};
  const Rect inside = part.intersected(image);
  if (inside.empty()) return {};
  const auto along = [](int64_t way, int64_t length, int64_t newLength) {
    return std::llround(static_cast<double>(way) / static_cast<double>(length) * static_cast<double>(newLength));
  };
  const auto x = [&](int64_t at) { return clampTo32(place.left + along(at - part.left, part.width(), place.width())); };
  const auto y = [&](int64_t at) { return clampTo32(place.top + along(at - part.top, part.height(), place.height())); };
  return {inside, {x(inside.left), y(inside.top), x(inside.right), y(inside.bottom)}};
}

}  // namespace

bool DrawStage::PrepareBackground(int32_t x, int32_t y, int32_t width, int32_t height, const Rect* source) {
  DibSurface* image = backgroundImage();
  if (!image || !target()) return false;
  const Rect whole = image->GetFullRect(), from = source ? *source : whole;
  const Size screen{target()->GetWidth(), target()->GetHeight()};
  Size size{width, height};
  // A whole image of the target's size needs no copy.
  const bool fits = from == whole && whole == target()->GetFullRect() && background_.offset == Point();
  if (size == Size{} || (x == 0 && y == 0 && size == screen && fits)) {
    backgroundChanged(true);
    return true;
  }
  const BackgroundView wanted{{x, y}, size, from, 0, 0};
  if (background_.copy && background_.view == wanted) return false;
  if (!makeCopy(image->GetBits())) return false;
  if (size.width <= 0) size.width = screen.width;
  if (size.height <= 0) size.height = screen.height;

  DibSurface& copy = *background_.copy;
  copy.CopyPalette(*image);
  const StretchedPart part = partInside(whole, from, Rect::at(x, y, size.width, size.height));
  const bool covers = part.to.contains(copy.GetFullRect());
  if (!covers) fillWith(copy, background_.color);
  const Point at{part.to.left, part.to.top};
  size = {static_cast<int32_t>(part.to.width()), static_cast<int32_t>(part.to.height())};
  int result;
  if (image->GetBits() == 32) {
    result = ImageStretchBlt(copy, image, BlendMethod::kCopy, kSmooth, 255, false, &size, at.x, at.y, &part.from);
  } else {
    result = copy.BltScaledSmooth(image, &size, at.x, at.y, &part.from);
  }
  if (result && covers) fillWith(copy, background_.color);
  background_.view = wanted;
  InvalidateAll();
  return true;
}

void DrawStage::ShowBackgroundView(const BackgroundView& view) {
  ReleaseBackgroundCopy();
  if (view.stretched()) {
    PrepareBackground(view.at.x, view.at.y, view.size.width, view.size.height, &view.source);
  } else if (view.turned()) {
    SetBackgroundZoom(view.at.x, view.at.y, view.angle, view.scale);
  }
}

bool DrawStage::SetBackgroundZoom(int32_t x, int32_t y, int32_t angle, double scale) {
  DibSurface* image = backgroundImage();
  if (!image || !target() || image->GetBits() != 32 || !std::isfinite(scale)) return false;
  const BackgroundView wanted{{x, y}, {}, {}, angle, scale};
  if (background_.copy && background_.view == wanted) return false;
  const auto quad = ComputeRotatedQuad(x, y, angle, scale, {image->GetWidth(), image->GetHeight()}, background_.anchor);
  if (!quad) {
    backgroundChanged(true);
    return true;
  }
  if (!makeCopy(32)) return false;
  const QuadF corners = quad->placed();
  const Rect whole = image->GetFullRect();
  if (ImageAffineBlt(*background_.copy, image, {corners[0], corners[1], corners[2]}, &whole, BlendMethod::kCopy,
                     kSmooth, 255, false, true, background_.color, nullptr)) {
    fillWith(*background_.copy, background_.color);
  }
  background_.view = wanted;
  InvalidateAll();
  return true;
}

int DrawStage::SwapBackground(DrawStage* other, bool invalidate) {
  if (!other) return 1;
  std::swap(background_, other->background_);
  background_.place->stage = this;
  other->background_.place->stage = other;
  if (invalidate) {
    InvalidateAll();
    other->InvalidateAll();
  }
  return 0;
}

void DrawStage::ShakeBackground(Point by, bool fill) {
  if (background_.shake == by && background_.fillsBeside == fill) return;
  background_.shake = by;
  background_.fillsBeside = fill;
  InvalidateAll();
}

// --- What must be drawn anew.

bool DrawStage::AddDirtyRect(Rect& rect) {
  if (!target()) return false;
  if (target()->ClipToClip(rect)) dirty_.AddRect(rect);
  return true;
}

bool DrawStage::Invalidate(const Rect* rect) {
  if (!target()) return false;
  Rect part = rect ? *rect : target()->GetFullRect();
  if (rect && !target()->ClipToClip(part)) return false;
  dirty_.AddRect(part);
  return true;
}

void DrawStage::InvalidateBackground(const Rect& part) {
  if (part.empty() || !backgroundImage() || !target()) return;
  constexpr int32_t kFar = 1 << 30;  // the edges go on beside the image
  const Rect whole = backgroundImage()->GetFullRect();
  const Rect seen{part.left <= whole.left ? -kFar : part.left, part.top <= whole.top ? -kFar : part.top,
                  part.right >= whole.right ? kFar : part.right, part.bottom >= whole.bottom ? kFar : part.bottom};
  const Point offset = background_.offset, shake = background_.shake;
  Rect place = seen.moved(-int64_t{offset.x} - shake.x, -int64_t{offset.y} - shake.y);
  AddDirtyRect(place);
}

int DrawStage::InvalidateAll() {
  if (!target()) return 1;
  for (DrawList* list : {&mainList, secondList()}) {
    if (!list) continue;
    for (DrawListEntry& entry : list->entries_) {
      if (!entry.node->IsVisible() || entry.node->GetOpacity() == 0) continue;
      entry.node->SetDirty(true);
      entry.lastRect.reset();
    }
  }
  dirty_.Clear();
  dirty_.AddRect(target()->GetFullRect());
  return 0;
}

void DrawStage::ClearDirty() {
  for (DrawList* list : {&mainList, secondList()}) {
    if (!list) continue;
    for (DrawListEntry& entry : list->entries_) {
      if (!entry.node->IsDirty()) continue;
      entry.node->SetDirty(false);
      // Whoever draws the target instead may have the node at its new place by then, or not.
      Rect place = entry.node->GetDestRect();
      if (!target() || !target()->ClipToClip(place)) continue;
      entry.lastRect = entry.lastRect ? entry.lastRect->united(place) : place;
    }
  }
  dirty_.Clear();
}

// Nodes that have changed, hidden ones too, leave their old place and take their new one.
void DrawStage::CollectDirty() {
  if (background_.image.lost()) {
    background_.image.reset();
    if (background_.view == BackgroundView()) backgroundChanged(true);  // else its copy is there
  }
  for (DrawList* list : {&mainList, secondList()}) {
    if (!list) continue;
    for (DrawListEntry& entry : list->entries_) {
      if (!entry.node->IsDirty()) continue;
      if (entry.lastRect) dirty_.AddRect(*entry.lastRect);
      entry.node->SetDirty(false);
      Rect place = entry.node->GetDestRect();
      entry.lastRect.reset();
      if (!target()->ClipToClip(place)) continue;
      dirty_.AddRect(place);
      entry.lastRect = place;
    }
  }
  dirty_.Coalesce();
}

// --- Composing.

namespace {

// What stands beside a picture in the target holds the people and windows of the last frame: where the picture is
// large enough for the page, its own last rows and columns go on there.
void continueEdges(DibSurface& to, const Rect& part, DibSurface& picture, Point from, const Rect& covered,
                   bool sideways) {
  const size_t pixel = to.GetBits() / 8;
  const int32_t width = picture.GetWidth(), height = picture.GetHeight();
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const bool own = y >= covered.top && y < covered.bottom;
    if (own && (!sideways || covered.width() == part.width())) continue;
    const auto row = static_cast<int32_t>(std::clamp<int64_t>(int64_t{from.y} + y, 0, height - 1));
    const uint8_t* source = picture.GetRowPointer(row);
    uint8_t* line = to.GetRowPointer(y);
    if (sideways) {
      for (int32_t x = part.left; x < covered.left; ++x) std::memcpy(line + x * pixel, source, pixel);
      for (int32_t x = covered.right; x < part.right; ++x) {
        std::memcpy(line + x * pixel, source + (width - 1) * pixel, pixel);
      }
    }
    if (!own && covered.left < covered.right) {
      // A canvas may be its own background.
      std::memmove(line + covered.left * pixel, source + (int64_t{from.x} + covered.left) * pixel,
                   covered.width() * pixel);
    }
  }
}

}  // namespace

void DrawStage::PaintPicture(DibSurface& to, const Rect& part, DibSurface& picture, Point from, bool fill) const {
  const Rect source = part.moved(from.x, from.y), whole = picture.GetFullRect();
  to.Blt(&picture, part.left, part.top, &source);
  if (whole.contains(source)) return;
  const Rect place = whole.moved(-int64_t{from.x}, -int64_t{from.y});
  const Rect covered{std::clamp(place.left, part.left, part.right), std::clamp(place.top, part.top, part.bottom),
                     std::clamp(place.right, part.left, part.right), std::clamp(place.bottom, part.top, part.bottom)};
  const bool goesOn = !fill && picture.GetBits() == to.GetBits();
  const bool sideways = goesOn && whole.right >= to.GetWidth(), upright = goesOn && whole.bottom >= to.GetHeight();
  Rect rows = part;
  if (!upright) {
    rows.top = covered.top;
    rows.bottom = covered.bottom;
    paintColor(to, {part.left, part.top, part.right, rows.top});
    paintColor(to, {part.left, rows.bottom, part.right, part.bottom});
  }
  if (!sideways) {
    paintColor(to, {part.left, rows.top, covered.left, rows.bottom});
    paintColor(to, {covered.right, rows.top, part.right, rows.bottom});
  }
  if (sideways || upright) continueEdges(to, rows, picture, from, covered, sideways);
}

void DrawStage::paintColor(DibSurface& to, const Rect& part) const {
  if (!part.empty()) fillWith(to, background_.color, &part);
}

DibSurface* DrawStage::WholeBackground(std::unique_ptr<DibSurface>& room) const {
  DibSurface* shown = backgroundCopy() ? backgroundCopy() : backgroundImage();
  const DibSurface* page = target();
  if (!shown || !page) return nullptr;
  const auto fits = [&](const DibSurface& surface) {
    return surface.GetFullRect() == page->GetFullRect() && surface.GetBits() == page->GetBits();
  };
  const Point offset = backgroundCopy() ? Point() : background_.offset;
  if (offset == Point{} && fits(*shown) && shown->GetColorKey() == kNoColorKey) return shown;
  if (!room) room = std::make_unique<DibSurface>();
  if (!fits(*room) && room->Create(page->GetWidth(), page->GetHeight(), page->GetBits(), kPlainSurface)) return nullptr;
  const Rect whole = room->GetFullRect();
  paintColor(*room, whole);  // where its colour key is
  PaintPicture(*room, whole, *shown, offset, false);
  return room.get();
}

void DrawStage::paintBackground(DibSurface& surface, const Rect& band) const {
  if (noBackground) return;
  DibSurface* image = backgroundCopy() ? backgroundCopy() : backgroundImage();
  if (!image || background_.fillsBeside) paintColor(surface, band);
  if (!image) return;
  const Point offset = backgroundCopy() ? Point() : background_.offset, shake = background_.shake;
  const Point from{clampTo32(int64_t{offset.x} + shake.x), clampTo32(int64_t{offset.y} + shake.y)};
  PaintPicture(surface, band, *image, from, background_.fillsBeside);
}

// Paints one rectangle, band after band, with the nodes from the last to the first.
void DrawStage::paint(DibSurface& surface, const Rect& rect, std::span<DrawNode* const> nodes) const {
  const int32_t rows =
      banding && !nodes.empty() ? bandHeight(static_cast<int32_t>(rect.width())) : static_cast<int32_t>(rect.height());
  Rect band = rect;
  for (; band.top < rect.bottom; band.top = band.bottom) {
    band.bottom = std::min(band.top + rows, rect.bottom);
    paintBackground(surface, band);
    for (DrawNode* node : nodes) node->DrawClipped(surface, band);
  }
}

template <class Test>
void DrawStage::chooseNodes(const DrawList* list, const Rect& rect, Test test) {
  if (!list) return;
  for (auto entry = list->entries().rbegin(); entry != list->entries().rend(); ++entry) {
    DrawNode& node = *entry->node;
    if (node.IsVisible() && node.GetOpacity() != 0 && !node.GetDestRect().intersected(rect).empty() && test(node)) {
      chosen_.push_back(&node);
    }
  }
}

int DrawStage::ComposeForScreen(DirtyRegion& out) { return compose(&out, nullptr, 0, 0); }

int DrawStage::Compose(DirtyRegion* out, const Rect* clip, int32_t dx, int32_t dy) {
  return suspended ? 0 : compose(out, clip, dx, dy);
}

int DrawStage::compose(DirtyRegion* out, const Rect* clip, int32_t dx, int32_t dy) {
  if (!target() || !target()->GetPixels()) return 1;
  CollectDirty();
  if (dirty_.empty()) return -1;
  const Rect outClip = clip ? *clip : target()->GetFullRect();
  const auto any = [](const DrawNode&) { return true; };
  for (const Rect& rect : dirty_) {
    chosen_.clear();
    if (!hideMain) chooseNodes(&mainList, rect, any);
    if (!hideSecond) chooseNodes(secondList(), rect, any);
    paint(*target(), rect, chosen_);
    if (out) out->AddRect(rect.moved(dx, dy).intersected(outClip));
  }
  dirty_.Clear();
  return 0;
}

int DrawStage::ComposeInto(DibSurface* surface, uint8_t filter, int32_t nodeId, bool withSecond) {
  if (!surface || !surface->GetPixels()) return 1;
  const Rect whole = surface->GetFullRect();
  if (!target() || target()->GetFullRect() != whole) return 2;
  const auto wanted = [&](const DrawNode& node) {
    return filter == 0 || (filter == 1 && node.id == nodeId) || (filter == 2 && node.id != nodeId);
  };
  chosen_.clear();
  if (!hideMain) chooseNodes(&mainList, whole, wanted);
  if (withSecond && !hideSecond) chooseNodes(secondList(), whole, wanted);
  paint(*surface, whole, chosen_);
  return 0;
}

}  // namespace vn
