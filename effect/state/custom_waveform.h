#pragma once

#include <memory>
#include <vector>

namespace velmora_fx {

// A wave that the user drew: points, and the table of one cycle that is worked out from them. The instrument
// has one of its own, whose points join in other curves.
class CustomWaveform {
 public:
  struct Point {
    double x = 0;      // 0 to 1
    double y = 0;      // -1 to 1
    double curve = 0;  // of the way to the next point: -1 straight, 0 round, 1 steep

    bool operator==(const Point&) const = default;
  };
  static constexpr int kTableSize = 2049;  // entry i lies at i / 2048
  static constexpr int kMostPoints = 2048;

  CustomWaveform() { ResetToSine(); }

  // In ascending order of x. Who changes them calls GenerateLUT.
  std::vector<Point> points;
  // Finished tables never change, so the sound may go on reading an older one.
  using Table = std::shared_ptr<const std::vector<double>>;
  Table table;

  double CalculateSampleFromPoints(double x) const;
  void GenerateLUT();
  void ResetToSine();

 private:
  CustomWaveform(std::vector<Point> its, Table itsTable)
      : points(std::move(its)), table(std::move(itsTable)) {}
  Table Render() const;
};

}  // namespace velmora_fx
