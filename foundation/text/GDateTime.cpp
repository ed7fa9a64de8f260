#include "foundation/text/GDateTime.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <iterator>
#include <tuple>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GStringTables.h"

namespace {

int32_t GetOffset(int32_t relation, int32_t hours, int32_t minutes) {
    return relation * (hours * 3600 + minutes * 60);
}

constexpr GDefaultString kStrings[] = {
    {2401, "January"},  {2402, "February"}, {2403, "March"},     {2404, "April"},     {2405, "May"},
    {2406, "June"},     {2407, "July"},     {2408, "August"},    {2409, "September"}, {2410, "October"},
    {2411, "November"}, {2412, "December"}, {2413, "%2 %1, %3"}, {2414, "%3:%2:%1"},
};

}  // namespace

// Fields beyond their range carry into the next ones.
void GDateTime::AddSeconds(int64_t seconds) {
    std::tm fields = {};
    fields.tm_mday = day_;
    fields.tm_mon = month_ - 1;
    fields.tm_year = year_ - 1900;
    fields.tm_hour = hour_;
    fields.tm_min = minute_;
    fields.tm_sec = second_;
    SetMoment(timegm(&fields) + seconds);
}

void GDateTime::SetMoment(int64_t moment) {
    std::tm fields;
    if (!gmtime_r(&moment, &fields)) return;
    day_ = fields.tm_mday;
    month_ = fields.tm_mon + 1;
    year_ = fields.tm_year + 1900;
    hour_ = fields.tm_hour;
    minute_ = fields.tm_min;
    second_ = fields.tm_sec;
}

GDateTime::GDateTime(bool now) {
    if (!now) return;
    SetMoment(std::time(nullptr));
    GetLocalZone(zoneRelation_, zoneHours_, zoneMinutes_);
}

GDateTime::GDateTime(int32_t day, int32_t month, int32_t year, int32_t hour, int32_t minute, int32_t second,
                     int32_t relation, int32_t zoneHours, int32_t zoneMinutes)
    : day_(day),
      month_(month),
      year_(year),
      hour_(hour),
      minute_(minute),
      second_(second),
      zoneRelation_(relation),
      zoneHours_(zoneHours),
      zoneMinutes_(zoneMinutes) {
    AddSeconds(-GetOffset(relation, zoneHours, zoneMinutes));
}

int32_t GDateTime::Compare(const GDateTime& other) const {
    auto fields = [](const GDateTime& d) { return std::tie(d.year_, d.month_, d.day_, d.hour_, d.minute_, d.second_); };
    return fields(*this) < fields(other) ? -1 : fields(other) < fields(*this);
}

int32_t GDateTime::ParsePDF(const GBuffer& text) {
    std::string_view date = text.GetView();
    if (date.size() >= 2 && date[0] == 'D') {
        if (date[1] != ':') return kNoDate;
        date.remove_prefix(2);
    }
    size_t zoneStart = std::min(date.find_first_of("+-Z"), date.size());
    if (zoneStart < 4) return kNoDate;
    GBuffer zone(date.substr(zoneStart));
    date = date.substr(0, zoneStart);

    bool isYearWrong = date[1] == '9' && date[2] == '1';
    uint32_t year = 2000, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    int32_t count = std::sscanf(GBuffer(date).GetCString(), isYearWrong ? "%5u%2u%2u%2u%2u%2u" : "%4u%2u%2u%2u%2u%2u",
                                &year, &month, &day, &hour, &minute, &second);
    isYearWrong = isYearWrong && year > 17100;  // but not 1910 alone
    if (isYearWrong) year -= 17100;
    if (count < 1 || day < 1 || day > 31 || month < 1 || month > 12 || hour > 23 || minute > 59 || second > 59) {
        return kNoDate;
    }

    int32_t relation = !zone.IsEmpty() && zone[0] == '-' ? -1 : 1;
    uint32_t zoneHours = 0, zoneMinutes = 0;
    if (!zone.IsEmpty() && zone[0] != 'Z') std::sscanf(zone.GetCString() + 1, "%2u'%2u'", &zoneHours, &zoneMinutes);
    *this = GDateTime(day, month, year, hour, minute, second, relation, zoneHours, zoneMinutes);
    return isYearWrong ? kParsedWithYearCorrected : kParsed;
}

void GDateTime::FormatPDF(GBuffer& out) const {
    GDateTime local(*this);
    local.AddSeconds(GetOffset(zoneRelation_, zoneHours_, zoneMinutes_));
    char text[80];
    int32_t length = std::snprintf(text, sizeof text, "D:%04d%02d%02d%02d%02d%02d", std::max(local.year_, 0),
                                   local.month_, local.day_, local.hour_, local.minute_, local.second_);
    if (zoneHours_ > 0 || zoneMinutes_ > 0) {
        length += std::snprintf(text + length, sizeof text - length, "%c%02d'%02d'", zoneRelation_ >= 0 ? '+' : '-',
                                zoneHours_, zoneMinutes_);
    } else {
        text[length++] = 'Z';
    }
    out.AppendBytes(text, length);
}

void GDateTime::SetFields(int32_t day, int32_t month, int32_t year, int32_t hour, int32_t minute, int32_t second,
                          bool universal) {
    day_ = day;
    month_ = month;
    year_ = year;
    hour_ = hour;
    minute_ = minute;
    second_ = second;
    if (universal) return AddSeconds(0);
    std::tm fields = {};
    fields.tm_mday = day;
    fields.tm_mon = month - 1;
    fields.tm_year = year - 1900;
    fields.tm_hour = hour;
    fields.tm_min = minute;
    fields.tm_sec = second;
    fields.tm_isdst = -1;
    if (std::time_t moment = std::mktime(&fields); moment != -1) SetMoment(moment);
}

void GDateTime::SetLocal(int32_t day, int32_t month, int32_t year, int32_t hour, int32_t minute, int32_t second,
                         bool universal) {
    SetFields(day, month, year, hour, minute, second, universal);
    GetLocalZone(zoneRelation_, zoneHours_, zoneMinutes_);
}

void GDateTime::SetDate(int32_t day, int32_t month, int32_t year, bool universal) {
    SetLocal(day, month, year, 12, 0, 0, universal);
}

void GDateTime::GetLocalZone(int32_t& relation, int32_t& hours, int32_t& minutes) {
    std::time_t now = std::time(nullptr);
    std::tm fields = {};
    localtime_r(&now, &fields);
    int32_t offset = static_cast<int32_t>(fields.tm_gmtoff);
    relation = offset < 0 ? -1 : 1;
    hours = std::abs(offset) / 3600;
    minutes = std::abs(offset) / 60 % 60;
}

void GDateTime::ShiftFields(int32_t& day, int32_t& month, int32_t& year, int32_t& hour, int32_t& minute,
                            int32_t& second, int32_t relation, int32_t hours, int32_t minutes) {
    GDateTime shifted(day, month, year, hour, minute, second, -relation, hours, minutes);
    std::tie(day, month, year, hour, minute, second) =
        std::tie(shifted.day_, shifted.month_, shifted.year_, shifted.hour_, shifted.minute_, shifted.second_);
}

void GDateTime::RegisterStrings() {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kStrings, std::size(kStrings));
}
