#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "support/news/fetch.h"

// A picture that was dropped from a web page, on its way into a temporary file. [UI thread]
class PictureDownload {
 public:
  static constexpr int64_t kMostBytes = int64_t{64} << 20;

  explicit PictureDownload(const std::string& address, int seconds = 30);
  ~PictureDownload();  // gives up what hasn't come, and removes the file: who wants to keep it copies it

  // To be asked now and then, until it is true.
  bool HasEnded();
  // Then: the file, with the ending that its content asks for, or why there is none.
  const std::filesystem::path& File() const { return mFile; }
  const std::string& Error() const { return mError; }

 private:
  void Take();

  std::unique_ptr<Fetch> mFetch;
  std::filesystem::path mFolder, mFile;
  std::string mError;
};

// "png", "jpg", "heic", "heif" or "svg"; empty for anything else.
std::string PictureKind(const std::string& bytes);

// Browsers often hand over a link to the page and the picture's own address only as HTML. Gives that one, as
// seen from the link, or the link itself.
std::string PictureAddress(const std::string& link, const std::string& html);
