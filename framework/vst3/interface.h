#pragma once

#include <pthread.h>
#include <travesty/audio_processor.h>
#include <travesty/component.h>
#include <travesty/edit_controller.h>
#include <travesty/factory.h>
#include <travesty/host.h>
#include <travesty/view.h>

#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

// What plug-in and host need to talk to each other. An interface is a table of functions, and an object is
// known by a pointer to such a table.
namespace iplug::vst3 {

// One interface of an object of ours. The host holds its address and passes it to each function.
template <class Object>
struct Face {
  const void* table;
  Object* object;
};

// Some hosts end their threads wherever these are. While this one lives, the thread stays: taken out of the
// middle of our code, it would end the whole program.
class ThreadStays {
 public:
  ThreadStays() { pthread_setcancelstate(PTHREAD_CANCEL_DISABLE, &mBefore); }
  ~ThreadStays() noexcept(false) { pthread_setcancelstate(mBefore, nullptr); }  // it may end right here
  ThreadStays(const ThreadStays&) = delete;
  ThreadStays& operator=(const ThreadStays&) = delete;

 private:
  int mBefore = PTHREAD_CANCEL_ENABLE;
};

template <auto Method>
struct Call;
template <class Object, class Result, class... Arguments, Result (Object::*Method)(Arguments...)>
struct Call<Method> {
  static Result From(void* face, Arguments... arguments) {
    const ThreadStays stays;
    return Try(face, arguments...);
  }

 private:
  // No exception may reach the host: it wasn't built to expect one.
  static Result Try(void* face, Arguments... arguments) noexcept {
    try {
      return (static_cast<Face<Object>*>(face)->object->*Method)(arguments...);
    } catch (...) {
      if constexpr (std::is_same_v<Result, v3_result>) return V3_INTERNAL_ERR;
      if constexpr (!std::is_void_v<Result>) return Result{};
    }
  }
};
// A function of a table that calls this method of the object.
template <auto Method>
inline constexpr auto kCall = &Call<Method>::From;

// The three functions that every table begins with.
template <class Object>
inline constexpr v3_funknown kUnknown{kCall<&Object::QueryInterface>, kCall<&Object::AddRef>,
                                      kCall<&Object::Release>};

// Holds one reference to an object of the other side.
template <class T>
class Ref {
 public:
  Ref() = default;
  // Any object, asked for this interface; null when it hasn't got it.
  Ref(void* object, const v3_tuid id) {
    if (!object) return;
    void* found = nullptr;
    if ((*static_cast<v3_funknown**>(object))->query_interface(object, id, &found) == V3_OK)
      mObject = static_cast<T**>(found);
  }
  explicit Ref(T** object) : mObject(object) {  // adds one
    if (mObject) v3_cpp_obj_ref(mObject);
  }
  Ref(Ref&& other) noexcept : mObject(std::exchange(other.mObject, nullptr)) {}
  Ref& operator=(Ref&& other) noexcept {
    std::swap(mObject, other.mObject);
    return *this;
  }
  ~Ref() {
    if (mObject) v3_cpp_obj_unref(mObject);
  }

  explicit operator bool() const { return mObject; }
  T** Get() const { return mObject; }  // the first argument of every function
  T* operator->() const { return v3_cpp_obj(mObject); }

 private:
  T** mObject = nullptr;
};

inline bool IsOneOf(const uint8_t* id) {
  return false;
}
template <class... Others>
bool IsOneOf(const uint8_t* id, const v3_tuid first, const Others&... others) {
  return v3_tuid_match(id, first) || IsOneOf(id, others...);
}

// Texts cross over in units of 16 bits. What is too long is cut between characters.
void WriteText(std::string_view text, int16_t* target, size_t size);
std::string ReadText(const int16_t* text, size_t size);
void WriteText(std::string_view text, char* target, size_t size);

template <class Unit, size_t N>
void WriteText(std::string_view text, Unit (&target)[N]) {
  WriteText(text, target, N);
}

}  // namespace iplug::vst3
