/*
 * Puts the controls of the effect's layers on a scrolling canvas, from the same tables that
 * describe the instrument's blocks. Build makes each control once, hidden, and the canvas then
 * places those for which ShowsPage says yes. That answer rests on mIsShown and mPages, so both are
 * set before PlaceControls runs. OnIdle compares the pages now wanted with mPages and places anew
 * if they differ.
 */
#include "effect/editor/columns.h"

#include "blocks/layout/tables.h"
#include "controls/toggle.h"

namespace velmora_fx {
namespace {

using namespace blocks;
using blocks::Row;
using P = BlockParam;

constexpr int kFirstNote = 9;  // maps and tunings begin with A

// Along an edge of the canvas.
class Thumb final : public Control {
 public:
  using Ask = std::function<PluginScrollControl::Thumb()>;
  // The mouse passes through, as the thumb is only a picture of where the canvas stands.
  Thumb(Host& host, Ask ask) : Control(host, {}), mAsk(std::move(ask)) { SetIgnoreMouse(true); }
  bool IsDirty() override {
    // The thumb is fetched anew at each check, so nobody has to tell it that the canvas has
    // scrolled.
    Update(mShown, mAsk());
    return Control::IsDirty();
  }
  void Paint(IGraphics& g, const IRECT& box) override {
    g.FillRect(look::kWindow, box);
    if (!mShown.box.Empty())
      g.FillRoundRect(COLOR_WHITE.WithAlpha(mShown.lit ? 220 : 160), mShown.box.Inset(2), 4);
  }

 private:
  const Ask mAsk;
  PluginScrollControl::Thumb mShown;
};

// Where the effect has another word or fewer places.
Row OfEffect(const Row& row) {
  const auto face = [&row] {
    return IRECT{row.box.L, row.box.T, row.box.R - ToggleControl::kLamp, row.box.B};
  };
  // LFO parameters come in groups of ten, so the remainder finds the same switch in each LFO:
  // offsets kLfoRetrig, 10 + kLfoRetrig and so on.
  if (row.param >= P::kLfoFirst && row.param < P::kArpOn && (row.param - P::kLfoFirst) % 10 == P::kLfoRetrig)
    return Toggle(row.param, "Retrig", face()).On(row.page);
  constexpr float kEnd = 1602;  // below the steps of the arpeggiator
  Row result = row;
  result.box.B = std::min(result.box.B, kEnd);
  switch (row.param) {
    case P::kDFM:
      result.caption = "FM";
      return result;
    case P::kCrushMix:
      result.caption = "Gate";
      return result;
    case P::kArpRetrig:
      return Toggle(row.param, "Transp|Note", face());
    default:
      return result;
  }
}

// The effect's number for a parameter of a block, or negative if there is none. Notes are shifted,
// since keys count from C but the effect's tunings from A: key 0 becomes (0 + 12 - 9) % 12 = 3,
// and key 9 becomes 0.
int NumberOf(int block, int param) {
  const int key = param - P::kNoteTuning;
  if (key >= 0 && key < 12) param = P::kNoteTuning + (key + 12 - kFirstNote) % 12;
  return param < 0 ? -1 : kVelmoraFXParams.NumberOf(block, param);
}

}  // namespace

// mBlocks may call back into PlacePages before Build has made the canvas, which is why PlacePages
// tests for it.
LayerColumns::LayerColumns(VelmoraFX& plugin, Host& host, CardStack& cards)
    : mBlocks(plugin, [this] { PlacePages(); }),
      mWaves(plugin),
      mServices{.host = host, .cards = cards, .blocks = mBlocks, .waves = mWaves, .firstNote = kFirstNote} {}

void LayerColumns::Build(IGraphics& g) {
  mCanvas = new PluginScrollControl(mServices.host,
                                    [this](int block, Page page) { return ShowsPage(block, page); });
  for (int block = 0; block < kNumBlocks; ++block) {
    const float left = kFirstBlock + kBlockPitch * static_cast<float>(block);
    for (const SectionTable& table : BlockTables()) {
      for (const Row& its : table.rows) {
        // Rows whose parameter the effect lacks are left out. A negative parameter means a row
        // without one, and that stays.
        if (its.isExtra || (its.param >= 0 && NumberOf(block, its.param) < 0)) continue;
        const Row row = OfEffect(its);
        const IRECT box = row.box.Moved(left, 0);
        auto* control = static_cast<Control*>(
            row.make({row, mServices, block, table.section, NumberOf(block, row.param), box}));
        control->Hide(true);
        // Tags are spread over the blocks: a tag of 100 with a step of 1 gives 103 in block 3.
        // Without a tag it is -1.
        g.AttachControl(control, row.tag >= 0 ? row.tag + row.tagStep * block : -1);
        mCanvas->AddControl(*control, box, block, table.section, row.page);
      }
    }
  }
  const auto thumb = [&](Thumb::Ask ask) {
    mThumbs.push_back(g.AttachControl(new Thumb(mServices.host, std::move(ask))));
    mThumbs.back()->Hide(true);
    return static_cast<Control*>(mThumbs.back());
  };
  // C++ leaves open which of the two arguments is made first. The order within mThumbs doesn't
  // matter, as Show treats them alike.
  mCanvas->SetTabs(thumb([this] { return mCanvas->BlockThumbShown(); }),
                   thumb([this] { return mCanvas->SectionThumbShown(); }));
  mCanvas->Hide(true);
  g.AttachControl(mCanvas, PluginScrollControl::kTag);
}

void LayerColumns::Place(const IRECT& area) {
  // An area given while hidden is dropped, so the caller has to place the columns again after
  // showing them.
  if (mIsShown) mCanvas->SetArea(area);
}

void LayerColumns::Show(bool show) {
  mIsShown = show;
  mCanvas->Hide(!show);
  PlacePages();
  for (IControl* thumb : mThumbs) thumb->Hide(!show);
}

// --- Pages

LayerColumns::Pages LayerColumns::ShownPages() const {
  Pages pages;
  for (int b = 0; b < kNumBlocks; ++b) pages[static_cast<size_t>(b)] = mBlocks.ShownPage(b);
  return pages;
}

bool LayerColumns::ShowsPage(int block, Page page) const {
  if (!mIsShown) return false;
  // Pages of LFOs follow the block's chosen LFO and don't look at mPages; for other pages LfoOf is
  // negative.
  if (const int lfo = LfoOf(page); lfo >= 0) return lfo == mBlocks.ShownLfo(block);
  return page == Page::kAlways || page == mPages[static_cast<size_t>(block)];
}

void LayerColumns::PlacePages() {
  mPages = ShownPages();
  if (mCanvas) mCanvas->PlaceControls();
}

void LayerColumns::OnIdle() {
  if (mIsShown && ShownPages() != mPages) PlacePages();
}

}  // namespace velmora_fx
