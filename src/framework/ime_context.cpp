#include "framework/ime_context.h"

#include <utility>

#include "platform/window.h"

namespace vn {

void ImeContext::Attach(bool on) {
  const bool wanted = wanted_;
  if (!on) SetOpen(false);
  attached_ = on;
  SetOpen(wanted);
}

int ImeContext::SetOpen(bool open) {
  wanted_ = open;
  if (!attached_) return 1;
  if (std::exchange(open_, open) == open) return 0;
  composition_ = {};
  window_.setTextInput(open, place_);
  return 0;
}

std::string ImeContext::FinishComposition() {
  if (composition_.text.empty()) return {};
  window_.setTextInput(false, place_);
  window_.setTextInput(open_, place_);
  return std::exchange(composition_, {}).text;
}

void ImeContext::SetCandidatePos(const Rect& composed) {
  if (std::exchange(place_, composed) != composed && open_) window_.setTextInput(true, place_);
}

}  // namespace vn
