// The one log: what a maintainer of a game wants to know. Any thread may write; lines go to standard error and to
// whoever listens (the start-up log, a rehearsal's events). Text is code page 932.
#pragma once

#include <functional>
#include <string>

namespace vn {

enum class Level { kInfo, kWarning, kError };

void log(Level level, const std::string& line);
inline void logInfo(const std::string& line) { log(Level::kInfo, line); }
inline void logWarning(const std::string& line) { log(Level::kWarning, line); }
inline void logError(const std::string& line) { log(Level::kError, line); }
void logOnce(const std::string& line);  // a warning about what happens again and again
// An effect or transition whose plug-in is not here.
inline void logMissing(const std::string& name) { logOnce("there is no " + name); }

// While one lives, warnings and errors of its thread end with what it tells: who has asked for the file that is
// missing. The innermost counts, or the next one when it knows nothing; without a function nobody is asked.
class LogOrigin {
 public:
  using Function = std::function<std::string()>;
  explicit LogOrigin(Function tell);
  ~LogOrigin();
  LogOrigin(const LogOrigin&) = delete;

 private:
  friend void log(Level level, const std::string& line);
  const Function tell_;
  const LogOrigin* const outer_;
};

// Hears every line as long as it lives, from whichever thread writes it, one at a time. What it logs itself goes to
// standard error only.
class LogListener {
 public:
  using Function = std::function<void(Level, const std::string&)>;
  explicit LogListener(Function listen);
  ~LogListener();
  LogListener(const LogListener&) = delete;

 private:
  friend void log(Level level, const std::string& line);
  const Function listen_;
};

// "warning: " and its like, as they stand before a line.
const char* prefixOf(Level level);

}  // namespace vn
