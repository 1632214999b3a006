// Round trips between two processes, alternately over the bus and over bare ZeroMQ sockets of the same kind. The goal
// for the bus is 70 % of the speed of the bare sockets.
#include "zarvo_taskmgr/message_bus.h"

#include <benchmark/benchmark.h>
#include <csignal>
#include <filesystem>
#include <future>
#include <sys/prctl.h>
#include <thread>
#include <unistd.h>
#include <zmq.hpp>

using Clock = std::chrono::steady_clock;

namespace {

constexpr CProcID kServer{3010, 0};
constexpr int kTurn = 1000; // round trips before switching to the other one
const std::string kBody(1000, 'x');

std::string g_directory;

// One end of the bare connection.
struct Bare {
    zmq::context_t context;
    zmq::socket_t in{context, zmq::socket_type::pull}, out{context, zmq::socket_type::push};
    Bare(const char* self, const char* other) {
        in.bind("ipc://" + g_directory + "/" + self);
        out.connect("ipc://" + g_directory + "/" + other);
    }
    zmq::message_t receive() {
        zmq::message_t message;
        (void)in.recv(message);
        return message;
    }
};

[[noreturn]] void serve() {
    ::prctl(PR_SET_PDEATHSIG, SIGKILL);
    std::promise<MessageBus*> self;
    MessageBus bus(kServer, [self = self.get_future().share()](const ZarvoCmdMSG& msg) {
        self.get()->send(msg.answer(msg.body, 1));
    });
    self.set_value(&bus);
    for (Bare bare("server", "client");;) bare.out.send(bare.receive(), zmq::send_flags::none);
}

void roundTrips(benchmark::State& state) {
    Bare bare("client", "server");
    MessageBus bus({3011, 0}, {});
    ZarvoCmdMSG answer;
    while (bus.ask({1, kServer, kBody}, answer, std::chrono::seconds(10)) != MessageBus::Outcome::answered)
        std::this_thread::yield(); // the server is starting

    Clock::duration onBus{}, onBare{};
    for (auto _ : state) {
        const auto start = Clock::now();
        for (int i = 0; i < kTurn; ++i) {
            bare.out.send(zmq::buffer(kBody), zmq::send_flags::none);
            benchmark::DoNotOptimize(bare.receive());
        }
        const auto middle = Clock::now();
        for (int i = 0; i < kTurn; ++i) bus.ask({1, kServer, kBody}, answer, std::chrono::seconds(10));
        onBare += middle - start;
        onBus += Clock::now() - middle;
    }
    const auto perSecond = [&](Clock::duration time) {
        return static_cast<double>(state.iterations() * kTurn) / std::chrono::duration<double>(time).count();
    };
    state.counters["bare/s"] = perSecond(onBare);
    state.counters["bus/s"] = perSecond(onBus);
    state.counters["bus/bare"] = perSecond(onBus) / perSecond(onBare);
}
BENCHMARK(roundTrips)->Unit(benchmark::kMillisecond)->MinTime(3);

} // namespace

int main(int argc, char** argv) {
    char path[] = "/tmp/benchXXXXXX";
    g_directory = ::mkdtemp(path);
    ::setenv("PM_BUS_DIR", path, 1);
    if (::fork() == 0) serve(); // before there are threads
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    std::filesystem::remove_all(g_directory);
}
