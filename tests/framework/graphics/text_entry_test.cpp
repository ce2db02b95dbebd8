/*
 * Drives the text entry through the headless window with keys, mouse and clipboard, and checks
 * what ends up in the field, in the parameter or in the control's log. The fixture has two
 * controls: one bound to the "Cutoff" parameter, where a text becomes a value, and one without a
 * parameter, which gets the text itself. The last test checks the counting and repairing of UTF-8
 * without a window.
 */
#include <gtest/gtest.h>

#include "framework/graphics/stage.h"
#include "framework/graphics/text/text_entry_control.h"
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

class TextEntry : public testing::Test {
 protected:
  TextEntry() {
    bound = s.g().AttachControl(new Listener({100, 100, 200, 120}, heard, "", 0));
    free = s.g().AttachControl(new Listener({100, 200, 200, 220}, heard));
  }
  void Open(IControl* control, const char* text) {
    // The last argument is 0 for a bound control and -1 for one without a parameter.
    s.g().CreateTextEntry(*control, {14}, control->GetRECT(), text, control->IsBound() ? 0 : -1);
  }
  std::string Text() { return s.g().GetTextEntryControl()->Field()->Text(); }
  void Ctrl(char key) { s.hand().Key(key, {.C = true}); }

  // Declared before s and so destroyed after it: the controls in the window hold a reference to
  // this log.
  Log heard;
  Stage s;
  Listener *bound = nullptr, *free = nullptr;
};

TEST_F(TextEntry, ATypedValueIsRoundedAndLimitedAndNoNumberChangesNothing) {
  // The order matters, as the value carries over. 12.3 goes to the nearest half, 99999 to the
  // maximum and -5 to the minimum; the three texts after it are no numbers and must leave that 0
  // alone.
  const std::pair<const char*, double> cases[] = {{"12.3", 12.5}, {"99999", 100}, {"-5", 0},   {"loud", 0},
                                                  {"nan", 0},     {"", 0},        {"44 %", 44}};
  for (const auto& [text, value] : cases) {
    s.TakeLog();
    Open(bound, "50");
    s.hand().Type(text);
    // With nothing typed the field would still hold "50". The text is selected on opening, so one
    // backspace empties it.
    if (!*text) s.hand().Key(kVK_BACK);
    s.hand().Key(kVK_RETURN);
    EXPECT_EQ(s.GetParam(0)->Value(), value) << text;
    EXPECT_FALSE(s.g().IsTextEntryActive());
  }
}

TEST_F(TextEntry, EscapeCancelsAndAPressBesideTakesTheTextOver) {
  Open(free, "one");
  EXPECT_TRUE(s.hand().takesText);
  s.hand().Type("two");
  s.hand().Key(kVK_ESCAPE);
  EXPECT_FALSE(s.hand().takesText);
  Open(free, "one");
  s.hand().Type("three");
  s.hand().Press(500, 500);
  // The press has already handed over "three", so this key must not shorten it.
  s.hand().Key(kVK_BACK);  // while the button is still down
  s.hand().Release();
  EXPECT_EQ(heard, (Log{"no text", "text three"}));
}

TEST_F(TextEntry, LettersWithMarksCountOnceTowardsTheLimit) {
  free->SetTextEntryLength(5);
  Open(free, "");
  // Three characters of two bytes, one of three and one of four make 13 bytes but 5 characters, so
  // the limit is reached and "zz" is dropped.
  s.hand().Type("\xC3\xA4\xC3\xB6\xC3\xBC\xE2\x82\xAC\xF0\x9F\x8E\xB9zz");
  EXPECT_EQ(CountCharacters(Text()), 5);
  s.hand().Key(kVK_BACK);
  s.hand().Key(kVK_BACK);
  // Three characters are left, and the cursor steps in front of the third, where the "a" goes in.
  s.hand().Key(kVK_LEFT);
  s.hand().Type("a");
  // The literal is split because "a" is a hex digit and would be read as part of the escape before
  // it.
  EXPECT_EQ(Text(),
            "\xC3\xA4\xC3\xB6"
            "a\xC3\xBC");
}

