/*
 * Starts other programs and follows them from timers of the UI loop, so that nothing here waits
 * for a child. Start connects the child's standard output to a pipe; Poll drains it and, once the
 * child has ended, hands status and text to mDone. Children that nobody follows any longer, from
 * the destructor or StartDetached, go to CollectLater, which reaps them on one shared timer. A
 * child's id may be used only until HasEnded has returned true for it.
 */
#include "framework/os/Process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "framework/core/UiLoop.h"

extern char** environ;

namespace iplug {

namespace {

constexpr int64_t kPollNs = 20'000'000;
constexpr int64_t kReapNs = 500'000'000;

// posix_spawn instead of fork: copying the address space of a running synthesizer would make its
// audio thread fault on every page it writes. Returns -1 on failure.
pid_t Spawn(const std::vector<std::string>& arguments, int standardOutput, bool ownSession) {
  if (arguments.empty()) return -1;
  std::vector<char*> argv;
  // The strings must outlive the spawn call, because argv only points into them.
  for (const std::string& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
  argv.push_back(nullptr);

  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  if (standardOutput >= 0) {
    // The copy made by dup2 lacks the close-on-exec flag of the original, so it survives into the
    // new program. This has to come before the descriptors above standard error are closed, as the
    // original is among them.
    posix_spawn_file_actions_adddup2(&files, standardOutput, STDOUT_FILENO);
  } else {
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  }
  posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t none, all;
  sigemptyset(&none);
  sigfillset(&all);
  // A blocked or ignored signal would otherwise stay so in the new program, which might then not
  // react to SIGTERM.
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setflags(&attributes, short(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF |
                                              (ownSession ? POSIX_SPAWN_SETSID : 0)));

  pid_t id = -1;
  // Failure shows in the returned error number; the id is then unspecified and has to be reset.
  if (posix_spawnp(&id, argv[0], &files, &attributes, argv.data(), environ) != 0) id = -1;
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  return id;
}

// A host may have told the system to forget its children: then only their absence shows.
bool HasEnded(pid_t id, int& status) {
  // Returns 0 while the child still runs. A true result also means that the child is reaped, so it
  // can't be asked for its status again.
  const pid_t ended = waitpid(id, &status, WNOHANG);
  // The real status is lost then; 0 reads as a normal exit with code 0.
  if (ended < 0 && errno == ECHILD) status = 0;
  return ended == id || (ended < 0 && errno == ECHILD);
}

// Programs that nobody waits for are collected when they end.
void CollectLater(pid_t id) {
  // Never deleted, so the timer can't meet a destroyed list while the program shuts down.
  static std::vector<pid_t>& running = *new std::vector<pid_t>;
  static int timer = 0;
  running.push_back(id);
  if (timer) return;
  timer = UiLoop::Get().AddTimer(kReapNs, [] {
    int status;
    std::erase_if(running, [&](pid_t child) { return HasEnded(child, status); });
    if (!running.empty()) return;
    // The timer removes itself once the list is empty; the 0 makes the next call add a new one.
    UiLoop::Get().Remove(timer);
    timer = 0;
  });
}

}  // namespace

std::unique_ptr<Process> Process::Start(const std::vector<std::string>& arguments, Done done) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) return nullptr;
  const pid_t id = Spawn(arguments, ends[1], false);
  close(ends[1]);
  if (id < 0) {
    close(ends[0]);
    return nullptr;
  }
  return std::unique_ptr<Process>(new Process(id, ends[0], std::move(done)));
}

Process::Process(pid_t id, int output, Done done)
    : mId(id),
      mOutput(output),
      mDone(std::move(done)),
      mTimer(UiLoop::Get().AddTimer(kPollNs, [this] { Poll(); })) {}

Process::~Process() {
  UiLoop::Get().Remove(mTimer);
  close(mOutput);
  // Poll sets -1 when the child has been reaped. Its id may belong to another process by then,
  // which a signal would hit.
  if (mId < 0) return;
  kill(mId, SIGTERM);
  CollectLater(mId);
}

void Process::Poll() {
  int status = 0;
  const bool ended = HasEnded(mId, status);  // before reading: nothing can follow then
  char bytes[4096];
  // The pipe is non-blocking: when nothing is waiting, read returns -1 and the loop ends until the
  // next tick.
  for (ssize_t count; (count = read(mOutput, bytes, sizeof bytes)) > 0;) {
    mText.append(bytes, size_t(count));
  }
  if (!ended) return;
  mId = -1;
  UiLoop::Get().Remove(mTimer);
  // Callback and text move to local variables because the callback may delete this object; no
  // member may be touched after the call.
  const Done done = std::move(mDone);
  const std::string text = std::move(mText);
  done(WIFEXITED(status) ? WEXITSTATUS(status) : -1, text);  // may have deleted this object
}

bool Process::StartDetached(const std::vector<std::string>& arguments) {
  // With -1 the output goes to /dev/null, and a session of its own separates the program from our
  // terminal.
  const pid_t id = Spawn(arguments, -1, true);
  if (id >= 0) CollectLater(id);
  return id >= 0;
}

std::string FindProgram(const std::string& name) {
  const char* path = getenv("PATH");
  const std::string folders = path ? path : "/usr/bin:/bin";
  // For "/usr/bin:/bin" start is 0, then 9, then 14, which lies past the size of 13 and ends the
  // search.
  for (size_t start = 0; start <= folders.size();) {
    const size_t end = std::min(folders.find(':', start), folders.size());
    const std::string candidate = folders.substr(start, end - start) + "/" + name;
    if (access(candidate.c_str(), X_OK) == 0) return candidate;
    start = end + 1;
  }
  return "";
}

}  // namespace iplug
