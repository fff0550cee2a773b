// The platform of tests and rehearsals: no screen, no sound card, virtual time. The game's side sees an ordinary
// platform; whoever rehearses it puts input in and takes pictures, sound and events out through this interface.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/platform.h"

namespace vn {

// Exit code of a process whose threads all wait for each other.
constexpr int kStandstillCode = 124;

struct OfflineOptions {
  std::string home;                            // host folder that holds the special folders; empty: a temporary one
  FileTime start = VirtualTime::kFirstMoment;  // calendar at the first moment
  bool recordSound = false;
  Size desktop{1920, 1080};
  bool hasDisplay = true, hasSound = true;
  bool virtualTime = true;  // false: real time and threads, for tests of services alone
};

class OfflinePlatform : public Platform {
 public:
  struct Happening {
    enum Kind : uint8_t {
      kFrame,   // a picture was shown
      kDialog,  // text: its question, else its title; answer: as answer() takes them
      kTitle,   // text: the window's new title
      kLog,     // text: a line of the log
    };
    Kind kind;
    uint32_t time;  // milliseconds after the first frame, 0 before it
    std::string text, answer;
  };

  // `work` runs on a thread of its own when `time` (milliseconds after the first frame) has come.
  virtual void at(uint32_t time, std::function<void()> work) = 0;
  // Input, as the window would deliver it; keeps pointer, keys and the window's state.
  virtual void put(const WindowEvent& event) = 0;
  // Answers for the dialogs in the order in which they open: "yes", "no", "ok", "cancel", "text ...", "file ..." (a
  // host path, or a name in the dialog's folder), a number for a sheet. Without a fitting one a dialog is refused.
  virtual void answer(const std::string& answer) = 0;
  virtual void onHappening(std::function<void(const Happening&)> listener) = 0;
  virtual std::vector<int16_t> takeSound() = 0;  // 44100 Hz stereo, heard since the last call (with recordSound)
  virtual uint32_t framesShown() const = 0;
  virtual uint32_t time() const = 0;     // as in Happening
  virtual Size pictureSize() const = 0;  // of window().shownPicture()
  // Why nothing will go on but for the thread that asks; empty while something does. Only in virtual time. When no
  // thread is left to ask, the process ends with kStandstillCode, the last happening being the reason in the log.
  virtual std::string standstill() const = 0;
};

std::unique_ptr<OfflinePlatform> makeOfflinePlatform(const OfflineOptions& options = {});

}  // namespace vn
