/*
 * Reads the sound on a worker and sets mHasEnded last, so whoever sees it finds sound and error
 * complete.
 */
#include "editor/samples/sound_reading.h"

#include "support/decoding/decode_audio.h"

namespace editor {

SoundReading::SoundReading(const std::string& path) {
  mWorker.Post(
      [this, path] {
        mSound = LoadSampleBuffer(path, KeepChannels::Stereo, &mError, &mProgress);
        mHasEnded = true;
      },
      mStop.get_token());
}

}  // namespace editor
