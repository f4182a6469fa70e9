#include "installer/window/disk_space_field.h"

#include "installer/payload/installer_files.h"
#include "installer/window/main_frame.h"
#include "installer/window/shorten_text.h"
#include "installer/window/wx_text.h"
#include "utility/split_text.h"

#include <thread>

using namespace std::chrono_literals;

bool DiskSpaceField::showsAnswer_ = false;

DiskSpaceField::DiskSpaceField(MainFrame& owner, const DialogFieldRecord& record)
    : DialogField(owner, record), timer_(this)
{
    TUtils::splitString(record.content.c_str(), ';', variables_);
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        if (answer_.wait_for(0s) != std::future_status::ready) return;
        timer_.Stop();
        showRows(answer_.get());
        showsAnswer_ = true;
        if (!controls_.empty()) owner_.updatePage(updateFields, nullptr);
        showsAnswer_ = false;
    });
}

void DiskSpaceField::createControls(int x, int y, int& nextId)
{
    const wxFont font = makeFont(-1, weightUnset);
    const int width = record_.layout.width, left = 2 * width / 5 - gap_ / 2;
    const int rowHeight = sizeOf("X", font).y + gap_;
    for (int i = 0; i < variables_.length(); ++i) {
        texts_.push_back(createLabel("", font, nextId++, {x, y}, left));
        texts_.push_back(createLabel("", font, nextId++, {x + left + gap_, y}, width - gap_ - left));
        y += rowHeight;
    }
    controls_.assign(texts_.begin(), texts_.end());
}

// A folder on a network may keep the thread waiting for ever: nobody waits for it then, and each question has
// its own.
void DiskSpaceField::measure()
{
    Rows destinations;
    timer_.Stop();
    if (owner_.installer().getDiskSpaceEvaluator()->listDestinations(variables_, destinations)) {
        showRows({});
        return;
    }
    std::packaged_task<Rows()> task([destinations] {
        Rows rows;
        if (DiskSpaceEvaluator::measureFreeSpace(destinations, rows)) rows.clear();
        return rows;
    });
    answer_ = task.get_future();
    std::thread(std::move(task)).detach();
    if (answer_.wait_for(30ms) == std::future_status::ready)
        showRows(answer_.get());
    else
        timer_.Start(50);
}

void DiskSpaceField::showRows(const Rows& rows)
{
    rowCount_ = std::min(rows.size(), texts_.size() / 2);
    height_ = 0;
    for (std::size_t i = 0; i < rowCount_; ++i) {
        wxStaticText* place = texts_[2 * i];
        wxStaticText* space = texts_[2 * i + 1];
        const wxString path = toWx(rows[i].directory.view());
        const auto widthOf = [place](const wxString& text) { return place->GetTextExtent(text).x; };
        const int room = place->GetSize().x;
        const bool fits = widthOf(path) < room;
        place->SetLabelText(fits ? path : shortenPath(path, room, widthOf));
        place->SetToolTip(fits ? wxString() : path);
        space->SetLabelText(
            "Free space: " + toWx(InstallerFileUtils::formatByteSize(rows[i].free).view()) +
            ", Required space: " + toWx(InstallerFileUtils::formatByteSize(rows[i].required).view()));
        height_ += place->GetSize().y + gap_;
    }
}

void DiskSpaceField::updateLayout(int& y)
{
    if (!showsAnswer_) measure();
    DialogField::updateLayout(y);
}

void DiskSpaceField::setShown(bool show)
{
    shown_ = show;
    for (std::size_t i = 0; i < texts_.size(); ++i)
        texts_[i]->Show(show && i / 2 < rowCount_);
}
