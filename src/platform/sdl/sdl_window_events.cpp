// The window's events: from SDL's queue to the menu, to an open dialog, or to the game.
#include <algorithm>
#include <chrono>
#include <utility>

#include "platform/encoding.h"
#include "platform/host/desktop.h"
#include "platform/keys.h"
#include "platform/placement.h"
#include "platform/sdl/sdl_window.h"
#include "platform/sdl/video.h"
#include "platform/threads.h"
#include "platform/typed_text.h"

namespace vn {
namespace {

// Until then a game that shows pictures steadily is trusted to bring its next one, with all layers.
constexpr uint32_t kNextPicture = 50;
// The longest wait in one go: signals and calls from another copy of the program are looked for in between.
constexpr uint32_t kLongestWait = 1000;
constexpr uint32_t kNextOfMovie = 8, kNextOfJoysticks = 8;

uint32_t windowOf(const SDL_Event& event) {
  switch (event.type) {
    case SDL_WINDOWEVENT:
      return event.window.windowID;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      return event.key.windowID;
    case SDL_TEXTINPUT:
      return event.text.windowID;
    case SDL_TEXTEDITING:
      return event.edit.windowID;
    case SDL_TEXTEDITING_EXT:
      return event.editExt.windowID;
    case SDL_MOUSEMOTION:
      return event.motion.windowID;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      return event.button.windowID;
    case SDL_MOUSEWHEEL:
      return event.wheel.windowID;
    default:
      return 0;
  }
}

// Or it may: a click on OK leaves it with the field, but asks for the text.
bool takesKeyboard(const SDL_Event& event) {
  if (event.type == SDL_WINDOWEVENT) return event.window.event == SDL_WINDOWEVENT_FOCUS_LOST;
  if (event.type != SDL_KEYDOWN) return event.type == SDL_MOUSEBUTTONDOWN;
  const SDL_Scancode key = event.key.keysym.scancode;
  return key == SDL_SCANCODE_TAB || key == SDL_SCANCODE_RETURN || key == SDL_SCANCODE_KP_ENTER;
}

bool pressesButtons(SDL_Scancode key) {
  return key == SDL_SCANCODE_RETURN || key == SDL_SCANCODE_KP_ENTER || key == SDL_SCANCODE_SPACE;
}

// SDL counts from the corner of the window that has the mouse, so the result fits the game's
// window only while the pointer is over it.
Point mouseInWindow() {
  Point at;
  SDL_GetMouseState(&at.x, &at.y);
  return at;
}

int32_t buttonCode(uint8_t button) {
  return button == SDL_BUTTON_LEFT ? 0 : button == SDL_BUTTON_RIGHT ? 1 : button == SDL_BUTTON_MIDDLE ? 2 : -1;
}

}  // namespace

// On the window's own thread SDL's queue is emptied first, and before the lock, as push() locks
// mutex_ itself. Swapping in an empty queue hands each event out once.
std::vector<WindowEvent> SdlWindow::takeEvents() {
  if (calls_.here()) pump(0);
  const std::lock_guard lock(mutex_);
  std::vector<WindowEvent> events = std::exchange(events_, {});
  const auto ends = [](const WindowEvent& event) { return event.kind == WindowEvent::kSessionEnd; };
  if (std::any_of(events.begin(), events.end(), ends)) ProgramEndings::taken();
  return events;
}

// Waits for an event and tells whether one is queued. False stands for time run out, a closed
// window or, on the window's own thread, a call served in between, so a false before the time is
// over is normal.
bool SdlWindow::waitForEvent(uint32_t milliseconds) {
  if (!calls_.here()) {
    std::unique_lock lock(mutex_);
    const auto come = [&] { return !events_.empty() || !state_.open; };
    if (milliseconds == kForever) {
      arrived_.wait(lock, come);
    } else {
      arrived_.wait_for(lock, std::chrono::milliseconds(milliseconds), come);
    }
    return !events_.empty();
  }
  const uint32_t start = SDL_GetTicks();
  for (;;) {
    // Unsigned subtraction stays right when SDL's counter starts again at 0: from 0xFFFFFFF0 to
    // 0x10 makes 32.
    const uint32_t passed = SDL_GetTicks() - start;
    const bool over = passed >= milliseconds;
    // With 1500 to wait, pump() sleeps 1000 at most and the next turn asks for the remaining 500.
    // When the time is over pump(0) still runs once, so even a wait of 0 fetches what SDL holds.
    const bool served = pump(over ? 0 : milliseconds - passed);
    const std::lock_guard lock(mutex_);
    if (!events_.empty()) return true;
    if (over || served) return false;
  }
}

// One turn of the window's thread: waiting calls, an overdue picture, a sleep, SDL's events, then
// calls and picture again for what came meanwhile. Tells whether a call was served.
bool SdlWindow::pump(uint32_t milliseconds) {
  bool served = calls_.serve();
  if (called_ && called_()) raise();
  redrawStale();

  uint32_t wait = std::min(served ? 0 : milliseconds, kLongestWait);
  // redrawStale() may have held a stale picture back; sleeping longer than its delay would leave
  // it undrawn until the next event.
  if (stale_) wait = std::min(wait, kNextPicture);
  if (screen_ && screen_->movie) wait = std::min(wait, kNextOfMovie);
  if (!modals_.empty() && SDL_NumJoysticks() > 0) wait = std::min(wait, kNextOfJoysticks);  // they wake nobody
  if (topSince_) wait = std::min(wait, std::max(1u, menuDelay_));
  if (wait > 0) {
    SDL_Window* const window = screen_           ? screen_->window()
                               : modals_.empty() ? nullptr
                                                 : SDL_GetWindowFromID(modals_.back()->windowId());
    waitForDesktop(window, wait);
  }
  // An answered dialog ends the loop: the events behind it stay in SDL's queue and go to whatever
  // is on top afterwards.
  for (SDL_Event event; SDL_PollEvent(&event);) {
    dispatch(event);
    if (!modals_.empty() && modals_.back()->answered()) break;
  }
  // serve() stands first: the other way round, an earlier true would skip it.
  served = calls_.serve() || served;
  if (topSince_ && SDL_GetTicks() - *topSince_ >= menuDelay_) {
    topSince_.reset();
    menu_->showBar(true);
    followMenu();
  }
  redrawStale();
  return served;
}

// Without a dialog, a stale picture is drawn only 50 ms after lastPresent_: with that at 1000, a
// call at 1030 does nothing and one at 1050 draws. An open dialog lifts this delay.
void SdlWindow::redrawStale() {
  if (!screen_) return;
  if (menu_ && menu_->describe(screen_->size())) stale_ = true;
  if (screen_->movie && screen_->movie->isDue()) stale_ = true;
  if (!stale_ || (modals_.empty() && SDL_GetTicks() - lastPresent_ < kNextPicture)) return;
  stale_ = false;
  screen_->draw();
}

void SdlWindow::push(WindowEvent event) {
  const std::lock_guard lock(mutex_);
  events_.push_back(std::move(event));
  arrived_.notify_all();
}

// The dialogs are cancelled each time, but sessionEnded_ lets kSessionEnd into the queue only
// once.
void SdlWindow::endSession() {
  for (Modal* modal : modals_) modal->cancel();
  if (!std::exchange(sessionEnded_, true)) push(WindowEvent::kSessionEnd);
}

// Takes the queued kClose events out and has closing() decide; several count as one question. If
// it refuses, the events are gone and the dialogs stay. If it is not set, the events remain queued
// for takeEvents().
void SdlWindow::askToClose() {
  {
    const std::lock_guard lock(mutex_);
    const auto closes = [](const WindowEvent& event) { return event.kind == WindowEvent::kClose; };
    if (!closing || std::erase_if(events_, closes) == 0) return;
  }
  if (!closing()) return;
  for (Modal* modal : modals_) modal->cancel();
}

// As if the player had finished it: for the dialog or the game that shows it.
void SdlWindow::writeComposed() {
  std::string text = composed_.finish();
  if (modals_.empty()) {
    if (textInput_ && !text.empty()) push(typedText(text));
    return;
  }
  // An SDL event holds 32 bytes with the closing zero, and SDL_utf8strlcpy() copies whole
  // characters only and returns their bytes. Twenty kana of 3 bytes each thus go out as 30 and 30
  // bytes.
  while (!text.empty()) {
    SDL_Event typed{};
    typed.type = SDL_TEXTINPUT;
    text.erase(0, SDL_utf8strlcpy(typed.text.text, text.c_str(), sizeof typed.text.text));
    modals_.back()->handle(typed);
  }
}

// Leaves the verdict on clicks and button keys to presses_; whatever else passes. Releases pass as
// well: handleKey() and handleInput() drop those whose press the game never got.
bool SdlWindow::isMeant(const SDL_Event& event) {
  const bool key = event.type == SDL_KEYDOWN;
  if (!key && event.type != SDL_MOUSEBUTTONDOWN) return true;
  if (key && !pressesButtons(event.key.keysym.scancode)) {
    presses_.pressOtherKey(event.key.timestamp);
    return true;
  }
  const uint32_t at = event.common.timestamp;
  if (!key) return presses_.isMeant(WindowPresses::kClick, at, {event.button.x, event.button.y});
  return presses_.isMeant(event.key.repeat ? WindowPresses::kHeldKey : WindowPresses::kKey, at, mouseInWindow());
}

void SdlWindow::modalShown(bool ledPointer) {
  SDL_PumpEvents();  // what was pressed until now gets its time
  presses_.showDialog(SDL_GetTicks(), mouseInWindow(), ledPointer);
}

// The order counts. After the filters, text still being composed is written out before the click
// or key that ends it takes effect, so it lands where it was begun. Then the switch does what
// concerns the whole program, and the rest goes by window and topmost dialog.
void SdlWindow::dispatch(const SDL_Event& event) {
  if (!composed_.passes(event)) return;
  if (!isMeant(event)) return;
  if (takesKeyboard(event)) writeComposed();
  switch (event.type) {
    case SDL_QUIT:
      endSession();
      return;
    case SDL_RENDER_TARGETS_RESET:
    case SDL_RENDER_DEVICE_RESET:
      if (screen_) screen_->dropTextures();
      for (Modal* modal : modals_) modal->dropTextures();
      stale_ = true;
      return;
    case SDL_DISPLAYEVENT:
      followDesktop();
      return;
    case SDL_USEREVENT:
      if (event.user.code == kInputTaken) menuKeyAlone_ = false;
      if (event.user.code == kWindowChanged && screen_) followScreenMode();
      return;
    case SDL_DROPFILE:
      if (event.drop.file) dropped_.emplace_back(event.drop.file);
      SDL_free(event.drop.file);
      return;
    case SDL_DROPTEXT:
      SDL_free(event.drop.file);
      return;
    case SDL_DROPCOMPLETE:
      if (!dropped_.empty() && modals_.empty()) {
        WindowEvent drop{WindowEvent::kDrop};
        drop.files = std::move(dropped_);
        push(std::move(drop));
      }
      dropped_.clear();
      return;
    default:
      break;
  }

  // Joysticks belong to no window. Games look at them once a frame; a dialog must be told.
  const bool joystick = event.type >= SDL_JOYAXISMOTION && event.type < SDL_FINGERDOWN;
  if (joystick && !modals_.empty()) modals_.back()->handle(event);
  const uint32_t window = windowOf(event);
  if (window == 0) return;
  const bool own = screen_ && window == screen_->id();
  const bool left = event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_FOCUS_LOST;
  if (left) letGoOfMouse(SDL_GetWindowFromID(window));
  const auto tellDialogs = [&] {
    for (Modal* modal : modals_) {
      if (modal->windowId() == window) modal->handle(event);
    }
  };
  // Events of the game's window are handled even while dialogs are open. Dialogs that live in this
  // same window hear only of the lost focus.
  if (own && event.type == SDL_WINDOWEVENT) {
    handleWindow(event.window);
    if (left) tellDialogs();
    return;
  }
  // Apart from the closing key, input has one receiver: the game if no dialog is open, otherwise
  // the topmost dialog, and only for its own window. Input for windows beneath it ends here.
  if (modals_.empty()) {
    if (own) handleInput(event);
  } else if (event.type == SDL_WINDOWEVENT) {
    tellDialogs();
  } else if (event.type == SDL_KEYDOWN && own && closesByKey(event.key)) {
    if (event.key.repeat == 0) push(WindowEvent::kClose);
  } else if (modals_.back()->windowId() == window) {
    modals_.back()->handle(event);
  }
  if (event.type == SDL_TEXTEDITING_EXT) SDL_free(event.editExt.text);
}

void SdlWindow::handleWindow(const SDL_WindowEvent& event) {
  const auto set = [&](bool State::*member, bool value) {
    const std::lock_guard lock(mutex_);
    return std::exchange(state_.*member, value) != value;
  };
  if (event.event != SDL_WINDOWEVENT_EXPOSED) menuKeyAlone_ = false;  // the key was held to do that
  followScreenMode();
  followDesktop();
  const auto maximised = [&] { return (SDL_GetWindowFlags(screen_->window()) & SDL_WINDOW_MAXIMIZED) != 0; };
  switch (event.event) {
    case SDL_WINDOWEVENT_EXPOSED:
      stale_ = true;
      // Makes the last picture look long past, so redrawStale() does not hold the uncovered window
      // back.
      lastPresent_ = 0;
      break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      layOut();
      break;
    case SDL_WINDOWEVENT_RESIZED:
      // SDL sends this one when the player or the desktop changed the size, but SIZE_CHANGED for
      // the program's own changes too. So only here is the new size kept and the game told.
      layOut();
      // Going to the full screen and back is no wish of the player for another size or place.
      if (fullScreen() || clientSize() == windowedClient_ ||
          SDL_GetWindowFlags(screen_->window()) & SDL_WINDOW_MAXIMIZED)
        break;
      windowedClient_ = wantedClient_ = clientSize();
      push(WindowEvent::kResized);
      break;
    case SDL_WINDOWEVENT_MOVED: {
      const std::optional<Point> before = position();
      notePosition();
      if (!fullScreen() && position() != before) push(WindowEvent::kMoved);
      break;
    }
    case SDL_WINDOWEVENT_MINIMIZED:
      if (set(&State::minimised, true)) push(WindowEvent::kMinimised);
      break;
    case SDL_WINDOWEVENT_MAXIMIZED:
      if (canMaximise_ && !fullScreen() && maximised()) {
        unmaximise(screen_->window());
        resizeWindow();  // some desktops leave it as large as it was
        push(WindowEvent::kMaximise);
      }
      break;
    case SDL_WINDOWEVENT_SHOWN:
    case SDL_WINDOWEVENT_RESTORED:
      if (set(&State::minimised, false)) push(WindowEvent::kRestored);
      screen_->retryWaiting();
      stale_ = true;
      break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      if (set(&State::active, true)) push(WindowEvent::kActivated);
      applyAbove();
      break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
      // Closed before the new state is told, so what followMenu() queues, such as a chosen entry,
      // stands before kDeactivated.
      if (menu_) menu_->close();
      followMenu();
      if (set(&State::active, false)) push(WindowEvent::kDeactivated);
      applyAbove();
      break;
    case SDL_WINDOWEVENT_LEAVE: {
      // SDL's window coordinates may still be the last ones inside. Global ones minus the corner
      // can fall outside: a pointer at (90, 200) and a corner at (100, 150) give (-10, 50), so
      // movedTo() can see that it left.
      Point at, corner;
      SDL_GetGlobalMouseState(&at.x, &at.y);
      SDL_GetWindowPosition(screen_->window(), &corner.x, &corner.y);
      movedTo({at.x - corner.x, at.y - corner.y});
      break;
    }
    case SDL_WINDOWEVENT_CLOSE:
      push(WindowEvent::kClose);
      break;
    default:
      break;
  }
}

// The pointer, in window pixels, and what the game sees of it: nothing while the menu has it.
void SdlWindow::movedTo(Point inWindow) {
  const Point client{inWindow.x, inWindow.y - barOffset()};
  const Rect place = pictureArea();
  std::optional<Point> pixel;
  if (!menuOpen() && modals_.empty()) pixel = toPicture(client, picture_.size(), place);
  // A pointer that was put somewhere keeps the picture's pixel noted for it, since scaling a
  // window pixel back might give its neighbour. The first other place ends this.
  if (warped_ && warped_->first == client) {
    if (pixel) pixel = warped_->second;
  } else {
    warped_.reset();
  }
  std::optional<Point> before;
  {
    const std::lock_guard lock(mutex_);
    state_.clientPointer = client;
    before = std::exchange(state_.pointer, pixel);
  }
  if (pixel && pixel != before) {
    push({WindowEvent::kPointer, 0, false, *pixel});
  } else if (!pixel && before) {
    push(WindowEvent::kPointerLeft);
  }
}

// A menu or a dialog takes the input over: what the game holds for pressed is released.
void SdlWindow::releaseInput() {
  // Comes first, while modals_ does not yet hold a new dialog, so the text still goes to its
  // former receiver.
  writeComposed();
  for (size_t code = 0; code < heldKeys_.size(); ++code) {
    if (heldKeys_[code]) push({WindowEvent::kKeyUp, static_cast<int32_t>(code)});
  }
  for (size_t code = 0; code < heldButtons_.size(); ++code) {
    if (heldButtons_[code]) push({WindowEvent::kButtonUp, static_cast<int32_t>(code)});
  }
  // With the bits cleared, the real release that follows later is dropped by handleKey() or
  // handleInput(), and the game sees one release per press.
  heldKeys_.reset();
  heldButtons_.reset();
}

// Brings the game's state, the cursor and the pointer in line with the menu, so it has to follow
// whatever may open, close or use it.
void SdlWindow::followMenu() {
  if (!menu_ || !screen_) return;
  if (const std::optional<int32_t> chosen = menu_->takeChosen()) push({WindowEvent::kMenu, *chosen});
  const bool full = fullScreen();
  const Point at = mouseInWindow();
  // It goes as it came: with the keys, or with the pointer.
  if (full && menu_->barShown() && !menu_->open() && (barByKey_ || at.y >= menu_->barHeight())) menu_->showBar(false);
  if (!menu_->barShown()) barByKey_ = false;
  // In the full screen a bar that is merely shown already counts as open and takes the pointer
  // from the game; menuChooses is stricter and needs an open menu.
  const bool open = menu_->open() || (full && menu_->barShown());
  bool changed;
  {
    const std::lock_guard lock(mutex_);
    changed = std::exchange(state_.menuOpen, open) != open;
    state_.menuChooses = menu_->open();
  }
  const bool above = open || (menu_->barShown() && at.y < menu_->barHeight());
  if (above != menuHadPointer_) {
    menuHadPointer_ = above;
    if (modals_.empty()) above ? cursors_.lend(Cursor::kArrow) : cursors_.takeBack();
  }
  if (!changed) return;
  presses_.change();
  if (open) releaseInput();
  // The pointer has not moved, but what the game may see of it has changed: kPointerLeft when the
  // menu opened, kPointer when it closed over the picture.
  movedTo(at);
}

// Alt or F10 opens the menu on release, and only if it was pressed alone: its press sets
// menuKeyAlone_, another key's press or a click clears it. Alt, then F4, then releasing Alt opens
// nothing.
void SdlWindow::handleInput(const SDL_Event& event) {
  if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) {
    const SDL_Scancode key = event.key.keysym.scancode;
    const bool alt = key == SDL_SCANCODE_LALT || key == SDL_SCANCODE_RALT;
    const bool f10 = key == SDL_SCANCODE_F10 && fullScreen();
    const bool menuKey = (alt && menuKeys_.alt) || (f10 && menuKeys_.f10);
    const bool wasOpen = menu_ && menu_->open();
    if (event.type == SDL_KEYDOWN && event.key.repeat == 0) menuKeyAlone_ = menuKey && !wasOpen;
    if (event.type == SDL_KEYUP && menuKey && std::exchange(menuKeyAlone_, false) && menuWanted_ && menu_ &&
        !menu_->empty()) {
      barByKey_ = fullScreen() && !menu_->barShown();
      menu_->showBar(true);
      menu_->describe(screen_->size());  // the menu opens below its title
      menu_->openByKeyboard();
      if (menuKeys_.takePointer && pointer()) {
        SDL_WarpMouseInWindow(screen_->window(), menu_->barHeight(), menu_->barHeight() / 2);
      }
      // The release reaches the game before followMenu() clears heldKeys_, and the return keeps it
      // from the menu just opened.
      handleKey(event.key);
      followMenu();
      return;
    }
  } else if (event.type == SDL_MOUSEBUTTONDOWN) {
    menuKeyAlone_ = false;
  }

