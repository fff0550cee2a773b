// The program's window on SDL: pumps its events, keeps pointer and keys, and lays out picture, bars and menu bar. The
// platform owns it.
#pragma once

#include <SDL.h>

#include <bitset>
#include <condition_variable>
#include <mutex>

#include "platform/common/window_calls.h"
#include "platform/common/window_presses.h"
#include "platform/sdl/composed_text.h"
#include "platform/sdl/cursors.h"
#include "platform/sdl/menu.h"
#include "platform/sdl/screen.h"
#include "platform/window.h"

namespace vn {

// A dialog, as the window sees it: what has the player's attention, and gets the input.
class Modal {
 public:
  virtual ~Modal() = default;
  virtual uint32_t windowId() const = 0;
  virtual void handle(const SDL_Event& event) = 0;
  virtual void cancel() = 0;
  virtual bool answered() const = 0;
  virtual void dropTextures() = 0;
};

class SdlWindow final : public Window {
 public:
  // `fontFiles` tells the fonts of menus and dialogs; `called` whether another copy of the program asks for this one.
  SdlWindow(std::function<JapaneseFonts()> fontFiles, std::function<bool()> called);
  ~SdlWindow() override;

  bool open(const WindowOptions& options) override;
  void close() override;
  bool isOpen() const override;
  std::vector<WindowEvent> takeEvents() override;
  bool waitForEvent(uint32_t milliseconds) override;
  bool callOnWindowThread(const std::function<void()>& work) override { return calls_.call(work); }
  void setIcon(const CursorImage& image) override;
  void setClientSize(Size client) override;
  Size clientSize() const override;
  std::optional<Point> position() const override;
  void setPosition(Point position) override;
  void allowMaximise(bool on) override;
  void raise() override;
  bool active() const override;
  bool minimised() const override;
  bool setFullScreen(bool on, int32_t monitor) override;
  bool fullScreen() const override;
  void keepAbove(bool on) override;
  std::vector<Monitor> monitors() override;
  void setMenu(std::vector<MenuItem> items) override;
  void showMenu(bool on) override;
  void setMenuDelay(uint32_t milliseconds) override;
  void setMenuKeys(MenuKeys keys) override;
  bool menuOpen() const override;
  bool menuChooses() const override;
  void setPictureSize(Size size) override;
  void update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed) override;
  void setMovie(MovingPicture* movie, const Rect& place) override;
  bool movieIsDue() const override;
  bool present(int32_t blanks) override;
  void setFilter(Filter filter) override;
  Rect pictureArea() const override;
  int32_t refreshRate() const override;
  std::vector<uint32_t> shownPicture() const override { return picture_.pixels(); }
  std::optional<Point> pointer() const override;
  Point clientPointer() const override;
  void movePointer(Point position) override;
  void setCursor(Cursor cursor) override;
  void setCursor(const CursorImage& image) override;
  void showCursor(bool on) override;
  void grabKeyboard(bool on) override;
  bool keyHeld(int32_t code) const override;
  bool lockKey(int32_t code) const override;
  void setTextInput(bool on, Rect caret) override;
  std::string rendererName() const override;

  // For the dialogs, on the window thread.
  Screen* screen() { return screen_.get(); }
  JapaneseFonts fontFiles() const { return fontFiles_(); }
  Cursors& cursors() { return cursors_; }
  Size pictureSize() const { return picture_.size(); }
  Rect pictureInWindow() const { return screen_ ? screen_->pictureArea : Rect{}; }
  bool onWindowThread() const { return calls_.here(); }
  bool sessionEnded() const { return sessionEnded_; }
  void beginModal(Modal& modal);
  void endModal(Modal& modal);
  void modalShown(bool ledPointer);
  void redraw() { stale_ = true; }
  std::function<bool()> closing;  // as Dialogs::setClosing
  void askToClose();              // when the player wants it: an open dialog looks after each pump
  // Handles what has come, waiting for it at most so long, and draws again what is stale. True when it served a call of
  // another thread.
  bool pump(uint32_t milliseconds);

 private:
  // What any thread may ask.
  struct State {
    bool open = false, active = false, minimised = false, fullScreen = false, menuOpen = false, menuChooses = false;
    Size client;
    std::optional<Point> position;
    Rect place;  // of the picture in the client area
    int32_t refreshRate = 60;
    std::optional<Point> pointer;
    Point clientPointer{-1, -1};
    std::string renderer;
    const MovingPicture* movie = nullptr;
  };

  void run(const std::function<void()>& work);  // on the window thread; also after close() when called from there
  void dispatch(const SDL_Event& event);
  bool isMeant(const SDL_Event& event);
  void handleWindow(const SDL_WindowEvent& event);
  void handleInput(const SDL_Event& event);
  bool closesByKey(const SDL_KeyboardEvent& event) const;
  void handleKey(const SDL_KeyboardEvent& event);
  void movedTo(Point inWindow);
  void followPointer();
  void releaseInput();
  void writeComposed();
  void endSession();
  void push(WindowEvent event);
  void push(WindowEvent::Kind kind) { push(WindowEvent{kind}); }

  Menu& menu();
  void arrangeMenu();         // shows or hides the bar; in a window it grows by it
  void followMenu();          // after input that may have been the menu's
  int32_t barOffset() const;  // height of the bar above the client area
  void layOut();
  void place(Point corner);        // of the window without its frame
  Size fitted(Size client) const;  // no larger than the desktop has room for
  void fit(Point corner);
  void followDesktop();
  void followScreenMode();
  void changeScreenMode(bool full);  // what goes with it in the window
  void leaveFullScreen();
  void applyAbove();
  void notePosition();
  void resizeWindow();
  void redrawStale();
  void applyTextInput();

  WindowCalls calls_;
  const std::function<JapaneseFonts()> fontFiles_;
  const std::function<bool()> called_;
  Cursors cursors_;
  std::unique_ptr<Screen> screen_;
  std::unique_ptr<Menu> menu_;
  std::vector<Modal*> modals_;
  Size wantedClient_, windowedClient_;  // outside of the full screen: what was asked for, and what there is room for
  Point windowedPosition_{};
  std::vector<Rect> room_;  // of each monitor, without panels
  Filter filter_ = Filter::kLinear;
  Rect moviePlace_;  // on the picture
  bool canMaximise_ = false, above_ = false, isAbove_ = false;
  bool menuWanted_ = true, menuHadPointer_ = false;
  MenuKeys menuKeys_;
  bool menuKeyAlone_ = false;  // Alt or F10 is down and nothing else was pressed since
  bool barByKey_ = false;      // one of them shows the bar over the full screen
  bool stale_ = false, sessionEnded_ = false;
  uint32_t menuDelay_ = 0;
  std::optional<uint32_t> topSince_;  // the pointer rests at the top edge of the full screen
  uint32_t lastPresent_ = 0;
  ComposedText composed_;
  WindowPresses presses_;
  bool textInput_ = false;
  Rect caret_;
  std::bitset<256> heldKeys_;
  std::bitset<3> heldButtons_;
  std::vector<std::string> dropped_;
  std::optional<std::pair<Point, Point>> warped_;  // where in the client area, and the pixel that it stands for

  Picture picture_;           // any thread
  mutable std::mutex mutex_;  // guards what follows
  State state_;
  std::vector<WindowEvent> events_;
  std::condition_variable arrived_;
};

}  // namespace vn
