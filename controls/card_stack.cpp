/*
 * Decides which cards are open, which of them are in sight, and who hears keys and files first.
 * mOpen holds the open cards with the front one last, and a card stays in it while it waits behind
 * another. Whatever changes mOpen calls Arrange afterwards, which hides and shows the cards to
 * match.
 */
#include "controls/card_stack.h"

#include <algorithm>

namespace controls {

void CardStack::Add(CardId id, Card& card, const Rules& rules) {
  mEntries[static_cast<size_t>(id)] = {&card, rules};
  mAdded.push_back(id);
  // The card's own close box goes through the stack too, so mOpen stays right and OnClose is
  // called.
  card.mClose = [this, id] { Close(id); };
}

void CardStack::Open(CardId id, int subject) {
  if (!Has(id)) return;
  Close(At(id).rules.closes);
  const bool hasChanged = BringToFront(id);
  // Called even if the card was in front already, since the subject may be another one.
  At(id).card->OnOpen(subject);
  if (hasChanged && onChange) onChange();
}

void CardStack::Close(CardId id) {
  if (std::find(mOpen.begin(), mOpen.end(), id) == mOpen.end()) return;
  Card& card = *At(id).card;
  // Edits end while the card is still listed and shown. A waiting card had its edits finished when
  // Arrange hid it.
  if (!card.IsHidden()) card.FinishEdits();
  std::erase(mOpen, id);
  card.mWaits = false;
  card.Hide(true);
  card.OnClose();
  Arrange();
  if (onChange) onChange();
}

void CardStack::Close(uint32_t cards) {
  for (int i = 0; i < static_cast<int>(CardId::kNone); ++i) {
    // Bit i stands for the card with id i: 5 closes the cards 0 and 2.
    if (cards >> i & 1) Close(static_cast<CardId>(i));
  }
}

void CardStack::Toggle(CardId id) {
  if (IsOpen(id)) return Close(id);
  if (!Has(id) || !At(id).card->IsWaiting()) return Open(id);
  // A waiting card only comes back to the front. OnOpen isn't called, so it gets no new subject.
  if (BringToFront(id) && onChange) onChange();
}

bool CardStack::BringToFront(CardId id) {
  std::erase(mOpen, id);
  mOpen.push_back(id);
  return Arrange();
}

bool CardStack::Arrange() {
  bool hasChanged = false;
  CardSize largest = CardSize::kStrip;  // in front of the next one
  // A copy, so that a card that changes mOpen from FinishEdits or Hide can't upset the loop.
  const std::vector<CardId> open = mOpen;
  for (auto id = open.rbegin(); id != open.rend(); ++id) {
    Card& card = *At(*id).card;
    const CardSize size = At(*id).rules.size;
    // From front to back, a card waits if one before it is at least as large. Of two equal ones
    // the rear waits; a larger one behind a smaller stays in sight, and strips never wait.
    const bool waits = size != CardSize::kStrip && size <= largest;
    largest = std::max(largest, size);
    if (card.IsHidden() == waits) continue;
    if (waits) card.FinishEdits();
    card.mWaits = waits;
    card.Hide(waits);
    hasChanged = true;
  }
  return hasChanged;
}

bool CardStack::SilencesKeys() const {
  return std::any_of(mOpen.begin(), mOpen.end(), [this](CardId id) {
    return IsOpen(id) && (At(id).rules.silencesKeys || At(id).card->SilencesKeys());
  });
}

// The front one comes first, and Escape closes it. What lies below a veil hears nothing.
bool CardStack::OnKey(const IKeyPress& key) {
  const std::vector<CardId> open = mOpen;
  for (auto id = open.rbegin(); id != open.rend(); ++id) {
    // A card may have been closed by an earlier one in this loop, so each is tested again.
    if (!IsOpen(*id)) continue;
    if (At(*id).card->OnKey(key)) return true;
    if (key.VK == kVK_ESCAPE) return Close(*id), true;
    if (At(*id).rules.size == CardSize::kVeil) return false;
  }
  return false;
}

bool CardStack::TakeFile(const std::string& path) {
  const std::vector<CardId> open = mOpen;
  for (auto id = open.rbegin(); id != open.rend(); ++id) {
    if (IsOpen(*id) && At(*id).card->TakeFile(path)) return true;
  }
  // No open card wanted it, so the others are asked in the order they were added. The first taker
  // has the file before it is opened.
  for (const CardId id : mAdded) {
    if (IsOpen(id) || !At(id).card->TakeFile(path)) continue;
    Open(id);
    return true;
  }
  return false;
}

void CardStack::FinishEdits() {
  for (const CardId id : mAdded) {
    if (IsOpen(id)) At(id).card->FinishEdits();
  }
}

}  // namespace controls
