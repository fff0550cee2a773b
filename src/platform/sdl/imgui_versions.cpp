/*
 * Builds the fonts and passes on keys and the caret's place, with the differences between Dear
 * ImGui versions settled at compile time. Each branch of the first condition defines the same
 * helpers, so buildFonts() is written once: it fills the atlas, builds it, takes back the font
 * files' memory, evens out the lines and then maps missing characters to similar ones. The second
 * condition picks between queued key events and writing the key state directly. An ImGui context
 * must be current for the public functions.
 */
#include "platform/sdl/imgui_versions.h"

#include <imgui_freetype.h>
#include <imgui_internal.h>

#include <algorithm>
#include <cmath>

#include "platform/fonts.h"

namespace vn {
namespace {

#if IMGUI_VERSION_NUM >= 19200

constexpr auto kSources = &ImFontAtlas::Sources;
constexpr auto kLoaderFlags = &ImFontConfig::FontLoaderFlags;

void useFreeType(ImFontAtlas& atlas) { atlas.SetFontLoader(ImGuiFreeType::GetFontLoader()); }

// A line is as high as the font's first source. That is one without characters, which the second one adds.
ImFont* add(ImFontAtlas& atlas, const UiFont& font, ImFontConfig config, float lineHeight) {
  // One inclusive pair and the closing zero: it shuts every character out of the first source,
  // which then gives nothing but the line's height.
  static constexpr ImWchar kAll[] = {1, 0xFFFF, 0};
  ImFontConfig frame = config;
  frame.SizePixels = lineHeight;
  frame.GlyphExcludeRanges = kAll;
  atlas.AddFont(&frame);
  config.MergeMode = true;
  // Both sources share the first one's baseline, so the letters are moved from there to the
  // middle. For a line of 24, a height of 16 and a rise of 13 this is 4 + 13 - 20 = -3.
  config.GlyphOffset.y = std::round((lineHeight - font.height) / 2) + std::ceil(font.rise) -
                         std::ceil(font.rise * lineHeight / font.height);
  return atlas.AddFont(&config);
}

// Nothing is left to do here, as add() has already set the height.
void setLines(ImFontAtlas&, float) {}

bool has(ImFont& font, ImWchar character) { return font.IsGlyphInFont(character); }

#else

constexpr auto kSources = &ImFontAtlas::ConfigData;
constexpr auto kLoaderFlags = &ImFontConfig::FontBuilderFlags;

void useFreeType(ImFontAtlas& atlas) { atlas.FontBuilderIO = ImGuiFreeType::GetBuilderForFreeType(); }

ImFont* add(ImFontAtlas& atlas, const UiFont&, const ImFontConfig& config, float) { return atlas.AddFont(&config); }

// Needs built glyphs, so it runs after Build(). A font of 16 in a line of 24 has its glyphs moved
// down by 4.
void setLines(ImFontAtlas& atlas, float height) {
  for (ImFont* font : atlas.Fonts) {
    const float shift = std::round((height - font->FontSize) / 2);
    for (ImFontGlyph& glyph : font->Glyphs) {
      glyph.Y0 += shift;
      glyph.Y1 += shift;
    }
    font->FontSize = height;
  }
}

bool has(ImFont& font, ImWchar character) { return font.FindGlyphNoFallback(character); }

#endif

}  // namespace

std::vector<ImFont*> buildFonts(std::span<const UiFont> fonts, float lineHeight, const ImWchar* characters) {
  ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
  // This destroys the fonts of an earlier call, so ImFont pointers from it must no longer be used.
  atlas.Clear();
  atlas.Flags = ImFontAtlasFlags_NoBakedLines | ImFontAtlasFlags_NoMouseCursors;
  atlas.TexGlyphPadding = 1;
  useFreeType(atlas);
  std::vector<ImFont*> built;
  for (const UiFont& font : fonts) {
    if (font.file.empty()) {
      // Still takes its place in the result, which keeps the order of `fonts`.
      built.push_back(atlas.AddFontDefault());
      continue;
    }
    ImFontConfig config;
    config.FontData = const_cast<uint8_t*>(font.file.data());
    config.FontDataSize = static_cast<int>(font.file.size());
    config.FontNo = font.index;
    config.SizePixels = font.height;
    config.PixelSnapH = true;
    config.GlyphRanges = characters;
    config.*kLoaderFlags = ImGuiFreeTypeBuilderFlags_NoAutoHint | (font.bold ? ImGuiFreeTypeBuilderFlags_Bold : 0);
    built.push_back(add(atlas, font, config, lineHeight));
  }
  atlas.Build();
  // What the atlas does not own it copies, and what it owns it frees: so it owned the files until now.
  for (ImFontConfig& source : atlas.*kSources) {
    // Compared for each source, because one file can stand behind two of them when add() makes a
    // frame.
    const auto isOurs = [&](const UiFont& font) { return source.FontData == font.file.data(); };
    if (std::any_of(fonts.begin(), fonts.end(), isOurs)) source.FontData = nullptr;
  }
  setLines(atlas, lineHeight);
  for (const ImWchar* range = characters; *range; range += 2) {
    // The counter is wider than a 16-bit ImWchar, which would wrap at 0xFFFF and never pass the
    // end of such a range.
    for (uint32_t character = range[0]; character <= range[1]; ++character) {
      const auto other = static_cast<ImWchar>(lookAlike(character));
      if (!other) continue;
      for (ImFont* font : built) {
        // Asked after the build, when it is known which glyphs the font has. Its own glyph goes
        // before a similar one.
        if (!has(*font, static_cast<ImWchar>(character))) font->AddRemapChar(static_cast<ImWchar>(character), other);
      }
    }
  }
  return built;
}

#if IMGUI_VERSION_NUM >= 18900

void tellModifiers(bool control, bool shift, bool alt) {
  ImGuiIO& io = ImGui::GetIO();
  io.AddKeyEvent(ImGuiMod_Ctrl, control);
  io.AddKeyEvent(ImGuiMod_Shift, shift);
  io.AddKeyEvent(ImGuiMod_Alt, alt);
}

void tellKey(ImGuiKey key, bool down) {
  ImGui::GetIO().AddKeyEvent(key, down);
  // ImGui takes a negative duration for a key that was up, so telling it again while the key is
  // held counts as a new press.
  if (down) ImGui::GetKeyData(key)->DownDuration = -1;
}

ImVec2 caretPlace() { return ImGui::GetCurrentContext()->PlatformImeData.InputPos; }

#else

void tellModifiers(bool control, bool shift, bool alt) {
  ImGuiIO& io = ImGui::GetIO();
  io.KeyCtrl = control;
  io.KeyShift = shift;
  io.KeyAlt = alt;
}

void tellKey(ImGuiKey key, bool down) {
  ImGuiIO& io = ImGui::GetIO();
  // Maps the key to itself, so that the arrays can be indexed with it directly.
  io.KeyMap[key] = key;
  io.KeysDown[key] = down;
  if (down) io.KeysDownDuration[key] = -1;
}

ImVec2 caretPlace() { return ImGui::GetCurrentContext()->PlatformImePos; }

#endif

}  // namespace vn
