#include <gtest/gtest.h>

#include "controls/card_stack.h"
#include "controls/test_window.h"

namespace controls {
namespace {

struct TestCard : Card {
  explicit TestCard(Host& host) : Card(host, "Card") {}
  void OnOpen(int subject) override { subjects.push_back(subject); }
  void FinishEdits() override { ++finished; }
  bool OnKey(const IKeyPress& key) override { return key.VK == wanted; }
  std::vector<int> subjects;
  int finished = 0, wanted = -1;
};

struct CardTest : testing::Test {
  void SetUp() override {
    host.Open(&song, &routing, &settings);
    for (TestCard* card : {&song, &routing, &settings}) {
      card->Place({0, 0, 400, 300});
      card->Hide(true);
    }
    cards.Add(CardId::kSong, song, {false, Bits({CardId::kRouting})});
    cards.Add(CardId::kRouting, routing, {false, Bits({CardId::kSong})});
    cards.Add(CardId::kSettings, settings, {true});
  }
  TestHost host;
  TestCard &song = *new TestCard(host), &routing = *new TestCard(host), &settings = *new TestCard(host);
  CardStack cards;
};

TEST_F(CardTest, OpensForASubjectAndSendsThoseAwayThatItExcludes) {
  cards.Open(CardId::kRouting, 3);
  cards.Open(CardId::kRouting, 5);
  EXPECT_EQ(routing.subjects, (std::vector<int>{3, 5}));
  cards.Open(CardId::kSong);
  EXPECT_TRUE(cards.IsOpen(CardId::kSong));
  EXPECT_FALSE(cards.IsOpen(CardId::kRouting));
  EXPECT_EQ(routing.finished, 1);  // a hand in the middle of something lets go first
  EXPECT_FALSE(cards.Has(CardId::kNews));
  cards.Open(CardId::kNews);  // there is none
  EXPECT_FALSE(cards.IsOpen(CardId::kNews));
}

TEST_F(CardTest, KeysGoToTheTopmostAndEscapeClosesIt) {
  cards.Open(CardId::kSettings);
  cards.Open(CardId::kSong);  // lies below
  song.wanted = 'S';
  EXPECT_TRUE(cards.SilencesKeys());
  EXPECT_TRUE(cards.OnKey({'S'}));
  EXPECT_FALSE(cards.OnKey({'A'}));
  EXPECT_TRUE(cards.OnKey({kVK_ESCAPE}));
  EXPECT_FALSE(cards.IsOpen(CardId::kSettings));
  EXPECT_FALSE(cards.SilencesKeys());
  EXPECT_TRUE(cards.OnKey({kVK_ESCAPE}));
  EXPECT_FALSE(cards.OnKey({kVK_ESCAPE}));
}

TEST_F(CardTest, ItsBoxClosesIt) {
  cards.Open(CardId::kSong);
  host.Window().Click(400 - 17, 17);
  EXPECT_FALSE(cards.IsOpen(CardId::kSong));
}

}  // namespace
}  // namespace controls
