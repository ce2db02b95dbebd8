#pragma once

#include <memory>

#include "app/devices/audio_driver.h"

// Hands a stream's buffers on, and has their thread come before all others of the computer: without that, a
// compiler beside the instrument tears holes into the sound. Most systems grant it, the others play without.
std::shared_ptr<StreamCallback> Foremost(std::shared_ptr<StreamCallback> callback);
