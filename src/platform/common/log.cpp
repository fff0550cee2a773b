#include "platform/log.h"

#include <cstdio>
#include <set>
#include <utility>
#include <vector>

#include "platform/encoding.h"
#include "platform/threads.h"

namespace vn {

namespace {

struct Log {
  Lock lock;
  std::vector<LogListener*> listeners;
  bool telling = false;
  std::set<std::string> missing;
};

// Never destroyed: the last objects of the program may still write.
Log& theLog() {
  static Log& log = *new Log;
  return log;
}

thread_local const LogOrigin* innermost = nullptr;

}  // namespace

LogOrigin::LogOrigin(Function tell) : tell_(std::move(tell)), outer_(std::exchange(innermost, this)) {}
LogOrigin::~LogOrigin() { innermost = outer_; }

const char* prefixOf(Level level) {
  static constexpr const char* kPrefixes[] = {"", "warning: ", "error: "};
  return kPrefixes[static_cast<int>(level)];
}

void log(Level level, const std::string& what) {
  const std::string line = what + (innermost && level != Level::kInfo ? " (" + innermost->tell_() + ")" : "");
  Log& state = theLog();
  ScopedHold hold(state.lock);
  std::fprintf(stderr, "%s%s\n", prefixOf(level), toUtf8(line).c_str());
  if (std::exchange(state.telling, true)) return;
  for (LogListener* listener : state.listeners) listener->listen_(level, line);
  state.telling = false;
}

void logMissing(const std::string& name) {
  Log& state = theLog();
  ScopedHold hold(state.lock);
  if (state.missing.insert(name).second) logWarning("there is no " + name);
}

LogListener::LogListener(Function listen) : listen_(std::move(listen)) {
  ScopedHold hold(theLog().lock);
  theLog().listeners.push_back(this);
}

LogListener::~LogListener() {
  ScopedHold hold(theLog().lock);
  std::erase(theLog().listeners, this);
}

}  // namespace vn
