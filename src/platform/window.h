// The program's one window: its place, its picture, its input and its menu bar. The engine composes in memory; this
// only shows.
//
// The thread that makes the platform is the window thread, to which the system's window belongs. The game may run on
// it: then every call does its work at once. Or the game runs on a thread of its own: then the window thread stays in
// waitForEvent(), which serves what other threads hand over, as every call does that pumps events (takeEvents, present,
// dialogs). A call from another thread waits for that, so never make one while holding a lock that an event handler
// takes. close() lets all waiting calls fail: close first, then join the thread that makes them. One thread, whichever,
// takes the events.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/rect.h"

namespace vn {

struct Monitor {
  std::string name;       // code page 932
  Rect bounds, workArea;  // in desktop coordinates
  int32_t depth = 32, refreshRate = 60;
  bool primary = false;
};

enum class Cursor : uint8_t {
  kArrow,
  kHand,
  kMove,
  kText,
  kResizeVertical,
  kResizeHorizontal,
  kCross,
  kHelp,
  kNo,
  kWait,
  kBusyArrow,
  kResizeNwse,
  kResizeNesw,
  kUpArrow
};

struct CursorImage {
  Size size;
  Point hotSpot;
  std::vector<uint32_t> pixels;  // 0xAARRGGBB
};

// Key codes are the scan-code numbers 0 to 255 that settings and scripts store (1 Escape, 28 Return, 57 Space, 200 Up);
// keys.h has the table.
struct WindowEvent {
  enum Kind : uint8_t {
    kClose,       // the player wants to close the window
    kSessionEnd,  // log-off or a termination signal: save and end without a question
    kActivated,
    kDeactivated,
    kKeyDown,      // code, repeated
    kKeyUp,        // code
    kText,         // text as typed or committed by an input method; code: characters left out, which 932 lacks
    kComposition,  // text that an input method works on, empty when it has ended; marked: the clause it converts
    kPointer,      // position in game pixels
    kPointerLeft,  // left the picture
    kButtonDown,   // code 0 left, 1 right, 2 middle; position
    kButtonUp,     // the same
    kWheel,        // code: steps, up is positive
    kDrop,         // files: host paths dropped on the window
    kMoved,        // the window, by the player
    kResized,      // its client area, by the player
    kMinimised,
    kRestored,
    kMaximise,        // the player asked for the largest form
    kScreenMode,      // the desktop has given the window the whole screen, or taken it back, by itself
    kMenu,            // code: the chosen menu item
    kDisplayChanged,  // monitors came, went or changed
  };
  Kind kind;
  int32_t code = 0;
  bool repeated = false;
  Point position;  // (-1, -1) beside the picture
  std::string text;
  uint32_t markStart = 0, markEnd = 0;  // bytes of the text
  std::vector<std::string> files;
};

struct MenuItem {
  int32_t id = 0;  // 0 with a title opens a sub-menu; 0 without one is a separating line
  std::string title;
  bool enabled = true;
  std::vector<MenuItem> items;
};

// How the keyboard opens the menu bar.
struct MenuKeys {
  bool alt = true, f10 = true;  // F10 only over the full screen
  bool takePointer = false;     // the pointer goes from the picture to the bar
};

struct WindowOptions {
  std::string title;
  Size client;                    // without the menu bar
  std::optional<Point> position;  // of the client area on the desktop; else in the middle of the work area
  // Most desktops offer the largest form only for windows that can be resized: `canMaximise` makes it resizable, too.
  bool resizable = false, canMaximise = false;
};

enum class Filter : uint8_t { kNearest, kLinear };

// A picture that moves by itself: a movie. The window asks for it on its own thread, whenever it draws.
class MovingPicture {
 public:
  struct View {
    const uint32_t* pixels = nullptr;  // 0xXXRRGGBB; null: nothing to see
    int32_t pitchBytes = 0;
    Size size;
    bool changed = false;  // since the last call
  };
  virtual ~MovingPicture() = default;
  virtual bool isDue() const = 0;  // there is something newer than what was taken last; from any thread
  virtual View take() = 0;         // what is to be seen now; unchanged until the next call
};

class Window {
 public:
  virtual ~Window() = default;
  virtual bool open(const WindowOptions& options) = 0;  // false: no display, or refused
  virtual void close() = 0;
  virtual bool isOpen() const = 0;