TEST_F(TextEntry, CopiesCutsPastesAndUndoes) {
  free->SetTextEntryLength(20);
  Open(free, "velmora");
  Ctrl('C');
  EXPECT_EQ(s.hand().clipboard, "velmora");
  s.hand().Key(kVK_END);
  Ctrl('V');
  EXPECT_EQ(Text(), "velmoravelmora");
  Ctrl('A');
  Ctrl('X');
  EXPECT_EQ(Text(), "");
  // The first undo brings back what was cut, the second takes back the paste. The redos below
  // repeat the two in their old order.
  Ctrl('Z');
  Ctrl('Z');
  EXPECT_EQ(Text(), "velmora");
  s.g().OnKeyDown({.VK = 'Z', .S = true, .C = true});
  EXPECT_EQ(Text(), "velmoravelmora");
  Ctrl('Y');
  EXPECT_EQ(Text(), "");
  Ctrl('Y');  // nothing more
  EXPECT_EQ(Text(), "");
  // Line break and tab are dropped on pasting, and the stray byte becomes the replacement
  // character U+FFFD.
  s.hand().clipboard = "two\nlines\t\xff";
  Ctrl('A');
  Ctrl('V');
  EXPECT_EQ(Text(), "twolines\xEF\xBF\xBD");
}

TEST_F(TextEntry, TheMouseSetsTheCursorAndMarksWords) {
  free->SetTextEntryLength(20);
  s.g().CreateTextEntry(*free, IText{14}.WithAlign(EAlign::Near), free->GetRECT(), "two words", -1);
  const TextField& field = *s.g().GetTextEntryControl()->Field();
  s.hand().Press(101, 210);
  s.hand().MoveTo(199, 210, {.L = true});
  s.hand().Release();
  EXPECT_EQ(field.SelectedText(), "two words");
  // Time has to pass, or the click below could count together with the press above. The two clicks
  // that follow have no pause between them and so mark a word.
  s.hand().Advance(1);
  const float x = 104 + s.g().TextWidth({14}, "two wo");
  s.hand().Click(x, 210);
  EXPECT_EQ(field.Cursor(), 6);
  s.hand().Click(x, 210);
  EXPECT_EQ(field.SelectedText(), "words");
}

TEST_F(TextEntry, KeysThatAreTypedPlayNoNotesButTheirReleasesArrive) {
  s.g().SetKeyHandlerFunc([&](const IKeyPress& key, bool isUp) {
    heard.push_back((isUp ? "up " : "down ") + std::to_string(key.VK));
    return true;
  });
  s.g().OnKeyDown({.VK = 'A'});
  Open(free, "");
  s.g().OnKeyDown({.VK = 'S', .utf8 = "s"});
  // A went down before the text opened, so its release must still reach the handler, or its note
  // would hang. S went into the text and is not heard.
  s.g().OnKeyUp({.VK = 'A'});
  EXPECT_EQ(heard, (Log{"down 65", "up 65"}));
  EXPECT_EQ(Text(), "s");
}

TEST_F(TextEntry, RemovingTheEditedControlEndsTheWindowsTextInput) {
  Open(free, "one");
  // Nothing is reported to the control that goes, neither a text nor a cancel, so heard stays
  // empty.
  s.g().RemoveControl(free);
  EXPECT_FALSE(s.hand().takesText);
  EXPECT_FALSE(s.g().IsTextEntryActive());
  s.hand().Type("x");
  EXPECT_EQ(heard, Log{});
}

TEST(Utf8, StrayBytesAreCharactersOfTheirOwn) {
  // Each byte that is not part of a valid sequence counts by itself: cut-off sequences, an
  // overlong form (C0 AF), a surrogate (ED A0 80) and a value above U+10FFFF (F4 90 80 80).
  for (const auto& [text, count] : std::initializer_list<std::pair<std::string, int>>{{"", 0},
                                                                                      {"\xff\xfe", 2},
                                                                                      {"\xC3", 1},
                                                                                      {"\xE2\x82", 2},
                                                                                      {"\xC0\xAF", 2},
                                                                                      {"\xED\xA0\x80", 3},
                                                                                      {"\xF4\x90\x80\x80", 4},
                                                                                      {"a\xC3\xA4z", 3}}) {
    EXPECT_EQ(CountCharacters(text), count);
    // Repairing swaps each stray byte for one character, so the count stays the same, and a second
    // repair finds nothing to do.
    EXPECT_EQ(CountCharacters(ValidText(text)), count);
    EXPECT_EQ(ValidText(ValidText(text)), ValidText(text));
  }
}

}  // namespace
}  // namespace iplug::igraphics
