#pragma once

#include "controls/test_window.h"

namespace controls {

// A host whose links are real ones.
class LinkHost : public TestHost {
 public:
  using TestHost::TestHost;

  const std::vector<Link>& LinksTo(int param) const override {
    mFound.clear();
    for (const Link& link : model.List()) {
      if (link.param == param) mFound.push_back(link);
    }
    return mFound;
  }
  bool CanLink(const LinkSource& source, int param) const override { return model.CanLink(source, param); }
  void SetLink(const LinkSource& source, int param, double amount) override {
    edits += model.Set(source, param, amount) && !mOpenEdit;
  }
  void ToggleLink(const LinkSource& source, int param) override { edits += model.Toggle(source, param); }
  void BeginLinkEdit() override { mOpenEdit = true; }
  void EndLinkEdit() override { edits += std::exchange(mOpenEdit, false); }

  LinkModel model{Params()};
  int edits = 0;  // undo steps

 private:
  mutable std::vector<Link> mFound;
  bool mOpenEdit = false;
};

}  // namespace controls
