#pragma once

// Gives the document and all below the shell what they ask of the window around them. Once, before the
// document is first used.
void connect_document();
