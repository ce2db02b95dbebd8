#pragma once

#include <sys/types.h>

// Asks the system's RealtimeKit for what ordinary users can't take themselves: a thread of this program that
// comes before all others. It waits for answers, so call it from a thread that has time. False when it is
// refused.
//
// The system ends a program whose foremost thread computes for too long without a pause. Before that happens,
// the thread becomes an ordinary one.
bool AskRealtimeKit(pid_t thread, int priority);
