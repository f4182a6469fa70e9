#pragma once

namespace jiv {

class state;

// What changes while one of these lives comes from files: those that are opened, and frames that arrive. Who
// has only looked at the composition before has done no more than that afterwards, and an edit that was the
// last one still is. One within another does nothing.
class change_by_files
{
  public:
    // Among a thousand layers it takes its time to see which the change was: `new_layers` is for those that
    // only put some on top.
    enum class scope { new_layers, all_layers };
    change_by_files(state& document, scope scope);
    ~change_by_files();
    change_by_files(const change_by_files&) = delete;
    change_by_files& operator=(const change_by_files&) = delete;

  private:
    state& document_;
    int old_layers_;
    bool takes_film_;
    bool takes_layers_;
    bool follows_edit_;
};

} // namespace jiv
