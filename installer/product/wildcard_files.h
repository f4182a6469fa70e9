#pragma once

#include "installer/product/product.h"

#include <functional>

// What the description names with wildcards, such as files that the product has made since. In a folder that
// was there before, such as a home, those that the log doesn't name aren't the product's.
class WildcardFiles
{
  public:
    // These notes for the next version stay.
    explicit WildcardFiles(Product& product, std::string notes = {});
    std::vector<std::string> folders() const; // in which the description looks for them
    std::vector<std::string> find() const;
    void remove(const std::function<void(const std::string& text)>& report) const;

  private:
    template <typename Use>
    void forEach(Use use) const;                                   // with an element and its folder
    std::string folderOf(const DescriptionElement& element) const; // empty: nothing is to be removed
    bool isInMadeFolder(std::string folder) const;
    bool isSomebodys(const std::string& folder, const char* path) const;
    bool isOfOtherProduct(const char* path) const;

    Product& product_;
    const std::string notes_;
    std::string log_;                    // where it lies when nothing is cut off
    std::set<std::string> madeFolders_;  // by the installation
    std::set<std::string> namedFolders_; // in its log
};
