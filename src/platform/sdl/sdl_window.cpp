/*
 * Opens the program's window, sizes and places it, switches it to the full screen and back, and
 * lays out picture, movie and menu bar in it. Work on the window goes through run() to the window
 * thread, which copies into state_, under mutex_, what the getters tell other threads. Changes of
 * size, menu or screen mode lead to layOut(), which computes the areas for the next drawing and
 * marks the window as stale. Client coordinates begin below the menu bar and window coordinates
 * above it; barOffset() is the difference.
 */
#include "platform/sdl/sdl_window.h"

#include <algorithm>
#include <utility>

#include "platform/encoding.h"
#include "platform/host/desktop.h"
#include "platform/keys.h"
#include "platform/log.h"
#include "platform/placement.h"
#include "platform/sdl/video.h"

namespace vn {

SdlWindow::SdlWindow(std::function<JapaneseFonts()> fontFiles, std::function<bool()> called)
    : calls_(wakeFromDesktop), fontFiles_(std::move(fontFiles)), called_(std::move(called)) {}

SdlWindow::~SdlWindow() { close(); }

// Work runs at once when the caller is already on the window thread, so the methods here can call
// each other from within their own work. Whether a call from another thread was accepted is not
// passed on: callers set their result to a failure beforehand, and that stands if the work never
// ran.
void SdlWindow::run(const std::function<void()>& work) {
  if (calls_.here()) {
    work();
  } else {
    calls_.call(work);
  }
}

Menu& SdlWindow::menu() {
  if (!menu_) {
    menu_ = std::make_unique<Menu>(fontFiles());
    // The menu goes in front of the layers that are there already. One that is made before the
    // window is added by open() instead.
    if (screen_) screen_->layers.insert(screen_->layers.begin(), &menu_->ui);
  }
  return *menu_;
}

bool SdlWindow::open(const WindowOptions& options) {
  bool opened = false;
  // close() leaves calls refused, so they must be let in before run() can reach the window thread.
  // The close() inside the work refuses them once more, hence the second time below.
  calls_.refuse(false);
  run([&] {
    if (screen_) close();
    calls_.refuse(false);
    if (!startVideo()) return;
    canMaximise_ = options.canMaximise;
    windowedClient_ = wantedClient_ = {std::max(1, options.client.width), std::max(1, options.client.height)};
    arrangeMenu();
    const int32_t height = windowedClient_.height + barOffset();
    Point corner;
    if (options.position) {
      // The position asked for is that of the client area, while SDL wants the corner of the
      // window with its bar: y 100 with a bar of 20 gives 80.
      corner = {options.position->x, options.position->y - barOffset()};
    } else {
      const std::vector<Monitor> all = listMonitors();
      const Rect work = all.empty() ? Rect{} : all.front().workArea;
      // Centred in the work area: 1920 wide with a client of 1280 leaves 320 on the left. A window
      // larger than the area starts at its top left corner instead of outside.
      corner = {work.left + std::max(0, static_cast<int32_t>(work.width() - windowedClient_.width) / 2),
                work.top + std::max(0, static_cast<int32_t>(work.height() - height) / 2)};
    }
    const uint32_t resizable = options.resizable || options.canMaximise ? SDL_WINDOW_RESIZABLE : 0;
    // Hidden at first: making the renderer may make the window anew.
    SDL_Window* window = SDL_CreateWindow(toUtf8(options.title).c_str(), corner.x, corner.y, windowedClient_.width,
                                          height, SDL_WINDOW_HIDDEN | resizable);
    if (!window) {
      logError(std::string("Cannot open the window: ") + SDL_GetError());
      return;
    }
    screen_ = Screen::open(window, &picture_);
    if (!screen_) return;
    if (menu_) screen_->layers.push_back(&menu_->ui);
    screen_->filter = filter_;
    {
      // The lock ends with this block because layOut() takes the same mutex, which a thread must
      // not lock twice.
      const std::lock_guard lock(mutex_);
      state_ = {};
      state_.open = true;
      state_.renderer = screen_->rendererName();
    }
    layOut();
    SDL_ShowWindow(window);
    present(0);
    // Keys that the player holds at the start become known with the focus.
    for (int i = 0; i < 20 && !active(); ++i) pump(5);
    // Desktops put the frame where the client area should be.
    if (!options.position) SDL_GetWindowPosition(window, &corner.x, &corner.y);
    // fit() may make the window narrower. Half of what was lost is then added on the left to keep
    // it centred: from 1280 to 1200 it moves by 40.
    const int32_t width = windowedClient_.width;
    fit(corner);
    if (!options.position && width != windowedClient_.width)
      place({corner.x + (width - windowedClient_.width) / 2, corner.y});
    const std::lock_guard lock(mutex_);
    std::erase_if(events_, [](const WindowEvent& event) {  // that was the desktop
      return event.kind == WindowEvent::kMoved || event.kind == WindowEvent::kResized;
    });
    opened = true;
  });
  return opened;
}

void SdlWindow::close() {
  run([&] {
    // Dialogs and menu are ended while the screen still exists; only then does it go.
    for (Modal* modal : modals_) modal->cancel();
    if (menu_) menu_->close();
    screen_.reset();
    const std::lock_guard lock(mutex_);
    state_ = {};
  });
  // Comes after the work above, which may itself have to pass through calls_ when another thread
  // closes the window.
  calls_.refuse(true);
  const std::lock_guard lock(mutex_);
  // Wakes whoever waits for an event, since the window is gone.
  arrived_.notify_all();
}

bool SdlWindow::isOpen() const {
  const std::lock_guard lock(mutex_);
  return state_.open;
}

void SdlWindow::setIcon(const CursorImage& image) {
  // Negative sides count as 0, and the product is taken in size_t. An image with fewer pixels than
  // its size demands is ignored, since SDL would read past its end.
  const auto needed =
      static_cast<size_t>(std::max(0, image.size.width)) * static_cast<size_t>(std::max(0, image.size.height));
  if (needed == 0 || image.pixels.size() < needed) return;
  run([&] {
    if (!screen_) return;
    // SDL wants writable pixels and does not take them over: the surface only points to this copy,
    // which has to outlive it.
    std::vector<uint32_t> pixels = image.pixels;
    SDL_Surface* icon = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), image.size.width, image.size.height, 32,
                                                           image.size.width * 4, SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(screen_->window(), icon);
    SDL_FreeSurface(icon);
  });
}

