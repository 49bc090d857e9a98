/*
 * Reads the functions that PDF files use for tints and shadings, and computes their values.
 * Function::read picks a subclass by /FunctionType and hands it the domain and range only once it
 * is built, so the subclasses' own readers get counts passed in or do without. Function::at is the
 * way in for values: it clamps the inputs, calls the subclass's value() and then checks and clamps
 * what comes back. A function that cannot be read is null, and a calculation that fails gives an
 * empty list. One budget is shared by a function and all those nested in it.
 */
#include "headless/content/functions.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "headless/content/lexer.h"
#include "headless/store.h"

namespace headless {
namespace {

constexpr std::size_t kMostTable = 4 << 20;     ///< Bytes, unpacked.
constexpr std::size_t kMostProgram = 64 << 10;  ///< Bytes of its text; true ones have some hundred.
// The work doubles with each input, as a value is mixed from all corners around it: 8 inputs make
// 256 corners.
constexpr std::size_t kMostTableInputs = 8;
constexpr int kMostFunctions = 100;

// The clamp keeps later products and casts within reach. The second argument stands in for a key
// that is missing or no number.
double valueOf(QPDFObjectHandle object, double otherwise = 0) {
  return object.isNumber() ? std::clamp(object.getNumericValue(), -1e9, 1e9) : otherwise;
}

// An item that is no number becomes 0 and keeps its place, so the pairs and counts built on the
// list do not shift.
std::vector<double> numbersOf(QPDFObjectHandle array) {
  std::vector<double> numbers;
  if (array.isArray())
    for (auto& item : array.getArrayAsVector()) numbers.push_back(valueOf(item));
  return numbers;
}

double between(double share, double low, double high) { return low + share * (high - low); }

/// Values at the points of a grid, and what lies between them.
class Table : public Function {
 public:
  // Checks the shape and size of the grid before any data is unpacked, so that value() and
  // sample() can index without checks of their own.
  static std::unique_ptr<Function> read(QPDFObjectHandle stream, std::size_t inputs, std::size_t outputs) {
    auto table = std::make_unique<Table>();
    auto dict = stream.getDict();
    // Clamped to just past the valid range: a negative number becomes 0 and a huge one 33, and the
    // test for 1 to 32 below still refuses both.
    table->bits_ = static_cast<std::size_t>(std::clamp(valueOf(dict.getKey("/BitsPerSample")), 0.0, 33.0));
    table->outputs_ = outputs;
    table->encode_ = limitsOf(dict.getKey("/Encode"));
    table->decode_ = limitsOf(dict.getKey("/Decode"));
    // Counted as a double, because a product of sizes from a file could wrap around in an integer.
    // Three outputs of 8 bits on a 16 by 16 grid make 6144 bits, or 768 bytes.
    double bits = static_cast<double>(outputs * table->bits_);
    for (const double size : numbersOf(dict.getKey("/Size"))) {
      // Written as a negation so that NaN is refused too. A size of at least 1 also keeps
      // sizes_[i] - 1 from wrapping.
      if (!(size >= 1 && size < 1e9)) return nullptr;
      table->sizes_.push_back(static_cast<std::size_t>(size));
      bits *= std::floor(size);
    }
    if (table->bits_ < 1 || table->bits_ > 32 || inputs > kMostTableInputs || table->sizes_.size() != inputs)
      return nullptr;
    if (bits > 8.0 * kMostTable) return nullptr;
    table->data_ = decodedStart(stream, static_cast<std::size_t>(std::ceil(bits / 8)));
    // Data that ends early is refused as a whole, since sample() reads up to the last grid point.
    if (static_cast<double>(table->data_.size()) * 8 < bits) return nullptr;
    table->data_.resize(static_cast<std::size_t>(std::ceil(bits / 8)));
    return table;
  }
  // Grows with the bits read for one value: 3 outputs of 8 bits and 2 inputs give 24 * 4 / 32 + 1
  // = 4.
  std::size_t cost() const override { return (outputs_ * bits_ << sizes_.size()) / 32 + 1; }

