/*
 * Leads a picture from opening to the imported sample. Changes of settings are made on a copy,
 * which Set compares, stores and passes to the worker, ending playback and dropping what was asked
 * for before. FollowWorker takes over the worker's results when its change counter has moved;
 * IsDirty polls it while the card is seen, OnIdle while a wish waits. A finished sound grants that
 * wish by playing or importing. The import then runs in the services, and FollowImport polls until
 * they report.
 */
#include "editor/pictures/image_sample_overlay.h"

#include <cmath>

#include "instrument/media/pictures/sound_source.h"
#include "support/text.h"

namespace editor {
namespace {

using Spot = PictureSpot;

// With shift, control or alt held, sliders and range ends move a third as far.
constexpr double kFine = 1.0 / 3;
// One wheel event counts for four notches at most, so it zooms by no more than 1.15^4, about 1.75.
constexpr double kZoomStep = 1.25, kWheelStep = 1.15, kMostNotches = 4;

struct Resolution {
  int width, height;
  const char* name;
};
constexpr Resolution kResolutions[] = {{96, 48, " (Low)"},    {192, 96, " (Normal)"}, {384, 192, " (High)"},
                                       {512, 256, ""},        {768, 384, ""},         {1024, 512, ""},
                                       {2048, 1024, " (Max)"}};
constexpr int kDurations[] = {1, 2, 4, 8, 16};

constexpr const char* kToGenerate = " — Play or Import to generate.";
constexpr const char* kToHear = " — Play or Import to generate audio.";
constexpr const char* kChanged = "Changes pending — Play or Import to generate audio.";

// Counts from kExposure, so the slider spots must follow it without a gap, in the order of
// kPictureSliders.
int SliderOf(Spot spot) {  // -1: none
  const int slider = static_cast<int>(spot) - static_cast<int>(Spot::kExposure);
  return slider >= 0 && slider < static_cast<int>(std::size(kPictureSliders)) ? slider : -1;
}
RangeEnd EndOf(Spot spot) {
  return spot == Spot::kHighEnd ? RangeEnd::kHigh : spot == Spot::kLowEnd ? RangeEnd::kLow : RangeEnd::kNone;
}

}  // namespace

ImageSampleOverlay::ImageSampleOverlay(Host& host, PictureServices& services)
    : Card(host), mServices(services) {}

// --- Opening and closing

void ImageSampleOverlay::OnOpen(int block) {
  mServices.Stop();
  const PictureServices::Target target = mServices.TargetOf(block);
  mBlock = block;
  // Settings that come with the block are taken up again, limited to their ranges; without them
  // the defaults apply.
  if (target.settings) {
    mSettings = target.settings->WithinRanges();
  } else {
    mSettings = {};
    // A rate below 8000, such as 0, isn't taken over; the default stays.
    if (mServices.SampleRate() >= 8000)
      mSettings.sampleRate = static_cast<int>(std::lround(mServices.SampleRate()));
    mSettings = mSettings.WithinRanges();
    // Comes after the limiting, as the top note depends on the rate that is really used.
    mSettings.highNote = TopNote(mSettings.sampleRate);
  }
  CoverRange(mSettings);
  // Taken after CoverRange, so that adjustments made on opening don't count as work of the hand in
  // Unfinished.
  mSettingsBefore = mSettings;
  mTurnBefore = target.turn;
  mHeld = Spot::kNone;
  mHovered = {};
  mWish = Wish::kNone;
  mWave = nullptr;
  mScroll.JumpTo(0, 0);
  mStatus = "Loading image...";
  // Emptied before FollowWorker, which compares with the previous view and would otherwise mistake
  // the last picture for this one.
  mView = {};
  mWorker.Open(target.picture, mSettings, target.turn);
  FollowWorker();
}

void ImageSampleOverlay::OnClose() {
  mServices.Stop();
  mWorker.Open({}, {});
  mView = {};
  mWave = nullptr;
  mWavePicture.Forget();
  // Also stops an import that is still running, and clears mIsImported, which would make OnIdle
  // close the card again.
  ForgetWish();
  mHeld = Spot::kNone;
  mBlock = -1;
}

void ImageSampleOverlay::FinishEdits() {
  if (std::exchange(mHeld, Spot::kNone) != Spot::kNone) SetDirty(false);
  mScroll.LetGo();
}

// What was asked for arrives whatever lies over the card, which closes between two frames.
void ImageSampleOverlay::OnIdle() {
  // Without a wish nothing is urgent: IsDirty catches up as soon as the card is seen.
  if (mWish != Wish::kNone && mSeen != mWorker.Changes()) FollowWorker();
  if (mIsImporting) FollowImport();
  // FollowImport only notes the success, because IsDirty calls it too, in the middle of a frame.
  if (mIsImported) Close();
}

std::string ImageSampleOverlay::Unfinished() const {
  // Without a loaded picture no change counts. Turning is compared apart, since it isn't part of
  // the settings.
  const bool isTouched = mView.width > 0 && (!(mSettings == mSettingsBefore) || mView.turn != mTurnBefore);
  if (!isTouched && mWish != Wish::kImport && !mIsImporting) return {};
  // Blocks count from 0, their names from 1.
  return "The picture for OSC " + std::to_string(mBlock + 1) + " isn't imported yet.";
}

// --- The worker

bool ImageSampleOverlay::IsSpectrumNew() const {
  // The spectrum carries the settings it was made from; one differing value is enough to make it
  // old.
  return mView.spectrum && mView.spectrum->settings == mSettings.WithinRanges();
}

void ImageSampleOverlay::FollowWorker() {
  // Read before the view: a change that arrives between the two lines is followed again next time
  // instead of being missed.
  mSeen = mWorker.Changes();
  const PictureWorker::View before = std::exchange(mView, mWorker.Now());
  SetDirty(false);
  if (!mView.error.empty() && !mView.isMakingSound) {
    // An error is shown when it is new or when it ends a wish. An old one doesn't overwrite a
    // later status each time the worker moves.
    if (mWish != Wish::kNone || mView.error != before.error) mStatus = mView.error;
    mWish = Wish::kNone;
  } else if (before.width == 0 && mView.width > 0 && mWish == Wish::kNone) {
    mStatus = "Picture updated — Play or Import to generate audio.";
  }
  // Compares pointers, so one sound isn't taken for new twice and played again.
  if (!mView.sound || mView.sound == before.sound) return;
  mWave = MakeSampleBuffer(mView.sound->samples, {}, mView.sound->settings.sampleRate);
  mStatus = "Ready.";
  // The wish is cleared before it is granted. mView already holds the sound, so Import goes
  // straight to writing and doesn't ask the worker again.
  const Wish wish = std::exchange(mWish, Wish::kNone);
  if (wish == Wish::kPlay) PlaySound();
  if (wish == Wish::kImport) Import();
}

void ImageSampleOverlay::FollowImport() {
  // No value means that the import still runs, an empty text that it worked, and other text is the
  // reason it failed. After a failure Import can be tried again.
  const auto problem = mServices.Imported();
  if (!problem) return;
  mIsImporting = false;
  mStatus = *problem;
  mIsImported = problem->empty();
  SetDirty(false);
}

void ImageSampleOverlay::ForgetWish() {
  mWish = Wish::kNone;
  mIsImported = false;
  if (std::exchange(mIsImporting, false)) mServices.StopImport();
}

bool ImageSampleOverlay::IsDirty() {
  if (IsHidden()) return false;
  if (mSeen != mWorker.Changes()) FollowWorker();
  if (mIsImporting) FollowImport();
  if (mScroll.IsMoving() && mScroll.Advance(Graphics()->Now())) SetDirty(false);
  mButtons.Follow();

  constexpr double kPatience = 0.15;  // shorter work needs no bar
  const double now = Graphics()->Now();
  const bool isBusy =
      mView.isLoading || mView.isMakingSound || mIsImporting || (mView.width > 0 && !IsSpectrumNew());
  // Asked before mBusySince is renewed, so the frame in which the work ends still redraws this
  // part and the bar disappears. Work begun at 10.00 s is redrawn from just after 10.15 s on.
  const bool wasSeen = mBusySince >= 0 && now - mBusySince > kPatience;
  // Keeps the first moment while the work goes on; -1 once it is done.
  if (!isBusy || mBusySince < 0) mBusySince = isBusy ? now : -1;
  if (wasSeen) SetPartDirty(Places().spectrum.Grown(6));

  const int place = mServices.PlayPlace();
  if (const int shown = std::exchange(mPlayPlace, place); shown != place) {
    const PicturePlaces places = Places();
    // Starting or stopping redraws the whole card, as the Play button changes too; a moving line
    // needs the two pictures alone.
    if ((shown < 0) != (place < 0)) SetDirty(false);
    SetPartDirty(places.spectrum.Union(places.waveform));
  }
  return Card::IsDirty();
}

// --- Changes

void ImageSampleOverlay::Set(const ImageSampleParameters& settings, const std::string& status) {
  // Pulling on at the end of a range changes nothing, and must not stop the playback or drop a
  // wish.
  if (settings == mSettings) return;
  mSettings = settings;
  mServices.Stop();
  // The wish was for a sound with the old settings.
  ForgetWish();
  mWorker.Change(settings);
  // Before the picture is there, the loading message or the error stays.
  if (mView.width > 0) mStatus = status;
  FollowWorker();
}

void ImageSampleOverlay::PullSlider(double way) {
  // mHeld must be a slider here, as SliderOf gives -1 for other spots.
  const PictureSlider& slider = kPictureSliders[SliderOf(mHeld)];
  // The hand's place is kept from 0 to 1 and turned into the value: exposure at 0.5 is 0 EV, and
  // pulled by 0.25 it becomes -4 + 0.75 * 8 = 2 EV.
  mPulled = std::clamp(mPulled + way, 0.0, 1.0);
  ImageSampleParameters settings = mSettings;
  settings.*slider.value = slider.least + static_cast<float>(mPulled) * (slider.most - slider.least);
  Set(settings, "Spectrum preview — Play or Import to generate audio.");
}

void ImageSampleOverlay::Flip(Spot spot) {
  ImageSampleParameters settings = mSettings;
  const char* status = kChanged;
  if (spot == Spot::kFilled) {
    settings.interpretation = settings.interpretation == 1 ? 0 : 1;
    status = settings.interpretation == 1 ? "Filled-shape mode — foreground areas become spectrum energy."
                                          : "Edge mode — image outlines become spectrum energy.";
  } else if (spot == Spot::kImprint) {
    settings.imprint = !settings.imprint;
    status = settings.imprint ? "Imprint on — full image fitted inside the spectrum range."
                              : "Imprint off — spectrum range crops the image.";
  } else if (spot == Spot::kNegative) {
    settings.negativeGamma = !settings.negativeGamma;
    status = settings.negativeGamma ? "Negative gamma on — spectrum energy is inverted."
                                    : "Negative gamma off — spectrum energy is normal.";
  } else {
    // What is left is kFilter, the fourth spot that Press sends here.
    settings.pitchClassFilter = !settings.pitchClassFilter;
  }
  CoverRange(settings);
  Set(settings, status);
}

void ImageSampleOverlay::Zoom(double zoom, float y) {
  const PicturePlaces places = Places();
  if (!places.canZoom) return;
  ImageSampleParameters settings = mSettings;
  // The height under the pointer goes along as a share of the axis; beyond its ends the nearer end
  // counts.
  ZoomPicture(settings, zoom, std::clamp(places.PlaceOf(y), 0.0, 1.0));
  Set(settings, "Image zoom: " + FixedText(settings.imageZoom, 2) + "x" + kToGenerate);
}

void ImageSampleOverlay::ChooseResolution(int index) {
  ImageSampleParameters settings = mSettings;
  // The index comes from the menu, which Press fills in the order of kResolutions.
  settings.gridWidth = kResolutions[index].width;
  settings.gridHeight = kResolutions[index].height;
  Set(settings, "Resolution " + std::to_string(settings.gridWidth) + " x " +
                    std::to_string(settings.gridHeight) + " pending" + kToGenerate);
}

void ImageSampleOverlay::ChooseDuration(int index) {
  ImageSampleParameters settings = mSettings;
  settings.durationSeconds = static_cast<float>(kDurations[index]);
  Set(settings, "Duration: " + std::to_string(kDurations[index]) + " s" + kToGenerate);
}

void ImageSampleOverlay::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // Closing the menu without a choice leaves everything as it is.
  if (!menu || menu->GetChosenItemIdx() < 0) return;
  if (menu == &mDurations) {
    ChooseDuration(menu->GetChosenItemIdx());
  } else {
    ChooseResolution(menu->GetChosenItemIdx());
  }
}

