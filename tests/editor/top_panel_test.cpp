/*
 * Works the top panel through clicks, typed text, dialogs and dropped files, and checks the sound,
 * the preset files and the layout that result. The fixture opens a window for each test and finds
 * controls by tag. Many tests put the program into a state where something could be lost, let an
 * action fail or be interrupted, and then look at both the files and the parameters.
 */
#include <gtest/gtest.h>

#include "blocks/canvas/scroll_control.h"
#include "editor/layout/window_places.h"
#include "editor/open_window.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/numbers/param_ids.h"
#include "support/files.h"
#include "support/full_disk.h"

namespace editor {
namespace {

using namespace iplug;
using namespace iplug::igraphics;
namespace fs = std::filesystem;

struct TopPanelTest : ::testing::Test {
  IControl& Control(int tag) { return *open.Graphics().GetControlWithTag(tag); }
  // The second that passes first keeps presses of the same button apart.
  void Press(int tag, IMouseMod mod = {.L = true}) {
    open.Window().Advance(1);
    const IRECT box = Control(tag).GetRECT();
    open.Window().Click(box.MidX(), box.MidY(), mod);
  }
  void Type(const std::string& text) {
    open.Window().Key('A', {.C = true});
    open.Window().Type(text);
    open.Window().Key(kVK_RETURN);
  }
  bool Answer(const char* button) { return open.Graphics().AnswerDialog(button); }
  // Whether the user reads a message now.
  bool IsTold() {
    // The tick gives a waiting message its turn. The result is true only if a dialog was open,
    // took the OK and left no other dialog behind it.
    open.velmora.IdleTick();
    return open.Graphics().IsDialogOpen() && Answer("OK") && !open.Graphics().IsDialogOpen();
  }
  // The variable has to be set before the tests run, since a path can't be built from a null
  // pointer.
  fs::path Data() const { return getenv("VELMORA_DATA_ROOT"); }
  PresetManager& Presets() { return open.velmora.Presets(); }
  OpenVelmora open;
};

TEST_F(TopPanelTest, WhateverFailsIsToldAndLosesNothing) {
  const fs::path folder = Presets().GetUserPresetsPath();
  ASSERT_TRUE(Presets().SavePreset("Mine"));
  std::string saved, kept;
  ASSERT_TRUE(ReadFile(folder / "Mine.fxp", 1 << 24, saved));
  // This unsaved change is what each failure below must leave alone; the flag is set by hand to
  // mark it as unsaved.
  open.velmora.GetParam(BlockParam::kCutoff)->Set(500);
  open.velmora.mPresetModified = true;
  {
    // The disk is full only within this block, so the files written further down are not affected.
    const FullDisk disk(1000);
    Press(Tag::kSave);
    EXPECT_TRUE(Answer("Yes"));
    EXPECT_TRUE(IsTold()) << "save";
  }
  EXPECT_TRUE(ReadFile(folder / "Mine.fxp", 1 << 24, kept));
  EXPECT_EQ(kept, saved);
  EXPECT_EQ(open.Value(BlockParam::kCutoff), 500);
  EXPECT_TRUE(open.velmora.mPresetModified);

  ASSERT_TRUE(WriteFile(folder / "Broken.fxp", "nothing"));
  // The file was written past the manager, so the menu needs a new scan to list it.
  Presets().ScanPresets();
  Press(Tag::kPreset);
  open.Rest("User Presets");
  open.Choose("Broken");
  EXPECT_TRUE(Answer("Yes"));
  EXPECT_TRUE(IsTold()) << "load";

  Press(Tag::kLoad);
  open.Choose("Import File (.fxp)");
  // The first answer picks the file and the second agrees to the question that follows.
  EXPECT_TRUE(Answer((folder / "Broken.fxp").c_str()));
  EXPECT_TRUE(Answer("Yes"));
  EXPECT_TRUE(IsTold()) << "import";
  EXPECT_EQ(open.Value(BlockParam::kCutoff), 500);

  // With its file gone behind the manager's back, the preset can be neither renamed nor deleted.
  fs::remove(folder / "Mine.fxp");
  Press(Tag::kRename);
  Type("Yours");
  EXPECT_TRUE(IsTold()) << "rename";
  Press(Tag::kDelete);
  EXPECT_TRUE(Answer("OK"));
  EXPECT_TRUE(IsTold()) << "delete";
  EXPECT_EQ(open.Value(BlockParam::kCutoff), 500);
  EXPECT_TRUE(open.velmora.mPresetModified);
}

TEST_F(TopPanelTest, NoFileReplacesTheSoundThatAQuestionIsAbout) {
  const fs::path bass = Data() / "Bass.fxp", lead = Data() / "Lead.fxp";
  for (const fs::path& sent : {bass, lead}) {
    // Bass is saved with 500 and Lead with 700. Lead comes last, so the 500 after the first drop
    // can only come from the dropped file.
    open.velmora.GetParam(BlockParam::kCutoff)->Set(sent == bass ? 500 : 700);
    ASSERT_TRUE(Presets().SavePreset(sent.stem().string()));
    fs::copy_file(fs::path(Presets().GetUserPresetsPath()) / sent.filename(), sent);
  }
  open.Graphics().OnDrop({bass.string()}, 800, 600);
  EXPECT_EQ(open.Value(BlockParam::kCutoff), 500);
  Press(Tag::kSave);
  // This drop arrives while the question about saving is open and must be ignored. Otherwise the
  // Yes would write Lead's 700 into Bass.
  open.Graphics().OnDrop({lead.string()}, 800, 600);
  EXPECT_TRUE(Answer("Yes"));
  // The initial preset is loaded in between so that the value checked below is read from the saved
  // file.
  Presets().LoadInitPreset();
  Presets().LoadPreset((fs::path(Presets().GetUserPresetsPath()) / "Bass.fxp").string());
  EXPECT_EQ(open.Value(BlockParam::kCutoff), 500);
}

TEST_F(TopPanelTest, AHalfTypedNameNamesNothing) {
  const fs::path folder = Presets().GetUserPresetsPath();
  ASSERT_TRUE(Presets().SavePreset("Bass"));
  for (const int tag : {Tag::kRename, Tag::kSaveAs}) {
    Press(tag);
    open.Window().Key('A', {.C = true});
    // Return is never pressed here. Neither a message nor the closing of the window may take Ba as
    // the finished name.
    open.Window().Type("Ba");
    open.velmora.Tell("Autosave", "The disk is full.");
    open.velmora.IdleTick();
    EXPECT_TRUE(open.Graphics().IsTextEntryActive());
    open.velmora.CloseWindow();
    EXPECT_TRUE(fs::exists(folder / "Bass.fxp"));
    EXPECT_FALSE(fs::exists(folder / "Ba.fxp"));
    // The next round needs a window again, as this one was closed in the middle of typing.
    ASSERT_TRUE(open.velmora.OpenWindow(nullptr));
  }
  Press(Tag::kRename);
  open.velmora.Tell("Autosave", "The disk is full.");
  open.velmora.IdleTick();
  // The message must not disturb the entry: the whole name still arrives, and the dialog opens
  // only afterwards.
  Type("Sub");
  EXPECT_TRUE(fs::exists(folder / "Sub.fxp"));
  open.Window().Advance(0.1);
  EXPECT_TRUE(open.Graphics().IsDialogOpen()) << "the message has waited";
}

TEST_F(TopPanelTest, StepsThroughItsThreeSizesAndRemembersThem) {
  // The top of the scroll control marks the lower edge of the panel, so a smaller value means a
  // smaller panel.
  const float full = Control(PluginScrollControl::kTag).GetRECT().T;
  Press(Tag::kMode);
  const float compact = Control(PluginScrollControl::kTag).GetRECT().T;
  EXPECT_LT(compact, full);
  EXPECT_FALSE(Control(Tag::kPreset).IsHidden());
  Press(Tag::kMode);
  EXPECT_LT(Control(PluginScrollControl::kTag).GetRECT().T, compact);
  EXPECT_TRUE(Control(Tag::kPreset).IsHidden());
  EXPECT_EQ(open.velmora.mSettings.hideTopPanel, 2);
  Press(Tag::kMode);
  EXPECT_EQ(Control(PluginScrollControl::kTag).GetRECT().T, full);
  // From the full size the right button wraps around to the smallest one, which the left button
  // reaches in two presses.
  Press(Tag::kMode, {.R = true});
  EXPECT_EQ(open.velmora.mSettings.hideTopPanel, 2) << "the right button goes the other way";
}

// Nothing lies outside the panel or on its neighbour, whatever the window, and presets are in reach.
TEST_F(TopPanelTest, HasRoomForAllItShows) {
  const std::pair<int, float> sizes[] = {{1740, 1},   {1500, 1}, {1000, 0.75f},
                                         {660, 1.5f}, {480, 1},  {400, 1}};
  for (const int panel : {0, 1, 2}) {
    open.velmora.ChangeSettings([panel](Settings& settings) { settings.hideTopPanel = panel; });
    for (const auto& [width, scale] : sizes) {
      open.Graphics().Resize(width, 500, scale);
      const float bottom = Control(PluginScrollControl::kTag).GetRECT().T;
      std::vector<IRECT> boxes;
      for (int tag = 7; tag <= 51; ++tag) {
        IControl* control = open.Graphics().GetControlWithTag(tag);
        if (!control || control->IsHidden()) continue;
        const IRECT box = control->GetRECT();
        EXPECT_TRUE(IRECT(0, 0, static_cast<float>(width), bottom).Contains(box)) << tag << " " << width;
        // Each box is compared with those before it, which covers every pair once. The inset lets
        // neighbours touch at their edges.
        for (const IRECT& other : boxes) EXPECT_TRUE(box.Inset(0.1f).Intersection(other).Empty()) << tag;
        boxes.push_back(box);
      }
      EXPECT_EQ(Control(Tag::kPreset).IsHidden(), panel == 2) << width;
      // Without a least number of boxes, a panel that hid everything would pass the checks above.
      EXPECT_GE(boxes.size(), 11u);
    }
  }
}

TEST_F(TopPanelTest, TheNamesOfMacrosCanBeTakenBackAndAreKeptWithTheSound) {
  // The index counts from 0, so this is the macro that is called Macro 3 by default.
  const auto name = [this] { return std::string(open.velmora.GetParam(GlobalParam::kMacro + 2)->GetName()); };
  Press(3102);
  Type("Brightness of the room");
  EXPECT_TRUE(open.velmora.mPresetModified);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(name(), "Macro 3");
  EXPECT_TRUE(open.velmora.RedoParamChange());
  ASSERT_TRUE(Presets().SavePreset("Room"));
  // Loading the initial preset brings back the default name, which shows that the later one comes
  // from the file.
  Presets().LoadInitPreset();
  EXPECT_EQ(name(), "Macro 3");
  Presets().LoadPreset((fs::path(Presets().GetUserPresetsPath()) / "Room.fxp").string());
  EXPECT_EQ(name(), "Brightness of the room");
}

TEST_F(TopPanelTest, WithAltLatchedAKnobTurnsThatOfAllBlocks) {
  Press(Tag::kAlt);
  // The knob turned below belongs to the first block, so a change at index 7 shows that the others
  // follow.
  const int last = BlockParamIndex(7, BlockParam::kAttack);
  const double before = open.Value(last);
  for (int i = 0; i < open.Graphics().NControls(); ++i) {
    IControl* knob = open.Graphics().GetControl(i);
    if (knob->GetParamIdx() != BlockParam::kAttack) continue;
    // The drag goes 49 pixels straight up to the top edge of the control. Only the first control
    // bound to this parameter is turned.
    open.Window().Press(knob->GetRECT().MidX(), knob->GetRECT().T + 49);
    open.Window().MoveTo(knob->GetRECT().MidX(), knob->GetRECT().T);
    open.Window().Release();
    break;
  }
  EXPECT_NE(open.Value(last), before);
  EXPECT_EQ(open.Value(last), open.Value(BlockParam::kAttack));
}

}  // namespace
}  // namespace editor
