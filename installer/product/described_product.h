#pragma once

#include "installer/description/described_pages.h"
#include "installer/product/product.h"

// For tests: a product whose description is written down there.
struct DescribedProduct : Product {
    explicit DescribedProduct(const std::string& text)
        : Product({.log = &logged, .logLevel = 2, .report = &report})
    {
        describe(description, text);
        description.variables.init("HostInstallation", this, &logged).release();
    }
    std::string value(const char* name) { return valueOf(description, name); }

    TextLog logged;
    TextLineList report;
};
