#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <thread>

// Gives what the work gives, or nothing when it takes longer. Sound servers that hang can keep a call for
// good: it is then left to a thread of its own, which drops the result. So the work must hold all that it
// uses.
template <class T>
std::optional<T> Patiently(double seconds, std::function<T()> work) {
  std::promise<T> promise;
  std::future<T> result = promise.get_future();
  std::thread([work = std::move(work), promise = std::move(promise)]() mutable {
    T value = work();
    work = nullptr;
    promise.set_value(std::move(value));
  }).detach();
  if (result.wait_for(std::chrono::duration<double>(seconds)) != std::future_status::ready) return {};
  return result.get();
}
