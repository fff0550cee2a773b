// Makes screen transitions by name (object_registry.h). The application owns the one host.
#pragma once

#include "effects/effect_services.h"
#include "effects/object_registry.h"
#include "objects/compositor/screen_transition.h"

namespace vn {

class TcpPluginHost : public ObjectRegistry<ScreenTransition> {
 public:
  explicit TcpPluginHost(FileSystem& files) : ObjectRegistry(files, "TCP") {}
  void RegisterBuiltIns(const EffectServices& services);  // which outlive what is made

  // For a canvas, which then runs it; null when nobody knows the name or the transition refuses the arguments, as the
  // log tells.
  std::unique_ptr<ScreenTransition> CreateObject(StageCanvas* screen, std::string_view name, const Args& args) const;
};

}  // namespace vn
