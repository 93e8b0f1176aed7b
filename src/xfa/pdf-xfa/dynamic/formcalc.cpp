/*
 * Collects the FormCalc scripts of two activities into jobs, compiling each distinct text once,
 * and runs them in order over one shared form, index and budget. Each phase repeats its jobs in
 * passes. A counter of tree changes drives this: a job is due only if something was written since
 * its last run ended, and a pass without writes ends the phase. The jobs point into the compiled
 * programs, whose keys are views of the tree's script texts, so both must stay put until the last
 * phase is over.
 */
#include "xfa/pdf-xfa/dynamic/formcalc.h"

#include <fmt/core.h>

#include <algorithm>
#include <cstdio>
#include <unordered_map>

#include "xfa/formcalc-interpreter/interpreter.h"
#include "xfa/formcalc-interpreter/parser.h"
#include "xfa/pdf-xfa/dynamic/resolver.h"
#include "xfa/pdf-xfa/dynamic/switches.h"

namespace pdf_xfa::dynamic {
namespace {

namespace formcalc = formcalc_interpreter;
using formcalc::FormCalcError;
using xfa_layout_engine::form::EventScript;
using xfa_layout_engine::form::ScriptLanguage;

struct Phase {
  std::string_view activity;
  int max_passes;
  // Whether the script's result becomes the raw value of its node.
  bool stores_result;
};

constexpr Phase kInitialize{"initialize", 1, false};
// Totals of totals take a pass for each level; scripts that undo each other never come to rest.
constexpr Phase kCalculate{"calculate", 20, true};

using Program = formcalc::Result<formcalc::ast::Block>;

struct Job {
  FormNodeId node;
  // Points into the map of Programs, which keeps its elements in place while it grows.
  const Program* program;
  // Of its last run.
  std::optional<uint64_t> writes_seen = std::nullopt;  // by its end
  bool has_failed = false;
  bool asked_for_unknown = false;
  // What its field held before the script ran, and what the script made of it. When it runs again,
  // it starts from the former.
  std::string input = {};
  std::string result = {};
};

// Of all distinct scripts together. Their tokens and trees can be a hundred times as large.
constexpr size_t kMaxSourceBytes = 4 << 20;

// Compiles each distinct text once: the rows of a table all carry the same scripts.
class Programs {
 public:
  // Goes through the nodes by id, so the jobs of one node are adjacent; run_phase() relies on
  // that.
  std::vector<Job> jobs(const FormTree& tree, const Phase& phase) {
    std::vector<Job> jobs;
    for (FormNodeId id = 0; id < tree.metas.size(); ++id) {
      for (const EventScript& script : tree.metas[id].event_scripts) {
        if (script.language != ScriptLanguage::FormCalc || script.activity != phase.activity) {
          continue;
        }
        const auto [entry, is_new] = by_source_.try_emplace(script.script);
        // A text that failed to compile is kept too, so each of its jobs reports the same error
        // without compiling again.
        if (is_new) entry->second = compile(script.script);
        jobs.push_back({id, &entry->second});
      }
    }
    return jobs;
  }

 private:
  Program compile(std::string_view source) {
    // A text that does not fit is not charged, so a shorter one may still fit later. After 3 MiB,
    // a text of 2 MiB fails, but one of 1 MiB compiles.
    if (source.size() > source_bytes_left_) {
      return support::fail(FormCalcError::lexer({}, "scripts too long"));
    }
    source_bytes_left_ -= source.size();
    TRY_ASSIGN(auto tokens, formcalc::lexer::tokenize(source));
    return formcalc::parser::parse(std::move(tokens));
  }

