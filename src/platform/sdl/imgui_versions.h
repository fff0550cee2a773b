// What differs between the versions of Dear ImGui that the systems bring. Nothing else in the program knows which one
// it has. All of it is about the current context.
#pragma once

#include <imgui.h>

#include <cstdint>
#include <span>
#include <vector>

namespace vn {

struct UiFont {
  std::span<const uint8_t> file;  // stays for good; empty: a font for plain Latin text
  int32_t index = 0;              // in the file
  bool bold = false;
  float height = 0;  // from the highest letter to the lowest
  float rise = 0;    // the part of it that stands above the letters' feet
};

// Makes glyphs for these characters, pairs of the first and the last of a row. The fonts' lines are all of one height,
// with the letters in their middle.
std::vector<ImFont*> buildFonts(std::span<const UiFont> fonts, float lineHeight, const ImWchar* characters);

void tellModifiers(bool control, bool shift, bool alt);
void tellKey(ImGuiKey key, bool down);  // again while it is down: it repeats

// Left upper corner of the text cursor, once its field was described.
ImVec2 caretPlace();

}  // namespace vn
