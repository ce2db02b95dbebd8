#include "editor/velmora/velmora_host.h"

#include "editor/canvas/scroll_control.h"
#include "instrument/core/velmora.h"

namespace editor {

std::vector<int> VelmoraHost::Siblings(int param) const {
  // Those of a block, one block after the other, and those that lie elsewhere.
  struct Family {
    int first, size;
  };
  constexpr Family kFamilies[] = {{0, BlockParam::kCount}, {GlobalParam::kArpRandom, 4}};
  std::vector<int> siblings;
  for (const Family& family : kFamilies) {
    const int at = param - family.first;
    if (at < 0 || at >= family.size * kNumBlocks) continue;
    for (int b = 0; b < kNumBlocks; ++b) {
      const int sibling = family.first + b * family.size + at % family.size;
      if (sibling != param) siblings.push_back(sibling);
    }
  }
  return siblings;
}

const std::vector<Link>& VelmoraHost::LinksTo(int) const {
  static const std::vector<Link> kNone;
  return kNone;
}

double VelmoraHost::LiveValue(const LinkSource&, int) const {
  return 0;
}

bool VelmoraHost::IsOpenGround(float x, float y) const {
  return mCanvas && mCanvas->IsOpenGround(x, y);
}

void VelmoraHost::TurnWheel(float x, float y, const IMouseMod& mod, float d) {
  if (mCanvas) mCanvas->OnMouseWheel(x, y, mod, d);
}

void VelmoraHost::PanCanvas(float x, float y) {
  if (!mCanvas) return;
  mCanvas->OnMouseDown(x, y, {.L = true, .A = true});
  mCanvas->Graphics()->ReleaseMouseCapture();
}

void VelmoraHost::ToggleZoom(int group) {
  if (mCanvas) mCanvas->ToggleFocusGroup(group);
}

}  // namespace editor
