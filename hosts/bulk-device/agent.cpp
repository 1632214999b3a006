/*
 * Embeds Net-SNMP's agent in the process and lets Mib objects answer for the arcs below which they
 * are registered. startAgent must come first, because it configures the library's global state;
 * after that, serveAgent does one round of work per call, and sendTrap can be used. Requests reach
 * handle, which converts between the library's variables and Vb and passes them to the Mib of that
 * arc. The library keeps plain pointers to the Mibs, so they must live as long as the agent serves
 * requests.
 */
#include "bulk-device/agent.h"

#include <fstream>
#include <stdexcept>

// Its headers define macros with common names, so it is only included here, and last.
#include <net-snmp/net-snmp-config.h>

#include <net-snmp/net-snmp-includes.h>

#include <net-snmp/agent/net-snmp-agent-includes.h>

extern "C" void init_vacm_vars();
extern "C" void init_usmUser();

namespace {

// The library's oid is an unsigned long, which can be wider than 32 bits, so the numbers are
// converted one by one and not copied as memory.
std::vector<oid> numbersOf(const Oid& name) {
    const std::vector<std::uint32_t> numbers = name.numbers();
    return {numbers.begin(), numbers.end()};
}

Oid oidOf(const netsnmp_variable_list& variable) {
    const std::vector<std::uint32_t> numbers(variable.name, variable.name + variable.name_length);
    return Oid(numbers);
}

// The values of SnmpSyntax are the type bytes of the protocol, so both directions convert with a
// plain cast.
Vb received(const netsnmp_variable_list& variable) {
    Vb binding(oidOf(variable));
    const auto syntax = static_cast<SnmpSyntax>(variable.type);
    switch (variable.type) {
    case ASN_INTEGER: binding.set_value(syntax, std::int64_t(*variable.val.integer)); break;
    case ASN_COUNTER:
    case ASN_GAUGE:
    // The library holds these unsigned values in a long. The step through 32 bits drops a sign
    // extension: -1 becomes 4294967295.
    case ASN_TIMETICKS: binding.set_value(syntax, std::uint64_t(std::uint32_t(*variable.val.integer))); break;
    case ASN_OCTET_STR:
    case ASN_IPADDRESS:
        binding.set_value(syntax, OctetStr(reinterpret_cast<const char*>(variable.val.string), variable.val_len));
        break;
    default: break; // no object has another type
    }
    return binding;
}

void answer(netsnmp_variable_list& variable, const Vb& binding) {
    const u_char type = static_cast<u_char>(binding.get_syntax());
    if (const auto* octets = std::get_if<OctetStr>(&binding.content())) {
        snmp_set_var_typed_value(&variable, type, octets->data(), octets->size());
    } else {
        // The library expects integers of these types as a long, whatever their size in the
        // protocol.
        long number = 0;
        binding.get_value(number);
        snmp_set_var_typed_value(&variable, type, &number, sizeof number);
    }
}

// A SET arrives in several passes, and each pass collects the bindings anew, in the order of the
// requests. If a SET touches several arcs, each Mib sees only the bindings below its own.
int handle(netsnmp_mib_handler*, netsnmp_handler_registration* registration, netsnmp_agent_request_info* info,
           netsnmp_request_info* requests) {
    Mib& mib = *static_cast<Mib*>(registration->my_reg_void);
    std::vector<Vb> set;
    for (netsnmp_request_info* request = requests; request; request = request->next) {
        netsnmp_variable_list& variable = *request->requestvb;
        if (info->mode == MODE_GET) {
            if (const Vb* found = mib.find(oidOf(variable)))
                answer(variable, *found);
            else
                netsnmp_set_request_error(info, request, SNMP_NOSUCHINSTANCE);
        } else if (info->mode == MODE_GETNEXT) {
            const Vb* found = mib.next(oidOf(variable));
            if (!found) continue; // the library continues after this subtree
            // The answer to GETNEXT must carry the name of the object found, not the one that was
            // asked for.
            const std::vector<oid> name = numbersOf(found->get_oid());
            snmp_set_var_objid(&variable, name.data(), name.size());
            answer(variable, *found);
        } else {
            set.push_back(received(variable));
        }
    }
    // This is the first pass of a SET. An error here makes the library give up the whole SET, so
    // store() in the commit pass only gets what check() has accepted.
    if (info->mode == MODE_SET_RESERVE1) {
        const Mib::Refusal refusal = mib.check(set);
        netsnmp_request_info* refused = requests;
        // Requests form a list, and each has added one binding, so the position in the set leads
        // to the request: binding 2 is the third one.
        for (std::size_t i = 0; i < refusal.binding; ++i) refused = refused->next;
        if (refusal.status != 0) netsnmp_set_request_error(info, refused, refusal.status);
    } else if (info->mode == MODE_SET_COMMIT) {
        mib.store(set);
    }
    return SNMP_ERR_NOERROR;
}

} // namespace

