#include "platform/common/window_calls.h"

namespace vn {

bool WindowCalls::call(const std::function<void()>& work) {
  Call call{work};
  {
    ScopedHold hold(lock_);
    if (refusing_) return false;
    if (!here()) calls_.push_back(&call);
  }
  if (here()) {
    work();
    return true;
  }
  wake_();
  call.ended.wait();
  return call.done;
}

bool WindowCalls::serve() {
  for (bool served = false;; served = true) {
    Call* call;
    {
      ScopedHold hold(lock_);
      if (calls_.empty()) return served;
      call = calls_.front();
      calls_.pop_front();
    }
    call->work();
    call->done = true;
    call->ended.set();
  }
}

void WindowCalls::refuse(bool on) {
  ScopedHold hold(lock_);
  refusing_ = on;
  if (!on) return;
  for (Call* call : calls_) call->ended.set();
  calls_.clear();
}

bool WindowCalls::refuses() const {
  ScopedHold hold(lock_);
  return refusing_;
}

}  // namespace vn
