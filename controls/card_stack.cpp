#include "controls/card_stack.h"

#include <algorithm>

namespace controls {

void CardStack::Add(CardId id, Card& card, const Rules& rules) {
  mEntries[static_cast<size_t>(id)] = {&card, rules};
  mOrder.push_back(id);
  card.mClose = [this, id] { Close(id); };
}

void CardStack::Open(CardId id, int subject) {
  if (!Has(id)) return;
  Card& card = *At(id).card;
  Close(At(id).rules.closes);
  const bool comes = card.IsHidden();
  if (comes) card.Hide(false);
  card.OnOpen(subject);
  if (comes && onChange) onChange();
}

void CardStack::Close(CardId id) {
  if (!IsOpen(id)) return;
  Card& card = *At(id).card;
  card.FinishEdits();
  card.Hide(true);
  card.OnClose();
  if (onChange) onChange();
}

void CardStack::Close(uint32_t cards) {
  for (int i = 0; i < static_cast<int>(CardId::kNone); ++i) {
    if (cards >> i & 1) Close(static_cast<CardId>(i));
  }
}

bool CardStack::SilencesKeys() const {
  return std::any_of(mOrder.begin(), mOrder.end(), [this](CardId id) {
    return IsOpen(id) && (At(id).rules.silencesKeys || At(id).card->SilencesKeys());
  });
}

bool CardStack::OnKey(const IKeyPress& key) {
  for (auto id = mOrder.rbegin(); id != mOrder.rend(); ++id) {
    if (IsOpen(*id) && At(*id).card->OnKey(key)) return true;
  }
  if (key.VK != kVK_ESCAPE) return false;
  const auto top = std::find_if(mOrder.rbegin(), mOrder.rend(), [this](CardId id) { return IsOpen(id); });
  if (top == mOrder.rend()) return false;
  Close(*top);
  return true;
}

bool CardStack::TakeFile(const std::string& path) {
  for (const bool isOpen : {true, false}) {
    for (auto id = mOrder.rbegin(); id != mOrder.rend(); ++id) {
      if (IsOpen(*id) != isOpen || !At(*id).card->TakeFile(path)) continue;
      if (!isOpen) Open(*id);
      return true;
    }
  }
  return false;
}

void CardStack::FinishEdits() {
  for (const CardId id : mOrder) {
    if (IsOpen(id)) At(id).card->FinishEdits();
  }
}

}  // namespace controls
