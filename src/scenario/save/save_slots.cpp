#include "scenario/save/save_slots.h"

#include <cstdio>

#include "base/text.h"
#include "display/images/library_operations.h"
#include "framework/settings.h"
#include "objects/compositor/stage_canvas.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "resources/file_object.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {

namespace {

// The slots of a page that are chosen by themselves.
struct Ring {
  int32_t first, last;
  uint8_t AppConfig::*next;
};
constexpr Ring kAutomaticRing{0, 9, &AppConfig::autoSaveNext}, kQuickRing{5, 9, &AppConfig::quickSaveNext};
const Ring* ringOf(int32_t page) {
  return page == SaveSlots::kAutomatic ? &kAutomaticRing : page == SaveSlots::kQuick ? &kQuickRing : nullptr;
}

// With all pixels that there are, as far as the graphics library can do that.
void shrink(DibSurface& from, DibSurface& to) {
  constexpr uint8_t kOpaque = 255;
  if (ImageStretchBlt(to, &from, BlendMethod::kCopy, kSampleLinearFilter, kOpaque, false, nullptr, 0, 0, nullptr) != 0)
    to.BltScaled(&from, nullptr, 0, 0);
}

}  // namespace

// --- Where slots lie.

std::string SaveSlots::pathOf(int32_t page, int32_t slot) const {
  char name[48];
  std::snprintf(name, sizeof(name), "DATA%02d%02d.SAV", page, slot);
  return game_.scripts.saveFolder + name;
}

int SaveSlots::SlotFilePath(std::string& path, int32_t page, int32_t slot) const {
  const auto exists = [&](int32_t number) { return game_.files.FindFile(path, pathOf(page, number)) == 0; };
  if (slot >= 0) return exists(slot) ? 0 : 3;
  const Ring* ring = ringOf(page);
  if (!ring) return 3;
  int32_t newest = game_.settings.config.*ring->next;
  for (int32_t tries = ring->first; tries <= ring->last; ++tries) {
    if (--newest < ring->first || newest > ring->last) newest = ring->last;
    if (exists(newest)) return 0;
  }
  return page == kAutomatic ? 1 : 2;
}

// Used up also by a save that fails: the next one then tries another file.
int32_t SaveSlots::nextSlot(int32_t page) {
  const Ring* ring = ringOf(page);
  if (!ring) return 0;
  uint8_t& next = game_.settings.config.*ring->next;
  if (next < ring->first || next > ring->last) next = static_cast<uint8_t>(ring->first);
  const int32_t slot = next;
  next = static_cast<uint8_t>(slot == ring->last ? ring->first : slot + 1);
  return slot;
}

// --- Writing.

std::string SaveSlots::textAt(Address address) const {
  ScriptMemory& memory = game_.world.memory;
  return memory.contains(address) ? std::string(memory.text(address)) : std::string();
}

bool SaveSlots::write(const std::string& path, ByteView data) const {
  FileObject file(game_.files);
  if (file.Create(path, true) != 0) return false;
  file.Write(asText(data));
  return file.Close() == 0;
}

int SaveSlots::SaveSlotFile(int32_t page, int32_t slot) {
  constexpr int kNotWritten = 5, kNoState = 6;
  SaveHeader header;
  if (const int code = takePicture(header.picture)) return code;
  const bool inScene = game_.scene && game_.scene->files.running();
  header.title = inScene ? game_.scene->state.title.view() : std::string_view(textAt(title));
  AppConfig& config = game_.settings.config;
  if (config.textAsSaveComment) header.message = messageText();
  Bytes state;
  if (SerializeGameState(state, true) != 0) return kNoState;
  if (slot < 0) slot = nextSlot(page);

  if (!write(pathOf(page, slot), writeSaveFile(header, std::move(state)))) return kNotWritten;
  config.hasSaved = 1;
  if (page == kAutomatic) config.lastAutoSave = static_cast<uint8_t>(slot);
  if (page == kQuick && slot >= kQuickRing.first) config.lastQuickSave = static_cast<uint8_t>(slot);
  return 0;
}

