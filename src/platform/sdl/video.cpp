/*
 * Starts SDL's video side on first demand, lists the monitors and moves a window between its own
 * size and the whole of a monitor. SdlLife sets its hints before the first subsystem begins;
 * startVideo() adds video later, and listMonitors(), and through it roomNear(), call it
 * themselves. The desktop answers late, so unmaximise() and coverMonitor() end by polling in
 * waitForDesktopTo() until state and size hold still.
 */
#include "platform/sdl/video.h"

#include <SDL.h>

#include <algorithm>
#include <string_view>

#include "platform/encoding.h"
#include "platform/host/desktop.h"
#include "platform/log.h"

namespace vn {
namespace {

Rect toRect(const SDL_Rect& r) { return Rect::at(r.x, r.y, r.w, r.h); }

// Before video has started there is no driver and the answer is false, so videoTellsPositions() is
// then true.
bool driverIs(std::initializer_list<std::string_view> names) {
  const char* driver = SDL_GetCurrentVideoDriver();
  return driver && std::find(names.begin(), names.end(), driver) != names.end();
}

Size sizeOf(SDL_Window* window) {
  Size size;
  SDL_GetWindowSize(window, &size.width, &size.height);
  return size;
}

// The desktop changes windows in its own time, at times in several steps, and SDL tells a new size before it is true.
// Waits until `done` holds and nothing changes any more; false when it never does.
template <class Done>
bool waitForDesktopTo(Done done, SDL_Window* window) {
  // 200 rounds of 5 ms give up after about a second; 12 good rounds in a row, 60 ms, count as
  // settled. A changed size or a failing `done` sets the count back to 0.
  constexpr int kLongest = 200, kSettled = 12;
  Size before;
  for (int i = 0, same = 0; i < kLongest; ++i) {
    SDL_Delay(5);
    // SDL learns of the desktop's answers only by pumping; the events stay queued for whoever
    // takes them.
    SDL_PumpEvents();
    const Size now = sizeOf(window);
    same = now == before && done() ? same + 1 : 0;
    if (same == kSettled) return true;
    before = now;
  }
  return false;
}

}  // namespace

SdlLife::SdlLife() {
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");  // so that every quit event is the session's end
  SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  SDL_SetHint(SDL_HINT_ALLOW_ALT_TAB_WHILE_GRABBED, "0");
  SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
  // At normal priority a value from the environment still wins.
  if (!hasGraphicsDevice()) drawWithoutDevice(SDL_HINT_NORMAL);
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
  SDL_InitSubSystem(SDL_INIT_EVENTS);
  endings_.emplace();
}

SdlLife::~SdlLife() {
  // Has to go while SDL still runs, as it was made after SDL's events had begun.
  endings_.reset();
  if (!desktopHasEnded()) SDL_Quit();
}

void drawWithoutDevice(SDL_HintPriority priority) {
  SDL_SetHintWithPriority(SDL_HINT_RENDER_DRIVER, "software", priority);
  SDL_SetHintWithPriority(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0", priority);
}

bool startVideo() {
  if (SDL_WasInit(SDL_INIT_VIDEO)) return true;
  // A refusal is final: later calls fail at once without trying SDL again.
  static bool refused = false;
  if (refused) return false;
  surviveDesktopErrors();  // first: SDL has an own way with errors, and goes back to what it found
  // Without a display SDL offers drivers that show nothing, where a question would wait for ever.
  refused = SDL_InitSubSystem(SDL_INIT_VIDEO) != 0 || driverIs({"offscreen", "dummy", "evdev"}) ||
            SDL_GetNumVideoDisplays() < 1;
  if (refused) {
    // A driver that shows nothing has started video all the same, so it is taken down again.
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    logWarning("No display");
    return false;
  }
  // SDL turns text input on by itself when video starts.
  SDL_StopTextInput();
  hearDesktop();
  return true;
}

bool videoTellsPositions() { return !driverIs({"wayland"}); }

std::vector<Monitor> listMonitors() {
  std::vector<Monitor> monitors;
  if (!startVideo()) return monitors;
  for (int i = 0; i < SDL_GetNumVideoDisplays(); ++i) {
    Monitor monitor;
    SDL_Rect bounds, work;
    if (SDL_GetDisplayBounds(i, &bounds) != 0) continue;
    if (SDL_GetDisplayUsableBounds(i, &work) != 0) work = bounds;
    const char* name = SDL_GetDisplayName(i);
    monitor.name = fromUtf8(name ? name : "");
    monitor.bounds = toRect(bounds);
    monitor.workArea = toRect(work);
    SDL_DisplayMode mode;
    if (SDL_GetDesktopDisplayMode(i, &mode) == 0) {
      const int depth = SDL_BITSPERPIXEL(mode.format);
      monitor.depth = depth == 24 ? 32 : depth;  // pixels take four bytes there, too
      // SDL gives 0 for an unknown rate; the default of 60 then stays.
      if (mode.refresh_rate > 0) monitor.refreshRate = mode.refresh_rate;
    }
    monitor.primary = i == 0;
    monitors.push_back(std::move(monitor));
  }
  return monitors;
}

Rect roomNear(const Rect& window) {
  // 0 inside the range, else the way to its nearer edge: for 0 to 1920, 500 gives 0 and 2000 gives
  // 80. Both directions are added up, and on a tie the earlier monitor stays.
  const auto distance = [](int32_t from, int32_t to, int64_t at) { return std::max({from - at, at - to, int64_t{0}}); };
  const int64_t x = window.left + window.width() / 2, y = window.top + window.height() / 2;
  Rect nearest;
  int64_t least = INT64_MAX;
  for (const Monitor& monitor : listMonitors()) {
    const Rect& room = monitor.workArea;
    const int64_t away = distance(room.left, room.right, x) + distance(room.top, room.bottom, y);
    if (room.empty() || away >= least) continue;  // one that was switched off has no room
    nearest = room;
    least = away;
  }
  return nearest;
}

void unmaximise(SDL_Window* window) {
  SDL_RestoreWindow(window);
  waitForDesktopTo([&] { return (SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED) == 0; }, window);
}

bool coverMonitor(SDL_Window* window, const Rect& bounds) {
  if (!desktopManages(window)) {
    const Size size{static_cast<int32_t>(bounds.width()), static_cast<int32_t>(bounds.height())};
    SDL_SetWindowPosition(window, bounds.left, bounds.top);
    SDL_SetWindowSize(window, size.width, size.height);
    return waitForDesktopTo([&] { return sizeOf(window) == size; }, window);
  }
  SDL_Rect here;
  const bool there = SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &here) == 0 && toRect(here) == bounds;
  // A window that fills another monitor has to give that up before it can be moved; its new place
  // then tells the desktop which monitor is meant.
  if (!there) {
    giveWholeScreen(window, false);
    SDL_SetWindowPosition(window, bounds.left, bounds.top);
  }
  giveWholeScreen(window, true);
  return waitForDesktopTo([&] { return hasWholeScreen(window); }, window);
}

void uncoverMonitor(SDL_Window* window, Size size) {
  if (desktopManages(window)) {
    if (hasWholeScreen(window)) giveWholeScreen(window, false);
    waitForDesktopTo([&] { return !hasWholeScreen(window); }, window);
  }
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED) unmaximise(window);  // the desktop's keys may have done that
  // Comes last, since restoring brings back an older size that would replace this one.
  SDL_SetWindowSize(window, size.width, size.height);
}

}  // namespace vn
