#include "objects/compositor/draw_list.h"

#include <algorithm>

#include "objects/compositor/draw_stage.h"

namespace vn {

namespace {

constexpr int32_t kAny = -1;
bool matches(int32_t wanted, int32_t value, bool invert) { return wanted == kAny || (wanted == value) != invert; }

}  // namespace

const DrawListEntry* DrawList::find(const DrawNode* node) const {
  if (!node || node->list_ != this) return nullptr;
  const auto found =
      std::find_if(entries_.begin(), entries_.end(), [&](const DrawListEntry& entry) { return entry.node == node; });
  return found == entries_.end() ? nullptr : &*found;
}

void DrawList::place(const DrawListEntry& entry, bool behind) {
  const auto at = std::find_if(entries_.begin(), entries_.end(), [&](const DrawListEntry& other) {
    return behind ? other.priority > entry.priority : other.priority >= entry.priority;
  });
  entry.node->SetDirty(true);
  entries_.insert(at, entry);
}

int DrawList::insert(DrawNode* node, uint32_t priority, int32_t userValue, bool behind) {
  if (!node) return 1;
  if (node->list_) return 2;
  node->list_ = this;
  place({node, priority, userValue, {}}, behind);
  return 0;
}

int DrawList::Insert(DrawNode* node, uint32_t priority, int32_t userValue) {
  return insert(node, priority, userValue, false);
}

int DrawList::InsertAfterEqual(DrawNode* node, uint32_t priority, int32_t userValue) {
  return insert(node, priority, userValue, true);
}

bool DrawList::setPriority(DrawNode* node, uint32_t priority, bool keepIfSame, bool behind) {
  const DrawListEntry* found = find(node);
  if (!found) return false;
  if (keepIfSame && found->priority == priority) return true;
  DrawListEntry entry = *found;
  entries_.erase(entries_.begin() + (found - entries_.data()));
  entry.priority = priority;
  place(entry, behind);
  return true;
}

bool DrawList::SetPriority(DrawNode* node, uint32_t priority, bool keepIfSame) {
  return setPriority(node, priority, keepIfSame, false);
}

bool DrawList::SetPriorityAfterEqual(DrawNode* node, uint32_t priority, bool keepIfSame) {
  return setPriority(node, priority, keepIfSame, true);
}

template <class Test>
void DrawList::removeIf(Test test) {
  std::erase_if(entries_, [&](DrawListEntry& entry) {
    if (!test(entry)) return false;
    if (stage_ && entry.lastRect) stage_->AddDirtyRect(*entry.lastRect);
    entry.node->list_ = nullptr;
    return true;
  });
}

bool DrawList::Remove(DrawNode* node) {
  if (!find(node)) return false;
  removeIf([&](const DrawListEntry& entry) { return entry.node == node; });
  return true;
}

void DrawList::RemovePriority(uint32_t priority, bool invert) {
  removeIf([&](const DrawListEntry& entry) { return (entry.priority == priority) != invert; });
}

void DrawList::RemoveWhere(int32_t userValue, int32_t nodeId, bool invert) {
  removeIf([&](const DrawListEntry& entry) {
    return matches(userValue, entry.userValue, invert) && matches(nodeId, entry.node->id, invert);
  });
}

void DrawList::SetVisibleWhere(bool visible, int32_t priority, int32_t userValue, int32_t nodeId, bool invert) {
  if (invert && priority == kAny && userValue == kAny && nodeId == kAny) return;  // none differs from any
  for (const DrawListEntry& entry : entries_) {
    if (matches(priority, static_cast<int32_t>(entry.priority), invert) &&
        matches(userValue, entry.userValue, invert) && matches(nodeId, entry.node->id, invert)) {
      entry.node->SetVisible(visible);
    }
  }
}

void DrawList::Clear() {
  for (const DrawListEntry& entry : entries_) entry.node->list_ = nullptr;
  entries_.clear();
}

bool DrawList::Invalidate(const Rect& rect) { return stage_ && stage_->Invalidate(&rect); }

}  // namespace vn
