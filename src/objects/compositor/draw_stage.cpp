#include "objects/compositor/draw_stage.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "display/images/library_operations.h"
#include "display/images/quad.h"

namespace vn {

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

bool DrawStage::PrepareBackground(int32_t x, int32_t y, int32_t width, int32_t height, const Rect* source) {
  DibSurface* image = backgroundImage();
  if (!image || !target()) return false;
  const Rect whole = image->GetFullRect(), from = source ? *source : whole;
  const Size screen{target()->GetWidth(), target()->GetHeight()};
  Size size{width, height};
  if (size == Size{} || (x == 0 && y == 0 && size == screen && from == whole)) {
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
  const bool covers = Rect::at(x, y, size.width, size.height).contains(copy.GetFullRect());
  if (!covers) fillWith(copy, background_.color);
  int result;
  if (image->GetBits() == 32) {
    result = ImageStretchBlt(copy, image, BlendMethod::kCopy, background_.drawMode, 255, false, &size, x, y, &from);
  } else if (background_.drawMode & 0x0F) {
    result = copy.BltScaledSmooth(image, &size, x, y, &from);
  } else {
    result = copy.BltScaled(image, &size, x, y, &from);
  }
  if (result && covers) fillWith(copy, background_.color);
  background_.view = wanted;
  InvalidateAll();
  return true;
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
                     background_.drawMode, 255, false, true, background_.color, nullptr)) {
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
    backgroundChanged(true);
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

// A picture that has been moved away from an edge of the page goes on there with its own last row or column: what
// stood there before holds the people and windows of the last frame.
void continueEdges(DibSurface& surface, DibSurface& image, const Rect& band, Point source) {
  const size_t pixel = surface.GetBits() / 8;
  const int32_t width = image.GetWidth(), height = image.GetHeight();
  const auto within = [&](int64_t x) { return static_cast<int32_t>(std::clamp<int64_t>(x, band.left, band.right)); };
  const int32_t first = within(int64_t{band.left} - source.x), last = within(int64_t{band.left} - source.x + width);
  for (int32_t y = band.top; y < band.bottom; ++y) {
    const int64_t row = int64_t{source.y} + y - band.top;
    const bool covered = row >= 0 && row < height;
    if (covered && first == band.left && last == band.right) continue;
    const uint8_t* from = image.GetRowPointer(static_cast<int32_t>(std::clamp<int64_t>(row, 0, height - 1)));
    uint8_t* to = surface.GetRowPointer(y);
    for (int32_t x = band.left; x < first; ++x) std::memcpy(to + x * pixel, from, pixel);
    for (int32_t x = last; x < band.right; ++x) std::memcpy(to + x * pixel, from + (width - 1) * pixel, pixel);
    if (!covered && first < last) {
      std::memcpy(to + first * pixel, from + (source.x + first - band.left) * pixel, (last - first) * pixel);
    }
  }
}

}  // namespace

void DrawStage::paintBackground(DibSurface& surface, const Rect& band) const {
  if (noBackground) return;
  DibSurface* image = backgroundCopy() ? backgroundCopy() : backgroundImage();
  if (!image) return fillWith(surface, background_.color, &band);
  if (background_.fillsBeside) fillWith(surface, background_.color, &band);
  const Point offset = backgroundCopy() ? Point() : background_.offset;
  const Rect source = band.moved(int64_t{offset.x} + background_.shake.x, int64_t{offset.y} + background_.shake.y);
  surface.Blt(image, band.left, band.top, &source);
  const Rect whole = image->GetFullRect();
  const bool fills = whole.width() >= surface.GetWidth() && whole.height() >= surface.GetHeight();
  if (fills && !background_.fillsBeside && !whole.contains(source) && image->GetBits() == surface.GetBits()) {
    continueEdges(surface, *image, band, {source.left, source.top});
  }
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
