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

// With all pixels that there are, as far as the graphics library can do that.
Bytes smallPicture(DibSurface& from, DibSurface& small) {
  constexpr uint8_t kOpaque = 255;
  if (ImageStretchBlt(small, &from, BlendMethod::kCopy, kSampleLinearFilter, kOpaque, false, nullptr, 0, 0, nullptr))
    small.BltScaled(&from, nullptr, 0, 0);
  Bytes pixels;
  for (int32_t y = 0; y < small.GetHeight(); ++y) {
    const uint8_t* row = small.GetRowPointer(y);
    for (int32_t x = 0; x < small.GetWidth(); ++x) pixels.insert(pixels.end(), row + 4 * x, row + 4 * x + 3);
  }
  return pixels;
}

}  // namespace

// --- Where slots lie.

std::string SaveSlots::pathOf(int32_t page, int32_t slot) const {
  char name[48];
  std::snprintf(name, sizeof(name), "DATA%02d%02d.SAV", page, slot);
  return game_.scripts.saveFolder + name;
}

int SaveSlots::SlotFilePath(std::string& path, int32_t page, int32_t slot) {
  FinishSaving();
  if (slot >= 0) return game_.files.FindFile(path, pathOf(page, slot)) == 0 ? 0 : 3;
  const Newest newest = newestOf(page);
  if (newest.slot < 0) return page == kAutomatic ? 1 : page == kQuick ? 2 : 3;
  path = newest.path;
  return 0;
}

// --- Writing.

std::string SaveSlots::textAt(Address address) const {
  ScriptMemory& memory = game_.world.memory;
  return memory.contains(address) ? std::string(memory.text(address)) : std::string();
}

std::optional<HostPath> SaveSlots::fileOf(const std::string& path) const {
  std::string full;
  if (!game_.files.paths().MakeFullPath(full, path)) return std::nullopt;
  return game_.files.paths().forWriting(full, Links::kFollow);
}

int SaveSlots::BeginSaving(int32_t page, int32_t slot) {
  constexpr int kNoMemory = 2, kNotWritten = 5, kNoState = 6;
  FinishSaving();
  auto writing = std::make_unique<Writing>();
  if (const int code = takePicture(writing->picture)) return code;
  const Size size = SaveHeader::kPicture;
  if (writing->small.Create(size.width, size.height, 32, kPlainSurface) != 0) return kNoMemory;
  SaveHeader header;
  const bool inScene = game_.scene && game_.scene->files.running();
  keepText(header.title, inScene ? std::string(game_.scene->state.title.view()) : textAt(title));
  if (game_.settings.config.textAsSaveComment) header.message = messageText();
  Bytes state;
  if (SerializeGameState(state, true) != 0) return kNoState;
  const uint32_t number = takeSlot(page, slot);
  const std::optional<HostPath> path = fileOf(pathOf(page, slot));
  if (!path) return kNotWritten;
  game_.files.disk().makeFolder(path->substr(0, path->rfind('/')));  // somebody may have deleted it
  std::vector<std::pair<HostPath, Bytes>> besides;
  for (KeptFile& file : game_.SystemFiles())
    if (const std::optional<HostPath> place = fileOf(file.path)) besides.emplace_back(*place, std::move(file.data));
  writing_ = std::move(writing);
  writing_->page = page;
  writing_->slot = slot;
  writing_->thread =
      Thread("save", [&own = *writing_, &disk = game_.files.disk(), path = *path, number, header = std::move(header),
                      state = std::move(state), besides = std::move(besides)]() mutable {
        header.picture = smallPicture(own.picture, own.small);
        own.written = replaceFile(disk, path, writeSaveFile(header, std::move(state), number), Links::kFollow);
        // Failures of these are told at the program's end, which writes them again.
        for (const auto& [place, data] : besides) replaceFile(disk, place, data, Links::kFollow);
        own.done = true;
      });
  return 0;
}

