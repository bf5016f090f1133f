#pragma once

#include "engine/base/Texts.h"

#include <array>
#include <optional>
#include <string_view>
#include <type_traits>
#include <utility>

namespace lumora {

namespace detail {
template <auto member> constexpr std::string_view MemberName() {
    std::string_view name = __PRETTY_FUNCTION__;
    name = name.substr(name.find("member = ") + 9);
    name = name.substr(0, name.find_last_of(']'));
    // A number without a member is written as a cast: "(lumora::Fruit)7".
    return name.front() == '(' ? std::string_view() : name.substr(name.rfind(':') + 1);
}
template <class E, size_t... numbers> constexpr auto MemberNames(std::index_sequence<numbers...>) {
    return std::array{MemberName<E(numbers)>()...};
}
} // namespace detail

/// The names of an enumeration's members by their numbers, for those from 0 to 31.
template <class E>
requires std::is_enum_v<E>
inline constexpr auto namesOf = detail::MemberNames<E>(std::make_index_sequence<32>());

/// The member's name as it stands in the code; empty for a number that has no member.
template <class E>
requires std::is_enum_v<E>
constexpr std::string_view NameOf(E value) {
    return size_t(value) < namesOf<E>.size() ? namesOf<E>[size_t(value)] : std::string_view();
}

/// The member with this name, in any letter case.
template <class E>
requires std::is_enum_v<E> std::optional<E> FromName(std::string_view name) {
    for (size_t number = 0; number < namesOf<E>.size(); number++)
        if (!namesOf<E>[number].empty() && EqualsIgnoringCase(namesOf<E>[number], name)) return E(number);
    return {};
}

} // namespace lumora
