#pragma once

// The desktop's own window for sound devices: whether there is one, and opening it.
bool HasSoundSettings();
bool OpenSoundSettings();
