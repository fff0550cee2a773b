// Which slot of a ring is the newest, and which one is written next. The saves tell it themselves, by their numbers:
// the settings, which count along, are written only at the program's orderly end.
#include "framework/settings.h"
#include "resources/file_object.h"
#include "scenario/engine/game.h"
#include "scenario/save/save_slots.h"

namespace vn {

namespace {

// The slots of a page that are chosen by themselves.
struct Ring {
  int32_t page, first, last;
  uint8_t AppConfig::*next;
  uint8_t AppConfig::*newest;

  bool holds(int32_t slot) const { return slot >= first && slot <= last; }
  int32_t behind(int32_t slot) const { return slot >= first && slot < last ? slot + 1 : first; }
  int32_t before(int32_t slot) const { return slot > first && slot <= last ? slot - 1 : last; }
};
constexpr Ring kRings[] = {
    {SaveSlots::kAutomatic, 0, 9, &AppConfig::autoSaveNext, &AppConfig::lastAutoSave},
    {SaveSlots::kQuick, 5, 9, &AppConfig::quickSaveNext, &AppConfig::lastQuickSave},
};

const Ring* ringOf(int32_t page) {
  for (const Ring& ring : kRings)
    if (ring.page == page) return &ring;
  return nullptr;
}

}  // namespace

uint32_t SaveSlots::numberOf(const std::string& path) const {
  FileObject file(game_.files);
  Bytes end(kSaveNumberBytes);
  if (file.OpenStream(path) != 0 || file.SeekEnd(kSaveNumberBytes) != 0) return 0;
  end.resize(file.Read(end.data(), kSaveNumberBytes));
  return readSaveNumber(end);
}

// Saves without a number are older than all others. Among them the time of writing counts, except between files that
// have been copied together: there the counter of the settings does.
SaveSlots::Newest SaveSlots::newestOf(int32_t page) const {
  constexpr uint64_t kTogether = 100'000'000;  // ten seconds: who loses them has lost nothing
  Newest newest;
  const Ring* ring = ringOf(page);
  if (!ring) return newest;
  int32_t slot = game_.settings.config.*ring->next;
  for (int32_t left = ring->last - ring->first; left >= 0; --left) {
    slot = ring->before(slot);
    Newest found{.slot = slot, .number = 0, .written = {}, .path = {}};
    FileFacts facts;
    if (game_.files.FindFile(found.path, pathOf(page, slot), &facts) != 0) continue;
    found.number = numberOf(found.path);
    found.written = facts.written;
    const bool newer = found.number != newest.number ? found.number > newest.number
                                                     : found.written.ticks > newest.written.ticks + kTogether;
    if (newest.slot < 0 || newer) newest = std::move(found);
  }
  return newest;
}

// Chooses the slot when it is below 0; answers the number that the save gets. A save that fails uses its slot up: the
// next one then tries another file.
uint32_t SaveSlots::takeSlot(int32_t page, int32_t& slot) {
  const Ring* ring = ringOf(page);
  if (!ring) slot = std::max(slot, 0);
  if (!ring || (slot >= 0 && !ring->holds(slot))) return 0;
  const Newest newest = newestOf(page);
  uint8_t& next = game_.settings.config.*ring->next;
  if (slot < 0) {
    const bool counts = newest.slot < 0 || failedPage_ == page;
    slot = !counts ? ring->behind(newest.slot) : ring->holds(next) ? next : ring->first;
  }
  next = static_cast<uint8_t>(ring->behind(slot));
  return newest.number + 1;
}

void SaveSlots::noteSave(int32_t page, int32_t slot) {
  AppConfig& config = game_.settings.config;
  config.hasSaved = 1;
  if (const Ring* ring = ringOf(page); ring && ring->holds(slot)) config.*ring->newest = static_cast<uint8_t>(slot);
}

void SaveSlots::ReadRings() {
  AppConfig& config = game_.settings.config;
  std::string path;
  if (game_.files.FindFile(path, game_.scripts.saveFolder + "DATA????.SAV") == 0) config.hasSaved = 1;
  for (const Ring& ring : kRings) {
    const Newest newest = newestOf(ring.page);
    if (newest.slot < 0) continue;
    noteSave(ring.page, newest.slot);
    config.*ring.next = static_cast<uint8_t>(ring.behind(newest.slot));
  }
}

}  // namespace vn
