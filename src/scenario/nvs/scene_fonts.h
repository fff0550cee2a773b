// The fonts of a text scene: the message window's, for text and ruby, and a proportional pair in which the panel window
// measures pages for the history. Scenes change size, colours and face inside a text; each page begins with the
// player's font. NvsScene owns the one.
#pragma once

#include <optional>
#include <string_view>

#include "objects/text/glyph_font.h"

namespace vn {

class NvsScene;

class SceneFonts {
 public:
  static constexpr int32_t kSize = 26, kSmallSize = 13;

  explicit SceneFonts(NvsScene& scene);

  struct Pair {
    GlyphFont text, ruby;
  };
  Pair message, panel;
  Pair& inUse() { return panelInUse ? panel : message; }
  bool panelInUse = false;

  void Open();           // makes them
  void ApplySettings();  // the player's face, weight, edge and smoothing, to the message window's
  void ResetFonts();     // forgets what the text has changed

  // What a text asks for; each may be missing.
  struct Change {
    std::optional<int32_t> size;
    std::optional<uint32_t> color, edgeColor;
    std::string_view faces;  // the first one that is installed; "user" is the player's own
  };
  void SetFont(const Change& change, bool vertical);

 private:
  NvsScene& scene_;
  enum class Changed : uint8_t { kNothing, kLook, kFace } changed_ = Changed::kNothing;
};

}  // namespace vn
