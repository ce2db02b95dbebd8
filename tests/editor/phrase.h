/*
 * Renders notes from a fresh instrument that has read the original's saved state, so whatever
 * saving loses is missing from the result. The original itself isn't played.
 */
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "instrument/core/velmora.h"

namespace editor {

// A phrase as it sounds when the sound is saved and opened again.
inline std::vector<double> Phrase(const Velmora& original) {
  iplug::IByteChunk saved;
  EXPECT_TRUE(original.SerializeState(saved));
  Velmora velmora{iplug::InstanceInfo{}};
  velmora.OnReset();
  EXPECT_GT(velmora.UnserializeState(saved, 0), 0);
  std::vector<double> sound, silence(512), left(512), right(512);
  double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
  for (int i = 0; i < 120; ++i) {
    if (i % 30 == 0) velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(50 + i / 10, 100));
    if (i % 30 == 20) velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(50 + i / 10));
    velmora.AppProcess(in, out, 512);
    // Only the left channel is kept: 120 blocks of 512 make 61440 samples.
    sound.insert(sound.end(), left.begin(), left.end());
  }
  return sound;
}

}  // namespace editor
