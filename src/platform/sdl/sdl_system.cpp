/*
 * Serves clipboard, screen saver, addresses, files and window titles through SDL and the desktop.
 * What needs SDL's video side goes through withVideo(), which brings the work to the window's
 * thread, so setWindow() must have been called before.
 */
#include "platform/sdl/sdl_system.h"

#include <SDL.h>

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "platform/encoding.h"
#include "platform/host/desktop.h"
#include "platform/sdl/video.h"

namespace vn {
namespace {

// Everything that could end the address and begin something else is written as a number.
std::string escaped(std::string_view text, std::string_view allowed) {
  std::string result;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80 && (std::isalnum(byte) || allowed.find(c) != std::string_view::npos)) {
      result += c;
    } else {
      constexpr char kDigits[] = "0123456789ABCDEF";
      // One byte becomes three characters: a space, 0x20, gives %20, and a letter of two UTF-8
      // bytes such as C3 A9 gives %C3%A9.
      result += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    }
  }
  return result;
}

}  // namespace

bool SdlSystem::withVideo(const std::function<void()>& work) {
  bool done = false;
  // If this never runs, or video does not start, `done` stays false and the work is left out.
  const auto here = [&] {
    done = startVideo();
    if (done) work();
  };
  if (window_->onWindowThread()) {
    here();
  } else {
    window_->callOnWindowThread(here);
  }
  return done;
}

std::optional<std::string> SdlSystem::clipboardText() {
  std::optional<std::string> text;
  withVideo([&] {
    if (!SDL_HasClipboardText()) return;
    char* got = SDL_GetClipboardText();
    if (got) text = fromUtf8(got);
    SDL_free(got);
  });
  return text;
}

bool SdlSystem::setClipboardText(const std::string& text) {
  bool done = false;
  withVideo([&] { done = SDL_SetClipboardText(toUtf8(text).c_str()) == 0; });
  return done;
}

void SdlSystem::keepAwake(bool on) {
  withVideo([&] { on ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver(); });
}

bool SdlSystem::openAddress(const std::string& address) {
  // The percent sign is let through, so that an address which is already escaped is not escaped
  // twice.
  return isAddress(address) && SDL_OpenURL(escaped(toUtf8(address), "-._~:/?#[]@!$&'()*+,;=%").c_str()) == 0;
}

bool SdlSystem::openFile(const std::string& hostPath) {
  std::error_code error;
  const std::filesystem::path path = std::filesystem::absolute(hostPath, error);
  if (error || !std::filesystem::exists(path, error)) return false;
  // Here a percent sign belongs to the name and is escaped: "50%.txt" becomes "50%25.txt".
  return SDL_OpenURL(("file://" + escaped(path.string(), "-._~/")).c_str()) == 0;
}

std::vector<std::string> SdlSystem::windowTitles() { return desktopWindowTitles(); }

}  // namespace vn
