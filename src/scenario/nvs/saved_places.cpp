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

// Where its old name and page lead today, or 0. Of a called part that has gone from its scene nothing is there.
size_t TobFile::Saved::oldPlace(size_t i) {
  const Frame& frame = frames_[i];
  if (!frame.file) return 0;
  const bool knowsPage = frame.sum != 0 || frame.message >= 0;
  if (isSame(frame) || !knowsPage) return story().At(frame.name, frame.offset);
  const size_t page = story().AtPage(frame.name, frame.message);
  return page > 0 && (i == 0 || isInOldPart(frame, page)) ? page : 0;
}

// Saves of the first versions know nothing of parts.
bool TobFile::Saved::isInOldPart(const Frame& frame, size_t place) {
  return frame.steps.onlyRead || frame.steps.before[0] == story().partOf(place);
}

// The steps around a frame. A called part is read as if it stood where its call is.
Surroundings TobFile::Saved::stepsAround(size_t i) {
  Surroundings steps = frames_[i].steps;
  if (i == 0 || steps.onlyRead) return steps;
  const auto& [before, behind, own, onlyRead] = frames_[i - 1].steps;
  steps.behind.push_back(kLabelStep);  // here a part ends, whichever
  steps.behind.insert(steps.behind.end(), behind.begin(), behind.end());
  steps.before.insert(steps.before.begin(), before.begin(), before.end());
  return steps;
}

// Where a frame stands today. `called`: where the part stands that it called, 0 without one.
std::optional<Story::Place> TobFile::Saved::find(size_t i, size_t called) {
  const Frame& frame = frames_[i];
  const size_t old = oldPlace(i);
  // What nobody calls any more may stand in its caller now, though its scene is still there.
  const bool isThere = old > 0 && (i == 0 || story().isCalled(old));
  if (isThere && isSame(frame)) return Story::Place{old, true};
  const size_t call = isThere || i == 0 ? 0 : oldPlace(i - 1);
  const size_t near = call > 0 ? call : old;
  return frame.steps.onlyRead && called ? findInRead(frame.steps, near, called)
                                        : story().Find(stepsAround(i), near, called);
}

// Saves of the first versions only know what was read: up to the call, or when that is gone, to where it was.
std::optional<Story::Place> TobFile::Saved::findInRead(Surroundings read, size_t near, size_t called) {
  while (!read.before.empty() && story().hasInPart(read.before.back(), called)) read.before.pop_back();
  read.own = 0;
  const std::optional<Story::Place> call = story().FindCall(read, near, called);
  return call ? call : story().Find(read, near);
}

// What stands in a called part now, and did not before, returns to its old part, behind the call that is there now. It
// is not called when jumps lead there as well.
void TobFile::Saved::addNewCall(std::vector<Stop>& stops) {
  const auto [place, i] = stops.back();
  if (!i || isInOldPart(frames_[*i], place.at)) return;
  const std::optional<Story::Place> call = story().FindCall(frames_[*i].steps, oldPlace(*i), place.at);
  if (call && !story().jumpsLead(call->at, place.at)) stops.push_back({*call, std::nullopt});
}

// Where the story stands today, and before that the calls to which it returns, the latest one first.
std::vector<TobFile::Saved::Stop> TobFile::Saved::findStops() {
  std::vector<Stop> stops;
  for (size_t i = frames_.size(); i-- > 0;) {
    const std::optional<Story::Place> place = find(i, stops.empty() ? 0 : stops.back().place.at);
    if (!place) continue;
    const auto calls = [&] { return story().isCalled(stops.back().place.at, place->at); };
    if (!stops.empty() && !calls()) {
      addNewCall(stops);
      // When the called part stands where the call was, or jumps lead there, nothing returns.
      if (!calls() && story().jumpsLead(place->at, stops.back().place.at)) continue;
    }
    stops.push_back({*place, i});
  }
  if (!stops.empty()) addNewCall(stops);
  return stops;
}

TobFile::Saved::Place TobFile::Saved::goTo(Frame& frame, const Story::Place& place, bool isPage) {
  if (isSame(frame) && story().At(frame.name, frame.offset) == place.at) return Place::kSame;
  const std::string& name = story().sceneOf(place);
  if (!frame.name.empty() && compareIgnoringCase(name, frame.name) != 0)
    logInfo("A save's place in the scene " + frame.name + " is now in " + name);
  frame.file = file(name);
  if (!frame.file) return Place::kNowhere;
  const SceneMap& map = *frame.file->map;
  frame.offset = story().offsetOf(place);
  frame.message = map.messageAt(frame.offset - (frame.offset > 0));
  const bool isSeen = place.own || (isPage && story().isInPage(place.at));  // nobody begins in the middle of a page
  if (!isSeen) return Place::kNext;
  if (!isPage || frame.message < 0) return Place::kText;
  frame.offset = map.offsetOf(frame.message);
  return map.offersChoices(frame.message) ? Place::kQuestion : Place::kMessage;
}

TobFile::Saved::Place TobFile::Saved::GoOn(uint32_t sum, bool onPage, const Surroundings& read, int32_t& message) {
  frames_.back().sum = sum;
  frames_.back().message = message;
  if (std::ranges::all_of(frames_, isSame)) return Place::kSame;

  if (!scenes_.flags.loaded()) scenes_.story_.reset();  // it is only that of the save's own scenes
  for (Frame& frame : frames_) {
    frame.steps.onlyRead = frame.steps.before.empty();
    if (frame.steps.onlyRead) frame.steps.before = read.before, frame.steps.own = read.own;
  }
  const std::vector<Stop> stops = findStops();
  if (stops.empty()) {
    logError("A save does not fit: nothing of its place in the scene " + frames_.back().name + " is there any more");
    frames_.clear();
    return Place::kNowhere;
  }
  Place page = Place::kNext;  // when it has gone, and the story goes on behind its call
  std::vector<Frame> frames;
  for (size_t i = stops.size(); i-- > 0;) {
    const auto& [place, old] = stops[i];
    const bool isLast = old && *old + 1 == frames_.size();
    Frame& frame = frames.emplace_back(old ? frames_[*old] : Frame());
    const Place now = goTo(frame, place, isLast && (onPage || frame.steps.onlyRead));
    if (isLast) page = now;
  }
  frames_ = std::move(frames);
  message = frames_.back().message;
  return page;
}

}  // namespace vn