int SaveSlots::FinishSaving() {
  constexpr int kNotWritten = 5;
  const std::unique_ptr<Writing> writing = std::move(writing_);
  if (!writing) return 0;
  writing->thread.join();
  if (!writing->written) {
    failedPage_ = writing->page;
    logError(pathOf(writing->page, writing->slot) + " cannot be written");
    return kNotWritten;
  }
  if (failedPage_ == writing->page) failedPage_ = -1;
  noteSave(writing->page, writing->slot);
  return 0;
}

// A picture that was made for the background, or what stands on the stage.
int SaveSlots::takePicture(DibSurface& picture) const {
  constexpr int kNothing = 1, kNoMemory = 3;
  constexpr uint8_t kButId = 2;
  const bool inScene = game_.scene && game_.scene->files.running();
  StageCanvas* shown = inScene ? game_.scene->page(0) : game_.world.handles.find<StageCanvas>(canvas);
  if (!shown) {
    logError("Nothing is saved: no scene runs, and SetSaveCapture has named no canvas");
    return kNothing;
  }
  // A transition leads to the next page, which is the scene's.
  const ScreenTransition* transition = shown->GetTransition();
  if (transition && shown->GetApplyAtEnd() && transition->GetKind() <= kTransitionWhole) shown = shown->GetNextCanvas();
  if (!shown || !shown->GetStage()) {
    logError("Nothing is saved: the canvas has no stage whose picture could be kept");
    return kNothing;
  }

  const std::string name =
      inScene ? std::string(game_.scene->state.backgrounds[0].imageName.view()) : textAt(pictureName);
  std::string path;
  if (!name.empty() && game_.files.FindFileAnywhere(path, "SYS\\_" + GetFileNamePart(name, true)) <= 0 &&
      picture.LoadImage(game_.images, path, kPlainSurface) == 0)
    return 0;
  if (picture.Create(shown->GetWidth(), shown->GetHeight(), 32, kPlainSurface) != 0) return kNoMemory;
  const bool withWindows = !game_.settings.config.hideWindowsInSaves;
  shown->GetStage()->ComposeInto(&picture, kButId, kNotInSaves, withWindows);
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

int SaveSlots::readFile(const std::string& path, Bytes& state) {
  constexpr int kNoFile = 1;
  FinishSaving();
  MemoryBlock file;
  if (path.empty() || game_.files.LoadFile(path, heapBlocks(), file) != 0) return kNoFile;
  const int code = readGameState(file.bytes(), state);
  if (code != 0) logError(path + " is damaged, or no save of this game");
  return code;
}

int SaveSlots::CheckSlotFile(const std::string& path) {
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

int SaveSlots::ReadSlotInfo(SlotInfo& info, int32_t page, int32_t slot) {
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

int SaveSlots::GetSlotCaption(std::string& text, int32_t page, int32_t slot, Separator separator) {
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
  const std::optional<HostPath> host = fileOf(path);
  return host && replaceFile(game_.files.disk(), *host, file.data(), Links::kFollow) ? 0 : kNotWritten;
}

int SaveSlots::CopySlotFile(int32_t fromPage, int32_t fromSlot, int32_t toPage, int32_t toSlot) {
  constexpr int kNoSlot = 1, kFailed = 3;
  std::string from;
  if (SlotFilePath(from, fromPage, fromSlot) != 0) return kNoSlot;
  const std::string to = pathOf(toPage, toSlot);
  return CopyFileIfNewer(game_.files, {from, to}, CopyMode::kAlways, Links::kFollow) == 0 ? 0 : kFailed;
}

int SaveSlots::DeleteSlotFile(int32_t page, int32_t slot) {
  constexpr int kNoSlot = 1, kFailed = 2;
  std::string path;
  if (SlotFilePath(path, page, slot) != 0) return kNoSlot;
  const std::optional<HostPath> file = fileOf(path);
  return file && game_.files.disk().remove(*file) ? 0 : kFailed;
}

}  // namespace vn
