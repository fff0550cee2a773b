/*
 * Opens a movie through a decoder library and plays it with one thread for its pictures and one
 * for its sound. To change place, enter ends the old threads, seeks the decoder and starts new
 * ones; run then asks for playing, and start sets the clock going once both tracks have reported
 * through isReady. halt keeps the place in at_, from where the next run goes on. The threads rest
 * on two events, which start and leave set, and Advance too when it has taken a picture. lock_
 * guards the clock and the flags that both sides use.
 */
#include "film/player/movie_player.h"

#include <algorithm>
#include <cmath>

#include "platform/log.h"

namespace vn {

namespace {

constexpr MovieTime kSoundAhead = kMovieSecond / 2;
constexpr size_t kPieceFrames = kMovieSampleRate / 10;
constexpr uint32_t kLookForRoom = 20, kLookAtSound = 100;      // milliseconds
constexpr MovieTime kLate = kMovieSecond / 5;                  // pictures are left out from then on
constexpr double kSlowestSound = 0.01, kQuickestSound = 2.25;  // that the mixer plays

}  // namespace

int MoviePlayer::Open(std::unique_ptr<MovieControl>* movie, Platform& platform, const MovieSource& source,
                      bool needsPictures) {
  if (!movie) return kNoPlaceForMovie;
  if (!source.read || source.container >= kWindowsMedia) return kNoMovieSource;
  std::string error;
  std::unique_ptr<Library> library = platform.system().loadLibrary("filmdecoder", &error);
  auto* const open = library ? library->function<OpenMovieDecoder>("OpenDecoder") : nullptr;
  if (!open) {
    logError("Movies cannot be played: " + error);
    return kNoMovieDecoder;
  }
  std::unique_ptr<MovieDecoder> decoder(open(source));
  if (!decoder || (needsPictures && decoder->facts().picture == Size{})) return kMovieNotRendered;
  auto player = std::make_unique<MoviePlayer>(platform, std::move(decoder), std::move(library));
  if (player->hasPictures() && !player->pictures_.create(player->facts_.picture)) return kMovieNotRendered;
  player->heardInBackground = source.heardInBackground;
  *movie = std::move(player);
  return kMovieOpen;
}

MoviePlayer::MoviePlayer(Platform& platform, std::unique_ptr<MovieDecoder> decoder, std::unique_ptr<Library> library)
    : platform_(platform), library_(std::move(library)), decoder_(std::move(decoder)), facts_(decoder_->facts()) {}

// --- Operations.

int MoviePlayer::Play() {
  // What plays again shows its last pictures until the new beginning is heard.
  PictureQueue::Entries last;
  // Sound still in the device is to be heard out. With 0.2 s on the way at 10 s, a picture for
  // 10.1 s is moved to -0.1 s, and the clock begins at -0.2 s.
  MovieTime early = 0;
  if (IsEndOfStream(true)) {
    const ScopedHold hold(lock_);
    early = onWay();
    last = pictures_.takeWaiting(time() + early);
  }
  const bool entered = enter(0, early);
  // Only after enter, which empties the queue; and even when that failed, for the queue would
  // otherwise lose the memory of these pictures.
  pictures_.putFirst(std::move(last));
  if (!entered) return 3;
  run();
  state_ = MovieState::kPlaying;
  pauses_ = 0;
  return 0;
}

int MoviePlayer::Pause() {
  ++pauses_;
  if (state_ == MovieState::kStopped) return 0;
  halt();
  state_ = MovieState::kPaused;
  const ScopedHold hold(lock_);
  // Paused before a picture was seen, the movie still shows one when it comes.
  moved_ |= !seen_;
  return 0;
}

int MoviePlayer::Resume() {
  pauses_ = std::max(pauses_ - 1, 0);
  if (pauses_ > 0) return 0;
  // After single steps, or without threads, everything is set up anew at the current place, so
  // that sound and pictures agree again.
  if (!canGoOn() && !enter(GetPosition())) return 2;
  run();
  state_ = MovieState::kPlaying;
  return 0;
}

int MoviePlayer::Stop() {
  leave();
  state_ = MovieState::kStopped;
  pauses_ = 0;
  return 0;
}

int MoviePlayer::Seek(MovieTime position) {
  if (position < 0 || (facts_.length > 0 && position > facts_.length)) return 2;
  if (!enter(position)) return 3;
  if (state_ == MovieState::kPlaying) run();
  if (state_ == MovieState::kPaused) {
    const ScopedHold hold(lock_);
    moved_ = true;
  }
  // One Resume is enough after this, however often Pause was called.
  pauses_ = 0;
  return 0;
}

int MoviePlayer::StepFrames(int32_t count) {
  if (!hasPictures()) return 2;
  if (count < 1) return 3;
  if (state_ != MovieState::kPaused) Pause();
  if (!ready_ && !enter(GetPosition())) return 4;
  const ScopedHold hold(lock_);
  // Steps add up until Advance takes them; the sum stops at INT32_MAX instead of overflowing.
  steps_ = count > INT32_MAX - steps_ ? INT32_MAX : steps_ + count;
  return 0;
}

int MoviePlayer::AddRate(double change) { return change == 0 || SetRate(rate_ + change) == 0 ? 0 : 3; }

int MoviePlayer::SetRate(double rate) {
  if (!std::isfinite(rate) || rate <= 0) return 2;
  if (hasSound() && (rate < kSlowestSound || rate > kQuickestSound)) return 2;
  const ScopedHold hold(lock_);
  // Time passed so far counts at the old rate: 10 s at rate 1 and then 3 s at rate 2 make 16 s,
  // not 26.
  at_ = time();
  rate_ = rate;
  if (sound_) sound_->setRate(rate);
  clock_.start(at_, rate);
  return 0;
}

int MoviePlayer::SetVolume(int32_t hundredthsOfDecibel) {
  const ScopedHold hold(lock_);
  volume_ = hundredthsOfDecibel;
  if (sound_) sound_->setVolume(volume_);
  return 0;
}

// --- What it is doing.

MovieTime MoviePlayer::time() const {
  if (!running_) return at_;
  // The sound's time may lie before its beginning at first; the movie does not fall back behind
  // at_.
  return sound_ ? std::max(sound_->time(), at_) : clock_.time();
}

MovieTime MoviePlayer::onWay() const { return running_ && sound_ ? sound_->onWay() : 0; }

MovieTime MoviePlayer::GetPosition() const {
  return std::clamp<MovieTime>(now(), 0, facts_.length > 0 ? facts_.length : INT64_MAX);
}

MovieTime MoviePlayer::now() const {
  const ScopedHold hold(lock_);
  return time();
}

MovieState MoviePlayer::GetState() const {
  if (state_ == MovieState::kPlaying) return state_;
  if (!ready_) return MovieState::kStopped;
  const ScopedHold hold(lock_);
  return cued() ? MovieState::kPaused : MovieState::kChanging;
}

bool MoviePlayer::canGoOn() const {
  const ScopedHold hold(lock_);
  return ready_ && !stepped_;
}

bool MoviePlayer::IsEndOfStream(bool playsAgain) const {
  const ScopedHold hold(lock_);
  // With playsAgain the end comes early by the sound still on its way, so that Play can join the
  // new beginning to it.
  return ready_ && hasPictures() && pictures_.endedAt(time() + (playsAgain ? onWay() : 0));
}

bool MoviePlayer::IsCompleted(bool playsAgain) const {
  const ScopedHold hold(lock_);
  const MovieTime early = playsAgain ? onWay() : 0;
  return ready_ && (!hasPictures() || pictures_.endedAt(time() + early)) && (!sound_ || sound_->endedIn(early));
}

bool MoviePlayer::Advance() {
  const ScopedHold hold(lock_);
  bool changed = false;
  if (running_) {
    changed = pictures_.advance(time());
  } else {
    // The first picture belongs to the place, though many movies begin a little after 0.
    if (moved_) changed = pictures_.advance(at_) || (!seen_ && pictures_.step());
    // Steps that find no picture waiting stay for the next call.
    for (; steps_ > 0 && pictures_.step(); --steps_) changed = stepped_ = true;
    if (stepped_) at_ = pictures_.shown()->when.from;
  }
  if (changed) pictureTaken_.set();
  seen_ |= changed;
  return changed;
}

bool MoviePlayer::IsPictureDue() const {
  const ScopedHold hold(lock_);
  if (running_) return pictures_.due(time());
  // Asks what Advance would do: INT64_MAX makes whatever waits due, INT64_MIN nothing.
  return pictures_.due(steps_ > 0 || (moved_ && !seen_) ? INT64_MAX : moved_ ? at_ : INT64_MIN);
}

EngineBitmap* MoviePlayer::GetPicture() { return pictures_.shown() ? &pictures_.shown()->pixels : nullptr; }

// --- Starting and ending.

// Gets everything ready to run from there, or from a little earlier.
bool MoviePlayer::enter(MovieTime position, MovieTime early) {
  leave();
  decoder_->seek(position);
  {
    const ScopedHold hold(lock_);
    at_ = position - early;
    // A track that the movie lacks counts as ready, or cued would never be true.
    pictureReady_ = !hasPictures();
    soundReady_ = !hasSound();
    if (hasSound()) {
      sound_ = std::make_unique<SoundOutput>(platform_.mixer(), facts_.channels, position, heardInBackground);
      sound_->setVolume(volume_);
      sound_->setRate(rate_);
    }
    ready_ = true;
  }
  if (hasPictures()) pictureThread_ = Thread("movie pictures", [this] { makePictures(); });
  if (hasSound()) soundThread_ = Thread("movie sound", [this] { makeSound(); });
  if (pictureThread_.running() == hasPictures() && soundThread_.running() == hasSound()) return true;
  leave();
  return false;
}

void MoviePlayer::leave() {
  halt();
  // Set before the decoder and the events wake the threads, so that they see it and end. The lock
  // stays free during the joins, because the threads take it; sound_ goes only afterwards, because
  // makeSound uses it.
  leaving_ = true;
  decoder_->interrupt();
  pictureTaken_.set();
  soundWanted_.set();
  pictureThread_.join();
  soundThread_.join();
  pictureTaken_.reset();
  soundWanted_.reset();
  leaving_ = false;
  pictures_.restart();
  const ScopedHold hold(lock_);
  ready_ = stepped_ = moved_ = seen_ = false;
  steps_ = 0;
  sound_.reset();
}

// The clock starts when there is something to see and to hear.
void MoviePlayer::start() {
  // Called by run and by isReady: whichever comes last sets the clock going.
  if (!wanted_ || running_ || !cued()) return;
  running_ = true;
  clock_.start(at_, rate_);
  if (sound_) sound_->run();
  pictureTaken_.set();
  soundWanted_.set();
}

void MoviePlayer::run() {
  const ScopedHold hold(lock_);
  wanted_ = true;
  steps_ = 0;  // those not seen yet would be taken in the next pause
  start();
}

void MoviePlayer::halt() {
  const ScopedHold hold(lock_);
  wanted_ = false;
  if (!running_) return;
  // time gives at_ as soon as running_ is false, so the place is taken first.
  at_ = time();
  if (sound_) sound_->halt();
  running_ = false;
}

// --- The threads.

// Something can be seen or heard, or nothing will come for now.
void MoviePlayer::isReady(bool MoviePlayer::*track) {
  const ScopedHold hold(lock_);
  this->*track = true;
  start();
}

// A movie that stands wants nothing until it runs.
void MoviePlayer::rest(Event& event, uint32_t milliseconds) {
  bool running;
  {
    const ScopedHold hold(lock_);
    running = running_;
  }
  event.wait(running ? milliseconds : kForever);
}

void MoviePlayer::makePictures() {
  MovieTime reached = now();
  while (!leaving_) {
    const MovieTime time = now();
    PictureQueue::Entry picture = pictures_.room(time);
    if (!picture) {
      rest(pictureTaken_, kLookForRoom);
      continue;
    }
    // With the clock at 10.3 s and the last picture ending at 10 s, the 0.3 s between them exceed
    // kLate, and the decoder is told so.
    const Decoded got = decoder_->readPicture(picture->pixels, picture->when, time - reached > kLate);
    if (got == Decoded::kOne) {
      reached = picture->when.to;
      pictures_.push(std::move(picture));
    } else {
      pictures_.giveBack(std::move(picture));
    }
    if (got == Decoded::kEnd) break;
    isReady(&MoviePlayer::pictureReady_);
    if (got == Decoded::kLater) rest(pictureTaken_, kLookForRoom);
  }
  pictures_.end();
  // Also for a track without a single picture, which would otherwise hold up the start.
  isReady(&MoviePlayer::pictureReady_);
}

void MoviePlayer::makeSound() {
  const auto wait = [&] {
    // By now enough is written ahead, or nothing will come for a while.
    isReady(&MoviePlayer::soundReady_);
    rest(soundWanted_, kLookAtSound);
  };
  std::vector<int16_t> samples;
  MovieTime from = 0;
  for (Decoded got; !leaving_ && (got = decoder_->readSound(samples, from)) != Decoded::kEnd;) {
    if (got == Decoded::kLater) {
      wait();
      continue;
    }
    const size_t piece = kPieceFrames * facts_.channels;
    // Pieces of a tenth of a second: 0.25 s of samples go as 0.1, 0.1 and 0.05 s.
    for (size_t i = 0; i < samples.size(); i += piece, from += kMovieSecond / 10) {
      const auto part = std::span(samples).subspan(i, std::min(piece, samples.size() - i));
      while (!leaving_ && (sound_->ahead() > kSoundAhead || !sound_->write(part, from))) wait();
    }
  }
  sound_->end();
  // Sound shorter than kSoundAhead may never have waited, so it is reported here.
  isReady(&MoviePlayer::soundReady_);
  while (!leaving_ && sound_->rest()) rest(soundWanted_, kLookAtSound);
}

}  // namespace vn
