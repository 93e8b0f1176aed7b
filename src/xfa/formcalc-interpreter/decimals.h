// Arithmetic with the decimals that people read, of which few have an exact binary form.
//
// A number is shown with 15 digits. A result that misses a decimal of that length by no more than
// binary numbers are rounded is that decimal. Any other, such as a third, keeps all it has.
#pragma once

namespace formcalc_interpreter::decimals {

// As it is shown.
double shown(double number);

// The last digit is that of the larger operand: 1000.1 - 999.95 is 0.15.
double add(double a, double b);
double multiply(double a, double b);
double divide(double a, double b);
// With the sign of `a`.
double remainder(double a, double b);

}  // namespace formcalc_interpreter::decimals
