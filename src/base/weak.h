// Scripts destroy objects in any order while tasks, windows and effects still use them. One owner keeps an object;
// everybody else holds a Weak reference, which reads null from the moment the object dies. Game thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

namespace vn {

// Base of every object that others may refer to weakly. Polymorphic, so that a reference can be cast by interface.
class Watched {
 public:
  struct Link {
    Watched* object;
    uint32_t handle = 0;  // the object's name in the HandleTable, 0 before scripts have seen it
  };

  Watched() = default;
  Watched(const Watched&) {}  // a copy is another object
  Watched& operator=(const Watched&) { return *this; }
  virtual ~Watched() {
    if (link_) link_->object = nullptr;
  }

  const std::shared_ptr<Link>& link() const {
    if (!link_) link_ = std::make_shared<Link>(Link{const_cast<Watched*>(this)});
    return link_;
  }

 private:
  mutable std::shared_ptr<Link> link_;
};

template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(std::nullptr_t) {}
  Weak(T* object) : object_(object) {
    if (object) link_ = static_cast<const Watched*>(object)->link();
  }
  T* get() const { return link_ && link_->object ? object_ : nullptr; }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return get() != nullptr; }
  bool operator==(const T* other) const { return get() == other; }
  // True when it referred to an object that has died since.
  bool lost() const { return link_ && !link_->object; }
  void reset() { *this = Weak(); }

 private:
  T* object_ = nullptr;
  std::shared_ptr<Watched::Link> link_;
};

}  // namespace vn
