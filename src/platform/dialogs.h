// Questions to the player. A call returns the answer to a caller deep inside a script command: meanwhile events are
// pumped, the last picture is redrawn and calls to the window thread are served, but no game frame runs, and the
// pointer shows whatever the game wants. They work before the main window exists. Never shown, closed or failed means
// "no" or "cancel". All text is code page 932.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/rect.h"

namespace vn {

enum class Icon : uint8_t { kNone, kInformation, kQuestion, kWarning, kError };
enum class Buttons : uint8_t { kOk, kOkCancel, kYesNo };

struct BoxRequest {
  std::string title, text;
  Icon icon = Icon::kNone;
  Buttons buttons = Buttons::kOk;
  std::string checkBox;      // text of a box to tick, none when empty
  bool checked = false;      // in: its first state; out: its last one
  bool defaultNo = false;    // the refusing button has the focus
  bool movePointer = false;  // puts the pointer on the first button
};

// Where the pointer is put when a sheet opens: the first button is that of the row that ends it.
enum class PointerGoes : uint8_t { kNowhere, kToMiddle, kToFirstButton };

struct TextRequest {
  std::string title, text, value;
  uint32_t maximumBytes = 0;      // 0: no limit; cut between characters
  bool doubleByteOnly = false;    // a text with a single-byte character counts as empty
  std::optional<Point> position;  // of the dialog's corner in the picture; else in the middle
  int32_t width = 0;              // in pixels of the picture; 0: as it needs
};
// What becomes of the text that the player entered.
std::string acceptText(const TextRequest& request, const std::string& entered);

struct FileFilter {
  std::string name;      // "セーブデータ"
  std::string patterns;  // "*.SAV;*.DAT"
};

struct FileRequest {
  std::string title;
  std::string folder;  // host path where it begins
  std::string name;    // suggested name
  std::vector<FileFilter> filters;
  std::string extension;            // added to a name without one
  int32_t* chosenFilter = nullptr;  // receives the index of the filter that was chosen
};

// The means for larger sheets: `draw` is called for every picture and describes its rows through Sheet. Most answer
// true when the player has changed or pressed them.
class Sheet {
 public:
  struct Range {
    int32_t lowest = 0, highest = 0, step = 1;
    std::string unit;
  };

  virtual ~Sheet() = default;
  virtual bool tabs(const std::vector<std::string>& names, int32_t& chosen) = 0;
  virtual void text(const std::string& text) = 0;
  virtual bool button(const std::string& text, bool enabled = true) = 0;
  virtual bool check(const std::string& text, bool& value, bool enabled = true) = 0;
  virtual bool radio(const std::string& text, int32_t& value, int32_t own, bool enabled = true) = 0;
  virtual bool slider(const std::string& text, int32_t& value, const Range& range, bool enabled = true) = 0;
  virtual bool choice(const std::string& text, int32_t& value, const std::vector<std::string>& items) = 0;
  virtual bool field(const std::string& shown, bool chosen, bool enabled = true) = 0;  // of one value, that others set
  // The row that ends a sheet, or its right half: the index of the pressed one, else -1. Return presses `standard`.
  virtual int32_t buttons(const std::vector<std::string>& texts, int32_t standard) = 0;
  virtual void textArea(const std::string& text, int32_t rows) = 0;  // read-only, scrolls, in columns
  virtual void sameRow() = 0;
  virtual void column(int32_t characters) = 0;  // so far from the left edge of the same row; 0 begins one
  virtual void line() = 0;
  // What stands between the tabs and the last row: of one size whatever it shows, and scrolling in a small window.
  virtual void beginPage(int32_t characters, int32_t rows) = 0;
  virtual void endPage() = 0;
  // Code of the key pressed for this picture, for key settings. While a sheet asks, keys do nothing else.
  virtual std::optional<int32_t> pressedKey() = 0;
  virtual void close(int32_t result) = 0;
};

class Dialogs {
 public:
  virtual ~Dialogs() = default;
  virtual bool box(BoxRequest& request) = 0;    // true for OK or yes
  virtual bool text(TextRequest& request) = 0;  // the player cannot refuse: OK is the only way out
  // Host paths. A file that is there is found by its name in any case, as games find it.
  virtual std::optional<std::string> openFile(const FileRequest& request) = 0;
  virtual std::optional<std::string> saveFile(const FileRequest& request) = 0;
  virtual std::optional<std::string> chooseFolder(const FileRequest& request) = 0;
  // `name` identifies the sheet to a rehearsal, whose answer is the result; 0 when closed without one.
  virtual int32_t sheet(const std::string& title, const std::string& name, PointerGoes pointer,
                        const std::function<void(Sheet&)>& draw) = 0;
  virtual bool open() const = 0;  // a dialog is being shown
  // Who is asked, above the open dialog, when the player wants to close the window meanwhile. True: the program ends,
  // and no dialog is answered any more.
  virtual void setClosing(std::function<bool()>) {}
};

}  // namespace vn
