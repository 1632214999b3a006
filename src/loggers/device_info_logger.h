#pragma once

#include "common/device_records.h"
#include "loggers/pms_logger.h"
#include <list>

class Pdu;

// A device and what was exchanged with it. Communities, users and pass phrases are never printed.
namespace ZARVO_API CDeviceInfoLogger {

void logDeviceOperInfo(const StDeviceInfo* device, const std::list<Pdu>& pdus, unsigned long code, EnLogLevel level,
                       const LocationInfo& location = std::source_location::current());

void printInfo(const StDeviceInfo& device, EnLogLevel level, unsigned long code,
               const LocationInfo& location = std::source_location::current());
void printPduList(const std::list<Pdu>& pdus, const std::string& header, unsigned long code, EnLogLevel level,
                  const LocationInfo& location = std::source_location::current());
bool isOIDPwrd(const std::string& oid); // an object that holds a password: its value is left out

// For outside callers.
void logDeviceInfo(const StDeviceInfo* device, unsigned long code, EnLogLevel level,
                   const LocationInfo& location = std::source_location::current());

} // namespace CDeviceInfoLogger
