// A window that nobody sees: it keeps its picture, its state and its events in memory. The display refreshes 60 times a
// second. Any thread may call. The offline platform owns it.
#pragma once

#include <bitset>
#include <deque>

#include "platform/common/window_calls.h"
#include "platform/offline/offline.h"
#include "platform/window.h"

namespace vn {

// Takes what the parts of the platform report.
using Report =
    std::function<void(OfflinePlatform::Happening::Kind, const std::string& text, const std::string& answer)>;

class OfflineWindow : public Window {
 public:
  OfflineWindow(const OfflineOptions& options, Report report);
  ~OfflineWindow() override;

  void put(const WindowEvent& event);

  bool open(const WindowOptions& options) override;
  void close() override;
  bool isOpen() const override;
  std::vector<WindowEvent> takeEvents() override;
  bool waitForEvent(uint32_t milliseconds) override;
  bool callOnWindowThread(const std::function<void()>& work) override { return calls_.call(work); }
  void setIcon(const CursorImage&) override {}
  void setClientSize(Size client) override;
  Size clientSize() const override;
  std::optional<Point> position() const override;
  void setPosition(Point position) override;
  void allowMaximise(bool) override {}
  void raise() override;
  bool active() const override;
  bool minimised() const override;
  bool setFullScreen(bool on, int32_t monitor) override;
  bool fullScreen() const override;
  void keepAbove(bool) override {}
  std::vector<Monitor> monitors() override;
  void setMenu(std::vector<MenuItem>) override {}
  void showMenu(bool) override {}
  void setPictureSize(Size size) override;
  void update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed) override;
  void setMovie(MovingPicture* movie, const Rect& place) override;
  bool movieIsDue() const override;
  bool present(int32_t blanks) override;
  void setFilter(Filter) override {}
  Rect pictureArea() const override;
  int32_t refreshRate() const override { return kRefreshRate; }
  std::vector<uint32_t> shownPicture() const override;
  std::optional<Point> pointer() const override;
  Point clientPointer() const override;
  void movePointer(Point position) override;
  void setCursor(Cursor) override {}
  void setCursor(const CursorImage&) override {}
  void showCursor(bool) override {}
  void grabKeyboard(bool) override {}
  bool keyHeld(int32_t code) const override;
  bool lockKey(int32_t code) const override;
  void setTextInput(bool on, Rect caret) override;
  std::string rendererName() const override { return "offline"; }

  Size pictureSize() const;

 private:
  static constexpr int32_t kRefreshRate = 60;

  bool serveCalls() { return calls_.here() && calls_.serve(); }
  void tellWaiting();

  const Size desktop_;
  const bool hasDisplay_;
  WindowCalls calls_{[this] {
    ScopedHold hold(lock_);
    tellWaiting();
  }};
  const Report report_;

  mutable Lock lock_;  // of all that follows
  std::deque<WindowEvent> events_;
  std::vector<Event*> waiting_;
  bool open_ = false, active_ = false, minimised_ = false, fullScreen_ = false, textInput_ = false;
  std::string title_;
  Point position_;
  Size client_, picture_;
  std::vector<uint32_t> drawn_, shown_;  // the picture as last updated and as last presented
  std::vector<Rect> changed_;            // where they differ
  MovingPicture* movie_ = nullptr;
  Rect moviePlace_;                   // on the picture
  std::vector<uint32_t> movieShown_;  // its picture as last presented
  Size movieSize_;
  std::optional<Point> pointer_;
  Point clientPointer_{-1, -1};
  std::bitset<256> held_, locked_;  // keys: down now; pressed an odd number of times
};

}  // namespace vn
