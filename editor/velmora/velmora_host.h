#pragma once

#include <optional>
#include <unordered_map>

#include "controls/host.h"
#include "instrument/core/velmora.h"
#include "instrument/numbers/param_ids.h"

namespace blocks {
class PluginScrollControl;
}

namespace editor {

using namespace controls;

// The controls' host for the instrument.
class VelmoraHost final : public Host {
 public:
  explicit VelmoraHost(Velmora& velmora) : mVelmora(velmora) {}
  void SetCanvas(blocks::PluginScrollControl* canvas) { mCanvas = canvas; }

  const ParamMap& Params() const override { return kVelmoraParams; }
  const std::vector<Link>& LinksTo(int param) const override;
  double LiveValue(const LinkSource& source, int param) const override;
  double ReachOf(const Link& link) const override;
  bool CanLink(const LinkSource& source, int param) const override;
  void SetLink(const LinkSource& source, int param, double amount) override;
  void ToggleLink(const LinkSource& source, int param) override;
  void BeginLinkEdit() override { mLinkEdit.emplace(mVelmora); }
  void EndLinkEdit() override { mLinkEdit.reset(); }
  bool IsOpenGround(float x, float y) const override;
  IRECT CanvasArea() const override;
  void TurnWheel(float x, float y, const IMouseMod& mod, float d) override;
  void PanCanvas(float x, float y) override;
  void PullCanvas(float dX, float dY) override;
  void CarryOverCanvas(float x, float y) override;
  void EndCarry() override;
  void ToggleZoom(int group) override;
  void ShowBlock(int block) override;
  uint8_t FocusedBlocks() const override;

 private:
  Velmora& mVelmora;
  mutable std::unordered_map<int, std::vector<Link>> mLinks;  // as the model has them
  mutable uint64_t mLinksVersion = 0;
  std::optional<Velmora::EditScope> mLinkEdit;
  blocks::PluginScrollControl* mCanvas = nullptr;
};

}  // namespace editor
