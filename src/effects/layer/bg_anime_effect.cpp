/*
 * Plays a set of timed pictures as the background of a stage. Start copies the set and prepares
 * two banks of file slots: one serves the present group while the next group is read into the
 * other. Update measures the time, findFrame walks over the marks between pictures, and show draws
 * the picture found into picture_, which the stage shows. Control starts, pauses and ends this,
 * Query tells the state, and TakeOver continues the run of another such effect. The present frame,
 * group, bank and mark belong together, so changes of group go through use() or select().
 */
#include "effects/layer/bg_anime_effect.h"

#include <algorithm>
#include <cstdlib>

#include "display/images/ygp_plugin_host.h"
#include "objects/compositor/stage_canvas.h"
#include "platform/log.h"
#include "words/args.h"

namespace vn {

namespace {

// Records without a picture carry one of these in their time field, unless they end a group.
enum Mark : int32_t { kLabel = 1, kJumpBack = 2 };

bool isPicture(const ImageSetData::Frame& frame) { return frame.image >= 0; }
bool isMark(const ImageSetData::Frame& frame, int32_t mark) { return !isPicture(frame) && frame.time == mark; }

// Files of a set lie in its folder.
bool staysInFolder(std::string_view name) {
  return name.find(':') == name.npos && name.find("..") == name.npos && !name.starts_with('\\') &&
         !name.starts_with('/');
}

}  // namespace

BgAnimeEffect::BgAnimeEffect(const EffectServices& services, std::shared_ptr<const bool> skipsFrames)
    : services_(services), skipsFrames_(std::move(skipsFrames)), files_(services.files) {}

int BgAnimeEffect::Start(StageCanvas* page, const Args& args) {
  constexpr int32_t kMostFiles = 0x7FFF;
  background_ = EffectBackground(page);
  const auto* set = args.object<ImageSetData>(0);
  if (!background_.stage() || !set || set->frames().empty() || !args.hasText(1))
    return refuse(1, "there is no such animation (CreateImageSetData), or no folder of its pictures");
  set_ = *set;
  source_ = args.object<ImageSetData>(0);
  if (picture_.Create(set_.width(), set_.height(), 32, kPlainSurface) != 0) return 2;
  // A bank needs a slot for each different picture of a group, so neither more than the longest
  // group has records nor more than there are names. The limit keeps twice the size within 16
  // bits: 2 * 0x7FFF is 65534.
  bankSize_ = static_cast<int32_t>(std::min<size_t>({set_.longestGroup(), set_.names().size(), kMostFiles}));
  if (files_.Allocate(static_cast<uint16_t>(2 * bankSize_)) != 0) return 2;
  files_.SetFolder(args.text(1));
  loops_ = args.byte(4) != 0;
  if (args.number(2) >= 0) select(args.number(2), args.number(3));
  return args.flag(5) && play() != 0 ? 3 : 0;
}

// --- Groups and their files.

int32_t BgAnimeEffect::nextGroup(int32_t group) const {
  if (group + 1 < set_.groupCount()) return group + 1;
  return loops_ ? 0 : -1;
}

void BgAnimeEffect::load(int32_t group, int bank) {
  // Reading that was queued earlier must be over before the slots of this bank are released and
  // given out again.
  files_.Wait();
  Bank& own = banks_[bank];
  own.group = group;
  own.slots.clear();
  const int32_t first = bank * bankSize_;
  std::vector<int32_t> images;
  std::vector<std::string> names;
  // Each record gets one entry, and records with the same picture share a slot. In bank 1 with 5
  // slots a bank, the images 7, mark, 9, 7 become the slots 5, -1, 6, 5, and two files are queued
  // from slot 5 on.
  for (int32_t i = set_.GroupStart(group); i < set_.GroupEnd(group); ++i) {
    const int32_t image = frames()[i].image;
    int32_t slot = -1;
    if (image >= 0 && static_cast<size_t>(image) < set_.names().size()) {
      const auto found = std::find(images.begin(), images.end(), image);
      slot = first + static_cast<int32_t>(found - images.begin());
      if (found == images.end()) {
        const std::string& name = set_.names()[image].file;
        images.push_back(image);
        // An empty name takes the place of one that leads out of the folder, so the files after it
        // keep their slots.
        names.push_back(staysInFolder(name) ? name : "");
      }
    }
    own.slots.push_back(slot);
  }
  files_.ReleaseRange(static_cast<uint16_t>(first), static_cast<uint16_t>(bankSize_));
  files_.Queue(static_cast<uint16_t>(first), names);
}

// Makes a group the present one, and has the files of the next one read.
void BgAnimeEffect::use(int32_t group) {
  files_.Wait();
  // Going on in order, the group is already in the other bank, and changing banks is enough. Only
  // a jump to a group in neither bank has to load it here and wait.
  if (banks_[1 - bank_].group == group) {
    bank_ = 1 - bank_;
  } else if (banks_[bank_].group != group) {
    load(group, bank_);
    files_.Wait();
  }
  group_ = group;
  const int32_t next = nextGroup(group);
  // Overwrites the bank that was just left. A single group that loops is its own successor and
  // needs no second copy.
  if (next >= 0 && next != group && banks_[1 - bank_].group != next) load(next, 1 - bank_);
}

void BgAnimeEffect::select(int32_t group, int32_t frame) {
  if (group >= set_.groupCount()) group = 0;
  const int32_t first = set_.GroupStart(group);
  frame_ = frame > first && frame <= set_.GroupEnd(group) ? frame : first;
  group_ = group;
  bank_ = 0;
  // Bank 1 counts as empty from here, so that use() reads the following group into it when playing
  // starts.
  banks_[1].group = -1;
  load(group, 0);
  mark_ = -1;
  state_ = kReady;
}

// --- From frame to frame.

// Goes on to the next picture, from the present record on.
BgAnimeEffect::Found BgAnimeEffect::findFrame() {
  const auto count = static_cast<int32_t>(frames().size());
  // Ends with frame_ on a picture, or returns without one; after kAtEnd frame_ may lie behind the
  // last record, and the caller has to set it back.
  for (int32_t steps = 2 * count; steps > 0; --steps) {  // marks alone may lead in a circle
    if (frame_ >= count) {
      if (!loops_) return kAtEnd;
      frame_ = 0;
      mark_ = -1;
      use(0);
    }
    const ImageSetData::Frame& frame = frames()[frame_];
    if (isPicture(frame)) return kFrameFound;
    if (frame.endsGroup()) {
      // After the last group nothing is loaded here: the walk runs on to the end of the records,
      // where the loop flag decides.
      if (group_ + 1 < set_.groupCount()) use(group_ + 1);
    } else if (frame.time == kLabel) {
      leavesLoop_ = false;
      mark_ = frame_;
    } else if (frame.time != kJumpBack) {
      // The request to leave is used up by the first jump back that is met, and the walk goes on
      // behind it.
      return kBadSet;
    } else if (std::exchange(leavesLoop_, false)) {
      mark_ = -1;
    } else if (mark_ >= 0) {
      const int32_t group = set_.FindGroup(static_cast<uint32_t>(mark_));
      if (group != group_) use(group);
      // The step below leads past the label itself. With a label at 0, pictures at 1 and 2 and a
      // jump back at 3, the walk goes from 3 to 0 and then finds picture 1, while mark_ stays 0.
      frame_ = mark_;
    }
    ++frame_;
  }
  return kAtEnd;
}

ByteView BgAnimeEffect::fileOf(int32_t frame) const {
  // Works for records of the present group only. A record before it turns into a huge unsigned
  // place, which fails the check below just as one behind the group does.
  const auto place = static_cast<size_t>(frame - set_.GroupStart(group_));
  const std::vector<int32_t>& slots = banks_[bank_].slots;
  if (place >= slots.size() || slots[place] < 0) return {};
  const auto slot = static_cast<uint16_t>(slots[place]);
  return {files_.GetData(slot), files_.GetSize(slot)};
}

bool BgAnimeEffect::read(int32_t number) {
  // While the effect that was taken over shows the same frame, its picture is copied, which needs
  // neither the files nor a decoder.
  if (twin_ && twin_->frame_ == number && twin_->isSeen()) return picture_.Blt(twin_->background_.image(), 0, 0) == 0;
  const ImageSetData::Frame& frame = frames()[number];
  const ByteView data = fileOf(number);
  if (!data.empty() && picture_.LoadImageFile(services_.images, data, frame.x, frame.y, false) <= 0) return true;
  if (static_cast<size_t>(frame.image) < set_.names().size())
    logWarning("there is no such picture: " + set_.names()[frame.image].file);
  return false;
}

// Tells whether a frame hides all that was drawn before it, judged by place and size alone. Marks
// have no file and never do. The height in the header may be negative, hence its absolute value.
bool BgAnimeEffect::covers(int32_t number) const {
  const ImageSetData::Frame& frame = frames()[number];
  const ByteView data = fileOf(number);
  const SharedImage image = data.empty() ? nullptr : services_.images.DecodeMemory(data);
  return image && Rect::at(frame.x, frame.y, image->header.width, std::abs(image->header.height))
                      .contains(picture_.GetFullRect());
}

void BgAnimeEffect::show() {
  // When reading fails, the stage is not told to draw anew.
  if (!read(frame_)) return;
  const Rect whole = picture_.GetFullRect();
  if (isSeen()) background_.RefreshView({&whole, 1});
}

// Frames may be parts of the picture, which lie over those before them.
int BgAnimeEffect::playFrom(int32_t frame) {
  // Stopped until all has worked, so that code 4 leaves nothing running.
  state_ = kStopped;
  frame_ = frame;
  mark_ = -1;
  use(set_.FindGroup(frame));
  if (findFrame() != kFrameFound) return 4;
  // Looks back for the nearest frame that fills the picture, or for the start of the group, and
  // draws from there. If frame 8 is a part and 6 covers everything, 6 and 7 are read first and
  // show() adds 8.
  int32_t below = frame_;
  while (below > set_.GroupStart(group_) && !covers(below)) --below;
  for (; below < frame_; ++below) {
    if (isPicture(frames()[below])) read(below);
  }
  show();
  state_ = kPlaying;
  restartsTime_ = true;
  return 0;
}

int BgAnimeEffect::play() {
  if (const int code = playFrom(frame_)) return code;
  // Needed only the first time; once the stage shows picture_, show() refreshes it.
  if (!isSeen()) background_.stage()->SetBackgroundImage(&picture_, 0, 0, true);
  return 0;
}

void BgAnimeEffect::stop() {
  mark_ = -1;
  state_ = kStopped;
  if (isSeen()) background_.stage()->SetBackgroundImage(nullptr, 0, 0, true);
}

// True comes only when the stage is gone or the set has a bad mark. An animation that reaches its
// end stops but answers false, and its last picture stays.
bool BgAnimeEffect::Update(uint32_t now) {
  constexpr uint32_t kMostToCatchUp = 1000;
  if (!background_.stage()) return true;
  if (state_ != kPlaying) return false;
  if (std::exchange(restartsTime_, false)) start_ = now;
  const int32_t shown = frame_;
  const auto time = [&] { return static_cast<uint32_t>(frames()[frame_].time); };
  if (time() == 0) state_ = kStopped;  // it stays
  // After a long delay only one frame is made up for: 5000 behind with a frame time of 100, start_
  // becomes now - 100.
  if (*skipsFrames_ && now - start_ > std::max(kMostToCatchUp, time())) start_ = now - time();
  while (time() != 0 && now - start_ >= time()) {
    // When frames may be skipped, the rest of the time carries over: 250 after the start, frames
    // of 100 advance by two and 50 remain. Otherwise the clock starts at now, so each call moves
    // on by one frame at most.
    start_ = *skipsFrames_ ? start_ + time() : now;
    if (std::exchange(filesPending_, false)) use(group_);
    ++frame_;
    const Found found = findFrame();
    if (found == kFrameFound) continue;
    // The search has moved frame_ away, so it is set back to the picture that is still shown.
    frame_ = shown;
    if (found == kAtEnd) {
      state_ = kStopped;
      return false;
    }
    logWarning("an animation has a mark that means nothing");
    stop();
    return true;
  }
  if (frame_ != shown) show();
  return false;
}

// --- What others want and ask.

int32_t BgAnimeEffect::Control(const Args& args) {
  const auto from = [&](State wanted, State next) {
    if (state_ != wanted) return 3;
    state_ = next;
    return 0;
  };
  switch (args.number(0)) {
    case kSelect:
      select(std::max(args.number(1), 0), args.number(2));
      return 0;
    case kPlay:
      return state_ == kReady ? play() : 3;
    case kPause:
      return from(kPlaying, kPaused);
    case kResume:
      if (const int code = from(kPaused, kPlaying)) return code;
      // The next Update starts the clock anew, so the pause does not count and the frame gets its
      // full time again.
      restartsTime_ = true;
      return 0;
    case kStop:
      stop();
      return 0;
    case kLeaveLoop:
      // Without a label passed there is no loop to leave. The flag waits for the next jump back in
      // findFrame.
      if (mark_ < 0) return 3;
      leavesLoop_ = true;
      return 0;
    case kFinish: {
      if (state_ == kPlaying && !isLooping()) playFrom(end());
      // Asked again after the jump, because end() may give a label, and playing from a label sets
      // mark_.
      const int32_t place = state_ == kPlaying && isLooping() ? mark_ : frame_;
      args.out(1).set(set_.FindGroup(place));
      args.out(2).set(place);
      return 0;
    }
    default:
      return 2;
  }
}

int32_t BgAnimeEffect::TakeOver(const LayerEffect& effect) {
  const auto* other = dynamic_cast<const BgAnimeEffect*>(&effect);
  if (!other || other->frames().size() != frames().size()) return 1;
  // This comes before the copies below, because select() sets frame, mark and state itself.
  if (banks_[0].group != other->group_) select(other->group_, 0);
  frame_ = other->frame_;
  mark_ = other->mark_;
  state_ = other->state_;
  loops_ = other->loops_;
  leavesLoop_ = other->leavesLoop_;
  restartsTime_ = other->restartsTime_;
  start_ = other->start_;
  twin_ = other;
  // Makes the first step in Update call use(), which has the next group read, as this effect has
  // not done so itself.
  filesPending_ = true;
  if (!other->isSeen()) return 0;
  // Relies on twin_ being set above: the other's picture can be copied at once, before the own
  // files are there.
  read(frame_);
  background_.stage()->SetBackgroundImage(&picture_, 0, 0, true);
  return 0;
}

// The first mark of a range where loops begin.
int32_t BgAnimeEffect::markIn(int32_t first, int32_t end) const {
  for (int32_t i = first; i < end; ++i) {
    if (isMark(frames()[i], kLabel)) return i;
  }
  return -1;
}

// Where the run from the present frame comes to rest: at a picture with time 0 or the last
// picture, unless a label comes first. With pictures at 4 and 5, a label at 6, a picture at 7, a
// jump back at 8 and a picture with time 0 at 9, last becomes 9 and the answer is 6.
int32_t BgAnimeEffect::end() const {
  const auto count = static_cast<int32_t>(frames().size());
  int32_t last = frame_;
  for (int32_t i = frame_; i < count && frames()[last].time != 0; ++i) {
    if (isPicture(frames()[i])) last = i;
  }
  const int32_t mark = markIn(frame_, last);
  return mark >= 0 ? mark : last;
}

int32_t BgAnimeEffect::Query(const Args& args) {
  switch (args.number(0)) {
    case kState:
      return state_;
    case kLoops:
      return isLooping();
    case kGroup:
      return group_;
    case kFrame:
      return frame_;
    case kNextMark:
      // The search starts behind the present frame and stays within its group; -1 means that no
      // label follows there.
      return markIn(frame_ + 1, set_.GroupEnd(group_));
    case kNextGroupWithMark:
      for (int32_t group = group_ + 1; group < set_.groupCount(); ++group) {
        if (markIn(set_.GroupStart(group), set_.GroupEnd(group)) >= 0) return group;
      }
      return -1;
    default:
      return -1;
  }
}

}  // namespace vn
