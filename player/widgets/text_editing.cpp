/*
 * Lets the shell edit a copy of the selected text layer's text and writes it back only if the
 * editor returns true.
 */
#include "player/widgets/text_editing.h"

#include "player/document/shell_services.h"
#include "player/document/state.h"

void edit_selected_text_layer(jiv::state& document)
{
    const track_info* const layer = document.selected_layer();
    if (!layer || layer->source_type != ti_source_type::text) return;
    // The layer is found again by its id, since the pointer may not outlast the dialog.
    const int id = layer->id;
    std::u16string text = layer->text;
    if (!jiv::shell.edit_text(text)) return;
    // The document has gone on living meanwhile.
    if (track_info* const edited = document.layer_by_id(id)) edited->set_text(text);
}
