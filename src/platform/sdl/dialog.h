// One dialog while it is open: a panel over the last picture of the main window, or in a small window of its own when
// there is none yet. Lives on the window thread, inside of the call that asks the question.
#pragma once

#include <functional>

#include "platform/sdl/controls.h"
#include "platform/sdl/sdl_window.h"

namespace vn {

class Dialog final : public Modal {
 public:
  explicit Dialog(SdlWindow& window);
  ~Dialog() override;

  std::string title;                // code page 932
  bool cross = false;               // may be closed by a cross in the corner
  std::function<ImVec2()> pointer;  // where it is put, once the dialog stands; empty: it stays
  std::optional<Point> corner;      // in window pixels; else in the middle
  int32_t width = 0;                // in window pixels; 0: as it needs

  // Shows what `draw` describes until it closes the controls with a result. Nothing when that never happened: no
  // display, the session's end, or the cross.
  std::optional<int32_t> run(const std::function<void(Controls&)>& draw);

  const Controls& controls() const { return controls_; }
  ImVec2 middle() const { return {panelFrom_.x + panelSize_.x / 2, panelFrom_.y + panelSize_.y / 2}; }

  uint32_t windowId() const override { return screen_ ? screen_->id() : 0; }
  void handle(const SDL_Event& event) override;
  void cancel() override { cancelled_ = true; }
  bool answered() const override { return cancelled_ || controls_.result().has_value(); }
  void dropTextures() override { ui_.dropTexture(); }

 private:
  bool openWindow();
  void describe();
  void drawPanel();

  SdlWindow& window_;
  Ui ui_;
  Controls controls_{ui_};
  const std::function<void(Controls&)>* draw_ = nullptr;
  Screen* screen_ = nullptr;     // where it shows
  std::unique_ptr<Screen> own_;  // its window when there is no other
  Size described_;               // of the window at the last description
  ImVec2 panelFrom_{}, panelSize_{};
  bool begun_ = false, cancelled_ = false, stale_ = false, exposed_ = false;
};

}  // namespace vn
