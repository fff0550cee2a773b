// Objects of one kind that scripts make and hold by handle. They live until a script deletes them or the game ends;
// Game owns one list for each kind.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "words/args.h"

namespace vn {

template <class T>
class ScriptObjects {
 public:
  ScriptObjects(HandleTable& handles, Family family) : handles_(handles), family_(family) {}

  Handle Create(std::unique_ptr<T> object) {
    objects_.push_back(std::move(object));
    return handles_.handleOf(objects_.back().get(), family_);
  }
  // 0; 1 null; 2 not in this list.
  int Remove(const T* object) {
    if (!object) return 1;
    const auto found =
        std::find_if(objects_.begin(), objects_.end(), [&](const auto& each) { return each.get() == object; });
    if (found == objects_.end()) return 2;
    objects_.erase(found);
    return 0;
  }
  // As scripts do it: `variable` holds the handle, and 0 once the object is gone. A stale handle counts as not listed.
  int Remove(const Out& variable) {
    if (!variable || variable.get() == 0) return 1;
    const T* object = handles_.find<T>(static_cast<Handle>(variable.get()));
    const int code = object ? Remove(object) : 2;
    if (code == 0) variable.set(0);
    return code;
  }
  template <class Test>
  void RemoveIf(Test test) {
    std::erase_if(objects_, [&](const auto& object) { return test(*object); });
  }
  void Clear() { objects_.clear(); }
  auto begin() const { return objects_.begin(); }  // in the order in which they were made
  auto end() const { return objects_.end(); }
  size_t size() const { return objects_.size(); }

 private:
  HandleTable& handles_;
  Family family_;
  std::vector<std::unique_ptr<T>> objects_;
};

}  // namespace vn
