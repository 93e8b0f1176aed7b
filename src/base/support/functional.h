// Small tools for passing behaviour around.
#pragma once

#include <concepts>
#include <memory>
#include <type_traits>
#include <utility>

namespace support {

// For std::visit: `Overloaded{[](int) {...}, [](float) {...}}`.
template <typename... Cases>
struct Overloaded : Cases... {
  using Cases::operator()...;
};
template <typename... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

// A borrowed callable, for parameters. Unlike std::function it never allocates.
template <typename Signature>
class FunctionRef;

template <typename R, typename... Args>
class FunctionRef<R(Args...)> {
 public:
  template <typename F>
    requires(!std::same_as<std::remove_cvref_t<F>, FunctionRef> &&
             std::is_invocable_r_v<R, F&, Args...>)
  FunctionRef(F&& function)  // NOLINT(bugprone-forwarding-reference-overload)
      : object_(const_cast<std::remove_cvref_t<F>*>(std::addressof(function))),
        call_([](void* object, Args... arguments) -> R {
          return (*static_cast<std::remove_reference_t<F>*>(object))(
              std::forward<Args>(arguments)...);
        }) {}

  R operator()(Args... arguments) const { return call_(object_, std::forward<Args>(arguments)...); }

 private:
  void* object_;
  R (*call_)(void*, Args...);
};

// Runs an action when the scope ends, however it ends.
template <typename F>
class [[nodiscard]] ScopeExit {
 public:
  explicit ScopeExit(F action) : action_(std::move(action)) {}
  ScopeExit(const ScopeExit&) = delete;
  ScopeExit& operator=(const ScopeExit&) = delete;
  ~ScopeExit() { action_(); }

 private:
  F action_;
};

}  // namespace support
