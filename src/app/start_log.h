// "SYS_LOG.TXT": what the program found on the machine while it started, written in stages while the devices come up,
// and then every line of the log until the program ends. Start-up makes the one, only when the settings want it.
#pragma once

#include <memory>
#include <string>

#include "platform/log.h"
#include "platform/threads.h"
#include "resources/file_object.h"

namespace vn {

class GameApp;

class StartLog {
 public:
  explicit StartLog(GameApp& app);
  ~StartLog();

  // The order of the start. Begin is false when the file cannot be made.
  bool Begin();         // system and processor
  void WriteDevices();  // input and sound; the window is open
  void WriteScreen();   // the first screen mode is set
  void End();           // drives, programs, processes

 private:
  void write(const std::string& utf8);
  void hear(Level level, const std::string& line);

  GameApp& app_;
  Lock lock_;  // any thread may log
  FileObject file_;
  std::string heard_;  // while the start writes, which stays in one piece
  bool starting_ = true;
  std::unique_ptr<LogListener> listener_;
};

}  // namespace vn
