#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GRefCount.h"
#include "foundation/GString.h"

// The names in a certificate's subject; empty where it has none.
class GX509Subject {
  public:
    const GString& GetCommonName() const { return _commonName; }
    const GString& GetOrganisation() const { return _organisation; }
    const GString& GetOrganisationalUnit() const { return _organisationalUnit; }
    const GBuffer& GetCountry() const { return _country; }

    void SetCommonName(const GString& name) { _commonName = name; }
    void SetOrganisation(const GString& name) { _organisation = name; }
    void SetOrganisationalUnit(const GString& name) { _organisationalUnit = name; }
    void SetCountry(const GBuffer& name) { _country = name; }

  private:
    GString _commonName;
    GString _organisation;
    GString _organisationalUnit;
    GBuffer _country;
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
