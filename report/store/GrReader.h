#pragma once

#include <memory>

class GADict;
class GAObject;
class GrObjectID;
class GrValue;
class GrValueGroup;

// Stored objects as what they stand for; a dictionary says so under "Type". What is of no known kind, or lies beyond
// the limits of GrReadStep, gives the empty value, the empty group, or the any-object ID 0. A known kind that lacks an
// entry throws GAExWrongObjectType.
std::unique_ptr<GrValue> GrReadValue(const GAObject& stored);
std::unique_ptr<GrValueGroup> GrReadValueGroup(const GAObject& stored);
std::unique_ptr<GrObjectID> GrReadStoredObjectID(const GAObject& stored);
// Null for a dictionary of no known kind.
std::unique_ptr<GrObjectID> GrReadObjectID(const GADict& stored);

// The same readers as an object.
struct GrReader {
    static const GrReader& Instance();

    static constexpr auto& GrReadValue = ::GrReadValue;
    static constexpr auto& GrReadValueGroup = ::GrReadValueGroup;
    static constexpr auto& GrReadStoredObjectID = ::GrReadStoredObjectID;
    static constexpr auto& GrReadObjectID = ::GrReadObjectID;
};
