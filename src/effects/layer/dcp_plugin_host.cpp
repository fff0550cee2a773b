#include "effects/layer/dcp_plugin_host.h"

#include "effects/sprite/sp_cfade_effect.h"
#include "effects/sprite/sp_fade_effect.h"

namespace vn {

void DcpPluginHost::RegisterBuiltIns(const EffectServices&) {
  Register(std::make_unique<SpCfadeEffect>, "sp_cfade", kSpriteEffect);
  Register([] { return std::make_unique<SpFadeEffect>(); }, "sp_fade", kSpriteEffect);
}

}  // namespace vn
