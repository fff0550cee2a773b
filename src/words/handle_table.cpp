/*
 * Hands out handles and finds the objects behind them. The handle is kept in the object's link,
 * which the entry shares, so asking again is a plain read, and the entry can still tell that its
 * object has died. Lookup goes by the index bits and then compares the whole handle, which is how
 * a reused entry turns away its former names.
 */
#include "words/handle_table.h"

namespace vn {

Handle HandleTable::handleOf(const Watched* object, Family family) {
  if (!object) return 0;
  const std::shared_ptr<Watched::Link>& link = object->link();
  if (link->handle) return link->handle;

  size_t index = entries_.size();
  if (index < 0x10000) {
    entries_.emplace_back().generation = static_cast<uint16_t>(generation_);
  } else {
    // All numbers have been given once: take the next one whose object has died, under a new generation.
    size_t tries = 0;
    while (entries_[sweepAt_].link->object && ++tries < entries_.size()) sweepAt_ = (sweepAt_ + 1) % entries_.size();
    // Every entry has a living object, so there is no handle to give; callers get 0, as for null.
    if (tries == entries_.size()) return 0;
    index = sweepAt_;
    sweepAt_ = (sweepAt_ + 1) % entries_.size();
    entries_[index].generation = (entries_[index].generation + 1) & 0x3FF;
  }
  Entry& entry = entries_[index];
  entry.link = link;
  // A kNode (3) of generation 5 at index 7 gets 0x4C050007.
  link->handle = 0x40000000 | static_cast<uint32_t>(family) << 26 | static_cast<uint32_t>(entry.generation) << 16 |
                 static_cast<uint32_t>(index);
  return link->handle;
}

const char* HandleTable::kindOf(Handle handle) {
  constexpr const char* kKinds[] = {"an image or canvas", "a display object", "a font", "a sprite",
                                    "a control",          "a task",           "a wipe", "an animation",
                                    "a strip of cells",   "a sound",          "a file"};
  const uint32_t family = handle >> 26 & 15;
  return family < std::size(kKinds) ? kKinds[family] : "something else";
}

Watched* HandleTable::object(Handle handle) const {
  const size_t index = handle & 0xFFFF;
  if (!isHandle(handle) || index >= entries_.size()) return nullptr;
  const Watched::Link& link = *entries_[index].link;
  return link.handle == handle ? link.object : nullptr;
}

}  // namespace vn
