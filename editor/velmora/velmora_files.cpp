#include "editor/velmora/velmora_files.h"

#include "instrument/core/desks/song_desk.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/sample_buffer.h"

namespace editor {

namespace {

namespace fs = std::filesystem;

bool HaveSameContent(const fs::path& a, const fs::path& b) {
  constexpr size_t kPiece = 1 << 16;
  InputFile files[2];
  if (!files[0].Open(a) || !files[1].Open(b) || files[0].Size() != files[1].Size()) return false;
  std::string pieces[2] = {std::string(kPiece, 0), std::string(kPiece, 0)};
  for (uint64_t at = 0; at < files[0].Size(); at += kPiece) {
    int64_t read[2];
    for (int i = 0; i < 2; ++i) read[i] = files[i].ReadAt(at, pieces[i].data(), kPiece);
    if (read[0] <= 0 || read[0] != read[1] || pieces[0] != pieces[1]) return false;
  }
  return true;
}

// The path of a copy in the folder: one that is there already, or a new one.
std::string KeepIn(const fs::path& folder, const fs::path& file) {
  std::error_code error;
  const fs::path copy = FreePath(folder / file.filename(), [&](const fs::path& path) {
    return fs::exists(path, error) && !HaveSameContent(path, file);
  });
  // Without one it plays from where it is.
  return fs::exists(copy, error) || CopyFile(file, copy) ? copy.string() : file.string();
}

}  // namespace

void VelmoraFiles::SetMidiSeqTempo(double bpm) {
  mVelmora.Song().SetMidiSeqTempo(bpm);
}
void VelmoraFiles::SetMidiSeqTimeSignature(int numerator, int denominator) {
  mVelmora.Song().SetMidiSeqTimeSignature(numerator, denominator);
}

// --- Sounds

SampleLibrary VelmoraFiles::Samples() const {
  return ListSamples(*mVelmora.mFolders);
}

FileServices::Sound VelmoraFiles::Read(const std::string& path, bool fromElsewhere) const {
  Sound sound{path, "", 0};
  const bool isKept = path.starts_with(mVelmora.mFolders->root.string() + "/");
  if (fromElsewhere && !isKept) sound.path = KeepIn(mVelmora.mFolders->userSamples, path);
  const auto buffer = mVelmora.Song().GetAudioTrackSampleBuffer(sound.path);
  if (buffer && buffer->sampleRate > 0)
    sound.seconds = buffer->frameCount / buffer->sampleRate;
  else
    sound.problem = "The file can't be read as a sound.";
  return sound;
}

void VelmoraFiles::FetchSound(const std::string& path, bool fromElsewhere, Then then) {
  const auto fetched = std::make_shared<Fetched>();
  fetched->then = std::move(then);
  mFetched.push_back(fetched);
  mWorker.Post([this, path, fromElsewhere, fetched] {
    fetched->sound = Read(path, fromElsewhere);
    fetched->isReady = true;
  });
}

void VelmoraFiles::Follow() {
  while (!mFetched.empty() && mFetched.front()->isReady) {
    const auto fetched = mFetched.front();
    mFetched.erase(mFetched.begin());
    fetched->then(fetched->sound);
  }
  if (!mRendered || IsRenderRunning()) return;
  const Done done = std::exchange(mRendered, nullptr);
  const OfflineRender& render = *mVelmora.GetOfflineRender();
  // The song's own sound goes through "Master Vol" again.
  const double master = mVelmora.GetParam(GlobalParam::kMasterVolume)->Value();
  done({*mIsComplete, render.Error(), master > 0 ? render.Peak() / master : 1});
}

// --- Renders

bool VelmoraFiles::IsRenderRunning() const {
  return mVelmora.GetOfflineRender() && mVelmora.GetOfflineRender()->IsRunning();
}
float VelmoraFiles::RenderProgress() const {
  return mVelmora.GetOfflineRender() ? mVelmora.GetOfflineRender()->Progress() : 0;
}

bool VelmoraFiles::StartOfflineRender(double start, double end, const std::string& path, Done done) {
  if (IsRenderRunning()) return false;
  mRendered = std::move(done);
  mIsComplete = std::make_shared<std::atomic<bool>>(false);
  mVelmora.StartOfflineRender(
      static_cast<float>(start), static_cast<float>(end), path, {},
      [isComplete = mIsComplete](bool on) { *isComplete = on; }, false);
  return true;
}
void VelmoraFiles::CancelOfflineRender() {
  mVelmora.CancelOfflineRender(false);
}

std::string VelmoraFiles::RenderFolder() const {
  std::string name = mVelmora.GetRenderPresetName();
  for (char& c : name) {
    if (static_cast<unsigned char>(c) < ' ' ||
        std::string_view("<>:\"/\\|?*").find(c) != std::string_view::npos)
      c = '_';
  }
  while (!name.empty() && (name.back() == '.' || name.back() == ' ')) name.pop_back();
  return (mVelmora.mFolders->root / "Render" / (name.empty() ? "Default" : name)).string();
}

}  // namespace editor
