// The platform of tests and rehearsals: no screen, no sound card, virtual time. The game's side sees an ordinary
// platform; whoever rehearses it puts input in and takes pictures, sound and events out through this interface.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/platform.h"

namespace vn {

struct OfflineOptions {
  std::string home;                   // host folder that holds the special folders; empty: a temporary one
  FileTime start{132539328000000000};  // calendar at the first moment: 2021-01-01 00:00 universal time
  bool recordSound = false;
  Size desktop{1920, 1080};
  bool hasDisplay = true, hasSound = true;
  bool virtualTime = true;            // false: real time and threads, for tests of services alone
};

class OfflinePlatform : public Platform {
 public:
  // What happened, in order: a dialog with its answer, a new title.
  struct Happening {
    uint32_t time;
    std::string kind, text, answer;
  };

  // `work` runs when the clock reaches `time` (milliseconds after the first frame), while the game waits for events.
  virtual void at(uint32_t time, std::function<void()> work) = 0;
  virtual void put(const WindowEvent& event) = 0;  // input, as the window would deliver it; keeps pointer and keys
  // Answers for the dialogs in the order in which they open: "yes", "no", "ok", "cancel", "text ...", "file ...", a
  // number for a sheet. Without one a dialog is refused.
  virtual void answer(const std::string& answer) = 0;
  virtual void onHappening(std::function<void(const Happening&)> listener) = 0;
  virtual std::vector<int16_t> takeSound() = 0;  // 44100 Hz stereo, heard so far (with recordSound)
  virtual uint32_t framesShown() const = 0;
};

std::unique_ptr<OfflinePlatform> makeOfflinePlatform(const OfflineOptions& options = {});

}  // namespace vn
