#pragma once

#include "installer/product/held_records.h"
#include "installer/product/neighbours.h"
#include "installer/product/product.h"
#include "installer/records/saved_product.h"
#include "installer/system/dialog_condition.h"
#include "installer/system/errors.h"

struct DialogRecord;

enum class EarlierVersion { none, registered, logOnly }; // descriptions test its number

// Nothing may be installed while it is there. Other failures don't stop an installation: what is left of an
// earlier product may be its entry in the registry alone.
struct EarlierProductStays : InstallerError {
    explicit EarlierProductStays(const std::string& reason) : InstallerError("%s", reason.c_str()) {}
};

// Earlier versions of a product, and older ones that it replaces. They are found before the dialogs start, go
// before the new files come, and return if the new product fails.
class EarlierProducts
{
  public:
    explicit EarlierProducts(Product& product) : product_(product) {}

    void findEarlierInstallations(); // before the defaults are read, which may keep their values
    void findEarlierLogs();          // afterwards: their places are known then
    EarlierVersion earlierVersion() const { return earlierVersion_; }

    int uninstallPrevious(InstallerUI& ui);
    DlgConditionRef uninstallExternalLegacy(const DialogRecord& dialog, InstallerUI& ui);
    bool makeRoom(InstallerUI& ui); // false: the installation must not go on
    void handOver()
    {
        isEarlierProductMissing_ = false;
        isHandedOver_ = true;
    }
    void leaveOldPlace(); // right before the product is installed in another one

    int revertUninstallation(InstallerUI& ui);
    int revertAbandonedUninstallation();
    void removeSavedProducts();

  private:
    struct EarlierProduct {
        std::string name;
        std::string source;    // its action log
        bool isManual = false; // the source is a RunFiles tag
    };

    void detectLegacyApplications();
    void detectPreviousInstallLogs();
    void detectExternalLegacyApplications();
    std::vector<std::string> findExternalApplications(const DescriptionElement& element, int& flags);

    std::vector<std::string> registeredVersions();
    void checkReplaced();                    // throws EarlierProductStays
    void refuseSharedPlace(InstallerUI& ui); // the same, while the new product would come to one
    void clearFolderOfNeighbour(InstallerUI& ui);
    bool isReplaced(const std::string& name, const std::string& log);

    // These throw a GenericError when something of the product stays.
    void uninstallPreviousAndLegacy(InstallerUI& ui);
    void uninstallRegisteredVersion(InstallerUI& ui, const std::string& name);
    void uninstallByLog(InstallerUI& ui, const EarlierProduct& product);
    void removeReplacedEntry();

    // earlier_products_removal.cpp
    void uninstallIntegrated(InstallerUI& ui, const std::string& name, const std::string& log,
                             bool isThisProduct);
    void removeOtherEntries(const std::vector<std::string>& entries, const std::string& name);
    void readOtherProduct(Product& other, const char* name, const std::string& log);
    void applyUninstallOverrides(Product& other, const char* application);

    // earlier_products_saved.cpp
    void saveOtherProduct(Product& other, InstallerUI& ui, const std::string& name, const std::string& log,
                          bool hasSuccessor);
    bool hasRoomForBoth(const std::string& log);
    void saveReplacedProduct(InstallerUI& ui);
    bool backupPreviousInstallation(Product& other, InstallerUI& ui, const std::string& logPath,
                                    SavedProduct& saved);
    int restoreSavedProducts(InstallerUI* ui);
    bool unpackBackup(InstallerUI* ui, const SavedProduct& saved);

    Product& product_;
    EarlierVersion earlierVersion_ = EarlierVersion::none;
    int legacyCount_ = 0; // registered ones
    int legacyLogCount_ = 0;
    std::vector<EarlierProduct> earlierProducts_; // by what they left, not by the registry
    bool legacyUninstalled_ = false;              // or found not to be wanted
    std::vector<SavedProduct> savedProducts_;
    std::vector<LaterChange> savedSettings_; // theirs, in text files
    HeldRecords heldRecords_;
    bool isEarlierProductMissing_ = false; // uninstalled, and nothing has taken its place
    bool isHandedOver_ = false;            // to this run's own files
    std::string notedLog_;                 // the earlier version's, with notes beside it
};
