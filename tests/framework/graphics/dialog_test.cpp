/*
 * Drives message boxes and file choosers as a user would and checks which answers reach the
 * program. The stage s supplies the window through g() and the pointer and keys through hand(),
 * while AnswerDialog replies without either of them. Handlers write what they're told into heard,
 * and the tests compare this log. Dialogs open one at a time, so a test that leaves one open makes
 * the next one wait.
 */
#include <gtest/gtest.h>

#include <ctime>
#include <filesystem>
#include <fstream>

#include "framework/graphics/dialogs/file_chooser.h"
#include "framework/graphics/graphics_parts.h"
#include "framework/graphics/stage.h"

namespace iplug::igraphics {
namespace {

namespace fs = std::filesystem;

class Dialogs : public testing::Test {
 protected:
  Dialogs() {
    // mkdtemp writes the folder's real name over the six X, so this has to be an array of its own
    // and not a literal.
    char pattern[] = "/tmp/velmora-dialogs-XXXXXX";
    folder = mkdtemp(pattern);
  }
  ~Dialogs() override { fs::remove_all(folder); }

  void Make(const std::string& name) { std::ofstream(folder + "/" + name) << "x"; }
  // An empty path means that the user has cancelled, and it's noted as a word so that the log
  // shows it.
  IGraphics::FileHandler Noting() {
    return [this](const std::string& path, const std::string&) {
      heard.push_back(path.empty() ? "cancelled" : path);
    };
  }
  IGraphics::MsgBoxHandler NotingResult() {
    return [this](EMsgBoxResult result) { heard.push_back(std::to_string(result)); };
  }

