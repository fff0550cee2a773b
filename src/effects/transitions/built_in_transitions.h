// The engine's own transitions. A file with several of them offers one function that registers them;
// TcpPluginHost::RegisterBuiltIns calls it. What their words mean stands with each class.
#pragma once

#include "effects/transitions/tcp_plugin_host.h"

namespace vn {

template <class Transition>
void addTransition(TcpPluginHost& host) {
  const Transition one;
  host.Register(std::make_unique<Transition>, std::string(one.GetName()), one.GetKind());
}

void addBlendTransitions(TcpPluginHost& host);
void addMovingTransitions(TcpPluginHost& host, const EffectServices& services);
void addTurningTransitions(TcpPluginHost& host);
void addBlockTransitions(TcpPluginHost& host);
void addRippleTransition(TcpPluginHost& host);

}  // namespace vn