void SdlWindow::setClientSize(Size client) {
  run([&] {
    // The wish is kept apart from what fits, so that fit() can return to it once the desktop has
    // more room. In full screen the sizes are only noted, and they count when it is left.
    wantedClient_ = {std::max(1, client.width), std::max(1, client.height)};
    windowedClient_ = fitted(wantedClient_);
    if (screen_ && !fullScreen()) resizeWindow();
  });
}

Size SdlWindow::clientSize() const {
  const std::lock_guard lock(mutex_);
  return state_.client;
}

std::optional<Point> SdlWindow::position() const {
  const std::lock_guard lock(mutex_);
  return state_.position;
}

void SdlWindow::setPosition(Point position) {
  run([&] {
    if (!screen_ || fullScreen()) return;
    place({position.x, position.y - barOffset()});
  });
}

// A title bar above the screen cannot be reached any more.
void SdlWindow::place(Point corner) {
  SDL_Window* const window = screen_->window();
  Size size;
  SDL_GetWindowSize(window, &size.width, &size.height);
  int top = 0, left = 0, bottom = 0, right = 0;
  SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
  if (const Rect room = roomNear(Rect::at(corner.x, corner.y, size.width, size.height)); !room.empty()) {
    // The lower limit is applied last, so the left and top edges win when the window is too large.
    // With room from 0 to 1080, a title bar of 30 and a height of 1100, y is first pushed to -20
    // and then set to 30.
    corner.x = std::max(std::min(corner.x, room.right - right - size.width), room.left + left);
    corner.y = std::max(std::min(corner.y, room.bottom - bottom - size.height), room.top + top);
  }
  Point now;
  SDL_GetWindowPosition(window, &now.x, &now.y);
  if (now != corner) SDL_SetWindowPosition(window, corner.x, corner.y);
  notePosition();
}

