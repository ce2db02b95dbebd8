#pragma once

// The window's library wants to talk to the desktop over the session's message bus. Where there is none, it
// has one started, and may wait for that for ever. After this call it goes without. [before other threads
// begin]
void DoWithoutMissingSessionBus();
