#include "framework/os/Download.h"

#include <fcntl.h>
#include <httplib.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <exception>
#include <mutex>
#include <optional>
#include <system_error>
#include <thread>
#include <vector>

#include "framework/core/BackgroundWork.h"
#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/os/WebAddress.h"

namespace iplug {

namespace {

constexpr int kMostRedirects = 10;
constexpr size_t kMostHeaders = 1 << 20;  // bytes
constexpr int64_t kPollNs = 20'000'000;
constexpr int64_t kNsPerSecond = 1'000'000'000;

// What has come in through a connection so far, read or not; 0 when the system can't tell.
uint64_t ReceivedBytes(int socket) {
  struct {
    tcp_info known;  // to the C library; the kernel goes on
    uint64_t pacingRate, mostPacingRate, acknowledged, received;
  } info{};
  socklen_t size = sizeof info;
  return getsockopt(socket, IPPROTO_TCP, TCP_INFO, &info, &size) == 0 ? info.received : 0;
}

}  // namespace

// What the worker does and what the UI thread may ask of it.
class Download::Transfer {
 public:
  Transfer(const std::string& url, const DownloadLimits& limits) : mUrl(url), mLimits(limits) {}
  ~Transfer() { ForgetSocket(); }

  void Run() {
    try {
      mComplete = Fetch(WebAddress::Parse(mUrl));
    } catch (const std::exception&) {  // no memory left
    }
    if (!mComplete) mBytes = {};
    ForgetSocket();
    End();
  }
  void End() {
    mFinished.store(true, std::memory_order_release);
    mWork.reset();
  }

  // Any thread. Whatever the worker waits for ends at once.
  void Abort() {
    mAborted = true;
    std::lock_guard lock(mSocketMutex);
    if (mSocket >= 0) shutdown(mSocket, SHUT_RDWR);
  }

  // What comes before the content is read whole, however long it is.
  bool TakesTooMuch() {
    std::lock_guard lock(mSocketMutex);
    return mSocket >= 0 && ReceivedBytes(mSocket) > mLimits.bytes + kMostHeaders;
  }

  bool IsFinished() const { return mFinished.load(std::memory_order_acquire); }
  bool IsComplete() const { return mComplete; }
  std::string TakeBytes() { return std::move(mBytes); }

 private:
  bool Fetch(std::optional<WebAddress> address) {
    for (int redirects = 0; address && redirects <= kMostRedirects; ++redirects) {
      std::string location;
      bool answered = false, complete = false;
      for (const std::string& ip : Resolve(address->host)) {
        complete = Request(*address, ip, answered, location);
        if (answered || mAborted) break;  // else another of its addresses may be within reach
      }
      if (complete) return true;
      if (location.empty()) return false;
      address = address->Follow(location);
    }
    return false;
  }

  // The system's own thread asks, so that a slow name server can't hold up ours.
  std::vector<std::string> Resolve(const std::string& host) {
#ifdef __SANITIZE_THREAD__  // which crashes in threads that it didn't see begin
    addrinfo hints{}, *found = nullptr;
    hints.ai_socktype = SOCK_STREAM;
    const bool isKnown = getaddrinfo(host.c_str(), nullptr, &hints, &found) == 0;
    return isKnown ? TakeAddresses(found) : std::vector<std::string>();
#endif
    struct Question {
      std::string host;
      addrinfo hints{};
      gaicb request{};
    };
    auto question = std::make_unique<Question>();
    question->host = host;
    question->hints.ai_socktype = SOCK_STREAM;
    question->request.ar_name = question->host.c_str();
    question->request.ar_request = &question->hints;
    gaicb* request = &question->request;
    if (getaddrinfo_a(GAI_NOWAIT, &request, 1, nullptr) != 0) return {};
    const gaicb* const waiting[] = {request};
    while (gai_error(request) == EAI_INPROGRESS && !mAborted) {
      const timespec pause{0, 50'000'000};
      gai_suspend(waiting, 1, &pause);
    }
    if (gai_error(request) == EAI_INPROGRESS && gai_cancel(request) != EAI_CANCELED) {
      [[maybe_unused]] Question* const stillUsed = question.release();  // by the system
      return {};
    }
    return gai_error(request) == 0 ? TakeAddresses(request->ar_result) : std::vector<std::string>();
  }

