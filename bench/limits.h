#pragma once

#include <benchmark/benchmark.h>
#include <cstdio>
#include <string>

/// A figure that a benchmark must keep to. One that doesn't is told at once, and the program ends with an error.
class Limits {
public:
    static void atMost(benchmark::State &state, const std::string &name, double value, double limit)
    {
        check(state, name, value, limit, value <= limit);
    }
    static void atLeast(benchmark::State &state, const std::string &name, double value, double limit)
    {
        check(state, name, value, limit, value >= limit);
    }
    static int result() { return broken ? 1 : 0; } ///< for `main`

private:
    static void check(benchmark::State &state, const std::string &name, double value, double limit, bool kept)
    {
        state.counters[name] = value;
        state.counters[name + "_limit"] = limit;
        if (kept)
            return;
        broken = true;
        std::fprintf(stderr, "LIMIT: %s is %.4g, the limit is %.4g\n", name.c_str(), value, limit);
    }
    inline static bool broken = false;
};
