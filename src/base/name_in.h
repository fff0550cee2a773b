// A name out of one of the tables that number the operations of stored scripts and scenes. The compiler refuses names
// that are not there.
#pragma once

#include <string_view>

namespace vn {

template <const auto& kNames>  // an array of texts; the number of a name is its place, and a name may have several
class NameIn {
 public:
  consteval NameIn(const char* name) : name_(name) {
    for (const std::string_view each : kNames)
      if (each == name_) return;
    throw "there is no such name";
  }
  template <class Work>
  void forEachNumber(Work work) const {
    for (int number = 0; number < static_cast<int>(kNames.size()); ++number)
      if (kNames[number] == name_) work(number);
  }

 private:
  std::string_view name_;
};

}  // namespace vn
