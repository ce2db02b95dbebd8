#include "editor/keys/source_pills.h"

#include "controls/text.h"
#include "editor/services.h"
#include "instrument/links/link_names.h"

namespace editor {
namespace {

// Waits for links to be drawn from it.
class PerformanceSourceControl final : public Control {
 public:
  PerformanceSourceControl(Host& host, const IRECT& box, std::string caption, int source)
      : Control(host, box), mCaption(std::move(caption)), mColor(ColorOf(LinkSource::Performance(source))) {
    SetDisabled(true);
  }
  void Paint(IGraphics& g, const IRECT& box) override {
    const IRECT face = box.Inset(1);
    g.FillRoundRect(look::Mix(look::kPanel, mColor, 0.2f), face, 3);
    g.DrawRoundRect(look::Mix(look::kPanel, mColor, 0.4f), face, 3);
    DrawFittedText(g, {12, look::kTextQuiet, kBoldFont}, mCaption, box.Inset(6, 0));
  }

 private:
  std::string mCaption;
  IColor mColor;
};

}  // namespace

Row Source(const SourcePill& pill) {
  const Row row{[](const Making& m) -> IControl* {
                  return new PerformanceSourceControl(m.services.host, m.box, m.row.caption, m.row.option);
                },
                {0, 0, pill.width, 19},
                -1,
                pill.caption};
  return row.Option(pill.source).Tagged(pill.tag);
}

}  // namespace editor
