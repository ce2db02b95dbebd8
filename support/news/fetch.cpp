/*
 * Hands a wish to the helper program in a memory file and, once that has ended, reads back its
 * answer: four bytes of state, then the body.
 */
#include "support/news/fetch.h"

#include <sys/mman.h>
#include <unistd.h>

#include <utility>

#include "support/news/fetch/address.h"

Fetch::Fetch(const FetchWish& wish) {
  if (!IsWebAddress(wish.address)) return;
  const std::string text = std::to_string(wish.seconds) + " " + std::to_string(wish.mostBytes) + "\n" +
                           wish.accept + "\n" + wish.agent + "\n" + wish.address + "\n";
  const int input = memfd_create("wish", MFD_CLOEXEC);
  if (input < 0) return;
  // pwrite leaves the file's position at 0, where the helper starts to read.
  if (pwrite(input, text.data(), text.size(), 0) == static_cast<ssize_t>(text.size()))
    mIsAsked = mProgram.Start(input);
  close(input);
}

bool Fetch::HasEnded() {
  if (!mProgram.HasEnded()) return false;
  // The answer is read once, however often this is asked afterwards.
  if (std::exchange(mIsAsked, false)) ReadAnswer();
  return true;
}

void Fetch::ReadAnswer() {
  int32_t state = kFetchFailed;
  if (!mProgram.ReadAnswer(0, &state, sizeof(state))) return;
  std::string body(mProgram.AnswerSize() - sizeof(state), '\0');
  if (!mProgram.ReadAnswer(sizeof(state), body.data(), body.size())) return;
  mState = state;
  // States of zero and below are no server's answer, so the body stays empty.
  if (state > 0) mBody = std::move(body);
}
