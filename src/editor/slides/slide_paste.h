// Pasting in the storyboard. Photos bring their pages along, with all that was copied with them.
#pragma once

#include "editor/edit.h"

// Places selected objects that were just pasted, if the storyboard is shown. Pages of photos come before the current
// one, or take its place if it has lost its photo; photos without captions also get its length. All slides of a drawn
// show come before it, too, if all was chosen when they were copied. Other objects come to the current page, if none of
// them is there already. They fill it if they did so before, or lay over several ones, and take recorded words along if
// nothing else is seen with these. Words alone are added to it as if they were recorded there, and songs as if they
// were dropped. `last` is what was pasted before, and becomes what is pasted now.
void PlacePasted(MVEditorSession& session, MVEdit& edit, MVShownSlides& last);
