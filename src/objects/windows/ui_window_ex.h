// The message window of scripts: writes the messages of the game's text drawer as fast as the player reads, with the
// speaker's name in a window of its own, and a mark where it waits. A click or a key completes the page and turns it;
// the skip key, the skip box and the player's settings show messages at once. The factory owns the window; name window,
// skip box and mark belong to the script and may die before it.
#pragma once

#include <functional>
#include <optional>

#include "framework/task_list.h"
#include "objects/text/message_text_parser.h"
#include "objects/widgets/image_strip.h"
#include "objects/widgets/toggle_button.h"
#include "objects/windows/screen_input.h"
#include "objects/windows/ui_window.h"

namespace vn {

struct Settings;

// What a message window needs of the game.
struct MessageServices {
  MessageTextParser& text;
  TaskList& tasks;
  const Settings& settings;
  ScreenInput& input;
  std::function<bool()> skipKeyDown, dialogOpen;
};

class UiWindowEx : public UiWindow {
 public:
  UiWindowEx(YgpPluginHost& pictures, const MessageServices& services) : UiWindow(pictures), services_(services) {}
  ~UiWindowEx() override { ReleaseResources(false); }

  UiKind GetType() const override { return UiKind::kExtendedWindow; }

  // The numbers are what scripts see.
  enum State : uint8_t { kReady = 0, kTyping = 1, kWaiting = 2, kFinished = 3, kSkipped = 4 };
  State state() const { return state_; }
  // Where it has stopped last: 0 behind a character, 1 to 3 at a wait, 5 at the end (as MessageToken), 255 at a tag
  // without end.
  uint8_t lastStop() const { return lastStop_; }

  // Begins the present message. `maySkip`: the player's wish to pass over what he has read counts. 0; 2 the name's
  // second field is too long; 3 the mark has no picture, or nowhere to stand.
  int StartText(bool maySkip);
  int ShowWholeText();  // up to the next page, at once. 0; 2 as above
  // The player goes on: the page is completed, or turned. False: the message has no use for it.
  bool GoOn();
  // 0 goes on to the next character, 1 to the end of the page, 2 over all waits to the next page or the end, 3 as the
  // player does where it waits. 0; 1: not possible now; 2: there is no such command.
  int ControlText(uint8_t command);

  bool clickCompletes = true;  // the page, while it is being written
  void SetWaitMarkStrip(ImageStrip* strip);
  // Alignments of DrawStringAligned; from 4 on the name is spread over the window.
  void SetNameWindow(UiWindow* window, uint8_t alignment);
  void SetSkipBox(ToggleButton* box) { skipBox_ = box; }
  const std::string& secondNameField() const { return secondName_; }  // up to 15 bytes

  void NewPage(bool redraw) override;
  int NewLine() override;
  int MoveTo(int32_t x, int32_t y) override;
  void Show(bool visible) override;
  void ReleaseResources(bool keepPlace) override;
  int SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw) override;

 private:
  class StepTask;
  struct Pace {
    bool atOnce = false;
    uint32_t interval = 0;  // milliseconds from character to character
  };
  // What comes when a page is complete and the text goes on.
  enum class NextPage : uint8_t { kNone, kOfSameText, kNew };

  int begin(bool wholeText, bool maySkip);
  bool showName();
  void update(uint32_t now);
  int step(bool atOnce);
  int wait(MessageToken::Kind kind);
  void endWait();
  void showPage();
  void skip();
  void finish(State state);
  bool skips() const;

  int putCharacter(const MessageToken& token);
  void putTag(const MessageToken& token);
  int32_t letterHeightAfter(int32_t change) const;
  void makeRoomForLine(size_t from);
  void beginPage(NextPage how);
  void showWaitMark(bool on);

  const MessageServices services_;
  Weak<TimedTask> task_;
  State state_ = kReady;
  uint8_t lastStop_ = 0;
  NextPage nextPage_ = NextPage::kNone;
  Pace pace_;
  bool skipsRead_ = false;  // the player has read the message and wants to pass over it
  std::optional<uint32_t> nextStep_;
  bool waited_ = false;      // already before this frame: the player has seen that the page is complete
  bool controlled_ = false;  // by the script, since: what the player has pressed meanwhile has done its work
  size_t lineFrom_ = 0;  // of the text, where the next line begins

  Weak<UiWindow> nameWindow_;
  uint8_t nameAlignment_ = 0;
  bool nameShown_ = false;
  std::string secondName_;
  Weak<ToggleButton> skipBox_;
  Weak<ImageStrip> waitMarkStrip_;
  Weak<TimedTask> waitMark_;
};

}  // namespace vn
