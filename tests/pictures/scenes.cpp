/*
 * Drives the instrument through its headless window into many states worth a picture, and gathers
 * them, with the scenes of other files, in the list that Scenes() returns. The functions outside
 * the unnamed namespace are shared helpers: they set parameters, write a test sound, run the audio
 * and find controls. A scene first puts values or a song in place, then lets the window advance so
 * that the layout follows, and then reads positions and clicks. Some scenes go on from others, so
 * a change to Arrange also changes the note, lane and track scenes. Several end with the pointer
 * still pressed, because the picture is to show a drag halfway.
 */
#include "scenes.h"
#include "blocks/layout/tags.h"
#include "editor/services/tags.h"
#include "instrument/core/state/sample_desk.h"

#include <cmath>
#include <filesystem>
#include <stdexcept>

#include "blocks/canvas/scroll_control.h"
#include "blocks/layout/tables.h"
#include "editor/layout/window_places.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/pedal_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "editor/song/lane_places.h"
#include "editor/song/midi_seq_overlay.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "pedals/pedal_body.h"
#include "support/wav_writer.h"

using namespace iplug;
using namespace iplug::igraphics;
using editor::PluginScrollControl;

// More than one control can carry the same parameter, so hidden ones are skipped and the first
// visible one in the window's order is taken. If none is visible it throws, so that a scene stops
// with the parameter's number in the message. Call it after the window has advanced when a value
// just set changes what is shown.
IControl& ShownControl(IGraphics& g, int param) {
  for (int i = 0; i < g.NControls(); ++i) {
    if (g.GetControl(i)->GetParamIdx() == param && !g.GetControl(i)->IsHidden()) return *g.GetControl(i);
  }
  throw std::runtime_error("no control shows parameter " + std::to_string(param));
}

// Writes one second of sound and returns its path. The file has a fixed name, so a further call
// writes the same content to the same place. VELMORA_DATA_ROOT must be set, as its value is turned
// into a path without a test.
std::string Recording() {
  std::vector<float> samples(48000);
  for (size_t i = 0; i < samples.size(); ++i) {
    const double t = static_cast<double>(i) / 48000;
    // The tone of about 223 Hz fades to a twentieth of its strength by the end. The slower sine
    // moves the gain between 0.4 and 1, so the samples stay within -1 and 1, as 16-bit output
    // needs.
    samples[i] = static_cast<float>(std::exp(-3 * t) * std::sin(1400 * t) * (0.7 + 0.3 * std::sin(40 * t)));
  }
  const std::string path = std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / "Plucked String.wav";
  WriteWav(path, WavFormat::Pcm16, 1, 48000, samples.data(), samples.size());
  return path;
}

// Prepares the loop but sends no note: the caller plays one and then runs Sound. It doesn't switch
// the block on either, which Play does beforehand for block 1.
void PlayLoop(Velmora& velmora, int block, double start, double end) {
  velmora.Samples().LoadSampleFile(block, Recording());
  Set(velmora, BlockParamIndex(block, BlockParam::kWaveform), 10);
  Set(velmora, BlockParamIndex(block, BlockParam::kSampleLoop), 1);
  Set(velmora, BlockParamIndex(block, BlockParam::kSampleLoopStart), start);
  Set(velmora, BlockParamIndex(block, BlockParam::kSampleLoopEnd), end);
}

// Runs the audio in blocks of 256 frames and throws the output away; what counts is how far the
// instrument has moved on. The length is rounded up to whole blocks: 0.5 seconds are 93.75 blocks,
// so 94 are run. With 0 seconds no block is run, but the idle tick still is.
void Sound(Velmora& velmora, double seconds) {
  constexpr int kFrames = 256, kRate = 48000;
  // One buffer holds four channels in a row, two for input and two for output. The inputs start as
  // silence.
  std::vector<double> samples(4 * kFrames);
  double* in[] = {&samples[0], &samples[kFrames]};
  double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
  for (int i = 0; i < seconds * kRate / kFrames; ++i) velmora.AppProcess(in, out, kFrames);
  velmora.IdleTick();
}

// As from a control, and all others show it.
void Set(Velmora& velmora, int param, double value) {
  // The first call takes a value between 0 and 1, so the plain value goes through the parameter's
  // own range. The second takes the plain value as it is, which the false says. Callers can
  // therefore write values in the parameter's own units, such as 50 or 23.
  velmora.SendParameterValueFromUI(param, velmora.GetParam(param)->ToNormalized(value));
  velmora.SendParameterValueFromDelegate(param, value, false);
}

// Both tags must belong to a control, since they are used before the test. A button that is hidden
// in the present layout is left alone. This is a scene of its own too, named strips in the table.
void OpenStrips(Velmora& velmora, HeadlessWindow& window) {
  for (const int tag : {editor::Tag::kMacrosCard, editor::Tag::kMoreLinks}) {
    const IControl& button = *velmora.Graphics()->GetControlWithTag(tag);
    if (!button.IsHidden()) window.Click(button);
  }
}

