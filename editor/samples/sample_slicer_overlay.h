#pragma once

#include "controls/live_picture.h"
#include "editor/samples/sample_card.h"
#include "editor/samples/slicer_places.h"
#include "editor/samples/slicer_services.h"
#include "editor/samples/sound_reading.h"
#include "instrument/media/film_follower.h"

namespace editor {

// Cuts a piece out of a sound or a film before a block plays it. What is chosen here belongs to no sound yet:
// nothing changes until the piece is imported, as a new sample that leaves its source alone.
class SampleSlicerOverlay final : public SampleCard {
 public:
  SampleSlicerOverlay(controls::Host& host, SlicerServices& services);

  void OnOpen(int block) override;
  void OnClose() override;
  void FinishEdits() override;
  void OnIdle();                   // at all times, also while it is hidden
  std::string Unfinished() const;  // what a hand has changed, as a sentence; empty for nothing
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;

  const SlicerPlaces& Places() const { return mPlaces; }
  bool IsReading() const { return mReading != nullptr; }
  const std::string& Message() const { return mStatus.text; }  // what the user is told
  FilmFollower::View Film() const { return mFilm.Now(); }

 private:
  // What lies under the pointer, other than buttons.
  enum Spot { kStart, kEnd, kRange, kNothing };
  struct Status {
    std::string text;
    int progress = -1;  // in thousandths; -1: nothing runs
    bool isProblem = false;
    bool operator==(const Status&) const = default;
  };

  void LayOut() override;
  void Watch() override;
  bool Press(float x, float y, const IMouseMod& mod) override;
  void Pull(float x, float dX, float dY, const IMouseMod& mod) override;
  std::vector<double> PlayPlaces() const override;
  std::vector<controls::CardButton> Buttons() override;

  void Take(std::shared_ptr<const SampleBuffer> sound);
  void WatchReading();
  void WatchMaking();
  void WatchFilm();
  double PlayPlace() const;  // -1 while it is silent
  void TogglePlay();
  void SliceAndImport();

  bool AreHandlesClose() const;
  IRECT Handle(Spot handle) const;
  Spot SpotAt(float x, float y) const;

  void PaintPage(IGraphics& g) override;
  void PaintFilm(IGraphics& g);
  void PaintRange(IGraphics& g) const;
  void PaintHandle(IGraphics& g, Spot handle) const;
  void PaintStatus(IGraphics& g) const;
  bool IsLit(Spot spot) const { return mHeld == spot || (mHeld == kNothing && mHovered == spot); }

  SlicerServices& mServices;
  int mBlock = 0;
  std::string mPath;
  bool mIsFilm = false;
  std::unique_ptr<SoundReading> mReading;
  std::shared_ptr<const SampleBuffer> mSound;  // for the eye, the ear and the new sample
  double mStart = 0, mEnd = 1;
  std::pair<double, double> mWhole;  // as it was opened
  bool mIsMaking = false, mIsDone = false, mIsPlaying = false;
  Status mStatus;

  SlicerPlaces mPlaces{{}, false};
  Spot mHovered = kNothing, mHeld = kNothing;
  double mValue = 0, mLength = 0;  // what the hand holds, also beyond its limits

  FilmFollower mFilm;
  int64_t mSeenFilm = 0;
  controls::LivePicture mPicture;
};

}  // namespace editor
