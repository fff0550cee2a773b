// Boxes that the program shows to its player in its own name. The application owns the one. Texts are code page 932.
#pragma once

#include <optional>
#include <string>

#include "platform/dialogs.h"

namespace vn {

class Messages {
 public:
  explicit Messages(Dialogs& dialogs) : dialogs_(dialogs) {}

  std::string caption;  // the game's name

  void Show(const std::string& text, Icon icon) { ask(text, icon, Buttons::kOk); }
  bool AskYesNo(const std::string& text, Icon icon) { return ask(text, icon, Buttons::kYesNo); }
  std::optional<std::string> ChooseFolder(const FileRequest& request) { return dialogs_.chooseFolder(request); }

 private:
  bool ask(const std::string& text, Icon icon, Buttons buttons) {
    BoxRequest request{.title = caption, .text = text, .icon = icon, .buttons = buttons};
    return dialogs_.box(request);
  }

  Dialogs& dialogs_;
};

}  // namespace vn