namespace {

// The cast is not checked, so the tag has to stay with the scroll control.
PluginScrollControl& Canvas(Velmora& velmora) {
  return static_cast<PluginScrollControl&>(*velmora.Graphics()->GetControlWithTag(PluginScrollControl::kTag));
}

// Nothing is done, so the picture shows the instrument as it starts.
void Rest(Velmora&, HeadlessWindow&) {}

// A chord is held; knobs have links; one block plays a sample, the next shows its effects.
void Play(Velmora& velmora, HeadlessWindow& window) {
  for (const int block : {1, 2}) Set(velmora, BlockParamIndex(block, BlockParam::kOscOn), 1);
  using P = BlockParam;
  const int knobs[] = {P::kCutoff, P::kResonance, P::kDetune, P::kAttack};
  // The four knobs get a macro and an LFO with opposite signs; the first two get a performance
  // source as well. Cutoff and resonance so carry three links, detune and attack two.
  for (int i = 0; i < 4; ++i) {
    const int param = BlockParamIndex(0, knobs[i]);
    velmora.SetLink(LinkSource::Macro(i), param, 0.4);
    velmora.SetLink(LinkSource::Lfo(0, i), param, -0.3);
    if (i < 2) velmora.SetLink(LinkSource::Performance(i), param, 0.25);
  }
  // Spreads the macros evenly from -0.6 for the first to 0.8 for the eighth, so that both signs
  // are seen.
  for (int m = 0; m < 8; ++m) Set(velmora, GlobalParam::kMacro + m, 0.2 * m - 0.6);
  PlayLoop(velmora, 1, 0.3, 0.7);
  Set(velmora, BlockParamIndex(1, P::kSampleFadeIn), 0.2);
  // This control may be absent, and the scene then goes on without the click. The tags count on by
  // block, so + 2 belongs to block 2.
  if (IControl* page = velmora.Graphics()->GetControlWithTag(blocks::BlockTag::kEffects + 2))
    window.Click(*page);
  // The notes are sent before the audio runs and are not released, so the chord is still held when
  // the picture is taken.
  for (const int note : {48, 55, 60, 64}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
  Sound(velmora, 0.5);
}

// One block shapes another, a third is heard alone, and a whole block is about to be copied.
void Route(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(1, P::kOscOn), 1);
  Set(velmora, BlockParamIndex(1, P::kAM), 1);
  // kSendTo is a set of bits, one for each target, as Feed shows. The 1 here is bit 0 and so means
  // block 0, not block 1.
  Set(velmora, BlockParamIndex(1, P::kSendTo), 1);
  Set(velmora, BlockParamIndex(0, P::kAlwaysGlide), 1);
  Set(velmora, BlockParamIndex(0, P::kSolo), 1);
  // A braced list in a loop needs one type for its members. The sum is an int, so the plain tag
  // beside it is made an int too.
  for (const int tag : {blocks::BlockTag::kRecordKnobs + 1, int{blocks::BlockTag::kCopyBlock}})
    window.Click(*velmora.Graphics()->GetControlWithTag(tag));
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(48, 60));
  Sound(velmora, 0.5);
}

// Switches on both ends of each route and lets the sender shape its target, by kDFM if its number
// is odd and by kAM if it is even. Both kinds thus appear in one picture when the routes mix odd
// and even senders.
void Feed(Velmora& velmora, std::initializer_list<std::pair<int, int>> routes) {
  using P = BlockParam;
  for (const auto& [from, to] : routes) {
    const int sendTo = BlockParamIndex(from, P::kSendTo);
    for (const int block : {from, to}) Set(velmora, BlockParamIndex(block, P::kOscOn), 1);
    Set(velmora, BlockParamIndex(from, from % 2 ? P::kDFM : P::kAM), 1);
    // The new target is added to those that are already there, so one block can feed several.
    // Starting from 0, the routes 3 to 0 and 3 to 2 give 1 and then 1 | 4 = 5. This needs Set to
    // have changed the parameter by the time it is read again.
    Set(velmora, sendTo, velmora.GetParam(sendTo)->Int() | 1 << to);
  }
}

// Routes from four blocks as lines on the canvas, and the gain of one.
void RouteLines(Velmora& velmora, HeadlessWindow& window) {
  Feed(velmora, {{1, 0}, {2, 1}, {3, 0}, {3, 2}, {5, 2}});
  Set(velmora, BlockParamIndex(0, BlockParam::kBlend), 4);
  // The routes and the blend must have reached the layout before the switch is measured, or the
  // pointer could rest beside it.
  window.Advance(0.1);
  const IRECT& am = ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kAM)).GetRECT();
  window.MoveTo(am.L + 20, am.MidY());
}

// The ways to blend, with those that work on the spectrum.
void BlendMenu(Velmora& velmora, HeadlessWindow& window) {
  Set(velmora, BlockParamIndex(0, BlockParam::kBlend), 23);
  window.Click(ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kBlend)));
  window.Advance(0.3);
  // The panels are read after the menu has had time to open; there must be one panel with at least
  // one cell. The pointer rests on the last cell, and nothing is chosen.
  const auto& cells = velmora.Graphics()->GetPopupMenuControl()->Panels()[0].cells;
  window.MoveTo(cells.back().rect.MidX(), cells.back().rect.MidY());
}

