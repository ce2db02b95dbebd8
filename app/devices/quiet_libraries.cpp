/*
 * Replaces the message handlers of ALSA and JACK with empty ones.
 */
#include "app/devices/quiet_libraries.h"

#include <alsa/asoundlib.h>
#include <jack/jack.h>

#include <iostream>

static void SayNothing(const char*, int, const char*, int, const char*, ...) {}

void SilenceSoundLibraries() {
  snd_lib_error_set_handler(SayNothing);
  jack_set_error_function([](const char*) {});
  jack_set_info_function([](const char*) {});
  // Without a buffer, whatever is written to std::cerr fails quietly.
  std::cerr.rdbuf(nullptr);
}
