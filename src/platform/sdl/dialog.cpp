/*
 * Runs a modal dialog, either as a layer over the game's window or, when there is none, in a
 * window of its own. run() blocks in a loop that pumps events until there is an answer; handle()
 * passes input to ui_, and describe() lays the panel out anew through drawPanel(), which calls the
 * caller's draw function. A picture is drawn only when that changed something or a window event
 * asked for it. The flags stale_ and exposed_ carry these two needs from handle() to describe().
 */
#include "platform/sdl/dialog.h"

#include <algorithm>
#include <utility>

#include "platform/encoding.h"
#include "platform/placement.h"
#include "platform/sdl/video.h"
#include "platform/threads.h"

namespace vn {
namespace {

constexpr uint32_t kBlink = 400;  // milliseconds between two looks at the text cursor

// On a busy machine a Tab comes together with what is typed into the field that it leads to, and SDL makes text of keys
// before anybody has seen the Tab.
int SDLCALL expectText(void*, SDL_Event* event) {
  if (event->type == SDL_KEYDOWN && event->key.keysym.scancode == SDL_SCANCODE_TAB) SDL_StartTextInput();
  return 0;
}

Point mouse() {
  Point at;
  SDL_GetMouseState(&at.x, &at.y);
  return at;
}

}  // namespace

Dialog::Dialog(SdlWindow& window) : window_(window), ui_(window.fontFiles()) {}

// The screen of the game may outlive the dialog, so the layer is taken out of it here. begun_
// guards the rest: a run() that gave up early has neither a modal state nor an event watch to
// undo.
Dialog::~Dialog() {
  ui_.dropTexture();
  if (screen_) std::erase(screen_->layers, &ui_);
  if (begun_) {
    SDL_DelEventWatch(expectText, this);
    window_.endModal(*this);
  }
}

std::optional<int32_t> Dialog::run(const std::function<void(Controls&)>& draw) {
  if (window_.sessionEnded() || !startVideo()) return std::nullopt;
  // Only the address is kept, so the function must live as long as describe() can be called.
  draw_ = &draw;
  screen_ = window_.screen();
  if (screen_) {
    if (window_.minimised()) window_.raise();
    if (!window_.active()) SDL_FlashWindow(screen_->window(), SDL_FLASH_UNTIL_FOCUSED);
  } else if (!openWindow()) {
    return std::nullopt;
  }
  screen_->layers.push_back(&ui_);
  window_.beginModal(*this);
  SDL_AddEventWatch(expectText, this);
  begun_ = true;
  // Comes before pointer() is asked, so that places noted while the controls are described, such
  // as firstButton(), are known by then.
  describe();
  const Point before = mouse();
  std::optional<Point> led;
  if (pointer) {
    const ImVec2 place = pointer();
    led = {static_cast<int32_t>(place.x), static_cast<int32_t>(place.y)};
    SDL_WarpMouseInWindow(screen_->window(), led->x, led->y);
  }
  window_.modalShown(led.has_value());
  while (!answered()) {
    // Only here, since it forgets texts that have come and wait for their turn.
    if (!ui_.wantsText() && SDL_IsTextInputActive()) SDL_StopTextInput();
    // While a field takes text the wait is bounded, and the check at the end of the loop then
    // describes again even without an event.
    window_.pump(ui_.wantsText() ? kBlink : kForever);
    if (!answered()) window_.askToClose();
    if (!own_ && window_.screen() != screen_) {  // the window was closed below the dialog
      // Keeps the destructor from reaching into the layers of a screen that is no longer the
      // window's.
      screen_ = nullptr;
      return std::nullopt;
    }
    if (!answered() && (stale_ || ui_.wantsText() || screen_->size() != described_)) describe();
  }
  // The next press is not for what lies below the button, where the player has not gone himself.
  if (led && !own_ && SDL_GetMouseFocus() == screen_->window() && isSamePlace(mouse(), *led)) {
    SDL_WarpMouseInWindow(screen_->window(), before.x, before.y);
    window_.modalShown(true);
  }
  return cancelled_ ? std::nullopt : controls_.result();
}

// Describes the dialog once before any window exists, to learn how large its panel becomes within
// four fifths of the work area; 1920 by 1040 gives room for 1536 by 832. The window then gets the
// panel's size and is centred, and it stays hidden until its screen is open.
bool Dialog::openWindow() {
  const std::vector<Monitor> all = listMonitors();
  const Rect work = all.empty() ? Rect{0, 0, 640, 480} : all.front().workArea;
  described_ = {static_cast<int32_t>(work.width() * 4 / 5), static_cast<int32_t>(work.height() * 4 / 5)};
  describe();
  if (answered()) return false;
  const Size size{static_cast<int32_t>(panelSize_.x), static_cast<int32_t>(panelSize_.y)};
  SDL_Window* window = SDL_CreateWindow(
      toUtf8(title).c_str(), work.left + static_cast<int>(work.width() - size.width) / 2,
      work.top + static_cast<int>(work.height() - size.height) / 2, size.width, size.height, SDL_WINDOW_HIDDEN);
  if (!window) return false;
  own_ = Screen::open(window, nullptr);
  if (!own_) return false;
  SDL_ShowWindow(window);
  SDL_RaiseWindow(window);
  screen_ = own_.get();
  return true;
}

void Dialog::handle(const SDL_Event& event) {
  if (event.type == SDL_WINDOWEVENT) {
    if (event.window.event == SDL_WINDOWEVENT_CLOSE) cancelled_ = true;
    // The release of a held button may go to another window and never arrive here.
    if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) ui_.letGoOfMouse();
    stale_ = exposed_ = true;
    return;
  }
  ui_.handle(event);
  stale_ = true;
  // A press must be seen before its release is.
  if (event.type != SDL_MOUSEMOTION && event.type != SDL_JOYAXISMOTION) describe();
}

