#include "model/document/metadata/GOXMP.h"

#include <exempi/xmp.h>
#include <gtest/gtest.h>

#include <memory>

TEST(GOXMP, StartedToolkitWritesTheAddedNamespaces) {
    for (int round = 0; round < 2; ++round) {
        GOXMPInitialize();
        {
            std::unique_ptr<_XmpString, decltype(&xmp_string_free)> uri(xmp_string_new(), xmp_string_free);
            ASSERT_TRUE(xmp_prefix_namespace_uri("pdfvtid", uri.get()));
            EXPECT_STREQ(xmp_string_cstr(uri.get()), "http://www.npes.org/pdfvt/ns/id/");
            ASSERT_TRUE(xmp_prefix_namespace_uri("xml", uri.get()));
            EXPECT_STREQ(xmp_string_cstr(uri.get()), "http://www.w3.org/XML/1998/namespace");
        }
        GOXMPTerminate();
    }
}
