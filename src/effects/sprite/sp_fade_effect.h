// "sp_fade": fades display objects in and out and moves them on the way, each on a clock of its own. It stays on its
// list between the fades, and whoever began it arms its entries again and again: the buttons of a bar, the parts of a
// menu. The objects belong to others and may die.
#pragma once

#include <optional>

#include "effects/layer/layer_effect.h"
#include "objects/compositor/draw_node.h"

namespace vn {

class IdleDrawing;

class SpFadeEffect : public LayerEffect {
 public:
  explicit SpFadeEffect(int32_t entries = 0);
  ~SpFadeEffect() override;

  struct Move {
    Point to;
    double easing = 0;  // as eased() has it
  };
  struct Fade {
    bool in = true;
    uint32_t duration = 0, delay = 0;  // of the whole way between hidden and shown; what is half shown takes half of it
    std::optional<Move> move;
  };
  int SetEntry(int32_t index, DrawNode* node, const Fade& fade);  // 0; 1 no such entry, or no object
  bool IsRunning() const { return running_; }
  void FinishAll();  // shows the ends now

  std::string_view GetName() const override { return "sp_fade"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The number of entries, whether the effect ends with its fades, whether the game draws while idle meanwhile. 0; 1 no
  // entries.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override { FinishAll(); }
  // 0: FinishAll. Else an entry is armed: 1 in or 2 out, index, object, duration, delay, whether it moves, x, y and the
  // easing as a whole number. As SetEntry.
  int32_t Control(const Args& args) override;
  int32_t Query(const Args&) override { return running_; }

 private:
  struct Entry {
    Weak<DrawNode> node;
    Fade fade;
    uint8_t fromOpacity = 0;
    Point from;
    std::optional<uint32_t> start;  // none before the first update
  };
  bool update(Entry& entry, uint32_t now);  // false: it has ended
  void setRunning(bool running);

  std::vector<Entry> entries_;
  bool running_ = false, endsWithFades_ = false, idleDrawingWanted_ = false;
  std::unique_ptr<IdleDrawing> idleDrawing_;
};

}  // namespace vn
