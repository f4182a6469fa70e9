#pragma once

namespace jiv {

class state;

// What changes while one of these lives comes from files: those that are opened, and frames that arrive. Who
// has only looked at the composition before has done no more than that afterwards. One within another does
// nothing.
class change_by_files
{
  public:
    explicit change_by_files(state& document);
    ~change_by_files();
    change_by_files(const change_by_files&) = delete;
    change_by_files& operator=(const change_by_files&) = delete;

  private:
    state& document_;
    bool was_only_looked_at_;
};

} // namespace jiv
