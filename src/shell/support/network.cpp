#include <arpa/inet.h>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <memory>
#include <string>

#include "shell/support/platform.h"

// Limits of time are kept without an alarm: its signal belongs to the host.

bool mdNetworkResolveHostname(const char* name, char* address, std::uint32_t seconds) {
  /// What the C library's own thread works on.
  struct Request {
    explicit Request(const char* host) : name(host) {
      hints.ai_family = AF_INET;
      hints.ai_socktype = SOCK_STREAM;
      look.ar_name = name.c_str();
      look.ar_request = &hints;
    }
    ~Request() {
      if (look.ar_result != nullptr) ::freeaddrinfo(look.ar_result);
    }
    std::string name;
    addrinfo hints{};
    gaicb look{};
  };

  *address = 0;
  auto request = std::make_unique<Request>(name);
  gaicb* list[] = {&request->look};
  if (::getaddrinfo_a(GAI_NOWAIT, list, 1, nullptr) != 0) return false;
  const timespec limit{static_cast<time_t>(seconds), 0};
  while (::gai_error(list[0]) == EAI_INPROGRESS &&
         ::gai_suspend(list, 1, seconds != 0 ? &limit : nullptr) == EAI_INTR) {
  }
  if (::gai_error(list[0]) == EAI_INPROGRESS && ::gai_cancel(list[0]) == EAI_NOTCANCELED) {
    request.release();  // the library still writes into it
    return false;
  }
  if (::gai_error(list[0]) != 0 || request->look.ar_result == nullptr) return false;
  const auto* const first = reinterpret_cast<const sockaddr_in*>(request->look.ar_result->ai_addr);
  return ::inet_ntop(AF_INET, &first->sin_addr, address, INET_ADDRSTRLEN) != nullptr;
}

bool mdNetworkCanConnect(const char* address, std::uint16_t port, std::uint32_t milliseconds) {
  sockaddr_in target{};
  target.sin_family = AF_INET;
  target.sin_port = htons(port);
  if (::inet_pton(AF_INET, address, &target.sin_addr) != 1) return false;
  const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (socket < 0) return false;
  bool connected = ::connect(socket, reinterpret_cast<const sockaddr*>(&target), sizeof target) == 0;
  if (!connected && errno == EINPROGRESS) {
    pollfd wait{socket, POLLOUT, 0};
    int error = 0;
    socklen_t size = sizeof error;
    connected = ::poll(&wait, 1, static_cast<int>(std::min<std::uint32_t>(milliseconds, INT_MAX))) == 1 &&
                ::getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
  }
  ::close(socket);
  return connected;
}
