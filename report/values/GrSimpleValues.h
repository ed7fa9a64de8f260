#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"
#include "report/values/GrValue.h"

// Stands for a missing value.
class GrValueEmpty : public GrValueOf<GrValueEmpty, kGrValueEmpty> {
  public:
    void Accept(GrValueVisitor& visitor) const override { visitor.VisitEmpty(*this); }
    void ReadFromPDF(const GAObject&) override {}
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return 0; }
    bool IsEqual(const GrValueEmpty&) const { return true; }
};

class GrValueNumber : public GrValueOf<GrValueNumber, kGrValueNumber> {
  public:
    explicit GrValueNumber(double number) : number_(number) {}
    double GetNumber() const { return number_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitNumber(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override;
    bool IsEqual(const GrValueNumber& other) const { return number_ == other.number_; }
    bool IsLess(const GrValueNumber& other) const;

  private:
    double number_;
};

class GrValueString : public GrValueOf<GrValueString, kGrValueString> {
  public:
    explicit GrValueString(const GString& text) : text_(text) {}
    const GString& GetText() const { return text_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitString(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return uint32_t(text_.Hash()); }
    bool IsEqual(const GrValueString& other) const { return text_ == other.text_; }
    bool IsLess(const GrValueString& other) const { return text_ < other.text_; }

  private:
    GString text_;
};

// A message of the string tables. It takes its texts along, so that it can be shown where the tables lack it.
class GrValueStringID : public GrValueOf<GrValueStringID, kGrValueStringID> {
  public:
    explicit GrValueStringID(int32_t id);
    int32_t GetStringID() const { return id_; }
    // In the current language if there is a text in it, and from the tables rather than from the value.
    GString GetText() const;

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitStringID(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return uint32_t(id_); }
    bool IsEqual(const GrValueStringID& other) const { return id_ == other.id_; }
    bool IsLess(const GrValueStringID& other) const { return GetText() < other.GetText(); }

  private:
    int32_t id_;
    GString localText_;
    GBuffer localLanguage_;  // empty without a local text
    GString englishText_;
};

class GrValueBool : public GrValueOf<GrValueBool, kGrValueBool> {
  public:
    explicit GrValueBool(bool flag) : flag_(flag) {}
    bool GetFlag() const { return flag_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitBool(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return flag_; }
    bool IsEqual(const GrValueBool& other) const { return flag_ == other.flag_; }
    bool IsLess(const GrValueBool& other) const { return flag_ < other.flag_; }

  private:
    bool flag_;
};

// Bytes without an encoding, stored as a name. They are copied, also from a buffer that borrows them.
class GrValueBuffer : public GrValueOf<GrValueBuffer, kGrValueBuffer> {
  public:
    explicit GrValueBuffer(const GBuffer& bytes) : bytes_(bytes.GetView()) {}
    const GBuffer& GetBuffer() const { return bytes_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitBuffer(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return uint32_t(bytes_.Hash()); }
    bool IsEqual(const GrValueBuffer& other) const { return bytes_ == other.bytes_; }
    bool IsLess(const GrValueBuffer& other) const { return bytes_ < other.bytes_; }

  private:
    GBuffer bytes_;
};

// How a check compares. An unknown operator is stored as "Unknown", and has no text.
class GrValueComparator : public GrValueOf<GrValueComparator, kGrValueComparator> {
  public:
    enum Code : int32_t {
        kUnknown,
        kLess,
        kLessOrEqual,
        kEqual,
        kNotEqual,
        kGreaterOrEqual,
        kGreater,
        kNotLess,
        kNotGreater,
        kAlmostEqual,
        kAlmostEqualOrEqual,
    };

    explicit GrValueComparator(int32_t code) : code_(code >= kLess && code <= kAlmostEqualOrEqual ? code : kUnknown) {}
    int32_t GetCode() const { return code_; }
    GString GetText() const;

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitComparator(*this); }
    void ReadFromPDF(const GAObject& stored) override;
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return uint32_t(code_); }
    bool IsEqual(const GrValueComparator& other) const { return code_ == other.code_; }

  private:
    int32_t code_;
};
