#pragma once

// The rows of outsideServices().
#include "outside-services/stand_ins/stand_ins.h"

ZARVO_API std::vector<Service> pmServices();         // PM server, data synchronisation, northbound agents
std::vector<Service> deviceServices();               // device manager, proxy collector, OAM adapter, probe manager
std::vector<Service> neManagerServices(u16 process); // of one NE manager

// For requests that are accepted with an empty response.
template <class Request, class Response> Handler agreesTo() {
    return answers<Request>([](const Request&) { return Response{}; });
}
