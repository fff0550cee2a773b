// Other programs.
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>

#include "platform/host/system.h"

extern char** environ;

namespace vn {

namespace {

// Programs that nobody waits for any more are taken off the system's list when the next one starts.
void forget(pid_t program) {
  static std::mutex lock;
  static std::vector<pid_t> forgotten;
  const std::lock_guard hold(lock);
  if (program > 0) forgotten.push_back(program);
  std::erase_if(forgotten, [](pid_t each) { return waitpid(each, nullptr, WNOHANG) != 0; });
}

class StartedProgram : public ChildProcess {
 public:
  StartedProgram(pid_t id, int output) : id_(id), output_(output) {}
  ~StartedProgram() override {
    if (output_ >= 0) close(output_);
    if (running_) forget(id_);
  }
  bool running() override {
    if (running_ && waitpid(id_, nullptr, WNOHANG) != 0) {
      running_ = false;
      if (output_ < 0 || ioctl(output_, FIONREAD, &left_) != 0) left_ = 0;
    }
    return running_;
  }
  size_t read(std::span<uint8_t> target) override {
    if (output_ < 0) return 0;
    const size_t most = running_ ? target.size() : std::min(target.size(), static_cast<size_t>(left_));
    const ssize_t size = ::read(output_, target.data(), most);
    if (size <= 0) return 0;
    if (!running_) left_ -= static_cast<int>(size);
    return static_cast<size_t>(size);
  }

 private:
  const pid_t id_;
  const int output_;
  bool running_ = true;
  int left_ = 0;  // of its output, once it has ended: others that it started may go on printing for ever
};

}  // namespace

std::unique_ptr<ChildProcess> HostSystem::startProgram(const ProgramRequest& request) {
  forget(0);
  int pipe[2] = {-1, -1};
  if (request.captured && pipe2(pipe, O_CLOEXEC) != 0) return nullptr;
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  if (request.captured) posix_spawn_file_actions_adddup2(&actions, pipe[1], STDOUT_FILENO);
  if (!request.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, request.folder.c_str());
  // Signals mean to it what they mean to every program.
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t none, all;
  sigemptyset(&none);
  sigfillset(&all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

  std::vector<char*> words{const_cast<char*>(request.program.c_str())};
  for (const std::string& argument : request.arguments) words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);
  pid_t id = 0;
  const int code = posix_spawnp(&id, request.program.c_str(), &actions, &attributes, words.data(), environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&actions);
  if (pipe[1] >= 0) close(pipe[1]);
  if (code != 0) {
    if (pipe[0] >= 0) close(pipe[0]);
    return nullptr;
  }
  if (pipe[0] >= 0) {
    constexpr int kRoom = 1 << 20;  // between two looks at it the program need not wait
    fcntl(pipe[0], F_SETFL, O_NONBLOCK);
    fcntl(pipe[0], F_SETPIPE_SZ, kRoom);
  }
  return std::make_unique<StartedProgram>(id, pipe[0]);
}

void HostSystem::startScreenSaver() { startProgram({.program = "xdg-screensaver", .arguments = {"activate"}}); }

}  // namespace vn
