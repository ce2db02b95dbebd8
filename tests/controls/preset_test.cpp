/*
 * Drives the preset buttons, the preset display and their dialogs with simulated clicks and keys,
 * and checks which file operations come of it. FakePresets holds a list of names and paths that
 * answers the controls' questions, and it appends what they order to one string, such as "save
 * Mine; ". The Presets fixture puts a display and nine buttons into a test window on top of that
 * list. A test sets what is playing with Play, acts through Press, Type or the window, replies to
 * dialogs with Answer, and then compares the string, which it clears itself between cases.
 */
#include <gtest/gtest.h>

#include "controls/preset_actions.h"
#include "controls/preset_button.h"
#include "controls/preset_display.h"
#include "controls/test_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "support/preset_file.h"

namespace controls {
namespace {

// Presets that only exist by name, in one folder. What is done to them is written down.
struct FakePresets : PresetHost {
  // The order counts: Bass is the first node and Piano the last, so only Lead has a neighbour on
  // both sides for HasPrevious and HasNext.
  FakePresets() { Own("Bass").Own("Lead").Factory("Piano"); }
  FakePresets& Own(const std::string& name) {
    tree.push_back({name, "/user/" + name + ".fxp"});
    return *this;
  }
  FakePresets& Factory(const std::string& name) {
    tree.push_back({name, "/factory/" + name + ".fxp"});
    return *this;
  }
  void Play(const std::string& name, bool isChanged) {
    title = {"user", name, isChanged};
    // Default gets an empty path, which means no file. Piano is placed in the factory folder even
    // when a test has also added a Piano of the user's.
    path = name == "Default" ? "" : (name == "Piano" ? "/factory/" : "/user/") + name + ".fxp";
  }
  bool Has(const std::string& wanted) const {
    return std::any_of(tree.begin(), tree.end(), [&](const PresetNode& node) { return node.path == wanted; });
  }
  // A path that is not in the tree is free; one that is there is either the file at hand or
  // somebody else's. With Bass playing, /user/Bass.fxp is kCurrent and /user/Lead.fxp is kOther.
  Target At(const std::string& target, const std::string& own) const {
    return !Has(target) ? Target::kFree : target == own ? Target::kCurrent : Target::kOther;
  }
  void Did(const std::string& what) { done += what + "; "; }

  Title Current() const override { return title; }
  std::string WhatElseGoes() const override { return others; }
  bool HoldsSong(const std::string& its) const override { return its == songs; }
  const std::string& CurrentPath() const override { return path; }
  const std::vector<PresetNode>& Tree() const override { return tree; }
  // Uses up arriving: 3 adds New 3, New 2 and New 1 and leaves 0, so a second scan adds nothing.
  void Rescan() override {
    for (; arriving > 0; --arriving) Own("New " + std::to_string(arriving));
  }
  std::string Folder() const override { return "/presets"; }
  bool IsFactory(const std::string& its) const override { return its.starts_with("/factory"); }
  bool HasPacks() const override { return true; }
  std::string PackOf(const std::string&) const override { return "/user"; }
  void Load(const std::string& its) override { Did("load " + its); }
  bool HasNext() override { return path != tree.back().path; }
  void LoadNext() override { Did("next"); }
  // The empty path has to be ruled out by itself, as it differs from the first node's path and
  // would otherwise count as having a previous one.
  bool HasPrevious() override { return !path.empty() && path != tree.front().path; }
  void LoadPrevious() override { Did("previous"); }
  void LoadInit() override { Did("init"); }
  // Saving goes to the user's folder whatever is playing, so a factory Piano aims at
  // /user/Piano.fxp, which is free at the start. The name is cleaned first, so that the answer
  // fits the file that would be written.
  Target SaveTarget(const std::string& name) const override {
    return At("/user/" + CleanPresetName(name) + ".fxp", path);
  }
  void Save(const std::string& name) override {
    Did("save " + name);
    // Only the title follows a save. Path and tree stay as they were, so a saved name does not
    // count as taken in a later step of the same test.
    title.name = name;
  }
  Target RenameTarget(const std::string& its, const std::string& name) const override {
    // Keeps the folder, up to and including the last slash, and changes only the name:
    // /user/Bass.fxp and Pad give /user/Pad.fxp.
    return At(its.substr(0, its.rfind('/') + 1) + name + ".fxp", its);
  }
  void Rename(const std::string& its, const std::string& name) override { Did("rename " + its + " " + name); }
  void Delete(const std::string& its) override { Did("delete " + its); }
  void DeletePack(const std::string& its) override { Did("delete all in " + its); }
  // Calls then before it returns, and after Rescan, so whoever counts the new presets in then
  // finds them in the tree.
  void Import(const std::string& its, std::function<void()> then) override {
    Did("import " + its);
    Rescan();
    then();
  }
  int CountIn(const std::string&) const override { return 3; }
  // A plain comparison of beginnings: /user/Lead.fxp goes when /user is deleted,
  // /factory/Piano.fxp does not.
  bool DeletesCurrent(const std::string& folder) const override { return path.starts_with(folder); }
  void Export(const std::string& its) override { Did("export " + its); }
  void ExportSamples() override { Did("export samples"); }
  void ExportAll(const std::string& archive) override { Did("export all to " + archive); }

