#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "support/news/fetch.h"

// Asks the maker's server for news and for the latest version. All that is taken from it is a text and three
// numbers, and it learns nothing about who asks. [UI thread]
class AnnouncerManager {
 public:
  struct Product {
    std::string version;                           // that runs, as "1.0.63"
    std::string versionMember = "latest_version";  // of the server's answer
    std::filesystem::path dataFolder;              // remembers the last check
    std::string server = NewsServer();             // empty for none: then nobody is asked
  };
  explicit AnnouncerManager(Product product) : mProduct(std::move(product)) {}

  // The build's own, or the one in VELMORA_NEWS_SERVER: "http://127.0.0.1:8080".
  static std::string NewsServer();

  // Each answers once: at once with false when it is refused, since the last one is still on its way or began
  // less than five seconds ago.
  void FetchNewsAsync(std::function<void(bool ok)> done);
  void CheckForUpdatesAsync(std::function<void(bool ok, bool available, const std::string& latest)> done);
  // To be called now and then; the answers come from here.
  void OnIdle();

  bool HasServer() const { return !mProduct.server.empty(); }
  bool IsNewsFetching() const { return mNews.fetch != nullptr; }
  bool IsNewsLoaded() const { return mIsNewsLoaded; }        // there is a text, and not why there is none
  const std::string& NewsText() const { return mNewsText; }  // or that; lines end with line feeds
  bool IsCheckingUpdates() const { return mVersion.fetch != nullptr; }
  bool IsUpdateAvailable() const { return mIsUpdateAvailable; }
  const std::string& LatestVersion() const { return mLatestVersion; }

  // As far as both have numbers: "1.0.63" is older than "1.1".
  static bool IsNewerVersion(const std::string& current, const std::string& latest);

 private:
  struct Request {
    std::unique_ptr<Fetch> fetch;  // while it is on its way
    double began = -1e9;           // seconds

    bool Begin(const std::string& server, const char* path);
  };
  bool TakeNews(const Fetch& answer);
  bool TakeVersion(const Fetch& answer);

  const Product mProduct;
  Request mNews, mVersion;
  std::function<void(bool)> mNewsDone;
  std::function<void(bool, bool, const std::string&)> mVersionDone;
  std::string mNewsText, mLatestVersion;
  bool mIsNewsLoaded = false, mIsUpdateAvailable = false;
};