 private:
  // Finds the place of the inputs in the grid, then mixes the surrounding points by their
  // nearness, and finally stretches the mix to the output limits.
  std::vector<double> value(const std::vector<double>& inputs) const override {
    std::vector<double> place;  // in the grid
    for (std::size_t i = 0; i < inputs.size(); ++i) {
      const double last = static_cast<double>(sizes_[i] - 1);
      // Without /Encode an input spans its whole side of the grid.
      const Limits from = domain_[i], to = i < encode_.size() ? encode_[i] : Limits{0, last};
      const double share = from.high > from.low ? (inputs[i] - from.low) / (from.high - from.low) : 0;
      // With a domain of 0 to 1 and 5 points, an input of 0.3 lands at 1.2. The clamp is needed
      // because /Encode may point outside the grid.
      place.push_back(std::clamp(between(share, to.low, to.high), 0.0, last));
    }
    std::vector<double> result(outputs_);
    // Each bit of the corner picks the lower or upper neighbour for one input. At place 1.2 the
    // lower point 1 weighs 0.8 and the upper point 2 weighs 0.2.
    for (std::size_t corner = 0; corner < std::size_t{1} << inputs.size(); ++corner) {
      double weight = 1;
      std::size_t index = 0, step = 1;
      for (std::size_t i = 0; i < inputs.size(); ++i) {
        const double low = std::floor(place[i]);
        const bool upper = (corner >> i & 1) != 0;
        weight *= upper ? place[i] - low : 1 - (place[i] - low);
        // The first input varies fastest: on a grid of 4 by 3, point (2, 1) has index 2 + 4 * 1 =
        // 6.
        index += step * (static_cast<std::size_t>(low) + upper);
        step *= sizes_[i];
      }
      if (weight == 0) continue;  // it may lie beyond the end
      for (std::size_t k = 0; k < outputs_; ++k) result[k] += weight * sample(index * outputs_ + k);
    }
    for (std::size_t k = 0; k < outputs_; ++k) {
      // The range has an entry for each output, because outputs_ was taken from its size.
      const Limits to = k < decode_.size() ? decode_[k] : range_[k];
      result[k] = between(result[k], to.low, to.high);
    }
    return result;
  }

  /// From 0 to 1.
  double sample(std::size_t number) const {
    // Samples are packed without gaps, highest bit first, and may cross bytes. With 12 bits,
    // sample 1 takes the low half of byte 1 and all of byte 2.
    std::uint64_t value = 0;
    for (std::size_t bit = number * bits_; bit < (number + 1) * bits_; ++bit)
      value = value << 1 | (static_cast<unsigned char>(data_[bit / 8]) >> (7 - bit % 8) & 1u);
    return static_cast<double>(value) / static_cast<double>((std::uint64_t{1} << bits_) - 1);
  }

  std::vector<std::size_t> sizes_;
  std::size_t bits_ = 0, outputs_ = 0;
  std::vector<Limits> encode_, decode_;
  std::string data_;
};

/// A line or curve from one colour to another.
class Curve : public Function {
 public:
  explicit Curve(QPDFObjectHandle dict)
      : from_(numbersOf(dict.getKey("/C0"))),
        to_(numbersOf(dict.getKey("/C1"))),
        exponent_(valueOf(dict.getKey("/N"), 1)) {
    // A missing or empty list gets the default of one component, so that a plain curve runs from 0
    // to 1.
    if (from_.empty()) from_ = {0};
    if (to_.empty()) to_ = {1};
  }

 private:
  std::vector<double> value(const std::vector<double>& inputs) const override {
    // Ends with different numbers of components have nothing between them; the empty list tells
    // the caller of the failure.
    if (from_.size() != to_.size()) return {};
    std::vector<double> result;
    // With an exponent of 2 an input of 0.5 gives a share of 0.25, which between 0.2 and 1 makes
    // 0.4. Zero to a negative power is infinite, and Function::at discards such results.
    const double share = std::pow(inputs[0], exponent_);
    for (std::size_t i = 0; i < from_.size(); ++i) result.push_back(between(share, from_[i], to_[i]));
    return result;
  }

