#pragma once

#include "installer/description/description_element.h"
#include "installer/engine/dialog_record.h"

class Installer;

// Reads the dialogs of a description into their records.
class DialogReader
{
  public:
    DialogReader(Installer& installer, const PXML& description) : installer_(installer), tree_(description) {}

    // Appends the dialogs to install or to uninstall with. -1 without any, or when sub-dialogs are missing;
    // those before are kept.
    int readDialogs(TUtils::GrowArray<DialogRecord>& dialogs, bool uninstall);
    bool readExitConfirmation(DialogRecord& dialog); // false when there is none

  private:
    DescriptionElement element(int index) const;
    DialogRecord readDialogAttributes(const DescriptionElement& element);
    DialogRecord readPage(const DescriptionElement& element);
    int readSubDialogs(DialogRecord& dialog); // the number of their buttons, or -1
    int readTaskList(DialogRecord& dialog, bool& fromTaskList);

    void readFields(DialogRecord& dialog);
    void readControls(DialogRecord& dialog);
    void readButtons(DialogRecord& dialog);
    void readTriggers(DialogRecord& dialog);

    ElementLayout readLayout(const DescriptionElement& element, int width, int height,
                             int position = 0) const;
    void readColours(const DescriptionElement& element, std::initializer_list<const char*> attributes,
                     ElementLayout& layout) const;

    Installer& installer_;
    const PXML& tree_;
};
