// What all benches share: taking a median, and printing one line for each measurement.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <vector>

namespace bench {

struct Value {
    double number;
    const char* unit;
};

// One line: name, value, the thing compared with and its value, ratio.
inline void report(const std::string& name, Value value, const std::string& comparedWith, Value other)
{
    std::printf("%-44s %10.3f %-4s  %-44s %10.3f %-4s  %6.2f\n", name.c_str(), value.number, value.unit,
                comparedWith.c_str(), other.number, other.unit, value.number / other.number);
    std::fflush(stdout);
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