// A picture as large as the screen leaves no room for title bar and menu: it is shown a little smaller.
Size SdlWindow::fitted(Size client) const {
  if (!screen_ || fullScreen()) return client;
  SDL_Window* const window = screen_->window();
  int top = 0, left = 0, bottom = 0, right = 0;
  SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
  Point corner;
  SDL_GetWindowPosition(window, &corner.x, &corner.y);
  const Rect all = roomNear(Rect::at(corner.x, corner.y, client.width, client.height));
  // What remains for the client area without frame and bar: a work area of 1920 by 1040 with a
  // title bar of 30, no other borders and a menu bar of 20 leaves 1920 by 990.
  const Size room{static_cast<int32_t>(all.width()) - left - right,
                  static_cast<int32_t>(all.height()) - top - bottom - barOffset()};
  if (client.width <= room.width && client.height <= room.height) return client;
  const Rect place = placePicture(client, room);
  return place.empty() ? client : Size{static_cast<int32_t>(place.width()), static_cast<int32_t>(place.height())};
}

// Into the desktop, which may have become smaller: as near to the corner as that has room.
void SdlWindow::fit(Point corner) {
  // Moved first, because fitted() measures the room around the window's present position. After a
  // change of size it is placed again, as the new size may allow another distance to the corner.
  place(corner);
  const Size size = fitted(wantedClient_);
  if (size == windowedClient_) return;
  windowedClient_ = size;
  resizeWindow();
  place(corner);
}

// Monitors come and go, and get other resolutions, of which SDL does not hear. So the window looks again whenever
// something happens to it: the player comes back to it, or moves it to where there was no room before.
void SdlWindow::followDesktop() {
  std::vector<Rect> room;
  for (const Monitor& monitor : listMonitors()) room.push_back(monitor.workArea);
  // The first call has nothing to compare with and only remembers the monitors. Later ones act
  // only when some work area differs.
  const std::vector<Rect> before = std::exchange(room_, std::move(room));
  if (!screen_ || before.empty() || before == room_) return;
  if (!fullScreen()) {
    Point corner;
    SDL_GetWindowPosition(screen_->window(), &corner.x, &corner.y);
    fit(corner);
  }
  layOut();
  push(WindowEvent::kDisplayChanged);
}

void SdlWindow::allowMaximise(bool on) {
  run([&] {
    canMaximise_ = on;
    if (screen_) SDL_SetWindowResizable(screen_->window(), on ? SDL_TRUE : SDL_FALSE);
  });
}

void SdlWindow::keepAbove(bool on) {
  run([&] {
    above_ = on;
    applyAbove();
  });
}

// Who goes over to another program wants to see it.
void SdlWindow::applyAbove() {
  const bool on = above_ && fullScreen() && active();
  // isAbove_ holds what the desktop was last told, so it is asked only when that changes. Without
  // a window the exchange is not reached and the value stays.
  if (screen_ && std::exchange(isAbove_, on) != on) keepWindowAbove(screen_->window(), on);
}

void SdlWindow::raise() {
  run([&] {
    if (screen_) activateWindow(screen_->window());
  });
}

bool SdlWindow::active() const {
  const std::lock_guard lock(mutex_);
  return state_.active;
}

bool SdlWindow::minimised() const {
  const std::lock_guard lock(mutex_);
  return state_.minimised;
}

bool SdlWindow::fullScreen() const {
  const std::lock_guard lock(mutex_);
  return state_.fullScreen;
}

std::vector<Monitor> SdlWindow::monitors() {
  std::vector<Monitor> all;
  run([&] { all = listMonitors(); });
  return all;
}

