/*
 * Starts and ends recordings of the output. mRecording is the one the user sees running, while the
 * player holds the one that gets the sound.
 */
#include <mutex>
#include <utility>

#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/output_recorder.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/velmora.h"

// One that was stopped stays with the player: it waits for the end of the voice.
void Velmora::ToggleRecording() {
  if (mRecording) {
    // Without a running stream nobody calls Write any more, so Stop would wait for a voice in
    // vain.
    Change([recording = std::exchange(mRecording, nullptr), isHeard = IsStreamRunning()] {
      isHeard ? recording->Stop() : recording->End();
    });
    return;
  }
  mRecording = mRecorder->Begin(SampleRate(), InputDelay());
  Change([this, recording = mRecording]() mutable {
    // The one before may still wait for its voice. It gets no more frames from here on.
    std::swap(Song().Player().recording, recording);
    if (recording) recording->End();
  });
}

double Velmora::GetRecordingSeconds() const {
  return mRecording ? mRecording->Seconds() : -1;
}

std::string Velmora::TakeSavedRecording() {
  return mRecorder->TakeSaved().string();
}

void Velmora::FinishRecordings() {
  Song().Mic().Finish();
  if (!mRecording) {
    // End mustn't meet a Write.
    const std::lock_guard lock(mStateLock);
    if (const auto& last = Song().Player().recording) last->End();
  }
  mRecorder->Finish();
}
