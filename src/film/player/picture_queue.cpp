#include "film/player/picture_queue.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace vn {

namespace {

constexpr int64_t kPictures = 8, kFewest = 3, kMostBytes = 128 << 20;
// A picture is due half a refresh early: the display shows it a little later than it is asked for.
constexpr MovieTime kEarly = 8 * kMovieMillisecond;
// No display asks quite evenly. One that is as quick as the movie would miss a picture here and see one twice there,
// if the next became due right when it asks. So a picture is left out only for one that has been due for longer.
constexpr MovieTime kUneven = 4 * kMovieMillisecond;
constexpr MovieTime kUnseen = 50 * kMovieMillisecond;  // nobody asks

bool isDue(const MoviePicture& picture, MovieTime now) { return picture.when.from - kEarly <= now; }

}  // namespace

bool PictureQueue::create(Size size) {
  const int64_t bytes = pitchFor(size.width, 32) * size.height;
  const int64_t count = std::clamp(kMostBytes / std::max<int64_t>(bytes, 1), kFewest, kPictures);
  for (int64_t i = 0; i < count; ++i) {
    free_.push_back(std::make_unique<MoviePicture>());
    if (free_.back()->pixels.Create(size.width, size.height, 32) != 0) return false;
  }
  return true;
}

PictureQueue::Entry PictureQueue::room(MovieTime now) {
  const ScopedHold hold(lock_);
  Entry entry;
  if (!free_.empty()) {
    entry = std::move(free_.back());
    free_.pop_back();
  } else if (waiting_.size() > 1 && isDue(*waiting_[1], now - kUnseen)) {
    entry = std::move(waiting_.front());
    waiting_.pop_front();
  }
  return entry;
}

void PictureQueue::push(Entry picture) {
  const ScopedHold hold(lock_);
  end_ = picture->when.to;
  waiting_.push_back(std::move(picture));
}

void PictureQueue::giveBack(Entry picture) {
  const ScopedHold hold(lock_);
  free_.push_back(std::move(picture));
}

void PictureQueue::end() {
  const ScopedHold hold(lock_);
  ended_ = true;
}

void PictureQueue::show() {
  if (shown_) free_.push_back(std::move(shown_));
  shown_ = std::move(waiting_.front());
  waiting_.pop_front();
}

bool PictureQueue::advance(MovieTime now) {
  const ScopedHold hold(lock_);
  bool changed = false;
  for (; !waiting_.empty() && isDue(*waiting_.front(), changed ? now - kUneven : now); changed = true) show();
  return changed;
}

bool PictureQueue::due(MovieTime now) const {
  const ScopedHold hold(lock_);
  return !waiting_.empty() && isDue(*waiting_.front(), now);
}

bool PictureQueue::step() {
  const ScopedHold hold(lock_);
  if (waiting_.empty()) return false;
  show();
  return true;
}

PictureQueue::Entries PictureQueue::takeWaiting(MovieTime end) {
  const ScopedHold hold(lock_);
  for (const Entry& picture : waiting_) picture->when = {picture->when.from - end, picture->when.to - end};
  return std::exchange(waiting_, {});
}

void PictureQueue::putFirst(Entries pictures) {
  const ScopedHold hold(lock_);
  waiting_.insert(waiting_.begin(), std::move_iterator(pictures.begin()), std::move_iterator(pictures.end()));
}

void PictureQueue::restart() {
  const ScopedHold hold(lock_);
  std::move(waiting_.begin(), waiting_.end(), std::back_inserter(free_));
  waiting_.clear();
  ended_ = false;
  end_ = 0;
}

bool PictureQueue::endedAt(MovieTime now) const {
  const ScopedHold hold(lock_);
  return ended_ && now >= end_;
}

}  // namespace vn
