/*
 * Turns a press on a row header into a command that runs at once or a gesture that goes on while
 * the button is down. PressHeader decides which: mute and solo run immediately, the fader and the
 * header of a block row give gestures, and a header of another kind just chooses its row. A level
 * is 0 to 1 here whatever the row. LevelOf and SetLevel translate it, for audio rows to a gain
 * stored in the song, for others to a level kept by the services.
 */
#include <algorithm>

#include "editor/song/song_gestures.h"

// Presses on the headers of rows.
namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kChooseTracksAfter = 0.45;
constexpr float kFineFader = 0.2f;

// A level follows the hand: that of a block is a knob, that of an audio track belongs to the song.
class Fader final : public SongGesture {
 public:
  // The edit or BeginTrackLevel comes before the first Set, so a jump at the press belongs to the
  // same change as the drag after it. A press on the knob keeps the level; one elsewhere in the
  // slot jumps there: with the slot's bottom at 200 and a height of 100, a press at 150 gives 0.5.
  Fader(SongTools& tools, int row, const SongPointer& at) : mTools(tools), mRow(row) {
    const SongPlaces& p = tools.places;
    const RowPlace& place = *p.Find(row);
    const IRECT slot = p.FaderSlot(place);
    // A low slot still needs 20 units of travel for the full range, so small movements stay small.
    mWay = std::max(slot.H(), 20 * p.unit);
    if (IsAudio()) {
      mEdit = std::make_unique<SongEdit>(tools.model);
    } else {
      tools.model.Services().BeginTrackLevel(row);
    }
    mLevel = LevelOf(tools.model, row);
    if (!p.FaderKnob(place, mLevel).Contains(at.x, at.y)) Set(mLevel = (slot.B - at.y) / slot.H());
    mY = at.y;
    tools.held.fader = row;
  }
  ~Fader() override {
    mTools.held.fader = -1;
    if (!IsAudio()) mTools.model.Services().EndTrackLevel(mRow);
  }
  SongGesturePtr Move(const SongPointer& at) override {
    // Moves count from the last position, not from the press: with a way of 100, going up 25 adds
    // 0.25, or 0.05 with Shift. As each step is clamped, travel beyond an end is dropped and the
    // knob answers at once when the hand turns back.
    mLevel = std::clamp(mLevel + (mY - at.y) / mWay * (at.mod.S ? kFineFader : 1), 0.0, 1.0);
    mY = at.y;
    Set(mLevel);
    return nullptr;
  }

 private:
  bool IsAudio() const { return KindOfRow(mRow) == RowKind::kAudio; }
  void Set(double level) {
    if (mEdit && mEdit->IsLost()) return;
    SetLevel(mTools.model, mEdit.get(), mRow, level);
  }

  SongTools& mTools;
  const int mRow;
  std::unique_ptr<SongEdit> mEdit;
  double mLevel = 0;
  float mY = 0, mWay = 1;
};

// A click chooses the row and its relatives, a long press begins to choose several.
class Header final : public SongGesture {
 public:
  Header(SongTools& tools, int row) : mTools(tools), mRow(row) {}
  SongGesturePtr Move(const SongPointer& at) override { return MakePan(mTools, at); }
  double HoldSeconds() const override { return kChooseTracksAfter; }
  SongGesturePtr Hold(const SongPointer&) override {
    SongModel& model = mTools.model;
    // Without this, the Release that follows would toggle the row straight out of the choice
    // again.
    mWasHeld = true;
    model.isChoosingTracks = true;
    model.selection.Clear();
    model.row = mRow;
    model.Arm(model.ChosenTracks() | 1 << mRow);
    model.Touch();
    return nullptr;
  }
  void Release(const SongPointer& at) override {
    if (mWasHeld) return;
    SongModel& model = mTools.model;
    if (!model.isChoosingTracks && !at.mod.C) {
      model.ChooseRow(mRow);
      return model.Arm(model.RelatedTracks(1 << mRow));  // what is being recorded comes along
    }
    model.selection.Clear();
    model.row = mRow;
    // Toggles this row's bit and leaves the others: 0b101 with row 2 becomes 0b001.
    model.Arm(model.ChosenTracks() ^ 1 << mRow);
    model.Touch();
  }

 private:
  SongTools& mTools;
  const int mRow;
  bool mWasHeld = false;
};

}  // namespace

double LevelOf(const SongModel& model, int row) {
  if (KindOfRow(row) != RowKind::kAudio) return model.Services().TrackLevel(row);
  // Gain runs from 0 to 2, so unity sits in the middle of the fader at 0.5; a louder gain shows as
  // 1.
  return std::clamp(model.Song().audioTracks[row - kFirstAudioRow].gain / 2, 0.f, 1.f);
}

// An audio row needs an edit, since its gain lives in the song; a null edit means the row's level
// belongs to the services. The gain is also handed to the services directly, the same number that
// the song gets.
void SetLevel(SongModel& model, SongEdit* edit, int row, double level) {
  level = std::clamp(level, 0.0, 1.0);
  if (edit) {
    const int track = row - kFirstAudioRow;
    const float gain = edit->song.audioTracks[track].gain = static_cast<float>(2 * level);
    model.Services().SetAudioTrackVolume(track, gain);
  } else {
    model.Services().SetTrackLevel(row, level);
  }
  model.Touch();
}

SongGesturePtr PressHeader(SongTools& tools, const SongTarget& target, const SongPointer& at) {
  const int row = target.row;
  if (target.kind == SongTarget::kFader) return std::make_unique<Fader>(tools, row, at);
  if (target.Is(HeaderButton::kMute)) tools.commands.ToggleMute(row);
  if (target.Is(HeaderButton::kSolo)) tools.commands.ToggleSolo(row);
  if (target.kind != SongTarget::kHeader) return nullptr;
  if (KindOfRow(row) == RowKind::kBlock) return std::make_unique<Header>(tools, row);
  tools.model.ChooseRow(row);
  return nullptr;
}

}  // namespace editor
