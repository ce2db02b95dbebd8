/*
 * Swaps ALSA's error handler for one that drops every message.
 */
#include "app/devices/quiet_alsa.h"

#include <alsa/asoundlib.h>

static void SayNothing(const char*, int, const char*, int, const char*, ...) {}

void SilenceAlsa() {
  snd_lib_error_set_handler(SayNothing);
}
