#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "xfa/formcalc-interpreter/value.h"

namespace formcalc_interpreter::interpreter {

// The variables of a script. Scoping is dynamic: a function sees those of its caller. A lookup
// costs the same however many scopes are open.
class Env {
 public:
  // Open for its lifetime.
  class Scope {
   public:
    explicit Scope(Env& env) : env_(env), first_(env.declared_.size()) { ++env_.depth_; }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
    ~Scope() {
      for (; env_.declared_.size() > first_; env_.declared_.pop_back()) {
        env_.declared_.back()->pop_back();
      }
      --env_.depth_;
    }

   private:
    Env& env_;
    size_t first_;
  };

  // The innermost variable of that name. The pointer holds until the next declaration.
  Value* get(const std::string& name) {
    const auto found = variables_.find(name);
    return found == variables_.end() || found->second.empty() ? nullptr
                                                              : &found->second.back().value;
  }

  // In the innermost scope, hiding any variable further out.
  void declare(const std::string& name, Value value) {
    Bindings& bindings = variables_[name];
    if (bindings.empty() || bindings.back().depth != depth_) {
      bindings.push_back({depth_});
      declared_.push_back(&bindings);
    }
    bindings.back().value = std::move(value);
  }

  void set(const std::string& name, Value value) {
    if (Value* variable = get(name)) {
      *variable = std::move(value);
    } else {
      declare(name, std::move(value));
    }
  }

 private:
  struct Binding {
    size_t depth;
    Value value;
  };
  using Bindings = std::vector<Binding>;  // of one name, innermost last

  std::unordered_map<std::string, Bindings> variables_;
  std::vector<Bindings*> declared_;  // in order, so that a scope can undo its own
  size_t depth_ = 0;
};

}  // namespace formcalc_interpreter::interpreter
