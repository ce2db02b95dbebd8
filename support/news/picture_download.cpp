/*
 * Brings a picture from the web into a temporary folder of its own, and finds the picture's
 * address in dropped HTML. HasEnded drives the download: when the fetch is over, Take sets either
 * the file or the error. The file's ending follows from its first bytes, as PictureKind reads
 * them, and not from the address. PictureAddress stands apart and needs no download.
 */
#include "support/news/picture_download.h"

#include <cstdlib>
#include <string_view>

#include "support/files.h"
#include "support/news/fetch/address.h"
#include "support/text.h"

namespace fs = std::filesystem;

PictureDownload::PictureDownload(const std::string& address, int seconds) {
  if (!IsWebAddress(address)) {
    mError = "The dropped URL is not an HTTP or HTTPS image URL.";
    return;
  }
  mFetch = std::make_unique<Fetch>(
      FetchWish{.address = address,
                .accept = "image/heic,image/heif,image/jpeg,image/png,image/svg+xml,image/*;q=0.8",
                .agent = "Mozilla/5.0 iPlug2-Image-Import/1.0",
                .mostBytes = kMostBytes,
                .seconds = seconds});
}

PictureDownload::~PictureDownload() {
  std::error_code error;
  if (!mFolder.empty()) fs::remove_all(mFolder, error);
}

bool PictureDownload::HasEnded() {
  // There is no fetch after a refused address, whose error is already set, nor once Take has run.
  if (!mFetch) return true;
  if (!mFetch->HasEnded()) return false;
  Take();
  mFetch = nullptr;
  return true;
}

void PictureDownload::Take() {
  const int state = mFetch->State();
  const std::string kind = PictureKind(mFetch->Body());
  if (state == kFetchTooLarge) {
    mError = "The source image is larger than the 64 MB import limit.";
  } else if (state == kFetchFailed) {
    mError = "The source image URL could not be downloaded.";
  } else if (state < 200 || state > 299) {
    mError = "The source image URL returned HTTP " + std::to_string(state) + ".";
  } else if (kind.empty()) {
    mError = "The source URL did not return a supported JPEG, PNG, HEIF, HEIC, or SVG image.";
  } else {
    std::error_code error;
    std::string folder = fs::temp_directory_path(error) / "velmora-drop-XXXXXX";
    // mkdtemp fills in the six X in place and makes the folder for this user alone. When it fails,
    // mFolder stays empty and the destructor has nothing to remove.
    if (!error && mkdtemp(folder.data())) mFolder = folder;
    const fs::path file = mFolder / ("iplug-image-drop-" + NewUuid() + "." + kind);
    // Without a folder the path would be a relative one and lead into the current directory, so
    // that is asked before writing.
    if (!mFolder.empty() && WriteFile(file, mFetch->Body())) {
      mFile = file;
    } else {
      mError = "The downloaded source image could not be staged locally.";
    }
  }
}

std::string PictureKind(const std::string& bytes) {
  using namespace std::string_view_literals;
  const std::string_view all = bytes;
  if (all.starts_with("\x89PNG\r\n\x1A\n"sv)) return "png";
  if (all.starts_with("\xFF\xD8\xFF"sv)) return "jpg";
  // HEIF starts with a box: four bytes of length, "ftyp", then the main brand in bytes 8 to 11.
  // Hence at least 12.
  if (all.size() >= 12 && all.substr(4, 4) == "ftyp"sv) {
    const std::string_view brand = all.substr(8, 4);
    for (const auto heic : {"heic"sv, "heix"sv, "hevc"sv, "hevx"sv, "heim"sv, "heis"sv})
      if (brand == heic) return "heic";
    if (brand == "mif1"sv || brand == "msf1"sv) return "heif";
  }
  constexpr size_t kLook = 8192;
  const std::string start = LowerAscii(all.substr(0, kLook));
  const size_t drawing = start.find("<svg"), page = start.find("<html");
  // SVG is text without a signature, and a declaration or comments may come before its element. A
  // web page can hold drawings too, but there "<html" comes first. Where that is missing, npos is
  // larger than any position.
  return drawing != std::string::npos && drawing < page ? "svg" : "";
}

namespace {

// What the first image element of a page names as its source; empty when there is none.
std::string SourceIn(const std::string& html) {
  constexpr std::string_view kBlank = " \t\r\n", kBefore = " \t\r\n\"'/";
  // Tags are searched in lower case, but the value is cut from the original, since case counts in
  // addresses. This relies on both having the same positions.
  const std::string lower = LowerAscii(html);
  for (size_t tag = lower.find("<img"); tag != std::string::npos; tag = lower.find("<img", tag + 1)) {
    const size_t end = std::min(lower.find('>', tag), lower.size());
    for (size_t at = lower.find("src", tag); at < end; at = lower.find("src", at + 1)) {
      const size_t equals = lower.find_first_not_of(kBlank, at + 3);
      // The name must stand alone: "data-src" fails at the dash before it, "srcset" at the letter
      // where the equals sign should be.
      if (kBefore.find(lower[at - 1]) == std::string_view::npos || equals >= end || lower[equals] != '=')
        continue;
      const size_t quote = lower.find_first_not_of(kBlank, equals + 1);
      // Values without quotes are passed over, and the search goes on.
      if (quote >= end || (html[quote] != '"' && html[quote] != '\'')) continue;
      const size_t close = html.find(html[quote], quote + 1);
      if (close != std::string::npos) return html.substr(quote + 1, close - quote - 1);
    }
  }
  return {};
}

}  // namespace

std::string PictureAddress(const std::string& link, const std::string& html) {
  const std::string path = LowerAscii(link.substr(0, link.find_first_of("?#")));
  // The query is left out here, so "a.png?w=200" counts as a picture, and the HTML isn't looked
  // at.
  for (const char* ending : {".jpeg", ".jpg", ".png", ".heif", ".heic", ".svg"})
    if (path.ends_with(ending)) return link;
  std::string source = SourceIn(html);
  // Goes on behind the new "&", so that "&amp;amp;" becomes "&amp;" and isn't decoded twice.
  for (size_t at = source.find("&amp;"); at != std::string::npos; at = source.find("&amp;", at + 1))
    source.replace(at, 5, "&");
  return source.empty() ? link : AddressFrom(link, source);
}
