#pragma once

#include <cstdint>

class GBuffer;

// A moment in universal time, and the offset in which it is to be shown, as PDF date texts carry both:
// "D:20100315143000+01'00'". Comparing ignores the offset.
class GDateTime {
  public:
    // Now, with the machine's offset, or the start of 1980.
    explicit GDateTime(bool now = false);
    // The fields are local to the given offset; relation is 1 ahead of universal time and -1 behind it.
    GDateTime(int32_t day, int32_t month, int32_t year, int32_t hour, int32_t minute, int32_t second, int32_t relation,
              int32_t zoneHours, int32_t zoneMinutes);

    // In universal time.
    int32_t GetDay() const { return day_; }
    int32_t GetMonth() const { return month_; }
    int32_t GetYear() const { return year_; }
    int32_t GetHour() const { return hour_; }
    int32_t GetMinute() const { return minute_; }
    int32_t GetSecond() const { return second_; }
    int32_t GetZoneRelation() const { return zoneRelation_; }
    int32_t GetZoneHours() const { return zoneHours_; }
    int32_t GetZoneMinutes() const { return zoneMinutes_; }

    // -1, 0 or 1.
    int32_t Compare(const GDateTime& other) const;

    enum ParseResult : int32_t { kNoDate = 0, kParsed = 1, kParsedWithYearCorrected = 2 };
    // Leaves the value as it is when the text is no date. Only the year is required. "19100", as programs wrote it that
    // put "19" before the years since 1900, is 2000.
    int32_t ParsePDF(const GBuffer& text);
    // Appends.
    void FormatPDF(GBuffer& out) const;

    // These take universal time, or else the machine's local time. SetFields leaves the offset as it is; the others
    // make it the machine's. SetDate stands for noon.
    void SetFields(int32_t day, int32_t month, int32_t year, int32_t hour, int32_t minute, int32_t second,
                   bool universal);
    void SetLocal(int32_t day, int32_t month, int32_t year, int32_t hour, int32_t minute, int32_t second,
                  bool universal);
    void SetDate(int32_t day, int32_t month, int32_t year, bool universal);

    static void GetLocalZone(int32_t& relation, int32_t& hours, int32_t& minutes);
    // Turns universal fields into those of an offset.
    static void ShiftFields(int32_t& day, int32_t& month, int32_t& year, int32_t& hour, int32_t& minute,
                            int32_t& second, int32_t relation, int32_t hours, int32_t minutes);
    // The names of the months, and the patterns for dates and times.
    static void RegisterStrings();

  private:
    void AddSeconds(int64_t seconds);
    void SetMoment(int64_t moment);

    int32_t day_ = 1;
    int32_t month_ = 1;
    int32_t year_ = 1980;
    int32_t hour_ = 0;
    int32_t minute_ = 0;
    int32_t second_ = 0;
    int32_t zoneRelation_ = 1;
    int32_t zoneHours_ = 0;
    int32_t zoneMinutes_ = 0;
};
