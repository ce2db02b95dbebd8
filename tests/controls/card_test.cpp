/*
 * Seven cards share one place in a simulated window, and a CardStack decides which are seen, which
 * wait and which get the keys. The cards record what the stack tells them: subjects from OnOpen,
 * calls of FinishEdits, and a yes to one wanted key. Seen reads the outcome from their hidden
 * flags, in the fixed order of its list and not in the order of the stack.
 */
#include <gtest/gtest.h>

#include <vector>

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
    host.Open(&macros, &song, &routing, &pedals, &films, &settings, &about);
    for (TestCard* card : {&macros, &song, &routing, &pedals, &films, &settings, &about}) {
      card->Place({0, 0, 400, 300});
      card->Hide(true);
    }
    cards.Add(CardId::kMacros, macros, {CardSize::kStrip});
    cards.Add(CardId::kSong, song, {.closes = Bits({CardId::kRouting})});
    cards.Add(CardId::kRouting, routing, {.closes = Bits({CardId::kSong})});
    cards.Add(CardId::kPedals, pedals, {});
    cards.Add(CardId::kFilms, films, {CardSize::kPanel});
    cards.Add(CardId::kSettings, settings, {CardSize::kVeil, true});
    cards.Add(CardId::kAbout, about, {CardSize::kVeil, true});
  }
  std::vector<const TestCard*> Seen() const {
    std::vector<const TestCard*> seen;
    for (const TestCard* card : {&macros, &song, &routing, &pedals, &films, &settings, &about}) {
      if (!card->IsHidden()) seen.push_back(card);
    }
    return seen;
  }
  using Cards = std::vector<const TestCard*>;

  // Declared before the cards, whose initialisers use it; members are initialised in this order.
  TestHost host;
  TestCard &macros = *new TestCard(host), &song = *new TestCard(host), &routing = *new TestCard(host),
           &pedals = *new TestCard(host), &films = *new TestCard(host), &settings = *new TestCard(host),
           &about = *new TestCard(host);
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

TEST_F(CardTest, TheLastOneIsInFrontAndWhatItHidesWaits) {
  cards.Open(CardId::kMacros);
  cards.Open(CardId::kSettings);
  // Settings stays open but waits behind the films, while the macro strip remains in sight.
  cards.Open(CardId::kFilms);
  EXPECT_EQ(Seen(), (Cards{&macros, &films}));
  cards.Open(CardId::kPedals, 3);
  EXPECT_EQ(Seen(), (Cards{&macros, &pedals}));
  EXPECT_EQ(films.finished, 1) << "what was in the hand is let go";
  cards.Open(CardId::kAbout);
  EXPECT_EQ(Seen(), (Cards{&macros, &pedals, &about}));
  // Settings has waited since the films opened, so this toggle raises it without a second OnOpen,
  // and About waits in turn. The next toggle finds it in front and closes it, which lets About
  // return.
  cards.Toggle(CardId::kSettings);  // its button brings it to the front, as it was left
  EXPECT_EQ(Seen(), (Cards{&macros, &pedals, &settings}));
  EXPECT_EQ(settings.subjects.size(), 1);
  cards.Toggle(CardId::kSettings);
  EXPECT_EQ(Seen(), (Cards{&macros, &pedals, &about}));
  cards.Close(CardId::kFilms);  // also while it waits
  EXPECT_FALSE(films.IsWaiting());
  cards.Close(CardId::kAbout);
  cards.Close(CardId::kPedals);
  EXPECT_EQ(Seen(), (Cards{&macros}));
  EXPECT_EQ(pedals.subjects, (std::vector<int>{3}));
}

TEST_F(CardTest, KeysGoToTheForemostAndEscapeClosesIt) {
  settings.wanted = 'S';
  cards.Open(CardId::kSettings);
  EXPECT_TRUE(cards.SilencesKeys());
  cards.Open(CardId::kSong);
  song.wanted = 'A';
  EXPECT_FALSE(cards.SilencesKeys()) << "nobody sees why";
  // Settings would take this key, but it waits behind the song and is not asked.
  EXPECT_FALSE(cards.OnKey({'S'}));
  EXPECT_TRUE(cards.OnKey({'A'}));
  EXPECT_TRUE(cards.OnKey({kVK_ESCAPE}));
  EXPECT_EQ(Seen(), (Cards{&settings}));
  EXPECT_TRUE(cards.SilencesKeys());
  EXPECT_TRUE(cards.OnKey({kVK_ESCAPE}));
  EXPECT_FALSE(cards.SilencesKeys());
  EXPECT_FALSE(cards.OnKey({kVK_ESCAPE}));
}

TEST_F(CardTest, AVeilKeepsKeysFromWhatLiesInTheDark) {
  song.wanted = 'A';
  cards.Open(CardId::kSong);
  cards.Open(CardId::kFilms);
  EXPECT_TRUE(cards.OnKey({'A'})) << "it is seen beside the films";
  cards.Open(CardId::kSettings);
  EXPECT_FALSE(cards.OnKey({'A'}));
  // The song would take Escape too, and OnKey would answer true either way. What is seen
  // afterwards proves that the key closed the settings.
  song.wanted = kVK_ESCAPE;
  EXPECT_TRUE(cards.OnKey({kVK_ESCAPE}));
  EXPECT_EQ(Seen(), (Cards{&song, &films}));
}

TEST_F(CardTest, ItsBoxClosesIt) {
  cards.Open(CardId::kSong);
  // The cards are 400 wide from 0, so this is 17 in from the top right corner.
  host.Window().Click(400 - 17, 17);
  EXPECT_FALSE(cards.IsOpen(CardId::kSong));
}

}  // namespace
}  // namespace controls
