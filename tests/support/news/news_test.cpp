/*
 * Runs the announcer and the picture download against a small web server in the same process.
 * Requests end in the background: the Announcing tests call OnIdle until the callback has come,
 * the Downloading tests poll HasEnded. mClock moves the announcer past its pause between requests
 * without waiting, while the download tests measure real time. The last two tests need no server,
 * as they only look at bytes and addresses.
 */
#include <gtest/gtest.h>

#include "support/files.h"
#include "support/news/announcer_manager.h"
#include "support/news/picture_download.h"
#include "support/news/web_server.h"
#include "support/steady_clock.h"
#include "support/temporary_folder.h"

namespace {

template <class Request>
void WaitFor(Request& request) {
  while (!request.HasEnded()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
}

class Announcing : public testing::Test {
 protected:
  AnnouncerManager::Product Product() {
    return {.version = "1.0.63", .dataFolder = mFolder / "data", .server = mServer.Address()};
  }
  // Also passes the pause between two requests.
  bool FetchNews(AnnouncerManager& announcer) {
    // Without this a second fetch in the same test would come too soon and be refused.
    mClock.Advance(5);
    // -1 means no answer yet. The callback writes to this local, so the function must not return
    // before it has run.
    int answer = -1;
    announcer.FetchNewsAsync([&](bool ok) { answer = ok; });
    while (answer < 0) Rest(announcer);
    return answer == 1;
  }
  bool Check(AnnouncerManager& announcer) {
    mClock.Advance(5);
    int answer = -1;
    announcer.CheckForUpdatesAsync([&](bool ok, bool available, const std::string& latest) {
      answer = ok;
      // The callback and the getters have to tell the same story at the moment of the call.
      EXPECT_EQ(available, announcer.IsUpdateAvailable());
      EXPECT_EQ(latest, announcer.LatestVersion());
    });
    while (answer < 0) Rest(announcer);
    return answer == 1;
  }
  static void Rest(AnnouncerManager& announcer) {
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    announcer.OnIdle();
  }

  TestClock mClock;
  TemporaryFolder mFolder;
  WebServer mServer;
};

TEST_F(Announcing, NewsArriveOrTheTextSaysWhyNot) {
  AnnouncerManager announcer(Product());
  mServer.Set("/news.json", WebServer::Page(R"({"news": "One\r\n\r\nTwo"})"));
  EXPECT_TRUE(FetchNews(announcer));
  EXPECT_EQ(announcer.NewsText(), "One\n\nTwo");
  EXPECT_TRUE(announcer.IsNewsLoaded());
  // Errors of transport or status give the first sentence, even when the body of a 500 is good
  // JSON. Text that isn't JSON, nests too deeply or has news of the wrong type gives the second.
  // JSON without news gives the third, and so does a huge blank body.
  const struct {
    WebServer::Answer answer;
    const char* text;
  } cases[] = {{WebServer::Page("{}", 404), "Could not connect to news server."},
               {WebServer::Page(R"({"news": "late"})", 500), "Could not connect to news server."},
               {{"\x01\x02"}, "Could not connect to news server."},
               {WebServer::Page("<html>"), "Failed to parse news data."},
               {WebServer::Page(R"({"news": 5})"), "Failed to parse news data."},
               {WebServer::Page(std::string(100000, '[')), "Failed to parse news data."},
               {WebServer::Page("[1]"), "Invalid response format from news server."},
               {WebServer::Page("{}"), "Invalid response format from news server."},
               {WebServer::Page(std::string(10'000'000, ' ')), "Invalid response format from news server."}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.answer.bytes.substr(0, 100));
    mServer.Set("/news.json", c.answer);
    EXPECT_FALSE(FetchNews(announcer));
    EXPECT_EQ(announcer.NewsText(), c.text);
    // The good fetch before had set this, so each failure has to take it back.
    EXPECT_FALSE(announcer.IsNewsLoaded()) << "whoever opens the panel asks again";
  }
  // Nothing about the user, the machine or the sound.
  const std::string heard = mServer.Heard();
  EXPECT_EQ(heard.substr(0, heard.find("\r\n\r\n")),
            "GET /news.json HTTP/1.1\r\nAccept: application/json\r\nConnection: close\r\nHost: " +
                mServer.Address().substr(7) + "\r\nUser-Agent: Velmora");
}

TEST_F(Announcing, ANewerVersionIsKnownAndNothingElseBelieved) {
  AnnouncerManager announcer(Product());
  // A version is reduced to its numbers and filled up to three, so "2<script>" becomes 2.0.0. A
  // text without numbers still counts as an answer, but offers nothing. A number instead of a text
  // is a failure.
  const struct {
    const char *body, *latest;
    bool ok, available;
  } cases[] = {{R"({"latest_version": "1.0.64"})", "1.0.64", true, true},
               {R"({"latest_version": "1.0.63"})", "1.0.63", true, false},
               {R"({"latest_version": "2<script>"})", "2.0.0", true, true},
               {R"({"latest_version": "new"})", "", true, false},
               {R"({"latest_version": 2})", "", false, false},
               {R"({"latest_fx_version": "2.0.0"})", "", false, false},
               {"", "", false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.body);
    mServer.Set("/version.json", WebServer::Page(c.body));
    // Removes the record of the previous case, so that the file found below can only come from
    // this check.
    std::filesystem::remove_all(mFolder / "data");
    EXPECT_EQ(Check(announcer), c.ok);
    EXPECT_EQ(announcer.LatestVersion(), c.latest);
    EXPECT_EQ(announcer.IsUpdateAvailable(), c.available);
    EXPECT_EQ(std::filesystem::exists(mFolder / "data/last_update_check.dat"), c.ok);
  }
  // Parts compare as numbers, so 63 is more than 9 although the text "1.0.9" sorts later. Missing
  // parts don't matter, and a number too long for an int must still count as newer.
  const struct {
    const char *current, *latest;
    bool newer;
  } versions[] = {{"1.0.63", "1.1.0", true}, {"1.0.63", "1.0.9", false}, {"1.0.63", "1.1", true},
                  {"2", "1.9.9", false},     {"1.0.63", "", false},      {"1.0.63", "999999999999999", true}};
  for (const auto& v : versions) EXPECT_EQ(AnnouncerManager::IsNewerVersion(v.current, v.latest), v.newer);
}

TEST_F(Announcing, ASecondRequestIsRefusedAndWithoutAServerNobodyIsAsked) {
  // An answer that never gets to its end, so the first request stays open for the whole block.
  mServer.Set("/news.json", {"HTTP/1.1 200 OK\r\n", 0, true});
  int refused = 0;
  const auto refuse = [&](bool ok) { refused += !ok; };
  {
    AnnouncerManager announcer(Product());
    // The announcer is destroyed while this request is open, and its callback must not run then or
    // later.
    announcer.FetchNewsAsync([](bool) { FAIL() << "nobody is there any more"; });
    EXPECT_TRUE(announcer.IsNewsFetching());
    announcer.FetchNewsAsync(refuse);
    // Rules out the pause between requests as the reason: the second refusal comes from the open
    // request alone.
    mClock.Advance(100);
    announcer.FetchNewsAsync(refuse);
    EXPECT_EQ(refused, 2);
    announcer.OnIdle();
  }
  AnnouncerManager alone({.server = ""});
  EXPECT_FALSE(alone.HasServer());
  alone.FetchNewsAsync(refuse);
  // The refusal comes at once, without OnIdle.
  EXPECT_EQ(refused, 3);
}

class Downloading : public testing::Test {
 protected:
  std::string ErrorOf(const std::string& address, int seconds = 30) {
    PictureDownload download(address, seconds);
    WaitFor(download);
    // A download that failed must not leave a file to use.
    EXPECT_TRUE(download.File().empty());
    return download.Error();
  }
  static constexpr const char* kPng = "\x89PNG\r\n\x1A\n";
  WebServer mServer;
};

TEST_F(Downloading, APictureLiesInAFileForAsLongAsItIsNeeded) {
  // The signature has 8 bytes, so this picture is exactly as large as allowed.
  const std::string picture = kPng + std::string(PictureDownload::kMostBytes - 8, 'x');
  mServer.Set("/sea%20side?size=2&x=a+b", WebServer::Page(picture));
  mServer.Set("/old", {"HTTP/1.1 302 Found\r\nLocation: " + mServer.Address("/sea%20side?size=2&x=a+b") +
                       "\r\nContent-Length: 0\r\n\r\n"});
  std::filesystem::path file;
  {
    // Leads through a redirect to an address with an escaped space and a query. The server only
    // knows "/old", so "#top" must not be sent.
    PictureDownload download(mServer.Address("/old#top"));
    WaitFor(download);
    file = download.File();
    ASSERT_EQ(download.Error(), "");
    EXPECT_EQ(file.extension(), ".png");
    std::string bytes;
    ASSERT_TRUE(ReadFile(file, 1 << 30, bytes));
    // Compared inside EXPECT_TRUE, as EXPECT_EQ would print both pictures of 64 MB when they
    // differ.
    EXPECT_TRUE(bytes == picture);
  }
  // The folder made for the file goes too, once the download is destroyed.
  EXPECT_FALSE(std::filesystem::exists(file.parent_path()));
}

TEST_F(Downloading, EachTroubleHasItsSentence) {
  EXPECT_EQ(ErrorOf("ftp://127.0.0.1/a.png"), "The dropped URL is not an HTTP or HTTPS image URL.");
  EXPECT_EQ(ErrorOf("file:///etc/passwd"), "The dropped URL is not an HTTP or HTTPS image URL.");
  // A line break inside the address would otherwise add a header line to the request.
  EXPECT_EQ(ErrorOf("http://127.0.0.1/\r\nHost: x"), "The dropped URL is not an HTTP or HTTPS image URL.");
  EXPECT_EQ(ErrorOf("http://127.0.0.1:1/a.png"), "The source image URL could not be downloaded.");
  EXPECT_EQ(ErrorOf(mServer.Address("/gone.png")), "The source image URL returned HTTP 404.");
  const char* wrong = "The source URL did not return a supported JPEG, PNG, HEIF, HEIC, or SVG image.";
  mServer.Set("/a", WebServer::Page("GIF89a......"));
  EXPECT_EQ(ErrorOf(mServer.Address("/a")), wrong);
  // A web page stays a web page even when it contains an svg element.
  mServer.Set("/a", WebServer::Page("<!DOCTYPE html><HTML><svg></svg>"));
  EXPECT_EQ(ErrorOf(mServer.Address("/a")), wrong);
  // One byte more than the largest picture allowed.
  mServer.Set("/a", WebServer::Page(kPng + std::string(PictureDownload::kMostBytes - 7, 'x')));
  EXPECT_EQ(ErrorOf(mServer.Address("/a")), "The source image is larger than the 64 MB import limit.");
  // Promises 1000 bytes and sends 8. The signature is right, so only the length shows that
  // something is lacking.
  mServer.Set("/a", {"HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\n" + std::string(kPng)});
  EXPECT_EQ(ErrorOf(mServer.Address("/a")), "The source image URL could not be downloaded.") << "half of it";
}

TEST_F(Downloading, AServerThatTakesItsTimeIsGivenUp) {
  WebServer::Answer slow = WebServer::Page(std::string(kPng) + std::string(1000, 'x'));
  slow.pause = 50;
  mServer.Set("/slow", slow);
  mServer.Set("/mute", {"", 0, true});
  // One server sends slowly, the other nothing. A limit on the whole time catches both, whereas a
  // limit on silence alone could miss the first.
  for (const char* path : {"/slow", "/mute"}) {
    const double start = SteadySeconds();
    EXPECT_EQ(ErrorOf(mServer.Address(path), 1), "The source image URL could not be downloaded.");
    // Shows that the time limit ended it and not an early error. The upper bound is wide, for busy
    // machines.
    EXPECT_GE(SteadySeconds() - start, 0.9);
    EXPECT_LT(SteadySeconds() - start, 25);
  }
  const double start = SteadySeconds();
  { PictureDownload nobodyWaits(mServer.Address("/mute")); }
  EXPECT_LT(SteadySeconds() - start, 25) << "usually a millisecond";
}

TEST_F(Downloading, AHeaderWithoutEndTakesNoMemory) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "Sanitizers need more memory than the downloader may have otherwise.";
#endif
  // Only 20 MB on the wire, 5 bytes for each line, but far more once every line is stored as a
  // header of its own.
  constexpr int kLines = 4'000'000, kPatience = 120;  // some hundred bytes each in memory
  std::string header = "HTTP/1.1 200 OK\r\n";
  for (int i = 0; i < kLines; ++i) header += "a:b\r\n";
  mServer.Set("/endless", {std::move(header), 0, true});
  const double start = SteadySeconds();
  EXPECT_EQ(ErrorOf(mServer.Address("/endless"), kPatience), "The source image URL could not be downloaded.");
  // Ending before the patience runs out shows that the amount of header stopped the download, not
  // the clock.
  EXPECT_LT(SteadySeconds() - start, kPatience) << "nobody waited for its end";
}

