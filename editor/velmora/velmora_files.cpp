/*
 * Loads sounds on a worker, runs offline renders and names the folder they go to. Neither result
 * is delivered by itself: Follow has to be called again and again, and it runs the callbacks on
 * the thread that calls it.
 */
#include "editor/velmora/velmora_files.h"

#include <cmath>

#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/velmora.h"
#include "support/kept_copy.h"
#include "support/sample_buffer.h"

namespace editor {

// --- Sounds

SampleLibrary VelmoraFiles::Samples() const {
  return mVelmora.Samples().Shelf().List();
}

FileServices::Sound VelmoraFiles::Read(const std::string& path, bool fromElsewhere) const {
  Sound sound{path, "", 0};
  // The slash at the end keeps a neighbour from matching: with a root of /a/Velmora, a file in
  // /a/Velmora2 is not counted as kept.
  const bool isKept = path.starts_with(mVelmora.mFolders->root.string() + "/");
  // Without a copy it plays from where it is.
  if (fromElsewhere && !isKept)
    sound.path = KeepCopy(path, mVelmora.mFolders->userSamples).value_or(path).string();
  const auto buffer = mVelmora.Song().GetAudioTrackSampleBuffer(sound.path);
  // A rate of zero counts as unreadable too, and never reaches the division.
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
    // Set last, as Follow reads the sound once it sees this flag.
    fetched->isReady = true;
  });
}

void VelmoraFiles::Follow() {
  // Only the front is looked at, so callbacks run in the order of the requests, and a finished
  // load waits behind an unfinished one.
  while (!mFetched.empty() && mFetched.front()->isReady) {
    const auto fetched = mFetched.front();
    // Taken off the list before the callback, which may fetch another sound and so change the
    // list.
    mFetched.erase(mFetched.begin());
    fetched->then(fetched->sound);
  }
  if (!mRendered || IsRenderRunning()) return;
  // Emptied before the call, so that an end is told once and the callback may start the next
  // render.
  const Done done = std::exchange(mRendered, nullptr);
  const OfflineRender& render = *mVelmora.GetOfflineRender();
  const double gain = render.Gain();
  // The gain is passed on as its inverse and in decibels: a gain of 2 gives 0.5 and about 6.02.
  done({*mIsComplete, render.Error(), 1 / gain, 20 * std::log10(gain)});
}

// --- Renders

bool VelmoraFiles::IsRenderRunning() const {
  return mVelmora.GetOfflineRender() && mVelmora.GetOfflineRender()->IsRunning();
}
float VelmoraFiles::RenderProgress() const {
  return mVelmora.GetOfflineRender() ? mVelmora.GetOfflineRender()->Progress() : 0;
}

bool VelmoraFiles::StartOfflineRender(double start, double end, const std::string& path, Done done,
                                      RenderKind kind) {
  // A second start is turned away before it could replace the callback of the render that runs.
  if (IsRenderRunning()) return false;
  mRendered = std::move(done);
  // Each render gets a flag of its own, which its callback shares, so a late call from an earlier
  // render cannot touch the new one.
  mIsComplete = std::make_shared<std::atomic<bool>>(false);
  mVelmora.StartOfflineRender(
      static_cast<float>(start), static_cast<float>(end), path, {},
      [isComplete = mIsComplete](bool on) { *isComplete = on; }, kind == RenderKind::kFilm,
      kind == RenderKind::kTrack);
  return true;
}
void VelmoraFiles::CancelOfflineRender() {
  // The callback stays in place, so Follow still reports the end of a cancelled render.
  mVelmora.CancelOfflineRender(false);
}

std::string VelmoraFiles::RenderFolder() const {
  std::string name = mVelmora.GetRenderPresetName();
  // Control characters and those that Windows bars from file names become underscores, then dots
  // and spaces at the end are dropped: "Pad: A/B. " becomes "Pad_ A_B". The cast keeps bytes above
  // 127 from counting as negative, and so as control characters.
  for (char& c : name) {
    if (static_cast<unsigned char>(c) < ' ' ||
        std::string_view("<>:\"/\\|?*").find(c) != std::string_view::npos)
      c = '_';
  }
  while (!name.empty() && (name.back() == '.' || name.back() == ' ')) name.pop_back();
  return (mVelmora.mFolders->root / "Render" / (name.empty() ? "Default" : name)).string();
}

}  // namespace editor
