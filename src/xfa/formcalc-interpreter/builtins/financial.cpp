// Loans and annuities. A rate is per period unless it is called annual.

#include <fmt/core.h>

#include <array>
#include <cmath>

#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/decimals.h"

namespace formcalc_interpreter::builtins {
namespace {

// Bounds the loops of IPmt and PPmt, which run month by month.
constexpr size_t kMaxMonths = 12'000;

using Three = std::array<double, 3>;

// NaN passes, and so becomes the result.
Result<Three> three_positive(const Arguments& args, std::string_view name, std::string_view what) {
  // The numbers keep the order of the arguments, and the callers unpack them by position.
  const Three numbers{args.number(0), args.number(1), args.number(2)};
  for (const double number : numbers) {
    if (number <= 0) return runtime_error(fmt::format("{} requires positive {}", name, what));
  }
  return numbers;
}

// This is payment * (1 - (1 + rate)^-periods) / rate. expm1 and log1p keep its digits when the
// rate is close to 0, where the plain form would subtract nearly equal numbers. The rate must not
// be 0, which would divide 0 by 0.
double present_value(double payment, double rate, double periods) {
  return payment * -std::expm1(-periods * std::log1p(rate)) / rate;
}

Result<Value> builtin_fv(const Arguments& args) {
  // three_positive does not fit here, because a rate of 0 is allowed. It has its own case below,
  // where the formula would divide 0 by 0.
  const auto [payment, rate, periods] = Three{args.number(0), args.number(1), args.number(2)};
  if (payment <= 0 || rate < 0 || periods <= 0) {
    return runtime_error("FV requires positive payment and periods, and a non-negative rate");
  }
  return rate == 0 ? payment * periods : payment * (std::pow(1 + rate, periods) - 1) / rate;
}

Result<Value> builtin_pv(const Arguments& args) {
  TRY_ASSIGN(const Three given, three_positive(args, "PV", "payment, rate, and periods"));
  return std::apply(present_value, given);
}

Result<Value> builtin_pmt(const Arguments& args) {
  TRY_ASSIGN(const Three given, three_positive(args, "Pmt", "principal, rate, and periods"));
  const auto [principal, rate, periods] = given;
  // The inverse of present_value: the payment whose present value is the principal.
  return principal * rate / (1 - std::pow(1 + rate, -periods));
}

Result<Value> builtin_npv(const Arguments& args) {
  const double rate = args.number(0);
  if (rate <= 0) return runtime_error("NPV requires a positive discount rate");
  double total = 0;
  // The rate is argument 0, so the index of a payment is also the number of periods it is
  // discounted by. For a rate of 0.1, 110 and 121 give 110 / 1.1 + 121 / 1.21 = 200.
  for (size_t k = 1; k < args.values.size(); ++k) {
    total += args.number(k) / std::pow(1 + rate, static_cast<double>(k));
  }
  return total;
}

Result<Value> builtin_rate(const Arguments& args) {
  TRY_ASSIGN(const Three given,
             three_positive(args, "Rate", "future value, present value, and periods"));
  const auto [future, present, periods] = given;
  // Growth from 100 to 121 in 2 periods gives the square root of 1.21, less 1, which is 0.1.
  return std::pow(future / present, 1 / periods) - 1;
}

Result<Value> builtin_term(const Arguments& args) {
  TRY_ASSIGN(const Three given, three_positive(args, "Term", "payment, rate, and future value"));
  const auto [payment, rate, future] = given;
  // The formula of FV solved for the periods. A payment of 1 at a rate of 1 reaches 15 after
  // log(16) / log(2) = 4.
  return std::log(future * rate / payment + 1) / std::log(rate + 1);
}

Result<Value> builtin_cterm(const Arguments& args) {
  TRY_ASSIGN(const Three given,
             three_positive(args, "CTerm", "rate, future value, and present value"));
  const auto [rate, future, present] = given;
  // A single sum that grows with no payments. From 1 to 8 at a rate of 1 takes log(8) / log(2) = 3
  // periods.
  return std::log(future / present) / std::log(1 + rate);
}

constexpr int kHalvings = 100;

// No closed formula gives the rate, so it is found by halving an interval that contains it. The
// work is charged before the loop starts.
Result<Value> builtin_apr(const Arguments& args) {
  TRY_ASSIGN(const Three given,
             three_positive(args, "Apr", "principal, payment, and period count"));
  TRY(args.budget.charge_work(kHalvings));
  const auto [principal, payment, periods] = given;
  const double interest = decimals::add(decimals::multiply(payment, periods), -principal);
  // Payments that just add up to the principal, such as 96 of 100 for 9600, mean a rate of 0. That
  // ends here, as present_value cannot take it.
  if (interest == 0 || std::isnan(interest)) return interest;
  // The higher the rate, the less the payments are worth today.
  double low = interest > 0 ? 0 : -1;
  // At a rate of payment / principal the interest alone uses up the payment, so the true rate is
  // lower. If less is paid back than was lent, the rate lies between -1 and 0: one payment of 1000
  // for 1210 gives about -0.1736 a month.
  double high = interest > 0 ? payment / principal : 0;
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = (low + high) / 2;
    (present_value(payment, middle, periods) > principal ? low : high) = middle;
  }
  // The search is for a monthly rate, and the annual one is twelve times that, without
  // compounding.
  return 12 * high;
}

// A loan, and the months of it that are asked about.
struct Schedule {
  static Result<Schedule> read(const Arguments& args, std::string_view name) {
    TRY_ASSIGN(const Three given,
               three_positive(args, name, "principal, annual rate, and payment"));
    // `count` turns a negative or fractional month below 1 into 0, which the next check refuses.
    const size_t first = args.count(3);
    const size_t months = args.count(4);
    if (first == 0 || months == 0) {
      return runtime_error(fmt::format("{} requires positive month indexes", name));
    }
    // The last month is included, so month 2 with a count of 1 ends at 2. Both counts passed
    // through int64, so a 64-bit sum cannot wrap.
    const size_t last = first + months - 1;
    if (last > kMaxMonths) {
      return runtime_error(fmt::format("{} supports at most {} months", name, kMaxMonths));
    }
    // Sixteen months cost one step. The charge follows `last` and not the count, since the loops
    // begin at month 1 whatever is asked.
    TRY(args.budget.charge_work(last / 16));
    return Schedule{given[0], given[1] / 12, given[2], first, last};
  }

