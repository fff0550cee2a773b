/*
 * Leads every box and folder choice through a Modal, which keeps the system's cursor visible as
 * long as one is open. The three kinds of question differ only in the buttons that they pass to
 * ask.
 */
#include "app/messages.h"

#include "framework/input_manager.h"
#include "platform/platform.h"

namespace vn {

void Messages::Show(const std::string& text, Icon icon, const std::string& caption) {
  ask(text, icon, caption, Buttons::kOk);
}

bool Messages::AskYesNo(const std::string& text, Icon icon, const std::string& caption) {
  return ask(text, icon, caption, Buttons::kYesNo);
}

bool Messages::AskOkCancel(const std::string& text, Icon icon, const std::string& caption) {
  return ask(text, icon, caption, Buttons::kOkCancel);
}

std::optional<std::string> Messages::ChooseFolder(const FileRequest& request) {
  const Modal modal(*this);
  return platform_.dialogs().chooseFolder(request);
}

bool Messages::ask(const std::string& text, Icon icon, const std::string& caption, Buttons buttons) {
  const Modal modal(*this);
  // An empty caption stands for the game's own.
  BoxRequest request{
      .title = caption.empty() ? this->caption : caption, .text = text, .icon = icon, .buttons = buttons};
  return platform_.dialogs().box(request);
}

Messages::Modal::Modal(Messages& messages) : messages_(messages) {
  // Only the outermost box switches the cursor; nested ones just count.
  if (messages_.depth_++ == 0) messages_.input_.mouse.ShowSystemCursor(true);
}

Messages::Modal::~Modal() {
  MouseInput& mouse = messages_.input_.mouse;
  // Asks for the wish now, so a change made during the box still holds.
  if (--messages_.depth_ == 0) mouse.ShowSystemCursor(mouse.systemCursorWanted());
}

}  // namespace vn
