// Why everything must unwind. The application owns the one state; whoever ends the program or returns to the title says
// so here, and every wait learns of it through RunFrame. Any thread may ask and tell.
#pragma once

#include <atomic>

namespace vn {

class StopState {
 public:
  void Quit() { quit_ = true; }    // stays for good, and so does a failure
  void Fail() { failed_ = true; }  // of a script; the player has been told
  // Ends nothing: the scripts go on as they like. What goes wrong while the program ends does not count.
  void SceneFailed() { sceneFailed_ = sceneFailed_ || !ends(); }
  void ReturnToTitle() { toTitle_ = true; }
  void Restarted() { toTitle_ = insists_ = called_ = false; }  // the main loop has begun the main script anew
  // The scripts go on as if nothing had happened: the machine must leave them in the middle.
  void Insist() { insists_ = called_ = true; }
  // The scripts have let no frame pass for long: at their next command or jump the machine looks at the window.
  void Call() { called_ = true; }
  void Answered() { called_ = insists_.load(); }

  bool ends() const { return quit_ || failed_; }
  bool toTitle() const { return toTitle_; }
  bool unwinds() const { return ends() || toTitle_; }
  bool insists() const { return insists_; }
  const std::atomic<bool>& called() const { return called_; }
  bool failed() const { return failed_; }
  bool sceneFailed() const { return sceneFailed_; }

 private:
  std::atomic<bool> quit_ = false, failed_ = false, toTitle_ = false, insists_ = false, called_ = false;
  std::atomic<bool> sceneFailed_ = false;
};

}  // namespace vn