TEST_F(Downloading, AServerThatNobodyVouchesForIsNotBelieved) {
  const TemporaryFolder folder;
  const std::string command =
      "cd '" + folder.Path().string() +
      "' && openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=127.0.0.1 -addext "
      "subjectAltName=IP:127.0.0.1 "
      "-keyout key -out certificate 2>/dev/null && { exec openssl s_server -accept 127.0.0.1:0 "
      "-key key -cert certificate -www >port 2>&1 & echo $! >pid; }";
  ASSERT_EQ(std::system(command.c_str()), 0);
  std::string pid, port;
  // The file may be read while it is being written, so the loop also waits for the end of the
  // line. An empty text ends the test at the first condition, before back() is called.
  while (port.find("ACCEPT 127.0.0.1:") == std::string::npos || port.back() != '\n') {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    ReadFile(folder / "port", 1000, port);
  }
  port = port.substr(port.find("127.0.0.1:"));
  EXPECT_EQ(ErrorOf("https://" + port.substr(0, port.find('\n')) + "/"),
            "The source image URL could not be downloaded.");
  ASSERT_TRUE(ReadFile(folder / "pid", 100, pid));
  kill(std::stoi(pid), SIGKILL);
}

TEST(PictureKind, IsToldByTheFirstBytes) {
  EXPECT_EQ(PictureKind("\xFF\xD8\xFF\xE0"), "jpg");
  // The length is given because the text begins with zero bytes, where a plain literal would end.
  EXPECT_EQ(PictureKind(std::string("\0\0\0\x18", 4) + "ftypheix...."), "heic");
  EXPECT_EQ(PictureKind(std::string("\0\0\0\x18", 4) + "ftypmif1...."), "heif");
  // The same container with a brand for video, so the four letters after ftyp have to decide.
  EXPECT_EQ(PictureKind(std::string("\0\0\0\x18", 4) + "ftypisom...."), "");
  EXPECT_EQ(PictureKind("<?xml version=\"1.0\"?>\n<SVG xmlns="), "svg");
  EXPECT_EQ(PictureKind(""), "");
}