  static std::vector<std::string> TakeAddresses(addrinfo* found) {
    std::vector<std::string> addresses;
    for (const addrinfo* next = found; next; next = next->ai_next) {
      char text[NI_MAXHOST];
      if (getnameinfo(next->ai_addr, next->ai_addrlen, text, sizeof text, nullptr, 0,
                      NI_NUMERICHOST) == 0) {
        addresses.push_back(text);
      }
    }
    freeaddrinfo(found);
    return addresses;
  }

  // False with a `location`: what was asked for is there.
  bool Request(const WebAddress& address, const std::string& ip, bool& answered,
               std::string& location) {
    mBytes.clear();
    httplib::Client client(address.Origin());
    client.set_hostname_addr_map({{address.host, ip}});
    client.set_connection_timeout(mLimits.connectSeconds);
    client.set_read_timeout(mLimits.silenceSeconds);
    client.set_write_timeout(mLimits.silenceSeconds);
    client.set_url_encode(false);
    client.set_socket_options([this](int socket) { RememberSocket(socket); });
    const auto head = [&](const httplib::Response& response) {
      answered = true;
      if (response.status >= 300 && response.status < 400) {
        location = response.get_header_value("Location");
      }
      return response.status == 200;
    };
    const auto body = [this](const char* data, size_t size) {
      if (mAborted || size > mLimits.bytes - mBytes.size()) return false;
      mBytes.append(data, size);
      return true;
    };
    const httplib::Result result = client.Get(address.path, head, body);
    return result && !mAborted;
  }

  void RememberSocket(int socket) {
    ForgetSocket();
    std::lock_guard lock(mSocketMutex);
    mSocket =
        fcntl(socket, F_DUPFD_CLOEXEC, 0);  // ours stays valid when the library closes its own
  }
  void ForgetSocket() {
    std::lock_guard lock(mSocketMutex);
    if (mSocket >= 0) close(mSocket);
    mSocket = -1;
  }

  const std::string mUrl;
  const DownloadLimits mLimits;
  std::optional<BackgroundWork> mWork{std::in_place};
  std::string mBytes;
  bool mComplete = false;
  std::atomic<bool> mFinished{false}, mAborted{false};
  std::mutex mSocketMutex;
  int mSocket = -1;
};

// The threads of all downloads. Code must not be unloaded while one of them runs it.
class DownloadThreads {
 public:
  ~DownloadThreads() {
    for (Worker& worker : mWorkers) {
      // Again and again: the transfer may just have opened its next connection.
      while (!worker.transfer->IsFinished()) {
        worker.transfer->Abort();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
      }
      worker.thread.join();
    }
  }

  static DownloadThreads& Get() {
    static DownloadThreads threads;
    return threads;
  }

  void Start(const std::shared_ptr<Download::Transfer>& transfer) {
    std::erase_if(mWorkers, [](Worker& worker) {
      if (!worker.transfer->IsFinished()) return false;
      worker.thread.join();
      return true;
    });
    // Signals are for the other threads, and a connection that broke is no reason to end.
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    try {
      mWorkers.push_back({std::thread([transfer] { transfer->Run(); }), transfer});
    } catch (const std::system_error&) {
      transfer->End();
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  }

 private:
  struct Worker {
    std::thread thread;
    std::shared_ptr<Download::Transfer> transfer;
  };
  std::vector<Worker> mWorkers;
};

Download::Download(const std::string& url, const DownloadLimits& limits, Done done)
    : mTransfer(std::make_shared<Transfer>(url, limits)),
      mDeadline(Now() + limits.totalSeconds * kNsPerSecond),
      mDone(std::move(done)),
      mTimer(UiLoop::Get().AddTimer(kPollNs, [this] { Poll(); })) {
  DownloadThreads::Get().Start(mTransfer);
}

Download::~Download() {
  UiLoop::Get().Remove(mTimer);
  mTransfer->Abort();
}

void Download::Poll() {
  if (!mTransfer->IsFinished()) {
    if (Now() >= mDeadline || mTransfer->TakesTooMuch()) mTransfer->Abort();
    return;
  }
  UiLoop::Get().Remove(mTimer);
  const Done done = std::move(mDone);
  done(mTransfer->IsComplete(), mTransfer->TakeBytes());  // may have deleted this object
}

}  // namespace iplug
