/*
 * Types into text entries through the window's text input and an input method. The fixture gives
 * the factory the script memory, where an entry keeps its text in Shift-JIS, and the layer's input
 * method. Characters, keys, compositions and pointer moves are queued and handled in order when
 * frames run, and the focus decides which entry gets them. The checks read the text back as UTF-8
 * or look for pixels: black for text, white or blue behind a composition. Full letters are 16
 * pixels wide, Latin ones 8, and they begin 3 pixels inside the entry.
 */
#include <gtest/gtest.h>

#include <functional>

#include "objects/widgets/control_fixture.h"
#include "platform/encoding.h"
#include "platform/keys.h"

namespace vn {
namespace {

struct TextEntries : ControlFixture {
  TextEntries() {
    font.SetFont(16, false, false, sjis("ＭＳ ゴシック"));
    factory.ime = &layer.typing.ime;
    factory.scriptMemory = &memory;
    layer.typing.AttachTextInputWindow(true, nullptr);
  }
  // A destructor's body runs before the members go, and the base's destructor after them, so
  // entries left to ControlFixture would outlive both memory and font.
  ~TextEntries() { factory.DeleteAllObjects(); }  // before the memory
  TextEntry* make(const TextEntry::Setup& setup) {
    TextEntry* entry = factory.CreateTextEntry(setup, &font, 0);
    if (entry && layer.AddChild(entry) == 0) layer.SetFocus(entry);
    return entry;
  }
  std::string text(const TextEntry* entry) { return toUtf8(memory.text(static_cast<Address>(entry->GetContent()))); }
  // Types text, and keys by their numbers.
  void enter(std::initializer_list<std::variant<const char*, int32_t>> inputs) {
    for (const auto& input : inputs) {
      if (const auto* typed = std::get_if<const char*>(&input))
        layer.type(sjis(*typed));
      else
        layer.tap(std::get<int32_t>(input));
    }
    for (int i = 0; i < 10; ++i) layer.frame();
  }
  // Whether any pixel of that colour is inside.
  bool shows(uint32_t color, const Rect& where) {
    for (int32_t y = where.top; y < where.bottom; ++y)
      for (int32_t x = where.left; x < where.right; ++x)
        if (seen(x, y) == color) return true;
    return false;
  }

