#pragma once

#include "installer/product/product.h"
#include "installer/records/saved_product.h"
#include "installer/system/dialog_condition.h"

struct DialogRecord;

// Earlier versions of a product, and older ones that it replaces. They are found before the dialogs start, go
// before the new files come, and return if the new product fails.
class EarlierProducts
{
  public:
    explicit EarlierProducts(Product& product) : product_(product) {}

    void findEarlierInstallations(); // before the defaults are read, which may keep their values
    void findEarlierLogs();          // afterwards: their places are known then
    int state() const { return previousInstallationState_; }

    int uninstallPrevious(InstallerUI& ui);
    DlgConditionRef uninstallExternalLegacy(const DialogRecord& dialog, InstallerUI& ui);
    bool makeRoom(InstallerUI& ui); // false: the installation must not go on
    void hasSuccessor() { isEarlierProductMissing_ = false; }

    bool hasSaved() const { return !savedProducts_.empty(); }
    int revertUninstallation(InstallerUI& ui);
    int revertAbandonedUninstallation();
    void removeSavedProducts();

  private:
    int detectLegacyApplications();
    bool detectPreviousInstallLogs();
    int detectExternalLegacyApplications();
    std::vector<std::string> findExternalApplications(const DescriptionElement& element, int& flags);
    int uninstallPreviousAndLegacy(InstallerUI& ui); // throws GenericError
    int uninstallIntegrated(InstallerUI* ui, const char* name, const char* logPath, bool isThisProduct);
    int integratedUninstall(Product& other, InstallerUI& ui, const char* name, const char* logPath,
                            bool isThisProduct);
    void readOtherProduct(Product& other, const char* name, const std::string& log);
    void saveOtherProduct(Product& other, InstallerUI& ui, const char* name, const std::string& log);
    static bool backupPreviousInstallation(Product& other, InstallerUI& ui, const std::string& logPath,
                                           SavedProduct& saved);
    void saveReplacedProduct(InstallerUI& ui);
    void applyUninstallOverrides(Product& other, const char* application);
    int restoreSavedProducts(InstallerUI* ui);
    bool unpackBackup(InstallerUI* ui, const SavedProduct& saved);

    Product& product_;
    struct EarlierProduct {
        std::string name;
        std::string source;    // its action log
        bool isManual = false; // the source is a RunFiles tag
    };
    int previousInstallationState_ = 0; // 1: registered, 2: only its action log is there
    int legacyCount_ = 0;               // registered ones
    int legacyLogCount_ = 0;
    std::vector<EarlierProduct> earlierProducts_; // by what they left, not by the registry
    bool legacyUninstalled_ = false;              // or found not to be wanted
    bool earlierProductStays_ = false;            // it could not be saved
    std::vector<SavedProduct> savedProducts_;
    bool isEarlierProductMissing_ = false; // uninstalled, and nothing has taken its place
};
