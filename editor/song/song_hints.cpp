/*
 * Gives the help text for whatever lies below the pointer. HintFor picks by the target's kind:
 * buttons look up a table by their number, rows go through TextsOf, and the rest have a sentence
 * in the switch. A few answers also depend on the state of the song, such as playback, sleeping
 * blocks and the selection. All texts are literals, so the returned views stay valid and nothing
 * has to be kept alive for them.
 */
#include "editor/song/song_hints.h"

namespace editor {

using namespace velmora_seq;

namespace {

using Text = std::string_view;

// Indexed by target.number, so the order here must be that of the button numbers; an entry put in
// the wrong place shifts the help of all that follow. Neighbouring literals without a comma
// between them are one entry, as in the one for Clear.
constexpr Text kButtons[] = {
    "Done: Close the sequencer overlay; playback continues.",
    "Play: Start sequencer playback. Space also toggles playback.",
    "Bars: Enter the arrangement length, from 1 to 128 bars.",
    "Clear: Choose Cancel, reset selected/all OSCs and their MIDI/automation, clear MIDI items only, or "
    "remove "
    "audio tracks.",
    "REC: Toggle MIDI and armed microphone recording. Hold for quantization, metronome and pre-count "
    "settings.",
    "Step: Toggle step recording; played notes advance the entry cursor by the grid step.",
    "Mirror: Reverse the timing of selected items and their notes.",
    "Select: Tap or cross notes or clips to select without placing new notes. Tap again to return to default "
    "Edit "
    "mode.",
    "Erase: Tap or cross notes or clips to delete them. Tap again to return to default Edit mode.",
    "Copy: Copy selected items, notes or automation points.",
    "Paste: Paste copied items, notes or automation points at the editing cursor.",
    "Join: Combine selected MIDI items on each track, or selected notes in each lane, into one.",
    "Import MIDI: Load a MIDI file. The sound plays all of it, or each OSC a track of its own.",
    "Render: Choose Render to Track, Render to File (WAV), AV Render to File (MP4), or Export MIDI."};
// Stands outside the table because it shares its number with Play: HintFor takes it while the
// transport is playing.
constexpr Text kStop = "Stop: Stop playback and recording. Space also toggles playback.";

// Also indexed by number, and once by ClipButton::kStretch for the edge of a selected clip, so
// Stretch has to keep the place of that enumerator.
constexpr Text kClipButtons[] = {
    "Length: Drag the clip boundary without stretching its contents. Hold for free movement.",
    "Stretch: Drag to scale the clip duration and its contents. Hold for free movement.",
    "Split: Divide selected items or notes at the cursor.",
    "Slide: Drag horizontally to move the audio within the fixed clip boundaries.",
    "Resample: Toggle pitch-changing playback when stretching; off preserves pitch.",
    "Reverse: Toggle backward playback of this audio clip.",
    "Delete Items: Remove selected items and their linked copies.",
    "Unlink Items: Separate the selected linked item group for independent editing."};

// Indexed by number as well. The last text, for arming, serves the rows before kFirstAudioRow;
// HeaderButtonText replaces it from there on.
constexpr Text kHeaderButtons[] = {
    "Mute: Toggle playback of this track off or on.",
    "Solo: Hear this track alongside any other soloed tracks.",
    "Envelopes: Show or hide the automation lanes for this track.",
    "Record Arm: Toggle parameter recording; armed OSC tracks also capture played MIDI."};
constexpr Text kArmMicrophone =
    "Mic Record Arm: Arm/disarm mic capture during REC. Live sidechain stays controlled by settings or the "
    "DAW.";
constexpr Text kDeleteTrack = "Delete Audio Track: Remove this audio track and its clips.";

// What a row says: a block's, the global one, the one for the sidechains, and other audio tracks.
struct RowTexts {
  // The header text is for kHeader, the clip text for kClip and for the edge of a clip that isn't
  // selected, and the row text for the ground of the row.
  Text header, clip, row;
};
constexpr Text kAsleep = "OSC Track: This oscillator is off. The first notes on this track switch it on.";
// Used for all three texts of its row, so the help is the same wherever on it the pointer is.
constexpr Text kGlobalText = "Global Track: Select the track for master, macro and FX automation.";
// The order is what TextsOf counts on: blocks, global, sidechain, other audio. A new kind of row
// needs a change in both.
constexpr RowTexts kRows[] = {
    {"OSC Track: Select for MIDI input. Hold to multi-select; double-click to open the OSC.",
     "MIDI Item: Select, then drag to move. Double-click edits notes; hold for free movement.",
     "MIDI Lane: Tap to place an item, swipe to scroll, or hold-drag to select items."},
    {kGlobalText, kGlobalText, kGlobalText},
    {"Mic SC Audio: Import audio or arm R and press REC to capture microphone input. Clips feed the synth "
     "sidechain.",
     "Sidechain Audio: Select and drag to move or resize the audio clip feeding the synth sidechain.",
     "Sidechain Audio Lane: Tap to import audio; swipe to scroll. Arm R and press REC to record input."},
    {"Audio Track: Holds imported or rendered audio clips.",
     "Audio Clip: Select, then drag to move. Shift or Ctrl/Cmd adds to the selection.",
     "Audio Lane: Tap to choose a sample or import audio at this timeline position."}};

// Rows before kGlobalRow share entry 0. From there the distance counts: kGlobalRow gives 1, the
// row after it 2, and kGlobalRow + 5 would give 6, which is cut to 3, so any number of further
// audio tracks share the last entry.
const RowTexts& TextsOf(int row) {
  return kRows[row < kGlobalRow ? 0 : std::min(row - kGlobalRow + 1, 3)];
}

// One button number means three things, depending on the row: recording parameters before
// kFirstAudioRow, arming the microphone on that row, and deleting the track on those after it.
// Both exceptions must be tested before the table is read, as it knows only the first meaning.
Text HeaderButtonText(const SongTarget& target) {
  if (target.Is(HeaderButton::kArm) && target.row == kFirstAudioRow) return kArmMicrophone;
  if (target.Is(HeaderButton::kArm) && target.row > kFirstAudioRow) return kDeleteTrack;
  return kHeaderButtons[target.number];
}

}  // namespace

Text HintFor(const SongTools& tools, const SongTarget& target) {
  switch (target.kind) {
    case SongTarget::kButton:
      // The state is asked on each call, so the same button explains Stop during playback and Play
      // otherwise.
      return target.Is(SongButton::kPlay) && tools.transport.IsPlaying() ? kStop : kButtons[target.number];
    case SongTarget::kHTrack:
    case SongTarget::kHThumb:
      return "Timeline Scroll: Drag horizontally or tap the bar to change the visible time range.";
    case SongTarget::kVTrack:
    case SongTarget::kVThumb:
      return "Vertical Scroll: Drag or tap the bar to browse tracks or note pitches.";
    case SongTarget::kAddAudioTrack:
      return "Add Audio Track: Create a track for imported or rendered audio.";
    case SongTarget::kUnlinkTracks:
      return "Unlink Tracks: Remove this track group link.";
    case SongTarget::kLinkTracks:
      return "Link Tracks: Link selected OSC tracks so recorded MIDI is shared between them.";
    case SongTarget::kClipButton:
      return kClipButtons[target.number];
    case SongTarget::kPlayhead:
      return "Playhead: Drag to seek on the grid; hold before dragging for free positioning.";
    case SongTarget::kAddRegion:
      return "Add Region: Save the selected loop range as a named timeline region.";
    case SongTarget::kRemoveLoop:
      return "Remove Loop: Clear the ruler loop and restore the full arrangement loop.";
    case SongTarget::kRegion:
      return "Region: Tap to play or queue this region. Hold to rename or remove it.";
    case SongTarget::kRuler:
      return "Timeline Ruler: Tap to seek; drag to set a loop. Hold before dragging for an unsnapped loop.";
    case SongTarget::kFader:
      return "Track Level: Drag or scroll to adjust volume; Shift is fine control. Double-click resets.";
    case SongTarget::kHeaderButton:
      return HeaderButtonText(target);
    case SongTarget::kHeader:
      // The row is compared first because only block rows have a bit in the track mask. For row 2
      // the mask is 4, and Sleeping returns 4 when neither that block nor one tied to it is on,
      // otherwise 0. A block that is off beside a relative that is on therefore keeps the usual
      // header text.
      if (target.row < kOscTracks && tools.model.Sleeping(1 << target.row) != 0) return kAsleep;
      return TextsOf(target.row).header;
    case SongTarget::kClipEdge:
      // The edge of a selected clip is explained as the Stretch button is; on other clips it reads
      // like the rest of the clip.
      if (tools.model.selection.Has(target.clip)) return kClipButtons[static_cast<int>(ClipButton::kStretch)];
      return TextsOf(target.row).clip;
    case SongTarget::kClip:
      return TextsOf(target.row).clip;
    case SongTarget::kRow:
      return TextsOf(target.row).row;
    // Empty tells the caller that the help for this spot comes from another part, which is not the
    // same as the general text below.
    case SongTarget::kLane:
    case SongTarget::kNotes:
      return {};
    default:
      return "MIDI Sequencer: Arrange MIDI, audio and automation. Sequence data is saved in presets.";
  }
}

}  // namespace editor