// Sets up the routes and opens the routing card by way of the send menu, as a user would. The card
// can be fetched by its tag before it is shown, so callers get it back ready for use. In these
// routes 2 feeds 1 and 1 feeds 0, while 3 feeds both 0 and 4.
editor::RoutingMatrixOverlay& OpenRouting(Velmora& velmora, HeadlessWindow& window) {
  Feed(velmora, {{1, 0}, {2, 1}, {3, 0}, {3, 4}, {5, 4}});
  Set(velmora, BlockParamIndex(1, BlockParam::kBlend), 4);
  auto& card = *static_cast<editor::RoutingMatrixOverlay*>(
      velmora.Graphics()->GetControlWithTag(editor::Tag::kRoutingCard));
  window.Click(*velmora.Graphics()->GetControlWithTag(blocks::BlockTag::kSendMenu));
  window.Advance(0.1);
  for (const auto& cell : velmora.Graphics()->GetPopupMenuControl()->Panels()[0].cells) {
    // The entry is known by its item number and not by its position, so the menu may be put in
    // another order. An entry with number 10 has to exist, for otherwise the card comes back
    // without having been opened.
    if (cell.item == 10) window.Click(cell.rect.MidX(), cell.rect.MidY());
  }
  window.Advance(0.2);
  return card;
}

// The architecture of a sound: a chain of three, one that shapes two, an unfolded block.
void Routing(Velmora& velmora, HeadlessWindow& window) {
  OpenRouting(velmora, window);
}

// A parallel group with an open pedal, and one that is put between others.
void RoutingPedals(Velmora& velmora, HeadlessWindow& window) {
  // The outer list is the order of the stages, and the slots within one inner list stand side by
  // side: 8, 9 and 12 share the second stage.
  velmora.SetFXStages({{1}, {8, 9, 12}, {0}, {26}});
  for (const int slot : {1, 8, 9}) {
    Set(velmora, FXSendParamNumber(slot, 0), 1);
    // For slots 1 and 9 the remainder is 1, so send 0 stays at 1 and send 1 gets 0.4. For slot 8
    // it is 0, so 0.4 replaces the 1 that was just set.
    Set(velmora, FXSendParamNumber(slot, slot % 8), 0.4);
    Set(velmora, FXParamNumber(slot, slot == 9 ? 2 : slot == 8 ? 3 : 5), 50);
  }
  auto& card = OpenRouting(velmora, window);
  const auto& places = static_cast<editor::PedalPart&>(card.Part(1)).Places();
  // Turns a place on the card into one on the window. It is asked again after scrolling and
  // unfolding, because both can move the pedals.
  const auto at = [&](editor::PedalTarget::Kind kind, int slot) {
    return card.OnWindow(places.BoxOf({kind, slot}));
  };
  const IRECT& area = card.GetRECT();
  // The pedals are the card's second part, so the card is scrolled down before they are clicked.
  // The second that follows lets the movement come to rest.
  window.Wheel(area.MidX(), area.MidY(), -20);
  window.Advance(1);
  for (const int slot : {9, 0}) {
    const IRECT title = at(editor::PedalTarget::kTitle, slot);
    window.Click(title.MidX(), title.MidY());
    window.Advance(1);
  }
  // Unfolding may have made the card longer, so it is scrolled once more before the drag is
  // measured.
  window.Wheel(area.MidX(), area.MidY(), -20);
  window.Advance(1);
  const IRECT from = at(editor::PedalTarget::kGrip, 26), to = at(editor::PedalTarget::kTitle, 0);
  // The press is on the grip of 26. The pointer first moves a little way off and then to just
  // above the title of 0, and it is not released, so the picture shows the pedal between others.
  window.Press(from.MidX(), from.MidY());
  window.MoveTo(from.MidX() + 100, from.MidY() - 20);
  window.MoveTo(to.MidX() + 150, to.T - 6);
}

// One of its blocks is in the hand.
void RoutingDrag(Velmora& velmora, HeadlessWindow& window) {
  auto& card = OpenRouting(velmora, window);
  const auto& places = static_cast<editor::OscPart&>(card.Part(0)).Places();
  const auto at = [&](int block) {
    for (const editor::OscCard& place : places.cards)
      if (place.block == block) return card.OnWindow(place.box);
    // A block without a card gives an empty rectangle, and the pointer would then go to the
    // window's corner. Blocks 3 and 2, asked for below, both have routes from OpenRouting.
    return IRECT();
  };
  const IRECT from = at(3), to = at(2);
  // The press is near the upper edge of the card. A first move of 28 downwards comes before the
  // long one to the lower left of block 2, and the button stays down.
  window.Press(from.MidX(), from.T + 12);
  window.MoveTo(from.MidX(), from.T + 40);
  window.MoveTo(to.L + 25, to.B - 12);
}

