#pragma once

#include "installer/product/product.h"

struct SettingChange;

// What the log says of changes in the registry: it names them before they are made. Outside an installation
// it is that of the installed product.
class RegistryLog
{
  public:
    explicit RegistryLog(Product& product);
    void addKeys(int count, const std::string& place, const std::string& path);
    void addValue(const SettingChange& change); // unless a repeated installation has found it as it is
    int commit(platform::registry_transaction& transaction);

  private:
    bool isThere(const LogLine& line);

    Product& product_;
    std::string path_; // may be empty
    std::optional<ParsedActionLog> present_;
    std::vector<LogLine> lines_;
};
