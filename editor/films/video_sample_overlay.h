#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "controls/card.h"
#include "controls/card_buttons.h"
#include "controls/live_picture.h"
#include "editor/films/film_recorder.h"
#include "editor/films/film_services.h"
#include "editor/films/seen_pictures.h"
#include "editor/films/synth_matrix.h"
#include "instrument/media/film_follower.h"
#include "instrument/media/picture_worker.h"

namespace editor {

using namespace controls;

// Shows a block's film as it plays, the picture that its sample was made from, or the video synth with all
// that sounds. It lies over the right half of the canvas, or over all of it.
class VideoSampleOverlay final : public Card {
 public:
  VideoSampleOverlay(Host& host, FilmServices& services);
  ~VideoSampleOverlay() override;

  void OnOpen(int block) override;  // -1 for the video synth
  void OnClose() override;
  void FinishEdits() override { mMatrix.EndPull(); }
  // While it is hidden too: a take may be on its way.
  void OnIdle();
  // Width by height of the video synth's picture, once somebody spread it over the window: until it is made
  // small, or the panel shows something else. 0 otherwise.
  double SynthShape() const { return mSynthShape; }
  int ShownBlock() const { return IsHidden() ? -1 : mBlock; }
  int RecordedBlock() const { return mRecorder.Block(); }
  void EndTake() { mRecorder.Stop(); }

  void SetExpanded(bool expanded);

  void PaintContent(IGraphics& g, const IRECT& box) override;
  bool IsOpaque() const override { return true; }
  bool IsDirty() override;
  void OnResize() override;
  void OnRescale() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override { mMatrix.EndPull(); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { mMatrix.EndPull(); }
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  std::string HintAt(float x, float y) const override;

 private:
  enum class Shows { kNothing, kFilm, kPicture, kSynth };

  IRECT HeaderRect() const;
  IRECT FooterRect() const;
  IRECT VideoRect() const;
  std::vector<CardButton> Buttons();
  void PressAction();
  IRECT ActionRect() const;  // of the button that edits or records what is shown
  IRECT SynthRect() const;   // of the one that leads to the video synth
  const SynthMatrix::Field* TraceAt(float x, float y) const;
  IRECT CellRect(size_t cell) const;
  IColor Accent() const;

  FilmFollower::Film FilmNow() const;
  int Pixels(float length) const;
  void Follow();
  void FollowSynth();
  void ShowPicture(const FilmServices::Picture& picture);
  PictureWorker::View PictureNow() const { return mKept ? *mKept : mPicture.Now(); }
  void PaintHeader(IGraphics& g);
  void PaintPicture(IGraphics& g);
  void PaintSynth(IGraphics& g);
  void DrawTrace(size_t cell);
  void PaintFooter(IGraphics& g);
  std::string FooterText() const;

  FilmServices& mServices;
  FilmFollower mFilm;
  PictureWorker mPicture;
  SynthMatrix mMatrix;
  FilmRecorder mRecorder;

  Shows mShows = Shows::kNothing;
  int mBlock = -1;
  double mSynthShape = 0;
  FilmServices::Picture mPictureShown;
  SeenPictures mSeenPictures;
  SeenPictures::Key mPictureKey;             // of the one that is shown
  std::optional<PictureWorker::View> mKept;  // from an earlier look; else mPicture works on it
  std::shared_ptr<const PictureWorker::Spectrum> mSpectrum;
  std::shared_ptr<const VelmoraVideoMedia::Frame> mPreview;  // the same, as it is drawn
  bool mIsExpanded = false;
  bool mHasResumed = false;  // with what an earlier window left
  IRECT mArea;               // that it may lie on
  CardButtons mButtons{*this, [this] { return Buttons(); }};

  int64_t mSeen = 0;  // changes of what is shown
  std::string mSeenFooter;
  std::pair<bool, bool> mSeenTake;  // is one recorded, or being worked on
  LivePicture mScreen;
  std::array<std::unique_ptr<LivePicture>, SynthMatrix::kSources> mScreens;  // of the video synth
  std::array<int64_t, VideoSynthWaves::kBlocks> mSeenFilms{};
  TracePainter mTraces;
  VelmoraVideoMedia::Frame mTrace;  // the one that is being drawn
};

}  // namespace editor
