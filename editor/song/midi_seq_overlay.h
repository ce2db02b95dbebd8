#pragma once

#include "controls/card.h"
#include "editor/song/song_hand.h"
#include "editor/song/song_layer.h"
#include "editor/song/song_paint.h"
#include "framework/graphics/scroll_pane.h"

namespace editor {

// The song's editor, over the whole window. It takes what the user does, and asks others what that means:
// parts of others first, then the arrangement. [UI thread]
class MidiSeqOverlay final : public controls::Card, private SongDialogs {
 public:
  MidiSeqOverlay(controls::Host& host, SongServices& services);

  // Notes, lanes, recording: asked before the arrangement's own.
  void AddPart(SongPart& part) { mParts.push_back(&part); }
  SongTools& Tools() { return mTools; }
  void BeginAnew();  // another sound has come

  void OnOpen(int) override;
  void OnClose() override;
  void FinishEdits() override;
  bool OnKey(const IKeyPress& key) override;
  bool TakeFile(const std::string& path) override;
  std::string HintAt(float x, float y) const override;

  void OnAttached() override;
  void PaintContent(IGraphics& g, const IRECT&) override { PaintBars(g, mTools); }
  bool IsOpaque() const override { return true; }
  bool IsDirty() override;
  void OnResize() override;
  void OnRescale() override { mWaves.Forget(); }

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override {}
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override {
    if (HasHand(mod)) mHand.Cancel();
  }
  bool OnGesture(const IGestureInfo& info) override;
  bool GetWantsGestures() const override { return !IsHidden(); }
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;

 private:
  enum Entry { kLength, kRegionName };

  void LeaveSong() override { Close(); }
  void AskWhatToClear() override;
  void AskForLength() override;
  void AskAboutRegion(int region, float x) override;
  void TellAt(float x, float y, std::string text) override;
  void AskForName(uint32_t region);

  void Follow();
  void Tick();
  void LayOut();
  void ShowRow();
  void PlaceLayers();
  void TakeKeys(bool isOpen);
  bool Scroll(float x, float y);
  // The last press has the hand: a finger that was there before isn't heard any more.
  bool HasHand(const IMouseMod& mod) const { return mod.touch == mHand.Pointer().mod.touch; }
  bool IsPinch(const IGestureInfo& info) const;
  bool IsOneMoreClick(float x, float y);
  SongTarget TargetAt(float x, float y) const;
  void ShowPressed(const SongTarget& target);
  SongGesturePtr PressAt(const SongPointer& at, const SongTarget& target);
  bool HasSomethingToPlay();
  double Seconds() const { return Graphics()->Now(); }
  SongLayer* AddLayer(SongLayer::Watch watch, SongLayer::Paint paint);
  SongLayer* AddRow(int place);

  SongModel mModel;
  SongTransport mTransport;
  SongCommands mCommands;
  SongAudition mAudition;
  SongPlaces mPlaces;
  SongHeld mHeld;
  std::vector<SongPart*> mParts;
  SongTools mTools;
  SongHand mHand;
  blocks::WavePicture mWaves;

  ScrollPane mPane;
  std::vector<SongLayer*> mRows;  // from top to bottom
  std::vector<SongLayer*> mOver;  // layers over all of it
  SongLayer *mTime = nullptr, *mRuler = nullptr;
  struct Shown {  // by the bars above and below the rows
    uint64_t revision = 0;
    bool plays = false;
    IRECT hThumb, vThumb;
    bool operator==(const Shown&) const = default;
  } mShown;
  struct Pressed {  // by the last press, and how many rows and lanes there were before it
    SongTarget::Kind kind{};
    int row = 0;
    size_t rowsAndLanes = 0;
    bool adds = false;  // to what is chosen
  } mPressed;
  struct {
    float x = 0, y = 0;
    double seconds = -1;
  } mDone;  // by the last double click
  struct WheelTurn {
    SongTarget target;  // that it began on
    double time = -1;
  } mWheel;
  double mPressedUntil = 0;     // that a button looks so
  int mKeys = -1;               // tracks that take live keys, -1: the song doesn't
  std::vector<float> mHeights;  // of the rows, as they were last laid out

  IPopupMenu mClearMenu, mRegionMenu;
  uint32_t mAskedRegion = 0;
  struct Pinch {
    bool isOn = false;
    double timeZoom = 1, beat = 0;
    float rowZoom = 1;
  } mPinch;
};

}  // namespace editor