TEST(PictureAddress, IsTakenFromThePageWhenTheLinkLeadsThere) {
  const char* page = "https://a.org/b/page.html?x#y";
  // A link that ends like a picture is taken as it is, whatever the case of its ending or the
  // query after it. Otherwise the first img with a real src counts, not data-src or an alt that
  // reads "src". "//" takes the scheme of the page and "&amp;" becomes "&". A file address is
  // passed on unchanged, for PictureDownload to refuse. A tag that breaks off gives back the
  // page's own address.
  const struct {
    const char *link, *html, *address;
  } cases[] = {{"https://a.org/b.JPG?w=3", "<img src='c.png'>", "https://a.org/b.JPG?w=3"},
               {page, "", page},
               {page, "<p><IMG alt=\"src\" class=x SRC = \"//c.org/d?e&amp;f\">", "https://c.org/d?e&f"},
               {page, "<img data-src='no' src='../c.png'>", "https://a.org/b/../c.png"},
               {page, "<img src='/c.png'>", "https://a.org/c.png"},
               {page, "<img src='file:///etc/passwd'>", "file:///etc/passwd"},
               {"https://a.org", "<img src='c'>", "https://a.org/c"},
               {page, "<img", page},
               {page, "<img src='", page}};
  for (const auto& c : cases) EXPECT_EQ(PictureAddress(c.link, c.html), c.address) << c.html;
}

}  // namespace
