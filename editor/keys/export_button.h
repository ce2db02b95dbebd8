#pragma once

#include "editor/keys/pill.h"
#include "editor/services/key_services.h"

namespace editor {

// REC: records what is heard into a file, until it is pressed again.
class ExportButton final : public Control {
 public:
  ExportButton(Host& host, KeyServices& keys, const IRECT& box);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  void PaintRecording(IGraphics& g, const IRECT& box) const;
  void PaintIdle(IGraphics& g, const IRECT& box) const;

  KeyServices& mKeys;
  double mSeconds = -1;  // as drawn
  bool mHearsMicrophone = true;
};

Row RecordPill();

}  // namespace editor
