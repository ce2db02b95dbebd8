/*
 * Tests how two instances that share a folder find each other: the first one listens, a later one
 * passes on its words, and the place becomes free when the first ends. Both sides live in one
 * process here, so HandOver runs on a second thread while the test's own thread polls Take.
 */
#include "support/one_instance.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <future>
#include <optional>
#include <thread>

namespace {

constexpr int kPatience = 120'000;  // milliseconds: this machine may stand still for longer than people wait

TEST(OneInstance, ALaterOneHandsOverWhatItWasStartedWith) {
  std::string name = (std::filesystem::temp_directory_path() / "velmora-one-XXXXXX").string();
  // With 120 more letters the path no longer fits into the 108 bytes that Linux gives a socket
  // address, yet the instances must still meet.
  const std::filesystem::path folder = std::filesystem::path(mkdtemp(name.data())) / std::string(120, 'x');
  std::optional<OneInstance> later;
  {
    OneInstance first(folder);
    ASSERT_TRUE(first.IsFirst());
    EXPECT_FALSE(first.Take());
    OneInstance second(folder);
    ASSERT_FALSE(second.IsFirst());
    const std::vector<std::string> words{"/home/a b/Kick.wav", "", "/tmp/ü.fxp"};
    // HandOver waits for an answer that comes only through Take, so calling it on this thread
    // would block until the time is up.
    auto done = std::async(std::launch::async, [&] { return second.HandOver(words, kPatience); });
    std::optional<std::vector<std::string>> heard;
    while (!(heard = first.Take())) std::this_thread::yield();
    EXPECT_EQ(*heard, words);
    EXPECT_TRUE(done.get());
    EXPECT_FALSE(second.HandOver({"a"}, 50)) << "it doesn't answer";
    // Made while first still lives and kept beyond the block, it shows that IsFirst can turn true
    // later on the same object.
    later.emplace(folder);
    EXPECT_FALSE(later->IsFirst());
  }
  EXPECT_TRUE(later->IsFirst()) << "the others have ended";
  later.reset();
  std::filesystem::remove_all(name);
}

TEST(OneInstance, SomebodyWhoSaysNothingHoldsUpNobody) {
  std::string name = (std::filesystem::temp_directory_path() / "velmora-one-XXXXXX").string();
  const std::filesystem::path folder = mkdtemp(name.data());
  {
    OneInstance first(folder);
    // This one connects before the second instance does and sends nothing, so its silence mustn't
    // keep the words behind it from getting through.
    const int silent = socket(AF_UNIX, SOCK_STREAM, 0);
    sockaddr_un door{AF_UNIX, {}};
    std::strcpy(door.sun_path, (folder / "running.socket").c_str());
    ASSERT_EQ(connect(silent, reinterpret_cast<sockaddr*>(&door), sizeof door), 0);
    OneInstance second(folder);
    auto done = std::async(std::launch::async, [&] { return second.HandOver({"a"}, kPatience); });
    while (done.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) first.Take();
    EXPECT_TRUE(done.get());
    close(silent);
  }
  std::filesystem::remove_all(folder);
}

}  // namespace
