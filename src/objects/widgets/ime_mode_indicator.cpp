#include "objects/widgets/ime_mode_indicator.h"

#include "platform/encoding.h"

namespace vn {

namespace {

constexpr int32_t kEdge = 2, kMostCharacters = 4;

std::string nameOf(uint32_t mode) {
  if (mode & kImeNoConversion) return sjis("英数");
  std::string name = mode & kImeRoman ? "Ｒ" : "";
  name += mode & kImeFullShape ? "全" : "半";
  name += mode & kImeKatakana ? "カ" : mode & kImeNative ? "ひ" : "英";
  return sjis(name);
}

}  // namespace

int ImeModeIndicator::Create(DrawList* list, ImeContext& ime, GlyphFont* font, int32_t tag) {
  if (!list || !font) return 1;
  const int32_t height = font->height() + 2 * kEdge;
  if (surface_.Create(kMostCharacters * height + 2 * kEdge, height, 32, kPlainSurface) != 0) return 2;
  surface_.setHasAlpha(true);
  ime_ = &ime;
  font_ = font;
  sprite_.SetImage(&surface_, nullptr, 0, 0);
  sprite_.SetVisible(false);
  list->Insert(&sprite_, 0, tag);
  sprite_.id = tag;
  Update();
  return 0;
}

void ImeModeIndicator::SetPosition(int32_t right, int32_t top) {
  corner_ = {right, top};
  sprite_.SetPosition(clampTo32(int64_t{right} - sprite_.Width()), top);
}

void ImeModeIndicator::Update() {
  if (!font_ || shown_ == ime_->GetConversionStatus()) return;
  shown_ = ime_->GetConversionStatus();
  GlyphFont& font = *font_;
  const auto before = std::tuple(font.textColor, font.edgeColor, font.edgeMode, font.shadow);
  std::tie(font.textColor, font.edgeColor, font.edgeMode, font.shadow) =
      std::tuple(0xFFFFFFu, 0u, uint8_t{kOutlineEdge}, Point{kEdge, kEdge});
  surface_.FillArgb(0);
  Point pen;
  font.DrawString(&surface_, kEdge, kEdge, nameOf(*shown_), nullptr, &pen);
  std::tie(font.textColor, font.edgeColor, font.edgeMode, font.shadow) = before;
  Rect source{0, 0, std::min(pen.x + kEdge, surface_.GetWidth()), surface_.GetHeight()};
  sprite_.SetSourceRect(&source);
  sprite_.InvalidateImageRect(source);
  SetPosition(corner_.x, corner_.y);
}

}  // namespace vn
