#pragma once

#include <cstdint>
#include <vector>

// A wave that the user drew: points, and the table of one cycle that is worked out from them.
class CustomWaveform {
 public:
  struct Point {
    double x = 0;      // 0 to 1
    double y = 0;      // -1 to 1
    double curve = 0;  // of the way to the next point, -1 to 1; 0 is a straight line
    uint8_t flag = 0;  // 1: that way is S-shaped

    bool operator==(const Point&) const = default;
  };
  static constexpr int kTableSize = 2049;  // entry i lies at i / 2048

  CustomWaveform() { ResetToSine(); }

  // Sorted by x. Who changes them calls RenderTable.
  std::vector<Point> points;
  std::vector<double> table;

  void RenderTable();
  static std::vector<Point> SinePoints() { return {{0, 0}, {0.25, 1}, {0.5, 0}, {0.75, -1}, {1, 0}}; }
  // From left to right. Each way keeps its bend.
  static std::vector<Point> Mirrored(const std::vector<Point>& points);
  void ResetToSine();  // five points that a triangle goes through

  // From the points; exact, but slow.
  double CalculateSampleFromPoints(double phase) const;
  // From the table, in lines or in smooth curves. Any phase; 0 for one that isn't finite.
  double GetSample(double phase) const;
  double GetSampleCubic(double phase) const;
};
