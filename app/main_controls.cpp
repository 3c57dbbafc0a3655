/*
 * Passes the main window's calls on to the canvas. Refresh doesn't look at the composition that it
 * is given: by way of ShowActiveComposition it ends in RefreshCanvas.
 */
#include "app/main_controls.h"

MVMainControls::MVMainControls(MVProject& project, MVManagerRender& render) : canvas_(project, render) {}

void MVMainControls::BuildViews(LWindow& window) { canvas_.CreateAndFit(window); }
void MVMainControls::DestroyViews() { canvas_.DestroyWindow(); }
void MVMainControls::Layout(platform::Rect area) { canvas_.MoveWindow(area); }

void MVMainControls::RefreshCanvas() { canvas_.RefreshCanvas(); }
void MVMainControls::ShowActiveComposition() { RefreshCanvas(); }
void MVMainControls::ShowComposition(MVSourceComposition*) {}
void MVMainControls::Refresh(MVSourceComposition*) { ShowActiveComposition(); }
