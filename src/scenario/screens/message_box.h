// What the game tells and asks the player within its own picture: a notice that slides in at the bottom left, and a box
// with one or two buttons that waits for the answer. Both stand over everything else on the screen's stage. Game owns
// the one; its fonts are lent to scripts.
#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "display/images/dib_surface.h"
#include "framework/task_list.h"
#include "objects/compositor/sprite.h"
#include "objects/text/gdi_text_font.h"
#include "objects/text/glyph_font.h"
#include "objects/widgets/surface_sprite.h"

namespace vn {

class DrawStage;
class UiObject;
struct Game;

class MessageBoxWindow {
 public:
  explicit MessageBoxWindow(Game& game);

  GlyphFont systemFont, boxFont;

  // --- Notices. A new one takes the place of the last. 0; 1 no text; 2, 3 it cannot be shown.
  int ShowNotice(std::string_view text, uint32_t delay);
  void CancelNotice();
  TimedTask* RunningNotice() const { return notice_.get(); }  // null: there is none

  // --- Questions.
  enum class Kind : uint8_t { kOk, kOkCancel, kYesNo };
  // What boxes answer: 0 cancel or no, 1 OK or yes.
  enum Answer : int { kUnwinds = -1, kNoScreen = -2, kNo = 0, kYes = 1 };
  struct Question {
    Kind kind = Kind::kOk;
    std::string_view text;
    bool silent = false;               // without the sound of a yes
    bool zooms = true;                 // it grows out of a point, and goes back there
    std::optional<int32_t> x, y;       // none: in the middle
    bool underPointer = false;         // with its default button there, or without one the last
    std::optional<int> defaultButton;  // 0 the first; the pointer moves there
    DrawStage* stage = nullptr;        // null: the screen's
  };
  int ShowModal(const Question& question);

  // Moves the pointer onto an object, or gives it the keys when the pointer is parked. 0; 1 only the keys; -1 unwind;
  // -2 there is no such object.
  int MovePointerTo(UiObject* object, bool wait, Weak<TimedTask>* started = nullptr);

 private:
  struct Box;
  bool drawBox(Box& box, std::string_view text);
  bool placeButtons(Box& box, const Question& question);
  int open(Box& box, const Question& question);
  int zoom(Box& box, bool in);
  int waitFor(Box& box, const Weak<TimedTask>& task);
  int waitForAnswer(Box& box);
  void enter(UiObject& object);

  Game& game_;
  GdiTextFont noticeFont_;
  DibSurface noticeImage_;
  Sprite noticeSprite_;
  Weak<TimedTask> notice_;
};

}  // namespace vn
