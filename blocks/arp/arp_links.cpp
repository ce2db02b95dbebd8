/*
 * Draws a numbered cell for each block and turns clicks on them into arpeggio links. The links
 * themselves live in the block services: a click changes them there, and IsDirty fetches them into
 * the copy that Paint draws from. Painting and hit testing share CellOf, so a cell is hit just
 * where it is drawn.
 */
#include "blocks/arp/arp_links.h"

#include "framework/graphics/faces.h"

namespace blocks {
namespace {

constexpr int kColumns = 4;
constexpr float kTitle = 30, kRow = 30, kCell = 26;

// Block 5 in a box 200 wide lies in column 1 of row 1: its left is 50 + 1.5, its top 30 + 30 and
// its width 47.
IRECT CellOf(const IRECT& box, int block) {
  const float width = box.W() / kColumns;
  const float left = box.L + width * static_cast<float>(block % kColumns),
              top = box.T + kTitle + kRow * static_cast<float>(block / kColumns);
  return IRECT::Sized(left + 1.5f, top, width - 3, kCell);
}

}  // namespace

int ArpLinkMatrixControl::CellAt(float x, float y) const {
  for (int block = 0; block < kNumBlocks; ++block) {
    if (CellOf(Box(), block).Contains(Unzoomed(x), Unzoomed(y))) return block;
  }
  return -1;
}

bool ArpLinkMatrixControl::IsDirty() {
  std::array<int, kNumBlocks> leaders{};
  for (int block = 0; block < kNumBlocks; ++block)
    leaders[static_cast<size_t>(block)] = mBlocks.ArpLeader(block);
  Update(mLeaders, leaders);
  return Control::IsDirty();
}

void ArpLinkMatrixControl::OnMouseDown(float x, float y, const IMouseMod&) {
  const int other = CellAt(x, y);
  // Only a block that plays its own arpeggio can take others along, and its own cell does nothing.
  if (other < 0 || other == mBlock || mBlocks.ArpLeader(mBlock) != mBlock) return;
  // A second click on a follower lets go of it, which -1 stands for.
  mBlocks.FollowArp(other, mBlocks.ArpLeader(other) == mBlock ? -1 : mBlock);
}

void ArpLinkMatrixControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Control::OnMouseOver(x, y, mod);
  Update(mHovered, mBlocks.ArpLeader(mBlock) == mBlock ? CellAt(x, y) : -1);
}

void ArpLinkMatrixControl::OnMouseOut() {
  Update(mHovered, -1);
  Control::OnMouseOut();
}

std::string ArpLinkMatrixControl::HintAt(float, float) const {
  if (const int leader = mBlocks.ArpLeader(mBlock); leader != mBlock) {
    const std::string its = "oscillator " + std::to_string(leader + 1);
    return "ARP Link: This is the arpeggio of " + its + ". To let go of it, click " +
           std::to_string(mBlock + 1) + " under ARP Link of " + its + ".";
  }
  return "ARP Link: Click a number to let that oscillator play this arpeggio on its own keys.";
}

void ArpLinkMatrixControl::Paint(IGraphics& g, const IRECT& box) {
  g.DrawText({18, {255, 200, 200, 200}, kBoldFont}, "ARP Link", {box.L, box.T, box.R, box.T + 25});
  for (int block = 0; block < kNumBlocks; ++block) {
    const int leader = mLeaders[static_cast<size_t>(block)];
    // A leader lights itself and its followers. A follower lights itself and its leader, but not
    // the leader's other followers.
    const bool lit = block == mBlock || leader == mBlock || mLeaders[static_cast<size_t>(mBlock)] == block;
    const IColor face = lit ? look::kFaceOn : look::kFace;
    DrawFace(g, CellOf(box, block), face, {.hovered = block == mHovered});
    g.DrawText({14, TextOnFace(face, COLOR_BLACK, false), kBoldFont}, std::to_string(block + 1),
               CellOf(box, block));
  }
}

}  // namespace blocks
