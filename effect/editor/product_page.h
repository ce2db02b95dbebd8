#pragma once

namespace velmora_fx {

// On the web, as the build knows it; empty: there is none to show.
const char* ProductPage();

}  // namespace velmora_fx
