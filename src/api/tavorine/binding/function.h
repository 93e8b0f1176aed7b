// C++ functions as Python callables. Parameter and result types choose the conversions.
#pragma once

#include "api/tavorine/binding/object.h"

#include <algorithm>
#include <array>
#include <functional>
#include <tuple>
#include <type_traits>

#include "api/tavorine/binding/convert.h"
#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/binding/signature.h"
#include "base/support/work.h"

namespace tavorine::py {

// A text signature as a template argument.
template <size_t N>
struct SignatureText {
  consteval SignatureText(const char (&literal)[N]) { std::ranges::copy(literal, characters); }
  constexpr std::string_view view() const { return {characters, N - 1}; }

  char characters[N];
};

namespace detail {

// The tuple of a callable's parameters, with and without the first, which a method's object fills.
template <typename R, typename... Ps>
std::tuple<std::decay_t<Ps>...> parameters(R (*)(Ps...));
template <typename R, typename Self, typename... Ps>
std::tuple<std::decay_t<Ps>...> parameters_after_self(R (*)(Self, Ps...));
template <typename R, typename Self, typename... Ps>
std::tuple<std::decay_t<Ps>...> parameters_after_self(R (Self::*)(Ps...));
template <typename R, typename Self, typename... Ps>
std::tuple<std::decay_t<Ps>...> parameters_after_self(R (Self::*)(Ps...) const);

template <typename T>
T convert_argument(PyObject* argument, std::string_view name) {
  try {
    return from_python<T>(argument);
  } catch (const ErrorSet&) {
    blame_argument(name);
  }
}

template <typename Callable, typename... Arguments>
PyObject* invoke_for_python(Callable callable, Arguments&&... arguments) {
  if constexpr (std::is_void_v<std::invoke_result_t<Callable, Arguments...>>) {
    std::invoke(callable, std::forward<Arguments>(arguments)...);
    return Object::none().release();
  } else {
    return to_python(std::invoke(callable, std::forward<Arguments>(arguments)...)).release();
  }
}

// Converting can run Python code, so all arguments are converted, in order, before the call starts.
template <SignatureText kText, typename Parameters, typename Callable, typename... Self>
PyObject* bind_and_invoke(Callable callable, PyObject* positional, PyObject* keywords,
                          Self&... self) {
  static const Signature signature(kText.view());
  std::array<PyObject*, std::tuple_size_v<Parameters>> bound;
  signature.bind(positional, keywords, bound);
  return [&]<size_t... I>(std::index_sequence<I...>) {
    [[maybe_unused]] Parameters values{convert_argument<std::tuple_element_t<I, Parameters>>(
        bound[I], signature.parameter_name(I))...};
    return invoke_for_python(callable, self..., std::move(std::get<I>(values))...);
  }(std::make_index_sequence<std::tuple_size_v<Parameters>>());
}

// Of a function that no object limits. It may bring in a file, whose size then sets the limit.
template <SignatureText kText, auto kFunction>
PyObject* call_function(PyObject* positional, PyObject* keywords, PyObject* fault_type = nullptr) {
  using Parameters = decltype(parameters(kFunction));
  const auto limited = [&] {
    const auto limit = support::WorkLimit::for_call();
    return bind_and_invoke<kText, Parameters>(kFunction, positional, keywords);
  };
  return guard(limited, fault_type);
}

// The signature, the separator by which the interpreter knows it, and the documentation.
std::string docstring(std::string_view signature, std::string_view doc);

// Its texts live as long as the process, as the interpreter requires.
PyMethodDef method_definition(std::string_view signature, std::string_view doc,
                              PyCFunctionWithKeywords call, int flags = 0);

void add_function(const Object& module, const PyMethodDef& definition);

}  // namespace detail

template <SignatureText kText, auto kFunction>
void add_function(const Object& module, std::string_view doc) {
  const auto call = [](PyObject*, PyObject* positional, PyObject* keywords) {
    return detail::call_function<kText, kFunction>(positional, keywords);
  };
  detail::add_function(module, detail::method_definition(kText.view(), doc, call));
}

// A copy that is never destroyed, for what the interpreter points at until the process ends.
template <typename T>
T& immortal(T value) {
  return *new T(std::move(value));
}

}  // namespace tavorine::py
