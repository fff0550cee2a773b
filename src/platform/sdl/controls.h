// The controls of all dialogs, for mouse and keyboard: Tab and the arrows go from one to the next, Space and Return
// press the one that is marked. Texts are code page 932. Used inside of Ui::describe.
#pragma once

#include "platform/dialogs.h"
#include "platform/sdl/ui.h"

namespace vn {

class Controls : public Sheet {
 public:
  explicit Controls(Ui& ui) : ui_(ui) {}

  Size room;     // how large the dialog may become
  void begin();  // before the first control of each run

  bool tabs(const std::vector<std::string>& names, int32_t& chosen) override;
  void text(const std::string& text) override;
  bool button(const std::string& text, bool enabled = true) override;
  bool check(const std::string& text, bool& value, bool enabled = true) override;
  bool radio(const std::string& text, int32_t& value, int32_t own, bool enabled = true) override;
  bool slider(const std::string& text, int32_t& value, const Range& range, bool enabled = true) override;
  bool choice(const std::string& text, int32_t& value, const std::vector<std::string>& items) override;
  bool field(const std::string& shown, bool chosen, bool enabled = true) override;
  int32_t buttons(const std::vector<std::string>& texts, int32_t standard) override;
  void textArea(const std::string& text, int32_t rows) override;
  void sameRow() override;
  void column(int32_t characters) override;
  void beginPage(int32_t characters, int32_t rows) override;
  void endPage() override;
  void line() override;
  std::optional<int32_t> pressedKey() override;
  void close(int32_t result) override { result_ = result; }

  // What the sheets have no need for: a heading with a cross to close by, and rows to choose from (true when one was
  // chosen for good, by a double click or Return). Rows and fields are UTF-8.
  void heading(const std::string& title, bool cross);
  bool list(const std::vector<std::string>& rows, int32_t& chosen, Size size);
  // A field to write in; true when the text changed.
  bool textField(std::string& utf8, float width, uint32_t maximumBytes);

  // Puts the keyboard on the control that follows, or on one further on.
  void focusNext(int32_t further = 0) { focus_ = next_ + further; }
  std::optional<int32_t> result() const { return result_; }
  bool escape() { return ui_.keyPressed(SDL_SCANCODE_ESCAPE); }
  ImVec2 firstButton() const { return firstButton_; }  // of the row of answers; its middle

 private:
  struct Item {
    bool pressed = false, focused = false, hovered = false, held = false;
    ImVec2 from, to;
  };

  bool takeFocus();                         // gives the next control its number; true when the keyboard is on it
  void marked(bool focused, bool clicked);  // after the control
  void goOn(int32_t steps);
  Item item(ImVec2 size, bool enabled, bool returnPresses);
  Item itemInText(ImVec2 size, bool enabled);
  void drawButton(const Item& item, const std::string& utf8, bool accent, bool enabled);
  void label(const std::string& text);
  const std::string& utf8(const std::string& text);
  const std::string& lines(const std::string& text);  // the same of a text that may be long

  Ui& ui_;
  int32_t focus_ = 0, next_ = 0, count_ = 0;
  int32_t shown_ = -1;     // the control that was last scrolled into view
  int32_t editing_ = -1;   // the field that takes text
  int32_t counting_ = -1;  // the slider whose number is being typed
  int32_t pageTurns_ = 0;  // that Control with Tab has asked for
  bool keysWanted_ = false, keysTaken_ = false;
  std::string utf8_;
  std::string left_;  // what a text field held when it was last described
  std::optional<int32_t> result_;
  ImVec2 firstButton_{};
};

}  // namespace vn
