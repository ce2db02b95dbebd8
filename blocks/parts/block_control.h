/*
 * Reads the parameters of one block for the controls built on it: a block's own parameter number
 * is turned into the host's number, and the delegate is asked anew on each call.
 */
#pragma once

#include "controls/control.h"
#include "framework/plugin/plugin.h"

namespace blocks {

using namespace controls;

// One that shows several of its block's parameters.
class BlockControl : public Control {
 public:
  BlockControl(Host& host, const IRECT& box, int block) : Control(host, box), mBlock(block) {}

 protected:
  double ParamValue(int param) const { return Param(param).Value(); }
  std::string ParamText(int param) const { return Param(param).DisplayText(); }

  const int mBlock;

 private:
  const IParam& Param(int param) const { return *Delegate()->GetParam(mHost.NumberOf(mBlock, param)); }
};

}  // namespace blocks
