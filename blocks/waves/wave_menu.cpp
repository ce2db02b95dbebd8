/*
 * Lets the user pick a wave for an oscillator or an LFO from a popup menu, which for an oscillator
 * can also hold samples and actions on their files. A click notes the current value, begins a
 * trial of samples and builds the menu. While the menu is open, previews change the value or the
 * sample. The selection then keeps a wave or a sample, or puts the old value back and runs an
 * action.
 */
#include "blocks/waves/wave_menu.h"

#include <filesystem>

#include "blocks/waves/sample_menus.h"
#include "framework/graphics/dialogs/file_chooser.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/plugin/param.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/waves/wave_generator.h"
#include "support/sound_names.h"

namespace blocks {
namespace {

std::string ImportedEndings() {
  // The space at the end separates the last ending from the sound endings that follow.
  std::string endings = "mp4 mov m4v webm avi 3gp 3g2 jpg jpeg jpe jfif png heif heic svg ";
  endings.append(kSoundEndings);
  return endings;
}

// Where sounds can be chosen too.
constexpr const char* kOscillatorHint =
    "OSC Waveform: Displays the oscillator shape or loaded sample. Click to choose a waveform or sample; use "
    "the edit button to open its editor.";
constexpr const char* kLfoHint =
    "LFO Waveform: Displays this LFO's shape. Click to choose a waveform; use the edit button to draw a "
    "custom "
    "shape.";

}  // namespace

// The tag is the index of the parameter's text and is cast to Wave, so both must have the same
// order. As one wave can be skipped, an item's position in the menu may differ from its tag.
void AddWaves(IPopupMenu& menu, const IParam& waves, bool ofLfo) {
  for (int wave = 0; wave < waves.TextCount(); ++wave) {
    if (!ofLfo && static_cast<Wave>(wave) == Wave::kRandomSquare) continue;  // only LFOs play it
    menu.AddItem(waves.GetText(wave), wave,
                 wave == waves.Int() ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
}

void OnWaveChosen(SampleServices* samples, CardStack& cards, int block, int lfo, int wave) {
  // An LFO's choice leaves the sample of the block's oscillator alone.
  if (samples && lfo < 0) samples->ForgetChoice(block);
  if (static_cast<Wave>(wave) == Wave::kCustom)
    cards.Open(CardId::kWave, WaveSubject(block, lfo < 0 ? WaveServices::kOscillator : lfo));
}

// A negative `lfo` binds the control to the oscillator's wave parameter, any other to that LFO's.
// `mSamples` is null for an LFO and also where the services offer no samples, so code that waves
// alone can reach must check it.
WaveformMenu::WaveformMenu(const Services& services, const IRECT& box, int block, int lfo)
    : Control(services.host, box,
              services.host.NumberOf(
                  block, lfo < 0 ? int{BlockParam::kWaveform} : BlockParam::Lfo(lfo, BlockParam::kLfoWave))),
      mCards(services.cards),
      mWaves(services.waves),
      mSamples(lfo < 0 ? services.samples : nullptr),
      mHint(!services.samples ? ""
            : lfo < 0         ? kOscillatorHint
                              : kLfoHint),
      mBlock(block),
      mLfo(lfo) {
  SetDblAsSingleClick(true);
}

void WaveformMenu::Paint(IGraphics& g, const IRECT& box) {
  if (GetMouseIsOver()) g.DrawRoundRect(look::kAccent, box, look::kCorner, 1.5f);
  const float x = box.R - 11, y = box.B - 8;
  g.FillTriangle(GetMouseIsOver() ? look::kText : look::kTextQuiet, x - 4, y - 2.5f, x + 4, y - 2.5f, x,
                 y + 2);
}

void WaveformMenu::OnMouseDown(float, float, const IMouseMod&) {
  const IParam* param = GetParam();
  if (!param) return;
  // Must be read before the menu opens, since previews write to the same parameter.
  mBefore = GetValue();
  if (mSamples) mSamples->BeginTrial(mBlock);
  // The menu is a member and is filled anew at each click. Without clearing it, the items of the
  // last click would appear twice.
  mMenu.Clear();
  AddWaves(mMenu, *param, mLfo >= 0);
  const bool playsSample = static_cast<Wave>(param->Int()) == Wave::kSample;
  if (mSamples)
    AddSampleMenus(mMenu, mSamples->Samples(), playsSample ? mWaves.Sample(mBlock).samplePath : "");
  if (IPopupMenuControl* menu = Graphics()->GetPopupMenuControl()) menu->NextLayout().sparesAnchor = true;
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

void WaveformMenu::ChooseWave(int wave) {
  SetValueFromUserInput(GetParam()->ToNormalized(wave));
}

// Tags below kLoadSample are waves, those above it are actions. Resting on an action puts the
// sample back but runs nothing. Needs a menu with a chosen item.
void WaveformMenu::OnPopupMenuPreview(IPopupMenu* menu, int) {
  const IPopupMenu::Item& item = *menu->GetChosenItem();
  // Such items are added only when there are sample services, so the pointer needs no check here.
  if (item.GetTag() == kLoadSample) return mSamples->TrySample(item.GetSubject());
  if (mSamples) mSamples->PutSampleBack();
  if (item.GetTag() < kLoadSample) ChooseWave(item.GetTag());
}

void WaveformMenu::OnPopupMenuSelection(IPopupMenu* menu, int) {
  const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr;
  // No item means that the menu was left without a choice.
  if (!item || item->GetTag() < kLoadSample) {
    if (mSamples) mSamples->EndTrial();
    if (!item) return;
    ChooseWave(item->GetTag());
    OnWaveChosen(mSamples, mCards, mBlock, mLfo, item->GetTag());
  } else if (item->GetTag() == kLoadSample && mSamples->TakeSample(mBlock, item->GetSubject())) {
    ChooseWave(static_cast<int>(Wave::kSample));
  } else {
    // Reached by actions, and by a sample that couldn't be taken. Previews may have changed the
    // value, so the old one returns first. For the failed sample Run has no case and does nothing.
    SetValueFromUserInput(mBefore);
    if (item->GetTag() != kLoadSample) mSamples->EndTrial();
    Run(item->GetTag(), item->GetSubject());
  }
}

// Answers may come when this control shows another menu: they keep paths.
void WaveformMenu::Run(int action, const std::string& subject) {
  const std::filesystem::path path(subject);
  switch (action) {
    case kExportSample:
      return mSamples->ExportSample(subject);
    case kExportAllSamples:
      return mSamples->ExportAllSamples();
    case kDeleteSample:
      return AskToDelete("Delete Sample",
                         "You are about to delete sample '" + path.filename().string() + "'.", {subject});
    case kDeleteFolder: {
      // The subject is a sample inside the folder, not the folder itself: "Drums/Kick.wav" leads
      // to "Drums".
      const std::filesystem::path folder = path.parent_path();
      return AskToDelete("Delete All Samples",
                         "You are about to delete all samples in '" + folder.filename().string() + "'.",
                         mSamples->SamplesIn(folder.string()));
    }
    case kImportSample:
      // The answer holds the services and the block's number, not this control. The services must
      // therefore outlive the dialog.
      return AskForFile(*Graphics(), "Import a Sound, Photo or Film", ImportedEndings(),
                        [&samples = *mSamples, block = mBlock](const std::string& file, const std::string&) {
                          samples.ImportSample(block, file);
                        });
  }
}

void WaveformMenu::AskToDelete(const std::string& title, const std::string& text,
                               std::vector<std::string> samples) {
  // One or many is decided by the number of samples, not of films. A folder with a single sample
  // is thus worded like a single deletion.
  const char* const films = !mSamples->HaveOwnFilms(samples) ? ""
                            : samples.size() == 1            ? " The film that was cut for it goes too."
                                                             : " The films that were cut for them go too.";
  const char* const sound = !mSamples->AreInSong(samples) ? ""
                            : samples.size() == 1         ? " This sound plays it."
                                                          : " This sound plays some of them.";
  // The list is moved into the answer only after the questions above have read it. Any answer but
  // OK deletes nothing.
  Graphics()->ShowMessageBox((text + sound + films).c_str(), title.c_str(), kMB_OKCANCEL,
                             [&files = *mSamples, samples = std::move(samples)](EMsgBoxResult answer) {
                               if (answer == kOK) files.DeleteSamples(samples);
                             });
}

}  // namespace blocks
