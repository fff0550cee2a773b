#include "platform/sdl/composed_text.h"

#include <string_view>
#include <utility>

namespace vn {

bool ComposedText::passes(const SDL_Event& event) {
  const bool byKey = std::exchange(keyPressed_, event.type == SDL_KEYDOWN);
  if (event.type == SDL_TEXTEDITING || event.type == SDL_TEXTEDITING_EXT) {
    text_ = event.type == SDL_TEXTEDITING ? event.edit.text : event.editExt.text;
    if (!text_.empty()) written_.clear();
  }
  if (event.type != SDL_TEXTINPUT) return true;
  text_.clear();
  const std::string_view typed = event.text.text;  // a piece, when all of it is long
  if (!byKey && written_.starts_with(typed)) {
    written_.erase(0, typed.size());
    return false;
  }
  written_.clear();
  return true;
}

std::string ComposedText::finish() {
  if (text_.empty()) return {};
  if (SDL_IsTextInputActive()) {
    SDL_StopTextInput();
    SDL_StartTextInput();
  }
  return written_ = std::exchange(text_, {});
}

}  // namespace vn