// A picture that was made for the background, or what stands on the stage.
int SaveSlots::takePicture(Bytes& pixels) const {
  constexpr int kNothing = 1, kNoMemory = 2, kNoCopy = 3;
  const bool inScene = game_.scene && game_.scene->files.running();
  StageCanvas* shown = inScene ? game_.scene->page(0) : game_.world.handles.find<StageCanvas>(canvas);
  if (!shown) return kNothing;
  // A transition leads to the next page, which is the scene's.
  const ScreenTransition* transition = shown->GetTransition();
  if (transition && shown->GetApplyAtEnd() && transition->GetKind() <= kTransitionWhole) shown = shown->GetNextCanvas();
  if (!shown || !shown->GetStage()) return kNothing;

  const std::string name =
      inScene ? std::string(game_.scene->state.backgrounds[0].imageName.view()) : textAt(pictureName);
  DibSurface small, copy;
  std::string path;
  const bool prepared = !name.empty() &&
                        game_.files.FindFileAnywhere(path, "SYS\\_" + GetFileNamePart(name, true)) <= 0 &&
                        small.LoadImage(game_.images, path, kPlainSurface) == 0;
  DibSurface* whole = &small;
  if (!prepared) {
    constexpr uint8_t kButId = 2;
    if (copy.Create(shown->GetWidth(), shown->GetHeight(), 32, kPlainSurface) != 0) return kNoCopy;
    const bool withWindows = game_.settings.config.composeOpaque == 0;
    shown->GetStage()->ComposeInto(&copy, kButId, kNotInSaves, withWindows);
    whole = &copy;
  }
  const Size size = SaveHeader::kPicture;
  DibSurface slot;
  if (slot.Create(size.width, size.height, 32, kPlainSurface) != 0) return kNoMemory;
  shrink(*whole, slot);
  for (int32_t y = 0; y < size.height; ++y) {
    const uint8_t* row = slot.GetRowPointer(y);
    for (int32_t x = 0; x < size.width; ++x) pixels.insert(pixels.end(), row + 4 * x, row + 4 * x + 3);
  }
  return 0;
}

// What stands on the screen now, with the speaker in brackets.
std::string SaveSlots::messageText() const {
  if (game_.scene && game_.scene->files.running()) return game_.scene->GetSaveMessageText();
  ScriptMemory& memory = game_.world.memory;
  TextDrawer& messages = game_.textDrawer;
  if (!memory.contains(messageSwitch, 4) || memory.word(messageSwitch) == 0 || !messages.hasText()) return {};
  const int32_t shown = messages.storedTextIndex(), newest = messages.storedTextCount() - 1;
  if (shown < newest) messages.ShowNewestStoredText();
  const std::string text = messages.GetPlainText(true), speaker = messages.GetNameField(1).value_or("");
  if (shown < newest) messages.ShowStoredTextClamped(shown);
  return text.empty() || speaker.empty() ? text : sjis("【") + speaker + sjis("】\r\n") + text;
}

// --- Reading.

int SaveSlots::readFile(const std::string& path, Bytes& state) const {
  constexpr int kNoFile = 1;
  MemoryBlock file;
  if (path.empty() || game_.files.LoadFile(path, heapBlocks(), file) != 0) return kNoFile;
  const int code = readGameState(file.bytes(), state);
  if (code != 0) logError(path + " is damaged, or no save of this game");
  return code;
}

int SaveSlots::CheckSlotFile(const std::string& path) const {
  constexpr int kDoesNotFit = 4;
  Bytes state;
  if (const int code = readFile(path, state)) return code;
  return CheckGameState(state) ? kDoesNotFit : 0;
}

