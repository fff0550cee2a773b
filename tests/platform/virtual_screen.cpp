#include "platform/virtual_screen.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

// The system's message bus keeps something of its own until the end.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1.so"; }

namespace vn {
namespace {

bool installed(const char* program) {
  return std::system((std::string("command -v ") + program + " >/dev/null").c_str()) == 0;
}

}  // namespace

VirtualScreen::VirtualScreen() {
  if (!installed("Xvfb") || !installed("xdotool")) return;
  char folder[] = "/tmp/virtual_screen.XXXXXX";
  int answer[2];
  if (!mkdtemp(folder) || pipe(answer) != 0) return;
  server_ = fork();
  if (server_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);  // it ends with a test that crashes
    const int quiet = open("/dev/null", O_WRONLY);
    dup2(quiet, 1);
    dup2(quiet, 2);
    execlp("Xvfb", "Xvfb", "-displayfd", std::to_string(answer[1]).c_str(), "-screen", "0", "1000x800x24", "-nolisten",
           "tcp", "-fbdir", folder, nullptr);
    _exit(1);
  }
  close(answer[1]);
  // The server picks a free number and tells it once it is ready.
  std::string number;
  for (char c; read(answer[0], &c, 1) == 1 && c != '\n';) number += c;
  close(answer[0]);
  // The screen is a file that begins with numbers in network order: its own length, ..., and ends in the pixels. Its
  // name goes at once, so that nothing stays behind where a test ends the process.
  const int screen = open((std::string(folder) + "/Xvfb_screen0").c_str(), O_RDONLY);
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  struct stat facts;
  if (number.empty() || screen < 0 || fstat(screen, &facts) != 0) return;
  setenv("DISPLAY", (":" + number).c_str(), 1);

  fileSize_ = static_cast<size_t>(facts.st_size);
  void* file = mmap(nullptr, fileSize_, PROT_READ, MAP_SHARED, screen, 0);
  close(screen);
  if (file == MAP_FAILED) return;
  file_ = static_cast<const uint8_t*>(file);
  const auto number32 = [&](size_t index) {
    const uint8_t* at = file_ + index * 4;
    return static_cast<int32_t>(at[0] << 24 | at[1] << 16 | at[2] << 8 | at[3]);
  };
  width_ = number32(4);
  height_ = number32(5);
  pitch_ = number32(12);
  pixels_ = file_ + number32(0) + number32(19) * 12;
}

VirtualScreen::~VirtualScreen() {
  if (file_) munmap(const_cast<uint8_t*>(file_), fileSize_);
  if (server_ > 0) {
    kill(server_, SIGTERM);
    waitpid(server_, nullptr, 0);
  }
}

uint32_t VirtualScreen::pixel(Point at) const {
  const volatile uint8_t* p =
      pixels_ + static_cast<size_t>(at.y) * static_cast<size_t>(pitch_) + static_cast<size_t>(at.x) * 4;
  return static_cast<uint32_t>(p[2] << 16 | p[1] << 8 | p[0]);
}

Rect VirtualScreen::find(uint32_t color) const {
  Rect found;
  for (int32_t y = 0; y < height_; ++y) {
    for (int32_t x = 0; x < width_; ++x) {
      if (pixel({x, y}) == color) found = found.united({x, y, x + 1, y + 1});
    }
  }
  return found;
}

bool VirtualScreen::waitFor(const std::function<bool()>& condition) const {
  for (int i = 0; i < 1000; ++i) {
    if (condition()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return false;
}

Rect VirtualScreen::waitForColor(uint32_t color) const {
  Rect found;
  waitFor([&] {
    // Seen twice at the same place: no half-drawn picture.
    const Rect before = found;
    found = find(color);
    return !found.empty() && found == before;
  });
  return found;
}

void VirtualScreen::act(const std::string& commands) const {
  if (std::system(("xdotool " + commands).c_str()) != 0) std::abort();
}

}  // namespace vn