  ScriptMemory memory;
  GlyphFont font{layer.platform->fonts()};
};

TEST_F(TextEntries, AreEditedByWholeCharacters) {
  // In the last case the keys find an empty text and do nothing, and the tab and escape characters
  // are dropped from what is typed.
  const struct {
    std::initializer_list<std::variant<const char*, int32_t>> inputs;
    const char* text;
  } cases[] = {
      {{"山田", "太郎"}, "山田太郎"},
      {{"Aあ", kKeyBackspace}, "A"},
      {{"表ソ能", kKeyBackspace, kKeyBackspace, "x"}, "表x"},  // second bytes that look like lead bytes and backslashes
      {{"山田", kKeyLeft, "本"}, "山本田"},
      {{"山田", kKeyHome, kKeyDelete, kKeyEnd, "中"}, "田中"},
      {{kKeyBackspace, kKeyDelete, kKeyLeft, kKeyRight, "a\tb\x1B"}, "ab"},
  };
  for (const auto& each : cases) {
    TextEntry* entry = make({.at = {10, 10}, .width = 200});
    ASSERT_TRUE(entry);
    enter(each.inputs);
    EXPECT_EQ(text(entry), each.text);
    factory.DeleteAllObjects();
  }
}

TEST_F(TextEntries, GoOnWithTheTextThatTheyAreGiven) {
  for (const int32_t lines : {0, 3}) {
    TextEntry* entry = make({.at = {10, 10}, .width = 200, .lines = lines});
    entry->SetText(sjis("みずき"));
    enter({kKeyBackspace, "え"});
    EXPECT_EQ(text(entry), "みずえ") << lines;
  }
}

TEST_F(TextEntries, ShowTheBeginOfAGivenTextUntilTheyAreEntered) {
  TextEntry* entry = make({.at = {10, 10}, .width = 100});
  const Rect begin{13, 13, 80, 29};
  layer.SetFocus(nullptr);
  // Seven letters and seven blanks need 224 pixels, but 94 fit. With the focus the view moves to
  // the caret at the end, where there are just blanks, so black in `begin` tells which part is
  // shown.
  entry->SetText(sjis("国国国国国国国　　　　　　　"));
  EXPECT_TRUE(shows(0, begin));
  layer.SetFocus(entry);
  EXPECT_FALSE(shows(0, begin));
  EXPECT_FALSE(shows(0, {109, 13, 110, 29})) << "the last letter has reached into the border";

  layer.SetFocus(nullptr);
  entry->SetText(sjis("国国国国国国国　　　　　　　"));
  layer.move({32, 20}).frame();
  EXPECT_TRUE(layer.IsFocused(entry));
  EXPECT_TRUE(shows(0, begin)) << "the player is about to click there";
  // x 32 is 19 pixels into the text, closest to the boundary at 16, so the caret goes behind the
  // first letter.
  layer.press().frame();
  enter({"中"});
  EXPECT_TRUE(text(entry).starts_with("国中国"));
}

TEST_F(TextEntries, TakeAsMuchAsTheyHold) {
  std::string sentence;
  for (int i = 0; i < 100; ++i) sentence += i % 2 ? "い" : "ろ";
  TextEntry* entry = make({.at = {10, 10}, .width = 200});
  enter({sentence.c_str()});
  EXPECT_EQ(text(entry), sentence) << "committed in one go";
  // The limit counts bytes of Shift-JIS: いろ takes 4 of the 5, は would need 6 and is refused, and x
  // still fits.
  factory.textEntries.maxLength = 5;
  entry = make({.at = {10, 10}, .width = 200});
  enter({"いろはに", "x"});
  EXPECT_EQ(text(entry), "いろx");
  entry->doubleByteOnly = true;
  enter({kKeyBackspace, "y"});
  EXPECT_EQ(text(entry), "いろ");
}

TEST_F(TextEntries, HaveLinesOrColumns) {
  // Three lines of 12 characters.
  TextEntry* entry = make({.at = {0, 0}, .width = 200, .lines = 3, .lineSpacing = 4});
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->GetHeight(), 62);
  enter({"一二三四五六七八九十百千万", kKeyUp, "零"});
  EXPECT_EQ(text(entry), "一零二三四五六七八九十百千万") << "the caret was behind the first character of line 2";
  layer.platform->put({.kind = WindowEvent::kKeyDown, .code = kKeyLeftControl});
  enter({kKeyEnd, kKeyReturn});
  layer.platform->put({.kind = WindowEvent::kKeyUp, .code = kKeyLeftControl});
  enter({"次", "甲乙丙丁戊己庚辛壬癸子丑寅"});
  EXPECT_EQ(text(entry), "一零二三四五六七八九十百千万\n次甲乙丙丁戊己庚辛壬癸子")
      << "what could not be seen is refused";

