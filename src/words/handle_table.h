// Gives every object that scripts see one 32-bit name for its life. A handle is 01 | family (4 bits) | generation (10)
// | index (16): always positive, never small, never an address. The entry dies with its object, whoever deletes it; a
// stale or foreign handle is "none".
#pragma once

#include <cstdint>
#include <vector>

#include "base/weak.h"

namespace vn {

using Handle = uint32_t;

enum class Family : uint8_t {
  kImage,
  kPrimitive,
  kFont,
  kNode,
  kControl,
  kTask,
  kWipe,
  kImageSet,
  kRecord,
  kSound,
  kFile,
  kStage
};

class HandleTable {
 public:
  // Saved variables hold handles of earlier runs. So that they do not name a new object by chance, the first generation
  // differs from run to run.
  explicit HandleTable(uint32_t firstGeneration) : generation_(firstGeneration & 0x3FF) {}

  // The object's handle, made on first request; 0 for null.
  Handle handleOf(const Watched* object, Family family);

  // The living object of that name as a T, or null.
  template <class T>
  T* find(Handle handle) const {
    return dynamic_cast<T*>(object(handle));
  }
  Watched* object(Handle handle) const;
  static bool isHandle(uint32_t word) { return word >= 0x40000000 && word < 0x80000000; }
  static const char* kindOf(Handle handle);  // "an image"

 private:
  struct Entry {
    uint16_t generation = 0;
    std::shared_ptr<Watched::Link> link;
  };
  uint32_t generation_;
  std::vector<Entry> entries_;
  size_t sweepAt_ = 0;
};

}  // namespace vn
