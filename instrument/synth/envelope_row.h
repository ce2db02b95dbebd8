#pragma once

#include "instrument/synth/block_state.h"

// The next n frames of an envelope, as ADSREnvelope::Process gives them one by one. A release goes on below
// its end; whoever owns the envelope decides when it is over.
Control NextEnvelope(Envelope& env, const EnvelopeRates& rates, const Control& sustain, Row& row, int n);
