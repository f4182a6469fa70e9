#pragma once

#include "installer/payload/disk_space.h"
#include "installer/window/dialog_field.h"

#include <future>
#include <wx/timer.h>

// For each place that the product goes to, the free and the required space.
class DiskSpaceField final : public DialogField
{
  public:
    DiskSpaceField(MainFrame& owner, const DialogFieldRecord& record);
    void updateLayout(int& y) override;
    void setShown(bool show) override;

  private:
    using Rows = std::vector<DiskSpaceGroup>;

    void createControls(int x, int y, int& nextId) override;
    void measure();
    void showRows(const Rows& rows);

    TUtils::CharStringArray variables_;
    std::vector<wxStaticText*> texts_; // two for each row
    std::size_t rowCount_ = 0;         // that is shown

    std::future<Rows> answer_;
    wxTimer timer_;           // while a disk hasn't answered
    static bool showsAnswer_; // all fields of the page are placed again then, and none needs to ask
};