void Zoom(Velmora& velmora, HeadlessWindow&) {
  Canvas(velmora).ToggleFocusGroup(1);  // the filter
}

// The end of the column, while an arpeggio plays.
void Column(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(0, P::kArpOn), 1);
  Set(velmora, BlockParamIndex(0, P::Lfo(0, P::kLfoWave)), 1);
  velmora.SetLink(LinkSource::Lfo(0, 0), BlockParamIndex(0, P::kCutoff), 0.3);
  Set(velmora, BlockParamIndex(1, P::kOscOn), 1);
  for (int step = 0; step < 16; ++step) {
    // The product is taken first, then the remainder, so the pitches lie between -4 and 8: steps 0
    // to 3 get -4, 1, 6 and -2. Gates climb from 0.3 to 1 twice, and velocities fall from 1 to
    // 0.1, so neighbouring steps look different.
    Set(velmora, BlockParamIndex(0, P::kArpPitch + step), step * 5 % 13 - 4);
    Set(velmora, BlockParamIndex(0, P::kArpGate + step), 0.3 + 0.1 * (step % 8));
    Set(velmora, BlockParamIndex(0, P::kArpVelocity + step), 1 - 0.06 * step);
  }
  Set(velmora, BlockParamIndex(0, P::kArpJoint + 4), 1);
  // The distance is far greater than needed and counts on the canvas to stop at its end.
  Canvas(velmora).ScrollBy(0, 5000);
  for (const int note : {48, 55}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
  Sound(velmora, 0.5);
  window.Advance(1);
}

// The steps of an arpeggiator, over the whole canvas.
void ZoomSteps(Velmora& velmora, HeadlessWindow& window) {
  Column(velmora, window);
  // Column comes first so that the steps already have their values and the arpeggio runs when the
  // group fills the canvas.
  Canvas(velmora).ToggleFocusGroup(4);
}

// A sample whose loop is so short that its handles crowd.
void ShortLoop(Velmora& velmora, HeadlessWindow&) {
  // Of the one-second recording, 0.4 to 0.41 is a hundredth of a second, or 480 samples.
  PlayLoop(velmora, 0, 0.4, 0.41);
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.5);
}

// A song is being arranged: a clip is chosen, and a region waits for its turn.
void Arrange(Velmora& velmora, HeadlessWindow& window) {
  velmora_seq::Project song;
  song.length = 32;
  for (int track = 0; track < 6; ++track) {
    for (int bar = 0; bar < 8; ++bar) {
      // Leaves gaps that shift from track to track: track 0 has no clip in bars 0 and 5, track 1
      // none in bars 1 and 6.
      if ((bar * 7 + track * 3) % 5 == 0) continue;
      velmora_seq::Item& clip = song.tracks[track].items.emplace_back();
      clip.start = static_cast<float>(4 * bar);
      clip.length = track == 3 ? 2 : 4;
      // A clip gets 0, 4, 8 or 12 notes, half a beat apart, so empty clips occur too. The
      // remainder is taken of the product, which keeps the pitches between 48 and 64.
      for (int n = 0; n < (track + bar) % 4 * 4; ++n)
        clip.notes.push_back({0.5f * static_cast<float>(n), 0.45f, 48 + n * (track + 3) % 17});
    }
  }
  const std::string sample = Recording();
  song.audioTracks.push_back({.name = "Strings"});
  for (int i = 0; i < 6; ++i) {
    // The clips go to index 1, so a new Project must already hold an audio track before Strings is
    // added. They start 3.5 beats apart and last 4, so neighbours overlap by half a beat.
    velmora_seq::Item& clip = song.audioTracks[1].items.emplace_back();
    clip.start = 3.5f * static_cast<float>(i);
    clip.length = 4;
    clip.rate = 0.5f;
    clip.samplePath = sample;
  }
  // The regions join without gaps and cover the 32 beats. The loop from 8 to 16 lies within the
  // second of them.
  song.regions = {{0, 8, "Intro"}, {8, 24, "Verse"}, {24, 32, "Out"}};
  song.loopStart = 8;
  song.loopEnd = 16;
  // The 0 stands where EditLanes passes the sequencer's edit generation, because no edit has come
  // before. The song is handed over before its card opens.
  velmora.Song().UpdateMidiSequencerProject(song, 0);
  velmora.Song().GetAudioTrackSampleBuffer(sample);
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSong));
  window.Advance(0.1);
  auto& editor =
      *static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard));
  editor::SongTools& tools = editor.Tools();
  const editor::RowPlace& row = *tools.places.Find(2);
  // The song starts at beat 9.5, inside the loop and the second region. It has to be playing
  // before PlayRegion(2) asks for the third one, Out, since otherwise there would be nothing to
  // wait for.
  velmora.Song().SetMidiSequencerTransport(true, 9.5);
  Sound(velmora, 0.2);
  window.Click(tools.model.view.time.XOf(10.5), (row.top + row.bottom) / 2);
  tools.transport.PlayRegion(2);
}

