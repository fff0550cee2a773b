// "SYS_LOG.TXT": what the program found on the machine while it started, written in stages while the devices come up.
// Start-up makes the one, only when the settings want the log.
#pragma once

#include <string>

namespace vn {

class GameApp;

class StartLog {
 public:
  explicit StartLog(GameApp& app) : app_(app) {}

  // The order of the start. Begin is false when the file cannot be made.
  bool Begin();         // system and processor
  void WriteDevices();  // input and sound; the window is open
  void WriteScreen();   // the first screen mode is set
  void End();           // drives, programs, processes

 private:
  GameApp& app_;
};

}  // namespace vn
