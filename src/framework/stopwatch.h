// Pausable millisecond stopwatches, and the numbered ones of scripts. Pauses nest.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/threads.h"

namespace vn {

class Stopwatch {
 public:
  Stopwatch() { Reset(); }
  void Reset() {
    start_ = now();
    pauses_ = 0;
  }
  uint32_t Elapsed() const { return (pauses_ > 0 ? pausedAt_ : now()) - start_; }
  void SetElapsed(uint32_t milliseconds) { start_ = (pauses_ > 0 ? pausedAt_ : now()) - milliseconds; }
  void Pause() {
    if (pauses_++ == 0) pausedAt_ = now();
  }
  void Resume() {
    if (pauses_ > 0 && --pauses_ == 0) start_ += now() - pausedAt_;
  }

 private:
  uint32_t start_ = 0, pausedAt_ = 0;
  int32_t pauses_ = 0;
};

// An index is taken as 16 bits; false or 0 for one that does not exist.
class StopwatchArray {
 public:
  int Create(uint16_t count) {  // 0; 1 for none
    watches_.assign(count, Stopwatch());
    return count == 0;
  }
  void Clear() { watches_.clear(); }
  bool Reset(uint16_t index) {
    return with(index, [](Stopwatch& watch) { watch.Reset(); });
  }
  uint32_t Elapsed(uint16_t index) const { return index < watches_.size() ? watches_[index].Elapsed() : 0; }
  bool SetElapsed(uint16_t index, uint32_t milliseconds) {
    return with(index, [&](Stopwatch& watch) { watch.SetElapsed(milliseconds); });
  }
  bool Pause(uint16_t index) {
    return with(index, [](Stopwatch& watch) { watch.Pause(); });
  }
  bool Resume(uint16_t index) {
    return with(index, [](Stopwatch& watch) { watch.Resume(); });
  }
  bool PauseAll() {
    for (Stopwatch& watch : watches_) watch.Pause();
    return !watches_.empty();
  }
  bool ResumeAll() {
    for (Stopwatch& watch : watches_) watch.Resume();
    return !watches_.empty();
  }

 private:
  template <class Work>
  bool with(uint16_t index, Work work) {
    if (index >= watches_.size()) return false;
    work(watches_[index]);
    return true;
  }
  std::vector<Stopwatch> watches_;
};

}  // namespace vn