  if (menu_) {
    const bool taken = menu_->handle(event);
    if (menu_->describe(screen_->size())) stale_ = true;
    followMenu();
    // The game must learn of what it saw pressed before.
    if (taken && event.type != SDL_KEYUP && event.type != SDL_MOUSEBUTTONUP) {
      if (event.type == SDL_MOUSEMOTION) movedTo({event.motion.x, event.motion.y});
      return;
    }
  }

  switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      handleKey(event.key);
      break;
    case SDL_TEXTINPUT:
      if (textInput_) push(typedText(event.text.text));
      break;
    case SDL_TEXTEDITING:
      if (textInput_) push(composedText(event.edit.text, event.edit.start, event.edit.length));
      break;
    case SDL_TEXTEDITING_EXT:
      if (textInput_) push(composedText(event.editExt.text, event.editExt.start, event.editExt.length));
      break;
    case SDL_MOUSEMOTION:
      movedTo({event.motion.x, event.motion.y});
      if (menu_ && fullScreen() && menuWanted_ && !menu_->empty() && !menu_->barShown()) {
        // The time starts on reaching row 0 and is not restarted by sideways moves there; a lower
        // row stops it. pump() looks whether menuDelay_ is over.
        if (event.motion.y > 0) {
          topSince_.reset();
        } else if (!topSince_) {
          topSince_ = SDL_GetTicks();
        }
      }
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      const int32_t code = buttonCode(event.button.button);
      if (code < 0) break;
      const bool down = event.type == SDL_MOUSEBUTTONDOWN;
      movedTo({event.button.x, event.button.y});
      const std::optional<Point> at = pointer();
      // A release whose press went to the menu or a dialog is none of the game's.
      if (!down && !heldButtons_[static_cast<size_t>(code)]) break;
      heldButtons_[static_cast<size_t>(code)] = down;
      push({down ? WindowEvent::kButtonDown : WindowEvent::kButtonUp, code, false, at.value_or(Point{-1, -1})});
      break;
    }
    case SDL_MOUSEWHEEL:
      if (event.wheel.y != 0) push({WindowEvent::kWheel, event.wheel.y, false, pointer().value_or(Point{-1, -1})});
      break;
    default:
      break;
  }
}

