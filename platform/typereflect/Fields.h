/*
 * Lists the members of an aggregate at compile time, without macros or registration. The number of
 * members is found by trying how many initialisers the struct accepts; fields() then binds that
 * many names and returns references to them. The names come from the text of __PRETTY_FUNCTION__
 * for a template whose argument is a pointer to the member. forEachField joins both, so that a
 * caller sees each name together with its member.
 */
#pragma once

// Access to the members of a plain struct, by name and in order. Structs need no registration.
#include <algorithm>
#include <concepts>
#include <cstddef>
#include <string_view>
#include <tuple>
#include <utility>

namespace refl {

// The number of empty marker bases of a struct. Each needs an initialiser.
template <class T> inline constexpr std::size_t markerBases = 0;

namespace detail {
// Stands for an initialiser of any type. The conversion needs no body, because it is only used
// inside a requires expression, which is never evaluated.
struct Any {
    template <class T> operator T() const;
};

// Adds one initialiser at a time until the struct accepts no more. For struct { int a; std::string
// b; }, one and two are accepted and three are not, so the result is 2.
template <class T, class... Given> consteval std::size_t initialisers() {
    if constexpr (requires { T{Given{}..., Any{}}; })
        return initialisers<T, Given..., Any>();
    else
        return sizeof...(Given);
}
} // namespace detail

// An empty base takes an initialiser of its own but is no member: with one marker base and three
// members, 4 - 1 = 3. A wrong markerBases makes the number of names in fields() differ from the
// number of members, which doesn't compile.
template <class T> inline constexpr std::size_t fieldCount = detail::initialisers<T>() - markerBases<T>;

// References to all members, as a tuple.
template <class T> constexpr auto fields(T& record) {
    // T is const when the record is, but markerBases is specialised for the plain type.
    constexpr std::size_t n = fieldCount<std::remove_const_t<T>>;
    // A structured binding needs its names spelled out, hence one branch per count. A new branch
    // at the end also needs a higher limit here.
    static_assert(n >= 1 && n <= 24, "add a line to refl::fields");
    if constexpr (n == 1) {
        // With auto& the names refer to the record itself, so the tuple can be used to change its
        // members; a const record gives const references.
        auto& [a] = record;
        return std::tie(a);
    } else if constexpr (n == 2) {
        auto& [a, b] = record;
        return std::tie(a, b);
    } else if constexpr (n == 3) {
        auto& [a, b, c] = record;
        return std::tie(a, b, c);
    } else if constexpr (n == 4) {
        auto& [a, b, c, d] = record;
        return std::tie(a, b, c, d);
    } else if constexpr (n == 5) {
        auto& [a, b, c, d, e] = record;
        return std::tie(a, b, c, d, e);
    } else if constexpr (n == 6) {
        auto& [a, b, c, d, e, f] = record;
        return std::tie(a, b, c, d, e, f);
    } else if constexpr (n == 7) {
        auto& [a, b, c, d, e, f, g] = record;
        return std::tie(a, b, c, d, e, f, g);
    } else if constexpr (n == 8) {
        auto& [a, b, c, d, e, f, g, h] = record;
        return std::tie(a, b, c, d, e, f, g, h);
    } else if constexpr (n == 9) {
        auto& [a, b, c, d, e, f, g, h, i] = record;
        return std::tie(a, b, c, d, e, f, g, h, i);
    } else if constexpr (n == 10) {
        auto& [a, b, c, d, e, f, g, h, i, j] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j);
    } else if constexpr (n == 11) {
        auto& [a, b, c, d, e, f, g, h, i, j, k] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k);
    } else if constexpr (n == 12) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l);
    } else if constexpr (n == 13) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m);
    } else if constexpr (n == 14) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n);
    } else if constexpr (n == 15) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o);
    } else if constexpr (n == 16) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p);
    } else if constexpr (n == 17) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q);
    } else if constexpr (n == 18) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r);
    } else if constexpr (n == 19) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s);
    } else if constexpr (n == 20) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t);
    } else if constexpr (n == 21) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u);
    } else if constexpr (n == 22) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v);
    } else if constexpr (n == 23) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w);
    } else if constexpr (n == 24) {
        auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w, x] = record;
        return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w, x);
    }
}

namespace detail {
template <class T> struct Holder { T value; };
// Declared but never defined: only addresses inside it are taken, at compile time, so T is never
// constructed.
template <class T> extern const Holder<T> nowhere; // only used for the names of its members
// Carries the pointer as a template argument, so that the member it points to appears in the text
// that nameOf reads.
template <class P> struct Member { P pointer; };
template <class P> Member(P) -> Member<P>;

template <Member M> consteval std::string_view nameOf() { // from "... value.X::result)} ..." or "... value.result}]"
    std::string_view s = __PRETTY_FUNCTION__;
    // If ")}" doesn't occur, rfind returns npos and the minimum picks the plain brace. The tail
    // must go first, because it may contain colons that the next search would find.
    s = s.substr(0, std::min(s.rfind(")}"), s.rfind('}'))); // search from the end, because X may contain brackets
    return s.substr(s.find_last_of(":.") + 1);
}
} // namespace detail

template <class T, std::size_t I> inline constexpr std::string_view
    fieldName = detail::nameOf<detail::Member{&std::get<I>(fields(detail::nowhere<T>.value))}>();

// The name of a struct without its namespace.
template <class T> consteval std::string_view typeName() { // from "... [with T = ns::X; ...]" or "... [T = ns::X]"
    std::string_view s = __PRETTY_FUNCTION__;
    // The 4 skips "T = " itself, which leaves "ns::X; ..." or "ns::X]".
    s.remove_prefix(s.find("T = ") + 4);
    s = s.substr(0, s.find_first_of(";]"));
    // Without a namespace rfind returns npos, and npos + 1 is 0, so the whole name is kept.
    return s.substr(s.rfind(':') + 1);
}

// Calls fn(name, member) for each member in order.
template <class T, class Fn> constexpr void forEachField(T& record, Fn&& fn) {
    auto all = fields(record);
    // The fold over the comma operator calls fn strictly from left to right and ignores its
    // results. For members id and name: fn("id", record.id), then fn("name", record.name).
    [&]<std::size_t... I>(std::index_sequence<I...>) {
        (fn(fieldName<std::remove_const_t<T>, I>, std::get<I>(all)), ...);
    }
    (std::make_index_sequence<std::tuple_size_v<decltype(all)>>{});
}

} // namespace refl
