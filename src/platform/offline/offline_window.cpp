#include "platform/offline/offline_window.h"

#include <algorithm>
#include <numeric>

#include "platform/common/scheduler.h"
#include "platform/keys.h"
#include "platform/placement.h"

namespace vn {

// Work that another thread hands to the window thread and waits for.
;

OfflineWindow::OfflineWindow(const OfflineOptions& options, Report report)
    : desktop_(options.desktop), hasDisplay_(options.hasDisplay), report_(std::move(report)) {}

OfflineWindow::~OfflineWindow() { OfflineWindow::close(); }

void OfflineWindow::put(const WindowEvent& event) {
  ScopedHold hold(lock_);
  const bool isKey = event.code > 0 && event.code < 256;
  switch (event.kind) {
    case WindowEvent::kPointer:
      if (pointer_ == event.position) return;
      [[fallthrough]];
    case WindowEvent::kButtonDown:
    case WindowEvent::kButtonUp:
      OfflineWindow::movePointer(event.position);
      break;
    case WindowEvent::kPointerLeft:
      pointer_.reset();
      break;
    case WindowEvent::kKeyDown:
      if (isKey && !held_[event.code]) locked_.flip(event.code);
      if (isKey) held_.set(event.code);
      break;
    case WindowEvent::kKeyUp:
      if (isKey) held_.reset(event.code);
      break;
    case WindowEvent::kText:
    case WindowEvent::kComposition:
      if (!textInput_) return;
      break;
    case WindowEvent::kActivated:
    case WindowEvent::kDeactivated:
      active_ = event.kind == WindowEvent::kActivated;
      if (!active_) held_.reset();
      break;
    case WindowEvent::kMinimised:
    case WindowEvent::kRestored:
      minimised_ = event.kind == WindowEvent::kMinimised;
      break;
    case WindowEvent::kMoved:
      position_ = event.position;
      break;
    default:
      break;
  }
  events_.push_back(event);
  tellWaiting();
}

void OfflineWindow::tellWaiting() {
  for (Event* event : waiting_) event->set();
}

bool OfflineWindow::open(const WindowOptions& options) {
  if (!hasDisplay_) return false;
  ScopedHold hold(lock_);
  open_ = true;
  minimised_ = fullScreen_ = false;
  client_ = options.client;
  position_ =
      options.position.value_or(Point{(desktop_.width - client_.width) / 2, (desktop_.height - client_.height) / 2});
  calls_.refuse(false);
  if (options.title != title_) report_(OfflinePlatform::Happening::kTitle, options.title, {});
  title_ = options.title;
  put({.kind = WindowEvent::kActivated});
  return true;
}

void OfflineWindow::close() {
  ScopedHold hold(lock_);
  open_ = active_ = false;
  calls_.refuse(true);
  tellWaiting();
}

bool OfflineWindow::isOpen() const {
  ScopedHold hold(lock_);
  return open_;
}

std::vector<WindowEvent> OfflineWindow::takeEvents() {
  Scheduler::countLook();
  serveCalls();
  ScopedHold hold(lock_);
  std::vector<WindowEvent> result(events_.begin(), events_.end());
  events_.clear();
  return result;
}

bool OfflineWindow::waitForEvent(uint32_t milliseconds) {
  Scheduler::countLook();
  // Waits piece by piece, so that a program that waits for the player does not count as one that stands still.
  constexpr uint32_t kPiece = 1000;
  const uint32_t start = now();
  Event arrived;
  for (;;) {
    const bool served = serveCalls();
    const uint32_t passed = now() - start;
    {
      ScopedHold hold(lock_);
      std::erase(waiting_, &arrived);
      const bool over = milliseconds != kForever && passed >= milliseconds;
      // What was served, or the window's end, may concern the caller as well.
      if (!events_.empty() || over || served || calls_.refuses()) return !events_.empty();
      waiting_.push_back(&arrived);
    }
    arrived.wait(milliseconds == kForever ? kPiece : std::min(kPiece, milliseconds - passed));
  }
}

void OfflineWindow::setClientSize(Size client) {
  ScopedHold hold(lock_);
  client_ = client;
}

Size OfflineWindow::clientSize() const {
  ScopedHold hold(lock_);
  return fullScreen_ ? desktop_ : client_;
}

std::optional<Point> OfflineWindow::position() const {
  ScopedHold hold(lock_);
  return fullScreen_ ? Point{0, 0} : position_;
}

void OfflineWindow::setPosition(Point position) {
  ScopedHold hold(lock_);
  position_ = position;
}

void OfflineWindow::raise() {
  ScopedHold hold(lock_);
  if (!open_) return;
  if (minimised_) put({.kind = WindowEvent::kRestored});
  if (!active_) put({.kind = WindowEvent::kActivated});
}

bool OfflineWindow::active() const {
  ScopedHold hold(lock_);
  return active_;
}

bool OfflineWindow::minimised() const {
  ScopedHold hold(lock_);
  return minimised_;
}

bool OfflineWindow::setFullScreen(bool on, int32_t monitor) {
  ScopedHold hold(lock_);
  if (!open_ || monitor > 0) return false;
  fullScreen_ = on;
  return true;
}

bool OfflineWindow::fullScreen() const {
  ScopedHold hold(lock_);
  return fullScreen_;
}

std::vector<Monitor> OfflineWindow::monitors() {
  if (!hasDisplay_) return {};
  const Rect area{0, 0, desktop_.width, desktop_.height};
  return {{.name = "Monitor", .bounds = area, .workArea = area, .refreshRate = kRefreshRate, .primary = true}};
}

void OfflineWindow::setPictureSize(Size size) {
  ScopedHold hold(lock_);
  picture_ = {std::max(size.width, 0), std::max(size.height, 0)};
  drawn_.assign(size_t(picture_.width) * picture_.height, 0);
  shown_ = drawn_;
  changed_.clear();
}

Size OfflineWindow::pictureSize() const {
  ScopedHold hold(lock_);
  return picture_;
}

namespace {

constexpr size_t kMostChanges = 256;

void copyPixels(const uint32_t* from, ptrdiff_t fromWidth, std::vector<uint32_t>& to, int32_t toWidth,
                const Rect& area) {
  for (int32_t y = area.top; y < area.bottom; ++y) {
    const uint32_t* row = from + y * fromWidth;
    std::copy(row + area.left, row + area.right, to.begin() + ptrdiff_t{y} * toWidth + area.left);
  }
}

}  // namespace

void OfflineWindow::update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed) {
  ScopedHold hold(lock_);
  for (const Rect& part : changed) {
    const Rect area = part.intersected({0, 0, picture_.width, picture_.height});
    if (area.empty()) continue;
    copyPixels(pixels, pitchBytes / 4, drawn_, picture_.width, area);
    changed_.push_back(area);
  }
  if (changed_.size() > kMostChanges) {  // nothing was presented for long
    const Rect all = std::accumulate(changed_.begin(), changed_.end(), Rect{},
                                     [](const Rect& sum, const Rect& part) { return sum.united(part); });
    changed_ = {all};
  }
}

