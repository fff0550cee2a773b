#include "framework/priority_registry.h"

#include <algorithm>

#include "platform/log.h"

namespace vn {

RegistryMember::~RegistryMember() {
  if (registry_) registry_->Remove(this);
}

std::vector<PriorityRegistry::Entry>::iterator PriorityRegistry::find(const RegistryMember* member) {
  return std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) { return entry.member == member; });
}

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
  const auto entry = find(member);
  if (entry == entries_.end()) return;
  member->registry_ = nullptr;
  entries_.erase(entry);
}

void PriorityRegistry::RemovePriority(uint32_t priority) {
  std::erase_if(entries_, [&](const Entry& entry) {
    if (entry.priority != priority) return false;
    entry.member->registry_ = nullptr;
    return true;
  });
}

bool PriorityRegistry::setPriority(RegistryMember* member, uint32_t priority, bool onlyIfChanged, bool afterEqual) {
  const auto found = find(member);
  if (found == entries_.end() || (onlyIfChanged && found->priority == priority)) return false;
  Entry entry = *found;
  entries_.erase(found);
  entry.priority = priority;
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
  for (const Entry& entry : entries_) entry.member->registry_ = nullptr;
  entries_.clear();
}

template <class Work>
void PriorityRegistry::forEach(Work work) {
  std::vector<Weak<RegistryMember>> members;
  members.reserve(entries_.size());
  for (const Entry& entry : entries_) members.emplace_back(entry.member);
  for (const Weak<RegistryMember>& member : members) {
    if (member && member->registry_ == this && !work(*member)) return;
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
  int result = 0;
  forEach([&](RegistryMember& member) { return (result = member.Draw(target, area)) == 0; });
  if (result && !failed_) {
    logWarning("a display primitive cannot be drawn (" + std::to_string(result) + ") and hides those behind it");
  }
  failed_ = result != 0;
  return result;
}

}  // namespace vn
