/*
 * Plays back prepared bytes over HTTP on a loopback port, so a test can stage slow, broken or
 * endless answers. One thread accepts, and each connection gets a thread of its own that reads a
 * request up to its blank line, records it, looks up the path and sends what was set for it.
 * Answers and recorded requests are shared under one mutex, and an atomic flag cuts sending and
 * waiting short when the server is destroyed.
 */
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// A web server on this machine that answers as it is told, also as no good one would.
class WebServer {
 public:
  struct Answer {
    std::string bytes;   // all of them, with the head
    int pause = 0;       // milliseconds in front of each byte
    bool waits = false;  // then nothing more comes, for ever
  };
  static Answer Page(const std::string& body, int status = 200) {
    return {"HTTP/1.1 " + std::to_string(status) + " So\r\nContent-Length: " + std::to_string(body.size()) +
            "\r\nConnection: close\r\n\r\n" + body};
  }

  WebServer() {
    sockaddr_in here{};
    here.sin_family = AF_INET;
    here.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof(here);
    if (bind(mSocket, reinterpret_cast<sockaddr*>(&here), size) != 0 || listen(mSocket, 8) != 0) std::abort();
    // The zeroed address asks for port 0, so the kernel picks a free one, and only this call tells
    // which.
    getsockname(mSocket, reinterpret_cast<sockaddr*>(&here), &size);
    mPort = ntohs(here.sin_port);
    mThread = std::thread([this] { Serve(); });
  }
  ~WebServer() {
    mEnd = true;
    // This wakes the blocked accept, which fails and ends Serve. Joining that thread first
    // matters, as it alone adds to mVisits, which the loop then walks.
    shutdown(mSocket, SHUT_RDWR);
    mThread.join();
    for (std::thread& visit : mVisits) visit.join();
    close(mSocket);
  }

  std::string Address(const std::string& path = "") const {
    return "http://127.0.0.1:" + std::to_string(mPort) + path;
  }
  void Set(const std::string& path, Answer answer) {
    const std::lock_guard lock(mMutex);
    mAnswers[path] = std::move(answer);
  }
  // What visitors said, one after the other.
  std::string Heard() {
    const std::lock_guard lock(mMutex);
    return mHeard;
  }

 private:
  void Serve() {
    for (;;) {
      const int visitor = accept(mSocket, nullptr, nullptr);
      if (visitor < 0) return;
      mVisits.emplace_back([this, visitor] {
        Talk(visitor);
        close(visitor);
      });
    }
  }
  void Talk(int visitor) {
    std::string request;
    char bytes[4096];
    while (request.find("\r\n\r\n") == std::string::npos) {
      const ssize_t count = recv(visitor, bytes, sizeof(bytes), 0);
      if (count <= 0) return;
      request.append(bytes, static_cast<size_t>(count));
    }
    Answer answer;
    {
      const std::lock_guard lock(mMutex);
      mHeard += request;
      const size_t path = request.find(' ') + 1;
      // For "GET /a HTTP/1.1" the spaces are at 3 and 6, so path is 4 and the key is "/a". A query
      // string would be part of the key, and a path that wasn't set gets a 404.
      const auto found = mAnswers.find(request.substr(path, request.find(' ', path) - path));
      answer = found != mAnswers.end() ? found->second : Page("", 404);
    }
    // With a pause the bytes go out singly, so mEnd is looked at between them. Without one the
    // whole rest is offered at once, and the loop goes on after a partial send.
    const size_t piece = answer.pause ? 1 : answer.bytes.size();
    for (size_t at = 0; at < answer.bytes.size() && !mEnd;) {
      if (answer.pause) std::this_thread::sleep_for(std::chrono::milliseconds(answer.pause));
      // MSG_NOSIGNAL turns a visitor's hanging up into an error here, where SIGPIPE would end the
      // whole test program.
      const ssize_t sent =
          send(visitor, &answer.bytes[at], std::min(piece, answer.bytes.size() - at), MSG_NOSIGNAL);
      if (sent <= 0) return;
      at += static_cast<size_t>(sent);
    }
    while (answer.waits && !mEnd) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }

  const int mSocket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  int mPort = 0;
  std::atomic<bool> mEnd{false};
  std::mutex mMutex;
  std::map<std::string, Answer> mAnswers;
  std::string mHeard;
  std::vector<std::thread> mVisits;
  std::thread mThread;
};
