/*
 * Answers where a window lies, by asking the server anew at each call. TopLevelOf climbs to the
 * window that the desktop manages, PlaceOf measures a window in root coordinates, and MonitorOf
 * picks the monitor for such a rectangle.
 */
#include "framework/x11/surroundings.h"

#include <xcb/randr.h>

namespace iplug::igraphics::x11 {

xcb_window_t TopLevelOf(Connection& x, xcb_window_t window) {
  while (true) {
    const Reply<xcb_query_tree_reply_t> tree(xcb_query_tree_reply(x, xcb_query_tree(x, window), nullptr));
    // The window manager's frame isn't the window itself: that one knows how wide the frame is.
    if (!tree || tree->parent == tree->root || tree->parent == XCB_WINDOW_NONE) return window;
    // Only the managed window carries this property, so the climb ends below the frame.
    if (!x.Property(window, x.Atom("_NET_FRAME_EXTENTS")).empty()) return window;
    window = tree->parent;
  }
}

PixelRect PlaceOf(Connection& x, xcb_window_t window) {
  const Reply<xcb_get_geometry_reply_t> size(xcb_get_geometry_reply(x, xcb_get_geometry(x, window), nullptr));
  // The geometry's own position is relative to the parent, so the corner is translated to the root
  // instead.
  const Reply<xcb_translate_coordinates_reply_t> corner(xcb_translate_coordinates_reply(
      x, xcb_translate_coordinates(x, window, x.Screen().root, 0, 0), nullptr));
  if (!size || !corner) return {};
  return PixelRect{0, 0, size->width, size->height}.Moved(corner->dst_x, corner->dst_y);
}

PixelRect MonitorOf(Connection& x, const PixelRect& part) {
  PixelRect best{0, 0, x.Screen().width_in_pixels, x.Screen().height_in_pixels};
  const xcb_query_extension_reply_t* randr = xcb_get_extension_data(x, &xcb_randr_id);
  if (!randr || !randr->present) return best;
  const Reply<xcb_randr_get_monitors_reply_t> reply(
      xcb_randr_get_monitors_reply(x, xcb_randr_get_monitors(x, x.Screen().root, 1), nullptr));
  if (!reply) return best;
  // Below 0, so that a monitor with no overlap still beats the whole screen.
  int64_t most = -1;
  for (auto i = xcb_randr_get_monitors_monitors_iterator(reply.get()); i.rem > 0;
       xcb_randr_monitor_info_next(&i)) {
    const PixelRect monitor = PixelRect{0, 0, i.data->width, i.data->height}.Moved(i.data->x, i.data->y);
    // For an empty part the primary monitor scores 1 and the others 0. On a tie the earlier one
    // stays.
    const int64_t seen = monitor.Intersection(part).Area() + (part.Empty() && i.data->primary ? 1 : 0);
    if (monitor.Empty() || seen <= most) continue;
    most = seen;
    best = monitor;
  }
  return best;
}

}  // namespace iplug::igraphics::x11
