// What one SDL window shows: the game's picture in its place with bars beside it, above it a movie and the layers (menu
// bar, dialogs). Lives on the window thread; only the picture may be changed from any thread.
#pragma once

#include <SDL.h>

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "base/rect.h"
#include "platform/window.h"

namespace vn {

class Ui;

// The game's picture, kept in memory: a texture may vanish with its device.
class Picture {
 public:
  void resize(Size size);
  Size size() const;
  void update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed);
  std::vector<uint32_t> pixels() const;
  // Writes into the texture what changed since the last time, or everything.
  void upload(SDL_Texture* texture, bool everything);

 private:
  mutable std::mutex mutex_;
  Size size_;
  std::vector<uint32_t> pixels_;
  std::vector<Rect> changed_;
};

class Screen {
 public:
  // Takes the SDL window over; null when nothing can be drawn in it. `picture` may be null.
  static std::unique_ptr<Screen> open(SDL_Window* window, Picture* picture);
  ~Screen();
  Screen(const Screen&) = delete;

  SDL_Window* window() const { return window_; }
  uint32_t id() const { return SDL_GetWindowID(window_); }
  Size size() const;
  std::string rendererName() const;
  int32_t refreshRate() const;  // of the monitor that it is on

  std::vector<Ui*> layers;  // from below to above; theirs to take out before they die
  Filter filter = Filter::kLinear;
  Rect pictureArea;  // in the window
  MovingPicture* movie = nullptr;
  Rect movieArea;

  // Draws all once. Waits for a refresh of the display when asked to and the display does; false when it did not.
  bool draw(bool wait = false);
  void retryWaiting() { refused_ = false; }  // the window's circumstances changed
  void dropTextures();

 private:
  Screen(SDL_Window* window, SDL_Renderer* renderer, Picture* picture)
      : window_(window), renderer_(renderer), picture_(picture) {}
  bool setWaiting(bool on);
  uint32_t textureFormat() const;
  SDL_Texture* pictureTexture();
  SDL_Texture* movieTexture();
  void drawBars(const Rect& beside);
  void drawIn(SDL_Texture* texture, const Rect& area);

  SDL_Window* const window_;
  SDL_Renderer* const renderer_;
  Picture* const picture_;
  SDL_Texture* texture_ = nullptr;
  Size textureSize_;
  SDL_Texture* movieTexture_ = nullptr;
  Size movieSize_;
  bool waiting_ = false, refused_ = false;
  int quick_ = 0;  // waits in a row that were no waits
  uint64_t lastShown_ = 0;
};

}  // namespace vn