int SaveSlots::LoadSlotFile(int32_t page, int32_t slot) {
  constexpr int kNoSlot = -1, kDoesNotFit = 4;
  std::string path = pendingFile;
  if (page >= 0 && SlotFilePath(path, page, slot) != 0) return kNoSlot;
  if (game_.scene && game_.scene->running()) {
    const int code = CheckSlotFile(path);
    if (code == 0) pendingFile = path;
    return code;
  }
  Bytes state;
  if (const int code = readFile(path, state)) return code;
  return RestoreGameState(state) ? kDoesNotFit : 0;
}

// --- What lists of slots show.

std::string SaveSlots::dateOf(const std::string& path) const {
  static constexpr const char* kDays[] = {"日", "月", "火", "水", "木", "金", "土"};
  CalendarTime time;
  GetFileWriteTime(game_.files, path, time);
  char text[48];
  std::snprintf(text, sizeof(text), "%04d/%02d/%02d(%s) %02d:%02d", time.year, time.month, time.day,
                sjis(kDays[time.weekday % 7]).c_str(), time.hour, time.minute);
  return text;
}

int SaveSlots::ReadSlotInfo(SlotInfo& info, int32_t page, int32_t slot) const {
  constexpr int kNoSlot = -1, kUnreadable = 2, kNoSave = 3;
  std::string path;
  if (SlotFilePath(path, page, slot) != 0) return kNoSlot;
  FileObject file(game_.files);
  if (file.OpenStream(path) != 0) return kUnreadable;
  Bytes bytes(SaveHeader::kBytes);
  bytes.resize(file.Read(bytes.data(), static_cast<uint32_t>(bytes.size())));
  ByteReader from(bytes);
  if (info.header.read(from) != 0) return kNoSave;
  info.date = dateOf(path);
  return 0;
}

int SaveSlots::GetSlotCaption(std::string& text, int32_t page, int32_t slot, Separator separator) const {
  SlotInfo info;
  if (const int code = ReadSlotInfo(info, page, slot)) return code;
  const char* const between = separator == Separator::kBlank ? " " : separator == Separator::kLine ? "\n" : "\r\n";
  text = sjis("『") + std::string(info.header.title.view()) + sjis("』") + between + sjis("【記録日時 ") + info.date +
         sjis("】");
  return 0;
}

// --- Changing slots.

int SaveSlots::WriteSlotMessage(int32_t page, int32_t slot, std::string_view text) {
  constexpr int kNoSlot = -1, kNotWritten = 1, kNoSave = 2;
  std::string path;
  if (SlotFilePath(path, page, slot) != 0) return kNoSlot;
  MemoryBlock old;
  if (game_.files.LoadFile(path, heapBlocks(), old) != 0) return kNotWritten;
  ByteReader from(old.bytes());
  SaveHeader header;
  if (header.read(from) != 0) return kNoSave;
  header.message = text;
  ByteWriter file;
  header.write(file);
  file.bytes(from.bytes(from.left()));
  return write(path, file.data()) ? 0 : kNotWritten;
}

int SaveSlots::CopySlotFile(int32_t fromPage, int32_t fromSlot, int32_t toPage, int32_t toSlot) {
  constexpr int kNoSlot = 1, kFailed = 3;
  std::string from;
  if (SlotFilePath(from, fromPage, fromSlot) != 0) return kNoSlot;
  const std::string to = pathOf(toPage, toSlot);
  return CopyFileIfNewer(game_.files, {from, to}, CopyMode::kAlways) == 0 ? 0 : kFailed;
}

int SaveSlots::DeleteSlotFile(int32_t page, int32_t slot) {
  constexpr int kNoSlot = 1, kFailed = 2;
  std::string path;
  if (SlotFilePath(path, page, slot) != 0) return kNoSlot;
  const std::optional<HostPath> file = game_.files.paths().forWriting(path);
  return file && game_.files.disk().remove(*file) ? 0 : kFailed;
}

}  // namespace vn
