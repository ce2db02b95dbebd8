/*
 * Gets real-time scheduling for a thread over the system's D-Bus and keeps the price of it, a
 * limit on unbroken computing time, from ending the program. AskRealtimeKit reads the service's
 * bounds, lowers the process's own limit to fit and only then sends the request. SurviveTimeLimit
 * has to follow it, because each request sets the soft limit equal to the hard one and so takes
 * away the early warning.
 */
#include "app/devices/realtime_kit.h"

#include <dbus/dbus.h>
#include <sched.h>
#include <signal.h>
#include <sys/resource.h>

#include <algorithm>
#include <memory>

namespace {

constexpr char kName[] = "org.freedesktop.RealtimeKit1", kPath[] = "/org/freedesktop/RealtimeKit1";
constexpr int kPatience = 1000;              // milliseconds
constexpr int64_t kLongestAtOnce = 200'000;  // microseconds that it allows by default

struct CloseConnection {
  void operator()(DBusConnection* connection) const {
    dbus_connection_close(connection);
    dbus_connection_unref(connection);
  }
};
struct Unref {
  void operator()(DBusMessage* message) const { dbus_message_unref(message); }
};
using Connection = std::unique_ptr<DBusConnection, CloseConnection>;
using Message = std::unique_ptr<DBusMessage, Unref>;

Message Call(DBusConnection* bus, const char* interface, const char* method, int type, const void* first,
             int secondType, const void* second) {
  const Message call(dbus_message_new_method_call(kName, kPath, interface, method));
  if (!call || !dbus_message_append_args(call.get(), type, first, secondType, second, DBUS_TYPE_INVALID))
    return {};
  return Message(dbus_connection_send_with_reply_and_block(bus, call.get(), kPatience, nullptr));
}

int64_t Property(DBusConnection* bus, const char* name, int64_t standard) {
  const char* const interface = kName;
  const Message answer =
      Call(bus, DBUS_INTERFACE_PROPERTIES, "Get", DBUS_TYPE_STRING, &interface, DBUS_TYPE_STRING, &name);
  DBusMessageIter place, value;
  if (!answer || !dbus_message_iter_init(answer.get(), &place) ||
      dbus_message_iter_get_arg_type(&place) != DBUS_TYPE_VARIANT) {
    return standard;
  }
  dbus_message_iter_recurse(&place, &value);
  DBusBasicValue number{};
  const int type = dbus_message_iter_get_arg_type(&value);
  if (type != DBUS_TYPE_INT32 && type != DBUS_TYPE_INT64) return standard;
  dbus_message_iter_get_basic(&value, &number);
  return type == DBUS_TYPE_INT32 ? number.i32 : number.i64;
}

// [the thread that computes for too long]
void OnTooLong(int) {
  const sched_param ordinary{};
  // Zero means the thread that runs this handler. Reset-on-fork must stay set, since a thread
  // without privileges may not clear it and the call would fail.
  sched_setscheduler(0, SCHED_OTHER | SCHED_RESET_ON_FORK, &ordinary);
}

}  // namespace

// The first warning comes at half of what is allowed. Each one moves the next by a second.
void SurviveTimeLimit() {
  struct sigaction action {};
  action.sa_handler = OnTooLong;
  action.sa_flags = SA_RESTART;
  sigaction(SIGXCPU, &action, nullptr);
  rlimit limit{};
  if (getrlimit(RLIMIT_RTTIME, &limit) != 0 || limit.rlim_max == RLIM_INFINITY) return;
  // With 200000 microseconds allowed, SIGXCPU comes at 100000.
  limit.rlim_cur = limit.rlim_max / 2;
  setrlimit(RLIMIT_RTTIME, &limit);
}

bool AskRealtimeKit(pid_t thread, int priority) {
  dbus_threads_init_default();
  const Connection bus(dbus_bus_get_private(DBUS_BUS_SYSTEM, nullptr));
  if (!bus) return false;
  // Otherwise libdbus would end the program when the system bus goes away.
  dbus_connection_set_exit_on_disconnect(bus.get(), false);

  const int64_t highest = Property(bus.get(), "MaxRealtimePriority", priority);
  const auto longest = static_cast<rlim_t>(Property(bus.get(), "RTTimeUSecMax", kLongestAtOnce));
  rlimit limit{};
  if (highest <= 0 || getrlimit(RLIMIT_RTTIME, &limit) != 0) return false;
  // The hard limit goes down too, and an ordinary process can't raise it again. The service
  // refuses a process whose limit is missing or too high.
  limit.rlim_cur = limit.rlim_max = std::min(limit.rlim_max, longest);
  if (setrlimit(RLIMIT_RTTIME, &limit) != 0) return false;
  const dbus_uint64_t id = static_cast<dbus_uint64_t>(thread);
  // A wish for 50 with 20 allowed asks for 20. When the maximum can't be read, the wish itself
  // takes its place.
  const dbus_uint32_t granted = static_cast<dbus_uint32_t>(std::min<int64_t>(priority, highest));
  return Call(bus.get(), kName, "MakeThreadRealtime", DBUS_TYPE_UINT64, &id, DBUS_TYPE_UINT32, &granted) !=
         nullptr;
}