void OfflineWindow::setMovie(MovingPicture* movie, const Rect& place) {
  ScopedHold hold(lock_);
  movie_ = movie;
  moviePlace_ = place;
  if (!movie) movieSize_ = {};
}

bool OfflineWindow::movieIsDue() const {
  ScopedHold hold(lock_);
  return movie_ && movie_->isDue();
}

bool OfflineWindow::present(int32_t blanks) {
  serveCalls();
  {
    ScopedHold hold(lock_);
    if (!open_) return false;
    for (const Rect& area : changed_) copyPixels(drawn_.data(), picture_.width, shown_, picture_.width, area);
    changed_.clear();
    const MovingPicture::View view = movie_ ? movie_->take() : MovingPicture::View{};
    movieSize_ = view.pixels ? view.size : Size{};
    movieShown_.resize(size_t(movieSize_.width) * movieSize_.height);
    copyPixels(view.pixels, view.pitchBytes / 4, movieShown_, movieSize_.width,
               {0, 0, movieSize_.width, movieSize_.height});
  }
  report_(OfflinePlatform::Happening::kFrame, {}, {});
  if (blanks <= 0) return false;
  constexpr uint64_t kPeriod = kTicksPerSecond / kRefreshRate;
  sleepUntil((counter() / kPeriod + static_cast<uint64_t>(blanks)) * kPeriod);
  return true;
}

Rect OfflineWindow::pictureArea() const {
  ScopedHold hold(lock_);
  return placePicture(picture_, OfflineWindow::clientSize());
}

std::vector<uint32_t> OfflineWindow::shownPicture() const {
  ScopedHold hold(lock_);
  if (movieSize_ == Size{}) return shown_;
  std::vector<uint32_t> all = shown_;
  const Rect& place = moviePlace_;
  const Rect seen = place.intersected({0, 0, picture_.width, picture_.height});
  for (int32_t y = seen.top; y < seen.bottom; ++y) {
    for (int32_t x = seen.left; x < seen.right; ++x) {
      const int64_t fromX = (int64_t{x} - place.left) * movieSize_.width / place.width();
      const int64_t fromY = (int64_t{y} - place.top) * movieSize_.height / place.height();
      all[size_t(y) * picture_.width + x] = movieShown_[fromY * movieSize_.width + fromX];
    }
  }
  return all;
}

std::optional<Point> OfflineWindow::pointer() const {
  ScopedHold hold(lock_);
  return pointer_;
}

Point OfflineWindow::clientPointer() const {
  ScopedHold hold(lock_);
  return clientPointer_;
}

void OfflineWindow::movePointer(Point position) {
  ScopedHold hold(lock_);
  const bool inside = Rect{0, 0, picture_.width, picture_.height}.contains(position);
  pointer_ = inside ? std::optional(position) : std::nullopt;
  clientPointer_ = toClient(position, picture_, OfflineWindow::pictureArea());
}

bool OfflineWindow::keyHeld(int32_t code) const {
  ScopedHold hold(lock_);
  return code > 0 && code < 256 && held_[code];
}

bool OfflineWindow::lockKey(int32_t code) const {
  ScopedHold hold(lock_);
  return (code == kKeyCapsLock || code == kKeyNumLock || code == kKeyScrollLock) && locked_[code];
}

void OfflineWindow::setTextInput(bool on, Rect) {
  ScopedHold hold(lock_);
  textInput_ = on;
}

}  // namespace vn