  // Events since the last call, in order. Handing them out is the only way in: nothing is called back.
  virtual std::vector<WindowEvent> takeEvents() = 0;
  // Waits until there is an event or the time is over; true when there is one. On the window thread it also comes back
  // when it has done another thread's call.
  virtual bool waitForEvent(uint32_t milliseconds) = 0;
  // Runs `work` on the window thread and waits for it, also while a dialog is open; false, and nothing is done, after
  // close().
  virtual bool callOnWindowThread(const std::function<void()>& work) = 0;

  virtual void setIcon(const CursorImage& image) = 0;
  virtual void setClientSize(Size client) = 0;
  virtual Size clientSize() const = 0;
  virtual std::optional<Point> position() const = 0;  // nothing where the desktop does not tell
  // As near to it as frame and menu bar stay on the desktop.
  virtual void setPosition(Point position) = 0;
  virtual void allowMaximise(bool on) = 0;  // as in the options
  virtual void raise() = 0;
  virtual bool active() const = 0;
  virtual bool minimised() const = 0;
  // The whole monitor (an index into monitors(); -1 is the window's own), the picture scaled; false when refused, and
  // then nothing has changed.
  virtual bool setFullScreen(bool on, int32_t monitor) = 0;
  virtual bool fullScreen() const = 0;  // however it came to that
  virtual void keepAbove(bool on) = 0;  // nothing covers the full screen while the player is in it
  virtual std::vector<Monitor> monitors() = 0;

  // The bar above the client area; in full screen it shows over the picture on Alt, F10 or at the top edge.
  virtual void setMenu(std::vector<MenuItem> items) = 0;
  virtual void showMenu(bool on) = 0;
  virtual void setMenuDelay(uint32_t) {}  // milliseconds that the pointer rests at the top edge before the bar shows
  virtual void setMenuKeys(MenuKeys) {}
  virtual bool menuOpen() const { return false; }  // the player is in the menu, which then has keys and pointer
  // And looks for an item: over the full screen the bar may just show.
  virtual bool menuChooses() const { return false; }

  // The picture: one of the game's size, 0xXXRRGGBB, kept by the layer, so that it can show it again by itself.
  virtual void setPictureSize(Size size) = 0;
  virtual void update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed) = 0;  // pixel (0, 0)
  // Above the picture, below menu bar and dialogs, stretched into a rectangle that is told in the picture's pixels and
  // grows with it. Null: none any more, once this returns.
  virtual void setMovie(MovingPicture* movie, const Rect& place) = 0;
  virtual bool movieIsDue() const = 0;
  // Shows the picture as it stands. Waits for `blanks` refreshes when the display allows it; false when it did not
  // wait.
  virtual bool present(int32_t blanks) = 0;
  virtual void setFilter(Filter filter) = 0;
  virtual Rect pictureArea() const = 0;  // where the picture lies in the client area, bars left out
  virtual int32_t refreshRate() const = 0;
  virtual std::vector<uint32_t> shownPicture() const = 0;  // read back, at the picture's size

  // The pointer in game pixels, kept here, so that moving it works without a display; nothing while it is outside.
  virtual std::optional<Point> pointer() const = 0;
  // Where it was last seen, in pixels of the client area: in a bar beside the picture, or where it left the window.
  virtual Point clientPointer() const { return pointer().value_or(Point{-1, -1}); }
  virtual void movePointer(Point position) = 0;
  virtual void setCursor(Cursor cursor) = 0;
  virtual void setCursor(const CursorImage& image) = 0;
  virtual void showCursor(bool on) = 0;
  virtual void grabKeyboard(bool on) = 0;        // the desktop's keys do nothing, but Alt+F4 is kClose
  virtual bool keyHeld(int32_t code) const = 0;  // now, without events: for keys held at start
  virtual bool lockKey(int32_t code) const = 0;  // state of Caps (58), Num (69) or Scroll Lock (70)

  // Typed text arrives as kText while this is on; beside `caret` an input method may show its list, in game pixels.
  // What is being composed does so, too, before anything takes the keyboard from it: a press, a dialog, another window.
  // Switched off, it is forgotten: the game writes what it has shown.
  virtual void setTextInput(bool on, Rect caret) = 0;

  virtual std::string rendererName() const = 0;
};

}  // namespace vn
