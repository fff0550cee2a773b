// While it lives, no file can grow beyond so many bytes.
#pragma once

#include <sys/resource.h>

#include <csignal>

namespace vn {

class FullDisk {
 public:
  explicit FullDisk(rlim_t size) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &old_);
    const rlimit limit{size, old_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &old_); }
  FullDisk(const FullDisk&) = delete;

 private:
  rlimit old_{};
};

}  // namespace vn
