#pragma once

#include <sys/types.h>

// Asks the system's RealtimeKit for what ordinary users can't take themselves: a thread of this program that
// comes before all others. It waits for answers, so call it from a thread that has time. False when it is
// refused.
bool AskRealtimeKit(pid_t thread, int priority);

// Whoever grants such threads usually limits how long they may compute without a pause, and the system then
// ends the whole program. After this call, a thread that comes near the limit becomes an ordinary one
// instead. That holds once, so call it again with each new priority.
void SurviveTimeLimit();