  std::vector<double> from_, to_;
  double exponent_;
};

/// Several functions of one input, each for a part of its range.
class Parts : public Function {
 public:
  // Each nested function draws on the same budget, and a single one that cannot be read makes the
  // whole unreadable.
  static std::unique_ptr<Function> read(QPDFObjectHandle dict, int& budget) {
    auto parts = std::make_unique<Parts>();
    auto functions = dict.getKey("/Functions");
    if (!functions.isArray()) return nullptr;
    for (auto& function : functions.getArrayAsVector()) {
      parts->functions_.push_back(Function::read(function, budget));
      if (parts->functions_.back() == nullptr) return nullptr;
    }
    parts->bounds_ = numbersOf(dict.getKey("/Bounds"));
    parts->encode_ = limitsOf(dict.getKey("/Encode"));
    const std::size_t count = parts->functions_.size();
    // value() indexes the bounds and limits by part without checks: n parts need n - 1 bounds and
    // a pair of limits each.
    if (count == 0 || parts->bounds_.size() != count - 1 || parts->encode_.size() < count) return nullptr;
    return parts;
  }
  // A value runs just one part, so the dearest of them sets the cost.
  std::size_t cost() const override {
    std::size_t most = 0;
    for (const auto& function : functions_) most = std::max(most, function->cost());
    return most + 1;
  }

 private:
  std::vector<double> value(const std::vector<double>& inputs) const override {
    // An input that equals a bound belongs to the part after it. With the one bound 0.5, an input
    // of 0.5 goes to part 1, and 0.25 goes to part 0 with a share of 0.5.
    const auto after = std::upper_bound(bounds_.begin(), bounds_.end(), inputs[0]);
    const auto part = static_cast<std::size_t>(after - bounds_.begin());
    const double low = part == 0 ? domain_[0].low : bounds_[part - 1],
                 high = part == bounds_.size() ? domain_[0].high : bounds_[part];
    const double share = high > low ? (inputs[0] - low) / (high - low) : 0;
    // Called through at(), so the part applies its own domain and range. If it fails, its empty
    // list is passed on.
    return functions_[part]->at({between(share, encode_[part].low, encode_[part].high)});
  }

  std::vector<std::unique_ptr<const Function>> functions_;
  std::vector<double> bounds_;
  std::vector<Limits> encode_;
};

/// A small program for a machine with a stack. It has no loops, so each step runs once at most.
class Program : public Function {
 public:
  // The steps keep no view into the text, which is gone once this returns.
  static std::unique_ptr<Function> read(QPDFObjectHandle stream) {
    const std::string text = decodedStart(stream, kMostProgram);
    std::string_view rest = text;
    auto program = std::make_unique<Program>();
    if (next(rest) != "{" || !program->parse(rest, program->steps_, 0)) return nullptr;
    return program;
  }
  std::size_t cost() const override { return count_; }

 private:
  // Errors are noted rather than thrown. Once failed is set it stays set: push() does nothing,
  // pop() gives 0, and run() stops before the next step.
  struct Stack {
    std::vector<double> values;
    bool failed = false;  ///< Somebody asked for more than there is.

    void push(double value) {
      constexpr std::size_t kMostValues = 100;  // no reader has to bear more
      failed |= values.size() >= kMostValues;
      if (!failed) values.push_back(value);
    }
    double pop() {
      failed |= values.empty();
      if (failed) return 0;
      const double value = values.back();
      values.pop_back();
      return value;
    }
    /// Where the last so many values begin.
    std::vector<double>::iterator last(double count) {
      // The negation catches NaN as well. After a failure the result is end(), which must not be
      // read, so callers look at failed first.
      failed |= !(count >= 0 && count <= static_cast<double>(values.size()));
      return values.end() - (failed ? 0 : static_cast<std::ptrdiff_t>(count));
    }
  };
  using Unary = double (*)(double);
  using Binary = double (*)(double, double);
  enum Kind { kNumber, kBlock, kUnary, kBinary, kIf, kIfElse, kCopy, kDup, kExch, kIndex, kPop, kRoll };
  struct Step {
    Kind kind = kNumber;
    double number = 0;
    Unary unary = nullptr;
    Binary binary = nullptr;
    std::vector<Step> block;
  };

