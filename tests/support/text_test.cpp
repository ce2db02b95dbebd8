/*
 * Tests the text helpers on their edge cases: numbers as text and back, free names, cutting and
 * repairing UTF-8, natural order and fresh ids.
 */
#include "support/text.h"

#include <gtest/gtest.h>

TEST(Numbers, UseTheDotAndRefuseWhatIsNone) {
  EXPECT_EQ(NumberText(0.5), "0.5");
  EXPECT_EQ(NumberText(1740), "1740");
  EXPECT_EQ(NumberText(-90), "-90");
  // Rounding leaves nothing but a minus sign, and that must go too.
  EXPECT_EQ(FixedText(-0.04, 1), "0.0");
  EXPECT_EQ(FixedText(1234.567, 2), "1234.57");
  std::string_view rest;
  EXPECT_EQ(ReadNumber(" +1.25 ms", &rest), 1.25);
  EXPECT_EQ(rest, " ms");
  EXPECT_EQ(ReadNumber("1e3"), 1000);
  EXPECT_EQ(ReadInteger("-12x"), -12);
  // 1e999 is too large for a double, and "+-1" has a sign too many; words for no number or
  // infinity are refused as well.
  for (const char* text : {"", " ", "x1", "nan", "inf", "-inf", "1e999", "+-1"}) {
    EXPECT_FALSE(ReadNumber(text)) << text;
  }
  EXPECT_FALSE(ReadInteger("99999999999"));
}

TEST(FreeName, CountsOn) {
  std::set<std::string> names{"Lead", "Lead 2", "Lead 3", "Summer 1999", "Take 99", "7"};
  const auto taken = [&](const std::string& name) { return names.count(name) > 0; };
  EXPECT_EQ(FreeName("Bass", taken), "Bass");
  EXPECT_EQ(FreeName("Lead", taken), "Lead 4");
  // The name's own number is dropped and counting goes on from there: 2 and 3 are taken, so 4.
  EXPECT_EQ(FreeName("Lead 2", taken), "Lead 4");
  // A year belongs to the name, so a new number follows it, whereas 99 counts on to 100.
  EXPECT_EQ(FreeName("Summer 1999", taken), "Summer 1999 2");
  EXPECT_EQ(FreeName("Take 99", taken), "Take 100");
  EXPECT_EQ(FreeName("7", taken), "7 2");
}

TEST(CutUtf8, NeverSplitsACharacter) {
  // é takes two bytes, so a limit of 2 would split it and only "a" stays; 3 bytes hold both.
  EXPECT_EQ(CutUtf8("aé", 2), "a");
  EXPECT_EQ(CutUtf8("aé", 3), "aé");
  EXPECT_EQ(CutUtf8("a\U0001F3B9", 4), "a");
  EXPECT_EQ(CutUtf8("a\U0001F3B9", 1), "a");
  // These bytes only continue characters, so there is no beginning to go back to, and the cut
  // stays at the limit.
  EXPECT_EQ(CutUtf8("\x80\x80\x80\x80\x80\x80", 5).size(), 5u);
}

TEST(ToUtf8, ReadsOtherTextAsLatin1) {
  for (const char* text : {"", "Bass", "Spår", "\U0001F3B9 é"}) EXPECT_EQ(ToUtf8(text), text);
  EXPECT_EQ(ToUtf8("Sp\xE5r"), "Spår");
  // \xE9 would open a three-byte character in UTF-8, but the text ends there, so all of it is read
  // as Latin-1.
  EXPECT_EQ(ToUtf8("Fl\xF6te \xE9"), "Flöte é") << "a character that has no end";
  EXPECT_EQ(ToUtf8("\xA9 1999"), "© 1999");
}

TEST(NaturalCompare, OrdersAsPeopleLook) {
  const char* ordered[] = {"",    "7",   "Bass 2", "Bass 10", "File", "file", "file.x",      "x007a",
                           "x7b", "x08", "x9",     "x10",     "x010", "x10a", "\xc3\x89tude"};
  const int count = std::size(ordered);
  for (int a = 0; a < count; ++a) {
    for (int b = 0; b < count; ++b) {
      // The list is in strictly rising order, so the positions give the expected -1, 0 or 1, in
      // both directions.
      EXPECT_EQ(NaturalCompare(ordered[a], ordered[b]), (a > b) - (a < b))
          << ordered[a] << " and " << ordered[b];
    }
  }
  // Both numbers are 7, so the letters behind them decide before the zeros do.
  EXPECT_EQ(NaturalCompare("x007b", "x7a"), 1);
  EXPECT_EQ(NaturalCompare("a01b2", "a1b02"), 1);  // the first difference in zeros counts
}

TEST(NewUuid, HasItsFormAndNeverRepeats) {
  const std::string id = NewUuid();
  EXPECT_EQ(id.size(), 36u);
  // Behind eight digits, a dash, four digits and a dash stands the version, 4 for random ids.
  EXPECT_EQ(id[14], '4');
  EXPECT_EQ(id.find_first_not_of("0123456789abcdef-"), std::string::npos);
  EXPECT_NE(id, NewUuid());
}
