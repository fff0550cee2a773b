// Arguments that a script may leave out at the end of a command. The first one that is missing is kLeftOut, and what
// lies behind it in memory was never meant for the command.
#pragma once

#include "words/args.h"

namespace vn {

class GivenArgs {
 public:
  // From number `first` on, at most `count`.
  GivenArgs(const Args& args, int first, int count) : args_(args), end_(first) {
    while (end_ < first + count && !args.leftOut(end_)) ++end_;
  }
  bool has(int i) const { return i < end_; }
  int32_t number(int i, int32_t otherwise) const { return has(i) ? args_.numberOr(i, otherwise) : otherwise; }
  bool flag(int i, bool otherwise) const { return has(i) ? args_.flag(i) : otherwise; }
  std::string_view text(int i) const { return has(i) ? args_.text(i) : std::string_view(); }
  Out out(int i) const { return has(i) ? args_.out(i) : Out(); }

 private:
  const Args& args_;
  int end_;
};

}  // namespace vn
