#pragma once
#include <qpdf/QPDFObjectHandle.hh>

#include <cstddef>
#include <memory>
#include <vector>

namespace headless {

/// A function of a document, from numbers to numbers: what makes an ordinary colour of an amount of ink.
class Function {
 public:
  /// Null for one that cannot be read.
  static std::unique_ptr<const Function> read(QPDFObjectHandle);
  virtual ~Function() = default;

  /// Empty when it has no answer.
  std::vector<double> at(std::vector<double> inputs) const;
  /// The steps that an answer takes at most, as an Effort counts them.
  virtual std::size_t cost() const { return 1; }

 protected:
  struct Limits {
    double low, high;
    double clamp(double value) const;
  };
  static std::vector<Limits> limitsOf(QPDFObjectHandle);
  /// The budget is how many functions may still be read: one may consist of others, and even of itself.
  static std::unique_ptr<const Function> read(QPDFObjectHandle, int& budget);

  virtual std::vector<double> value(const std::vector<double>& inputs) const = 0;

  std::vector<Limits> domain_, range_;
};

}  // namespace headless
