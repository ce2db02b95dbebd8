/*
 * Runs two independent requests, one for news and one for the version. An ask that Begin refuses
 * is answered at once; otherwise its callback waits until OnIdle finds the fetch ended, takes over
 * what the JSON holds and calls back. The results stay in the members for the getters until the
 * next answer. A member of the JSON is checked to be there and to be text before it is read.
 */
#include "support/news/announcer_manager.h"

#include <array>
#include <cctype>
#include <cstdlib>
#include <ctime>
#include <nlohmann/json.hpp>
#include <optional>
#include <utility>

#include "support/files.h"
#include "support/steady_clock.h"

namespace {

constexpr double kPause = 4.5;  // seconds from one request to the next

using Version = std::array<int, 3>;

// Missing parts count as 0; nothing without any number.
std::optional<Version> ReadVersion(const std::string& text) {
  constexpr int kMost = 1'000'000;
  Version version{};
  const char* at = text.c_str();
  for (size_t part = 0; part < version.size(); ++part) {
    if (!std::isdigit(static_cast<unsigned char>(*at))) {
      if (part == 0) return std::nullopt;
      break;
    }
    // Capped after each digit, so that the next step stays near ten million and a long row of
    // digits can't overflow the int.
    for (; std::isdigit(static_cast<unsigned char>(*at)); ++at)
      version[part] = std::min(version[part] * 10 + (*at - '0'), kMost);
    // "1.2-beta" ends at the dash and gives 1.2.0.
    if (*at++ != '.') break;
  }
  return version;
}

std::string TextOf(const Version& version) {
  return std::to_string(version[0]) + "." + std::to_string(version[1]) + "." + std::to_string(version[2]);
}

}  // namespace

std::string AnnouncerManager::NewsServer() {
  const char* own = std::getenv("VELMORA_NEWS_SERVER");
  return own ? own : VELMORA_BUILD_NEWS_SERVER;
}

bool AnnouncerManager::IsNewerVersion(const std::string& current, const std::string& latest) {
  const auto now = ReadVersion(current), last = ReadVersion(latest);
  // Arrays compare part by part from the left, as numbers: 1.10.0 is newer than 1.9.0, which a
  // comparison of texts would turn round. Without a number on either side nothing is newer.
  return now && last && *last > *now;
}

bool AnnouncerManager::Request::Begin(const std::string& server, const char* path) {
  const double now = SteadySeconds();
  // The pause counts from the start of the last request, however that ended. The first one passes
  // because `began` starts far in the past.
  if (server.empty() || fetch || now - began < kPause) return false;
  began = now;
  fetch = std::make_unique<Fetch>(FetchWish{.address = server + path, .accept = "application/json"});
  return true;
}

void AnnouncerManager::FetchNewsAsync(std::function<void(bool)> done) {
  if (!mNews.Begin(mProduct.server, "/news.json")) return done(false);
  // Begin refuses while a fetch is there, so no callback that still waits is overwritten.
  mNewsDone = std::move(done);
}

void AnnouncerManager::CheckForUpdatesAsync(std::function<void(bool, bool, const std::string&)> done) {
  if (!mVersion.Begin(mProduct.server, "/version.json"))
    return done(false, mIsUpdateAvailable, mLatestVersion);
  mVersionDone = std::move(done);
}

// Whoever gets an answer may ask again at once.
void AnnouncerManager::OnIdle() {
  if (mNews.fetch && mNews.fetch->HasEnded()) {
    // Fetch and callback are both taken out of their members before the call. A callback that asks
    // again may fill them anew, and clearing them afterwards would throw the new request away.
    const auto answer = std::move(mNews.fetch);
    mIsNewsLoaded = TakeNews(*answer);
    std::exchange(mNewsDone, nullptr)(mIsNewsLoaded);
  }
  if (mVersion.fetch && mVersion.fetch->HasEnded()) {
    const auto answer = std::move(mVersion.fetch);
    const bool ok = TakeVersion(*answer);
    std::exchange(mVersionDone, nullptr)(ok, mIsUpdateAvailable, mLatestVersion);
  }
}

bool AnnouncerManager::TakeNews(const Fetch& answer) {
  constexpr int kOk = 200;
  // With false for exceptions, broken JSON gives a discarded value, which is no object. Reading a
  // member of a const value requires that it exists, hence contains() first.
  const auto json = nlohmann::json::parse(answer.Body(), nullptr, false);
  const bool hasNews = json.is_object() && json.contains("news");
  const bool isText = hasNews && json["news"].is_string();
  if (answer.State() == kFetchTooLarge) {
    mNewsText = "Invalid response format from news server.";
  } else if (answer.State() != kOk) {
    mNewsText = "Could not connect to news server.";
  } else if (json.is_discarded() || (hasNews && !isText)) {
    mNewsText = "Failed to parse news data.";
  } else if (!hasNews) {
    mNewsText = "Invalid response format from news server.";
  } else {
    mNewsText = json["news"].get<std::string>();
    std::erase(mNewsText, '\r');
  }
  return answer.State() == kOk && isText;
}

bool AnnouncerManager::TakeVersion(const Fetch& answer) {
  constexpr int kOk = 200;
  // Emptied first, so that a failed check doesn't go on showing the result of an earlier one.
  mLatestVersion.clear();
  mIsUpdateAvailable = false;
  const auto json = nlohmann::json::parse(answer.Body(), nullptr, false);
  if (answer.State() != kOk || !json.is_object() || !json.contains(mProduct.versionMember)) return false;
  const nlohmann::json& member = json[mProduct.versionMember];
  if (!member.is_string()) return false;
  const auto version = ReadVersion(member.get<std::string>());
  // Only the numbers are kept and written out anew. Text without a leading number leaves this
  // empty, and then no update is available, though the check itself counts as done.
  mLatestVersion = version ? TextOf(*version) : "";
  mIsUpdateAvailable = IsNewerVersion(mProduct.version, mLatestVersion);
  WriteFile(mProduct.dataFolder / "last_update_check.dat", std::to_string(std::time(nullptr)));
  return true;
}
