#include "app/devices/quiet_libraries.h"

#include <alsa/asoundlib.h>

#include <iostream>

static void SayNothing(const char*, int, const char*, int, const char*, ...) {}

void SilenceSoundLibraries() {
  snd_lib_error_set_handler(SayNothing);
  std::cerr.rdbuf(nullptr);
}
