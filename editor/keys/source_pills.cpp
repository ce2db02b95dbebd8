/*
 * Turns a SourcePill into a layout row; the row's option carries the source number until the
 * control is made, which reads it back to build its LinkSource.
 */
#include "editor/keys/source_pills.h"

#include "blocks/services/services.h"
#include "controls/links/source_controls.h"

namespace editor {

Row Source(const SourcePill& pill) {
  const Row row{[](const Making& m) -> IControl* {
                  return new PerformanceSourceControl(m.services.host, m.box, m.row.caption,
                                                      LinkSource::Performance(m.row.option));
                },
                {0, 0, pill.width, 19},
                -1,
                pill.caption};
  return row.Option(pill.source).Tagged(pill.tag);
}

}  // namespace editor
