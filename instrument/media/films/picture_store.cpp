/*
 * Keeps pictures of a film in memory around the number being looked at and, given a folder, on
 * disk. Keep puts a picture into memory and on a waiting list, which StoreOne writes out one by
 * one; Find tries memory, the list and then the disk. One mutex guards everything that changes
 * here, but folder access happens outside it. The first failed write ends storing for good, while
 * reading goes on.
 */
#include "instrument/media/films/picture_store.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

// A 1920 x 1080 picture counts as 8,294,400 bytes. At least one fits in memory, however large, but
// the room for waiting may be 0; then Keep writes at once.
PictureStore::PictureStore(const FilmGrid& grid, int64_t step, int width, int height, int mostPictures,
                           std::unique_ptr<PreviewCache::Folder> folder)
    : mGrid(grid),
      mStep(step),
      mWidth(width),
      mHeight(height),
      mCapacity(std::clamp<int64_t>(kMemory / (int64_t{width} * height * 4), 1, mostPictures)),
      mMostWaiting(kWaiting / (int64_t{width} * height * 4)),
      mFolder(std::move(folder)),
      mCanStore(mFolder != nullptr) {}

void PictureStore::LookAt(int64_t number) {
  constexpr int64_t kLeap = 30;  // pictures; more than that doesn't tell a direction, as at the end of a loop
  const std::lock_guard lock(mMutex);
  const int64_t way = number - mNumber;
  // With a step of 2, moves of up to 60 numbers count. Longer ones and standing still leave the
  // direction as it was.
  if (way != 0 && std::abs(way) <= kLeap * mStep) mDirection = way > 0 ? 1 : -1;
  mNumber = number;
}

FilmSpan PictureStore::Around() const {
  const std::lock_guard lock(mMutex);
  return SpanAround(mNumber, mDirection, mGrid.Count(), mCapacity * mStep);
}

int PictureStore::Direction() const {
  const std::lock_guard lock(mMutex);
  return mDirection;
}

int64_t PictureStore::Number() const {
  const std::lock_guard lock(mMutex);
  return mNumber;
}

// The caller holds the lock, as for the next three methods.
PictureStore::Picture PictureStore::Lookup(int64_t number) const {
  const auto entry = FindEntry(number);
  return entry != mMemory.end() ? entry->second.picture : FindWaiting(number);
}

std::map<int64_t, PictureStore::Entry>::const_iterator PictureStore::FindEntry(int64_t number) const {
  // Entries are keyed by their first number. With 10 to 14 and 20 to 24, looking for 12 finds 20
  // and steps back to 10, which holds it; 17 steps back to 10 too, but lies past 14.
  auto entry = mMemory.upper_bound(number);
  return entry != mMemory.begin() && number <= (--entry)->second.last ? entry : mMemory.end();
}

PictureStore::Picture PictureStore::FindWaiting(int64_t number) const {
  for (const Waiting& waiting : mWaiting) {
    if (waiting.span.Holds(number)) return waiting.picture;
  }
  return nullptr;
}

bool PictureStore::HasRoomToWait() const {
  return mCanStore && static_cast<int64_t>(mWaiting.size()) < mMostWaiting;
}

PictureStore::Picture PictureStore::FindInMemory(int64_t number) const {
  const std::lock_guard lock(mMutex);
  return Lookup(number);
}

PictureStore::Picture PictureStore::Find(int64_t number) {
  if (Picture picture = FindInMemory(number)) return picture;
  const std::shared_ptr<Frame> frame = NewFrame();
  if (!mFolder || !mFolder->Read(number, mWidth, mHeight, *frame)) return nullptr;
  frame->time = mGrid.SecondsOf(number);
  // For this number alone, since Read doesn't tell which others share the picture.
  Remember({number, number}, frame);
  return frame;
}

