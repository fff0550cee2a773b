// The message that scripts show: takes a compiled message apart into the speaker's name and the text, puts texts of the
// script into both, and hands the text out piece by piece (message_token.h). It also has the choices that follow a
// message, and the last messages with theirs. Whoever shows a message uses it; TextDrawer is the game's one.
#pragma once

#include "objects/text/message_flags.h"
#include "objects/text/message_token.h"
#include "objects/text/stored_texts.h"
#include "words/script_memory.h"

namespace vn {

class MessageTextParser {
 public:
  MessageTextParser(ScriptMemory& memory, MessageFlags& flags) : memory_(memory), flags_(flags) {}
  virtual ~MessageTextParser() = default;

  // Scripts switch these; the first two refuse new texts and choices.
  bool textEnabled = true, stringsEnabled = true;
  bool storesTexts = false;

  // --- The message.
  // From a message of the script: u8 and u16, its mark; then "#NAME$TEXT" or the text, up to a zero byte. "%", a byte
  // and an address stand for a text: the address is the text's, or with a byte above 0 that of a word with the text's
  // address. 0; -1: switched off, and nothing has changed.
  int SetText(Address record);
  void Clear();  // with choices and stored texts
  bool hasText() const { return current_.has_value(); }
  bool messageRead() const { return read_; }  // before it was set
  // Field 1 is who speaks; 0 is the whole name. None: there is no such field, or an empty one.
  std::optional<std::string> GetNameField(uint32_t field) const;
  // Without signs, up to the first wait or page. Lines end with CR LF, or are joined.
  std::string GetPlainText(bool lineBreaks) const;

  // --- Its pieces. Reaching the end of a page marks the message as read.
  std::string_view body() const { return current_ ? std::string_view(current_->body) : std::string_view(); }
  size_t position() const { return position_; }
  void Seek(size_t position) { position_ = position; }
  bool SkipSign();  // goes on behind a tag's first sign, since it has no end. False: there is nothing
  MessageToken NextToken();
  MessageToken SkipToControl();  // passes over characters
  // To the next page or the end, over `tags` tags and records (-1: all). The kind of what it has stopped at: 1 a page,
  // 2 the end, 3 a quoted text, 4 a number, 8 a record; -1 no text, or a tag without end.
  int ScanToBreak(int32_t tags);
  const std::string& tagText() const { return tagText_; }  // of the last quoted text
  int32_t tagNumber() const { return tagNumber_; }         // of the last number

  // --- Choices.
  // u8 and u16, the mark of the first one; u8, how many have marks; u8, how many there are; u8, whether any needs a
  // text put in. For each its size in a byte, again whether it needs that, and its text with a zero byte. 0; -1
  // switched off; -2 the newest stored text has choices; 1 damaged, and there are none.
  int LoadStringTable(Address record);
  int AddString(std::string_view text);  // 0; -1, -2 as above; 1 no text; 2 there is no room; 3 more than 252 bytes
  void ClearStrings();
  void SetStringCapacity(int32_t count);  // without choices
  int32_t stringCount() const { return static_cast<int32_t>(choices_.texts.size()); }
  const std::string* GetString(int32_t index) const;  // null: there is no such choice
  void ResetChoiceMarks();                            // no choice has one from then on
  void SelectChoice(uint8_t index);                   // what the player took, which is remembered
  // 255 unless the choices came with marks, from LoadStringTable or a stored text.
  uint8_t GetSelectedChoice() const { return hasTable_ ? choices_.selected : 255; }
  bool IsChoiceMarked(uint8_t index) const;  // it was taken before
  const MessageMark& firstChoiceMark() const { return choices_.firstMark; }

  // --- The last messages. Answers: 0 shown; 1 there is no such text; -1 there is none, or none further on.
  void SetStoredTextCapacity(int32_t texts);  // without texts
  int32_t storedTextCapacity() const { return stored_.capacity(); }
  int32_t storedTextCount() const { return stored_.size(); }
  int32_t storedTextIndex() const { return shown_; }  // of the one that was shown or stored last; 0 is the oldest
  int CommitStrings();                                // gives the choices to the newest stored text, if it has none yet
  int ShowStoredText(int32_t index);
  int ShowStoredTextClamped(int32_t index);
  int ShowOldestStoredText() { return ShowStoredTextClamped(0); }
  int ShowNewestStoredText() { return ShowStoredTextClamped(stored_.size() - 1); }
  int ShowPreviousStoredText() { return shown_ > 0 ? ShowStoredText(shown_ - 1) : -1; }
  int ShowNextStoredText() { return shown_ + 1 < stored_.size() ? ShowStoredText(shown_ + 1) : -1; }
  int MoveInStoredTexts(int32_t by);

  // Part of a save. As StoredTexts::Write and Read.
  void SaveStoredTexts(ByteWriter& to) const { stored_.Write(to); }
  bool LoadStoredTexts(ByteReader& from, bool keep);

 protected:
  virtual void OnTextChanged() {}  // there is another text, or none
  uint32_t serial() const { return current_ ? current_->serial : 0; }

 private:
  std::string_view memoryFrom(Address address) const;
  std::string textAt(std::string_view marker) const;
  std::string readName(std::string_view& record) const;
  std::string readBody(std::string_view record) const;
  bool newestHasChoices() { return storesTexts && stored_.newest() && stored_.newest()->choices; }
  bool hasMark(uint8_t index) const {
    return hasTable_ && choices_.firstMark.owner != kUnmarked && index < markedChoices_;
  }
  void begin(const StoredText& text);
  void markRead();
  void remember(const MessageToken& token);

  ScriptMemory& memory_;
  MessageFlags& flags_;
  std::optional<StoredText> current_;
  size_t position_ = 0;
  bool read_ = false;
  std::string tagText_;
  int32_t tagNumber_ = 0;

  MessageChoices choices_;
  uint8_t markedChoices_ = 0;
  int32_t stringCapacity_ = 8;
  bool hasTable_ = false;
  bool committed_ = false;  // the choices belong to the message before

  StoredTexts stored_;
  int32_t shown_ = 0;
};

}  // namespace vn
