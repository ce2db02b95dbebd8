#pragma once

#include "instrument/media/pictures/note_kernels.h"
#include "instrument/media/pictures/sound_source.h"

// One sine for each enabled note, as loud as the picture where the note lies.
class NoteSource : public SoundSource {
 public:
  explicit NoteSource(const SoundPlan& plan);
  bool HasNotes() const { return !mNotes.empty(); }
  bool Work(std::vector<float>& samples) override;

 private:
  struct Note {
    double frequency;
    double row;
  };
  void ReadLevels(int note);
  void EvenOutColumns();
  void Render(float* samples, int start, int end);

  const SoundPlan mPlan;
  std::vector<Note> mNotes;
  int mReady = 0;     // notes whose levels are there
  int mPosition = 0;  // the next frame
  size_t mStride = 0;
  std::vector<float> mLevels;  // of all notes, column by column
  std::vector<float> mRow;
  std::vector<WaveState> mWaves;
};
