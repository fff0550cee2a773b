// The text window of scenes: lays a page out first, draws it aside, and then reveals it pixel by pixel as fast as the
// player reads, with a soft front. Ruby, indents and embedded commands belong to the page. A scene has two: the message
// window, and a hidden panel window in which pages are measured for the history. SceneWindows owns them.
//
// In a page, "\0[" begins an embedded command (see SceneInterpreter), "@" and digits are an icon, "@@" is an "@".
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/task_list.h"
#include "objects/widgets/image_strip.h"
#include "objects/windows/ui_window.h"
#include "scenario/nvs/page_layout.h"
#include "scenario/nvs/page_owner.h"
#include "scenario/nvs/scene_state.h"

namespace vn {

class NvsTextWindow : public UiWindow {
 public:
  NvsTextWindow(PageOwner& owner, TaskList& tasks, YgpPluginHost& pictures)
      : UiWindow(pictures), owner_(owner), tasks_(tasks) {}
  ~NvsTextWindow() override { ReleaseResources(false); }

  // --- The page.
  void SetPageText(std::string_view text, std::string_view speaker, std::string_view voice);
  void ClearPageText();  // and all that is seen of it
  void EmptyPage();      // the same, but the window is also seen without a text, until the next page
  const std::string& pageText() const { return text_; }
  std::string_view speaker() const { return speaker_.view(); }
  std::string_view voice() const { return voice_.view(); }

  // On a fresh background and with the speaker's name. `characterTime` is in milliseconds, 0: at once. A page that has
  // more lines than the window goes on behind them: `from` is a place in its text without its commands, which is then
  // seen. 0; 2: another page is still being revealed.
  int ShowPage(uint32_t characterTime, size_t from = 0);
  bool ShowRest(uint32_t characterTime);  // the lines that follow those which are seen; false: there are none
  bool goesOn() const { return seenTo_ < page_.lines().size(); }
  size_t shownFrom() const { return beginOf(seenFrom_); }  // see ShowPage
  std::string_view textSoFar() const;                      // without the lines that are still to come
  bool revealing() const { return reveal_ != Reveal::kIdle; }
  bool FinishPage();                                   // reveals the rest at once; false: there is none
  void RedrawPage();                                   // at once, after the window or its fonts have changed
  int32_t characterCount() const { return written_; }  // of the text that was shown last

  // The marks that stand behind a complete page while it waits for the player, of which one is chosen. `cells` stand
  // side by side; where the last line has no room left, the mark stands at `place`. A new page has none yet.
  void AddPageCursor(DibSurface* picture, int32_t cells, uint32_t cellTime, Point place);
  void SelectPageCursor(size_t index);
  void ShowPageCursor(bool on);

  int32_t largestLetters() const;  // that the window has room for

  // --- Texts beside the page, for windows that show none.
  Size Measure(std::string_view text);                   // empty without characters
  void DrawPageAt(std::string_view text, Point offset);  // at once; the offset is from where a page begins

  // --- What embedded commands do while a page is laid out and written.
  bool MarkRubyBase();  // the text that follows gets ruby; false: nothing is being written
  // Over the text since the mark, or over the last character. 0; 1 nothing is being written; 2 no font for it, or no
  // text; 3 there is nothing below it.
  int PutRuby(std::string_view text);
  int NewLine() override;

  // --- Settings.
  std::string indentCharacters;   // a page that begins with one of them goes on indented
  bool joinsLines = false;        // only the window breaks lines, since it is not the one that the text was written for
  int32_t softFront = 0;          // pixels over which revealed text fades in
  UiWindow* namePlate = nullptr;  // follows the window, and is seen while somebody speaks

  // --- As an object of the screen.
  int Tick(uint32_t now) override;
  void Show(bool visible) override;
  void SetOpacity(uint8_t opacity) override;
  void ReleaseResources(bool keepPlace) override;
  // With `redraw` the page is written again, at once.
  int SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw) override;

 private:
  struct Text;  // without its commands
  enum class Reveal : uint8_t { kIdle, kWaits, kRuns };

  struct Pass;
  PageLayout read(const Text& text);
  void write(const Text& text, PageLayout& page, size_t firstLine, size_t lastLine, DibSurface& target);
  template <class Work>
  void walk(const Text& text, Pass& pass, Work work);
  PageGlyph measured(std::string_view text, uint16_t code) const;
  bool beginsIndented(std::string_view text) const;
  PageLayout::Along alongLines(bool indented) const;
  PageLayout::Across acrossLines() const;
  size_t beginOf(size_t line) const;  // in the text

  int32_t lineSpace() const {
    return layout.lineGap + (vertical_ ? insets_.left + insets_.right : insets_.top + insets_.bottom);
  }
  int32_t rubyRoom() const { return rubyFont_ ? layout.rubyGap + rubyFont_->height() : 0; }
  Border edges() const;
  Point penAt(const PageLine& line, int32_t along) const;
  Rect bandOf(size_t line) const;
  int32_t lengthOf(size_t line) const { return std::max(page_.lines()[line].end - page_.lines()[line].begin, 0); }
  int32_t length() const;  // of all lines that are seen

  void reveal(int32_t front);
  void showName();

  PageOwner& owner_;
  TaskList& tasks_;
  std::string text_;
  SpeakerName speaker_;
  VoiceName voice_;
  bool seenEmpty_ = false;

  PageLayout page_;
  size_t seenFrom_ = 0, seenTo_ = 0;  // its lines
  int32_t written_ = 0;

  // A text is read and then written; its commands run each time.
  struct Pass {
    PageLayout& page;
    DibSurface* target = nullptr;        // null: it is read
    size_t firstLine = 0, lastLine = 0;  // that are written
    size_t glyph = 0, ruby = 0;          // that come next
    std::optional<size_t> rubyMark;
    bool joined = false, lineBegins = false;  // a line end was left out here, or is there
  };
  Pass* pass_ = nullptr;

  struct PageCursor {
    ImageStrip strip;
    Size size;
    Point place;
  };
  Point placeOf(const PageCursor& cursor) const;
  std::vector<std::unique_ptr<PageCursor>> cursors_;
  size_t cursor_ = 0;
  Weak<TimedTask> blinking_;

  Reveal reveal_ = Reveal::kIdle;
  DibSurface letters_, behind_, part_;  // the text alone, what lies behind it, and the part that comes next
  uint32_t duration_ = 0, start_ = 0;
  int32_t shown_ = 0;  // pixels of all lines that are there
};

}  // namespace vn
