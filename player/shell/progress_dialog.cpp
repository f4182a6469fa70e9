#include "player/shell/progress_dialog.h"

#include "player/base/command_messages.h"
#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/document/state.h"
#include "player/shell/heartbeat.h"
#include "player/shell/main_window.h"
#include "player/shell/ui_scale.h"
#include "player/widgets/shown_messages.h"

#include <QDialog>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

QString translated_qstring(const char* key)
{
    return QString::fromStdU16String(translate(key));
}

class progress_dialog final : public QDialog
{
  public:
    progress_dialog(const std::shared_ptr<save_job>& job, const std::u16string& title);
    ~progress_dialog() override;

    void show_news();

  private:
    void pause();
    void refresh_title();
    void tell_losses(const save_job::news& news) const;

    const std::shared_ptr<save_job> job_;
    const QString title_;
    const bool was_playing_ = jiv::document().playing();
    bool paused_ = false;
    QLabel text_;
    QProgressBar bar_;
    QLabel detail_;
    QPushButton pause_{translated_qstring("save_as_sequence.pause")};
};

progress_dialog* shown = nullptr;

progress_dialog::progress_dialog(const std::shared_ptr<save_job>& job, const std::u16string& title)
    : QDialog(main_window(), Qt::WindowTitleHint | Qt::WindowSystemMenuHint), job_(job),
      title_(QString::fromStdU16String(title))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(title_);
    resize(QSize(480, 10) * ui_scale_factor());
    for (QLabel* const label : {&text_, &detail_})
        label->setTextFormat(Qt::PlainText); // names of files may look like HTML
    bar_.setRange(0, 100);

    auto* const column = new QVBoxLayout(this);
    column->addWidget(&text_);
    column->addWidget(&bar_);
    column->addWidget(&detail_);
    auto* const buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(&pause_);
    auto* const abort = new QPushButton(translated_qstring("save_as_sequence.abort"));
    buttons->addWidget(abort);
    column->addLayout(buttons);
    connect(&pause_, &QPushButton::clicked, this, [this] { pause(); });
    connect(abort, &QPushButton::clicked, this, &QDialog::reject);

    jiv::document().playing_ = false;
    shown = this;
}

progress_dialog::~progress_dialog()
{
    if (shown == this) shown = nullptr;
    job_->abort();
    jiv::state& document = jiv::document();
    document.playing_ = was_playing_;
    if (document.playing_forward()) document.request_preload();
}

void progress_dialog::pause()
{
    paused_ = !paused_;
    job_->pause(paused_);
    pause_.setText(translated_qstring(paused_ ? "save_as_sequence.resume" : "save_as_sequence.pause"));
    refresh_title();
}

void progress_dialog::refresh_title()
{
    const QString progress = QString::number(bar_.value()) + "% - " + title_;
    setWindowTitle(paused_ ? translated_qstring("save_as_sequence.paused_at") + " " + progress : progress);
}

void progress_dialog::show_news()
{
    const save_job::news news = job_->latest();
    text_.setText(QString::fromStdU16String(news.text));
    detail_.setText(QString::fromStdU16String(news.detail));
    if (bar_.value() != news.percent) {
        bar_.setValue(news.percent);
        refresh_title();
    }
    if (!news.ended) return;
    // Whatever is told keeps the event loop running, and us with it: this has to be the last news.
    shown = nullptr;
    accept();
    tell_losses(news);
}

// The labels go with the dialog.
void progress_dialog::tell_losses(const save_job::news& news) const
{
    const command_messages_shown messages;
    if (news.lost > 0) {
        const std::u16string count =
            format_message(translate("save_as_sequence.lost"), news.lost, news.frames);
        command_printf("%s\n", wide_to_utf8(count).c_str());
    }
    for (const std::string& line : split_at_char(news.messages, '\n'))
        command_printf("%s\n", line.c_str());
}

bool progress_dialog_tick()
{
    if (shown) shown->show_news();
    return false; // the save wakes us
}

} // namespace

void show_progress_dialog(const std::shared_ptr<save_job>& job, const std::u16string& title)
{
    [[maybe_unused]] static const bool joined = (add_heartbeat_job(progress_dialog_tick), true);
    save_job::start(job);
    auto* const dialog = new progress_dialog(job, title);
    dialog->show();
    dialog->raise();
    dialog->activateWindow();
}

bool progress_dialog_open()
{
    return shown;
}
