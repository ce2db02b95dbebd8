/*
 * Declares the song editor's file services, with sound loads on a worker and one offline render at
 * a time. Finished work waits here until Follow hands it to its callback.
 */
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "editor/song/file_services.h"
#include "support/worker_queue.h"

class Velmora;

namespace editor {

class VelmoraFiles final : public FileServices {
 public:
  explicit VelmoraFiles(Velmora& velmora) : mVelmora(velmora) {}
  ~VelmoraFiles() override { mWorker.Discard(); }

  SampleLibrary Samples() const override;
  void FetchSound(const std::string& path, bool fromElsewhere, Then then) override;
  void Follow() override;

  bool IsRenderRunning() const override;
  float RenderProgress() const override;
  bool StartOfflineRender(double start, double end, const std::string& path, Done done,
                          RenderKind kind) override;
  void CancelOfflineRender() override;
  std::string RenderFolder() const override;

 private:
  // Shared by the list and the worker's job. Until isReady is true the sound belongs to the
  // worker, and after that to Follow.
  struct Fetched {
    std::atomic<bool> isReady{false};
    Sound sound;
    Then then;
  };
  Sound Read(const std::string& path, bool fromElsewhere) const;  // on the worker

  Velmora& mVelmora;
  std::vector<std::shared_ptr<Fetched>> mFetched;
  Done mRendered;  // of the render that runs
  std::shared_ptr<std::atomic<bool>> mIsComplete;
  // Declared last so that it is destroyed first, while the members its jobs use still stand.
  WorkerQueue mWorker{"clip files"};
};

}  // namespace editor
