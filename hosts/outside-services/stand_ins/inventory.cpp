#include "outside-services/stand_ins/inventory.h"

#include "json_helpers/json_utils.h"

namespace installed {
namespace {

// The statement has to return the columns RES_ID, DEV_ID and ATTRIBUTES, the last one as JSON
// text.
std::vector<Object> select(std::string_view statement, const refl::CGnlClass& parameters) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    session.Select(statement, parameters, rows);
    std::vector<Object> objects;
    while (rows.FetchNextRow()) {
        auto& object = objects.emplace_back(Object{rows["RES_ID"].as<std::string>(), rows["DEV_ID"].as<u32>(), {}});
        JsonUtils::ParseToJson(object.attributes, rows["ATTRIBUTES"].as<std::string>());
    }
    return objects;
}

} // namespace

std::string Object::text(const char* attribute) const {
    const auto& value = attributes[attribute];
    // Numbers become text, so 5 gives "5". A missing attribute, an array or an object gives an
    // empty string.
    return value.isConvertibleTo(Json::stringValue) ? value.asString() : std::string();
}

std::set<u16> neManagers() {
    // Manager 126 is included even if the database names none, and the set drops duplicates.
    std::set<u16> managers{126};
    dao::CSqlSession session;
    dao::CCursorTable rows;
    session.Select("StandIns::managers", dao::no_param, rows);
    while (rows.FetchNextRow()) managers.insert(rows[0].as<u16>());
    return managers;
}

std::optional<u32> deviceWithAddress(const std::string& ip) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    session.Select("StandIns::deviceWithAddress", {{"address", ip}}, rows);
    // If several devices have the address, the first row decides.
    if (!rows.FetchNextRow()) return {};
    return rows[0].as<u32>();
}

dao::CCursorTable devices(const std::vector<u32>& neIds) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    session.Select("StandIns::devices", {{"devIds", neIds}}, rows);
    // The rows are read by the caller after this session has ended.
    return rows;
}

std::vector<Object> objectsOfDevices(const char* objectClass, const std::vector<u32>& neIds) {
    return select("StandIns::objectsOfDevices", {{"class", objectClass}, {"devIds", neIds}});
}

std::vector<Object> objects(const char* objectClass, const std::vector<std::string>& resIds) {
    return select("StandIns::objects", {{"class", objectClass}, {"resIds", resIds}});
}

std::vector<Object> allObjects(const char* objectClass) {
    return select("StandIns::allObjects", {{"class", objectClass}});
}

} // namespace installed