void Dialog::describe() {
  if (answered()) return;
  if (screen_) described_ = screen_->size();
  // In a window of its own the room stays as first measured, rather than shrinking to the panel's
  // size.
  if (!own_) controls_.room = described_;
  // Over the game the font grows with the window: a height of 1080 gives 24, and 720 or less gives
  // 16. The own window keeps the 16 it was measured with.
  ui_.setFontHeight(own_ || !screen_ ? 16 : std::clamp(described_.height / 45, 16, 64));
  const bool changed = ui_.describe(described_, [this] { drawPanel(); });
  stale_ = false;
  // Asked anew each time: a dialog above this one may have changed it.
  if (ui_.wantsText() && !SDL_IsTextInputActive()) SDL_StartTextInput();
  window_.cursors().lend(ui_.overText() ? Cursor::kText : Cursor::kArrow);
  if (!changed && !exposed_) return;
  exposed_ = false;
  if (own_) {
    own_->draw();
  } else {
    window_.redraw();
  }
}

void Dialog::drawPanel() {
  const ImVec2 all = ImGui::GetIO().DisplaySize;
  const bool above = screen_ && !own_;  // over the game's picture
  const float margin = above ? em() : 0;
  if (above) {
    ImDrawList& below = *ImGui::GetBackgroundDrawList();
    below.AddRectFilled({0, 0}, all, IM_COL32(16, 20, 26, 96));
    // Place and size are those of the previous pass, since this pass knows them only after the
    // controls are laid out.
    drawShadow(below, panelFrom_, {panelFrom_.x + panelSize_.x, panelFrom_.y + panelSize_.y}, 12);
  }

  if (above && corner) {
    // Keeps the panel inside the window: at 800 wide, a panel of 300 asked for at 700 starts at
    // 500. The inner max holds the upper bound at 0 when the panel is the larger one.
    const float x = std::clamp(static_cast<float>(corner->x), 0.0f, std::max(0.0f, all.x - panelSize_.x));
    const float y = std::clamp(static_cast<float>(corner->y), 0.0f, std::max(0.0f, all.y - panelSize_.y));
    ImGui::SetNextWindowPos({x, y});
  } else if (above) {
    ImGui::SetNextWindowPos({all.x / 2, all.y / 2}, ImGuiCond_Always, {0.5f, 0.5f});
  } else {
    ImGui::SetNextWindowPos({0, 0});
  }
  ImGuiWindowFlags flags = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove |
                           ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoSavedSettings | ImGuiWindowFlags_NoNav;
  if (own_) {
    ImGui::SetNextWindowSize(all);
  } else {
    flags |= ImGuiWindowFlags_AlwaysAutoResize;
    // The least width is capped too, so that it never exceeds the greatest one in a narrow window.
    const float least = above ? std::min(static_cast<float>(width), all.x - 2 * margin) : 0;
    ImGui::SetNextWindowSizeConstraints({least, 0}, {all.x - 2 * margin, all.y - 2 * margin});
  }
  if (!above) ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
  ImGui::Begin("panel", nullptr, flags);
  // ImGui reads the rounding in Begin, so it can be restored before the controls are drawn.
  if (!above) ImGui::PopStyleVar();
  controls_.begin();
  if (!title.empty() && (above || cross)) {
    controls_.heading(title, cross);
    ImGui::Dummy({0, 0});
  }
  (*draw_)(controls_);
  // Must be asked between Begin and End, while the panel is the current window.
  panelFrom_ = ImGui::GetWindowPos();
  panelSize_ = ImGui::GetWindowSize();
  ImGui::End();
}

}  // namespace vn
