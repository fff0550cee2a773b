#include "effects/transitions/blend_transitions.h"

#include "display/images/library_operations.h"
#include "effects/transitions/tcp_plugin_host.h"
#include "objects/compositor/stage_canvas.h"

namespace vn {

namespace {

constexpr uint32_t kDrawingFailed = 5;

int checkScreen(const StageCanvas* screen, uint32_t duration) {
  if (!screen || duration == 0) return 1;
  return screen->GetBits() == 32 ? 0 : 2;
}

}  // namespace

int CrossTransition::Init(StageCanvas* screen, const Args& args) {
  const uint32_t duration = args.word(0);
  if (const int code = checkScreen(screen, duration)) return code;
  begin(duration);
  return 0;
}

uint32_t CrossTransition::Draw(const TransitionDrawRequest& request) {
  return ImageCrossFade(*request.dest, request.src1, request.src2, progress(), AlphaMode::kColorOnly, request.destAt,
                        request.size, request.src1At, request.src2At)
             ? kDrawingFailed
             : 0;
}

int RuleTransition::Init(StageCanvas* screen, const Args& args) {
  const uint32_t duration = args.word(0);
  if (const int code = checkScreen(screen, duration)) return code;
  auto* rule = args.object<DibImage>(1);
  if (!rule || rule->GetBits() != 8) return 2;
  begin(duration);
  rule_ = rule;
  vagueness_ = args.number(2);
  return 0;
}

uint32_t RuleTransition::Update(uint32_t now) { return rule_ ? TimedTransition::Update(now) : 1; }

uint32_t RuleTransition::Draw(const TransitionDrawRequest& request) {
  return ImageRuleTransition(*request.dest, request.src1, request.src2, rule_.get(), progress(), vagueness_,
                             AlphaMode::kColorOnly, request.destAt, request.size, request.src1At, request.src2At,
                             request.at)
             ? kDrawingFailed
             : 0;
}

void TcpPluginHost::RegisterBuiltIns(const EffectServices&) {
  Register(std::make_unique<CrossTransition>, "cross", kTransitionInStrips);
  Register(std::make_unique<RuleTransition>, "rule", kTransitionInStrips);
}

}  // namespace vn