// The notes of a clip, some of them chosen.
void EditNotes(Velmora& velmora, HeadlessWindow& window) {
  Arrange(velmora, window);
  window.Advance(1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  // Beat 9 is in bar 2, where Arrange gives track 1 a clip with (1 + 2) % 4 * 4 = 12 notes. The
  // point is worked out before the first click, so both clicks fall on the same spot even if the
  // view changes.
  const editor::RowPlace& row = *tools.places.Find(1);
  const float x = tools.model.view.time.XOf(9), y = (row.top + row.bottom) / 2;
  window.Click(x, y);
  window.Click(x, y);
  window.Advance(0.1);
  const IRECT& lanes = tools.places.lanes;
  // The button is held for 0.4 seconds before the pointer moves, and the frame is then drawn over
  // the left part of the lanes. The release ends the choice, unlike in the scenes that stop in
  // mid-drag.
  window.Press(lanes.L + 20, lanes.T + 60);
  window.Advance(0.4);
  window.MoveTo(lanes.L + 0.4f * lanes.W(), lanes.B - 60);
  window.Advance(0.1);
  window.Release();
  window.Advance(0.1);
}

// A melody is being recorded over a loop.
void RecordSong(Velmora& velmora, HeadlessWindow& window) {
  // Without the count before the start, the first note can already be recorded.
  velmora.Song().mSequencer.mPreCount = false;
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSong));
  window.Advance(0.1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  const IRECT& record = tools.places.Of(editor::SongButton::kRecord);
  window.Click(record.MidX(), record.MidY());
  for (const int note : {60, 64, 67, 72, 71, 67, 64, 62}) {
    velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
    // Audio and window take turns in small steps, so the view follows the recording as it grows.
    // 0.02 seconds become 4 whole blocks, about 21 milliseconds, which makes some 0.43 seconds for
    // a note.
    for (int i = 0; i < 20; ++i) {
      Sound(velmora, 0.02);
      window.Advance(0.02);
    }
    velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(note));
  }
}

