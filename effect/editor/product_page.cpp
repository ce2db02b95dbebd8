/*
 * Hands out the page text that the build may define as a macro.
 */
#include "effect/editor/product_page.h"

#ifndef VELMORA_PAGE
#define VELMORA_PAGE ""
#endif

namespace velmora_fx {

const char* ProductPage() {
  return VELMORA_PAGE;
}

}  // namespace velmora_fx