  Title title{"Init", "Default", false};
  std::string path, done, others, songs;
  std::vector<PresetNode> tree;
  int arriving = 0;
};

// Gives each test a fresh list with Bass, Lead and Piano, and an open window with the controls on
// it. Nothing is playing from a file until a test calls Play.
struct Presets : ::testing::Test {
  Presets() {
    constexpr PresetAction kActions[] = {
        PresetAction::kSave,     PresetAction::kSaveAs, PresetAction::kRename,
        PresetAction::kLoad,     PresetAction::kDelete, PresetAction::kReset,
        PresetAction::kPrevious, PresetAction::kNext,   PresetAction::kRescan};
    display = new PresetDisplay(host, presets, {10, 10, 210, 50});
    float left = 10;
    // Buttons are 62 wide and 70 apart, so the last one spans 570 to 632. The point 700, 500 that
    // some tests click lies on none of the controls.
    for (const PresetAction action : kActions) {
      // The action's number is the index, so the nine actions have to fill the slots 0 to 8: Open
      // reads all of them, and the array is not initialised.
      buttons[static_cast<int>(action)] =
          new PresetButton(host, presets, IRECT::Sized(left, 60, 62, 30), action);
      left += 70;
    }
    host.Open(display, buttons[0], buttons[1], buttons[2], buttons[3], buttons[4], buttons[5], buttons[6],
              buttons[7], buttons[8]);
    host.Window().Advance(0.05);
  }
  void Press(PresetAction action) {
    host.Window().Advance(1);  // not a double click
    host.Window().Click(*buttons[static_cast<int>(action)]);
  }
  // Clears the field that is open and types this.
  void Type(const std::string& text) {
    // A failed ASSERT leaves only this helper; the calling test goes on.
    ASSERT_TRUE(host.Graphics()->IsTextEntryActive());
    // Control and A select the old text and Backspace removes it, so an empty text leaves the
    // field empty when Return comes.
    host.Window().Key('A', {.C = true});
    host.Window().Key(kVK_BACK);
    host.Window().Type(text);
    host.Window().Key(kVK_RETURN);
  }
  // Finds the first item with this text, going through the panels in their order, and gives its
  // place in the window. It throws when there is none, which a test can also use to show that an
  // entry is missing.
  IRECT Item(const std::string& text) {  // of the open menus
    for (const MenuPanel& panel : host.Graphics()->GetPopupMenuControl()->Panels()) {
      for (const MenuPanel::Cell& cell : panel.cells) {
        const auto* item = panel.menu->GetItem(cell.item);
        if (item && item->GetText() == text) return cell.rect;
      }
    }
    throw std::runtime_error("no item " + text);
  }
  bool Asks() { return host.Graphics()->IsDialogOpen(); }
  std::string Question() { return host.Graphics()->DialogText(); }
  bool Answer(const char* button) { return host.Graphics()->AnswerDialog(button); }

