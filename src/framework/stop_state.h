// Why everything must unwind. The application owns the one state; whoever ends the program or returns to the title says
// so here, and every wait learns of it through RunFrame. Any thread may ask and tell.
#pragma once

#include <atomic>
#include <cstdint>

namespace vn {

enum class Failure : uint8_t {
  kNone = 0,
  kRestore = 1,     // what the display shows could not be made anew
  kScreenMode = 2,  // neither the new screen mode nor the old one could be set
  kScript = 3,      // a script failed; the player has been told
};

class StopState {
 public:
  void Quit() { quit_ = true; }  // stays for good, and so does a failure
  void Fail(Failure failure) {
    Failure none = Failure::kNone;
    failure_.compare_exchange_strong(none, failure);  // the first one is the reason
  }
  void ReturnToTitle() { toTitle_ = true; }
  void Restarted() { toTitle_ = insists_ = false; }  // the main loop has begun the main script anew
  // The scripts go on as if nothing had happened: the machine must leave them in the middle.
  void Insist() { insists_ = true; }

  bool ends() const { return quit_ || failure_ != Failure::kNone; }
  bool toTitle() const { return toTitle_; }
  bool unwinds() const { return ends() || toTitle_; }
  bool insists() const { return insists_; }
  Failure failure() const { return failure_; }

 private:
  std::atomic<bool> quit_ = false, toTitle_ = false, insists_ = false;
  std::atomic<Failure> failure_ = Failure::kNone;
};

}  // namespace vn