// Returns the numbers that are on disk, or on their way there, with this one. A picture that is
// only in memory is put on the waiting list if there is room.
FilmSpan PictureStore::Secure(int64_t number) {
  if (mFolder && mFolder->Has(number)) return {number, number};
  const std::lock_guard lock(mMutex);
  for (const Waiting& waiting : mWaiting) {
    if (waiting.span.Holds(number)) return waiting.span;
  }
  const auto entry = FindEntry(number);
  if (entry == mMemory.end() || !HasRoomToWait()) return {};
  mWaiting.push_back({{entry->first, entry->second.last}, entry->second.picture});
  return mWaiting.back().span;
}

bool PictureStore::Wants(FilmSpan span) const {
  if (span.first > span.last) return false;
  {
    const std::lock_guard lock(mMutex);
    if (Lookup(span.first)) return false;
    const FilmSpan near = SpanAround(mNumber, mDirection, mGrid.Count(), mCapacity * mStep);
    // True when the two spans overlap anywhere. Pictures farther away are wanted only for the
    // disk.
    if (span.first <= near.last && near.first <= span.last) return true;
    if (!mCanStore) return false;
  }
  // There is a folder here: mCanStore starts true only with one.
  return !mFolder->Has(span.first);
}

void PictureStore::Keep(FilmSpan span, Picture picture) {
  Remember(span, picture);
  {
    const std::lock_guard lock(mMutex);
    if (!mCanStore) return;
    if (HasRoomToWait()) {
      mWaiting.push_back({span, std::move(picture)});
      return;
    }
  }
  // The background gets no time. To decode it again would take longer than this.
  if (!mFolder->Write(span, *picture)) StopStoring();
}

// What lies farthest from the viewer's surroundings goes.
void PictureStore::Remember(FilmSpan span, Picture picture) {
  // Declared before the lock and therefore destroyed after it is released.
  std::vector<Picture> gone;  // freed without the lock
  const std::lock_guard lock(mMutex);
  const auto forget = [&](std::map<int64_t, Entry>::iterator entry) {
    gone.push_back(std::move(entry->second.picture));
    return mMemory.erase(entry);
  };
  // Drops entries that lie wholly inside the new span, such as a lone 12 when 10 to 14 arrives.
  for (auto inside = mMemory.lower_bound(span.first);
       inside != mMemory.end() && inside->second.last <= span.last;)
    inside = forget(inside);
  mMemory[span.first] = {span.last, std::move(picture)};
  const FilmSpan near = SpanAround(mNumber, mDirection, mGrid.Count(), mCapacity * mStep);
  while (static_cast<int64_t>(mMemory.size()) > mCapacity) {
    const auto last = std::prev(mMemory.end());
    // With surroundings of 100 to 200, a first entry ending at 60 is 40 away and a last one
    // starting at 230 is 30 away, so the first goes. The picture just added can be the one to go.
    forget(near.first - mMemory.begin()->second.last > last->first - near.last ? mMemory.begin() : last);
  }
}

// False means that nothing was waiting. After a failed write it is still true, and the next call
// finds the list empty.
bool PictureStore::StoreOne() {
  Waiting next;
  {
    const std::lock_guard lock(mMutex);
    if (mWaiting.empty()) return false;
    next = mWaiting.front();  // can be found until it is on the disk
  }
  if (!mFolder->Write(next.span, *next.picture)) {
    StopStoring();
    return true;
  }
  const std::lock_guard lock(mMutex);
  // Others add only at the back, so the front is still the picture just written, unless
  // StopStoring has emptied the list meanwhile. This holds with one caller at a time.
  if (!mWaiting.empty()) mWaiting.pop_front();
  return true;
}

void PictureStore::StopStoring() {
  std::deque<Waiting> gone;  // freed without the lock
  const std::lock_guard lock(mMutex);
  mCanStore = false;
  gone.swap(mWaiting);
}

bool PictureStore::CanStore() const {
  const std::lock_guard lock(mMutex);
  return mCanStore;
}
