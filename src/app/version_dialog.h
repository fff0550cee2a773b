// The version dialog: what the game is, the system report to copy or save, and the way to the game's web page.
#pragma once

#include <string>

namespace vn {

class GameApp;
class Sheet;

class VersionDialog {
 public:
  explicit VersionDialog(GameApp& app);
  void Run();
  void Draw(Sheet& sheet);  // and does what its buttons ask for

 private:
  void visitWebPage(Sheet& sheet);
  void copyReport();
  void saveReport();
  void tell(const char* text);

  GameApp& app_;
  std::string report_;
};

}  // namespace vn
