/*
 * Writes each line to stderr, up to a limit of repeats, and then hands it to the listeners. One
 * lock guards the shared state; the chain of origins belongs to its thread and needs none.
 */
#include "platform/log.h"

#include <cstdio>
#include <map>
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
  std::set<std::string> toldOnce;
  std::map<std::string, int> told;  // how often
};

// Never destroyed: the last objects of the program may still write.
Log& theLog() {
  static Log& log = *new Log;
  return log;
}

// What a script does wrong in every frame of a long evening must not fill the player's disk.
void print(Log& state, const std::string& line) {
  constexpr int kOften = 100;
  constexpr size_t kMostLines = 1000;
  // Clearing bounds the memory; lines silenced before may then appear again.
  if (state.told.size() > kMostLines) state.told.clear();
  const int times = ++state.told[line];
  if (times <= kOften) std::fprintf(stderr, "%s%s\n", line.c_str(), times == kOften ? " (told often enough)" : "");
}

thread_local const LogOrigin* innermost = nullptr;

}  // namespace

// Origins form a chain through outer_, so they must end in reverse order on the thread that made
// them.
LogOrigin::LogOrigin(Function tell) : tell_(std::move(tell)), outer_(std::exchange(innermost, this)) {}
LogOrigin::~LogOrigin() { innermost = outer_; }

const char* prefixOf(Level level) {
  static constexpr const char* kPrefixes[] = {"", "warning: ", "error: "};
  return kPrefixes[static_cast<int>(level)];
}

void log(Level level, const std::string& what) {
  std::string origin;
  const LogOrigin* asked = level == Level::kInfo ? nullptr : innermost;
  // From the innermost outwards to the first that has something to tell.
  for (; asked && asked->tell_ && origin.empty(); asked = asked->outer_) origin = asked->tell_();
  const std::string line = what + (origin.empty() ? "" : " (" + origin + ")");
  Log& state = theLog();
  ScopedHold hold(state.lock);
  print(state, prefixOf(level) + toUtf8(line));
  // The lock is held, so `telling` can be found set only when a listener itself logs: such a line
  // is printed but not told on, which could go round for ever.
  if (std::exchange(state.telling, true)) return;
  for (LogListener* listener : state.listeners) listener->listen_(level, line);
  state.telling = false;
}

void logOnce(const std::string& line) {
  Log& state = theLog();
  ScopedHold hold(state.lock);
  if (state.toldOnce.insert(line).second) logWarning(line);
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
