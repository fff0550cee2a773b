#include "framework/game_pointer.h"

#include <algorithm>

#include "framework/mouse_input.h"
#include "framework/settings.h"
#include "platform/placement.h"
#include "platform/window.h"

namespace vn {

Size GamePointer::screen() const { return {settings_.app.screenWidth, settings_.app.screenHeight}; }

Point GamePointer::position() const { return mouse_.position(); }

bool GamePointer::active() const { return window_.active(); }

Point GamePointer::anywhere() const {
  if (const std::optional<Point> inside = window_.pointer()) return *inside;
  const Rect place = window_.pictureArea();
  const Point client = window_.clientPointer();
  if (place.empty()) return {-1, -1};
  // Rounded down, so that the first pixel outside is -1.
  const auto scale = [](int64_t distance, int64_t game, int64_t shown) {
    const int64_t scaled = distance * game;
    return clampTo32(scaled >= 0 ? scaled / shown : -((shown - 1 - scaled) / shown));
  };
  return {scale(int64_t{client.x} - place.left, screen().width, place.width()),
          scale(int64_t{client.y} - place.top, screen().height, place.height())};
}

bool GamePointer::UpdateMousePosition() {
  if (window_.minimised() || window_.menuOpen() || window_.pictureArea().empty()) {
    edge_ = PointerEdge::kNone;
    return leave();
  }
  const bool there = window_.fullScreen() ? updateFullScreen() : updateWindowed();
  parked_ = parked_ && isInCorner();
  return there;
}

bool GamePointer::leave() {
  mouse_.SetPosition({-1, -1});
  return false;
}

bool GamePointer::updateFullScreen() {
  const Point at = anywhere(), client = window_.clientPointer();
  const Rect place = window_.pictureArea();
  const Size display = window_.clientSize();
  if (!mouse_.systemCursorWanted()) mouse_.ShowSystemCursor(false);
  if (window_.pointer()) {
    mouse_.SetPosition(at);
  } else if (!Rect{0, 0, display.width, display.height}.contains(client)) {
    mouse_.SetPosition({-1, -1});  // on another monitor
  } else if (client.x >= place.left && client.x < place.right) {
    mouse_.SetPosition({at.x, -2});
  } else {
    mouse_.SetPosition({-2, at.y});
    edge_ = PointerEdge::kTop;  // scripts know the bars at the sides by this
    return true;
  }
  const Size size = screen();
  edge_ = at.y < 1                  ? PointerEdge::kTop
          : at.y >= size.height - 1 ? PointerEdge::kBottom
          : at.x < 1                ? PointerEdge::kLeft
          : at.x >= size.width - 1  ? PointerEdge::kRight
                                    : PointerEdge::kNone;
  return true;
}

bool GamePointer::updateWindowed() {
  if (const std::optional<Point> inside = window_.pointer()) {
    mouse_.SetPosition(*inside);
    if (!mouse_.systemCursorWanted()) mouse_.ShowSystemCursor(false);
    edge_ = PointerEdge::kNone;
    return true;
  }
  mouse_.ShowSystemCursor(true);
  if (edge_ == PointerEdge::kNone) {
    const Point at = anywhere();
    const Size size = screen();
    using enum PointerEdge;
    constexpr PointerEdge kSides[3][3] = {
        {kTopLeft, kTop, kTopRight}, {kLeft, kNone, kRight}, {kBottomLeft, kBottom, kBottomRight}};
    edge_ = kSides[at.y < 0 ? 0 : at.y < size.height ? 1 : 2][at.x < 0 ? 0 : at.x < size.width ? 1 : 2];
    mouse_.Leave();
  }
  return leave();
}

bool GamePointer::isInCorner() const { return IsMouseAt(screen().width - 1, screen().height - 1); }

void GamePointer::Park() {
  SetMousePosition(screen().width - 1, screen().height - 1);
  parked_ = true;
}

Point GamePointer::nearest() const {
  const Point at = anywhere();
  return {std::clamp(at.x, 0, screen().width - 1), std::clamp(at.y, 0, screen().height - 1)};
}

void GamePointer::SetMousePosition(int32_t x, int32_t y) {
  const Point hand = this->hand();
  parked_ = false;
  window_.movePointer({x, y});
  const Size size = screen();
  const bool inside = Rect{0, 0, size.width, size.height}.contains(Point{x, y});
  mouse_.SetPosition(inside ? Point{x, y} : Point{-1, -1});
  led_ = moved(position(), {-hand.x, -hand.y});
}

void GamePointer::PutBack(const Place& place) {
  if (isSamePlace(hand(), place.hand) && led_ != place.led && active()) SetMousePosition(place.at.x, place.at.y);
}

bool GamePointer::IsMouseAt(int32_t x, int32_t y) const {
  const Rect place = window_.pictureArea();
  if (place.empty()) return false;
  // A smaller window has one pixel for several of the game's.
  return position() == Point{x, y} || toPicture(toClient({x, y}, screen(), place), screen(), place) == position();
}

}  // namespace vn
