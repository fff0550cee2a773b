// Messages of scripts: their pieces, names, choices, marks, and the ring of the last ones.
#include <gtest/gtest.h>

#include <set>

#include "objects/text/text_drawer.h"
#include "platform/encoding.h"

namespace vn {
namespace {

using Kind = MessageToken::Kind;

// Owner and number together make a flag: the same number with another value of last is a different
// one. The setters insert and then return 0 through the comma operator.
class Flags : public MessageFlags {
 public:
  bool TestBlockFlagA(uint32_t flag, bool last) const override { return a.contains({flag, last}); }
  bool TestBlockFlagB(uint32_t flag, bool last) const override { return b.contains({flag, last}); }
  int SetBlockFlagA(uint32_t flag, bool last) override { return a.insert({flag, last}), 0; }
  int SetBlockFlagB(uint32_t flag, bool last) override { return b.insert({flag, last}), 0; }
  std::set<std::pair<uint32_t, bool>> a, b;
};

struct MessageTest : testing::Test {
  ScriptMemory memory;
  Flags flags;
  TextDrawer text{memory, flags};

  Address publish(const std::string& bytes) {
    // One byte more than is copied, as room for the zero that ends a text.
    const Address at = memory.allocate(static_cast<uint32_t>(bytes.size()) + 1);
    std::memcpy(memory.at(at, 1), bytes.data(), bytes.size());
    return at;
  }
  // Takes the low bytes first, as they lie in memory on a little-endian machine; with bytes = 2
  // the upper half is dropped.
  static std::string word(uint32_t value, int bytes = 4) {
    return std::string(reinterpret_cast<const char*>(&value), static_cast<size_t>(bytes));
  }
  // A place where a text of the script stands: the text's address, or that of a variable with it.
  std::string marker(const std::string& value, bool variable = false) {
    const Address at = publish(value);
    // A marker has 6 bytes: the percent sign, 0 or 1, and a 4-byte address. With 1 the address
    // leads to a cell that holds the text's address, so one more step is needed to reach the text.
    return std::string("%") + (variable ? '\1' : '\0') + word(variable ? publish(word(at)) : at);
  }
  int set(const std::string& message, uint16_t number = 0, uint8_t owner = 0) {
    // A message has 3 bytes before its text: the owner and the 16-bit number.
    return text.SetText(publish(std::string(1, static_cast<char>(owner)) + word(number, 2) + message));
  }
  // Characters as they are, all else as its kind's number in brackets.
  std::string pieces() {
    std::string all;
    for (;;) {
      const MessageToken token = text.NextToken();
      all += token.kind == Kind::kText ? std::string(token.text) : "(" + std::to_string(token.kind) + ")";
      // Both the end and a malformed tag stop the reading, and both stay visible in the result, as
      // (5) and (-1).
      if (token.kind == Kind::kEnd || token.kind == Kind::kMalformed) return all;
    }
  }
  // Choices without texts of the script in them.
  Address choices(const std::vector<std::string>& texts, uint8_t owner = 0, uint16_t first = 0, uint8_t marks = 9) {
    // The head has 6 bytes: owner, 16-bit number of the first flag, how many choices are
    // remembered, count of choices, and a zero. A choice's own length counts itself, the byte
    // after it and the closing zero, so "left" is written with 7.
    std::string record = std::string(1, static_cast<char>(owner)) + word(first, 2) + static_cast<char>(marks) +
                         static_cast<char>(texts.size()) + '\0';
    for (const std::string& each : texts)
      record += static_cast<char>(each.size() + 3) + std::string(1, '\0') + each + '\0';
    return publish(record);
  }
};

TEST_F(MessageTest, ComesInPieces) {
  // An embedded record has 11 bytes here: the bracket, a zero, 4 bytes, the 16-bit length 3 and as
  // many bytes of data. Its length must be given to the string, since the zeros would end it
  // early.
  const std::string record = std::string("[\0abcd\3\0xyz", 11);
  // A $ gives (1), but (2) right before & and (3) right before the end; & itself gives (4). Quoted
  // tags give (6), numbers (7), records (8). A line break right after a tag goes with the tag, so
  // of the two backslashes after -0x10 only one is left as a line break. A lone @ comes out
  // doubled, just as @@ does.
  const std::pair<std::string, std::string> cases[] = {
      {"", "(5)"},
      {"ab$c$&d$", "ab(1)c(2)(4)d(3)(5)"},
      {"a&b", "a(4)b(5)"},
      {"a\\b", "a\nb(5)"},
      {"a<<b[<c[[d[$e[&f", "a<b<c[d$e&f(5)"},
      {"[A]", "A](5)"},
      {"<\"b$c\">d", "(6)d(5)"},
      {"<5>a< -0x10 >\\\\b", "(7)a(7)\nb(5)"},
      {"<>a", "(7)a(5)"},
      {"a<\"\">", "a(-1)"},
      {"a<\"b\"", "a(-1)"},
      {"a<b>", "a(-1)"},
      {"a<3", "a(-1)"},
      {record + "\\b" + record, "(8)b(8)(5)"},
      {"@12a@@b@c@", "@12a@@b@@c@@(5)"},
      {"[@1", "@@1(5)"},
      // Second bytes that look like signs.
      {sjis("ソ表ー充〈ｱ"), sjis("ソ表ー充〈ｱ") + "(5)"},
      {"\x83\x5B\x83\x5C<3>", "\x83\x5B\x83\x5C(7)(5)"},
      {"a\x83", "a\x83(5)"},
  };
  for (const auto& [message, expected] : cases) {
    ASSERT_EQ(set(message), 0) << message;
    EXPECT_EQ(pieces(), expected) << message;
  }
  EXPECT_EQ(text.NextToken().kind, Kind::kEnd);  // again and again
}

TEST_F(MessageTest, KeepsTheLastTag) {
  set("<\"ab\"><-3><>");
  text.NextToken();
  EXPECT_EQ(text.tagText(), "ab");
  text.NextToken();
  text.NextToken();
  // The empty tag counts as a number tag but brings no number, so the -3 before it remains.
  EXPECT_EQ(text.tagNumber(), -3);
}

TEST_F(MessageTest, HasTextsOfTheScriptInIt) {
  set("#" + marker(sjis("表")) + "\\x$&a" + marker(sjis("山田"), true) + "b" + marker("") + "c$");
  // The name reaches from # to $ and is split at the backslash. The second byte of 表 in Shift-JIS
  // is itself a backslash, so the split must go by whole characters or field 1 would be half of
  // one.
  EXPECT_EQ(text.GetNameField(0), sjis("表\\x"));
  EXPECT_EQ(text.GetNameField(1), sjis("表"));
  EXPECT_EQ(text.GetNameField(2), "x");
  EXPECT_EQ(text.GetNameField(3), std::nullopt);
  // The & right after the name's $ is taken along with the name, so no (4) comes first. An empty
  // text of the script adds nothing between b and c.
  EXPECT_EQ(pieces(), sjis("a山田bc(3)(5)"));

  // What players call themselves is shown; signs that are whole still work.
  const std::pair<const char*, const char*> names[] = {{"A<B", "A<B"},   {"<3", "<3"},     {"[A]", "[A]"}, {"a[", "a["},
                                                       {"x$y", "x(1)y"}, {"<2>z", "(7)z"}, {"50%", "50%"}};
  // Written in the message itself, "<3" is malformed and "[A]" loses its first bracket; brought in
  // by a marker, both are shown whole.
  for (const auto& [name, shown] : names) {
    set("1" + marker(name) + "2");
    EXPECT_EQ(pieces(), "1" + std::string(shown) + "2(5)");
  }
  set("<\"5%\">" + std::string("[%"));
  // Within quotes and after [ a percent sign is only itself, so no address is read behind it.
  EXPECT_EQ(pieces(), "(6)%(5)");
}

TEST_F(MessageTest, NeverWritesIntoTheScript) {
  // Three bytes of head and seven of text. The same address is set twice: were the name cut off in
  // place by the first reading, the second would find other bytes.
  const Address record = publish(std::string("\0\0\0#A$text", 10));
  for (int i = 0; i < 2; ++i) {
    text.SetText(record);
    EXPECT_EQ(text.GetNameField(1), "A");
    EXPECT_EQ(text.GetPlainText(false), "text");
  }
  EXPECT_EQ(set("#" + std::string(300, 'n')), 0);  // a name without its end
  // Without a $ the name takes the rest of the message, and the body is empty.
  EXPECT_EQ(text.GetNameField(1)->size(), 300u);
  EXPECT_EQ(text.NextToken().kind, Kind::kEnd);
}

TEST_F(MessageTest, IsPlainForSaves) {
  set("hello\\world<5>@12[$<<@@$more");
  EXPECT_EQ(text.GetPlainText(true), "hello\r\nworld$<@");
  EXPECT_EQ(text.GetPlainText(false), "helloworld$<@");
}

TEST_F(MessageTest, IsReadWhenItsPageWasSeen) {
  // The number says which token marks the message as read: the one that closes its first page, be
  // it the end, an & or a $ right before either. In "a$b" the third token is only the b, so the
  // flag is still unset there.
  const std::pair<const char*, int> cases[] = {{"a", 2}, {"a&b", 2}, {"a$", 2}, {"a$&b", 2}, {"a$b", 3}};
  uint16_t number = 7;
  for (const auto& [message, tokens] : cases) {
    set(message, ++number, 1);
    EXPECT_FALSE(text.messageRead());
    for (int i = 1; i < tokens; ++i) text.NextToken();
    EXPECT_FALSE(flags.a.contains({number, true})) << message;
    text.NextToken();
    EXPECT_EQ(flags.a.contains({number, true}), std::string(message) != "a$b") << message;
  }
  set("again", 8, 1);
  // Numbers began at 8, so this is the flag that "a" has set; owner 1 makes the key's second part
  // true.
  EXPECT_TRUE(text.messageRead());
  text.textEnabled = false;
  // While texts are disabled, a new message is refused and the former one stays.
  EXPECT_EQ(set("other"), -1);
  EXPECT_EQ(text.GetPlainText(false), "again");
}

TEST_F(MessageTest, ScansToPagesAndTags) {
  const auto scan = [&](int32_t tags) {
    const int result = text.ScanToBreak(tags);
    return std::pair(result, text.position());
  };
  EXPECT_EQ(text.ScanToBreak(0), -1);
  set("a$b<1>\\c<\"x\">d<<&e");
  // The result tells where the scan stopped: 4 at a number, 3 at a quoted text, 1 at a page, 2 at
  // the end; the $ is passed over. Position 7 lies behind the tag at 3 to 5 and the line break at
  // 6, which goes with it.
  EXPECT_EQ(scan(0), std::pair(4, size_t{7}));
  EXPECT_EQ(scan(0), std::pair(3, size_t{13}));
  EXPECT_EQ(scan(0), std::pair(1, size_t{17}));
  EXPECT_EQ(scan(-1), std::pair(2, size_t{18}));
  set("<1><\"x\"><2><\"y\">");
  EXPECT_EQ(scan(0).first, 4);
  EXPECT_EQ(scan(0).first, 3);
  EXPECT_EQ(scan(-1).first, 2);  // what is passed over is not remembered
  EXPECT_EQ(text.tagNumber(), 1);
  EXPECT_EQ(text.tagText(), "x");
  set("<1><2><3>");
  // The argument is how many tags to pass over: with 2 it stops behind the third, at 9. With -1,
  // as above, no tag stops it.
  EXPECT_EQ(scan(2), std::pair(4, size_t{9}));
}

TEST_F(MessageTest, HasChoices) {
  EXPECT_EQ(text.LoadStringTable(choices({"left", sjis("表へ")}, 1, 40, 1)), 0);
  ASSERT_EQ(text.stringCount(), 2);
  EXPECT_EQ(*text.GetString(1), sjis("表へ"));
  EXPECT_EQ(text.GetString(2), nullptr);
  text.SelectChoice(0);
  EXPECT_TRUE(text.IsChoiceMarked(0));
  text.SelectChoice(1);
  EXPECT_EQ(text.GetSelectedChoice(), 1);
  EXPECT_FALSE(text.IsChoiceMarked(1));  // only the first one is remembered
  // Choice 0 has set flag 40, the record's first number. Choice 1 lies beyond the one choice this
  // record lets be remembered, so choosing it leaves no mark.
  EXPECT_EQ(flags.b, (std::set<std::pair<uint32_t, bool>>{{40, true}}));

  const std::string name = marker("you");
  // Written by hand, because a 1 as a choice's second byte says that its text has markers in it.
  // The length is 4 more than the marker: the 3 usual bytes and the > before it. The second choice
  // has 0 there, so its percent sign is plain text.
  const std::string record = std::string("\2\0\0\0\2\1", 6) + static_cast<char>(name.size() + 4) + "\1>" + name + '\0' +
                             std::string("\4\0%\0", 4);
  EXPECT_EQ(text.LoadStringTable(publish(record)), 0);
  EXPECT_EQ(*text.GetString(0), ">you");
  EXPECT_EQ(*text.GetString(1), "%");
  // A choice's length of 1 is less than the 3 bytes it must count. The table is refused, and the
  // choices loaded before are gone as well.
  EXPECT_EQ(text.LoadStringTable(publish(std::string("\0\0\0\0\1\0\1\0", 8))), 1);
  EXPECT_EQ(text.stringCount(), 0);

  // 255 stands for no choice made.
  EXPECT_EQ(text.GetSelectedChoice(), 255);
  EXPECT_EQ(text.AddString({}), 1);
  EXPECT_EQ(text.AddString(std::string(253, 'a')), 3);
  // 252 characters are the longest that is taken; with the 3 further bytes that a record's length
  // counts they make 255, the most one byte holds. Eight strings fill the table, and a new message
  // empties it.
  for (int i = 0; i < 8; ++i) EXPECT_EQ(text.AddString(std::string(252, 'a')), 0);
  EXPECT_EQ(text.AddString("ninth"), 2);
  set("next");
  EXPECT_EQ(text.AddString("fresh"), 0);
  EXPECT_EQ(text.stringCount(), 1);
  text.SetStringCapacity(-1);
  EXPECT_EQ(text.AddString("none"), 2);
}

TEST_F(MessageTest, LastOnesCanBeShownAgain) {
  EXPECT_EQ(text.ShowNewestStoredText(), -1);
  text.storesTexts = true;
  text.SetStoredTextCapacity(3);
  for (const char* each : {"1", "2", "3", "4", "5"}) set(each);
  // With room for three, "1" and "2" have been pushed out and "3" is the oldest.
  EXPECT_EQ(text.storedTextCount(), 3);
  EXPECT_EQ(text.ShowOldestStoredText(), 0);
  EXPECT_EQ(text.body(), "3");
  EXPECT_EQ(text.ShowPreviousStoredText(), -1);
  // A step past either end stops at that end, and even the largest one must not overflow when
  // added to the index.
  EXPECT_EQ(text.MoveInStoredTexts(INT32_MAX), 0);
  EXPECT_EQ(text.body(), "5");
  EXPECT_EQ(text.ShowNextStoredText(), -1);
  EXPECT_EQ(text.ShowStoredText(3), 1);
}

TEST_F(MessageTest, ChoicesGoWithTheirMessage) {
  text.storesTexts = true;
  text.SetStoredTextCapacity(3);
  set("question");
  text.LoadStringTable(choices({"yes", "no"}));
  // The choices and the selection are kept with "question". Setting "answer" begins with no
  // choices, and going back brings both of them again.
  text.SelectChoice(1);
  set("answer");
  EXPECT_EQ(text.ShowPreviousStoredText(), 0);
  EXPECT_EQ(text.stringCount(), 2);
  EXPECT_EQ(text.GetSelectedChoice(), 1);
  EXPECT_EQ(text.ShowNextStoredText(), 0);
  EXPECT_EQ(text.stringCount(), 0);

  // When the script that asked has gone, the choices are the message's already.
  text.LoadStringTable(choices({"a", "b"}));
  // After the commit the message takes no more choices: loading and adding both give -2. Choosing
  // among those it has still works, and the selection is stored with it.
  EXPECT_EQ(text.CommitStrings(), 0);
  EXPECT_EQ(text.LoadStringTable(choices({"c"})), -2);
  EXPECT_EQ(text.AddString("c"), -2);
  text.SelectChoice(1);
  text.ShowNewestStoredText();
  EXPECT_EQ(text.GetSelectedChoice(), 1);
}

TEST_F(MessageTest, LastOnesCanBeSaved) {
  text.storesTexts = true;
  text.SetStoredTextCapacity(5);
  const std::string record = std::string("[\0abcd\1\0\0", 9);
  set("1", 1);
  set("2", 2);
  set("#" + sjis("山田") + "$" + record + "3", 3, 1);
  text.LoadStringTable(choices({"yes", sjis("表")}, 1, 5));
  text.SelectChoice(1);
  set("#$4", 4);
  set("5", 5);
  ByteWriter saved;
  text.SaveStoredTexts(saved);

  TextDrawer other(memory, flags);
  // Five messages are saved but only three fit, so the oldest two are dropped and the one numbered
  // 3 comes first.
  other.SetStoredTextCapacity(3);
  ByteWriter more = saved;
  // A byte behind the saved texts shows that loading stops exactly where they end.
  more.u8(77);
  ByteReader reader(more.data());
  ASSERT_TRUE(other.LoadStoredTexts(reader, true));
  EXPECT_EQ(reader.u8(), 77);
  EXPECT_EQ(other.storedTextIndex(), 2);
  // Loading fills the ring but shows nothing; a message is current only after one of the Show
  // calls.
  EXPECT_FALSE(other.hasText());
  other.ShowOldestStoredText();
  EXPECT_EQ(other.GetNameField(1), sjis("山田"));
  EXPECT_EQ(other.body(), record + "3");
  EXPECT_EQ(*other.GetString(1), sjis("表"));
  EXPECT_EQ(other.GetSelectedChoice(), 1);
  other.ShowNextStoredText();
  // "#$4" has a name that is empty, which is not the same as having none.
  EXPECT_EQ(other.GetNameField(0), "");

  // Damaged ones change nothing.
  for (size_t at = 0; at < saved.position(); ++at) {
    const ByteView part(saved.data().data(), at);
    ByteReader cut(part);
    ASSERT_FALSE(other.LoadStoredTexts(cut, true)) << at;
    Bytes odd = saved.data();
    odd[at] ^= 0x55;
    ByteReader changed(odd);
    other.LoadStoredTexts(changed, false);
    other.LoadStoredTexts(*std::make_unique<ByteReader>(saved.data()), true);
    ASSERT_EQ(other.storedTextCount(), 3) << at;
  }
  ByteReader whole(saved.data());
  // With false the texts are read to their end but not kept, and the ring is empty afterwards.
  EXPECT_TRUE(other.LoadStoredTexts(whole, false));
  EXPECT_TRUE(whole.atEnd());
  EXPECT_EQ(other.storedTextCount(), 0);
}

// --- Drawing.

struct DrawnMessage : MessageTest {
  static Fonts& fonts() {
    // Made once and shared by the tests, and it lives on until the program ends, so it outlives
    // the fonts built from it.
    static const std::unique_ptr<Fonts> all = makeFonts();
    return *all;
  }
  DrawnMessage() {
    font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
    font.lineSpacing = 4;
    surface.Create(400, 200, 32, kWithRegion);
    bind();
  }
  void bind(bool centred = false) {
    ASSERT_EQ(text.Setup({.target = &surface, .font = &font, .start = {10, 20}, .centreWide = centred}), 0);
  }
  // Covers the whole memory of the picture: its 200 rows at their full pitch.
  uint32_t look() { return checksum({surface.GetPixels(), static_cast<size_t>(surface.GetPitch()) * 200}); }
  GlyphFont font{fonts()};
  DibSurface surface;
};

TEST_F(DrawnMessage, FollowsThePen) {
  set("AB$C\\D&E");
  EXPECT_EQ(text.DrawNext(false), 0);
  // A half-width character of this font is 12 wide and a line is 28 high, 24 and the spacing of 4.
  // So A takes the pen from 10 to 22, B to 34, and the line break from 20 to 48.
  EXPECT_EQ(text.pen(), (Point{22, 20}));
  EXPECT_EQ(text.DrawNext(true), 1);
  EXPECT_EQ(text.pen(), (Point{34, 20}));
  EXPECT_TRUE(text.SavePosition());
  EXPECT_EQ(text.DrawNext(false), 0);
  EXPECT_EQ(text.DrawNext(false), 0);
  EXPECT_EQ(text.pen(), (Point{10, 48}));
  EXPECT_EQ(text.DrawNext(true), 4);
  EXPECT_EQ(text.pen(), (Point{10, 20}));
  EXPECT_FALSE(text.Redraw());  // the new page is empty
  EXPECT_EQ(text.DrawNext(false), 0);
  EXPECT_TRUE(text.Redraw());
  EXPECT_EQ(text.pen(), (Point{22, 20}));  // without the page before
  // Goes back across the page break to the place saved behind the first $, so C is the next to be
  // drawn.
  EXPECT_TRUE(text.RestorePosition());
  EXPECT_EQ(text.DrawNext(false), 0);
  surface.FillArgb(0);
  EXPECT_EQ(text.SkipAhead(-1, true), 1);
  EXPECT_EQ(text.pen(), (Point{22, 48}));
  // The surface is cleared before the skip and again before the redraw, so each has to bring the
  // whole page back by itself for the checksums to agree.
  const uint32_t whole = look();
  surface.FillArgb(0);
  EXPECT_TRUE(text.Redraw());  // the page that is still seen
  EXPECT_EQ(look(), whole);
  text.DrawNext(false);
  EXPECT_EQ(text.pen(), (Point{22, 20}));  // the new page begins where pages do
  EXPECT_TRUE(text.Redraw());
  EXPECT_EQ(text.pen(), (Point{22, 20}));
  set("other");
  // A saved position belongs to its message and is lost with the next one.
  EXPECT_FALSE(text.RestorePosition());
}

TEST_F(DrawnMessage, CentresWideCharacters) {
  bind(true);
  set(sjis("ｱあ$"));
  text.DrawNext(true);
  // The pen moves on by 12 for the half-width character and 24 for the wide one, centred or not.
  EXPECT_EQ(text.pen().x, 10 + 12 + 24);
}

TEST_F(DrawnMessage, OutlivesWhatItDrawsWith) {
  // Without a font the setup is refused, and the one from the fixture stays in force: DrawName
  // below draws with it although its own options are empty.
  EXPECT_EQ(text.Setup({.target = &surface}), 1);
  EXPECT_EQ(text.DrawNext(false), 1);
  EXPECT_EQ(text.DrawName(0, {}, {}), 2);
  set("#" + std::string(500, 'n') + "$a");
  EXPECT_EQ(text.DrawName(1, {0, 0}, {}), 0);
  EXPECT_EQ(text.DrawName(2, {0, 0}, {}), 2);
  EXPECT_EQ(text.DrawTableString(0, {0, 0}, {}), 2);
  {
    DibSurface shorter;
    GlyphFont other(fonts());
    shorter.Create(9, 9, 32, kPlainSurface);
    // Both the target and the font die at the end of this block while the drawer is still set up
    // with them. It must notice that and return an error rather than draw with them.
    text.Setup({.target = &shorter, .font = &other});
  }
  EXPECT_EQ(text.DrawNext(true), 1);
  EXPECT_EQ(text.SkipAhead(-1, true), -1);
  EXPECT_EQ(text.DrawName(1, {0, 0}, {}), 1);
  // A target and a font given with the call itself replace the dead ones.
  EXPECT_EQ(text.DrawName(1, {0, 0}, {.target = &surface, .font = &font}), 0);
}

}  // namespace
}  // namespace vn
