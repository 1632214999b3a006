#pragma once

#include "common/device_records.h"
#include "loggers/pms_logger.h"
#include <list>

class Pdu;

// Logs a device and the data exchanged with it. Communities, users and passwords are never logged.
namespace ZARVO_API CDeviceInfoLogger {

void logDeviceOperInfo(const StDeviceInfo* device, const std::list<Pdu>& pdus, unsigned long code, EnLogLevel level,
                       const LocationInfo& location = std::source_location::current());

void printInfo(const StDeviceInfo& device, EnLogLevel level, unsigned long code,
               const LocationInfo& location = std::source_location::current());
void printPduList(const std::list<Pdu>& pdus, const std::string& header, unsigned long code, EnLogLevel level,
                  const LocationInfo& location = std::source_location::current());
bool isOIDPwrd(const std::string& oid); // whether an object contains a password, so that its value is not logged

// For outside callers.
void logDeviceInfo(const StDeviceInfo* device, unsigned long code, EnLogLevel level,
                   const LocationInfo& location = std::source_location::current());

} // namespace CDeviceInfoLogger
