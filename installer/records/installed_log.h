#pragma once

#include "installer/records/action_log.h"

// The log of an installed product, to be changed while another product goes.
class InstalledLog
{
  public:
    // None for a log that somebody else could have written, and for that of a product that goes, too: it
    // holds the log's lock as long as that takes.
    static std::optional<InstalledLog> open(const std::string& path);
    // That of an installation of this product that was cut off and will be repeated, without the lines for
    // what is back. None as long as there is a backup: the installation goes on, or isn't settled.
    static std::optional<InstalledLog> openUnfinished(const std::string& path);
    static std::optional<InstalledLog> openUnsettled(const std::string& path); // the same with a backup
    // Its lines for changes that it hasn't come to count no more. `logs` are those of all products.
    static int noteUnmade(const std::string& path, std::vector<std::string> logs);
    std::string text() const;
    int save(); // when it has changed; see RecordTransaction for several at once
    bool isChanged() const { return isChanged_; }

    const std::string& path() const { return path_; }
    const std::string& descriptionPath() const { return lines_.front().text; }
    const std::string& backupPath() const { return std::next(lines_.begin())->text; }
    const std::list<LogLine>& lines() const { return lines_; }
    std::list<LogLine>& lines() { return lines_; } // they stay where they are, whatever comes before them

    // The time of this file, or 0.
    std::int64_t foundAt(const std::string& file) const;

    void setRecord(LogLine& line, std::string_view record);
    // Before the others of its kind, so that it is taken back after them, also when it was there already.
    void insertFirst(const LogLine& line);
    void remove(const LogLine& line);

  private:
    static std::optional<InstalledLog> read(const std::string& path);
    bool isUnsettled() const;

    std::string path_;
    std::list<LogLine> lines_;
    std::string rest_; // a last line without an end
    bool isChanged_ = false;
};