// --- The sound

void ImageSampleOverlay::PlaySound() {
  // mView.sound must be there; both callers have checked it.
  mServices.Play(mView.sound->samples, mView.sound->settings.sampleRate);
}

void ImageSampleOverlay::Play() {
  SetDirty(false);
  if (IsPlaying()) return mServices.Stop();
  if (mView.sound) return PlaySound();
  if (mView.isMakingSound) {
    // Cleared first, so that nothing plays or is imported after the cancelling. This also drops an
    // import that was waiting for the sound.
    mWish = Wish::kNone;
    mWorker.CancelSound();
    mStatus = "Sound generation canceled.";
    return FollowWorker();
  }
  if (mView.width == 0) return;
  mWish = Wish::kPlay;
  mStatus = "Generating sound...";
  mWorker.MakeSound();
  FollowWorker();
}

void ImageSampleOverlay::Import() {
  SetDirty(false);
  // A second click doesn't start a second import.
  if (mIsImporting || mIsImported) return;
  if (mView.sound) {
    mServices.Import(mBlock, mView.sound);
    mIsImporting = true;
    mStatus = "Writing the sample...";
    return;
  }
  if (mView.width == 0) return;
  // Replaces a wish to play: if Play was clicked and the sound is still being made, it will be
  // imported instead.
  mWish = Wish::kImport;
  mStatus =
      mView.isMakingSound ? "Finishing generated audio for import..." : "Generating sound for import...";
  mWorker.MakeSound();
  FollowWorker();
}

