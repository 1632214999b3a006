/*
 * Turns the objects of a resource into SNMP packets of limited size. The builders for ordinary,
 * BITS and SLA resources share fillPackets and differ in how they make the OIDs. They store each
 * OID or constant in the resource's object, and each packet remembers which objects it asks for.
 * SLA OIDs depend on indexes that the device has to deliver first: either the caller reads them
 * with latestIndexObjects and takeLatestIndexes and passes them in the request, or
 * createSLAPduToSend reads them itself.
 */
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"

#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/snmp_requests.h"
#include "snmp_collector/settings.h"

#include <algorithm>
#include <chrono>
#include <set>

namespace CDataCollectionCommonFunctions {
namespace {

// Divides the resource's objects into packets of at most `most`. `addObject` adds an object's binding, except for
// constants, which still count.
template <class AddObject>
void fillPackets(CSnmpMibObjList& list, std::size_t most, PacketList& packets, const AddObject& addObject) {
    // `most` must not be 0, or the loop would not advance. 25 objects with at most 10 per packet
    // give the ranges 0 to 9, 10 to 19 and 20 to 24.
    for (std::size_t first = 0; first < list.objects.size(); first += most) {
        StPacket packet;
        const std::size_t end = std::min(first + most, list.objects.size());
        packet.pdu.reserve(end - first + 1); // one more for reading missed periods
        packet.objects.reserve(end - first);
        // Entry k of packet.objects is the list index of the object in binding k, so addObject
        // must return true exactly when it has added a binding. Bindings without an entry may only
        // be added after these.
        for (std::size_t i = first; i < end; ++i)
            if (addObject(i, packet.pdu)) packet.objects.push_back(static_cast<std::uint16_t>(i));
        if (!packet.objects.empty()) packets.push_back(std::move(packet));
    }
}

// An ordinary object that has a sample also has a valid OID, so it is not mistaken for a constant.
bool isConstant(const CSnmpMibObj& object) {
    return !object.strOid.valid() && !std::holds_alternative<std::monostate>(object.stCurValue);
}

// A resource with only constants needs no packet.
u32 packetsMade(const CSnmpMibObjList& list, const PacketList& packets, const char* failure) {
    if (!packets.empty() || std::ranges::any_of(list.objects, isConstant)) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", failure);
    return rc::NoPdu;
}

// Sets the object's OID for this round. False: it is a constant, and its value was set.
bool complete(CSnmpMibObj& object, const std::string& oid) {
    const MibIndexType type = getMibIndexType(oid);
    if (type != RealOid) {
        // The template "100" gives the value 100; a placeholder that got no value gives 0.
        object.stCurValue = Unsigned{type == ConstantNumber ? std::strtoull(oid.c_str(), nullptr, 10) : 0};
        return false;
    }
    object.strOid = Oid(oid);
    if (LogProcess::isDebugEnabled()) LogProcess::Debug("The strTotalMibOid is:" + oid);
    // An invalid OID also gives false, but leaves the value as it was. The object is then not
    // requested.
    return object.strOid.valid();
}

std::size_t objectsPerPacket() { return setting("SNMP_MIBOBJ_NUM_PER_PKT"); }

} // namespace

std::size_t objectsPerPacket(const StDeviceInfo& device) {
    return CPMSCommonFunctions::isBehindNeChannel(device) ? setting("SNMP_OVER_QX_MIBOBJ_NUM_PER_PKT")
                                                          : objectsPerPacket();
}

// The plan and the group can each be missing, and one of them is enough to decide.
bool isSla(const StBaseRes& resource) {
    const auto& group = resource.pIndiGroupInfo;
    return (resource.pPlan && resource.pPlan->bCollecting) ||
           (group && CPMSCommonFunctions::IsSLAIndicatorGroup(group->nIndiGroupType));
}

u32 createPduToSend(const StPduRequest& request, PacketList& packets) {
    CSnmpMibObjList& list = *request.resource.pMibObjList;
    // History can only be read if an object shows which record an index refers to.
    const CSnmpMendInfoPara* mend = request.mend && !request.mend->strRecordTimeOid.empty() ? request.mend : nullptr;
    const bool historyBase = request.resource.pIndiGroupInfo && request.resource.pIndiGroupInfo->bHistoryBase;
    std::optional<int> history;
    // Without reading missed periods the newest record is wanted, index 0. Groups with
    // bHistoryBase count from 1, so 0 becomes 1 there, and a next index of 3 becomes 4. Without
    // `mend` no history index is added to the OIDs.
    if (mend) history = (request.isMending ? request.mend->nextMendIndex() : 0) + historyBase;

    const auto& templates = request.resource.pPlan->templates;
    fillPackets(list, objectsPerPacket(request.device), packets, [&](std::size_t i, Pdu& pdu) {
        CSnmpMibObj& object = list.objects[i];
        // Constants were found when the OIDs were first made and keep their value in later rounds.
        if (isConstant(object)) return false;
        // An OID is reused in later rounds unless it contains a history index, which can differ
        // each time.
        const bool isNew = !object.strOid.valid() || history;
        if (isNew && !complete(object, CalculateTotalOid(request.mibIndex, templates[i], history, request.granularity)))
            return false;
        pdu += Vb(object.strOid);
        return true;
    });
    for (StPacket& packet : packets) {
        // Each packet gets the record time, because each has its own answer. It follows the
        // objects' bindings, so their positions still match packet.objects. Without bHistoryBase
        // it is read for the same record as the values: index ".7" and history 3 append ".7.3".
        if (mend)
            packet.pdu +=
                Vb(Oid(historyBase ? mend->strRecordTimeOid + ".0"
                                   : mend->strRecordTimeOid + request.mibIndex + '.' + std::to_string(*history)));
        CPMSCommonFunctions::SetSecParamToPdu(&request.device, packet.pdu, request.context.c_str());
    }
    return packetsMade(list, packets, "Error in createPduToSend() method, no pdu to send");
}

// Unlike in createPduToSend, the OIDs are made again in each call and no object becomes a
// constant, so each one gets a binding.
u32 createPduForBITS(const StPduRequest& request, PacketList& packets) {
    CSnmpMibObjList& list = *request.resource.pMibObjList;
    const auto& templates = request.resource.pPlan->templates;
    fillPackets(list, objectsPerPacket(), packets, [&](std::size_t i, Pdu& pdu) {
        CSnmpMibObj& object = list.objects[i];
        object.strOid = Oid(CalculateBitsTotalOid(request.mibIndex, templates[i]));
        pdu += Vb(object.strOid);
        return true;
    });
    for (StPacket& packet : packets) {
        if (request.mend && !request.mend->strRecordTimeOid.empty())
            packet.pdu += Vb(Oid(request.mend->strRecordTimeOid + request.mibIndex + ".0"));
        CPMSCommonFunctions::SetSecParamToPdu(&request.device, packet.pdu, nullptr);
    }
    return packetsMade(list, packets, "Error in createPduToSend() method, no pdu to send");
}

u32 createSLAPduToSend(const StPduRequest& request, u32 indiGroupId, PacketList& packets) {
    CSnmpMibObjList& list = *request.resource.pMibObjList;
    const auto& templates = request.resource.pPlan->templates;
    // A copy: indexes that are read below are shared by the objects of this request, but do not
    // get back to the caller.
    LatestIndexes latestIndexes = request.latestIndexes; // each is only read once
    u32 result = rc::Ok;

    const auto dataOid = [&](const std::string& slaTemplate, std::string& oid) -> u32 {
        std::string indexOid;
        if (const u32 code = getSLALastestDataIndexOID(slaTemplate, request.mibIndex, indexOid)) return code;
        auto known = latestIndexes.find(indexOid);
        // An index that the request does not contain is read now, so building the packets can wait
        // for the device.
        if (known == latestIndexes.end()) {
            std::string latest;
            if (const u32 code =
                    getLastestDataIndex(request.device, slaTemplate, request.mibIndex, indexOid, latest, indiGroupId))
                return code;
            known = latestIndexes.emplace(indexOid, latest).first;
        }
        return getSLADataOID(slaTemplate, request.mibIndex, known->second, oid);
    };
    fillPackets(list, objectsPerPacket(), packets, [&](std::size_t i, Pdu& pdu) {
        // fillPackets cannot be stopped, so after the first error the remaining objects are passed
        // over.
        if (result != rc::Ok) return false;
        CSnmpMibObj& object = list.objects[i];
        std::string oid;
        // Templates without a bracket bypass dataOid, which would log a warning for each of them.
        u32 code = templates[i].find('[') == std::string::npos ? u32{rc::PlainTemplate} : dataOid(templates[i], oid);
        if (code == rc::PlainTemplate) {
            oid = CalculateTotalOid(request.mibIndex, templates[i], {}, request.granularity);
            code = rc::Ok;
        }
        if (code != rc::Ok) {
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Error in createSLAPduToSend() method, call getLastestDataIndex failed");
            result = code;
            return false;
        }
        // Called for each object every time, even if it already has an OID, because a new latest
        // index gives a different one.
        if (!complete(object, oid)) return false;
        pdu += Vb(object.strOid);
        return true;
    });
    if (result != rc::Ok) {
        // The caller gets all packets or none, also if some were complete before the error.
        packets.clear();
        return result;
    }
    const StDeviceInfo& device = request.device;
    if (CSnmpTypeMap::getInstance()->getCollectionMethod(device.usDevTypeID, device.strDevDetailVersion, indiGroupId) !=
        2)
        for (StPacket& packet : packets) CPMSCommonFunctions::SetSecParamToPdu(&device, packet.pdu, nullptr);
    return packetsMade(list, packets, "Error in createSLAPduToSend() method, no pdu to send");
}

// Templates often share an index object, and the set keeps it once. The texts are also the keys
// that createSLAPduToSend looks up, so both must form them with the same function and MIB index.
// Malformed templates are left out here; createSLAPduToSend reports them.
std::vector<std::string> latestIndexObjects(const StPduRequest& request) {
    std::set<std::string> objects;
    std::string oid;
    for (const std::string& slaTemplate : request.resource.pPlan->templates)
        if (slaTemplate.find('[') != slaTemplate.npos &&
            getSLALastestDataIndexOID(slaTemplate, request.mibIndex, oid) == rc::Ok)
            objects.insert(oid);
    return {objects.begin(), objects.end()};
}

u32 takeLatestIndexes(const Pdu& answer, const std::vector<std::string>& objects, LatestIndexes& indexes) {
    for (const std::string& object : objects) {
        // Matched by OID, not by position. An object that is not in the answer is treated as an
        // empty binding, which has no number and so ends in an error.
        const auto binding = std::ranges::find(answer, Oid(object), &Vb::get_oid);
        // indexes[object] creates the entry before its value is known, so the map may only be used
        // after rc::Ok.
        const u32 code = latestIndexOf(binding != answer.end() ? *binding : Vb(), indexes[object]);
        if (code == rc::Ok) continue;
        CPMSLogger::writeLog({EnLogLevel::Error, code},
                             "Error in createSLAPduToSend() method, call getLastestDataIndex failed: %s",
                             object.c_str());
        return code;
    }
    return rc::Ok;
}

} // namespace CDataCollectionCommonFunctions
