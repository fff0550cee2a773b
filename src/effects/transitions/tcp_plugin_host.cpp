/*
 * Registers the built-in transitions and makes one by name, which is handed out only after its
 * Init has accepted the screen and the arguments.
 */
#include "effects/transitions/built_in_transitions.h"
#include "platform/log.h"

namespace vn {

void TcpPluginHost::RegisterBuiltIns(const EffectServices& services) {
  addBlendTransitions(*this);
  addMovingTransitions(*this, services);
  addTurningTransitions(*this);
  addBlockTransitions(*this);
  addRippleTransition(*this);
}

std::unique_ptr<ScreenTransition> TcpPluginHost::CreateObject(StageCanvas* screen, std::string_view name,
                                                              const Args& args) const {
  const std::string kind = "transition " + std::string(name);
  std::unique_ptr<ScreenTransition> transition = CreateObjectByName(name);
  if (!transition) {
    logMissing(kind);
  } else if (const int code = transition->Init(screen, args)) {
    logWarning(kind + " cannot begin: error " + std::to_string(code));
    // Dropping the refused object gives the caller the same null as an unknown name; only the log
    // differs.
    transition.reset();
  }
  return transition;
}

}  // namespace vn
