/*
 * Puts the instrument behind the interface that the controls and the canvas work with. Questions
 * about links go through an index that is brought up to date when asked, and changes go to the
 * instrument.
 */
#pragma once

#include <optional>

#include "blocks/canvas/canvas_host.h"
#include "controls/link_index.h"
#include "instrument/core/velmora.h"
#include "instrument/numbers/param_ids.h"

namespace editor {

using namespace controls;

// The controls' host for the instrument.
class VelmoraHost final : public blocks::CanvasHost {
 public:
  explicit VelmoraHost(Velmora& velmora) : mVelmora(velmora) {}

  const ParamMap& Params() const override { return kVelmoraParams; }
  const std::vector<Link>& Links() const override { return Index().All(); }
  const std::vector<Link>& LinksTo(int param) const override { return Index().To(param); }
  double LiveValue(const LinkSource& source, int param) const override;
  double ReachOf(const Link& link) const override;
  bool CanLink(const LinkSource& source, int param) const override;
  void SetLink(const LinkSource& source, int param, double amount) override;
  // Holds an edit open until EndLinkEdit, around the SetLink calls in between. Beginning twice
  // closes the first edit before the second opens, and ending without a beginning does nothing.
  void BeginLinkEdit() override { mLinkEdit.emplace(mVelmora); }
  void EndLinkEdit() override { mLinkEdit.reset(); }
  IRECT CanvasArea() const override;
  IRECT CanvasPane() const override;
  void ToggleZoom(int group) override;
  uint8_t FocusedBlocks() const override;

 private:
  const LinkIndex& Index() const;

  Velmora& mVelmora;
  // Mutable, because the const questions bring it up to date.
  mutable LinkIndex mIndex;
  std::optional<Velmora::EditScope> mLinkEdit;
};

}  // namespace editor
