#pragma once

#include <map>
#include <memory>
#include <string>

// Who may see the pages of the web server. It never changes: the server reads another one when it starts.
class http_users
{
  public:
    // Reads lines of the form "name:password", or "name::digest" with the MD5 digest of "name::password". A
    // missing or empty file lets everybody in. Throws when it's there but can't be read, or names nobody.
    static std::shared_ptr<const http_users> read(const std::string& path);

    bool admit(const std::string& name, const std::string& password) const;

  private:
    std::map<std::string, std::string> values_;
};