void SdlWindow::changeScreenMode(bool full) {
  // Has to come before the flag is set, since barOffset() is 0 in full screen and the corner would
  // be wrong by the bar's height. A change from one monitor to another in full screen keeps the
  // old windowed corner.
  if (const std::optional<Point> place = position(); full && !fullScreen() && place)
    windowedPosition_ = {place->x, place->y - barOffset()};
  {
    const std::lock_guard lock(mutex_);
    state_.fullScreen = full;
  }
  arrangeMenu();
}

void SdlWindow::leaveFullScreen() {
  // The flag falls first: barOffset() and fitted() below must already count as in a window.
  changeScreenMode(false);
  uncoverMonitor(screen_->window(), {windowedClient_.width, windowedClient_.height + barOffset()});
  fit(windowedPosition_);
}

// Asks the desktop for nothing that it has done already: that could undo the player's next press.
void SdlWindow::followScreenMode() {
  SDL_Window* const window = screen_->window();
  // Where the desktop does not manage the window, the own flag is the answer, and the comparison
  // below ends the method.
  const bool full = desktopManages(window) ? hasWholeScreen(window) : fullScreen();
  if (full == fullScreen()) return;
  if (full) {
    changeScreenMode(true);
    allowAnySize(window);
  } else {
    leaveFullScreen();
  }
  screen_->retryWaiting();
  applyAbove();
  layOut();
  push(WindowEvent::kScreenMode);
}

bool SdlWindow::setFullScreen(bool on, int32_t monitor) {
  bool done = false;
  run([&] {
    if (!screen_) return;
    followScreenMode();
    SDL_Window* const window = screen_->window();
    const std::vector<Monitor> all = listMonitors();
    const int32_t here = std::max(0, SDL_GetWindowDisplayIndex(window));
    // A number outside the list means the monitor where the window is: with two monitors, -1 and 2
    // both do.
    const int32_t target = monitor >= 0 && monitor < static_cast<int32_t>(all.size()) ? monitor : here;
    const bool was = fullScreen();
    // Leaving a full screen that is not there succeeds whatever the monitor, but staying in it
    // counts as done only on the same monitor.
    if (on == was && (!on || target == here)) {
      done = true;
      return;
    }
    if (on) {
      SDL_PumpEvents();  // the window may just have been moved
      // Refreshes the position that changeScreenMode() is about to keep for the way back.
      if (!was) notePosition();
      changeScreenMode(true);
      done = coverMonitor(window, all[static_cast<size_t>(target)].bounds);
    } else {
      leaveFullScreen();
      done = true;
    }
    // Returns to where the window was, the earlier monitor or the windowed state. The result stays
    // false even so.
    if (!done) {
      logWarning("The desktop refuses the full screen");
      if (was) {
        coverMonitor(window, all[static_cast<size_t>(here)].bounds);
      } else {
        leaveFullScreen();
      }
    }
    screen_->retryWaiting();
    applyAbove();
    layOut();
  });
  return done;
}

void SdlWindow::resizeWindow() {
  SDL_SetWindowSize(screen_->window(), windowedClient_.width, windowedClient_.height + barOffset());
  layOut();
}

// Over the full screen the bar covers the picture instead of pushing it down, so it takes no
// height there.
int32_t SdlWindow::barOffset() const { return menu_ && menu_->barShown() && !fullScreen() ? menu_->barHeight() : 0; }

// In a window the bar shows as soon as it has something to show, and the window grows by it; over the full screen only
// when the player asks for it.
void SdlWindow::arrangeMenu() {
  if (!menu_) return;
  // Read before font and bar change, to tell below whether the window has to grow or shrink.
  const int32_t before = barOffset();
  const bool full = fullScreen();
  topSince_.reset();
  if (!full) menu_->ui.setFontHeight(16);
  menu_->showBar(!full && menuWanted_ && !menu_->empty());
  if (screen_ && !full && before != barOffset()) resizeWindow();
  stale_ = true;
}

void SdlWindow::setMenu(std::vector<MenuItem> items) {
  run([&] {
    // An empty list does not create a menu, but it does empty one that exists, whose bar then
    // disappears.
    if (!menu_ && items.empty()) return;
    menu().setItems(std::move(items));
    arrangeMenu();
  });
}

