#pragma once

#include <string>
#include <vector>

#include "support/sample_library.h"

namespace blocks {

// Samples to choose from, and their files. [UI thread]
class SampleServices {
 public:
  virtual ~SampleServices() = default;

  // --- The choice. Files are read in the background.
  virtual SampleLibrary Samples() const = 0;
  // While a menu is open its samples can be tried: the newest one sounds as soon as it is read.
  virtual void BeginTrial(int block) = 0;
  virtual void TrySample(const std::string& path) = 0;
  virtual void PutSampleBack() = 0;  // that from before the trial
  virtual void EndTrial() = 0;       // with that one
  // Ends the trial too. True when the sample sounds already. Otherwise it comes later, as an edit of its own.
  virtual bool TakeSample(int block, const std::string& path) = 0;
  virtual void ForgetChoice(int block) = 0;  // one that is still to come

  // --- Files. Whatever fails is told to the user.
  virtual void ImportSample(int block, const std::string& path) = 0;  // from anywhere
  virtual void ExportSample(const std::string& path) = 0;
  virtual void ExportAllSamples() = 0;
  virtual std::vector<std::string> SamplesIn(const std::string& folder) const = 0;
  // Whether films that were cut for them go too.
  virtual bool HaveOwnFilms(const std::vector<std::string>& samples) const = 0;
  virtual bool AreInSong(const std::vector<std::string>& samples) const { return false; }  // or one of them
  virtual void DeleteSamples(const std::vector<std::string>& paths) = 0;
};

}  // namespace blocks
