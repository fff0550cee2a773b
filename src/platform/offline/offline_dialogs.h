// Dialogs that take the answers given in advance, and refuse when there is none. The offline platform owns them.
#pragma once

#include <deque>

#include "platform/dialogs.h"
#include "platform/offline/offline_window.h"

namespace vn {

class OfflineDialogs : public Dialogs {
 public:
  OfflineDialogs(Disk& disk, Report report) : disk_(disk), report_(std::move(report)) {}

  void answer(const std::string& answer);

  bool box(BoxRequest& request) override;
  bool text(TextRequest& request) override;
  std::optional<std::string> openFile(const FileRequest& request) override;
  std::optional<std::string> saveFile(const FileRequest& request) override;
  std::optional<std::string> chooseFolder(const FileRequest& request) override;
  int32_t sheet(const std::string& title, const std::string& name, PointerGoes pointer,
                const std::function<void(Sheet&)>& draw) override;
  bool open() const override;

 private:
  // The next answer when it fits, else `refusal`; reported either way.
  std::string next(const std::string& question, const std::string& refusal,
                   const std::function<bool(const std::string&)>& fits);
  std::optional<std::string> file(const FileRequest& request, bool folder, bool existing);

  Disk& disk_;
  const Report report_;
  mutable Lock lock_;
  std::deque<std::string> answers_;
  int32_t sheetsOpen_ = 0;
};

}  // namespace vn