void SdlWindow::showMenu(bool on) {
  run([&] {
    menuWanted_ = on;
    arrangeMenu();
  });
}

void SdlWindow::setMenuDelay(uint32_t milliseconds) {
  run([&] { menuDelay_ = milliseconds; });
}

void SdlWindow::setMenuKeys(MenuKeys keys) {
  run([&] { menuKeys_ = keys; });
}

bool SdlWindow::menuOpen() const {
  const std::lock_guard lock(mutex_);
  return state_.menuOpen;
}

bool SdlWindow::menuChooses() const {
  const std::lock_guard lock(mutex_);
  return state_.menuChooses;
}

// Where everything lies, after a change of size, picture or menu.
void SdlWindow::layOut() {
  if (!screen_) return;
  const Size window = screen_->size();
  // The font grows with the screen: a height of 1080 gives 24, 2160 gives 48, and 720 or less
  // gives 16.
  if (menu_ && fullScreen()) menu_->ui.setFontHeight(std::clamp(window.height / 45, 16, 64));
  const Size client{window.width, std::max(1, window.height - barOffset())};
  const Rect place = placePicture(picture_.size(), client);
  // The screen draws in window coordinates, so both areas move down by the bar. The place kept in
  // state_ stays in client coordinates, which is what pictureArea() returns.
  screen_->pictureArea = place.moved(0, barOffset());
  screen_->movieArea = toClientArea(moviePlace_, picture_.size(), place).moved(0, barOffset());
  stale_ = true;
  {
    const std::lock_guard lock(mutex_);
    state_.client = client;
    state_.place = place;
    state_.refreshRate = screen_->refreshRate();
  }
  notePosition();
}

void SdlWindow::notePosition() {
  Point corner;
  SDL_GetWindowPosition(screen_->window(), &corner.x, &corner.y);
  corner.y += barOffset();
  const std::lock_guard lock(mutex_);
  // Some video systems do not tell where a window is; then there is no position rather than a
  // wrong one.
  state_.position = videoTellsPositions() ? std::optional(corner) : std::nullopt;
}

void SdlWindow::setPictureSize(Size size) {
  // The picture is resized on the caller's thread, and only the layout has to go to the window's.
  picture_.resize(size);
  run([&] { layOut(); });
}

void SdlWindow::update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed) {
  picture_.update(pixels, pitchBytes, changed);
}

void SdlWindow::setMovie(MovingPicture* movie, const Rect& place) {
  run([&] {
    if (!screen_) return;
    moviePlace_ = place;
    screen_->movie = movie;
    {
      // movieIsDue() calls the movie under the same lock. Once the pointer is exchanged here, no
      // such call can still be using the previous movie.
      const std::lock_guard lock(mutex_);
      state_.movie = movie;
    }
    layOut();
  });
}

bool SdlWindow::movieIsDue() const {
  const std::lock_guard lock(mutex_);
  return state_.movie && state_.movie->isDue();
}

bool SdlWindow::present(int32_t blanks) {
  bool waited = false;
  run([&] {
    if (!screen_) return;
    if (menu_) menu_->describe(screen_->size());
    stale_ = false;
    waited = screen_->draw(blanks > 0);
    // With 0 or 1 blanks there is one drawing, with 3 there are up to three. The first that
    // returns false ends the loop and becomes the result.
    for (int32_t i = 1; i < blanks && waited; ++i) waited = screen_->draw(true);
    lastPresent_ = SDL_GetTicks();
  });
  return waited;
}

void SdlWindow::setFilter(Filter filter) {
  run([&] {
    // Remembered also without a window, as open() hands it to each new screen.
    filter_ = filter;
    if (screen_) screen_->filter = filter;
    stale_ = true;
  });
}

Rect SdlWindow::pictureArea() const {
  const std::lock_guard lock(mutex_);
  return state_.place;
}

int32_t SdlWindow::refreshRate() const {
  const std::lock_guard lock(mutex_);
  return state_.refreshRate;
}

std::optional<Point> SdlWindow::pointer() const {
  const std::lock_guard lock(mutex_);
  return state_.pointer;
}

