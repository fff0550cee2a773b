// The window's side of the system's services: clipboard, screen saver, web pages and folders, other windows.
#pragma once

#include "platform/host/system.h"
#include "platform/sdl/sdl_window.h"

namespace vn {

class SdlSystem final : public HostSystem {
 public:
  // The window is made after the system, since it asks it for other copies.
  void setWindow(SdlWindow* window) { window_ = window; }

  std::optional<std::string> clipboardText() override;
  bool setClipboardText(const std::string& text) override;
  void keepAwake(bool on) override;
  bool openAddress(const std::string& address) override;
  bool openFile(const std::string& hostPath) override;
  std::vector<std::string> windowTitles() override;

 private:
  // On the window thread, with SDL's video side running; false when that cannot be.
  bool withVideo(const std::function<void()>& work);

  SdlWindow* window_ = nullptr;
};

}  // namespace vn