  // Begins as the principal, and the callers lower it month by month in their own copy.
  double balance;
  double monthly_rate;
  double payment;
  size_t first;
  size_t last;
};

Result<Value> builtin_ipmt(const Arguments& args) {
  TRY_ASSIGN(Schedule loan, Schedule::read(args, "IPmt"));
  // Such a payment would not lower the balance. The result is 0 here, where PPmt gives an error.
  if (loan.payment <= loan.balance * loan.monthly_rate) return 0.0;
  double total = 0;
  // The earlier months are run through for their effect on the balance. With 1000 at 0.12 a year
  // and a payment of 110, month 1 has interest of 10 and leaves 900, so month 2 has interest of 9.
  for (size_t month = 1; month <= loan.last; ++month) {
    const double interest = loan.monthly_rate * loan.balance;
    if (month >= loan.first) total += interest;
    loan.balance += interest - loan.payment;
  }
  return total;
}

Result<Value> builtin_ppmt(const Arguments& args) {
  TRY_ASSIGN(Schedule loan, Schedule::read(args, "PPmt"));
  double total = 0;
  for (size_t month = 1; month <= loan.last; ++month) {
    // What the interest leaves of the payment. In the same loan that is 100 and then 101, so the
    // first two months repay 201.
    const double repaid = loan.payment - loan.monthly_rate * loan.balance;
    if (repaid <= 0) return runtime_error("PPmt payment must exceed the monthly interest load");
    if (month >= loan.first) total += repaid;
    loan.balance -= repaid;
  }
  return total;
}

// NPV alone takes any number of payments after its rate. A null argument makes the result null in
// each of these.
constexpr Builtin kFinancialBuiltins[] = {
    {"Apr", builtin_apr, 3, 3},   {"CTerm", builtin_cterm, 3, 3}, {"FV", builtin_fv, 3, 3},
    {"IPmt", builtin_ipmt, 5, 5}, {"NPV", builtin_npv, 2, kAny},  {"Pmt", builtin_pmt, 3, 3},
    {"PPmt", builtin_ppmt, 5, 5}, {"PV", builtin_pv, 3, 3},       {"Rate", builtin_rate, 3, 3},
    {"Term", builtin_term, 3, 3},
};

}  // namespace

Family financial_builtins() { return kFinancialBuiltins; }

}  // namespace formcalc_interpreter::builtins