  std::unordered_map<std::string_view, Program> by_source_;
  size_t source_bytes_left_ = kMaxSourceBytes;
};

void formcalc_debug_emit(std::string_view stage, const Phase& phase, const FormCalcError& error) {
  if (!is_switched_on("XFA_FORMCALC_DEBUG")) return;
  std::string message = error.message();
  // Keeps each error on one line of output.
  std::ranges::replace_if(
      message, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  const std::string line =
      fmt::format("XFA_FORMCALC_DEBUG stage={} activity=\"{}\" message=\"{}\"\n", stage,
                  phase.activity, message);
  std::fputs(line.c_str(), stderr);
}

class Runner {
 public:
  Runner(FormTree& tree, FormNodeId root, DynamicScriptOutcome& outcome)
      : form_(tree, root), outcome_(outcome) {
    if (runtime_diag_enabled()) form_.presence_log = &outcome.presence_mutations;
  }

  // Until every script has seen what the others wrote.
  void run_phase(const Phase& phase, std::vector<Job> jobs) {
    for (int pass = 0; pass < phase.max_passes; ++pass) {
      const uint64_t writes_before = writes_;
      // Decided once for all the scripts of a node.
      bool is_skipped = false;
      // Say A totals B and both write in pass 1: A has seen 1 write, B 2. In pass 2 A runs again
      // and makes it 3; B runs, changes nothing and has seen 3 as well. Pass 3 skips both and ends
      // the phase.
      for (size_t i = 0; i < jobs.size(); ++i) {
        if (i == 0 || jobs[i].node != jobs[i - 1].node) is_skipped = lies_in_hidden(jobs[i].node);
        if (is_skipped || jobs[i].writes_seen == writes_) continue;
        run(phase, jobs[i]);
        jobs[i].writes_seen = writes_;
      }
      if (writes_ == writes_before) break;
    }
    for (const Job& job : jobs) {
      // A job that was skipped in every pass has no writes_seen and is not counted.
      if (!job.writes_seen || job.asked_for_unknown) continue;
      ++outcome_.formcalc_run;
      if (job.has_failed) ++outcome_.formcalc_errors;
    }
  }

  uint64_t writes() const { return writes_; }

 private:
  // Looks at the ancestors only: a node that is itself hidden still runs its scripts.
  bool lies_in_hidden(FormNodeId id) const {
    for (auto node = form_.index.parent(id); node; node = form_.index.parent(*node)) {
      if (form_.tree.metas[*node].presence != Presence::Visible) return true;
    }
    return false;
  }

  void run(const Phase& phase, Job& job) {
    const Program& program = *job.program;
    // Stands until the script has both compiled and run to its end.
    job.has_failed = true;
    job.asked_for_unknown = false;
    if (!program) {
      const bool in_lexer = program.error().kind() == FormCalcError::Kind::Lexer;
      formcalc_debug_emit(in_lexer ? "lexer" : "parser", phase, program.error());
    } else if (const auto done = execute(phase, job, *program); !done) {
      formcalc_debug_emit("interpreter", phase, done.error());
    } else {
      job.has_failed = false;
    }
  }

  formcalc::Result<> execute(const Phase& phase, Job& job, const formcalc::ast::Block& script) {
    ScriptBudget& budget = form_.budget;
    if (budget.is_exhausted()) return formcalc::Budget::instruction_limit();

    const auto* field = form_.tree.nodes[job.node].as<xfa_layout_engine::form::Field>();
    const std::string_view value = field != nullptr ? field->value : std::string_view();
    // A value other than the script's last result was written by someone else and becomes the new
    // input. If a script adds 1 to its own field of 5, the field holds 6; on the next run it still
    // equals the result, so the script starts from 5 again and does not climb to 7.
    if (value != job.result) job.input = value;

    FormTreeSomResolver resolver(form_, job.node, job.input);
    formcalc::interpreter::Interpreter interpreter(budget.steps_left());
    const auto result = interpreter.exec_with_resolver(script, resolver);
    // Charged before the result is stored, and for failed scripts too. Once this empties the
    // budget, write_raw_value() stores nothing.
    budget.charge_steps(interpreter.work_spent());
    if (result && phase.stores_result) resolver.write_raw_value(job.node, *result);
    writes_ += resolver.writes();
    if (field != nullptr) job.result = field->value;
    job.asked_for_unknown = resolver.asked_for_unknown();

    if (!result) return support::fail(result.error());
    // The resolver finds and writes nothing once the budget is gone, so a script that ended
    // normally may still have worked with gaps. It counts as failed.
    if (budget.is_exhausted()) return formcalc::Budget::instruction_limit();
    return {};
  }

  ScriptedForm form_;
  DynamicScriptOutcome& outcome_;
  uint64_t writes_ = 0;
};

}  // namespace

uint64_t run_formcalc(FormTree& tree, FormNodeId root, DynamicScriptOutcome& outcome) {
  Programs programs;
  const std::vector<Job> initializations = programs.jobs(tree, kInitialize);
  const std::vector<Job> calculations = programs.jobs(tree, kCalculate);
  // Spares forms without such scripts the building of the index.
  if (initializations.empty() && calculations.empty()) return 0;

  Runner runner(tree, root, outcome);
  runner.run_phase(kInitialize, initializations);
  runner.run_phase(kCalculate, calculations);
  return runner.writes();
}

}  // namespace pdf_xfa::dynamic
