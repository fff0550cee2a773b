#include "effects/layer/layer_effect.h"

#include "framework/idle_drawing.h"
#include "objects/compositor/draw_node.h"
#include "platform/log.h"
#include "words/args.h"

namespace vn {

int startEffect(std::unique_ptr<LayerEffect> effect, TaskList& tasks, StageCanvas* page, const Args& args) {
  // Another one of these must have shown the same sprites as they are to be. What moves them goes on.
  if (effect->Replaces()) {
    for (const int i : {0, 1}) tasks.CancelUsing(args.object<DrawNode>(i));
  }
  if (const int code = effect->Start(page, args)) {
    if (code > 0)
      logWarning("effect " + std::string(effect->GetName()) +
                 " cannot begin: " + (effect->why_ ? effect->why_ : "error " + std::to_string(code)));
    return code;
  }
  if (effect->drawsWhileIdle_) effect->Keep(std::make_shared<IdleDrawing>());
  const uint32_t delay = effect->delay_, interval = effect->interval_;
  return tasks.Add(std::move(effect), delay, interval) == 0 ? 0 : 5;
}

}  // namespace vn
