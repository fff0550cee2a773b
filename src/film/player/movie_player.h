// Plays a movie: one thread decodes pictures into a queue, another the sound into the mixer, and both follow one clock,
// which counts the sound that was heard, or the time where there is none. All movie libraries hand out this class;
// where the pictures go is up to the program.
//
// A movie that stands has threads only while it is ready to run: playing, paused, or after a seek.
#pragma once

#include <atomic>

#include "film/player/movie_clock.h"
#include "film/player/picture_queue.h"
#include "film/player/sound_output.h"
#include "platform/platform.h"

namespace vn {

class MoviePlayer : public MovieControl {
 public:
  // A MovieFactory. `needsPictures` refuses what has only sound.
  static int Open(std::unique_ptr<MovieControl>* movie, Platform& platform, const MovieSource& source,
                  bool needsPictures);
  MoviePlayer(Platform& platform, std::unique_ptr<MovieDecoder> decoder, std::unique_ptr<Library> library = {});
  ~MoviePlayer() override { leave(); }

  int Play() override;
  int Pause() override;
  int Resume() override;
  int Stop() override;
  int Seek(MovieTime position) override;
  int StepFrames(int32_t count) override;
  int AddRate(double change) override;
  int SetRate(double rate) override;
  int SetVolume(int32_t hundredthsOfDecibel) override;

  MovieTime GetDuration() const override { return facts_.length; }
  MovieTime GetPosition() const override;
  MovieState GetState() const override;
  Size GetVideoSize() const override { return facts_.picture; }
  bool IsEndOfStream(bool playsAgain = false) const override;
  bool IsCompleted(bool playsAgain = false) const override;
  bool Advance() override;
  bool IsPictureDue() const override;
  EngineBitmap* GetPicture() override;

  bool heardInBackground = true;

 private:
  bool enter(MovieTime position, MovieTime early = 0);
  void leave();
  bool canGoOn() const;
  void run();
  void halt();
  void start();  // the lock is held, here
  bool cued() const { return pictureReady_ && soundReady_; }
  MovieTime time() const;  // and here
  MovieTime onWay() const;
  MovieTime now() const;

  void makePictures();
  void makeSound();
  void isReady(bool MoviePlayer::*track);
  void rest(Event& event, uint32_t milliseconds);

  bool hasPictures() const { return facts_.picture != Size{}; }
  bool hasSound() const { return facts_.channels > 0; }

  Platform& platform_;
  const std::unique_ptr<Library> library_;  // before what comes from it
  const std::unique_ptr<MovieDecoder> decoder_;
  const MovieFacts facts_;

  // What the operations have asked for. Their thread's alone.
  MovieState state_ = MovieState::kStopped;
  int32_t pauses_ = 0;

  PictureQueue pictures_;
  Event pictureTaken_, soundWanted_;
  std::atomic<bool> leaving_ = false;

  mutable Lock lock_;  // of the clock and of who starts it
  std::unique_ptr<SoundOutput> sound_;
  bool ready_ = false;                     // the threads are there
  bool wanted_ = false, running_ = false;  // it runs as soon as there is something to see and to hear
  bool pictureReady_ = false, soundReady_ = false;
  int32_t steps_ = 0;     // pictures to show while the clock stands
  bool stepped_ = false;  // they have left the sound behind
  bool moved_ = false;    // while it is paused: the picture of the new place is to be seen
  bool seen_ = false;     // a picture since it was made ready
  MovieTime at_ = 0;      // where it stood last
  mutable MovieClock clock_;
  double rate_ = 1;
  int32_t volume_ = 0;

  Thread pictureThread_, soundThread_;
};

}  // namespace vn
