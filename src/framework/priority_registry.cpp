/*
 * Keeps display members sorted by priority, draws them in that order and collects the rectangles
 * that have changed. Entry and member point at each other: add sets the member's registry_, and
 * removal goes through removeIf, which clears it, so a member is in one registry at most.
 * TakeChanges compares where each member stands with where it stood at the last call, and passes
 * on the places of those that have left.
 */
#include "framework/priority_registry.h"

#include <algorithm>
#include <utility>

#include "platform/log.h"

namespace vn {

RegistryMember::~RegistryMember() {
  // The derived part is already gone here, so removal may touch only the base's own fields and
  // call no virtual method.
  if (registry_) registry_->Remove(this);
}

bool RegistryMember::SetSizeAndPosition(int32_t width, int32_t height, int32_t x, int32_t y) {
  const bool sized = SetSize(width, height);
  // SetPosition stands first so that it is always called; behind a true `sized` it would be
  // skipped.
  return SetPosition(x, y) || sized;
}

bool RegistryMember::MoveBy(int32_t dx, int32_t dy) {
  return SetPosition(clampTo32(int64_t{GetX()} + dx), clampTo32(int64_t{GetY()} + dy));
}

bool RegistryMember::Intersects(const RegistryMember& other) const {
  Rect own, others;
  return GetBounds(own) && other.GetBounds(others) && !own.intersected(others).empty();
}

Rect RegistryMember::place() const {
  Rect bounds;
  return GetBounds(bounds) ? bounds : Rect{};
}

void RegistryMember::addNews(uint32_t, std::vector<Rect>& places) { places.push_back(shown_); }

void RegistryMember::TakeChanges(uint32_t frame, std::vector<Rect>& places) {
  const Rect before = shown_;
  shown_ = visible_ ? place() : Rect{};
  // The news is added on trial. If the member was touched or has moved, it is cut off again, as
  // the old and new places cover it; addNews must therefore only append. Either of those two
  // places can be empty, as the old one is on first showing.
  const size_t count = places.size();
  if (!shown_.empty()) addNews(frame, places);
  if (!touched_ && shown_ == before) return;
  places.resize(count);
  places.push_back(before);
  places.push_back(shown_);
  touched_ = false;
}

std::vector<PriorityRegistry::Entry>::iterator PriorityRegistry::find(const RegistryMember* member) {
  return std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) { return entry.member == member; });
}

// Priorities fall along the list. With 30, 20, 10 and a new 20, afterEqual stops at the 10 and
// puts it third; otherwise it stops at the 20 and becomes second.
void PriorityRegistry::insert(const Entry& entry, bool afterEqual) {
  const auto place = std::find_if(entries_.begin(), entries_.end(), [&](const Entry& other) {
    return afterEqual ? other.priority < entry.priority : other.priority <= entry.priority;
  });
  entries_.insert(place, entry);
}

int PriorityRegistry::add(RegistryMember* member, uint32_t priority, uint8_t tag, bool afterEqual) {
  if (!member) return 1;
  if (member->registry_) return 2;
  member->registry_ = this;
  insert({member, priority, tag}, afterEqual);
  return 0;
}

int PriorityRegistry::AddAfterEqual(RegistryMember* member, uint32_t priority, uint8_t tag) {
  return add(member, priority, tag, true);
}

int PriorityRegistry::AddBeforeEqual(RegistryMember* member, uint32_t priority, uint8_t tag) {
  return add(member, priority, tag, false);
}

void PriorityRegistry::Remove(RegistryMember* member) {
  removeIf([&](const Entry& entry) { return entry.member == member; });
}

template <class Test>
void PriorityRegistry::removeIf(Test test) {
  std::erase_if(entries_, [&](const Entry& entry) {
    if (!test(entry)) return false;
    entry.member->registry_ = nullptr;
    // The registry takes over the place, so that the next TakeChanges still reports it; the member
    // starts with none if it is added again.
    const Rect place = std::exchange(entry.member->shown_, Rect{});
    if (!place.empty()) left_.push_back(place);
    return true;
  });
}

void PriorityRegistry::RemovePriority(uint32_t priority) {
  removeIf([&](const Entry& entry) { return entry.priority == priority; });
}

void PriorityRegistry::RemoveTag(uint8_t tag) {
  removeIf([&](const Entry& entry) { return entry.tag == tag; });
}

bool PriorityRegistry::setPriority(RegistryMember* member, uint32_t priority, bool onlyIfChanged, bool afterEqual) {
  const auto found = find(member);
  if (found == entries_.end() || (onlyIfChanged && found->priority == priority)) return false;
  Entry entry = *found;
  entries_.erase(found);
  entry.priority = priority;
  // It may now be covered by other members or cover them, so its place has to be drawn again
  // although it has not moved.
  entry.member->touch();
  insert(entry, afterEqual);
  return true;
}

bool PriorityRegistry::SetPriorityAfterEqual(RegistryMember* member, uint32_t priority, bool onlyIfChanged) {
  return setPriority(member, priority, onlyIfChanged, true);
}

bool PriorityRegistry::SetPriorityBeforeEqual(RegistryMember* member, uint32_t priority, bool onlyIfChanged) {
  return setPriority(member, priority, onlyIfChanged, false);
}

void PriorityRegistry::Clear() {
  removeIf([](const Entry&) { return true; });
}

template <class Work>
void PriorityRegistry::forEach(Work work) {
  // Goes through a copy of weak references, since the calls can change entries_. A member that has
  // died or left this registry by its turn is passed over, and one added meanwhile is not called
  // in this round.
  std::vector<Weak<RegistryMember>> members;
  members.reserve(entries_.size());
  for (const Entry& entry : entries_) members.emplace_back(entry.member);
  for (const Weak<RegistryMember>& member : members) {
    if (member && member->registry_ == this) work(*member);
  }
}

void PriorityRegistry::CallAll(bool visible, uint32_t priority, int32_t tag) {
  for (const Entry& entry : entries_) {
    if ((priority == kAnyPriority || entry.priority == priority) && (tag == kAnyTag || entry.tag == tag)) {
      entry.member->SetVisible(visible);
    }
  }
}

int PriorityRegistry::DrawAll(PixelSurface& target, const Rect& area) {
  int first = 0;
  forEach([&](RegistryMember& member) {
    const int result = member.Draw(target, area);
    if (first == 0) first = result;
  });
  // Warns at the first failing pass of a row; a pass without failure makes the next one be logged
  // again.
  if (first && !failed_) logWarning("a display primitive cannot be drawn (" + std::to_string(first) + ")");
  failed_ = first != 0;
  return first;
}

void PriorityRegistry::TakeChanges(uint32_t frame, std::vector<Rect>& places) {
  places.insert(places.end(), left_.begin(), left_.end());
  // Emptied before the members are called, so the place of one that leaves during the walk is kept
  // for the next call.
  left_.clear();
  forEach([&](RegistryMember& member) { member.TakeChanges(frame, places); });
}

}  // namespace vn
