/*
 * Keeps the game's picture in memory and draws it, a movie and the layers into one SDL window.
 * Picture takes pixels under its mutex and notes which parts changed; a draw sends just those to
 * the texture, or everything when the texture is new. Each draw first settles whether to wait for
 * the display, then fetches the textures, fills the bars, copies from below to above and presents.
 * The textures of picture and movie may be dropped between draws, as the next one that needs them
 * makes them again. Waiting that proved useless stays off until retryWaiting.
 */
#include "platform/sdl/screen.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

#include "platform/host/desktop.h"
#include "platform/log.h"
#include "platform/sdl/ui.h"
#include "platform/sdl/video.h"

namespace vn {

void Picture::resize(Size size) {
  const std::lock_guard lock(mutex_);
  size_ = {std::max(0, size.width), std::max(0, size.height)};
  pixels_.assign(static_cast<size_t>(size_.width) * static_cast<size_t>(size_.height), 0);
  // Parts noted for the old size could reach beyond the new pixels, and upload indexes by them
  // without a check.
  changed_.clear();
}

Size Picture::size() const {
  const std::lock_guard lock(mutex_);
  return size_;
}

// `pixels` is the top left of the whole picture, not of a changed part. The pitch is signed, so
// rows may also run backwards in memory as long as `pixels` points to row 0. Cutting each part to
// the picture keeps what upload later reads inside pixels_.
void Picture::update(const uint32_t* pixels, int32_t pitchBytes, std::span<const Rect> changed) {
  const std::lock_guard lock(mutex_);
  for (const Rect& rect : changed) {
    const Rect part = rect.intersected({0, 0, size_.width, size_.height});
    if (part.empty()) continue;
    for (int32_t y = part.top; y < part.bottom; ++y) {
      const auto* row =
          reinterpret_cast<const uint32_t*>(reinterpret_cast<const char*>(pixels) + ptrdiff_t{pitchBytes} * y);
      std::memcpy(&pixels_[static_cast<size_t>(y) * static_cast<size_t>(size_.width) + static_cast<size_t>(part.left)],
                  row + part.left, static_cast<size_t>(part.width()) * 4);
    }
    changed_.push_back(part);
  }
  // Uploads have a price of their own: many small ones cost more than one large one.
  if (changed_.size() > 16) {
    // The 17th part merges them all into one around them, unchanged pixels between them included.
    // This also bounds the list while nothing is uploaded, as under a movie that covers the
    // window.
    Rect all;
    for (const Rect& rect : changed_) all = all.united(rect);
    changed_ = {all};
  }
}

std::vector<uint32_t> Picture::pixels() const {
  const std::lock_guard lock(mutex_);
  return pixels_;
}

// Each part goes with the pitch of the whole picture, so that SDL steps over the rest of the row.
// The lock is held to the end: a part noted in between would be cleared without having been sent.
void Picture::upload(SDL_Texture* texture, bool everything) {
  const std::lock_guard lock(mutex_);
  if (everything) changed_ = {Rect{0, 0, size_.width, size_.height}};
  for (const Rect& rect : changed_) {
    const SDL_Rect part{rect.left, rect.top, static_cast<int>(rect.width()), static_cast<int>(rect.height())};
    const size_t first =
        static_cast<size_t>(rect.top) * static_cast<size_t>(size_.width) + static_cast<size_t>(rect.left);
    SDL_UpdateTexture(texture, &part, &pixels_[first], size_.width * 4);
  }
  changed_.clear();
}

namespace {

// A graphics device without 3D, as in many virtual machines, leaves the drawing to a program that is far slower than
// SDL alone. On some desktops SDL needs that program all the same.
bool drawsBetterAlone(SDL_Renderer* renderer) {
  const char* const tried = SDL_GetHint(SDL_HINT_RENDER_DRIVER);
  SDL_RendererInfo info;
  // The prefix takes in names such as opengles2 too. Where the hint already says software, a
  // second try would gain nothing.
  if ((tried && std::string_view(tried) == "software") || SDL_GetRendererInfo(renderer, &info) != 0 ||
      std::strncmp(info.name, "opengl", 6) != 0) {
    return false;
  }
  constexpr unsigned kRenderer = 0x1F01;
  // Fetched through SDL, so nothing here links to OpenGL; it needs the context of the renderer
  // just made. No function or no answer counts as a real device.
  const auto ask = reinterpret_cast<const char* (*)(unsigned)>(SDL_GL_GetProcAddress("glGetString"));
  const char* const told = ask ? ask(kRenderer) : nullptr;
  const std::string_view name = told ? told : "";
  return name.starts_with("llvmpipe") || name.starts_with("softpipe");
}

}  // namespace

// After a null the window is destroyed too, and the caller must not use it again. SDL's own choice
// comes first, the software renderer by flag last.
std::unique_ptr<Screen> Screen::open(SDL_Window* window, Picture* picture) {
  SDL_Renderer* renderer = SDL_CreateRenderer(window, -1, 0);
  if (renderer && drawsBetterAlone(renderer)) {
    // A window has one renderer at a time, so the first must go before the next is made.
    SDL_DestroyRenderer(renderer);
    drawWithoutDevice(SDL_HINT_OVERRIDE);
    renderer = SDL_CreateRenderer(window, -1, 0);
  }
  if (!renderer) renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_SOFTWARE);
  if (!renderer) {
    logError(std::string("Cannot draw in the window: ") + SDL_GetError());
    SDL_DestroyWindow(window);
    return nullptr;
  }
  surviveDesktopEnd(window);
  return std::unique_ptr<Screen>(new Screen(window, renderer, picture));
}

