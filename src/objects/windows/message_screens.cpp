#include "objects/windows/message_screens.h"

#include <algorithm>

#include "objects/widgets/control_layer.h"
#include "objects/windows/ui_window_ex.h"

namespace vn {

namespace {

const DrawStage* stageOf(const DrawList* list) { return list ? list->stage() : nullptr; }

}  // namespace

void MessageScreens::Begin(UiWindowEx& message) {
  std::erase_if(messages_, [&](const Message& each) { return each.window == &message; });
  messages_.push_back({.window = &message, .screens = controls_.savedCount()});
}

bool MessageScreens::isPresent(const Message& message) const {
  return message.window && controls_.savedCount() <= message.screens && !isCovered(message) &&
         (!message.seen || isShown_(stageOf(message.window->drawList())));
}

bool MessageScreens::IsPresent(const UiWindowEx& message) const {
  const auto found = std::ranges::find_if(messages_, [&](const Message& each) { return each.window == &message; });
  return found != messages_.end() && isPresent(*found);
}

UiWindowEx* MessageScreens::waiting() const {
  const auto found = std::find_if(messages_.rbegin(), messages_.rend(), [this](const Message& each) {
    return isPresent(each) && each.window->state() < UiWindowEx::kFinished && each.window->IsVisible() &&
           each.window->IsEnabled();
  });
  return found == messages_.rend() ? nullptr : found->window.get();
}

void MessageScreens::EndStep() {
  std::erase_if(messages_, [](const Message& each) { return !each.window; });
  for (Message& message : messages_) {
    message.seen |= isShown_(stageOf(message.window->drawList()));
    message.screens = std::min(message.screens, controls_.savedCount());
    noteCover(message);
    if (message.screens >= controls_.savedCount() && !isCovered(message)) message.cover.reset();
  }
}

// A script that has no controls to put aside may also leave its own screen without a word. So that one lasts no longer
// than what it has made to click.
int MessageScreens::SaveControls() {
  for (Message& message : messages_) noteCover(message);
  const int code = controls_.SaveChildren();
  if (code != 0) {
    for (Message& message : messages_) {
      if (message.screens >= controls_.savedCount()) message.cover.emplace();
    }
  }
  return code;
}

int MessageScreens::RestoreControls() {
  for (Message& message : messages_) {
    if (message.screens >= controls_.savedCount()) message.cover.reset();
  }
  return controls_.RestoreChildren();
}

bool MessageScreens::canBeClicked(UiObject& control) const {
  const DrawNode* node = control.parent() && control.IsVisible() ? control.GetSprite(0) : nullptr;
  return node && isShown_(stageOf(node->list()));
}

void MessageScreens::noteCover(Message& message) const {
  if (message.cover && message.cover->empty())
    message.cover->assign(controls_.children().begin(), controls_.children().end());
}

bool MessageScreens::isCovered(const Message& message) const {
  return message.cover && std::ranges::any_of(*message.cover, [this](const Weak<UiObject>& control) {
           return control && canBeClicked(*control);
         });
}

}  // namespace vn
