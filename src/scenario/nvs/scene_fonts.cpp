/*
 * Sets up two pairs of fonts, each with one for text and a smaller one for ruby, and changes the
 * pair in use as texts ask. Open gives both pairs their faces and looks; ApplySettings then puts
 * the player's choices on the message pair. SetFont notes its changes in changed_ and
 * faceChanged_, from which ResetFonts knows what it has to put back.
 */
#include "scenario/nvs/scene_fonts.h"

#include <algorithm>

#include "base/text.h"
#include "framework/settings.h"
#include "objects/text/font_system.h"
#include "platform/encoding.h"

namespace vn {

namespace {
constexpr int32_t kSize = 26, kRubySize = 13;
constexpr uint32_t kWhite = 0xFFFFFF, kBlack = 0, kGradientTop = 0xFFEB00, kGradientBottom = 0xFF4646;
constexpr uint32_t kUsual = 0xFFFFFFFF;
constexpr Point kShadow{2, 2};
}  // namespace

SceneFonts::Pair::Pair(const FontSystem& system)
    : text(system.platform, system.glyphCacheCapacity), ruby(system.platform, system.glyphCacheCapacity) {}

SceneFonts::SceneFonts(FontSystem& system, const Settings& settings)
    : message(system), panel(system), system_(system), settings_(settings) {}

void SceneFonts::Open() {
  const std::string fixed = sjis("ＭＳ ゴシック"), proportional = sjis("ＭＳ Ｐゴシック");
  for (GlyphFont* font : {&message.text, &message.ruby}) {
    font->SetFont(font == &message.text ? kSize : kRubySize, false, false, fixed);
    font->SetGradient(true, kGradientTop, kGradientBottom);
  }
  for (GlyphFont* font : {&panel.text, &panel.ruby}) {
    const int32_t size = font == &panel.text ? kSize : kRubySize;
    // Anything but 0 means that the proportional face could not be set, and the fixed one takes
    // its place at the same size.
    if (font->SetFont(size, false, false, proportional) != 0) font->SetFont(size, false, false, fixed);
    font->edgeMode = kOutlineEdge;
    font->shadow = kShadow;
  }
  // This is a pointer into the object itself, which therefore has to stay where it is as long as
  // the default font is used.
  system_.defaultFont = &message.text;
}

void ApplyFontSettings(GlyphFont& font, const Settings& settings, bool bold) {
  const AppConfig& config = settings.config;
  font.edgeMode = config.fontEdge;
  font.shadow = kShadow;
  // The call takes the switch and both colours at once, so the present colours are handed back to
  // keep them.
  font.SetGradient(config.fontGradient, font.gradientTop(), font.gradientBottom());
  font.SetGlyphFormat(static_cast<uint8_t>(2 * config.fontSmooth));
  font.SetFont(font.height(), bold, font.italic(), config.fontFace);
}

void SceneFonts::ApplySettings() {
  ApplyFontSettings(message.text, settings_, settings_.config.fontBold);
  ApplyFontSettings(message.ruby, settings_, settings_.config.smallFontBold);
}

void SceneFonts::ResetFonts() {
  if (!std::exchange(changed_, false)) return;
  Pair& fonts = inUse();
  fonts.text.textColor = fonts.ruby.textColor = kWhite;
  fonts.text.edgeColor = fonts.ruby.edgeColor = kBlack;
  // The ruby's size needs no reset, as SetFont changes only that of the text.
  fonts.text.SetHeight(kSize);
  if (!std::exchange(faceChanged_, false) || panelInUse) return;
  fonts.text.SetFaceName(settings_.config.fontFace);
  fonts.ruby.SetFaceName(settings_.config.fontFace);
}

void SceneFonts::SetFont(const Change& change, bool vertical) {
  Pair& fonts = inUse();
  changed_ = true;
  if (change.size) fonts.text.SetHeight(*change.size < 1 ? kSize : *change.size);
  if (change.color) fonts.text.textColor = fonts.ruby.textColor = *change.color == kUsual ? kWhite : *change.color;
  if (change.edgeColor)
    fonts.text.edgeColor = fonts.ruby.edgeColor = *change.edgeColor == kUsual ? kBlack : *change.edgeColor;
  // The panel pair keeps the face from Open; there a text changes size and colours alone.
  if (change.faces.empty() || panelInUse) return;
  const std::string face = findFace(change.faces, vertical);
  if (face.empty()) return;
  faceChanged_ = true;
  fonts.text.SetFaceName(face);
  fonts.ruby.SetFaceName(face);
}

// Names may begin with the "@" of vertical faces, which counts only in columns.
std::string SceneFonts::findFace(std::string_view faces, bool vertical) const {
  constexpr size_t kLongest = 31;
  while (!faces.empty()) {
    // From "A, user" the first turn takes "A" and leaves " user"; the second drops the blank and
    // puts the player's face in place of "user".
    const size_t comma = std::min(findCharacter(faces, ','), faces.size());
    std::string_view name = faces.substr(0, comma);
    faces.remove_prefix(std::min(comma + 1, faces.size()));
    name.remove_prefix(std::min(name.find_first_not_of(' '), name.size()));
    if (name == "user") name = settings_.config.fontFace;
    if (name.starts_with('@')) name.remove_prefix(1);
    if (name.size() > kLongest) return {};
    const std::optional<FontFamily> family = system_.platform.family(std::string(name));
    // The "@" was taken off for the search and depends on the direction alone: "@X" gives "X" in
    // rows, and "X" gives "@X" in columns.
    if (family && family->japanese) return (vertical ? "@" : "") + std::string(name);
  }
  return {};
}

}  // namespace vn