// Automation below two rows: a curve with bends, and a lane that was just opened.
void EditLanes(Velmora& velmora, HeadlessWindow& window) {
  Arrange(velmora, window);
  // Arrange has already given the sequencer a song, so the lane is added to that one, and the
  // current generation is passed with it instead of 0.
  velmora_seq::Project song = velmora.Song().GetMidiSequencerProject();
  velmora_seq::AutomationEnvelope lane{BlockParamIndex(0, BlockParam::kCutoff), "Cutoff"};
  // Nine points, from beat 0 to 32, go up and down between 0.2 and 0.85. The bend runs from -0.5
  // to 0.46, and the four shapes take turns.
  for (int i = 0; i < 9; ++i)
    lane.points.push_back({.beat = 4.f * static_cast<float>(i),
                           .value = i % 2 ? 0.85f : 0.2f,
                           .curve = 0.12f * static_cast<float>(i) - 0.5f,
                           .shape = static_cast<velmora_seq::PointShape>(i % 4)});
  song.tracks[0].envelopes = {lane};
  song.tracks[0].lanesShown = true;
  velmora.Song().UpdateMidiSequencerProject(song, velmora.Song().mSequencer.mEditGeneration);
  window.Advance(1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  // The pause is part of the click: rows can move when a lane opens, and the next place must be
  // read after that.
  const auto click = [&](const IRECT& box) {
    window.Click(box.MidX(), box.MidY());
    window.Advance(1);
  };
  click(tools.places.Button(*tools.places.Find(1), editor::HeaderButton::kLanes));
  const editor::RowPlace& row = *tools.places.Find(0);
  // Row 0 is looked up again after the click on row 1. The point at beat 12 is number 3 and has
  // the value 0.85, so it lies 0.15 of the lane's height below the top.
  click(IRECT::Around(tools.model.view.time.XOf(12), row.LaneTop(0) + 0.15f * row.laneHeight, 2, 2));
}

// The way from one point to the next is being bent.
void BendLane(Velmora& velmora, HeadlessWindow& window) {
  EditLanes(velmora, window);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  const editor::LanePlaces lane(tools.places, *tools.places.Find(0), 0);
  // The handle is copied before the drag, so the steps are measured from where it was and not from
  // where the bend has taken it.
  const IRECT handle = lane.Handle(tools.model.view.time, tools.model.Song().tracks[0].envelopes[0], 2);
  window.Press(handle.MidX(), handle.MidY());
  for (int i = 0; i < 5; ++i) {
    // The first step stays in place, the next four go up by 4 each to 16 in all. There is no
    // release, so the bend is still in the hand.
    window.MoveTo(handle.MidX(), handle.MidY() - 4.f * static_cast<float>(i));
    window.Advance(0.05);
  }
}

// A beat of a full song is chosen, at one end of the view or the other.
void ShortClip(Velmora& velmora, HeadlessWindow& window, float beat) {
  velmora_seq::Project song;
  // Sixteen clips in a row on each of eight tracks, one starting at each beat, with one note each
  // that rises from 60 to 75. The length is left as Item provides it.
  for (int track = 0; track < 8; ++track)
    for (int i = 0; i < 16; ++i) {
      velmora_seq::Item& clip = song.tracks[track].items.emplace_back();
      clip.start = static_cast<float>(i);
      clip.notes.push_back({0, 0.5f, 60 + i});
    }
  velmora.Song().UpdateMidiSequencerProject(song, 0);
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSong));
  window.Advance(0.1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  const editor::RowPlace& row = *tools.places.Find(2);
  // The click is in the third row at the given beat: 0.2 is just after the start of the first
  // clip, 15.8 is within the one that starts at 15.
  window.Click(tools.model.view.time.XOf(beat), (row.top + row.bottom) / 2);
  window.Advance(0.1);
}
void FirstClip(Velmora& velmora, HeadlessWindow& window) {
  ShortClip(velmora, window, 0.2f);
}
void LastClip(Velmora& velmora, HeadlessWindow& window) {
  ShortClip(velmora, window, 15.8f);
}
// In the last row that is in view, perhaps cut off.
void LowestClip(Velmora& velmora, HeadlessWindow& window) {
  ShortClip(velmora, window, 0.2f);
  window.Advance(1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  const IRECT& rows = tools.places.rows;
  // Looks 10 above the lower edge for a row. If there is none, or if it lies below the eight
  // tracks that were filled, the last filled one is used.
  const editor::RowPlace* row = tools.places.RowAt(rows.B - 10);
  if (!row || row->row >= 8) row = tools.places.Find(7);
  // Aims at the middle of the part that is in view. A row from 500 to 560 in a view that ends at
  // 520 is clicked at 510, where its own middle, 530, would be outside.
  window.Click(tools.model.view.time.XOf(6.5f), (row->top + std::min(row->bottom, rows.B)) / 2);
  window.Advance(0.1);
}

// Tracks are chosen by their headers, to be linked.
void ChooseTracks(Velmora& velmora, HeadlessWindow& window) {
  Arrange(velmora, window);
  window.Advance(1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  // The header is looked up for each use, because the first choice may change the layout before
  // the second is clicked.
  const auto middle = [&](int row) { return tools.places.Header(*tools.places.Find(row)).MidY(); };
  const float x = tools.places.content.L + 30;
  // The first header is held for 0.6 seconds and released, while the second gets a plain click.
  // Their order matters, as the hold is what begins the choosing.
  window.Press(x, middle(0));
  window.Advance(0.6);
  window.Release();
  window.Advance(1);
  window.Click(x, middle(1));
  window.Advance(0.1);
}

// Steps are entered, while a looped song waits for a jump.
void WaitInNotes(Velmora& velmora, HeadlessWindow& window) {
  EditNotes(velmora, window);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(editor::Tag::kSongCard))
          ->Tools();
  // Beat 11 lies in the loop from 8 to 16 that Arrange has set, and within the clip that EditNotes
  // has opened.
  tools.transport.MoveTo(11);
  const IRECT& step = tools.places.Of(editor::SongButton::kStep);
  window.Click(step.MidX(), step.MidY());
  window.Advance(0.1);
}

// An oscillator's wave is being drawn.
void Draw(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(0, P::kWaveform), 7);
  window.Advance(0.1);
  window.Click(*velmora.Graphics()->GetControlWithTag(blocks::BlockTag::kEditWave));
  window.Advance(0.1);
  const float middle = static_cast<float>(velmora.Graphics()->Height()) / 2;
  // The points are given from the middle of the window's height, with negative values above it, so
  // they fit windows of different heights. Their x is fixed. Unlike the two clicks in EditNotes,
  // these are 0.6 seconds apart.
  for (const auto& [x, y] : {std::pair{300.f, -150.f}, {420.f, 120.f}, {900.f, -60.f}}) {
    window.Click(x, middle + y);
    window.Advance(0.6);
  }
}

// Pedals side by side, a volume pedal, a reverb with its other knobs.
void Board(Velmora& velmora, HeadlessWindow& window) {
  velmora.SetFXStages({{1}, {8, 3}, {10}, {9}, {0}});
  for (const int slot : {1, 8, 9}) {
    Set(velmora, FXSendParamNumber(slot, 0), 1);
    Set(velmora, FXSendParamNumber(slot, 1), 0.4);
  }
  // Gives the eight blocks falling amounts, from 1 for the first to 0.02 for the last, so no two
  // knobs stand alike.
  for (int block = 0; block < 8; ++block) Set(velmora, FXSendParamNumber(10, block), 1 - 0.14 * block);
  // Ten parameters share eight macros, so the last two take macros 0 and 1 again. For slot 8 the
  // count starts over after six, and the same value is set once more.
  for (int param = 0; param < 10; ++param) {
    velmora.SetLink(LinkSource::Macro(param % 8), FXParamNumber(9, param), 0.3);
    Set(velmora, FXParamNumber(8, param % 6), 40);
  }
  Set(velmora, FXParamNumber(9, 10), 1);
  velmora.SetPedalSum(9, false);
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kEffects));
  window.Advance(1);
}

