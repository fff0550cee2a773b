#include "effects/transitions/built_in_transitions.h"

namespace vn {

void TcpPluginHost::RegisterBuiltIns(const EffectServices& services) {
  addBlendTransitions(*this);
  addMovingTransitions(*this, services);
  addTurningTransitions(*this);
  addBlockTransitions(*this);
  addRippleTransition(*this);
}

}  // namespace vn
