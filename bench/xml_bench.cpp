// A large product description: 300,000 elements in 20 MB, read into a tree by us and by xmllint.

#include "platform/process.h"
#include "utility/xml.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <string>

namespace {

const std::string& description()
{
    static const std::string path = [] {
        const auto name = std::filesystem::temp_directory_path() / "zantor-bench.xml";
        std::ofstream file(name, std::ios::binary);
        file << "<?xml version=\"1.0\"?>\n<Product>\n";
        for (int i = 0; i < 100000; ++i)
            file << " <File Name=\"bin/plugins/file_" << i
                 << ".so\" Condition=\"$(OS) == Linux &amp;&amp; $(X)\">\n"
                 << "  <Digest Kind=\"md5\">0123456789abcdef0123456789abcdef</Digest>\n  <Size>" << i
                 << "</Size>\n </File>\n";
        file << "</Product>\n";
        return name.string();
    }();
    return path;
}

void read_tree(benchmark::State& state)
{
    for (auto _ : state) {
        PXML tree;
        if (tree.ParseFileStrict(description().c_str(), 127) || tree.count() != 300001)
            state.SkipWithError("not read");
    }
}

void read_xmllint(benchmark::State& state)
{
    for (auto _ : state) {
        platform::process program;
        if (program.start({"xmllint", "--noout", description()}) != 0 || program.wait() != 0)
            state.SkipWithError("xmllint is missing (package libxml2-utils)");
    }
}

void write_tree(benchmark::State& state)
{
    PXML tree;
    if (tree.ParseFileStrict(description().c_str(), 127)) state.SkipWithError("not read");
    for (auto _ : state)
        benchmark::DoNotOptimize(tree.written());
}

BENCHMARK(read_tree)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(read_xmllint)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(write_tree)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

BENCHMARK_MAIN();
