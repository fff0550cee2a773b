// One layer of text and shapes above the picture, drawn by Dear ImGui: the menu bar has one, and every open dialog.
// It makes glyphs for the characters that its texts use, no more, so that the first dialog opens at once. Lives on the
// window thread.
#pragma once

#include <SDL.h>
#include <imgui.h>

#include <bitset>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "base/rect.h"
#include "platform/fonts.h"

namespace vn {

// Height of the characters in the layer that is being described; a line is a third higher.
inline float em() { return std::round(ImGui::GetFontSize() * 0.75f); }

// A soft edge around a panel. Only lines: without a graphics device large blended areas are slow.
void drawShadow(ImDrawList& draw, ImVec2 from, ImVec2 to, int width);

class Ui {
 public:
  // Without font files only plain Latin text can be read.
  explicit Ui(const JapaneseFonts& fonts);
  ~Ui();
  Ui(const Ui&) = delete;

  void setFontHeight(int32_t pixels);
  int32_t fontHeight() const { return fontHeight_; }

  // Input, in pixels of the SDL window. Each press wants a picture of its own before the next event, or a quick click
  // is lost.
  void handle(const SDL_Event& event);
  void letGoOfMouse();  // what it holds is neither clicked nor dragged on: the release may come to another window
  // Describes a picture of this size; false when it is the same as before. `draw` runs twice or more, until sizes and
  // glyphs are settled; only the first run sees the input.
  bool describe(Size size, const std::function<void()>& draw);
  // Draws what was described last, also while a new description is under way.
  void render(SDL_Renderer* renderer);
  void dropTexture();
  bool wantsText() const { return wantsText_; }  // a field is being written in
  bool overText() const { return overText_; }    // the pointer is over a field

  // Inside `draw`.
  const std::string& use(const std::string& utf8);  // gives its characters glyphs
  ImFont* bold() const { return bold_; }
  ImFont* fixed();                    // for texts in columns
  bool keyPressed(SDL_Scancode key);  // once
  const std::vector<SDL_Scancode>& pressedKeys() const { return pressedKeys_; }
  void forgetKeys() { pressedKeys_.clear(); }
  const std::string& composition() const { return composition_; }  // of an input method, in UTF-8

 private:
  struct Batch {
    int32_t left, top, right, bottom;  // of what may be drawn
    uint32_t firstVertex, firstIndex, indices;
    bool operator==(const Batch&) const = default;
  };
  struct Shapes {
    std::vector<ImDrawVert> vertices;
    std::vector<ImDrawIdx> indices;
    std::vector<Batch> batches;
  };

  void buildGlyphs();
  bool keep(const ImDrawData& data);

  ImGuiContext* context_;
  ImFont *bold_ = nullptr, *fixed_ = nullptr;
  const JapaneseFonts fonts_;
  int32_t fontHeight_ = 16;
  std::bitset<0x10000> characters_;
  bool glyphsMissing_ = true, fixedWanted_ = false, wantsText_ = false, overText_ = false;
  SDL_Rect caret_{};  // as SDL was told; without width while nothing is written
  uint64_t lastTime_ = 0;

  std::vector<SDL_Scancode> pressedKeys_;
  std::string composition_;

  Shapes shapes_;
  SDL_Texture* texture_ = nullptr;
};

}  // namespace vn
