/*
 * Turns the announcements of the ALSA sequencer into news of ports that came or were lost. Make
 * subscribes a non-blocking client to them, Follow remembers the address of the open port, and
 * TakeNews empties the queue and compares each exit with that address.
 */
#include "app/devices/port_watch.h"

#include <alsa/asoundlib.h>
#include <unistd.h>

#include <cstdio>

namespace {

snd_seq_t* Sequencer(void* handle) {
  return static_cast<snd_seq_t*>(handle);
}

}  // namespace

std::unique_ptr<PortWatch> PortWatch::Make() {
  snd_seq_t* sequencer = nullptr;
  if (snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_DUPLEX, SND_SEQ_NONBLOCK) < 0) return nullptr;
  std::unique_ptr<PortWatch> watch(new PortWatch(sequencer));
  snd_seq_set_client_name(sequencer, "Velmora");
  const int port = snd_seq_create_simple_port(
      sequencer, "Watch", SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_NO_EXPORT, SND_SEQ_PORT_TYPE_APPLICATION);
  if (port >= 0) snd_seq_connect_from(sequencer, port, SND_SEQ_CLIENT_SYSTEM, SND_SEQ_PORT_SYSTEM_ANNOUNCE);
  return watch;
}

PortWatch::~PortWatch() {
  snd_seq_close(Sequencer(mSequencer));
}

// Names end with the address: "MPK mini 24:0".
void PortWatch::Follow(Direction direction, const std::string& name) {
  Address& open = mOpen[direction == Direction::kOutput];
  // Cleared first: a name without an address leaves -1:-1, which no announcement matches.
  open = {};
  const size_t blank = name.rfind(' ');
  if (blank == std::string::npos) return;
  Address found;
  if (std::sscanf(name.c_str() + blank, "%d:%d", &found.client, &found.port) == 2) open = found;
}

bool PortWatch::IsOurs(int client) const {
  snd_seq_client_info_t* info = nullptr;
  snd_seq_client_info_alloca(&info);
  // Compared by process, so ports that other clients of this program open don't count as new.
  return snd_seq_get_any_client_info(Sequencer(mSequencer), client, info) >= 0 &&
         snd_seq_client_info_get_pid(info) == getpid();
}

MidiDriver::News PortWatch::TakeNews() {
  MidiDriver::News news;
  snd_seq_event_t* event = nullptr;
  for (int result; (result = snd_seq_event_input(Sequencer(mSequencer), &event)) != -EAGAIN;) {
    if (result == -ENOSPC) {  // more than the system could keep
      // Announcements were dropped, so this asks for a new look at the ports.
      news.came = true;
      continue;
    }
    if (result < 0 || !event) break;
    const snd_seq_addr_t& who = event->data.addr;
    const bool client = event->type == SND_SEQ_EVENT_CLIENT_EXIT;
    if (client || event->type == SND_SEQ_EVENT_PORT_EXIT) {
      // A client that leaves takes all its ports along. With 24:0 open, the exit of client 24
      // counts as a loss, that of port 24:1 doesn't.
      for (int i = 0; i < 2; ++i)
        news.lost[i] |= mOpen[i].client == who.client && (client || mOpen[i].port == who.port);
    } else if (event->type == SND_SEQ_EVENT_PORT_START) {
      news.came |= !IsOurs(who.client);
    }
  }
  return news;
}
