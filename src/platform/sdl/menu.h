// The menu bar with its menus: a layer that draws them and follows mouse and keyboard. The window owns it, decides
// when the bar shows, and hands over the events that concern it. Lives on the window thread.
#pragma once

#include <optional>
#include <vector>

#include "platform/sdl/ui.h"
#include "platform/window.h"

namespace vn {

class Menu {
 public:
  explicit Menu(const JapaneseFonts& fonts) : ui(fonts) {}

  Ui ui;

  void setItems(std::vector<MenuItem> items);
  bool empty() const { return items_.empty(); }
  void showBar(bool on);
  bool barShown() const { return barShown_; }
  int32_t barHeight() const { return ui.fontHeight() * 7 / 4; }

  bool open() const { return !levels_.empty() || active_; }
  void openByKeyboard();  // the first menu of the bar
  void close();

  // True when the event was the menu's: all input while it is open, else what happens on the bar.
  bool handle(const SDL_Event& event);
  std::optional<int32_t> takeChosen();
  // Describes the picture anew when something changed since the last time; true when it did.
  bool describe(Size window);

 private:
  struct Level {
    const std::vector<MenuItem>* items;
    int32_t cursor = -1;
    Point corner;  // where it wants to be
    Rect box{};    // where it is, since it was last described
    std::vector<Rect> rows{};
  };

  void draw(Size window);
  void drawBar(ImDrawList& draw, float width);
  void drawLevel(ImDrawList& draw, Level& level, Size window);
  void drawText(ImDrawList& draw, const MenuItem& item, Point at);
  void choose(const MenuItem& item);
  void openTitle(int32_t index);
  void openRow(size_t level, int32_t row);
  void step(int32_t by);
  void keyDown(SDL_Scancode key);
  bool pressLetter(char letter);
  void moved(Point at);
  Level* levelAt(Point at);
  int32_t titleAt(Point at) const;

  std::vector<MenuItem> items_;
  std::vector<Rect> titles_;   // of the bar, since it was last described
  std::vector<Level> levels_;  // open menus, the outermost first
  int32_t title_ = -1;         // marked one in the bar
  bool barShown_ = false, changed_ = true;
  bool active_ = false;  // the bar has the input, also where the marked title has no list
  Size described_;
  std::optional<int32_t> chosen_;
};

}  // namespace vn
