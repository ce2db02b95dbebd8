#pragma once

#include "editor/song/song_model.h"

namespace editor {

// Plays the song as its editor wants it: from the cursor, in the loop, one region after another. [UI thread]
class SongTransport {
 public:
  explicit SongTransport(SongModel& model) : mModel(model), mServices(model.Services()) {}

  bool IsPlaying() const { return mServices.Now().playing; }
  double Position() const { return mServices.Now().beat; }
  double Cursor() const { return mCursor; }  // where playing began, and returns to
  void Play();
  void Stop();
  // While a bar is counted in, it calls that off.
  void Toggle() {
    if (IsPlaying() || mModel.IsRecording()) {
      Stop();
    } else {
      Play();
    }
  }
  // While the song plays, it jumps there with the next bar.
  void MoveTo(double beat);
  int Moves() const { return mMoves; }  // how often somebody did that

  // Stopped, a region waits for the start. While the song plays, it takes over at the next bar; with a loop
  // it comes once, and the loop returns.
  void PlayRegion(int region);
  void LeaveRegions();  // the loop or the whole song plays again
  // By identity, 0 for none.
  uint32_t PlayingRegion() const { return mPlaying; }
  uint32_t WaitingRegion() const { return mWaiting; }
  int IndexOf(uint32_t region) const;  // -1 when it is gone

  // Loops these beats, or the whole song for none. To be called before the song itself gets the loop: when it
  // ends before the position, the jump into it waits for the next bar.
  void Loop(double start, double end);

  void BeginAnew();  // another song has come, and rests at its beginning
  void Tick();       // once a frame: follows what has happened

 private:
  void SendRange();

  SongModel& mModel;
  SongServices& mServices;
  double mCursor = 0;
  int mMoves = 0;
  uint32_t mPlaying = 0, mWaiting = 0;
  bool mWasPlaying = false;
};

}  // namespace editor
