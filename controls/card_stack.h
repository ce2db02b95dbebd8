#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "controls/card.h"

namespace controls {

// The cards of both products. Buttons name them; a product has those that it adds to its stack.
enum class CardId : uint8_t {
  kWave,         // draws a wave
  kPicture,      // makes a sample of a picture
  kSample,       // its markers and loop
  kSlicer,       // cuts a sound or film
  kRouting,      // who feeds whom, and the pedals
  kSong,         // the sequencer
  kPedals,       // the board
  kMacros,       // below a small top panel
  kPerformance,  // a strip above the piano
  kSettings,
  kSpectrum,
  kFilms,
  kWheels,
  kLinks,  // all links as a list
  kAbout,
  kNews,
  kBigKeys,  // the keyboard for fingers
  kNone      // there never is one
};
constexpr uint32_t Bits(std::initializer_list<CardId> cards) {
  uint32_t bits = 0;
  for (const CardId card : cards) bits |= 1u << static_cast<int>(card);
  return bits;
}

// How much it covers. A card takes the place of those that are no larger, but strips stand beside the others.
// They are added in this order: strips, pages, panels, veils.
enum class CardSize : uint8_t {
  kStrip,
  kVeil,   // something small over the whole window, which is darker meanwhile
  kPanel,  // half the canvas
  kPage    // all of it
};

// Which cards there are, which of them are open, and what that means for the others and for the keys. The one
// that was opened last is in front. What it would hide waits, and is back as it was left once the one in
// front has gone. [UI thread]
class CardStack {
 public:
  struct Rules {
    CardSize size = CardSize::kPage;
    bool silencesKeys = false;  // piano and letters don't play while it is seen
    uint32_t closes = 0;        // those that go when it comes
  };

  void Add(CardId id, Card& card, const Rules& rules);

  bool Has(CardId id) const { return At(id).card; }
  bool IsOpen(CardId id) const { return Has(id) && !At(id).card->IsHidden(); }  // and seen
  Card* Find(CardId id) const { return At(id).card; }                           // null: there is none
  void Open(CardId id, int subject = -1);  // an open one hears of its new subject
  void Close(CardId id);                   // also one that waits
  void Toggle(CardId id);                  // one that waits comes to the front
  void Close(uint32_t cards);              // as Bits gives them

  bool SilencesKeys() const;
  // The foremost card is asked first. True: one of them has taken it.
  bool OnKey(const IKeyPress& key);
  bool TakeFile(const std::string& path);  // likewise, and those that aren't seen after them
  void FinishEdits();

  // After a card has come or gone.
  std::function<void()> onChange;

 private:
  struct Entry {
    Card* card = nullptr;
    Rules rules;
  };
  const Entry& At(CardId id) const { return mEntries[static_cast<size_t>(id)]; }
  bool BringToFront(CardId id);  // true: others are seen now
  bool Arrange();                // likewise

  std::array<Entry, static_cast<size_t>(CardId::kNone) + 1> mEntries;
  std::vector<CardId> mAdded;
  std::vector<CardId> mOpen;  // with those that wait; the last one is in front
};

}  // namespace controls
