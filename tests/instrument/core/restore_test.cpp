#include <gtest/gtest.h>

#include "instrument/core/saved_sound.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "player/instrument_player.h"
#include "support/temporary_folder.h"

using iplug::IByteChunk;

namespace {

TEST(Restore, GivesAnotherInstrumentTheSameSound) {
  const auto first = MakePlug({}), second = MakePlug({});
  first->PutSound(RandomSound(1).Make());
  const IByteChunk chunk = Saved(*first);
  EXPECT_EQ(second->UnserializeState(chunk, 0), chunk.Size());
  EXPECT_EQ(Difference(Saved(*second), chunk), -1);
}

}  // namespace