Screen::~Screen() {
  if (desktopHasEnded()) return;
  // Destroying the renderer frees its textures as well; layers that live on would be left with
  // dead handles if they had not dropped theirs before.
  dropTextures();
  SDL_DestroyRenderer(renderer_);
  SDL_DestroyWindow(window_);
}

Size Screen::size() const {
  Size size;
  SDL_GetWindowSize(window_, &size.width, &size.height);  // some renderers hear of a new one late
  return size;
}

std::string Screen::rendererName() const {
  SDL_RendererInfo info;
  return SDL_GetRendererInfo(renderer_, &info) == 0 ? info.name : "";
}

int32_t Screen::refreshRate() const {
  SDL_DisplayMode mode;
  // The answer is above 0 in any case, as draw multiplies by it: an unknown rate counts as 60, an
  // unknown display as the first.
  const bool known = SDL_GetCurrentDisplayMode(std::max(0, SDL_GetWindowDisplayIndex(window_)), &mode) == 0;
  return known && mode.refresh_rate > 0 ? mode.refresh_rate : 60;
}

void Screen::dropTextures() {
  for (SDL_Texture** texture : {&texture_, &movieTexture_}) {
    if (*texture) SDL_DestroyTexture(*texture);
    *texture = nullptr;
  }
  for (Ui* layer : layers) layer->dropTexture();
}

// Without a graphics device SDL scales straight into the window where the formats are the same, else by way of a copy.
uint32_t Screen::textureFormat() const {
  const uint32_t own = SDL_GetWindowPixelFormat(window_);
  constexpr uint32_t kUsual = SDL_PIXELFORMAT_ARGB8888;
  // Both formats have 32 bits with the colours in the same places and differ in whether the top
  // byte is alpha, so the same pixels fit either.
  return own == SDL_PIXELFORMAT_RGB888 && rendererName() == "software" ? own : kUsual;
}

SDL_Texture* Screen::pictureTexture() {
  const Size size = picture_ ? picture_->size() : Size{};
  if (size.width < 1 || size.height < 1) return nullptr;
  // A new texture holds none of the earlier parts and is filled completely. When making it fails,
  // the changes stay noted and the next draw tries again.
  const bool fresh = !texture_ || size != textureSize_;
  if (fresh) {
    if (texture_) SDL_DestroyTexture(texture_);
    texture_ = SDL_CreateTexture(renderer_, textureFormat(), SDL_TEXTUREACCESS_STATIC, size.width, size.height);
    if (!texture_) return nullptr;
    SDL_SetTextureBlendMode(texture_, SDL_BLENDMODE_NONE);
    textureSize_ = size;
  }
  picture_->upload(texture_, fresh);
  SDL_SetTextureScaleMode(texture_, filter == Filter::kNearest ? SDL_ScaleModeNearest : SDL_ScaleModeLinear);
  return texture_;
}

SDL_Texture* Screen::movieTexture() {
  const MovingPicture::View view = movie ? movie->take() : MovingPicture::View{};
  // A movie without pixels loses its texture, so that its last frame does not stay above the
  // picture.
  if (movieTexture_ && (!view.pixels || view.size != movieSize_)) {
    SDL_DestroyTexture(movieTexture_);
    movieTexture_ = nullptr;
  }
  if (!view.pixels) return nullptr;
  const bool fresh = !movieTexture_;
  if (fresh) {
    movieTexture_ =
        SDL_CreateTexture(renderer_, textureFormat(), SDL_TEXTUREACCESS_STREAMING, view.size.width, view.size.height);
    if (!movieTexture_) return nullptr;
    SDL_SetTextureBlendMode(movieTexture_, SDL_BLENDMODE_NONE);
    SDL_SetTextureScaleMode(movieTexture_, SDL_ScaleModeLinear);
    movieSize_ = view.size;
  }
  if (fresh || view.changed) SDL_UpdateTexture(movieTexture_, nullptr, view.pixels, view.pitchBytes);
  return movieTexture_;
}