  // Cuts off the next word, past white space and comments. A delimiter is a word by itself, so "{2
  // mul}" gives four words. At the end of the text the word is empty.
  static std::string_view next(std::string_view& rest) {
    while (!rest.empty() && (ContentLexer::isSpace(rest.front()) || rest.front() == '%'))
      rest.remove_prefix(rest.front() == '%' ? std::min(rest.size(), rest.find_first_of("\r\n")) : 1);
    std::size_t length = rest.empty() ? 0 : 1;
    if (length > 0 && !ContentLexer::isDelimiter(rest.front()))
      while (length < rest.size() && !ContentLexer::isSpace(rest[length]) &&
             !ContentLexer::isDelimiter(rest[length]))
        ++length;
    const std::string_view word = rest.substr(0, length);
    rest.remove_prefix(length);
    return word;
  }

  /// Up to the brace that ends the block.
  bool parse(std::string_view& rest, std::vector<Step>& steps, int depth) {
    constexpr int kDeepest = 32;
    constexpr std::size_t kMostSteps = 3000;  // true programs have dozens
    if (depth > kDeepest) return false;
    for (;;) {
      // Counts every word, closing braces included, over all nested blocks, because count_ belongs
      // to the whole program.
      if (++count_ > kMostSteps) return false;
      const std::string_view word = next(rest);
      if (word == "}") return true;
      const auto isBlock = [&](std::size_t fromEnd) {
        return steps.size() >= fromEnd && steps[steps.size() - fromEnd].kind == kBlock;
      };
      Step step;
      if (word == "{") {
        step.kind = kBlock;
        if (!parse(rest, step.block, depth + 1)) return false;
      } else if (const auto found = operators().find(word); found != operators().end()) {
        step = found->second;
        // The blocks must stand directly before their operator. run() relies on this when it looks
        // one or two steps back.
        if ((step.kind == kIf || step.kind == kIfElse) && !isBlock(1)) return false;
        if (step.kind == kIfElse && !isBlock(2)) return false;
      } else {
        const std::string digits(word);
        char* end = nullptr;
        step.number = std::strtod(digits.c_str(), &end);
        // Refuses a word with anything left after its number, such as "2x", and also the empty
        // word of a text that ends before its closing brace.
        if (digits.empty() || *end != '\0') return false;
      }
      steps.push_back(std::move(step));
    }
  }

  // The clamp is there because casting a double beyond the range of the integer is undefined.
  static std::int64_t whole(double value) {
    return static_cast<std::int64_t>(std::clamp(value, -1e15, 1e15));
  }