  std::string folder;
  Log heard;
  // Declared last and so destroyed first, while the log that its handlers write to still exists.
  Stage s;
};

TEST_F(Dialogs, MessagesAreAnsweredByPointerKeysAndTests) {
  const auto ask = [&](EMsgBoxType type = kMB_YESNO) {
    s.g().ShowMessageBox("Really?", "Question", type, NotingResult());
  };
  // Return says yes to this type, but no or cancel to the two in the loop below.
  ask(kMB_YESORNO);
  EXPECT_TRUE(s.g().IsDialogOpen());
  s.hand().Key(kVK_RETURN);
  ask();
  s.hand().Key(kVK_ESCAPE);
  for (const EMsgBoxType type : {kMB_YESNO, kMB_OKCANCEL}) {  // Return harms nobody
    ask(type);
    s.hand().Key(kVK_RETURN);
  }
  EXPECT_EQ(heard,
            (Log{std::to_string(kYES), std::to_string(kNO), std::to_string(kNO), std::to_string(kCANCEL)}));
  // Keeps the first yes and no, so the counts below start from two.
  heard.resize(2);
  ask();
  // An answer that isn't on a button is refused, and the dialog stays open for the next one.
  EXPECT_FALSE(s.g().AnswerDialog("Perhaps"));
  EXPECT_TRUE(s.g().AnswerDialog("Yes"));
  s.g().AnswerDialog("No");  // the next one, in its first frame
  ask();
  EXPECT_EQ(heard.size(), 3u);
  // The answer given ahead is used with the first frame, so until now the log had three entries.
  // The dialog asked for next is then free for the click.
  s.hand().Advance(0.02);
  ask();
  // The right button is the last one in the card's lower right corner.
  s.hand().Click(400 + 210 - 40, 300 + 70 - 34);
  EXPECT_EQ(heard, (Log{std::to_string(kYES), std::to_string(kNO), std::to_string(kYES), std::to_string(kNO),
                        std::to_string(kYES)}));
  EXPECT_FALSE(s.g().IsDialogOpen());
}

TEST_F(Dialogs, TheArrowsMoveTheLightAndReturnAloneKeepsEverything) {
  // The light starts on No. One step to the right reaches Yes, a second one stays there, and a
  // step back returns to No. The letter Y does nothing.
  const std::pair<std::vector<int>, EMsgBoxResult> ways[] = {{{}, kNO},
                                                             {{kVK_RIGHT}, kYES},
                                                             {{kVK_RIGHT, kVK_RIGHT}, kYES},
                                                             {{kVK_RIGHT, kVK_LEFT}, kNO},
                                                             {{'Y'}, kNO}};
  for (const auto& [keys, result] : ways) {
    heard.clear();
    s.g().ShowMessageBox("Really?", "", kMB_YESNO, NotingResult());
    for (const int key : keys) s.hand().Key(key);
    s.hand().Key(kVK_RETURN);
    EXPECT_EQ(heard, (Log{std::to_string(result)}));
  }
}

TEST_F(Dialogs, AWordWithoutEndIsBrokenAtOnce) {
  const std::string endless(1'000'000, 'n');
  const std::clock_t start = std::clock();  // of this process alone, however busy the machine is
  const std::vector<std::string> lines = WrapText(s.g(), IText(15), "So " + endless + " on", 300);
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
  size_t letters = 0;
  for (const std::string& line : lines) {
    letters += std::count(line.begin(), line.end(), 'n');
    ASSERT_LE(s.g().TextWidth(IText(15), line), 300);
  }
  // The n of "on" is the one extra letter, so breaking the word has lost none and doubled none.
  EXPECT_EQ(letters, endless.size() + 1);
  EXPECT_EQ(lines.front(), "So");
  // Lines from the middle of the word are filled equally.
  EXPECT_EQ(lines[1].size(), lines[2].size());
  EXPECT_EQ(s.g().TextWidth(IText(15), endless), s.g().TextWidth(IText(15), endless + endless))
      << "no more is drawn than a line has room for";
}

TEST_F(Dialogs, TheSecondWaitsForTheFirstAndNobodyIsAnsweredWhenTheEditorCloses) {
  // The third is asked for while the first is being answered, yet it lines up behind the second,
  // which was already waiting.
  s.g().ShowMessageBox("1", "", kMB_OK, [&](EMsgBoxResult) {
    heard.push_back("first");
    s.g().ShowMessageBox("3", "", kMB_OK, NotingResult());
  });
  s.g().ShowMessageBox("2", "", kMB_OK, [&](EMsgBoxResult) { heard.push_back("second"); });
  s.g().AnswerDialog("OK");
  EXPECT_EQ(heard, (Log{"first"}));
  s.g().AnswerDialog("OK");
  EXPECT_EQ(heard, (Log{"first", "second"}));
  EXPECT_TRUE(s.g().IsDialogOpen());
  // The third is open at this moment, and closing the window must not call its handler.
  s.CloseWindow();
  EXPECT_EQ(heard.size(), 2u);
}

TEST_F(Dialogs, ADialogEndsMenusWaitsForTextsAndKeepsAllElseAway) {
  auto* control = s.g().AttachControl(new Listener({0, 0, 100, 100}, heard));
  IPopupMenu menu;
  menu.AddItem("Item");
  s.g().CreatePopupMenu(*control, menu, control->GetRECT());
  // The message closes the menu at once, which the control hears as a cancelled preview and an
  // empty choice.
  s.g().ShowMessageBox("", "", kMB_OK);
  s.g().AnswerDialog("OK");
  s.g().CreateTextEntry(*control, {}, control->GetRECT(), "name", -1);
  // An open text entry isn't cut off. The dialog waits until Return has delivered the name, and it
  // appears with the next frame.
  s.g().ShowMessageBox("", "", kMB_OK);
  EXPECT_FALSE(s.g().IsDialogOpen());
  s.hand().Key(kVK_RETURN);
  s.hand().Advance(0.02);
  EXPECT_TRUE(s.g().IsDialogOpen());
  // The click lies on the control, but with the dialog open nothing more is noted.
  s.hand().Click(50, 50);
  EXPECT_EQ(heard, (Log{"cancel preview", "chose nothing", "text name"}));
}

TEST_F(Dialogs, SavingReturnsTheAskedEndingAndAsksBeforeItReplaces) {
  Make("Take.wav");
  // The ending is added unless the name has it already in any case, and then it's written as asked
  // for. "take.wav" asks nothing because the existing file is "Take.wav". The handler just notes
  // the path, so "New.wav" doesn't exist in the second case either.
  const std::tuple<const char*, const char*, bool> cases[] = {{"New", "New.wav", false},
                                                              {"New.WAV", "New.wav", false},
                                                              {"New.mp3", "New.mp3.wav", false},
                                                              {"Take", "Take.wav", true},
                                                              {"take.Wav", "take.wav", false}};
  for (const auto& [typed, saved, asks] : cases) {
    heard.clear();
    s.g().PromptForFile(typed, folder, EFileAction::Save, "wav", Noting());
    s.hand().Key(kVK_RETURN);
    EXPECT_EQ(s.g().IsDialogOpen(), asks) << typed;
    if (asks) {
      EXPECT_EQ(heard, Log{});
      s.hand().Key(kVK_ESCAPE);  // back to the name
      EXPECT_TRUE(s.g().IsDialogOpen());
      s.hand().Key(kVK_RETURN);
      s.g().AnswerDialog("Replace");
    }
    EXPECT_EQ(heard, Log{folder + "/" + saved}) << typed;
  }
}

TEST_F(Dialogs, FilesAreFoundByEndingAndOpenedWhateverTheirBytes) {
  const std::string odd = "K\xE4se.wav";  // not UTF-8
  Make(odd);
  Make("b 10.WAV");
  Make("b 9.wav");
  Make("notes.txt");
  Make(".hidden.wav");
  fs::create_directory(folder + "/z folder");
  s.g().PromptForFile("", folder, EFileAction::Open, "wav aif", Noting());
  std::vector<FileEntry> entries;
  ASSERT_TRUE(ListFolder(folder, FileEndings("wav aif"), false, entries));
  Log names;
  for (const FileEntry& entry : entries) names.push_back(entry.name);
  // Folders come first and 9 comes before 10. The ending counts in any case, while the hidden file
  // and the text are left out.
  EXPECT_EQ(names, (Log{"z folder", "b 9.wav", "b 10.WAV", odd}));
  // The first press chooses the first entry, so four reach the odd name in fourth place. Its bytes
  // must arrive unchanged.
  for (int i = 0; i < 4; ++i) s.hand().Key(kVK_DOWN);
  s.hand().Key(kVK_RETURN);
  EXPECT_EQ(heard, Log{folder + "/" + odd});
  EXPECT_TRUE(fs::exists(heard[0]));
  s.g().RunFrame();
}

TEST_F(Dialogs, TheNextFileIsLookedForWhereTheLastOneOfItsKindLay) {
  // Opens a dialog without naming a folder, cancels it and returns the folder in which it had
  // begun.
  const auto begins = [&](const char* endings) {
    s.g().PromptForFile("", "", EFileAction::Open, endings,
                        [&](const std::string&, const std::string& where) { heard.push_back(where); });
    s.g().RunFrame();
    s.g().AnswerDialog("");
    return heard.back();
  };
  Make("One.ogg");
  s.g().PromptForFile("", "", EFileAction::Open, "ogg", Noting());
  s.g().AnswerDialog(folder + "/One.ogg");
  EXPECT_EQ(begins("ogg"), folder);
  // Each kind of file has a memory of its own, so the choice of an ogg doesn't affect this one.
  EXPECT_NE(begins("mid midi"), folder);
  fs::rename(folder, folder + "-away");
  // When the remembered folder is gone, the nearest one above it is taken.
  EXPECT_EQ(begins("ogg"), fs::path(folder).parent_path());
  // Put back under its old name, so that the fixture can remove it.
  fs::rename(folder + "-away", folder);
}

TEST_F(Dialogs, OnlyTheUserCancels) {
  s.g().PromptForFile("", folder, EFileAction::Open, "wav", Noting());
  s.hand().Key(kVK_RETURN);  // nothing is chosen yet
  EXPECT_EQ(heard, Log{});
  s.g().AnswerDialog("");
  EXPECT_EQ(heard, Log{"cancelled"});
  // Two levels of this path don't exist, so the dialog begins in the folder above them.
  s.g().PromptForDirectory(folder + "/gone/too", Noting());
  s.hand().Key(kVK_RETURN);
  EXPECT_EQ(heard.back(), folder);
  s.g().PromptForFile("", folder, EFileAction::Save, "mp4", Noting());
  s.CloseWindow();
  EXPECT_EQ(heard.size(), 2u);
}

TEST_F(Dialogs, TheNameCanBeTypedIntoTheDialog) {
  std::filesystem::create_directory(folder + "/night");
  // In a relative name the dots in front fall away and slashes turn into dashes, so it can't leave
  // the folder. A full path is taken as it is, and one that names a folder gets the proposed name
  // inside it.
  const std::pair<std::string, std::string> names[] = {{"../night/1", folder + "/-night-1.wav"},
                                                       {folder + "/night/2", folder + "/night/2.wav"},
                                                       {folder + "/night", folder + "/night/Render.wav"}};
  for (const bool isClicked : {false, true}) {
    for (const auto& [typed, file] : names) {
      heard.clear();
      s.g().PromptForFile("Render", folder, EFileAction::Save, "wav", Noting());
      s.g().RunFrame();
      // The card reaches 260 to each side of the middle at 300 and has a margin of 20, which puts
      // this edge at 540. The name lies at 482 and the button at 525.
      const float bottom = 300 + 260 - 20;
      if (isClicked) s.hand().Click(500, bottom - 30 - 14 - 14);
      ASSERT_TRUE(s.g().IsTextEntryActive());
      EXPECT_GT(s.g().GetTextEntryControl()->GetRECT().W(), 100);
      s.hand().Type(typed);
      if (isClicked) {
        s.hand().Click(400 + 340 - 20 - 44, bottom - 15);
      } else {
        s.hand().Key(kVK_RETURN);
      }
      EXPECT_FALSE(s.g().IsDialogOpen()) << typed;
      EXPECT_EQ(heard, Log{file});
    }
  }
  s.g().PromptForFile("Render", folder, EFileAction::Save, "wav", Noting());
  s.g().RunFrame();
  s.hand().Click(500, 300 + 260 - 20 - 30 - 14 - 14);
  s.hand().Type(folder + "/nowhere/1");
  s.hand().Key(kVK_RETURN);
  EXPECT_TRUE(s.g().IsDialogOpen()) << "a folder that isn't there";
}

TEST_F(Dialogs, ANameCanBeTypedBeforeAndAfterAPlaceIsChosen) {
  const std::string home = HomeFolder();
  // The typed name survives the change of folder. If more is typed afterwards it replaces the
  // name, so the result is "Two" and not "OneTwo".
  for (const auto& [before, after, file] : {std::tuple("One", "", "One.wav"), {"One", "Two", "Two.wav"}}) {
    heard.clear();
    s.g().PromptForFile("Render", folder, EFileAction::Save, "wav", Noting());
    s.g().RunFrame();
    s.hand().Type(before);
    s.hand().Click(400 - 340 + 20 + 30, 300 - 260 + 52 + 28 + 10 + 13);  // "Home"
    s.hand().Type(after);
    s.hand().Key(kVK_RETURN);
    EXPECT_EQ(heard, Log{JoinPath(home, file)});
  }
}

TEST_F(Dialogs, TheListScrollsWhileANameIsTyped) {
  for (int i = 10; i < 60; ++i) fs::create_directory(fs::path(folder) / std::to_string(i));
  s.g().PromptForFile("Render", folder, EFileAction::Save, "wav", Noting());
  s.g().RunFrame();
  s.hand().Type("One");
  const float x = 400, y = 300 - 260 + 52 + 28 + 10 + 13;  // the first row
  // More notches than the 50 folders need, so the list must stop at its end. The top row then
  // shows a folder from 40 to 49.
  for (int notch = 0; notch < 100; ++notch) s.hand().Wheel(x, y, -1);
  s.hand().Advance(1);
  // Two clicks on the same row open the folder.
  for (int press = 0; press < 2; ++press) s.hand().Click(x, y);
  s.hand().Key(kVK_RETURN);
  ASSERT_EQ(heard.size(), 1u);
  EXPECT_TRUE(heard[0].starts_with(folder + "/4")) << heard[0];
  EXPECT_TRUE(heard[0].ends_with("/One.wav")) << heard[0];
}

TEST_F(Dialogs, OnlyWebAddressesAndFoldersReachTheDesktop) {
  for (const char* url : {"file:///etc/passwd", "javascript:1", "--help", "http://a b", "", "https://x\ny"})
    EXPECT_FALSE(s.g().OpenURL(url)) << url;
  EXPECT_TRUE(s.g().OpenURL("https://example.com/news"));
  EXPECT_FALSE(s.g().OpenFolder(folder + "/gone"));
  EXPECT_FALSE(s.g().OpenFolder("-v"));
  EXPECT_TRUE(s.g().OpenFolder(folder));
  // The stage notes what would be opened. None of the refused addresses and folders may appear
  // here.
  EXPECT_EQ(s.hand().openedWithDesktop, (Log{"https://example.com/news", folder}));
}

}  // namespace
}  // namespace iplug::igraphics
