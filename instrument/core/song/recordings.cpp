#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/output_recorder.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/velmora.h"

void Velmora::ToggleRecording() {
  const auto swap = [this](std::shared_ptr<OutputRecording> recording) {
    Change([this, recording = std::move(recording)]() mutable {
      std::swap(Song().Player().recording, recording);
      if (recording) recording->End();
    });
  };
  mRecording = mRecording ? nullptr : mRecorder->Begin(SampleRate());
  swap(mRecording);
}

double Velmora::GetRecordingSeconds() const {
  return mRecording ? mRecording->Seconds() : -1;
}

std::string Velmora::TakeSavedRecording() {
  return mRecorder->TakeSaved().filename().string();
}

void Velmora::FinishRecordings() {
  Song().Mic().Finish();
  mRecorder->Finish();
}