  static const std::unordered_map<std::string_view, Step>& operators() {
    // Degrees in one radian. The language measures angles in degrees, so sin and cos divide by
    // this and atan multiplies.
    constexpr double kDegrees = 180 / std::numbers::pi;
    const auto number = [](double n) { return Step{kNumber, n, nullptr, nullptr, {}}; };
    const auto unary = [](Unary f) { return Step{kUnary, 0, f, nullptr, {}}; };
    const auto binary = [](Binary f) { return Step{kBinary, 0, nullptr, f, {}}; };
    const auto other = [](Kind kind) { return Step{kind, 0, nullptr, nullptr, {}}; };
    static const std::unordered_map<std::string_view, Step> all = {
        {"true", number(1)},
        {"false", number(0)},
        {"abs", unary([](double a) { return std::abs(a); })},
        {"neg", unary([](double a) { return -a; })},
        {"ceiling", unary([](double a) { return std::ceil(a); })},
        {"floor", unary([](double a) { return std::floor(a); })},
        {"round", unary([](double a) { return std::floor(a + 0.5); })},
        {"truncate", unary([](double a) { return std::trunc(a); })},
        {"cvi", unary([](double a) { return std::trunc(a); })},
        {"cvr", unary([](double a) { return a; })},
        {"sqrt", unary([](double a) { return std::sqrt(a); })},
        {"sin", unary([](double a) { return std::sin(a / kDegrees); })},
        {"cos", unary([](double a) { return std::cos(a / kDegrees); })},
        {"ln", unary([](double a) { return std::log(a); })},
        {"log", unary([](double a) { return std::log10(a); })},
        // Truth is kept as 0 and 1, and hardly anybody turns the bits of these numbers.
        {"not", unary([](double a) { return a == 0 || a == 1 ? 1 - a : -a - 1; })},
        {"add", binary([](double a, double b) { return a + b; })},
        {"sub", binary([](double a, double b) { return a - b; })},
        {"mul", binary([](double a, double b) { return a * b; })},
        {"div", binary([](double a, double b) { return a / b; })},
        {"idiv", binary([](double a, double b) { return std::trunc(a / b); })},
        {"mod", binary([](double a, double b) { return std::fmod(a, b); })},
        {"exp", binary([](double a, double b) { return std::pow(a, b); })},
        {"atan", binary([](double a, double b) {
           // atan2 answers from -180 to 180 degrees, while the language wants 0 to 360: -1 and 0
           // give -90, which becomes 270.
           const double angle = std::atan2(a, b) * kDegrees;
           return angle < 0 ? angle + 360 : angle;
         })},
        {"eq", binary([](double a, double b) { return a == b ? 1.0 : 0; })},
        {"ne", binary([](double a, double b) { return a != b ? 1.0 : 0; })},
        {"gt", binary([](double a, double b) { return a > b ? 1.0 : 0; })},
        {"ge", binary([](double a, double b) { return a >= b ? 1.0 : 0; })},
        {"lt", binary([](double a, double b) { return a < b ? 1.0 : 0; })},
        {"le", binary([](double a, double b) { return a <= b ? 1.0 : 0; })},
        {"and", binary([](double a, double b) { return static_cast<double>(whole(a) & whole(b)); })},
        {"or", binary([](double a, double b) { return static_cast<double>(whole(a) | whole(b)); })},
        {"xor", binary([](double a, double b) { return static_cast<double>(whole(a) ^ whole(b)); })},
        {"bitshift", binary([](double a, double b) {
           // A shift is a multiplication by a power of two, rounded down: 5 shifted by -1 is 2.5
           // and gives 2.
           return std::floor(std::ldexp(a, static_cast<int>(std::clamp(b, -64.0, 64.0))));
         })},
        {"if", other(kIf)},
        {"ifelse", other(kIfElse)},
        {"copy", other(kCopy)},
        {"dup", other(kDup)},
        {"exch", other(kExch)},
        {"index", other(kIndex)},
        {"pop", other(kPop)},
        {"roll", other(kRoll)},
    };
    return all;
  }

  // The inputs form the first stack, with the last of them on top. The results are the topmost
  // values, as many as the range has pairs; anything below them is ignored.
  std::vector<double> value(const std::vector<double>& inputs) const override {
    Stack stack{inputs};
    run(steps_, stack);
    if (stack.failed || stack.values.size() < range_.size()) return {};
    return {stack.values.end() - static_cast<std::ptrdiff_t>(range_.size()), stack.values.end()};
  }

  static void run(const std::vector<Step>& steps, Stack& stack) {
    // The flag is checked before each step, so a failure inside a block also ends the programs
    // around it.
    for (std::size_t i = 0; i < steps.size() && !stack.failed; ++i) {
      const Step& step = steps[i];
      switch (step.kind) {
        case kNumber:
          stack.push(step.number);
          break;
        case kBlock:  // belongs to what follows
          break;
        case kUnary:
          stack.push(step.unary(stack.pop()));
          break;
        case kBinary: {
          // The top of the stack is the second operand. Two declarations fix the order of the
          // pops, which the arguments of one call would not.
          const double second = stack.pop(), first = stack.pop();
          stack.push(step.binary(first, second));
          break;
        }
        case kIf:
          if (stack.pop() != 0) run(steps[i - 1].block, stack);
          break;
        case kIfElse:
          // The block for true comes first in the text, so it lies two steps back and the one for
          // false lies one step back.
          run(steps[stack.pop() != 0 ? i - 2 : i - 1].block, stack);
          break;
        case kPop:
          stack.pop();
          break;
        case kDup:
          if (const double top = stack.pop(); !stack.failed) stack.values.insert(stack.values.end(), 2, top);
          break;
        case kExch: {
          const double second = stack.pop(), first = stack.pop();
          stack.push(second);
          stack.push(first);
          break;
        }
        // Counts from the top, starting at 0: with 7 8 9 on the stack, an index of 1 pushes 8. The
        // number itself is popped before the counting.
        case kIndex:
          // No value lies above the last one.
          if (const auto from = stack.last(std::max(stack.pop(), 0.0) + 1); !stack.failed) stack.push(*from);
          break;
        case kCopy: {
          const std::vector<double> copied(stack.last(stack.pop()), stack.values.end());
          // Pushing can move the stack's storage, so the values are taken from a copy.
          for (const double value : copied) stack.push(value);
          break;
        }
        case kRoll: {
          // The distance lies above the count and is popped first. Rolling 1 2 3 by 1 gives 3 1 2,
          // and by -1 it gives 2 3 1.
          const std::int64_t by = whole(stack.pop());
          const auto from = stack.last(stack.pop());
          const std::int64_t count = stack.values.end() - from;
          // Skips an empty group, which would divide by zero, and also a failed one, whose count
          // is 0. The double remainder turns a negative distance into a positive one.
          if (count > 0)
            std::rotate(from, stack.values.end() - (by % count + count) % count, stack.values.end());
          break;
        }
      }
    }
  }

