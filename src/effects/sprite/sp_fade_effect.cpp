/*
 * Steps a table of entries, where a filled one holds a display object, its fade and its own start
 * time. SetEntry fills a place and sets the effect running; Update moves the filled places on and
 * empties those that have ended. The first Update that finds no filled place stops the running and
 * answers whether the effect ends too. An entry whose object has died counts as empty.
 */
#include "effects/sprite/sp_fade_effect.h"

#include "base/easing.h"
#include "base/number.h"
#include "framework/idle_drawing.h"
#include "words/args.h"

namespace vn {

SpFadeEffect::SpFadeEffect(int32_t entries) : entries_(std::max(entries, 0)) {}
SpFadeEffect::~SpFadeEffect() = default;

int SpFadeEffect::Start(StageCanvas*, const Args& args) {
  constexpr int32_t kMost = 0x10000;
  const int32_t count = args.number(0);
  if (count <= 0 || count > kMost) return 1;
  setRunning(false);
  entries_.assign(count, {});
  endsWithFades_ = args.flag(1);
  idleDrawingWanted_ = args.flag(2);
  return 0;
}

void SpFadeEffect::setRunning(bool running) {
  running_ = running;
  if (!running) {
    idleDrawing_.reset();
  } else if (idleDrawingWanted_ && !idleDrawing_) {
    idleDrawing_ = std::make_unique<IdleDrawing>();
  }
}

int SpFadeEffect::SetEntry(int32_t index, DrawNode* node, const Fade& fade) {
  if (index < 0 || static_cast<size_t>(index) >= entries_.size() || !node) return 1;
  // The starting place is taken now and not when the delay is over, so a move begins from where
  // the object stood when it was armed.
  Entry entry{node, fade, 0, {node->GetX(), node->GetY()}, {}};
  if (node->IsVisible()) {
    entry.fromOpacity = node->GetOpacity();
  } else {
    node->SetOpacity(0);  // it stays hidden until its time comes
  }
  // Only the missing part of the way takes time: an object at opacity 155 that fades in over 1000
  // has 100 of 255 to go and gets 392 milliseconds.
  const int32_t distance = fade.in ? 255 - entry.fromOpacity : entry.fromOpacity;
  entry.fade.duration = static_cast<uint32_t>(distance * (1 / 255.0) * std::max(fade.duration, 1u));
  entries_[index] = std::move(entry);
  setRunning(true);
  return 0;
}

int32_t SpFadeEffect::Control(const Args& args) {
  const int32_t mode = args.number(0);
  if (mode <= 0) {
    FinishAll();
    return 0;
  }
  Fade fade{mode == 1, args.word(3), args.word(4), {}};
  if (args.flag(5)) fade.move = Move{{args.number(6), args.number(7)}, static_cast<double>(args.number(8))};
  return SetEntry(args.number(1), args.object<DrawNode>(2), fade);
}

bool SpFadeEffect::update(Entry& entry, uint32_t now) {
  DrawNode& node = *entry.node;
  Fade& fade = entry.fade;
  // The first update only starts the clock, so time between arming and drawing is not lost from
  // the fade.
  if (!entry.start) {
    entry.start = now;
    if (fade.delay == 0) node.SetVisible(true);
    return true;
  }
  if (fade.delay != 0) {
    // The start moves on by the delay and is not set to now, so a late frame does not lengthen the
    // fade: start 1000, delay 100, frame at 1130 gives 30 elapsed.
    if (now - *entry.start <= fade.delay) return true;
    *entry.start += fade.delay;
    fade.delay = 0;
    node.SetVisible(true);
  }
  const uint32_t elapsed = now - *entry.start;
  // A duration of 0 counts as ended at once, which also keeps the division below from 0.
  const bool ended = elapsed >= fade.duration;
  const double part = ended ? 1 : static_cast<double>(elapsed) / fade.duration;
  const int32_t distance = (fade.in ? 255 : 0) - entry.fromOpacity;
  node.SetOpacity(static_cast<uint8_t>(entry.fromOpacity + static_cast<int32_t>(distance * part)));
  if (fade.move) {
    const double way = eased(part, fade.move->easing);
    const auto between = [&](int32_t from, int32_t to) {
      return truncated(from + (static_cast<double>(to) - from) * way);
    };
    node.SetPosition(between(entry.from.x, fade.move->to.x), between(entry.from.y, fade.move->to.y));
  }
  if (ended && !fade.in) {  // shown plainly, it is whole again
    node.SetVisible(false);
    node.SetOpacity(255);
  }
  return !ended;
}

bool SpFadeEffect::Update(uint32_t now) {
  if (!running_) return false;
  bool active = false;
  for (Entry& entry : entries_) {
    if (!entry.node) continue;
    // Set before the entry is updated, so the end of the last fade is reported one update later.
    active = true;
    if (!update(entry, now)) entry = {};
  }
  if (active) return false;
  setRunning(false);
  return endsWithFades_;
}

void SpFadeEffect::FinishAll() {
  if (!running_) return;
  for (Entry& entry : entries_) {
    if (!entry.node) continue;
    entry.node->SetOpacity(255);
    if (!entry.fade.in) entry.node->SetVisible(false);
    if (entry.fade.move) entry.node->SetPosition(entry.fade.move->to.x, entry.fade.move->to.y);
    entry = {};
  }
  setRunning(false);
}

}  // namespace vn
