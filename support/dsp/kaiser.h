#pragma once

// What filters of finite length are made of.

double Sinc(double x);  // sin(pi x) / (pi x)
// From -1 to 1; the shape decides how deep it falls. 8 stands for some 80 dB, 9 for 90.
double KaiserWindow(double place, double shape);