Point SdlWindow::clientPointer() const {
  const std::lock_guard lock(mutex_);
  return state_.clientPointer;
}

void SdlWindow::movePointer(Point position) {
  run([&] {
    const Size size = picture_.size();
    const Rect picture{0, 0, size.width, size.height};
    const Rect place = pictureArea();
    const Point client = toClient(position, size, place);
    // Beyond all monitors, but not so far that the desktop could not count it.
    constexpr int32_t kFar = 16000;
    // Only the warp is limited. The state and warped_ below keep the full position, so
    // clientPointer() returns what the game asked for.
    const Point way{std::clamp(client.x, -kFar, kFar), std::clamp(client.y, -kFar, kFar)};
    if (screen_) SDL_WarpMouseInWindow(screen_->window(), way.x, way.y + barOffset());
    // The desktop may refuse: the game's pointer is where the game put it, until the player moves it.
    warped_ = {client, position};
    const std::lock_guard lock(mutex_);
    state_.clientPointer = client;
    state_.pointer = picture.contains(position) ? std::optional(position) : std::nullopt;
  });
}

void SdlWindow::setCursor(Cursor cursor) {
  run([&] {
    // A cursor needs SDL's video but no window, so this also works before open().
    if (startVideo()) cursors_.set(cursor);
  });
}

void SdlWindow::setCursor(const CursorImage& image) {
  run([&] {
    if (startVideo()) cursors_.set(image);
  });
}

void SdlWindow::showCursor(bool on) {
  run([&] {
    if (startVideo()) cursors_.show(on);
  });
}

void SdlWindow::grabKeyboard(bool on) {
  run([&] {
    if (screen_) SDL_SetWindowKeyboardGrab(screen_->window(), on ? SDL_TRUE : SDL_FALSE);
  });
}

bool SdlWindow::keyHeld(int32_t code) const {
  int count = 0;
  const uint8_t* keys = SDL_GetKeyboardState(&count);
  const int32_t scancode = scancodeFromKey(code);
  // Codes without a scancode, and those beyond SDL's table, count as not held.
  return scancode > 0 && scancode < count && keys[scancode] != 0;
}

bool SdlWindow::lockKey(int32_t code) const {
  // Tells whether the lock is switched on, not whether its key is down; other codes give false.
  const int state = SDL_GetModState();
  return (code == kKeyCapsLock && (state & KMOD_CAPS)) || (code == kKeyNumLock && (state & KMOD_NUM)) ||
         (code == kKeyScrollLock && (state & KMOD_SCROLL));
}

void SdlWindow::setTextInput(bool on, Rect caret) {
  run([&] {
    textInput_ = on;
    caret_ = caret;
    // While a dialog is open the wish is only noted, so that the dialog's own text input is not
    // disturbed.
    if (modals_.empty()) applyTextInput();
  });
}

void SdlWindow::applyTextInput() {
  if (!screen_) return;
  if (!textInput_) {
    composed_.finish();  // the game has written it
    SDL_StopTextInput();
    return;
  }
  const Size size = picture_.size();
  // pictureArea already includes the bar, so these are the window coordinates that SDL expects.
  const Point from = toClient({caret_.left, caret_.top}, size, screen_->pictureArea);
  const Point to = toClient({caret_.right, caret_.bottom}, size, screen_->pictureArea);
  // The difference is taken in 64 bits, as two distant 32-bit edges could overflow. A caret whose
  // edges coincide still gets a width of 1.
  const SDL_Rect place{from.x, from.y, clampTo32(std::max<int64_t>(1, int64_t{to.x} - from.x)),
                       clampTo32(std::max<int64_t>(1, int64_t{to.y} - from.y))};
  SDL_SetTextInputRect(&place);
  if (!SDL_IsTextInputActive()) SDL_StartTextInput();  // anew it would forget what is being composed
}

std::string SdlWindow::rendererName() const {
  const std::lock_guard lock(mutex_);
  return state_.renderer;
}

}  // namespace vn
