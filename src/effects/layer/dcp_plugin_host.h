// Makes layer effects by name (object_registry.h). The application owns the one host.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/layer_effect.h"
#include "effects/object_registry.h"

namespace vn {

class DcpPluginHost : public ObjectRegistry<LayerEffect> {
 public:
  explicit DcpPluginHost(FileSystem& files) : ObjectRegistry(files, "DCP") {}
  void RegisterBuiltIns(const EffectServices& services);  // which outlive what is made

  // Null when nobody knows the name or the effect refuses the arguments.
  std::unique_ptr<LayerEffect> CreateObject(std::string_view name, const Args& args) const {
    std::unique_ptr<LayerEffect> effect = CreateObjectByName(name);
    return effect && effect->Init(args) == 0 ? std::move(effect) : nullptr;
  }
  // Empty when the effect has none.
  AssistFunc GetCallbackAssistFunc(std::string_view name) const {
    const auto* record = find(name);
    return record ? record->hooks.assist : AssistFunc();
  }
};

}  // namespace vn
