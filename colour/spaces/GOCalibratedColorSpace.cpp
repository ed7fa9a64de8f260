#include "colour/spaces/GOCalibratedColorSpace.h"

#include "colour/management/GCColorSpace.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GODeviceColorSpace.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GANumber.h"

static constexpr double kBlack[] = {0, 0, 0};

GOCalibratedColorSpace::GOCalibratedColorSpace(const GAObject& array) : GOUniformColorSpace(array) {}
GOCalibratedColorSpace::GOCalibratedColorSpace(const GOCalibratedColorSpace& source, GOCloneStrategy& strategy)
    : GOUniformColorSpace(source, strategy) {}
GOCalibratedColorSpace::~GOCalibratedColorSpace() = default;

GAArray GOCalibratedColorSpace::GetArray() const {
    return GetPDFObject().ToArray();
}

const GCColorSpace* GOCalibratedColorSpace::GetConversionSpace() const {
    if (!conversionSpace_) conversionSpace_ = CreateConversionSpace();
    return conversionSpace_.get();
}

void GOCalibratedColorSpace::ForgetDerived() {
    conversionSpace_.reset();
}

GADict GOWhitePointSpace::GetParameters() const {
    return GetArray().GetDict(1);
}

void GOWhitePointSpace::ReadNumbers(const char* key, int32_t count, const double* defaults, int32_t errorCode,
                                    GArray<double>& out) const try {
    out.RemoveAll();
    const GAObject entry = GetParameters().Get(GNameKey(key));
    if (defaults && entry.GetType() != GAType::Array) return out.AppendRange(defaults, count);
    const GAArray numbers = entry.ToArray();
    for (int32_t i = 0; i < count; ++i) out.Append(numbers.GetNumber(i).GetReal());
} catch (const GAException&) {
    throw GOSimpleException(errorCode);
}

void GOWhitePointSpace::WriteNumbers(const char* key, const GArray<double>& numbers, int32_t errorCode) {
    try {
        GetParameters().Put(GNameKey(key), GAMakeNumbers(GetArray().GetDoc(), numbers));
    } catch (const GAException&) {
        throw GOSimpleException(errorCode);
    }
    ForgetDerived();
}

GArray<double> GOWhitePointSpace::ReadPoint(const char* key, const double* defaults, int32_t errorCode) const {
    GArray<double> point;
    ReadNumbers(key, 3, defaults, errorCode, point);
    return point;
}

GArray<double> GOWhitePointSpace::ReadWhitePoint() const {
    return ReadPoint("WhitePoint", nullptr, kGOWhitePointNotRead);
}

GArray<double> GOWhitePointSpace::ReadBlackPoint() const {
    return ReadPoint("BlackPoint", kBlack, kGOBlackPointNotRead);
}

void GOWhitePointSpace::GetWhitePoint(double& x, double& y, double& z) const {
    const GArray<double> point = ReadWhitePoint();
    x = point[0], y = point[1], z = point[2];
}

void GOWhitePointSpace::SetWhitePoint(double x, double y, double z) {
    WriteNumbers("WhitePoint", {x, y, z}, kGOWhitePointNotSet);
}

void GOWhitePointSpace::GetBlackPoint(double& x, double& y, double& z) const {
    const GArray<double> point = ReadBlackPoint();
    x = point[0], y = point[1], z = point[2];
}

void GOWhitePointSpace::SetBlackPoint(double x, double y, double z) {
    WriteNumbers("BlackPoint", {x, y, z}, kGOBlackPointNotSet);
}

GSharedObject<GOResource> GOCalibratedGraySpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOCalibratedGraySpace>(*this, strategy);
}

std::unique_ptr<GOColorValue> GOCalibratedGraySpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GOTintValue>(std::move(value));
}

void GOCalibratedGraySpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

double GOCalibratedGraySpace::GetGamma() const {
    try {
        return GAAsReal(GetParameters().Get(GNameKey("Gamma")), 1);
    } catch (const GAException&) {
        throw GOSimpleException(kGOGammaNotRead);
    }
}

void GOCalibratedGraySpace::SetGamma(double gamma) {
    try {
        GetParameters().Put(GNameKey("Gamma"), GANumber(GetArray().GetDoc(), gamma, GAStorage::Direct));
    } catch (const GAException&) {
        throw GOSimpleException(kGOGammaNotSet);
    }
    ForgetDerived();
}

std::unique_ptr<GCColorSpace> GOCalibratedGraySpace::CreateConversionSpace() const {
    return std::make_unique<GCCalGray>(ReadWhitePoint(), ReadBlackPoint(), GetGamma());
}

GSharedObject<GOResource> GOCalibratedRGBSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOCalibratedRGBSpace>(*this, strategy);
}

std::unique_ptr<GOColorValue> GOCalibratedRGBSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GORGBValue>(std::move(value));
}

void GOCalibratedRGBSpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

GArray<double> GOCalibratedRGBSpace::ReadGamma() const {
    static constexpr double linear[] = {1, 1, 1};
    return ReadPoint("Gamma", linear, kGOGammaNotRead);
}

void GOCalibratedRGBSpace::GetGamma(double& r, double& g, double& b) const {
    const GArray<double> gamma = ReadGamma();
    r = gamma[0], g = gamma[1], b = gamma[2];
}

void GOCalibratedRGBSpace::SetGamma(double r, double g, double b) {
    WriteNumbers("Gamma", {r, g, b}, kGOGammaNotSet);
}

void GOCalibratedRGBSpace::GetMatrix(GArray<double>& matrix) const {
    static constexpr double identity[] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    ReadNumbers("Matrix", 9, identity, kGOMatrixNotRead, matrix);
}

void GOCalibratedRGBSpace::SetMatrix(const GArray<double>& matrix) {
    if (matrix.GetCount() < 9) throw GOSimpleException(kGOMatrixNotSet);
    GArray<double> nine;
    nine.AppendRange(matrix.GetData(), 9);
    WriteNumbers("Matrix", nine, kGOMatrixNotSet);
}

std::unique_ptr<GCColorSpace> GOCalibratedRGBSpace::CreateConversionSpace() const {
    GArray<double> matrix;
    GetMatrix(matrix);
    return std::make_unique<GCCalRGB>(ReadWhitePoint(), ReadBlackPoint(), ReadGamma(), matrix);
}
