// Boxes that the program shows to its player, and what must hold while any dialog is open. The application owns the
// one. Texts are code page 932.
#pragma once

#include <optional>
#include <string>

#include "platform/dialogs.h"

namespace vn {

class InputManager;
class Platform;

class Messages {
 public:
  Messages(Platform& platform, InputManager& input) : platform_(platform), input_(input) {}

  std::string caption;  // of boxes without one: the game's name

  void Show(const std::string& text, Icon icon, const std::string& caption = {});
  bool AskYesNo(const std::string& text, Icon icon, const std::string& caption = {});
  bool AskOkCancel(const std::string& text, Icon icon, const std::string& caption = {});
  std::optional<std::string> ChooseFolder(const FileRequest& request);  // a host path

  // Hold one while any dialog is open. They nest: only the first shows the pointer, and only the last hides it again.
  class Modal {
   public:
    explicit Modal(Messages& messages);
    ~Modal();
    Modal(const Modal&) = delete;

   private:
    Messages& messages_;
  };
  bool modal() const { return depth_ > 0; }

 private:
  bool ask(const std::string& text, Icon icon, const std::string& caption, Buttons buttons);

  Platform& platform_;
  InputManager& input_;
  int depth_ = 0;
};

}  // namespace vn
