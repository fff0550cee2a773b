/*
 * Reads numbers and texts one after another from a parameter string and checks the result code,
 * the value and what remains. The codes seen here are 0 for success, 1 for nothing to read, 2 for
 * a wrong beginning, 3 for a text too long and 4 for a missing closing quote.
 */
#include "base/param_reader.h"

#include <gtest/gtest.h>

namespace vn {
namespace {

TEST(ParamReader, ReadsNumbers) {
  struct Case {
    const char* text;
    int result;
    int32_t value;
    const char* rest;
  };
  // Spaces, commas and an opening bracket in front are skipped. 4294967297 is 2^32 + 1 and wraps
  // to 1. A capital B is no prefix, so the number ends after the 0. On failure the 7 stays.
  for (const Case& c :
       {Case{" (12, -0x1F)", 0, 12, ", -0x1F)"}, Case{", -0x1F)", 0, -31, ")"}, Case{")", 2, 7, ""},
        Case{"0b101", 0, 5, ""}, Case{"0B101", 0, 0, "B101"}, Case{"4294967297", 0, 1, ""},
        Case{"0xFFFFFFFF", 0, -1, ""}, Case{"-", 0, 0, ""}, Case{"0x", 0, 0, ""}, Case{"+1", 2, 7, "+1"}}) {
    ParamReader reader(c.text);
    int32_t value = 7;
    EXPECT_EQ(reader.ReadInt(value), c.result) << c.text;
    EXPECT_EQ(value, c.value) << c.text;
    EXPECT_EQ(reader.rest(), c.rest) << c.text;
  }
  int32_t value;
  EXPECT_EQ(ParamReader().ReadInt(value), 1);

  ParamReader reader("-2.50x .5 1e3");
  double real = 0;
  EXPECT_EQ(reader.ReadDouble(real), 0);
  EXPECT_EQ(real, -2.5);
  EXPECT_EQ(reader.SkipToken(), ' ');
  // A number must not begin with the point, and an exponent is not read: 1e3 gives 1.
  EXPECT_EQ(reader.ReadDouble(real), 2);
  reader.SkipToken();
  EXPECT_EQ(reader.ReadDouble(real), 0);
  EXPECT_EQ(real, 1);
  EXPECT_EQ(reader.rest(), "e3");
  EXPECT_EQ(ParamReader(std::string(400, '9')).ReadDouble(real), 0);
}

TEST(ParamReader, ReadsTexts) {
  struct Case {
    std::string text;
    size_t size;
    bool quoted, keep;
    int result;
    std::string value;
  };
  const std::string comma =
                        "a\x83\x2C"
                        "b",
                    quote =
                        "\"a\x83\x22"
                        "b\"";  // second bytes that look like ends
  // The size must exceed the length by two: three letters fail with 4 and pass with 5. Quotes that
  // are kept count too.
  for (const Case& c :
       {Case{"abc", 4, false, false, 3, ""}, Case{"abc", 5, false, false, 0, "abc"}, Case{",a", 9, false, false, 0, ""},
        Case{"", 9, false, false, 1, ""}, Case{comma + ",c", 9, false, false, 0, comma},
        Case{quote, 9, true, true, 0, quote}, Case{" ,\"abc", 9, true, false, 4, ""},
        Case{"abc", 9, true, false, 2, ""}, Case{"\"ab\"", 6, true, true, 0, "\"ab\""},
        Case{"\"ab\"", 5, true, true, 3, ""}, Case{"a\x83", 9, false, false, 0, "a\x83"}}) {
    ParamReader reader(c.text);
    std::string value;
    EXPECT_EQ(c.quoted ? reader.ReadQuoted(value, c.size, c.keep) : reader.ReadToken(value, c.size), c.result)
        << c.text;
    if (c.result == 0) {
      EXPECT_EQ(value, c.value);
    }
  }
  ParamReader reader(", endless, en");
  // Match() compares just the beginning, so "endless" fits. A failed match has passed the
  // separators but leaves the word.
  EXPECT_TRUE(reader.Match("end"));
  EXPECT_EQ(reader.rest(), "less, en");
  reader.SkipToken();
  EXPECT_FALSE(reader.Match("end"));
  EXPECT_EQ(reader.rest(), "en");
}

}  // namespace
}  // namespace vn
