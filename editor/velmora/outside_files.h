#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/graphics/graphics.h"
#include "support/news/picture_download.h"

class Velmora;

namespace editor {

class FetchSign;
class SharedImportOscChooserControl;
struct Services;

// Files and links that come from outside: dropped on the window, or opened with this program. Each goes where
// it belongs: presets to the others, a song to the sequencer, and what sounds or is seen to an oscillator.
// [UI thread]
class OutsideFiles {
 public:
  // `page` gives what a browser says of the link that was dropped last; null: nothing does.
  OutsideFiles(Velmora& velmora, iplug::igraphics::IGraphics& graphics, const Services& services,
               std::function<std::string()> page);
  ~OutsideFiles();

  void AttachChooser();  // above the cards

  // Only the first one that can be used is taken.
  void Drop(const std::vector<std::string>& paths, float x, float y);
  // They come one after the other: each may have a question.
  void Open(const std::string& path) { mWaiting.push_back(path); }
  void OnIdle();

 private:
  enum class Kind { kNothing, kSong, kPreset, kMedia };
  static Kind KindOf(const std::string& path);
  struct Place {
    float x = -1, y = -1;  // -1: nowhere in particular
  };
  bool Take(const std::string& path, const Place& place);
  void TakeMedia(const std::string& path, const Place& place);
  void FetchPicture(const std::string& address, const Place& place);

  Velmora& mVelmora;
  iplug::igraphics::IGraphics& mGraphics;
  const Services& mServices;
  const std::function<std::string()> mPage;
  SharedImportOscChooserControl* mChooser = nullptr;
  FetchSign* mSign = nullptr;
  std::deque<std::string> mWaiting;
  std::deque<std::string> mMedia;  // until no card makes a sample any more
  struct Download {
    std::unique_ptr<PictureDownload> picture;
    Place place;
    bool isTaken = false;
  };
  std::vector<Download> mDownloads;  // their files live as long: whoever wants to keep one copies it
};

bool IsLink(const std::string& text);  // to something on the web
// The address in a file that stands for a link; empty when there is none.
std::string LinkInFile(const std::string& path);

}  // namespace editor