// --- Hands

void ImageSampleOverlay::OnResize() {
  const IRECT box = Box();
  // The same height as in Places, or the scrolling would end elsewhere than the content. A box 300
  // high whose content needs 420 scrolls by up to 120.
  mScroll.SetArea(box, box.W(), std::max(box.H(), PicturePlaces::LeastHeight(box.W())));
  Card::OnResize();
}

PicturePlaces ImageSampleOverlay::Places() const {
  const IRECT box = Box();
  const float top = box.T - mScroll.Y();
  return {{box.L, top, box.R, top + std::max(box.H(), PicturePlaces::LeastHeight(box.W()))},
          mSettings,
          mView.width,
          mView.height};
}

ImageSampleOverlay::Hovered ImageSampleOverlay::HoveredAt(float x, float y) const {
  const PicturePlaces places = Places();
  const Spot spot = places.At(x, y);
  return {spot, spot == Spot::kKeys ? places.KeyAt(x, y) : -1};
}

void ImageSampleOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // The scroll bar and the buttons come first, so that a click on them doesn't reach what lies
  // below.
  if (mScroll.GrabThumb(x, y) || mButtons.Press(x, y, mod)) return;
  const Hovered hit = HoveredAt(x, y);
  if (hit.key >= 0) {
    ImageSampleParameters settings = mSettings;
    // Flips the key's own bit: key 3 turns a mask of 10 into 2, and back. The filter is switched
    // on with it, as the mask belongs to it.
    settings.pitchClassMask ^= 1 << hit.key;
    settings.pitchClassFilter = true;
    CoverRange(settings);
    return Set(settings, kChanged);
  }
  Press(hit.spot);
}

