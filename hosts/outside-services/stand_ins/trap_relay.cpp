#include "outside-services/stand_ins/trap_relay.h"

#include "messages/commands.h"
#include "messages/topology.h"
#include "outside-services/stand_ins/inventory.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/message_bus.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/udp.hpp>

#include <array>
#include <thread>

using boost::asio::ip::udp;

struct TrapRelay::Impl {
    MessageBus bus{{}, {}};
    boost::asio::io_context context;
    udp::socket socket;
    udp::endpoint sender;
    std::array<char, 65536> message;
    std::jthread thread;

    explicit Impl(u16 port) : socket(context, udp::endpoint(udp::v4(), port)) {
        receive();
        thread = std::jthread([this] { context.run(); });
    }
    ~Impl() { context.stop(); }

    void receive() {
        socket.async_receive_from(boost::asio::buffer(message), sender, [this](auto error, std::size_t size) {
            if (!error) relay({message.data(), size});
            receive();
        });
    }

    void relay(std::string_view trap) {
        const std::string address = sender.address().to_string();
        const auto device = installed::deviceWithAddress(address);
        if (!device) return LogProcess::Warn("A trap of an unknown device was dropped: " + address);
        AsnSendTrapStrc report;
        report.strTrapPdu.assign(trap);
        report.ulDevID = *device;
        std::string body;
        if (!AsnEncode(report, body)) return;
        constexpr u16 mostCollectors = 10; // of each kind
        for (const u16 process : {3011, 3012})
            for (u16 instance = 0; instance <= mostCollectors; ++instance)
                if (bus.isThere({process, instance})) bus.send(CmdMSG(cmd::TrapReceived, {process, instance}, body));
    }
};

TrapRelay::TrapRelay(u16 port) : m_impl(std::make_unique<Impl>(port)) {}
TrapRelay::~TrapRelay() = default;
u16 TrapRelay::port() const { return m_impl->socket.local_endpoint().port(); }
