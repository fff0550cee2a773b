#include "scenario/nvs/tob_file.h"

#include <algorithm>
#include <set>
#include <span>

#include "base/text.h"
#include "platform/log.h"
#include "scenario/engine/game.h"

namespace vn {

TobFile::TobFile(Game& game) : flags(game.files), game_(game) {}

void TobFile::SetFolder(std::string_view path) {
  folder_ = path;
  endWithSeparator(folder_);
}

// "TOB0" or "TOB1"; the length of the label section, itself included, the number of labels, and for each the length of
// what follows, its name, a 0 byte and its offset in the text; the length of the table section, itself included, the
// number of its values, and these; the text.
bool TobFile::TobBlock::read() {
  ByteReader file(image.bytes());
  const std::string_view magic = asText(file.bytes(4));
  if (magic != "TOB0" && magic != "TOB1") return false;
  const uint64_t labelsEnd = uint64_t{4} + file.u32();
  for (uint32_t count = file.u32(); count > 0 && file.ok(); --count) {
    ByteReader label(file.bytes(file.u8()));
    const std::string_view name = label.zeroText();
    labels.emplace_back(name, label.u32());
    if (!label.ok()) return false;
  }
  if (!file.ok() || file.position() > labelsEnd || !file.seek(labelsEnd)) return false;
  code = file.u32();
  tableCount = file.u32();
  table = static_cast<uint32_t>(file.position());
  if (!file.ok() || code < 8 + uint64_t{4} * tableCount || !file.seek(labelsEnd + code)) return false;
  code = static_cast<uint32_t>(file.position());
  std::stable_sort(labels.begin(), labels.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  if (!std::ranges::all_of(labels, [&](const auto& label) { return label.second <= codeSize(); })) return false;
  std::vector<uint32_t> messages(tableCount);
  for (uint32_t i = 0; i < tableCount; ++i) messages[i] = *GetTableEntry(i);
  map.emplace(name, image.bytes().subspan(code), std::move(messages), labels);
  return true;
}

std::optional<uint32_t> TobFile::TobBlock::FindLabel(std::string_view label) const {
  const auto found = std::lower_bound(labels.begin(), labels.end(), label,
                                      [](const auto& each, std::string_view name) { return each.first < name; });
  if (found == labels.end() || found->first != label) return std::nullopt;
  return found->second;
}

std::optional<uint32_t> TobFile::TobBlock::GetTableEntry(uint32_t index) const {
  if (index >= tableCount) return std::nullopt;
  ByteReader file(image.bytes());
  file.seek(table + size_t{4} * index);
  return file.u32();
}

TobFile::Block TobFile::load(std::string_view name, int& code) const {
  Block block = read(name, game_.blocks, code);
  if (block) block->sum = checksum(block->image.bytes());
  return block;
}

TobFile::Block TobFile::read(std::string_view name, BlockAllocator& memory, int& code) const {
  auto block = std::make_shared<TobBlock>();
  block->name = name;
  const std::string path = folder_ + std::string(name) + ".TOB";
  const char* reason = nullptr;
  code = 0;
  if (game_.files.LoadFile(path, memory, block->image) != 0) {
    code = 1, reason = " cannot be read";
  } else if (!block->read()) {
    code = 2, reason = " is no scene, or damaged";
  } else if (flags.loaded()) {
    block->flagEntry = flags.find(toUpper(name));
    if (block->flagEntry < 0) code = 3, reason = " is not in the list of scenes";
  }
  if (reason) {
    logError(path + reason);
    return nullptr;
  }
  return block;
}

int32_t TobFile::findKept(std::string_view name) const {
  const auto found = std::find_if(kept_.begin(), kept_.end(),
                                  [&](const auto& block) { return compareIgnoringCase(block->name, name) == 0; });
  return found == kept_.end() ? kStackTop : static_cast<int32_t>(found - kept_.begin());
}

template <class File>
std::vector<File> TobFile::filesOf(const std::vector<File>& stack, const std::vector<File>& kept,
                                   const Returns& returns, int32_t position) {
  std::vector<File> files(returns.size() + 1);
  size_t left = stack.size();
  const auto at = [&](int32_t where) { return where != kStackTop ? kept[where] : left > 0 ? stack[left - 1] : File(); };
  files.back() = at(position);
  for (size_t i = returns.size(); i > 0; --i) {
    if (const int32_t back = returns[i - 1].block; back != kSameBlock) {
      if (position == kStackTop && left > 0) --left;
      position = back;
    }
    files[i - 1] = at(position);
  }
  return files;
}

bool TobFile::makeCurrent(int32_t position) {
  const Blocks& blocks = position == kStackTop ? stack_ : kept_;
  const size_t index = position == kStackTop ? blocks.size() - 1 : static_cast<size_t>(position);
  current_ = index < blocks.size() ? blocks[index].get() : nullptr;
  position_ = position;
  flags.setCurrent(current_ ? current_->flagEntry : -1);
  return current_ != nullptr;
}

int TobFile::Start(std::string_view name) {
  if (!stack_.empty()) return 1;
  int code = 0;
  Block block = load(name, code);
  if (!block) return code + 1;
  stack_.push_back(std::move(block));
  makeCurrent(kStackTop);
  cursor = begin();
  return 0;
}

int TobFile::Preload(std::string_view name) {
  if (findKept(name) != kStackTop) return 0;  // chapters may all begin with the same one
  int code = 0;
  if (Block block = load(name, code)) kept_.push_back(std::move(block));
  return code;
}

int TobFile::Unload(std::string_view name) {
  if (kept_.empty()) return 1;
  const int32_t at = name.empty() ? static_cast<int32_t>(kept_.size()) - 1 : findKept(name);
  if (at == kStackTop) return 2;
  const auto returnsTo = [&](const ReturnEntry& entry) { return entry.block == at; };
  if (position_ == at || std::any_of(returns_.begin(), returns_.end(), returnsTo)) return 3;
  kept_.erase(kept_.begin() + at);
  for (ReturnEntry& entry : returns_) entry.block -= entry.block > at;
  position_ -= position_ > at;
  return 0;
}

void TobFile::ClearBlocks() {
  stack_.clear();
  kept_.clear();
  returns_.clear();
  makeCurrent(kStackTop);
  cursor = 0;
}

Address TobFile::begin() const {
  return current_ ? game_.blocks.addressOf(current_->image.data()) + current_->code : 0;
}
Address TobFile::end() const { return current_ ? begin() + current_->codeSize() : 0; }

std::optional<uint32_t> TobFile::GetTableEntry(uint32_t index) const {
  return current_ ? current_->GetTableEntry(index) : std::nullopt;
}

// Another file becomes the current one. With `forGood` the present one is unloaded unless it is kept, but only once the
// other is there, and unless a call from within it still returns there.
bool TobFile::leaveFor(std::string_view name, bool forGood) {
  const int32_t kept = findKept(name);
  Block loaded;
  int code = 0;
  if (kept == kStackTop && !(loaded = load(name, code))) return false;
  if (forGood && !returns_.empty() && returns_.back().block == kSameBlock)
    returns_.back().block = position_;
  else if (forGood && position_ == kStackTop && !stack_.empty())
    stack_.pop_back();
  if (loaded) stack_.push_back(std::move(loaded));
  return makeCurrent(kept);
}

Address TobFile::placeOf(const SceneTarget& target) const {
  if (!current_) return 0;
  if (!target.label.empty()) {
    if (const std::optional<uint32_t> offset = current_->FindLabel(target.label)) return begin() + *offset;
    logError("The scene " + current_->name + " has no label " + target.label);
    return 0;
  }
  if (target.offset >= 0 && static_cast<uint32_t>(target.offset) <= current_->codeSize())
    return begin() + static_cast<uint32_t>(target.offset);
  logError("The scene " + current_->name + " has no place " + std::to_string(target.offset));
  return 0;
}

Address TobFile::Call(const SceneTarget& target, int32_t message) {
  if (!current_) return 0;
  if (returns_.size() == kDeepestCall) {
    logError("The scene " + current_->name + " calls without end");
    return 0;
  }
  returns_.push_back({target.file.empty() ? kSameBlock : position_, cursor - begin(), message});
  if (!target.file.empty() && !leaveFor(target.file, false)) {
    returns_.pop_back();
    return 0;
  }
  return placeOf(target);
}

Address TobFile::Jump(const SceneTarget& target) {
  return !target.file.empty() && !leaveFor(target.file, true) ? 0 : placeOf(target);
}

Address TobFile::Return(const SceneTarget& target, int32_t* message) {
  if (returns_.empty()) return 0;
  const ReturnEntry back = returns_.back();
  returns_.pop_back();
  if (back.block != kSameBlock) {
    if (position_ == kStackTop && !stack_.empty()) stack_.pop_back();
    if (!makeCurrent(back.block)) return 0;
  }
  if (message) *message = back.message;
  const bool elsewhere = !target.file.empty();
  if (elsewhere && !leaveFor(target.file, true)) return 0;
  SceneTarget place{.file = {}, .label = target.label, .offset = target.offset};
  if (place.offset == 0 && !elsewhere) place.offset = static_cast<int32_t>(back.offset);
  if (place.offset == -1) place.offset = 0;
  return placeOf(place);
}

// The number of files gone to, the oldest first, and of those that are kept, each as length of its name with the 0
// byte, and that name; the number of calls, and for each the file and the offset to return to; the current file; the
// offset of the cursor.
int TobFile::SaveState(ByteWriter& to, Address place) const {
  if (!current_) return 1;
  for (const Blocks* blocks : {&stack_, &kept_}) {
    to.u32(static_cast<uint32_t>(blocks->size()));
    for (const auto& block : *blocks) {
      to.u16(static_cast<uint16_t>(block->name.size() + 1));
      to.zeroText(block->name);
    }
  }
  to.u32(static_cast<uint32_t>(returns_.size()));
  for (const ReturnEntry& entry : returns_) {
    to.i32(entry.block);
    to.u32(entry.offset);
  }
  to.i32(position_);
  to.u32(place - begin());
  return 0;
}

// What finds the places again in changed files. One earlier version read something else: it finds nothing there.
void TobFile::SaveTraces(ByteWriter& to, Address place) const {
  if (!current_) return;
  const Blocks files = filesOf(stack_, kept_, returns_, position_);
  const auto skipEarlierTrace = [&] {
    to.i32(-1);
    for (size_t i = 4; i < kEarlierTrace; ++i) to.u8(0);
  };
  skipEarlierTrace();
  for (size_t i = 0; i < returns_.size(); ++i) {
    to.u32(files[i] ? files[i]->sum : 0);
    to.i32(returns_[i].message);
    skipEarlierTrace();
  }
  for (size_t i = 0; i < returns_.size(); ++i)
    to.write(files[i] ? files[i]->map->mark(returns_[i].offset) : PlaceTrace());
  to.write(current_->map->mark(place - begin()));
}

std::unique_ptr<TobFile::Saved> TobFile::ReadState(ByteReader& from, int& code) const {
  std::unique_ptr<Saved> saved(new Saved(*this));
  const auto refuse = [&](int why) {
    code = why;
    return nullptr;
  };
  code = 0;
  std::vector<std::string> stack, kept;
  for (uint32_t count = from.u32(); count > 0; --count) {
    stack.emplace_back(from.fixedText(from.u16()));
    if (!from.ok() || stack.size() > kDeepestCall) return refuse(1);
  }
  for (uint32_t count = from.u32(); count > 0; --count) {
    const std::string& name = kept.emplace_back(from.fixedText(from.u16()));
    if (!from.ok()) return refuse(1);
    // Earlier versions kept a file as often as a scene asked for it.
    const Block& file = saved->file(name);
    if (file && std::ranges::find(saved->kept_, file) == saved->kept_.end()) saved->kept_.push_back(file);
  }
  const auto readFile = [&] {
    const int32_t file = from.i32();
    if (file < kSameBlock || file >= static_cast<int32_t>(kept.size())) from.fail();
    return file;
  };
  Returns returns;
  for (uint32_t count = from.u32(); count > 0; --count) {
    const int32_t block = readFile();
    returns.push_back({block, from.u32()});
    if (!from.ok() || returns.size() > kDeepestCall) return refuse(1);
  }
  const int32_t position = readFile();
  const uint32_t offset = from.u32();
  if (!from.ok() || position == kSameBlock) return refuse(1);
  const std::vector<std::string> files = filesOf(stack, kept, returns, position);
  for (size_t i = 0; i < files.size(); ++i)
    saved->frames_.push_back(
        {.file = saved->file(files[i]), .name = files[i], .offset = i < returns.size() ? returns[i].offset : offset});
  return saved;
}

void TobFile::Take(std::unique_ptr<Saved> saved) {
  ClearBlocks();
  story_.reset();  // the game's files may have changed when the next one is loaded
  kept_ = std::move(saved->kept_);
  int32_t position = kStackTop;
  const Saved::Frame* caller = nullptr;
  for (const Saved::Frame& frame : saved->frames_) {
    const bool same = caller && caller->file == frame.file;
    if (caller) returns_.push_back({same ? kSameBlock : position, caller->offset, caller->message});
    caller = &frame;
    if (same) continue;
    position = findKept(frame.file->name);
    if (position == kStackTop) stack_.push_back(frame.file);
  }
  if (!caller) return;
  makeCurrent(position);
  cursor = begin() + caller->offset;
}

}  // namespace vn
