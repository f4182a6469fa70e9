#pragma once

#include <string>
#include <string_view>

// Dialogs that ask for a file or a folder. False when their user has given up. Where a dialog remembers, the
// next one of its kind begins in the folder of the last choice.
//
// While a dialog is open the document goes on living: ask for its layers again afterwards.

// Throws where no display could show a dialog and nobody would ever answer; the program's exit status tells,
// too. All dialogs begin with this.
void require_display();

// Asks about a file that is there, and about those after it when several frames begin with it. The dialogs do
// so for what they return.
bool may_replace(const std::string& path, int frames = 1);

bool open_media_dialog(std::string& path, const std::u16string& title); // begins in the path's folder
bool open_command_file_dialog(std::string& path);
bool open_composition_dialog(std::string& path);

// For files to write. The path, if there is one, is proposed.
bool save_image_dialog(std::string& path, const std::u16string& title);
bool save_movie_dialog(std::string& path, const std::u16string& title);
bool save_composition_as_dialog(std::string& path);
enum class composition_script { after_effects, nuke, commands };
bool export_composition_as_dialog(std::string& path, const std::u16string& title, composition_script& type);

bool show_import_lookup_table_dialog(std::string& path);
bool show_export_lookup_table_dialog(std::string& path);

bool choose_directory_dialog(const std::u16string& title, std::string& folder); // ends in a separator

// A name without a type gets the first one of the filter that is selected: "PNG (*.png)". What no pattern
// of `filters` has is no type: "f.0001" becomes "f.0001.png".
std::string add_default_extension(const std::string& chosen, std::string_view selected,
                                  std::string_view filters);