  // Members are destroyed in reverse order, so this has to stay above the host: the controls in
  // the window hold a reference to it.
  FakePresets presets;
  TestHost host;  // closes its window before the presets go
  PresetDisplay* display;
  PresetButton* buttons[9];
};

TEST_F(Presets, SaveTakesTheNameThatIsBeingTyped) {
  Press(PresetAction::kSaveAs);
  host.Window().Key('A', {.C = true});
  host.Window().Key(kVK_BACK);
  host.Window().Type("Mine");
  // The field is still open here. SAVE has to take its text, and take it once: a second save under
  // the old name would show up in the string.
  Press(PresetAction::kSave);
  EXPECT_EQ(presets.done, "save Mine; ");
}

// With unsaved changes, everything that brings another sound asks first.
TEST_F(Presets, NoOneLosesUnsavedChangesUnasked) {
  const std::pair<PresetAction, const char*> ways[] = {{PresetAction::kNext, "next; "},
                                                       {PresetAction::kPrevious, "previous; "},
                                                       {PresetAction::kReset, "init; "}};
  for (const auto& [action, done] : ways) {
    presets.done.clear();
    // Lead lies in the middle of the list, so both steps have somewhere to go and only the unsaved
    // changes decide whether a question comes.
    presets.Play("Lead", false);
    Press(action);
    EXPECT_FALSE(Asks()) << done;
    EXPECT_EQ(presets.done, done);

    presets.done.clear();
    presets.Play("Lead", true);
    Press(action);
    ASSERT_TRUE(Asks()) << done;
    EXPECT_EQ(presets.done, "");
    EXPECT_TRUE(Answer("No"));
    // The same press has to ask again after this, so a No must not count as consent or use up the
    // mark for changes.
    EXPECT_EQ(presets.done, "") << "NO keeps everything";
    Press(action);
    EXPECT_TRUE(Answer("Yes"));
    EXPECT_EQ(presets.done, done);
  }
}

TEST_F(Presets, NothingIsAskedWhereNoOtherOneLies) {
  // Bass is the first and Piano the last of the list, and Default has no place in it. The changes
  // are unsaved each time, so a question would come if there were anything to step to.
  const std::pair<const char*, PresetAction> ends[] = {{"Bass", PresetAction::kPrevious},
                                                       {"Default", PresetAction::kPrevious},
                                                       {"Piano", PresetAction::kNext}};
  for (const auto& [playing, action] : ends) {
    presets.Play(playing, true);
    Press(action);
    EXPECT_FALSE(Asks()) << playing;
  }
  EXPECT_EQ(presets.done, "");
}

// What SAVE asks depends on what lies where the file goes, not on the name alone.
TEST_F(Presets, SaveReplacesNobodyElsesFileUnasked) {
  // A null question means that SAVE goes ahead at once. Bass aims at its own file and has to ask;
  // /user/Default.fxp and /user/Piano.fxp do not exist yet.
  const struct {
    const char *playing, *question, *title;
  } cases[] = {
      {"Bass", "rewrite", "its own file"},
      {"Default", nullptr, "a new one"},
      {"Piano", nullptr, "a copy of a factory preset"},
  };
  for (const auto& each : cases) {
    presets.done.clear();
    presets.Play(each.playing, true);
    Press(PresetAction::kSave);
    EXPECT_EQ(Asks(), each.question != nullptr) << each.title;
    if (Asks()) Answer("Yes");
    EXPECT_EQ(presets.done, "save " + std::string(each.playing) + "; ") << each.title;
  }
}

// The second song with a factory sound is another one, whatever its sound is called.
TEST_F(Presets, WhoTypesNoNameReplacesNobodyElsesFile) {
  // This name has 30 characters, and so has the one that ends in "Ta 2": the number takes the
  // place of the last letters instead of making the name longer. As both are taken, the next one
  // ends in "Ta 3".
  const std::string longest = "Slow Sunday Morning Piano Take";
  presets.Own("Piano").Own(longest).Own("Slow Sunday Morning Piano Ta 2").Factory(longest);
  const std::pair<std::string, const char*> cases[] = {{"Piano", "save Piano 2; "},
                                                       {longest, "save Slow Sunday Morning Piano Ta 3; "}};
  for (const auto& [playing, done] : cases) {
    // Both ways have to find the same name. The first save does not enter the tree, so the second
    // try starts from the same files.
    for (const PresetAction action : {PresetAction::kSave, PresetAction::kSaveAs}) {
      presets.done.clear();
      presets.title = {"Keys", playing, true};
      presets.path = "/factory/" + playing + ".fxp";
      Press(action);
      // Return on the untouched field accepts the suggested name, which nobody has typed and which
      // therefore may be given a number.
      if (action == PresetAction::kSaveAs) host.Window().Key(kVK_RETURN);
      EXPECT_FALSE(Asks());
      EXPECT_EQ(presets.done, done);
    }
  }
  presets.done.clear();
  presets.Play("Piano", true);
  Press(PresetAction::kSaveAs);
  // The same name, but typed: now it is meant, so it gets no number. /user/Piano.fxp exists and is
  // not the factory file that is playing, so a question has to come.
  Type("Piano");
  ASSERT_TRUE(Asks()) << "somebody has typed it";
  host.Window().Key(kVK_RETURN);  // answers harmlessly
  EXPECT_FALSE(Asks());
  EXPECT_EQ(presets.done, "");
}

// Whatever takes the sound away names what goes with it.
TEST_F(Presets, EachQuestionNamesWhatWouldBeLost) {
  const std::string lost = "Unsaved changes will be lost. They were made to \"Lead\".";
  // The two deletions differ: the button deletes Lead itself, while the pack of Bass is /user, in
  // which the playing Lead lies as well.
  const std::function<void()> ways[] = {
      [&] { Press(PresetAction::kNext); },
      [&] { Press(PresetAction::kReset); },
      [&] { Press(PresetAction::kDelete); },
      [&] { LoadPreset(*host.Graphics(), presets, "/user/Bass.fxp"); },
      [&] { ImportDropped(*host.Graphics(), presets, {"/tmp/pack.zip"}); },
      [&] { DeletePresetPack(*host.Graphics(), presets, "/user/Bass.fxp"); },
  };
  for (const auto& way : ways) {
    for (const std::string others : {"", "So will the song."}) {
      presets.Play("Lead", true);
      presets.others = others;
      way();
      EXPECT_TRUE(Question().ends_with(lost + (others.empty() ? "" : " " + others))) << Question();
      // Some of these dialogs are turned down with No and others with Cancel; the second is tried
      // only if the first reports false.
      Answer("No") || Answer("Cancel");
    }
  }
  EXPECT_EQ(presets.done, "");
  // Lead still plays with its changes, but deleting Bass does not touch it. The whole text is
  // compared, so any word about lost changes would fail here.
  DeletePreset(*host.Graphics(), presets, "/user/Bass.fxp");
  host.Window().Advance(0.05);
  EXPECT_EQ(Question(), "You are about to delete preset 'Bass'") << "another one plays";
  Answer("Cancel");
  // HoldsSong compares with this path, so from here on Bass has a song that would go with its
  // file.
  presets.songs = "/user/Bass.fxp";
  DeletePreset(*host.Graphics(), presets, "/user/Bass.fxp");
  host.Window().Advance(0.05);
  EXPECT_EQ(Question(), "You are about to delete preset 'Bass'. Its song would be lost, too.");
  Answer("Cancel");
  presets.Play("Bass", true);
  presets.others = "So will the photo.";
  Press(PresetAction::kDelete);
  // The order is fixed: first what else goes with the playing sound, then the song in the file.
  EXPECT_TRUE(Question().ends_with("So will the photo. Its song would be lost, too.")) << Question();
}

TEST_F(Presets, TypedNamesAreTakenWithoutTheMarkForChanges) {
  // Bass is playing with changes in each case. Asterisks at the end are dropped, so "Bass*" is the
  // old name and renames nothing, while an empty field means Default for SAVE AS and no change for
  // RENAME.
  const struct {
    PresetAction action;
    const char *typed, *done;
    bool asks;
  } cases[] = {
      {PresetAction::kSaveAs, "Pad**", "save Pad; ", false},
      {PresetAction::kSaveAs, "", "save Default; ", false},
      {PresetAction::kSaveAs, "Bass", "save Bass; ",
       true},  // it stood there already: a click elsewhere is enough
      {PresetAction::kSaveAs, "Lead", "save Lead; ", true},
      {PresetAction::kRename, "Pad", "rename /user/Bass.fxp Pad; ", false},
      {PresetAction::kRename, "Bass*", "", false},
      {PresetAction::kRename, "", "", false},
      {PresetAction::kRename, "Lead", "rename /user/Bass.fxp Lead; ", true},
  };
  for (const auto& each : cases) {
    presets.done.clear();
    presets.Play("Bass", true);
    Press(each.action);
    Type(each.typed);
    EXPECT_EQ(Asks(), each.asks) << each.typed;
    if (Asks()) {
      EXPECT_EQ(presets.done, "");
      Answer("Yes");
    }
    EXPECT_EQ(presets.done, each.done) << each.typed;
  }
  presets.done.clear();
  Press(PresetAction::kSaveAs);
  host.Window().Key(kVK_ESCAPE);
  EXPECT_EQ(presets.done, "") << "who leaves the field wants nothing";
  Press(PresetAction::kSaveAs);
  // Nothing is cleared before typing: the suggested name gives way to the first letter, or the
  // saved name would not be just "Half typed".
  host.Window().Type("Half typ");
  // A click on empty ground neither saves nor closes a field in which something was typed, so the
  // letters that follow are added to it.
  host.Window().Click(700, 500);
  EXPECT_EQ(presets.done, "") << "nor does who presses elsewhere";
  host.Window().Type("ed");
  host.Window().Key(kVK_RETURN);
  EXPECT_EQ(presets.done, "save Half typed; ") << "but the name has waited";
  Press(PresetAction::kSaveAs);
  host.Window().Click(700, 500);
  EXPECT_FALSE(host.Graphics()->IsTextEntryActive()) << "nobody has typed";
}

// Return is pressed twice all too easily: by then a question may have come.
TEST_F(Presets, ReturnReplacesNoOtherSoundWhateverIsTyped) {
  presets.Own("Preset").Own("Preset 2").Own("ab");
  // What is typed is cleaned before it is compared. From "Мой" and "!!" nothing is kept, and as
  // Preset and Preset 2 are taken they end as Preset 3. "Pre/set" becomes Preset and "a/b" becomes
  // ab, which exist, so Return on the question leaves them alone.
  const struct {
    const char *playing, *typed, *done;
  } cases[] = {
      {"Preset", "Мой", "save Preset 3; "},
      {"Preset", "!!", "save Preset 3; "},
      {"Preset", "Pre/set", ""},
      {"Bass", "a/b", ""},
  };
  for (const auto& each : cases) {
    presets.done.clear();
    presets.Play(each.playing, true);
    Press(PresetAction::kSaveAs);
    Type(each.typed);
    EXPECT_TRUE(Asks()) << each.typed;
    host.Window().Key(kVK_RETURN);
    EXPECT_FALSE(Asks()) << each.typed;
    EXPECT_EQ(presets.done, each.done) << each.typed;
  }
}

// Imported sounds may have names that nobody can type here.
TEST_F(Presets, OnlyATypedNameGetsShorterAndThatIsTold) {
  // A name that is kept or typed again unchanged stays whole, even with letters that a new name
  // loses, as "Flöte" becomes "Flte". The last name has 33 characters and is cut to the first 30.
  const struct {
    const char *playing, *typed, *saved;
  } cases[] = {
      {"Flöte für Käthe", nullptr, "Flöte für Käthe"},
      {"Flöte für Käthe", "Flöte für Käthe", "Flöte für Käthe"},
      {"Bass", "Flöte", "Flte"},
      {"Slow Sunday Morning Piano Take 01", nullptr, "Slow Sunday Morning Piano Take 01"},
      {"Slow Sunday Morning Piano Take 01", "Slow Sunday Morning Piano Take 02",
       "Slow Sunday Morning Piano Take"},
  };
  for (const auto& [playing, typed, saved] : cases) {
    SCOPED_TRACE(saved);
    presets.done.clear();
    presets.title = {"Imported", playing, true};
    presets.path = "/imported/" + std::string(playing) + ".fxp";
    Press(typed ? PresetAction::kSaveAs : PresetAction::kSave);
    if (typed) Type(typed);
    // Checked before the dialog is answered: the save is already done, and the dialog only tells
    // that the name came out differently.
    EXPECT_EQ(presets.done, "save " + std::string(saved) + "; ");
    EXPECT_EQ(Asks(), typed && std::string(typed) != saved);
    if (Asks()) Answer("OK");
  }
}

TEST_F(Presets, DeletingAsksAndNeedsAFile) {
  presets.Play("Lead", false);
  Press(PresetAction::kDelete);
  Answer("Cancel");
  EXPECT_EQ(presets.done, "");
  Press(PresetAction::kDelete);
  Answer("OK");
  EXPECT_EQ(presets.done, "delete /user/Lead.fxp; ");
  // Default has an empty path, so there is no file to delete and no question to ask.
  presets.Play("Default", false);
  Press(PresetAction::kDelete);
  EXPECT_FALSE(Asks());
}

TEST_F(Presets, TheBrowserLoadsFactoryPresetsAndLetsTheOthersBeDeletedToo) {
  // The texts in way are the entries to go through from the menu to its submenu. The answer is a
  // button, or for the export of all presets the path that is picked; null means that no dialog
  // may open.
  const struct {
    std::vector<const char*> way;
    const char *answer, *done;
  } cases[] = {
      {{"Piano"}, nullptr, "load /factory/Piano.fxp; "},
      {{"Lead"}, nullptr, "load /user/Lead.fxp; "},
      {{"Lead", "Export"}, nullptr, "export /user/Lead.fxp; "},
      {{"Lead", "Delete"}, "Cancel", ""},
      {{"Lead", "Delete"}, "OK", "delete /user/Lead.fxp; "},
      {{"Lead", "Delete All"}, "Cancel", ""},
      {{"Lead", "Delete All"}, "OK", "delete all in /user; "},
      {{"Export Samples (ZIP)"}, nullptr, "export samples; "},
      {{"Export Presets"}, "/tmp/All.zip", "export all to /tmp/All.zip; "},
  };
  for (const auto& each : cases) {
    presets.done.clear();
    host.Window().Advance(1);
    host.Window().Click(*display);
    for (const char* text : each.way) {
      const IRECT item = Item(text);
      host.Window().MoveTo(item.R - 12, item.MidY());  // what can be done with it opens at its arrow
      host.Window().Advance(0.05);
      // Only the last entry is clicked. Clicking Lead on the way to Delete would load it and close
      // the menu.
      if (text == each.way.back()) host.Window().Click(item.MidX(), item.MidY());
    }
    EXPECT_EQ(Asks(), each.answer != nullptr) << each.done;
    if (each.answer) Answer(each.answer);
    EXPECT_EQ(presets.done, each.done);
  }
  host.Window().Click(*display);
  host.Window().MoveTo(Item("Piano").MidX(), Item("Piano").MidY());
  EXPECT_THROW(Item("Delete"), std::runtime_error);
}

TEST_F(Presets, AQuickSecondPressOnTheNameRenamesIt) {
  presets.Play("Bass", true);
  host.Window().Click(*display);
  EXPECT_TRUE(host.Graphics()->IsMenuOpen());
  // The first press opens the menu at once, without waiting for a second. One that follows after
  // 0.2 seconds has to close it again and open the name field; after a whole second it only closes
  // the menu.
  host.Window().Advance(0.2);
  host.Window().Click(*display);
  EXPECT_FALSE(host.Graphics()->IsMenuOpen());
  Type("Sub");
  EXPECT_EQ(presets.done, "rename /user/Bass.fxp Sub; ");

  host.Window().Advance(1);
  host.Window().Click(*display);
  host.Window().Advance(1);
  host.Window().Click(*display);
  EXPECT_FALSE(host.Graphics()->IsTextEntryActive()) << "a late one only closes the menu";
}

TEST_F(Presets, ASwipeStepsAndASmallMoveIsAClick) {
  // Starts on the display, which spans 10 to 210 across and 10 to 50 down. The pause keeps one
  // drag from being taken for the second press of another.
  const auto drag = [this](float dx, float dy) {
    host.Window().Advance(1);
    host.Window().Press(100, 30);
    host.Window().MoveTo(100 + dx, 30 + dy);
    host.Window().Release();
  };
  presets.Play("Lead", false);
  // 21 to the right is the next preset and 30 to the left the previous one. 21 across with 30 down
  // is neither a step nor a click, and 15 across still counts as a click and opens the menu.
  drag(21, 2);
  drag(-30, 5);
  drag(21, 30);
  EXPECT_EQ(presets.done, "next; previous; ");
  EXPECT_FALSE(host.Graphics()->IsMenuOpen());
  drag(15, 5);
  EXPECT_TRUE(host.Graphics()->IsMenuOpen());
}

TEST_F(Presets, ImportsAskBeforeTheyChangeTheSoundAndTellWhatCame) {
  presets.Play("Bass", true);
  presets.arriving = 3;
  // Two dialogs follow each other: first the folder is chosen, then the unsaved changes are asked
  // about. Nothing may be imported between the two.
  AskForPresets(*host.Graphics(), presets, ImportKind::kFolder);
  Answer("/tmp");
  EXPECT_EQ(presets.done, "");
  Answer("Yes");
  EXPECT_EQ(presets.done, "import /tmp; ");
  EXPECT_EQ(presets.arrivals.presets, 3);

  presets.Play("Bass", false);
  EXPECT_FALSE(ImportDropped(*host.Graphics(), presets, {"/tmp/kick.wav"}));
  // One drop makes one import: the text file is passed over, the archive is taken although its
  // ending is in capitals, and the preset after it is left.
  EXPECT_TRUE(ImportDropped(*host.Graphics(), presets, {"/tmp/notes.txt", "/tmp/PACK.ZIP", "/tmp/b.fxp"}));
  EXPECT_EQ(presets.done, "import /tmp; import /tmp/PACK.ZIP; ");

  presets.arriving = 0;
  // The number goes up with each report. A single preset that adds nothing is not reported, but a
  // pack that adds nothing is, so that the user sees an answer.
  const int told = presets.arrivals.number;
  ImportDropped(*host.Graphics(), presets, {"/tmp/b.FXP"});
  EXPECT_EQ(presets.arrivals.number, told) << "it was there already: the display shows its name";
  ImportDropped(*host.Graphics(), presets, {"/tmp/pack.zip"});
  EXPECT_EQ(presets.arrivals.number, told + 1);
}

}  // namespace
}  // namespace controls
