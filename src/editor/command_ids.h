// The commands of the editor, as menus, toolbars, keys and panes send them to the main window. Some have two ids, since
// the menu bar and the toolbar each have their own. New commands are numbered from 2400 on; MVCommandTable::Add asserts
// that a number is free.
#pragma once

enum LEditorCommand {
    // Project
    kCmdNewProject = 2018,
    kCmdNewProjectButton = 2051,
    kCmdOpenProject = 2012,
    kCmdOpenProjectButton = 2052,
    kCmdOpenProjectSplitButton = 2113,
    kCmdOpenProjectMenu = 2114,  // the arrow of the split button
    kCmdSaveProject = 2019,
    kCmdSaveProjectAs = 2011,
    kCmdSampleProjects = 2108,
    kCmdBackupProject = 2110,
    kCmdOpenFromDropbox = 2056,
    kCmdOpenFromGoogleDrive,
    kCmdOpenFromOneDrive,
    kCmdSaveToDropbox = 2059,
    kCmdSaveToGoogleDrive = 2062,
    kCmdSaveToOneDrive,
    kCmdVideoTutorials = 2109,
    kCmdFreeDiskSpace = 9089,
    kCmdOptions = 2001,
    kCmdLeftPaneTab = 2112,
    kCmdRecentProjects = 9049,  // the submenu of recent projects
    kCmdFirstRecentProject,     // followed by the others
    kCmdLastRecentProject = 9059,
    kCmdNothingToChoose,  // the disabled item of an empty menu

    // Videos
    kCmdSaveVideoMenu = 2060,
    kCmdSaveVideo,
    kCmdSaveHtml5 = 2035,
    kCmdExportToClipvane = 2040,
    kCmdFirstExportKind = 8050,  // followed by the other kinds of MVDestination
    kCmdExportDialog = 8071,

    // Compositions and files
    kCmdNewComposition = 2009,
    kCmdBackground = 2055,
    kCmdCompositionSettings = 10020,
    kCmdLoadMedia = 2002,
    kCmdAddMediaObject,
    kCmdClipArt = 2033,
    kCmdSoundLibrary,
    kCmdRecordSound = 2064,
    kCmdImportDrawing = 2068,
    kCmdCharacter = 2343,
    kCmdSketch = 2347,
    kCmdNestedCompositionMenu = 2028,
    kCmdChooseComposition = 3500,
    kCmdFirstComposition = 1'000'000,  // plus the composition's index in the project
    kCmdLastComposition = 1'999'999,

    // Editing
    kCmdUndo = 2013,
    kCmdRedo,
    kCmdCut,
    kCmdCopy,
    kCmdPaste,
    kCmdSelectAll = 2020,
    kCmdDelete = 2032,
    kCmdRename = 2054,
    kCmdRotateLeft = 2092,
    kCmdRotateRight,
    kCmdMoveForward = 3018,  // in the stack of objects
    kCmdMoveBackward,
    kCmdBringToFront,
    kCmdSendToBack,

    // Tools
    kCmdSelectTool = 2071,
    kCmdStop = 10002,  // Escape
    kCmdPencil = 2072,
    kCmdLine,
    kCmdFill,
    kCmdEraser,
    kCmdPolyline,
    kCmdBezier,
    kCmdThinnerBrush,
    kCmdThickerBrush,
    kCmdDrawingToolsMenu = 2087,
    kCmdRectangle = 2005,
    kCmdEllipse,
    kCmdFreeform,
    kCmdAddText,
    kCmdText = 2010,
    kCmdTextOnCanvas = 2346,
    kCmdTextOfMenu = 2370,
    kCmdAnimatedText = 2345,
    kCmdParentObject = 2024,
    kCmdAddObjectMenu,
    kCmdBalloons = 2065,
    kCmdSnowflakes,
    kCmdSnow,
    kCmdFinishShape = 10001,  // Return

    // Masks, effects, blending
    kCmdNewMask = 2022,
    kCmdRemoveMasks,
    kCmdMaskButton = 2027,
    kCmdEffectMenu = 2030,
    kCmdVideoEffectMenu = 2348,
    kCmdSoundEffectMenu,
    kCmdRemoveAllEffects = 2021,
    kCmdRemoveVideoEffects = 2026,
    kCmdRemoveSoundEffects = 2031,
    kCmdVideoEffectBase = 2500,  // plus the effect's number
    kCmdFirstVideoEffect,
    kCmdLastVideoEffect = 2623,
    kCmdSoundEffectBase = 1624,  // plus the effect's number, which begins at 1001
    kCmdFirstSoundEffect = 2625,
    kCmdLastSoundEffect = 2638,
    kCmdBlendingMenu = 2053,
    kCmdFirstBlending = 3200,  // plus the blend mode
    kCmdLastBlending = 3219,

    // Time
    kCmdZoomTimelineIn = 2048,
    kCmdZoomTimelineOut,
    kCmdShowWholeTimeline,
    kCmdPlay = 2094,
    kCmdRewind,
    kCmdForward,
    kCmdPreviousKey,
    kCmdNextKey,
    kCmdLoop,
    kCmdPlayNormal,
    kCmdPlaySlow,
    kCmdPlayFast,
    kCmdStepBack,
    kCmdStepForward,
    kCmdGoToStart,
    kCmdGoToEnd,

    // Help and other programs
    kCmdHelp = 2336,
    kCmdForum,
    kCmdQuestions,
    kCmdLessons,
    kCmdOtherPrograms = 98,   // the last item of every tab
    kCmdFirstProgram = 2041,  // the programs on the tab "Программы"
};