void startAgent(const AgentSettings& settings, const std::vector<Mib*>& mibs) {
    const std::string file = settings.directory + "/device.conf";
    std::ofstream configuration(file);
    for (const std::string& line : settings.configuration) configuration << line << '\n';
    // The file must be complete on disk before init_snmp reads it.
    configuration.close();

    ::setenv("SNMP_PERSISTENT_DIR", settings.directory.c_str(), 1);
    ::setenv("SNMPCONFPATH", settings.directory.c_str(), 1);
    ::setenv("MIBS", "", 1);
    snmp_enable_stderrlog();
    // Zero selects the role of a master agent, which listens itself, and not that of a subagent.
    netsnmp_ds_set_boolean(NETSNMP_DS_APPLICATION_ID, NETSNMP_DS_AGENT_ROLE, 0);
    netsnmp_ds_set_boolean(NETSNMP_DS_APPLICATION_ID, NETSNMP_DS_AGENT_DONT_LOG_TCPWRAPPERS_CONNECTS, 1);
    netsnmp_ds_set_string(NETSNMP_DS_LIBRARY_ID, NETSNMP_DS_LIB_OPTIONALCONFIG, file.c_str());
    netsnmp_ds_set_string(NETSNMP_DS_APPLICATION_ID, NETSNMP_DS_AGENT_PORTS, ("udp:" + settings.listen).c_str());
    netsnmp_ds_set_string(NETSNMP_DS_LIBRARY_ID, NETSNMP_DS_LIB_CLIENT_ADDR,
                          settings.listen.substr(0, settings.listen.find(':')).c_str()); // traps come from there
    char withoutSmux[] = "-smux";                                                        // it would use TCP port 199
    // The list is consulted when init_agent sets up the modules, so the entry must be made before
    // that call. The minus excludes the module.
    add_to_init_list(withoutSmux);
    init_agent("bulk-device");
    init_vacm_vars();
    init_usmUser();
    for (Mib* mib : mibs) {
        const std::vector<oid> arc = numbersOf(mib->arc);
        netsnmp_handler_registration* registration =
            netsnmp_create_handler_registration("device", handle, arc.data(), arc.size(), HANDLER_CAN_RWRITE);
        // The handler gets its Mib back from this pointer, so one function serves all arcs.
        registration->my_reg_void = mib;
        netsnmp_register_handler(registration);
    }
    // Reads the configuration, so the settings and registrations above have to be in place. The
    // port is opened only by init_master_agent.
    init_snmp("bulk-device");
    if (init_master_agent() != 0) throw std::runtime_error("can't listen on " + settings.listen);
}

void serveAgent(std::chrono::milliseconds atMost) {
    int sockets = 0, block = 0;
    fd_set ready;
    FD_ZERO(&ready);
    // 1500 ms become 1 s and 500000 µs.
    timeval wait{atMost.count() / 1000, atMost.count() % 1000 * 1000};
    // The library may shorten the wait if one of its own timers is due earlier, so a call can
    // return before atMost without a request.
    snmp_select_info(&sockets, &ready, &wait, &block);
    if (select(sockets, &ready, nullptr, nullptr, &wait) > 0)
        snmp_read(&ready);
    else
        snmp_timeout();
    run_alarms();
    netsnmp_check_outstanding_agent_requests();
}

void sendTrap(const Oid& trap, const std::vector<Vb>& bindings) {
    netsnmp_variable_list* list = nullptr;
    // Appends a variable without a value, which the caller then fills in. The reference stays
    // valid while more are added, because the list consists of separate nodes.
    const auto add = [&](const Oid& name) -> netsnmp_variable_list& {
        const std::vector<oid> numbers = numbersOf(name);
        return *snmp_varlist_add_variable(&list, numbers.data(), numbers.size(), ASN_NULL, nullptr, 0);
    };
    const std::vector<oid> kind = numbersOf(trap);
    // A v2 trap names its kind in snmpTrapOID.0, which has to precede the other bindings. The
    // length is in bytes, not in numbers.
    snmp_set_var_typed_value(&add(Oid("1.3.6.1.6.3.1.1.4.1.0")), ASN_OBJECT_ID, kind.data(), kind.size() * sizeof(oid));
    for (const Vb& binding : bindings) answer(add(binding.get_oid()), binding);
    send_v2trap(list);
    // The library sends copies, so the list still belongs to this function.
    snmp_free_varbind(list);
}