// One is on its way from the shelf.
void CarryPedalTo(Velmora& velmora, HeadlessWindow& window, float x, float y) {
  const auto height = static_cast<float>(velmora.Graphics()->Height());
  window.Press(200, height - 170);
  for (int i = 0; i < 10; ++i) {
    // Dividing by 9 makes the tenth step land exactly on the target; the first one stays at the
    // start.
    const float part = static_cast<float>(i) / 9;
    window.MoveTo(200 + (x - 200) * part, height - 170 + (y - height + 170) * part);
    window.Advance(0.05);
  }
}
// The pedal must be on the board and visible, since finding it is what ends the search. Callers
// copy the rectangle, so their target stays put when the pedals make room.
const IRECT& PedalBox(Velmora& velmora, int slot) {
  for (int i = 0;; ++i) {
    const auto* body = dynamic_cast<pedals::FXPedalBody*>(velmora.Graphics()->GetControl(i));
    if (body && !body->IsHidden() && body->Slot() == slot) return body->GetRECT();
  }
}
void CarryPedal(Velmora& velmora, HeadlessWindow& window) {
  Board(velmora, window);
  const IRECT first = PedalBox(velmora, 1);
  // Just right of the first pedal and a little below its top. The next two scenes aim above it and
  // at its middle.
  CarryPedalTo(velmora, window, first.R + 8, first.T + 14);
}
void CarryPedalAbove(Velmora& velmora, HeadlessWindow& window) {
  Board(velmora, window);
  const IRECT first = PedalBox(velmora, 1);
  CarryPedalTo(velmora, window, first.MidX(), first.T - 6);
}
void CarryPedalOver(Velmora& velmora, HeadlessWindow& window) {
  Board(velmora, window);
  const IRECT first = PedalBox(velmora, 1);
  CarryPedalTo(velmora, window, first.MidX(), first.MidY());
}

// A switch that would close a circle says why it stays as it is.
void RefusedSwitch(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(1, P::kOscOn), 1);
  Set(velmora, BlockParamIndex(1, P::kSendTo), 1);
  Set(velmora, BlockParamIndex(1, P::kAM), 1);
  // The 2 is bit 1, so block 0 would feed block 1, which already feeds block 0. Neither kAM nor
  // kDFM has been switched on here for block 0; the click on kDFM asks for what would close the
  // circle.
  Set(velmora, BlockParamIndex(0, P::kSendTo), 2);
  window.Advance(0.1);
  const IRECT& dfm = ShownControl(*velmora.Graphics(), BlockParamIndex(0, P::kDFM)).GetRECT();
  window.Click(dfm.L + 20, dfm.MidY());
}

// All sounds, with the one that plays.
void Presets(Velmora& velmora, HeadlessWindow& window) {
  // Nothing changes between the calls, so the ten names hold the same sound.
  for (const char* name :
       {"Aurora Steps", "Brass in the Next Room", "Glass Bells", "Long Way Home", "Neon Avenue", "Old Tape",
        "Press Play", "Rain on a Tin Roof", "Slow Lantern", "Tide"})
    velmora.Presets().SavePreset(name);
  window.Advance(0.1);
  IControl* display = velmora.Graphics()->GetControlWithTag(editor::Tag::kPreset);
  // If the display is missing or hidden, the window stays as it is.
  if (display && !display->IsHidden()) window.Click(*display);
}

void Menu(Velmora& velmora, HeadlessWindow& window) {
  IControl& menu = ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kWaveform));
  window.Click(menu);
}

// The keyboard for fingers, in a scale, with a chord and two blocks that share the keys.
void BigKeys(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  for (const int block : {0, 1}) {
    Set(velmora, BlockParamIndex(block, P::kOscOn), 1);
    Set(velmora, BlockParamIndex(block, P::kSplitOn), 1);
    // Block 0 ends at 62 and block 1 begins at 58, so they overlap, and note 60, played below,
    // lies in the part they share.
    Set(velmora, BlockParamIndex(block, block == 0 ? P::kSplitHigh : P::kSplitLow), block == 0 ? 62 : 58);
  }
  velmora.SetScale(0, 1);
  velmora.SetRecordedChord({0, 4, 7}, true);
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kBigKeys));
  window.Advance(0.1);
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.5);
}

void OpenSettings(Velmora& velmora, HeadlessWindow& window) {
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSettings));
}

// The ring explains the button that has the longest text.
void Help(Velmora& velmora, HeadlessWindow& window) {
  IGraphics& g = *velmora.Graphics();
  window.Click(*g.GetControlWithTag(editor::Tag::kHelp));
  window.Advance(0.1);
  const IRECT hold = g.GetControlWithTag(editor::Tag::kHold)->GetRECT();
  // The ring is taken at the middle of the window and let go over the button, whose place was
  // copied before the drag.
  window.Press(static_cast<float>(g.Width()) / 2, static_cast<float>(g.Height()) / 2);
  window.MoveTo(hold.MidX(), hold.MidY());
  window.Release();
}

