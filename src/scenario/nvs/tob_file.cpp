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
  sum = checksum(image.bytes());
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
  return std::all_of(labels.begin(), labels.end(), [&](const auto& label) { return label.second <= codeSize(); });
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

SceneMap TobFile::TobBlock::map() const {
  std::vector<uint32_t> messages(tableCount);
  for (uint32_t i = 0; i < tableCount; ++i) messages[i] = *GetTableEntry(i);
  return SceneMap(image.bytes().subspan(code), std::move(messages), labels);
}

TobFile::Block TobFile::load(std::string_view name, int& code) const {
  auto block = std::make_shared<TobBlock>();
  const std::string path = folder_ + std::string(name) + ".TOB";
  const char* reason = nullptr;
  code = 0;
  if (game_.files.LoadFile(path, game_.blocks, block->image) != 0) {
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
  block->name = name;
  return block;
}

int32_t TobFile::findKept(std::string_view name) const {
  const auto found = std::find_if(kept_.begin(), kept_.end(),
                                  [&](const auto& block) { return compareIgnoringCase(block->name, name) == 0; });
  return found == kept_.end() ? kStackTop : static_cast<int32_t>(found - kept_.begin());
}

TobFile::Blocks TobFile::filesOf(const Blocks& stack, const Blocks& kept, const Returns& returns, int32_t position) {
  Blocks files(returns.size() + 1);
  size_t left = stack.size();
  const auto at = [&](int32_t where) {
    return where != kStackTop ? kept[where] : left > 0 ? stack[left - 1] : nullptr;
  };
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

// The place where the text goes on; for each call the sum of the file to return to, the message that goes on there, and
// the place.
void TobFile::SaveTraces(ByteWriter& to, Address place) const {
  if (!current_) return;
  std::vector<PlaceNeighbours> neighbours;
  const auto mark = [&](const SceneMap& map, uint32_t offset) {
    to.write(map.markPlace(offset));
    return map.markNeighbours(offset);
  };
  const PlaceNeighbours here = mark(current_->map(), place - begin());
  const Blocks files = filesOf(stack_, kept_, returns_, position_);
  for (size_t i = 0; i < returns_.size(); ++i) {
    to.u32(files[i] ? files[i]->sum : 0);
    to.i32(returns_[i].message);
    neighbours.push_back(mark(files[i] ? files[i]->map() : SceneMap({}, {}, {}), returns_[i].offset));
  }
  for (const PlaceNeighbours& each : neighbours) to.write(each);
  to.write(here);
}

std::unique_ptr<TobFile::Saved> TobFile::ReadState(ByteReader& from, int& code) const {
  std::unique_ptr<Saved> saved(new Saved(*this));
  const auto refuse = [&](int why) {
    code = why;
    return nullptr;
  };
  code = 0;
  Blocks stack;
  for (uint32_t count = from.u32(); count > 0; --count) {
    const std::string name(from.fixedText(from.u16()));
    if (!from.ok() || stack.size() > kDeepestCall) return refuse(1);
    stack.push_back(saved->find(name));
  }
  Blocks kept;
  for (uint32_t count = from.u32(); count > 0; --count) {
    const std::string name(from.fixedText(from.u16()));
    if (!from.ok()) return refuse(1);
    kept.push_back(saved->find(name));
    // Earlier versions kept a file as often as a scene asked for it.
    if (kept.back() && std::ranges::find(saved->kept_, kept.back()) == saved->kept_.end())
      saved->kept_.push_back(kept.back());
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
  const Blocks files = filesOf(stack, kept, returns, position);
  for (size_t i = 0; i < files.size(); ++i)
    saved->frames_.push_back({.file = files[i], .offset = i < returns.size() ? returns[i].offset : offset});
  return saved;
}

void TobFile::Take(std::unique_ptr<Saved> saved) {
  ClearBlocks();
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

// --- A save in the files as they are today.

const TobFile::Block& TobFile::Saved::find(std::string_view name) {
  const auto [found, isNew] = found_.try_emplace(toUpper(name));
  int reason = 0;
  if (isNew) found->second = files_.load(name, reason);
  return found->second;
}

const SceneMap& TobFile::Saved::mapOf(const Block& file) {
  const auto found = maps_.find(file.get());
  return found != maps_.end() ? found->second : maps_.emplace(file.get(), file->map()).first->second;
}

void TobFile::Saved::ReadTraces(ByteReader& from) {
  const auto read = [&](Frame& frame) {
    constexpr int32_t kMostMessages = 1 << 24;
    frame.trace = from.read<PlaceTrace>();
    frame.trace->message.number = std::clamp(frame.trace->message.number, -1, kMostMessages);
  };
  read(frames_.back());
  for (Frame& frame : std::span(frames_).first(frames_.size() - 1)) {
    frame.sum = from.u32();
    frame.message = from.i32();
    read(frame);
  }
  if (!from.ok())
    for (Frame& frame : frames_) frame.trace.reset();
  if (!from.ok() || from.atEnd()) return;
  for (Frame& frame : frames_) frame.neighbours = from.read<PlaceNeighbours>();
  if (!from.ok())
    for (Frame& frame : frames_) frame.neighbours = {};
}

// A scene may have got another name, and pages may have gone to another scene.
void TobFile::Saved::followMoved(Frame& frame) {
  if (!frame.trace || (frame.file && frame.file->sum == frame.sum)) return;
  const MessageTrace& message = frame.trace->message;
  if (message.number < 0 || (frame.file && mapOf(frame.file).findMessage(message).sameWords)) return;
  for (const std::string& name : files_.flags.names()) {
    const bool known = found_.contains(name);
    const Block& file = find(name);
    if (file && file != frame.file && mapOf(file).holds(message)) {
      frame.file = file;
      return;
    }
    if (known) continue;
    maps_.erase(file.get());
    found_.erase(name);
  }
}

// Whether who goes this way comes to the place, also through jumps and branches.
bool TobFile::Saved::leadsTo(const Block& from, const SceneWay& way, const Frame& place) {
  std::vector<std::pair<Block, SceneWay>> open{{from, way}};
  std::set<std::pair<const TobBlock*, uint32_t>> seen;
  while (!open.empty()) {
    const auto [at, next] = open.back();
    open.pop_back();
    const Block file = next.file.empty() ? at : find(next.file);
    const std::optional<uint32_t> begin = file ? mapOf(file).placeOf(next) : std::nullopt;
    if (!begin || !seen.emplace(file.get(), *begin).second) continue;
    const uint32_t end = mapOf(file).endOfPart(*begin);
    if (file == place.file && place.offset >= *begin && (place.offset < end || end == file->codeSize())) return true;
    for (const SceneWay& each : mapOf(file).ways(*begin, end))
      if (!each.call) open.emplace_back(file, each);
  }
  return false;
}

// `called`: where the story stands that returns here, if it does.
void TobFile::Saved::findReturn(Frame& frame, const Frame* called) {
  if (frame.trace && frame.sum == frame.file->sum) return;
  const SceneMap& map = mapOf(frame.file);
  const auto leads = [&](const SceneWay& way) {
    using enum SceneMap::Leading;
    return !called ? kMaybe : leadsTo(frame.file, way, *called) ? kYes : kNo;
  };
  frame.offset = frame.trace ? map.findPlace(*frame.trace, frame.neighbours, leads) : map.nearestCall(frame.offset);
  frame.message = map.messageAt(frame.offset - (frame.offset > 0));
}

// Where the story stands. When nothing is left of what was called, that is behind its call.
TobFile::Saved::Place TobFile::Saved::findHere(bool onPage, std::string_view words) {
  Frame& here = frames_.back();
  if (here.sum == here.file->sum && here.offset <= here.file->codeSize()) return Place::kSame;
  const SceneMap& map = mapOf(here.file);
  if (here.trace && !onPage) {
    here.offset = map.findPlace(*here.trace, here.neighbours, [](const SceneWay&) { return SceneMap::Leading::kNo; });
    here.message = map.messageAt(here.offset - (here.offset > 0));
    return Place::kText;
  }
  SceneMap::Found found = here.trace ? map.findMessage(here.trace->message)
                                     : map.findMessage({.number = map.findWords(here.message, words), .texts = {}});
  if (here.trace && found.gone) {
    const int32_t near = map.nearestIn(here.trace->message.part, found.message);
    if (near < 0 && frames_.size() > 1) {
      frames_.pop_back();
      findReturn(frames_.back(), nullptr);
      return Place::kText;
    }
    if (near >= 0) found.message = near;
  }
  const bool none = found.message < 0 && (!found.gone || here.file->tableCount == 0);
  here.message = none ? -1 : std::max(found.message, 0);
  here.offset = map.offsetOf(here.message);
  if (none) return Place::kText;
  return !found.gone && map.offersChoices(here.message) ? Place::kQuestion : Place::kMessage;
}

TobFile::Saved::Place TobFile::Saved::GoOn(uint32_t sum, bool onPage, std::string_view words, int32_t& message) {
  frames_.back().sum = sum;
  frames_.back().message = message;
  for (Frame& frame : frames_) followMoved(frame);
  // Calls return past scenes that are gone. When the last one is, the story goes on behind its call.
  const bool left = !frames_.back().file;
  std::erase_if(frames_, [](const Frame& frame) { return !frame.file; });
  if (frames_.empty()) return Place::kNowhere;
  Place place = Place::kText;
  if (left)
    findReturn(frames_.back(), nullptr);
  else
    place = findHere(onPage, words);
  for (size_t i = frames_.size() - 1; i > 0; --i) findReturn(frames_[i - 1], &frames_[i]);
  message = frames_.back().message;
  return place;
}

}  // namespace vn