// While the desktop gets no keys, it cannot say so.
bool SdlWindow::closesByKey(const SDL_KeyboardEvent& event) const {
  return event.keysym.scancode == SDL_SCANCODE_F4 && (event.keysym.mod & KMOD_ALT) && screen_ &&
         SDL_GetWindowKeyboardGrab(screen_->window());
}

void SdlWindow::handleKey(const SDL_KeyboardEvent& event) {
  const int32_t code = keyFromScancode(event.keysym.scancode);
  if (code == 0) return;
  const bool down = event.type == SDL_KEYDOWN;
  if (down && closesByKey(event)) {
    if (event.repeat == 0) push(WindowEvent::kClose);
    return;
  }
  if (!down && !heldKeys_[static_cast<size_t>(code)]) return;
  heldKeys_[static_cast<size_t>(code)] = down;
  push({down ? WindowEvent::kKeyDown : WindowEvent::kKeyUp, code, event.repeat != 0});
}

// modals_ keeps only the address, so the dialog has to live until endModal(). The menu is closed
// and held input released before it is entered; followPointer() comes after, so movedTo() finds a
// dialog open and reports the pointer gone.
void SdlWindow::beginModal(Modal& modal) {
  if (menu_) menu_->close();
  followMenu();
  releaseInput();
  modals_.push_back(&modal);
  cursors_.lend(Cursor::kArrow);
  followPointer();
}

void SdlWindow::followPointer() {
  if (!screen_ || SDL_GetMouseFocus() != screen_->window()) return;
  movedTo(mouseInWindow());
}

void SdlWindow::endModal(Modal& modal) {
  // Found by address, so a dialog may also end while others lie above it. Cursor, text input and
  // pointer return to the game only with the last one.
  std::erase(modals_, &modal);
  presses_.change();
  stale_ = true;
  if (!modals_.empty()) return;
  cursors_.takeBack();
  applyTextInput();
  followPointer();
}

}  // namespace vn
