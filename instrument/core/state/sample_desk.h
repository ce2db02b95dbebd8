#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "instrument/numbers/blocks.h"

class SampleCache;
class SampleFinder;
class SampleShelf;
class Velmora;
struct ImageSampleParameters;
struct LoadedSample;
struct SampleBuffer;
struct SampleSource;
struct SoundRecord;
namespace velmora_seq {
struct Project;
}

// The samples of the blocks, with the films and pictures that belong to them. Blocks count from 0; one that
// doesn't exist changes nothing. Unless a line says otherwise, operations belong to the UI thread.
class SampleDesk {
 public:
  explicit SampleDesk(Velmora& velmora);
  ~SampleDesk();

  bool LoadSampleFile(int block, const std::string& path);
  void ClearSampleFile(int block);
  // A block's sample with its decoded file (state/loaded_sample.h), so that it can be put back as it was.
  LoadedSample GetSample(int block) const;
  void ChangeSample(int block, LoadedSample sample);
  // Decodes a file as blocks play it. While somebody keeps it, LoadSampleFile needn't wait. [any thread]
  std::shared_ptr<const SampleBuffer> DecodeSampleFile(const std::string& path, std::string* problem) const;
  // Blocks that played them play nothing then. What can't be deleted stays, and the user is told.
  bool DeleteSampleFiles(const std::vector<std::string>& paths);
  std::shared_ptr<const SampleBuffer> LoadSampleBufferFromFile(const std::string& path);  // any thread
  // A file that can be played for a stored path, if need be a namesake; else the path as it was.
  std::string ResolveSampleFilePath(const std::string& storedPath) const;

  SampleShelf& Shelf() { return *mShelf; }  // all there are

  bool HasSampleVideo(int block) const;
  bool HasSampleImage(int block) const;
  // The film or picture that belongs to a sample; false when there is none.
  bool ResolveVideoForSample(const std::string& samplePath, std::string& videoPath, double& start,
                             double& end) const;
  bool ResolveImageForSample(const std::string& samplePath, std::string& imagePath,
                             ImageSampleParameters* parameters) const;
  bool HasAssociatedVideo(const std::string& samplePath) const;
  bool HasAssociatedImage(const std::string& samplePath) const;
  // With copyToLibrary it stays even when the original goes.
  bool AttachVideoToSample(int block, const std::string& videoPath, double start, double end,
                           bool copyToLibrary, bool openOverlay);
  bool AttachImageToSample(int block, const std::string& imagePath, const ImageSampleParameters* parameters,
                           bool copyToLibrary, bool reopenEditor);
  void ReEditImageSample(int block);  // asks the editor to open the block's picture
  void ClearSampleVideo(int block);
  void ClearSampleImage(int block);

  // For whole sounds and undo: what a stored source stands for, and putting it in place as part of an edit.
  LoadedSample ReadSample(const SampleSource& source) const;
  std::vector<LoadedSample> ReadSamples(const SoundRecord& sound) const;
  // Where the files of a sound lie today.
  static std::array<SampleSource, kNumBlocks> FindSources(const SoundRecord& sound, SampleFinder& finder);
  void TellMissing(const std::vector<LoadedSample>& samples, const velmora_seq::Project& song);
  void PutSample(int block, LoadedSample sample);

 private:
  std::shared_ptr<const SampleBuffer> SampleOfFile(const std::string& path) const;
  void Complete(LoadedSample& sample, SampleFinder& finder) const;
  std::string TakeMedia(const std::string& path, bool copy, const char* folder, const char* stem);

  Velmora& mVelmora;
  const std::unique_ptr<SampleCache> mCache;
  const std::unique_ptr<SampleShelf> mShelf;
};
