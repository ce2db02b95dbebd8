/*
 * Links that controls set through the host are kept in a LinkModel, and the changes are counted as
 * undo steps. Between BeginLinkEdit and EndLinkEdit, however many changes make one step; outside,
 * each change is a step of its own.
 */
#pragma once

#include "controls/test_window.h"
#include "instrument/links/link.h"
#include "instrument/links/link_model.h"

namespace controls {

// A host whose links are real ones.
class LinkHost : public TestHost {
 public:
  using TestHost::TestHost;

  const std::vector<Link>& Links() const override { return mAll = model.List(); }
  // The result lives in mFound and holds until the next call refills it.
  const std::vector<Link>& LinksTo(int param) const override {
    mFound.clear();
    for (const Link& link : model.List()) {
      if (link.param == param) mFound.push_back(link);
    }
    return mFound;
  }
  bool CanLink(const LinkSource& source, int param) const override { return model.CanLink(source, param); }
  void SetLink(const LinkSource& source, int param, double amount) override {
    const bool changed = model.Set(source, param, amount);
    (mOpenEdit ? mChanged : edits) += changed;
  }
  void BeginLinkEdit() override { mOpenEdit = true; }
  // An edit in which nothing changed adds no step.
  void EndLinkEdit() override {
    mOpenEdit = false;
    edits += std::exchange(mChanged, 0) > 0;
  }

  // Params is virtual, but at this point of construction an override in a derived class is not
  // reached yet.
  LinkModel model{Params()};
  int edits = 0;  // undo steps

 private:
  mutable std::vector<Link> mAll, mFound;
  bool mOpenEdit = false;
  int mChanged = 0;
};

}  // namespace controls