void ImageSampleOverlay::Press(Spot spot) {
  const PicturePlaces places = Places();
  const int slider = SliderOf(spot);
  if (slider >= 0) {
    mHeld = spot;
    // A press alone changes no value; the drag starts from where the slider stands.
    mPulled = kPictureSliders[slider].Of(mSettings);
    return SetDirty(false);
  }
  switch (spot) {
    case Spot::kLowEnd:
    case Spot::kHighEnd:
      mHeld = spot;
      mPulled = places.PlaceOf(places.EndY(EndOf(spot)));
      return SetDirty(false);
    case Spot::kFilled:
    case Spot::kImprint:
    case Spot::kNegative:
    case Spot::kFilter:
      return Flip(spot);
    case Spot::kResolution:
      mResolutions.Clear();
      for (const Resolution& r : kResolutions) {
        const bool isOn = r.width == mSettings.gridWidth && r.height == mSettings.gridHeight;
        mResolutions.AddItem(std::to_string(r.width) + " x " + std::to_string(r.height) + r.name, -1,
                             isOn ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
      }
      return Graphics()->CreatePopupMenu(*this, mResolutions, places.Of(spot));
    case Spot::kDuration:
      mDurations.Clear();
      for (const int seconds : kDurations) {
        // The duration is a float, so a small difference still finds its entry.
        const bool isOn = std::abs(mSettings.durationSeconds - static_cast<float>(seconds)) <= 0.01f;
        mDurations.AddItem(std::to_string(seconds) + (seconds == 1 ? " second" : " seconds"), -1,
                           isOn ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
      }
      return Graphics()->CreatePopupMenu(*this, mDurations, places.Of(spot));
    case Spot::kRotateLeft:
    case Spot::kRotateRight:
    case Spot::kMirrorHorizontal:
    case Spot::kMirrorVertical:
      if (mView.width == 0) return;
      mServices.Stop();
      ForgetWish();
      // Relies on order: the four spots must follow one another as the transforms do, which count
      // from 1 with kRotateLeft.
      mWorker.Transform(static_cast<ImageSampleTransform>(static_cast<int>(spot) -
                                                          static_cast<int>(Spot::kRotateLeft) + 1));
      mStatus = "Image transformed — Play or Import to generate audio.";
      return FollowWorker();
    case Spot::kPlay:
      return Play();
    case Spot::kImport:
      return Import();
    case Spot::kCancel:
      return Close();
    case Spot::kZoomOut:
      return Zoom(ZoomOf(mSettings) / kZoomStep, places.band.MidY());
    case Spot::kZoomIn:
      return Zoom(ZoomOf(mSettings) * kZoomStep, places.band.MidY());
    case Spot::kSlide:
    case Spot::kBand:
      mServices.Stop();
      // The band and the slide handle are pulled in the same way, so the drag knows one spot for
      // both.
      mHeld = Spot::kSlide;
      mPulled = mSettings.cropOffset;
      return SetDirty(false);
    default:
      return;
  }
}

void ImageSampleOverlay::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (mScroll.IsHeld()) {
    mScroll.Pull(x, y);
    return SetDirty(false);
  }
  const PicturePlaces places = Places();
  const double fine = mod.S || mod.C || mod.A ? kFine : 1;
  if (SliderOf(mHeld) >= 0) {
    Graphics()->HoldPointer(mod);
    // The whole range takes 5.5 widths of the slider, but at least 440 units: at a width of 100,
    // pulling 55 units moves it by a tenth; at 60 the minimum applies.
    PullSlider(static_cast<double>(dX) * fine / std::max(5.5f * places.Of(mHeld).W(), 440.f));
  } else if (const RangeEnd end = EndOf(mHeld); end != RangeEnd::kNone) {
    Graphics()->HoldPointer(mod);
    // y grows downwards, so pulling up raises the end. An axis 200 high needs 500 units for the
    // whole way.
    mPulled -= static_cast<double>(dY) * fine / std::max(2.5f * places.axis.H(), 360.f);
    mPulled = std::clamp(mPulled, 0.0, 1.0);
    ImageSampleParameters settings = mSettings;
    MoveRangeEnd(settings, end, mPulled);
    Set(settings, "Spectrum range: " + RangeText(settings, RangeEnd::kLow) + " to " +
                      RangeText(settings, RangeEnd::kHigh) + kToHear);
  } else if (mHeld == Spot::kSlide) {
    // Divided by the zoom, so that the picture keeps up with the hand: at zoom 2 on an axis 200
    // high, 40 units down take 0.1 off the offset.
    mPulled -= static_cast<double>(dY) / (ZoomOf(mSettings) * std::max(places.axis.H(), 1.f));
    ImageSampleParameters settings = mSettings;
    SlidePicture(settings, mPulled);
    const Limits limits = OffsetLimits(settings);
    // Where the picture has no room to slide both limits are equal, and the small divisor avoids a
    // division by zero.
    const double share = (settings.cropOffset - limits.least) / std::max(limits.most - limits.least, 1e-6);
    Set(settings, "Image crop position: " + FixedText(100 * std::clamp(share, 0.0, 1.0), 0) + "% from top" +
                      kToGenerate);
  }
}

void ImageSampleOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  const PicturePlaces places = Places();
  // Over the axis the wheel zooms around the pointer; elsewhere it scrolls the card.
  if (places.canZoom && places.axis.Contains(x, y)) {
    return Zoom(ZoomOf(mSettings) * std::pow(kWheelStep, std::clamp<double>(d, -kMostNotches, kMostNotches)),
                y);
  }
  if (mScroll.Wheel(mod, d)) SetDirty(false);
}

bool ImageSampleOverlay::OnGesture(const IGestureInfo& info) {
  const PicturePlaces places = Places();
  if (info.type != EGestureType::Pinch || !places.canZoom) return false;
  if (info.state == EGestureState::Began) {
    if (!places.axis.Contains(info.x, info.y)) return false;
    // Ends a drag that may have begun before the pinch, so that the two don't both move the
    // picture.
    FinishEdits();
    mPinchZoom = ZoomOf(mSettings);
  }
  // The scale is multiplied with the zoom at the start of the pinch, not with the last one, so
  // steps don't add up. A scale near zero is passed over.
  if (info.scale > 0.001f) Zoom(mPinchZoom * static_cast<double>(info.scale), info.y);
  return true;
}

void ImageSampleOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Card::OnMouseOver(x, y, mod);
  // Hovered compares spot and key, so going from one key to the next is a change although the spot
  // stays kKeys.
  Update(mHovered, HoveredAt(x, y));
}

void ImageSampleOverlay::OnMouseOut() {
  Update(mHovered, Hovered{});
  Card::OnMouseOut();
}

}  // namespace editor