  std::vector<Step> steps_;
  std::size_t count_ = 0;  ///< Of all steps, those in blocks too.
};

}  // namespace

// The limits come from the file and may be reversed, for which std::clamp is undefined. Here the
// lower limit then wins.
double Function::Limits::clamp(double value) const { return std::max(low, std::min(high, value)); }

// Takes the numbers in pairs and drops an odd one at the end: 0 1 5 gives one pair.
std::vector<Function::Limits> Function::limitsOf(QPDFObjectHandle array) {
  const std::vector<double> numbers = numbersOf(array);
  std::vector<Limits> limits;
  for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) limits.push_back({numbers[i], numbers[i + 1]});
  return limits;
}

std::unique_ptr<const Function> Function::read(QPDFObjectHandle object) {
  int budget = kMostFunctions;
  return read(object, budget);
}

std::unique_ptr<const Function> Function::read(QPDFObjectHandle object, int& budget) {
  auto dict = object.isStream() ? object.getDict() : object;
  // The budget also ends functions that contain themselves, as each level takes one from it.
  if (!dict.isDictionary() || --budget < 0) return nullptr;
  auto domain = limitsOf(dict.getKey("/Domain")), range = limitsOf(dict.getKey("/Range"));
  // A missing type must not become 0, which is the type of tables.
  const double type = valueOf(dict.getKey("/FunctionType"), -1);
  const bool isStream = type == 0 || type == 4;
  // Tables and programs keep their data in a stream, and the others must not be streams. These two
  // also need a range, since it alone tells how many outputs they have.
  if (object.isStream() != isStream || (isStream && (domain.empty() || range.empty()))) return nullptr;
  if (domain.empty()) domain = {{0, 1}};
  std::unique_ptr<Function> function;
  // Unpacking damaged data may throw. The function then stays null, like one of unknown type.
  try {
    function = type == 0   ? Table::read(object, domain.size(), range.size())
               : type == 2 ? std::make_unique<Curve>(dict)
               : type == 3 ? Parts::read(dict, budget)
               : type == 4 ? Program::read(object)
                           : nullptr;
  } catch (...) {  // its data cannot be read
  }
  if (function == nullptr) return nullptr;
  function->domain_ = std::move(domain);
  function->range_ = std::move(range);
  return function;
}

std::vector<double> Function::at(std::vector<double> inputs) const {
  // The subclasses index their inputs by the domain's size, so a wrong number of them is refused
  // here.
  if (inputs.size() != domain_.size()) return {};
  for (std::size_t i = 0; i < inputs.size(); ++i) inputs[i] = domain_[i].clamp(inputs[i]);
  std::vector<double> result = value(inputs);
  for (std::size_t i = 0; i < result.size(); ++i) {
    // One infinite or undefined output spoils the whole result, so callers never get half a
    // colour.
    if (!std::isfinite(result[i])) return {};
    // Curves and parts may come without a range, and their outputs then stay as they are.
    if (i < range_.size()) result[i] = range_[i].clamp(result[i]);
  }
  return result;
}

}  // namespace headless
