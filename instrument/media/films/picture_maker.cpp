/*
 * Moves the decoder by one picture, works out the grid numbers it covers, and converts it if it
 * has arrived or the store wants it.
 */
#include "instrument/media/films/picture_maker.h"

#include <algorithm>

PictureMaker::Result PictureMaker::StepTo(int64_t number) {
  using Step = FilmDecoder::Step;
  Result result{mDecoder.StepTo(mGrid.Latest(number), mStore.Direction() < 0), {}, nullptr};
  if (result.step == Step::Failed) return result;
  // A picture between two grid numbers gets last = first - 1, which Wants refuses.
  result.span = {mGrid.FirstFrom(mDecoder.Begin()), mGrid.FirstFrom(mDecoder.End()) - 1};
  const bool arrived = result.step == Step::Arrived;
  if (!arrived && !mStore.Wants(result.span)) return result;
  std::shared_ptr<VelmoraVideoMedia::Frame> frame = mStore.NewFrame();
  frame->time = std::max(0.0, mDecoder.Begin());
  if (mConverter.Convert(mDecoder.Picture(), *frame)) {
    mStore.Keep(result.span, frame);
    if (arrived) result.picture = std::move(frame);
  } else if (arrived) {
    result.step = Step::Failed;
  }
  return result;
}
