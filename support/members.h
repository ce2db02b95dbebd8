#pragma once

#include <array>
#include <cstddef>
#include <tuple>
#include <type_traits>

// Structs that name their members in a tuple `kMembers` can be walked through, so that code which treats all
// values alike needs no list of its own. AreAllMembers lets the compiler find a member that isn't named:
//
//   struct Look { int size; bool bold; static constexpr std::tuple kMembers{&Look::size, &Look::bold}; };
//   static_assert(AreAllMembers<Look>);

namespace members {

struct Anything {
  template <class T>
  operator T() const;
};

template <class T, class... Values>
consteval size_t Count() {
  if constexpr (requires { T{Values()..., Anything()}; }) {
    return Count<T, Values..., Anything>();
  } else {
    return sizeof...(Values);
  }
}

template <class T>
inline constexpr bool kIsArray = false;
template <class T, size_t N>
inline constexpr bool kIsArray<std::array<T, N>> = true;

}  // namespace members

template <class T>
inline constexpr bool AreAllMembers = members::Count<T>() == std::tuple_size_v<decltype(T::kMembers)>;

// Calls visit(value, sameValueOfTheOther...) for each value of some structs of one type, side by side and in
// a fixed order. Arrays and structs with `kMembers` are entered; all else is a value.
template <class Visit, class T, class... Others>
void ForEachValue(const Visit& visit, T& object, Others&... others) {
  if constexpr (requires { T::kMembers; }) {
    const auto enter = [&](auto member) { ForEachValue(visit, object.*member, others.*member...); };
    std::apply([&](auto... member) { (enter(member), ...); }, T::kMembers);
  } else if constexpr (members::kIsArray<std::remove_const_t<T>>) {
    for (size_t i = 0; i < object.size(); ++i) ForEachValue(visit, object[i], others[i]...);
  } else {
    visit(object, others...);
  }
}
