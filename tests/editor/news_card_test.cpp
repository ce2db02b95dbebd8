/*
 * Plays a server's news and version answers to the whole editor window and checks what appears on
 * it. The fixture sets the server's address in the environment before it makes the window, so that
 * order has to stay. Tests wait with Until, which runs idle ticks and window time, and then judge
 * by the control under one point or by pixels of the picture.
 */
#include <gtest/gtest.h>

#include "controls/news/announcer_overlay.h"
#include "editor/open_window.h"
#include "support/news/web_server.h"

namespace editor {
namespace {

using namespace iplug::igraphics;

class NewsCard : public ::testing::Test {
 protected:
  NewsCard() {
    std::string lines;
    // The doubled backslashes put the escapes themselves into the JSON, whose strings may not hold
    // raw line breaks.
    for (int i = 0; i < 300; ++i) lines += "Line " + std::to_string(i) + "\\r\\n";
    server.Set("/news.json", WebServer::Page("{\"news\":\"" + lines + "\"}"));
    setenv("VELMORA_NEWS_SERVER", server.Address().c_str(), 1);
    open = std::make_unique<OpenVelmora>();
  }
  ~NewsCard() override {
    // The instrument goes while the variable and the server still stand.
    open.reset();
    unsetenv("VELMORA_NEWS_SERVER");
  }
  bool Until(const std::function<bool()>& holds) { return open->Until(holds); }
  IControl& Control(int tag) { return *open->Graphics().GetControlWithTag(tag); }
  // Null when something else lies on top at this point, so it tells both that the card is there
  // and that it is uncovered.
  controls::AnnouncerOverlay* Card() {
    return dynamic_cast<controls::AnnouncerOverlay*>(open->Graphics().GetMouseControl(870, 600, false));
  }

  WebServer server;
  std::unique_ptr<OpenVelmora> open;
};

TEST_F(NewsCard, TheDaysFirstStartShowsThemOnce) {
  EXPECT_EQ(Card(), nullptr) << "nothing has come yet";
  ASSERT_TRUE(Until([&] { return Card(); }));
  const auto text = [&] {
    open->Window().Advance(1);
    std::vector<uint32_t> pixels;
    for (int y = 500; y < 700; ++y) pixels.push_back(open->Graphics().Picture().At(556, y));
    return pixels;
  };
  const auto before = text();
  open->Window().Wheel(870, 600, -0.3f);
  EXPECT_FALSE(text() == before) << "300 lines scroll";
  open->Window().Key(iplug::kVK_ESCAPE);
  EXPECT_EQ(Card(), nullptr);
  for (int i = 0; i < 30; ++i) open->velmora.IdleTick();
  EXPECT_EQ(Card(), nullptr);
}

TEST_F(NewsCard, TheUpdateButtonTellsWhetherThereIsANewerVersion) {
  server.Set("/version.json", WebServer::Page(R"({"latest_version":"9.0.0"})"));
  const auto green = [&] {
    const IRECT box = Control(Tag::kUpdate).GetRECT();
    const int x = static_cast<int>(box.MidX()), y = static_cast<int>(box.T) + 5;
    // Takes the second lowest byte: 0x00C800 gives 0xC8, which is 200 and passes.
    return (open->Graphics().Picture().At(x, y) >> 8 & 0xFF) > 150;
  };
  ASSERT_TRUE(Until([&] { return Card(); }));  // the news would come over the button
  open->Window().Key(iplug::kVK_ESCAPE);
  EXPECT_FALSE(green());
  open->Window().Click(Control(Tag::kUpdate));
  EXPECT_TRUE(Until(green));
}

TEST_F(NewsCard, TheUpdateButtonSaysForAMomentThatThisIsTheNewest) {
  server.Set("/version.json", WebServer::Page(R"({"latest_version":"1.0.63"})"));
  const auto look = [&] {
    const IRECT box = Control(Tag::kUpdate).GetRECT();
    std::vector<uint32_t> pixels;
    for (int x = static_cast<int>(box.L); x < static_cast<int>(box.R); ++x)
      pixels.push_back(open->Graphics().Picture().At(x, static_cast<int>(box.MidY())));
    return pixels;
  };
  ASSERT_TRUE(Until([&] { return Card(); }));
  open->Window().Key(iplug::kVK_ESCAPE);
  open->Window().Advance(0.1);
  const auto before = look();
  open->Window().Click(Control(Tag::kUpdate));
  open->Window().MoveTo(5, 5);
  EXPECT_TRUE(Until([&] { return server.Heard().find("/version.json") != std::string::npos; }));
  // The look has to change first, or the next wait would hold at once.
  EXPECT_TRUE(Until([&] { return look() != before; }));
  EXPECT_TRUE(Until([&] { return look() == before; }));
}

}  // namespace
}  // namespace editor
