// Where a save goes on in the scene files as they are today. In files that have not changed the places have not either;
// story.h finds the others.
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
  from.skip(kEarlierTrace);
  for (Frame& frame : std::span(frames_).first(frames_.size() - 1)) {
    frame.sum = from.u32();
    frame.message = from.i32();
    from.skip(kEarlierTrace);
  }
  if (from.left() < frames_.size() * sizeof(PlaceTrace)) return;
  for (Frame& frame : frames_) frame.steps = from.read<PlaceTrace>().steps();
}

Story& TobFile::Saved::story() {
  if (scenes_.story_) return *scenes_.story_;
  std::vector<std::string> names = scenes_.flags.names();
  if (!scenes_.flags.loaded())
    for (const auto& [name, file] : files_)
      if (file) names.push_back(name);
  std::vector<Block> files;
  std::vector<Story::Scene> scenes;
  int reason = 0;
  for (const std::string& name : names)
    if (const Block file = scenes_.read(name, heapBlocks(), reason)) {
      files.push_back(file);
      scenes.push_back({name, &*file->map});
    }
  return scenes_.story_.emplace(scenes);
}

TobFile::Saved::Place TobFile::Saved::goTo(Frame& frame, const Story::Place& place, bool isPage) {
  const std::string& name = story().sceneOf(place);
  if (!frame.name.empty() && compareIgnoringCase(name, frame.name) != 0)
    logInfo("A save's place in the scene " + frame.name + " is now in " + name);
  frame.file = file(name);
  if (!frame.file) return Place::kNowhere;
  const SceneMap& map = *frame.file->map;
  frame.offset = story().offsetOf(place);
  frame.message = map.messageAt(frame.offset - (frame.offset > 0));
  if (!place.own) return Place::kNext;
  if (!isPage || frame.message < 0) return Place::kText;
  frame.offset = map.offsetOf(frame.message);
  return map.offersChoices(frame.message) ? Place::kQuestion : Place::kMessage;
}

// Saves of the first versions only know what was read: up to the call that leads to the called part, or when that is
// gone, to where it was.
std::optional<Story::Place> TobFile::Saved::findCaller(Surroundings read, size_t near, size_t called) {
  read.own = 0;
  if (const auto call = story().Find(read, near, called)) return call;
  while (!read.before.empty() && story().hasInPart(read.before.back(), called)) read.before.pop_back();
  return story().Find(read, near);
}

TobFile::Saved::Place TobFile::Saved::GoOn(uint32_t sum, bool onPage, const Surroundings& read, int32_t& message) {
  frames_.back().sum = sum;
  frames_.back().message = message;
  if (std::ranges::all_of(frames_, isSame)) return Place::kSame;

  if (!scenes_.flags.loaded()) scenes_.story_.reset();  // it is only that of the save's own scenes
  const std::string name = frames_.back().name;
  Place page = Place::kNowhere;
  std::vector<Frame> left;        // the called ones first
  size_t called = 0, caller = 0;  // places in the story: the last one's, and where it returns to if nobody knows better
  for (size_t i = frames_.size(); i-- > 0;) {
    Frame& frame = frames_[i];
    const bool isLast = i + 1 == frames_.size(), onlyRead = frame.steps.before.empty();
    const Surroundings steps = onlyRead ? read : frame.steps;
    size_t near = story().At(frame.name, frame.offset);
    // What nobody calls any more may stand in its caller now, though its scene is still there.
    const bool isCalled = i == 0 || story().isCalled(near);
    if (!isCalled) near = story().At(frames_[i - 1].name, frames_[i - 1].offset);
    std::optional<Story::Place> found = Story::Place{near, true};
    Place place = Place::kSame;
    if (!isCalled || !near || !isSame(frame)) {
      found = onlyRead && called ? findCaller(steps, near, called) : story().Find(steps, near);
      if (!found) continue;
      // When the called part stands where the call was, nothing returns.
      const bool isSamePart = called && story().partOf(found->at) == story().partOf(called);
      if (isSamePart && !story().isCalled(called, found->at)) continue;
      place = goTo(frame, *found, isLast && (onPage || onlyRead));
    }
    if (isLast) page = place;
    if (found->at == caller) continue;
    called = found->at;
    left.push_back(std::move(frame));
    // What stands in a called part now, and did not before, returns behind the call that is there in its place.
    caller = 0;
    if (onlyRead || steps.before[0] == story().partOf(called)) continue;
    const std::optional<Story::Place> call = story().Find(steps, near, called);
    if (!call) continue;
    goTo(left.emplace_back(), *call, false);
    called = caller = call->at;
  }
  if (left.empty()) {
    frames_.clear();
    logError("A save does not fit: nothing of its place in the scene " + name + " is there any more");
    return Place::kNowhere;
  }
  frames_.assign(std::make_move_iterator(left.rbegin()), std::make_move_iterator(left.rend()));
  message = frames_.back().message;
  return page == Place::kNowhere ? Place::kNext : page;
}

}  // namespace vn