// The resting pointer asks, and the ring lies in a corner.
void Hint(Velmora& velmora, HeadlessWindow& window) {
  // The setting must be on before the pointer arrives. The pointer then rests for two seconds
  // without moving.
  velmora.ChangeSettings([](Settings& settings) { settings.legacyHints = true; });
  const IRECT keys = velmora.Graphics()->GetControlWithTag(blocks::BlockTag::kLfoNoiseSeed)->GetRECT();
  window.MoveTo(keys.MidX(), keys.MidY());
  window.Advance(2);
}
void HelpInCorner(Velmora& velmora, HeadlessWindow& window) {
  Help(velmora, window);
  window.Advance(1);
  IGraphics& g = *velmora.Graphics();
  const IRECT hold = g.GetControlWithTag(editor::Tag::kHold)->GetRECT();
  // Help has left the ring over this button, so it is taken up there and let go 3 from the lower
  // right corner.
  window.Press(hold.MidX(), hold.MidY());
  window.MoveTo(static_cast<float>(g.Width()) - 3, static_cast<float>(g.Height()) - 3);
  window.Release();
}

// A file hovers over the window, then lies beside the displays.
void DragFile(Velmora& velmora, HeadlessWindow&) {
  // No end of the hover is sent, so the window still awaits the file in the picture.
  velmora.Graphics()->OnDragHover(true);
}
void DropLink(Velmora& velmora, HeadlessWindow&) {
  const float scale = velmora.Graphics()->DrawScale();
  // Places are given in the window's own units and multiplied by the drawing scale: at a scale of
  // 2, 430 becomes 860. The link leads to the local machine, so the picture doesn't hang on an
  // outside server.
  velmora.Graphics()->OnDrop({"http://127.0.0.1:9/picture.png"}, 430 * scale, 580 * scale);
}
void DropFile(Velmora& velmora, HeadlessWindow&) {
  const float scale = velmora.Graphics()->DrawScale();
  velmora.Graphics()->OnDrop({Recording()}, 300 * scale, 250 * scale);
}

// Eight blocks share the keys, and the card of the wheels is open.
void SplitKeys(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  // Lowest and highest key for each block. The ranges overlap on purpose: key 55 belongs to blocks
  // 0, 1, 3 and 4.
  constexpr int kRanges[][2] = {{0, 60},  {50, 100}, {70, 127}, {30, 65},
                                {0, 127}, {40, 52},  {90, 110}, {60, 72}};
  for (int block = 0; block < 8; ++block) {
    Set(velmora, BlockParamIndex(block, P::kSplitOn), 1);
    Set(velmora, BlockParamIndex(block, P::kSplitLow), kRanges[block][0]);
    Set(velmora, BlockParamIndex(block, P::kSplitHigh), kRanges[block][1]);
  }
  window.Advance(0.1);
}
void Wheels(Velmora& velmora, HeadlessWindow& window) {
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kPitchRangeText));
}

}  // namespace

std::span<const Scene> Scenes() {
  // Built once, at the first call, and kept until the program ends, so the returned span stays
  // valid.
  static const std::vector<Scene> kScenes = [] {
    std::vector<Scene> scenes{{"rest", Rest},
                              {"played", Play},
                              {"routed", Route},
                              {"zoomed", Zoom},
                              {"menu", Menu},
                              {"column", Column},
                              {"zoomed_steps", ZoomSteps},
                              {"short_loop", ShortLoop},
                              {"big_keys", BigKeys},
                              {"drawing", Draw},
                              {"song", Arrange},
                              {"notes", EditNotes},
                              {"bend", BendLane},
                              {"first_clip", FirstClip},
                              {"last_clip", LastClip},
                              {"lowest_clip", LowestClip},
                              {"chosen_tracks", ChooseTracks},
                              {"notes_wait", WaitInNotes},
                              {"lanes", EditLanes},
                              {"recording", RecordSong},
                              {"board", Board},
                              {"pedal_carried", CarryPedal},
                              {"pedal_above", CarryPedalAbove},
                              {"pedal_over", CarryPedalOver},
                              {"refused_switch", RefusedSwitch},
                              {"presets", Presets},
                              {"route_lines", RouteLines},
                              {"blend_menu", BlendMenu},
                              {"routing", Routing},
                              {"routing_drag", RoutingDrag},
                              {"routing_pedals", RoutingPedals},
                              {"settings", OpenSettings},
                              {"help", Help},
                              {"file_dragged", DragFile},
                              {"file_dropped", DropFile},
                              {"link_dropped", DropLink},
                              {"hint", Hint},
                              {"help_in_corner", HelpInCorner},
                              {"split_keys", SplitKeys},
                              {"wheels", Wheels},
                              {"strips", OpenStrips}};
    // The scenes of the other lists are copied behind these, so the order here is the order in
    // which callers meet them.
    for (const auto& more : {LinkScenes(), MediaScenes(), SampleScenes()})
      scenes.insert(scenes.end(), more.begin(), more.end());
    return scenes;
  }();
  return kScenes;
}
