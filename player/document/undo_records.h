#pragma once

#include "player/document/state.h"
#include "player/document/undo_action.h"

#include <map>
#include <set>
#include <string>
#include <vector>

// One record for each kind of edit that can be taken back. Whoever edits makes it and hands it to
// state::set_undo_action(). Offsets are those that lead back: the opposite of what was done.

inline std::int32_t opposite(std::int32_t distance)
{
    return math::saturated(-std::int64_t{distance});
}
inline jiv::state::point opposite(jiv::state::point offset)
{
    return {opposite(offset.x), opposite(offset.y)};
}

// Records that undo and redo by turns. They do nothing unless they are valid.
class reversible_edit : public undo_action
{
  public:
    std::u16string text() const override;
    bool toggle(jiv::state& document) override;

  protected:
    explicit reversible_edit(std::string undo_key) : undo_key_(std::move(undo_key)) {}
    // Brings back what was, and keeps what is for the next time.
    virtual void exchange(jiv::state& document) = 0;

    bool redo = false;

  private:
    std::string undo_key_; // of the text; that for redoing differs in its first letters
};

// The selected layers' ids by index. An index alone may stand for another layer later.
using selected_places = std::map<std::int32_t, std::int32_t>;
selected_places places_of_selection(const jiv::state& document);

class undo_align_at_current : public reversible_edit
{
  public:
    // After the selected layers have moved in time; `restore_begins` is where they were.
    undo_align_at_current(const jiv::state& document, std::vector<std::int32_t> restore_begins);
    bool is_valid(const jiv::state& document) const override;

  private:
    void exchange(jiv::state& document) override;

    selected_places selection;
    std::vector<std::int32_t> restore_begins;
    std::vector<std::int32_t> expected_begins;
};

// How layers are laid on each other.
template <class Mode>
class undo_mode_change : public reversible_edit
{
  public:
    bool is_valid(const jiv::state& document) const override;
    bool toggle(jiv::state& document) override; // layers that have changed since are left out

  protected:
    undo_mode_change(const char* undo_key, Mode track_info::*mode,
                     std::map<std::int32_t, Mode> previous_values, Mode new_value)
        : reversible_edit(undo_key), mode_(mode), previous_values(std::move(previous_values)),
          new_value(new_value)
    {
    }

  private:
    void exchange(jiv::state& document) override;
    bool applies_to(const track_info& layer) const;

    Mode track_info::*mode_;
    std::map<std::int32_t, Mode> previous_values; // by layer id
    Mode new_value;
};

struct undo_alpha_mode_change : undo_mode_change<img::alpha_type> {
    undo_alpha_mode_change(std::map<std::int32_t, img::alpha_type> previous_values, img::alpha_type new_value)
        : undo_mode_change("undo_alpha_mode_change", &track_info::alpha_type, std::move(previous_values),
                           new_value)
    {
    }
};

struct undo_blend_mode_change : undo_mode_change<img::blend_type> {
    undo_blend_mode_change(std::map<std::int32_t, img::blend_type> previous_values, img::blend_type new_value)
        : undo_mode_change("undo_blend_mode_change", &track_info::blend_type, std::move(previous_values),
                           new_value)
    {
    }
};

// What is painted on one source frame, which is shown then. The record shares the canvas; who paints next
// makes the copy.
class undo_painting : public reversible_edit
{
  public:
    bool is_valid(const jiv::state& document) const override;

  protected:
    undo_painting(const char* undo_key, const track_info& layer, std::int32_t source_frame); // as it is now

  private:
    void exchange(jiv::state& document) override;
    void show(jiv::state& document, const track_info& layer) const;

    std::int32_t layer_id;
    std::int32_t source_frame; // the layer may move in time
    lib::shared_value<img::image> canvas;
};

struct undo_brush_stroke : undo_painting {
    undo_brush_stroke(const track_info& layer, std::int32_t source_frame)
        : undo_painting("undo_brush_stroke", layer, source_frame)
    {
    }
};

struct undo_clear_canvas : undo_painting {
    undo_clear_canvas(const track_info& layer, std::int32_t source_frame)
        : undo_painting("undo_clear_canvas", layer, source_frame)
    {
    }
};

class undo_delete_layer : public undo_action
{
  public:
    // After the deletion. Indices ascend, and layers are in the same order.
    undo_delete_layer(const jiv::state& document, std::vector<std::int32_t> deleted_indices,
                      std::vector<track_info> deleted_layers);
    std::u16string text() const override;
    bool is_valid(const jiv::state& document) const override;
    std::span<track_info> deleted() override { return deleted_layers; }
    bool toggle(jiv::state& document) override;

  private:
    int layer_count_after;
    std::vector<std::int32_t> deleted_indices;
    std::vector<track_info> deleted_layers; // without open files
};

// On the canvas. Valid while exactly these layers are selected.
class undo_layer_move : public reversible_edit
{
  public:
    undo_layer_move(std::set<std::int32_t> layer_ids, jiv::state::point offset);
    bool is_valid(const jiv::state& document) const override;

  private:
    void exchange(jiv::state& document) override;

    std::set<std::int32_t> layer_ids;
    jiv::state::point offset;
};

class undo_layer_move_crop : public reversible_edit
{
  public:
    // After the rectangle has changed; `restore_xy` and `restore_wh` are what it was.
    undo_layer_move_crop(const track_info& layer, jiv::state::point restore_xy, jiv::state::point restore_wh);
    bool is_valid(const jiv::state& document) const override;

  private:
    void exchange(jiv::state& document) override;

    std::int32_t layer_id;
    jiv::state::point restore_crop_xy;
    jiv::state::point restore_crop_wh;
    jiv::state::point expected_crop_xy;
    jiv::state::point expected_crop_wh;
};

// One layer, in time and in the stack.
class undo_move_in_timeline : public reversible_edit
{
  public:
    undo_move_in_timeline(std::int32_t layer_id, std::int32_t frames, std::int32_t rows);
    bool is_valid(const jiv::state& document) const override;

  private:
    void exchange(jiv::state& document) override;

    std::int32_t layer_id;
    std::int32_t frames;
    std::int32_t rows;
};

// All selected layers, in time.
class undo_multiple_move_in_timeline : public reversible_edit
{
  public:
    undo_multiple_move_in_timeline(const jiv::state& document, std::int32_t frames);
    bool is_valid(const jiv::state& document) const override;

  private:
    void exchange(jiv::state& document) override;

    selected_places selection;
    std::int32_t frames;
};

// Layers placed end to end may have made timeline and work area longer.
class undo_position_after : public reversible_edit
{
  public:
    undo_position_after(const jiv::state& document, std::vector<std::int32_t> restore_begins,
                        std::int32_t restore_tm_n, std::int32_t restore_tm_l);
    bool is_valid(const jiv::state& document) const override;

  private:
    void exchange(jiv::state& document) override;

    selected_places selection;
    std::vector<std::int32_t> restore_begins;
    std::vector<std::int32_t> expected_begins;
    std::int32_t restore_tm_n;
    std::int32_t restore_tm_l;
};
