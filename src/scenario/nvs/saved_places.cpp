// Where a save goes on in the scene files as they are today: in its own scene, when nothing has changed around the
// place. Otherwise all scenes are asked, and it goes on where the page's last words are left, or else what stood on
// both sides of it, with the most of the rest around them.
#include <algorithm>
#include <span>

#include "base/text.h"
#include "platform/log.h"
#include "scenario/nvs/tob_file.h"

namespace vn {

// What the game has no longer is no fault.
const TobFile::Block& TobFile::Saved::file(std::string_view name) {
  const std::string key = toUpper(name);
  const auto [found, isNew] = files_.try_emplace(key);
  const bool isThere = !name.empty() && (!scenes_.flags.loaded() || scenes_.flags.find(key) >= 0);
  int reason = 0;
  if (isNew && isThere) found->second = scenes_.load(name, reason);
  return found->second;
}

void TobFile::Saved::ReadTraces(ByteReader& from) {
  const std::span<Frame> calls = std::span(frames_).first(frames_.size() - 1);
  frames_.back().earlier = from.read<EarlierTrace>();
  for (Frame& frame : calls) {
    frame.sum = from.u32();
    frame.message = from.i32();
    frame.earlier = from.read<EarlierTrace>();
  }
  const bool traced = from.left() >= frames_.size() * sizeof(PlaceTrace);
  for (Frame& frame : frames_) {
    if (!from.ok() || traced) frame.earlier.reset();
    if (frame.earlier) frame.steps = frame.earlier->steps();
    if (traced) frame.steps = from.read<PlaceTrace>().steps();
  }
}

SceneMap::Found TobFile::Saved::findIn(const Block& file, const Frame& frame) {
  return frame.earlier ? file->map->find(*frame.earlier) : file->map->find(frame.steps, frame.offset);
}

const TobFile::Moved& TobFile::Saved::askAll(const Frame& frame, const SceneMap::Found& own) {
  // As much as two sentences, or three pages of an EarlierTrace: a word may be mended in one of two scenes.
  const int32_t nameWorth = !frame.file ? 0 : frame.earlier ? 12 : 8;
  std::vector<Moved>& known = scenes_.moved_;
  const auto isAsked = [&](const Moved& each) {
    return each.from == frame.name && each.offset == frame.offset && each.steps == frame.steps;
  };
  if (const auto found = std::ranges::find_if(known, isAsked); found != known.end()) return *found;
  Moved moved{.from = frame.name, .offset = frame.offset, .steps = frame.steps, .to = {}, .found = own};

  int reason = 0;
  std::vector<std::pair<int32_t, std::string>> scenes;  // with the most that each can have around the place
  for (const std::string& name : scenes_.flags.names()) {
    if (compareIgnoringCase(name, frame.name) == 0) continue;
    const Block file = scenes_.read(name, heapBlocks(), reason);
    if (!file) continue;
    if (frame.sum != 0 && frame.sum == checksum(file->image.bytes())) {  // only its name has changed
      moved.to = name;
      scenes.clear();
      break;
    }
    scenes.emplace_back(frame.earlier ? file->map->mostAround(*frame.earlier) : file->map->mostAround(frame.steps),
                        name);
  }
  std::ranges::stable_sort(scenes, std::greater(), &std::pair<int32_t, std::string>::first);
  // When the page has gone with the end of its scene, both may be a scene of their own now.
  const int32_t least = own.fit.cut ? 0 : nameWorth;
  for (const auto& [most, name] : scenes) {
    const PlaceFit& best = moved.found.fit;
    if (most == 0 || (best.known && most - least <= best.around)) break;
    const Block file = scenes_.read(name, heapBlocks(), reason);
    if (!file) continue;
    SceneMap::Found found = findIn(file, frame);
    found.fit.around -= own.fit.cut && found.fit.whole ? 0 : nameWorth;
    if (!found.fit.known || found.fit.worth() <= best.worth()) continue;
    moved.found = found;
    moved.to = name;
  }
  if (!moved.to.empty()) logInfo("A save's place in the scene " + frame.name + " is now in " + moved.to);
  return known.emplace_back(std::move(moved));
}

// Where the story is in a changed file.
TobFile::Saved::Place TobFile::Saved::goTo(Frame& frame, bool isPage) {
  constexpr int32_t kLabel = 4;  // a name alone is nothing of a scene
  SceneMap::Found found = frame.file ? findIn(frame.file, frame) : SceneMap::Found();
  if (!found.fit.whole) {
    const Moved& moved = askAll(frame, found);
    found = moved.found;
    if (!moved.to.empty()) frame.file = file(moved.to);
  }
  if (isSame(frame)) return Place::kSame;
  if (!frame.file) return Place::kNowhere;
  const SceneMap& map = *frame.file->map;
  if (!found.fit.own && found.fit.around <= (frame.steps.onlyRead ? 0 : kLabel)) {
    // Who only knows the page's words finds the page whose words are new by its number.
    const uint32_t page = map.offsetOf(frame.message);
    if (!isPage || !frame.steps.onlyRead || frame.message < 0 || map.messageAt(page) != frame.message)
      return Place::kNowhere;
    found = {.offset = page + 1, .fit = {.own = true}};
  }
  frame.offset = found.offset;
  frame.message = map.messageAt(frame.offset - (frame.offset > 0));
  if (!found.fit.own) return Place::kNext;
  if (!isPage || frame.message < 0) return Place::kText;
  frame.offset = map.offsetOf(frame.message);
  return map.offersChoices(frame.message) ? Place::kQuestion : Place::kMessage;
}

TobFile::Saved::Place TobFile::Saved::GoOn(uint32_t sum, bool onPage, Surroundings read, int32_t& message) {
  const std::string name = frames_.back().name;
  frames_.back().sum = sum;
  frames_.back().message = message;
  std::vector<Place> places(frames_.size());
  for (size_t i = frames_.size(); i-- > 0;) {  // the called ones first
    Frame& frame = frames_[i];
    const Frame* called = i + 1 < frames_.size() ? &frames_[i + 1] : nullptr;
    const bool onlyRead = frame.steps.before.empty() && !frame.earlier;  // a save of the first version
    if (onlyRead && called && called->file) {
      read.before = called->file->map->readBeforeCall(std::move(read.before), called->offset, called->file->name);
      read.own = 1;
    }
    if (onlyRead) frame.steps = read;
    frame.steps.onlyRead = onlyRead;
    const bool isPage = !called && (onPage || onlyRead);
    places[i] = isSame(frame) ? Place::kSame : goTo(frame, isPage);
  }

  // Calls return past what is gone, and when the last part is, the story goes on behind its call.
  std::vector<Frame> left;
  for (size_t i = 0; i < frames_.size(); ++i)
    if (places[i] != Place::kNowhere) left.push_back(std::move(frames_[i]));
  frames_ = std::move(left);
  if (frames_.empty()) {
    logError("A save does not fit: nothing of its place in the scene " + name + " is there any more");
    return Place::kNowhere;
  }
  message = frames_.back().message;
  return places.back() == Place::kNowhere ? Place::kNext : places.back();
}

}  // namespace vn
