// What all benches share: taking a median, and printing one line for each measurement.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string>
#include <vector>

namespace bench {

struct Value {
    double number;
    const char* unit;
};

// The ratios that are good enough.
struct Limit {
    double least = 0, most = std::numeric_limits<double>::infinity();
};

// The standard output has the hub library's log too, so ./bench names a file for the results alone.
inline std::FILE* results()
{
    static std::FILE* const file = [] {
        const char* name = std::getenv("BENCH_RESULTS");
        return name ? std::fopen(name, "ae") : stdout;
    }();
    if (!file) {
        std::perror("BENCH_RESULTS");
        std::exit(1);
    }
    return file;
}

// One line: name, value, the thing compared with and its value, ratio, and whether a limit is met.
inline void report(const std::string& name, Value value, const std::string& comparedWith, Value other,
                   std::optional<Limit> limit = {})
{
    const double ratio = value.number / other.number;
    std::fprintf(results(), "%-48s %10.3f %-4s  %-36s %10.3f %-4s  %6.2f", name.c_str(), value.number,
                 value.unit, comparedWith.c_str(), other.number, other.unit, ratio);
    if (limit) {
        const bool isLower = limit->least > 0;
        std::fprintf(results(), "  %s %-4g %s", isLower ? ">=" : "<=", isLower ? limit->least : limit->most,
                     limit->least <= ratio && ratio <= limit->most ? "met" : "NOT MET");
    }
    std::fputc('\n', results());
    std::fflush(results());
}

inline void reportAtMost(const std::string& name, Value value, double most)
{
    report(name, value, "the most it may take", {most, value.unit}, Limit{.most = 1});
}

// What should have been measured and couldn't be.
inline void reportMiss(const std::string& what)
{
    std::fprintf(results(), "%-48s NOT MET\n", what.c_str());
    std::fflush(results());
}

// The median time of one run in milliseconds.
template <typename Run>
Value medianTime(int runs, Run run)
{
    std::vector<double> times;
    for (int i = 0; i < runs; ++i) {
        const auto start = std::chrono::steady_clock::now();
        run();
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::nth_element(times.begin(), times.begin() + runs / 2, times.end());
    return {times[runs / 2], "ms"};
}

}  // namespace bench
