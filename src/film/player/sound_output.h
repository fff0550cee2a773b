// A movie's sound on its way to the mixer, and its clock: every sample has its place in time, so that what is heard
// tells where the movie is. One thread writes; any may ask. Silence stands wherever nothing was written, also behind
// the end, where the clock goes on. The player owns the one, and makes another after every seek.
#pragma once

#include <memory>
#include <span>

#include "film/decoder/movie_decoder.h"
#include "platform/mixer.h"
#include "platform/threads.h"

namespace vn {

class SoundOutput {
 public:
  SoundOutput(Mixer& mixer, uint16_t channels, MovieTime begin, bool global);

  // --- The writer. False: the time lies too far ahead, or there is no room yet; nothing was taken.
  bool write(std::span<const int16_t> samples, MovieTime from);
  void end();   // no more will come
  bool rest();  // lets silence follow what was written; false when nothing but silence is left

  // --- Anybody.
  void run();
  void halt();
  void setRate(double rate);
  void setVolume(int32_t hundredthsOfDecibel) { voice_->setVolume(hundredthsOfDecibel); }
  MovieTime time() const;              // of what is heard; before the beginning until that is
  MovieTime onWay() const;             // taken by the device and not heard yet
  MovieTime ahead() const;             // written and not taken yet
  bool endedIn(MovieTime time) const;  // all of it will have been heard

 private:
  int64_t heard() const;
  void clear(int64_t upTo);
  void put(int64_t frame, std::span<const int16_t> samples);

  const uint16_t channels_;
  const MovieTime begin_;  // of frame 0
  const int64_t ring_;     // frames
  const std::unique_ptr<Voice> voice_;

  mutable Lock lock_;  // of all that follows
  bool running_ = false, ended_ = false;
  int64_t heardBefore_ = 0;  // until the voice last started
  int64_t written_ = 0;      // where the next piece goes when it follows the last one
  int64_t cleared_;          // up to here stands nothing old
};

}  // namespace vn
