// The fonts of a text scene: the message window's, for text and ruby, and a proportional pair in which the panel window
// measures pages for the history. Texts may change size, colours and face; each page begins with the player's font.
// NvsScene owns the one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "objects/text/glyph_font.h"

namespace vn {

struct FontSystem;
struct Settings;

// Edges, smoothness and face as the player likes them; size and slant stay.
void ApplyFontSettings(GlyphFont& font, const Settings& settings, bool bold);

class SceneFonts {
 public:
  SceneFonts(FontSystem& system, const Settings& settings);

  struct Pair {
    explicit Pair(const FontSystem& system);
    GlyphFont text, ruby;
  };
  Pair message, panel;
  bool panelInUse = false;  // texts go to the panel window
  Pair& inUse() { return panelInUse ? panel : message; }

  void Open();           // makes them, and the message font that of all texts without one
  void ApplySettings();  // the player's, to the message pair
  void ResetFonts();     // forgets what texts have changed

  // What a text asks for; what is missing stays.
  struct Change {
    std::optional<int32_t> size;               // below 1: the usual one
    std::optional<uint32_t> color, edgeColor;  // -1: the usual one
    std::string_view faces;  // separated by commas; the first one that is installed. "user" is the player's
  };
  void SetFont(const Change& change, bool vertical);

 private:
  std::string findFace(std::string_view faces, bool vertical) const;

  FontSystem& system_;
  const Settings& settings_;
  bool changed_ = false, faceChanged_ = false;
};

}  // namespace vn
