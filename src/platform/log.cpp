#include "platform/log.h"

#include <cstdio>
#include <set>
#include <utility>

#include "platform/encoding.h"
#include "platform/threads.h"

namespace vn {

namespace {

struct Log {
  Lock lock;
  LogListener listener;
  bool telling = false;  // what the listener itself logs goes to standard error only
  std::set<std::string> missing;
};

// Never destroyed: the last objects of the program may still write.
Log& theLog() {
  static Log& log = *new Log;
  return log;
}

}  // namespace

void log(Level level, const std::string& line) {
  static constexpr const char* kPrefixes[] = {"", "warning: ", "error: "};
  Log& state = theLog();
  ScopedHold hold(state.lock);
  std::fprintf(stderr, "%s%s\n", kPrefixes[static_cast<int>(level)], toUtf8(line).c_str());
  if (!state.listener || std::exchange(state.telling, true)) return;
  state.listener(level, line);
  state.telling = false;
}

void logMissing(const std::string& name) {
  Log& state = theLog();
  ScopedHold hold(state.lock);
  if (state.missing.insert(name).second) logWarning("not there yet: " + name);
}

void setLogListener(LogListener listener) {
  Log& state = theLog();
  ScopedHold hold(state.lock);
  state.listener = std::move(listener);
}

}  // namespace vn