  // An escapement of 270 degrees turns the line into a column, so the width is one letter and the
  // border, 16 + 6, and Up moves the caret back by one letter.
  font.SetEscapement(2700);
  entry = make({.at = {300, 0}, .width = 200});
  EXPECT_EQ(entry->GetWidth(), 22);
  EXPECT_EQ(entry->GetHeight(), 200);
  enter({"縦書", kKeyUp, "の"});
  EXPECT_EQ(text(entry), "縦の書");
  EXPECT_TRUE(shows(0, {303, 3, 319, 19}) && shows(0, {303, 35, 319, 51}));
  EXPECT_FALSE(shows(0, {303, 60, 319, 190}));
}

TEST_F(TextEntries, ShowAtSignsAsLetters) {
  constexpr int32_t kCell = 8;
  font.SetGlyphFormat(kHardGlyphs);
  for (const int32_t lines : {0, 2}) {
    for (const bool vertical : {false, true}) {
      font.SetEscapement(vertical ? 2700 : 0);
      const TextEntry* entry = make({.at = {0, 0}, .width = 200, .lines = lines});
      const int32_t back = vertical ? kKeyUp : kKeyLeft;
      enter({"a@@1表@b", back, back, "c"});
      EXPECT_EQ(text(entry), "a@@1表c@b");
      // With vertical text the first line is the rightmost column, so `top` is measured from the
      // right side. The cells are worked out as if the line were horizontal, and then x and y are
      // swapped.
      const int32_t top = vertical ? entry->GetWidth() - 3 - 16 : 3;  // across the line
      for (int32_t i = 0; i < 9; ++i) {
        const Rect cell = Rect::at(3 + i * kCell, top, kCell, 16);
        EXPECT_TRUE(shows(0, vertical ? Rect{cell.top, cell.left, cell.bottom, cell.right} : cell)) << lines << i;
      }
      factory.DeleteAllObjects();
    }
  }
}

TEST_F(TextEntries, PassOverLineFeedsWithoutALineLeft) {
  TextEntry* entry = make({.at = {0, 0}, .width = 200, .lines = 2, .lineSpacing = 10});
  // The second line feed would need a third line, so it is dropped, and 三 goes on behind 二.
  enter({"一\n二\n三"});
  EXPECT_EQ(text(entry), "一\n二三");
  // The space between two lines belongs to the lower one.
  const auto clickAt = [&](int32_t y) {
    layer.move({3, 3 + y}).press().frame();
    layer.release();
  };
  clickAt(16);
  enter({"下"});
  clickAt(15);
  enter({"上"});
  EXPECT_EQ(text(entry), "上一\n下二三");
}

// What counts is how the keys were when they were pressed, however long the frame takes.
TEST_F(TextEntries, QuickKeysWithControlBeginALine) {
  TextEntry* entry = make({.at = {0, 0}, .width = 200, .lines = 3});
  const TextEntry* next = make({.at = {0, 100}, .width = 200});
  layer.SetFocus(entry);
  // The modifier is up again before the frame handles the Return, so its state has to come from
  // the order of the events. Alt with Return neither adds a line feed nor moves the focus.
  const auto tapWith = [&](int32_t modifier) {
    layer.platform->put({.kind = WindowEvent::kKeyDown, .code = modifier});
    layer.tap(kKeyReturn);
    layer.platform->put({.kind = WindowEvent::kKeyUp, .code = modifier});
    layer.frame();
  };
  enter({"一"});
  tapWith(kKeyRightControl);
  tapWith(kKeyLeftAlt);
  enter({"二"});
  EXPECT_EQ(text(entry), "一\n二");
  layer.tap(kKeyReturn).frame();
  EXPECT_TRUE(layer.IsFocused(next));
}

TEST_F(TextEntries, KeepTheCaretInViewInLongTexts) {
  factory.textEntries.maxLength = 30000;
  TextEntry* entry = make({.at = {0, 0}, .width = 100});
  entry->SetText(std::string(29990, 'H'));
  EXPECT_TRUE(shows(0, {3, 3, 90, 19}));
  enter({kKeyEnd});
  EXPECT_TRUE(shows(0, {60, 3, 96, 19})) << "the last characters";
  enter({"山"});
  EXPECT_TRUE(text(entry).ends_with("H山"));
  // The view holds 94 pixels, while 山 and eleven H are 16 + 88 = 104. The caret would leave it on
  // the left if the view did not move back.
  for (int i = 0; i < 12; ++i) enter({kKeyBackspace});
  EXPECT_TRUE(shows(0, {3, 3, 20, 19})) << "something stays before the caret";
  EXPECT_EQ(text(entry).size(), 29990u + 1 - 12);
  enter({kKeyHome, "y"});
  EXPECT_TRUE(text(entry).starts_with("yH"));
  EXPECT_TRUE(shows(0, {3, 3, 20, 19}));
}

TEST_F(TextEntries, ShowAllThatIsAddedAtOnce) {
  make({.at = {0, 0}, .width = 300});
  enter({"一"});
  EXPECT_TRUE(shows(0, {3, 3, 19, 19}));
  // 四, at 51 to 67, lies in the middle of the eight letters that arrive together, so drawing just
  // the last of them would not do.
  enter({"二三四五六七八九"});
  EXPECT_TRUE(shows(0, {51, 3, 67, 19}));
}

TEST_F(TextEntries, ShowWhatIsBeingComposed) {
  TextEntry* entry = make({.at = {100, 100}, .width = 200});
  enter({"山"});
  const std::string composed = sjis("たろう");
  // The marks are byte offsets: 0 to 4 covers た and ろ, drawn right behind 山 from x 119 to 151. う
  // follows on a white ground.
  layer.platform->put({.kind = WindowEvent::kComposition, .text = composed, .markStart = 0, .markEnd = 4});
  layer.frame();
  EXPECT_TRUE(shows(0x0000FF, {119, 103, 150, 119}));
  EXPECT_EQ(seen(120, 103), 0x0000FFu) << "the clause that is converted";
  EXPECT_EQ(seen(152, 103), 0xFFFFFFu);
  EXPECT_EQ(text(entry), "山");
  enter({"太郎"});
  EXPECT_EQ(text(entry), "山太郎");
  EXPECT_NE(seen(152, 103), 0xFFFFFFu);
}

// The player sees it in the entry, whatever takes the keyboard away, and whatever becomes of the entry.
TEST_F(TextEntries, KeepWhatIsBeingComposed) {
  TextEntry* entry = nullptr;
  TextEntry* next = nullptr;
  // The lambdas refer to the two variables, so each round acts on the entries that it has just
  // made.
  const std::function<void()> ends[] = {
      [&] { layer.SetFocus(next); },
      [&] {
        layer.move({50, 110}).frame();
      },
      [&] { entry->SetLocked(true); },
      [&] { entry->Show(false); },
      [&] { layer.ResetInteraction(); },
      [&] { layer.typing.AttachTextInputWindow(false, layer.focusedChild()); },
      [&] { layer.typing.EnterComposition(layer.focusedChild()); },
  };
  for (const auto& end : ends) {
    // An earlier round may have left the pointer over `next` or the window detached, so both are
    // undone first.
    layer.move({600, 400}).frame();
    layer.typing.AttachTextInputWindow(true, nullptr);
    next = make({.at = {0, 100}, .width = 200});
    entry = make({.at = {0, 0}, .width = 200});
    // The caret stands before 山, so the composed text has to land there and not at the end.
    enter({"山", kKeyLeft});
    layer.platform->put({.kind = WindowEvent::kComposition, .text = sjis("みさき")});
    layer.frame();
    EXPECT_EQ(text(entry), "山");
    end();
    layer.frame();
    const auto number = &end - ends;
    EXPECT_EQ(text(entry), "みさき山") << number;
    EXPECT_EQ(text(next), "") << number;
    EXPECT_FALSE(shows(0xFFFFFF, {0, 0, 200, 120})) << "it is composed no more " << number;
    factory.DeleteAllObjects();
  }
}

TEST_F(TextEntries, HaveTheirTextWhenAButtonIsPressed) {
  const TextEntry *other = make({.at = {0, 0}, .width = 200}), *entry = make({.at = {0, 100}, .width = 200});
  const std::string name = "あいうえおかきくけこさしすせそたちつてと";
  // The name is typed before the press and belongs to `entry`, although the same frame gives the
  // focus to `other`, which gets 次.
  layer.type(sjis(name)).move({50, 10}).press().type(sjis("次")).frame();
  EXPECT_EQ(text(entry), name);
  layer.release().frame();
  EXPECT_EQ(text(other), "次");
}

// Where all comes in one frame, each entry gets what was typed for it.
TEST_F(TextEntries, KeepUpWithTheTabKey) {
  // `first` is made last and so starts with the focus. 山 goes there, 川 to `second`, 田 to `first`
  // again, and the last tab leads to `second`, where きし is composed and 岸 committed.
  const TextEntry *second = make({.at = {0, 100}, .width = 200}), *first = make({.at = {0, 0}, .width = 200});
  layer.type(sjis("山")).tap(kKeyTab).type(sjis("川"));
  layer.platform->put({.kind = WindowEvent::kKeyDown, .code = kKeyLeftShift});
  layer.tap(kKeyTab);
  layer.platform->put({.kind = WindowEvent::kKeyUp, .code = kKeyLeftShift});
  layer.type(sjis("田")).tap(kKeyTab);
  layer.platform->put({.kind = WindowEvent::kComposition, .text = sjis("きし")});
  for (int i = 0; i < 5; ++i) layer.frame();
  EXPECT_EQ(text(first), "山田");
  EXPECT_EQ(text(second), "川");
  enter({"岸"});
  EXPECT_EQ(text(second), "川岸");

  layer.tap(kKeyReturn);
  layer.platform->put({.kind = WindowEvent::kComposition, .text = sjis("の")});
  for (int i = 0; i < 5; ++i) layer.frame();
  enter({"野"});
  EXPECT_EQ(text(first), "山田野");
  EXPECT_EQ(text(second), "川岸");
}

// Of a long text the clause that is being converted stays in sight, or else the end, and all of it in the picture.
TEST_F(TextEntries, ShowTheImportantPartOfALongComposition) {
  constexpr int32_t kWidth = 640;
  constexpr uint32_t kMarked = 0x0000FF;
  make({.at = {kWidth - 100, 100}, .width = 90});
  // Thirty letters need 480 pixels, and 16 of them are shown, from x 384 to the right edge. Bytes
  // 0 to 4 are the first two letters and stand at the left end of that strip; bytes 40 to 44 are
  // letters 20 and 21 and stand at its right end.
  const auto compose = [&](uint32_t begin, uint32_t end) {
    std::string text;
    for (int i = 0; i < 30; ++i) text += sjis(i % 2 ? "ろ" : "た");
    layer.platform->put({.kind = WindowEvent::kComposition, .text = text, .markStart = begin, .markEnd = end});
    layer.frame();
  };
  compose(0, 4);
  EXPECT_EQ(seen(kWidth - 16 * 16, 103), kMarked);
  EXPECT_EQ(seen(kWidth - 16 * 14, 103), 0xFFFFFFu);
  compose(40, 44);
  EXPECT_EQ(seen(kWidth - 16, 103), kMarked);
  EXPECT_EQ(seen(kWidth - 16 * 3, 103), 0xFFFFFFu);
  compose(0, 0);
  EXPECT_EQ(seen(kWidth - 16, 103), 0xFFFFFFu);
}

TEST_F(TextEntries, AreReachedByPointerAndKeys) {
  TextEntry *first = make({.at = {0, 0}, .width = 200}), *second = make({.at = {0, 100}, .width = 200});
  layer.move({50, 10}).frame();
  EXPECT_TRUE(layer.IsFocused(first));
  EXPECT_EQ(layer.cursorKind, 4);
  enter({"一二三四"});
  EXPECT_FALSE(layer.cursorShown) << "it would cover the text";
  // The pointer is 5 pixels into the second letter, so the nearest place for the caret is behind
  // the first.
  layer.move({3 + 16 + 5, 10}).press().frame();
  EXPECT_TRUE(layer.cursorShown);
  layer.release();
  enter({"零"});
  EXPECT_EQ(text(first), "一零二三四");
  enter({kKeyReturn, "次"});
  EXPECT_TRUE(layer.IsFocused(second));
  EXPECT_EQ(text(second), "次");
  layer.move({500, 300});
  second->SetLocked(true);
  enter({"x"});
  EXPECT_EQ(text(second), "次");
  EXPECT_FALSE(layer.typing.ime.IsOpen());
  layer.SetFocus(first);
  factory.DeleteAllObjects();
  EXPECT_FALSE(layer.typing.ime.IsOpen()) << "an input method would take the game's keys";
}

TEST_F(TextEntries, ListenAsSoonAsTheWindowDoes) {
  // 一 is lost, as no window takes text yet. The entry is not focused again, so attaching the
  // window has to be enough for 二 to arrive.
  layer.typing.AttachTextInputWindow(false, nullptr);
  const TextEntry* entry = make({.at = {0, 0}, .width = 200});
  enter({"一"});
  layer.typing.AttachTextInputWindow(true, nullptr);
  enter({"二"});
  EXPECT_EQ(text(entry), "二");
  // Letters are no keys for the game meanwhile.
  constexpr int32_t kZ = 44, kF7 = 65, kPad4 = 75;
  EXPECT_TRUE(layer.typing.Takes(kZ) && layer.typing.Takes(kPad4) && layer.typing.Takes(kKeySpace));
  EXPECT_FALSE(layer.typing.Takes(kF7) || layer.typing.Takes(kKeyReturn));
  layer.SetFocus(nullptr);
  EXPECT_FALSE(layer.typing.Takes(kZ));
}

TEST_F(TextEntries, TheModeOfTheInputMethodStandsBeside) {
  EXPECT_EQ(factory.SetImeIndicator(&font, 400, 100), 0);
  EXPECT_FALSE(shows(0xFFFFFF, {300, 90, 400, 130}));
  make({.at = {0, 0}, .width = 200});
  layer.frame();
  EXPECT_TRUE(shows(0xFFFFFF, {300, 90, 400, 130}));
  layer.SetFocus(nullptr);
  EXPECT_FALSE(shows(0xFFFFFF, {300, 90, 400, 130}));
}

}  // namespace
}  // namespace vn
