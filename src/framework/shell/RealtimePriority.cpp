#include "framework/shell/RealtimePriority.h"

#include <dbus/dbus.h>
#include <sched.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <string>
#include <thread>

#include "framework/core/Clock.h"

namespace iplug {

namespace {

constexpr int kPriority = 15;  // above other programs, below the sound server
// RealtimeKit demands that the system ends who runs for longer than `kLongestRun`; a warning comes
// before that. Both in microseconds.
constexpr rlim_t kWarnedRun = 100'000, kLongestRun = 200'000;
constexpr int kLongestAnswer = 1000;  // ms

constexpr int64_t kRestAfterGivingBack = 10'000'000'000;  // ns

std::atomic<pid_t> raised[8];       // threads; some may have ended
std::atomic<int64_t> givenBack{0};  // when, ns

void GiveBack(int) {
  constexpr sched_param kNone{};
  constexpr int kPolicy = SCHED_OTHER | SCHED_RESET_ON_FORK;  // whose mark only root may take away
  for (const std::atomic<pid_t>& thread : raised) {
    if (thread) sched_setscheduler(thread, kPolicy, &kNone);
  }
  givenBack = Now();
}

bool IsOurs(pid_t thread) {
  return thread && access(("/proc/self/task/" + std::to_string(thread)).c_str(), F_OK) == 0;
}

void Remember(pid_t thread) {
  for (std::atomic<pid_t>& known : raised) {
    if (!IsOurs(known)) known = 0;
  }
  if (std::find(std::begin(raised), std::end(raised), thread) != std::end(raised)) return;
  const auto room = std::find(std::begin(raised), std::end(raised), 0);
  if (room != std::end(raised)) *room = thread;
}

void LimitRun() {
  struct sigaction giveBack {};
  giveBack.sa_handler = GiveBack;
  giveBack.sa_flags = SA_RESTART;
  sigaction(SIGXCPU, &giveBack, nullptr);
  rlimit limit;
  getrlimit(RLIMIT_RTTIME, &limit);
  limit.rlim_max = std::min(limit.rlim_max, kLongestRun);
  limit.rlim_cur = std::min(limit.rlim_max, kWarnedRun);
  setrlimit(RLIMIT_RTTIME, &limit);
}

bool AskRealtimeKit(pid_t thread) {
  constexpr const char *kName = "org.freedesktop.RealtimeKit1",
                       *kPath = "/org/freedesktop/RealtimeKit1";
  const std::unique_ptr<DBusConnection, void (*)(DBusConnection*)> bus(
      dbus_bus_get_private(DBUS_BUS_SYSTEM, nullptr), [](DBusConnection* open) {
        if (!open) return;
        dbus_connection_close(open);
        dbus_connection_unref(open);
      });
  if (!bus) return false;
  dbus_connection_set_exit_on_disconnect(bus.get(), false);
  DBusMessage* question = dbus_message_new_method_call(kName, kPath, kName, "MakeThreadRealtime");
  const dbus_uint64_t id = dbus_uint64_t(thread);
  const dbus_uint32_t priority = kPriority;
  dbus_message_append_args(question, DBUS_TYPE_UINT64, &id, DBUS_TYPE_UINT32, &priority,
                           DBUS_TYPE_INVALID);
  DBusMessage* answer =
      dbus_connection_send_with_reply_and_block(bus.get(), question, kLongestAnswer, nullptr);
  dbus_message_unref(question);
  if (answer) dbus_message_unref(answer);
  return answer != nullptr;  // null also when it refuses
}

}  // namespace

bool RaisePriority(pid_t thread) {
  Remember(thread);
  LimitRun();
  const int policy = sched_getscheduler(thread) & ~SCHED_RESET_ON_FORK;
  if (policy == SCHED_FIFO || policy == SCHED_RR) return true;  // JACK's has it already
  const sched_param priority{kPriority};
  return sched_setscheduler(thread, SCHED_RR | SCHED_RESET_ON_FORK, &priority) == 0 ||
         AskRealtimeKit(thread);
}

bool CanRaisePriority() {
  bool can = false;
  std::thread([&can] { can = RaisePriority(gettid()); }).join();
  return can;
}

void RenewPriorities() {
  const int64_t time = givenBack;
  if (time == 0 || Now() - time < kRestAfterGivingBack) return;
  givenBack = 0;
  for (const std::atomic<pid_t>& thread : raised) {
    if (IsOurs(thread)) RaisePriority(thread);
  }
}

}  // namespace iplug
