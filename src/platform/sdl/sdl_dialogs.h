// The questions to the player, drawn over the window that SdlWindow owns. Any thread may ask; the window thread shows.
#pragma once

#include <atomic>
#include <utility>

#include "platform/dialogs.h"
#include "platform/disk.h"
#include "platform/sdl/sdl_window.h"

namespace vn {

class SdlDialogs final : public Dialogs {
 public:
  SdlDialogs(SdlWindow& window, Disk& disk) : window_(window), disk_(disk) {}

  bool box(BoxRequest& request) override;
  bool text(TextRequest& request) override;
  std::optional<std::string> openFile(const FileRequest& request) override;
  std::optional<std::string> saveFile(const FileRequest& request) override;
  std::optional<std::string> chooseFolder(const FileRequest& request) override;
  int32_t sheet(const std::string& title, const std::string& name, PointerGoes pointer,
                const std::function<void(Sheet&)>& draw) override;
  bool open() const override { return open_ > 0; }
  void setClosing(std::function<bool()> closing) override { window_.closing = std::move(closing); }

 private:
  // Runs `show` on the window thread. Where nothing can be shown the question goes to the log.
  bool ask(const std::string& title, const std::string& text, const std::function<bool()>& show);

  SdlWindow& window_;
  Disk& disk_;
  std::atomic<int> open_ = 0;
};

}  // namespace vn
