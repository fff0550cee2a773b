// A visual effect that goes on for a time: weather, shaking, a sprite that fades. Effects are made by name and begun by
// startEffect; a task list owns those that run, everybody else holds them weakly.
#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "framework/task_list.h"

namespace vn {

class Args;
class DibSurface;
class StageCanvas;

enum EffectKind : uint8_t { kBackgroundEffect = 0, kSpriteEffect = 1, kStaffEffect = 2, kScreenEffect = 3 };

class LayerEffect : public TimedTask {
 public:
  ~LayerEffect() override {
    if (onEnd) onEnd();
  }
  int32_t GetTag() const override { return 14000 + GetKind(); }
  virtual std::string_view GetName() const = 0;  // under which it is registered
  virtual uint8_t GetKind() const = 0;           // an EffectKind
  virtual int Init(const Args&) { return 0; }    // not 0 refuses

  // Begins on a page. What the words mean is each effect's own, here and below. 0; others refuse: 1 a missing thing or
  // a number out of range, 2 the page lacks what the effect needs, 3 a file cannot be read, 4 no memory.
  virtual int Start(StageCanvas* page, const Args& args) = 0;
  virtual int32_t Control(const Args&) { return -2; }  // -2: it has no such operation
  virtual int32_t Query(const Args&) { return -2; }

  // Whether it puts one sprite, its first word, in the place of another, the second.
  virtual bool Replaces() const { return false; }

  // For those that may be handed from one page to the other: goes on from where that one of the same class stands.
  virtual int32_t TakeOver(const LayerEffect&) { return -2; }
  // For those that show pictures of their own: null behind the last.
  virtual DibSurface* GetPicture(int32_t) { return nullptr; }

  // What was handed to the effect dies with it.
  void Keep(std::shared_ptr<const void> thing) { kept_.push_back(std::move(thing)); }
  std::function<void()> onEnd;  // called once, when the effect goes, however it ends

 protected:
  // Start sets how the effect is to run: the time before its first update and between them, and whether the game draws
  // as often as it can while it lives.
  uint32_t delay_ = 0, interval_ = 0;
  bool drawsWhileIdle_ = false;
  // For Start: the log tells an author what is missing.
  int refuse(int code, const char* why) {
    why_ = why;
    return code;
  }
  static constexpr char kNoBackground[] = "there is no background picture";
  static constexpr char kNoNextPage[] = "its canvas has no next page (PairCanvas)";
  static constexpr char kNoSprite[] = "its sprite has no picture, or stands on no canvas (InsertNode)";

 private:
  friend int startEffect(std::unique_ptr<LayerEffect>, TaskList&, StageCanvas*, const Args&);
  std::vector<std::shared_ptr<const void>> kept_;
  const char* why_ = nullptr;
};

// The list takes the effect. 0; others are the effect's own, and it has gone.
int startEffect(std::unique_ptr<LayerEffect> effect, TaskList& tasks, StageCanvas* page, const Args& args);

}  // namespace vn
