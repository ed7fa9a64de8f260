#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/text/GString.h"

// The names in a certificate's subject; empty where it has none.
class GX509Subject {
  public:
    const GString& GetCommonName() const { return commonName_; }
    const GString& GetOrganisation() const { return organisation_; }
    const GString& GetOrganisationalUnit() const { return organisationalUnit_; }
    const GBuffer& GetCountry() const { return country_; }

    void SetCommonName(const GString& name) { commonName_ = name; }
    void SetOrganisation(const GString& name) { organisation_ = name; }
    void SetOrganisationalUnit(const GString& name) { organisationalUnit_ = name; }
    void SetCountry(const GBuffer& name) { country_ = name; }

  private:
    GString commonName_;
    GString organisation_;
    GString organisationalUnit_;
    GBuffer country_;
};

class GX509CertificateImp : public GRefCount {
  public:
    virtual GBuffer GetPEM() const = 0;
    virtual const GX509Subject& GetSubject() = 0;
};

// A certificate shared by its holders.
class GX509Certificate : public GSharedObject<GX509CertificateImp> {
  public:
    using GSharedObject::GSharedObject;

    const GX509Subject& GetSubject() const { return (*this)->GetSubject(); }
};