// What stands out of the window is left out: without a graphics device SDL would scale all of it first.
void Screen::drawIn(SDL_Texture* texture, const Rect& area) {
  const Size window = size();
  const Rect seen = area.intersected({0, 0, window.width, window.height});
  Size all;
  if (!texture || seen.empty() || SDL_QueryTexture(texture, nullptr, nullptr, &all.width, &all.height) != 0) return;
  // Window to texture pixels, the left and top edges rounded down, the right and bottom up, so
  // that partly seen pixels are included. Example: a texture 640 wide in an area of 1280 that
  // starts at -100, in a window 1000 wide: 100 to 1100 of the area are seen, which gives columns
  // 50 to 550.
  const auto column = [&](int64_t x, int64_t up) { return (x * all.width + up) / area.width(); };
  const auto row = [&](int64_t y, int64_t up) { return (y * all.height + up) / area.height(); };
  const Rect part = seen.moved(-int64_t{area.left}, -int64_t{area.top});
  const auto left = static_cast<int>(column(part.left, 0)), top = static_cast<int>(row(part.top, 0));
  const SDL_Rect source{left, top, static_cast<int>(column(part.right, area.width() - 1)) - left,
                        static_cast<int>(row(part.bottom, area.height() - 1)) - top};
  const SDL_Rect place{seen.left, seen.top, static_cast<int>(seen.width()), static_cast<int>(seen.height())};
  SDL_RenderCopy(renderer_, texture, &source, &place);
}

void Screen::drawBars(const Rect& beside) {
  const auto [width, height] = size();
  Rect seen = beside.intersected({0, 0, width, height});
  // With all zeros the second bar starts at 0 and blackens the whole window. Otherwise, for a
  // picture from 75 to 525 in a window of 800 x 600, there are 75 rows above, 75 below, and
  // nothing at the sides.
  if (seen.empty()) seen = {};
  const SDL_Rect bars[] = {{0, 0, width, seen.top},
                           {0, seen.bottom, width, height - seen.bottom},
                           {0, seen.top, seen.left, static_cast<int>(seen.height())},
                           {seen.right, seen.top, width - seen.right, static_cast<int>(seen.height())}};
  SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
  SDL_RenderFillRects(renderer_, bars, static_cast<int>(std::size(bars)));
}

// False when the display does not wait. SDL then sleeps in its place, which is not what was asked for.
bool Screen::setWaiting(bool on) {
  if (on == waiting_) return on;
  SDL_RenderSetVSync(renderer_, on);
  waiting_ = on;
  quick_ = 0;
  if (!on) return false;
  SDL_RendererInfo info;
  SDL_GetRendererInfo(renderer_, &info);
  const bool gl = std::strncmp(info.name, "opengl", 6) == 0;
  refused_ = (info.flags & SDL_RENDERER_SOFTWARE) != 0 || (gl && SDL_GL_GetSwapInterval() == 0);
  // waiting_ is true by now, so the inner call does not return early but switches the wait off
  // again.
  return refused_ ? setWaiting(false) : true;
}

bool Screen::draw(bool wait) {
  const uint32_t state = SDL_GetWindowFlags(window_);
  const bool visible = (state & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)) == 0;
  const bool waits = setWaiting(wait && visible && !refused_);
  if (!visible) {
    if (movie) movie->take();  // else it would stand still
    if (movieTexture_) SDL_DestroyTexture(std::exchange(movieTexture_, nullptr));
    return false;
  }

  const Size window = size();
  SDL_Texture* const moving = movieTexture();
  // Under such a movie neither bars nor picture are drawn; the picture's changes stay noted until
  // it shows again.
  const bool covered = moving && movieArea.contains({0, 0, window.width, window.height});
  SDL_Texture* const picture = covered ? nullptr : pictureTexture();
  if (!covered) drawBars(picture ? pictureArea : Rect{});
  drawIn(picture, pictureArea);
  drawIn(moving, movieArea);
  for (Ui* layer : layers) layer->render(renderer_);
  SDL_RenderPresent(renderer_);
  if (!waits) return false;

  // Some displays promise to wait and don't. A few quick pictures in a row may just fill a queue.
  const uint64_t now = SDL_GetPerformanceCounter();
  // Quick is less than half a refresh since the last picture: at 60 Hz under 1/120 s, about 8.3
  // ms. Multiplying instead of dividing keeps it in whole numbers.
  const bool quick = (now - lastShown_) * static_cast<uint64_t>(refreshRate()) * 2 < SDL_GetPerformanceFrequency();
  lastShown_ = now;
  quick_ = quick ? quick_ + 1 : 0;
  // The eighth in a row makes this draw answer false, and the next one turns the wait off.
  if (quick_ >= 8) refused_ = true;
  return !refused_;
}

}  // namespace vn
