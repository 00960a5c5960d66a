#pragma once

#include <httplib.h>

#include <atomic>
#include <chrono>
#include <string>
#include <thread>

// A web server of this machine's own. "/never" doesn't answer, "/moved/..." leads elsewhere.
class LocalServer {
 public:
  LocalServer() {
    for (const auto& [from, to] : {std::pair("/moved/once", "../picture"),
                                   {"/moved/away", "file:///etc/passwd"},
                                   {"/moved/around", "/moved/around"}}) {
      mServer.Get(from, [to = to](const httplib::Request&, httplib::Response& response) {
        response.set_redirect(to);
      });
    }
    Hang("/never");
    mPort = mServer.bind_to_any_port("127.0.0.1");
    mThread = std::thread([this] { mServer.listen_after_bind(); });
    // A server that is stopped before it runs would never end.
    while (!mServer.is_running()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  ~LocalServer() {
    mEnds = true;
    mServer.stop();
    mThread.join();
  }
  // Before anybody asks.
  void Serve(const std::string& path, const std::string& content) {
    mServer.Get(path, [content](const httplib::Request&, httplib::Response& response) {
      response.set_content(content, "application/octet-stream");
    });
  }
  void Hang(const std::string& path) {
    mServer.Get(path, [this](const httplib::Request&, httplib::Response&) {
      while (!mEnds) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    });
  }
  int Port() const { return mPort; }
  std::string Url(const std::string& path) const {
    return "http://localhost:" + std::to_string(mPort) + path;
  }

 private:
  httplib::Server mServer;
  int mPort = 0;
  std::atomic<bool> mEnds{false};
  std::thread mThread;
};
