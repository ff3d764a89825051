/*
 * Describes the Preferences dialog as data: which sections there are, which fields they have and
 * what limits apply. Small helper functions build the common kinds of fields, and the built-in
 * sections are a constant list of them. When the sections are requested, that list is copied and
 * each registered provider adds one of its own. Values are neither read nor stored here; a field
 * just names its preference by key, and the controls use its type to choose how to display it.
 */
import type { PreferenceValues } from '../core/document/preferences';
import { UNIT_OPTIONS } from '../files/new-document/new-document-settings';
import type { App } from '../shell/app/app';
import { withLocalKeys } from '../shell/commands/shortcuts';
import { GUIDE_COLORS } from './guide-colors';
import { PREFERENCE_SECTION_NAMES } from './section-names';
import { preferenceSectionProviders } from './section-providers';

/**
 * Ties each field to a known preference, so a misspelled key doesn't compile.
 */
type Key = keyof PreferenceValues;

export interface PreferenceOption {
  /**
   * The value that gets stored. In a plain select the first option decides whether entries are
   * read back as numbers, so all options of a list need the same type.
   */
  value: string | number;
  label: string;
  /** The color of the option. Undefined for the default color. */
  color?: string;
}

/** A field of the Preferences dialog. */
export type PreferenceField =
  | { type: 'heading'; label: string }
  | { type: 'button'; label: string; run(app: App): unknown }
  | KeyedPreference;

/**
 * Headings and buttons lack these properties, so code that needs a key has to narrow the type
 * first.
 */
interface PreferenceBase {
  key: Key;
  label: string;
  help?: string;
}

/**
 * One shape for three types, which differ in how the number is shown and read: a length is
 * displayed in the user's unit, though `min` and `max` are in points.
 */
interface NumberPreference {
  type: 'length' | 'number' | 'angle';
  min?: number;
  max?: number;
  step?: number;
  integer?: boolean;
}

/** A field that edits a preference. Lengths are in points. */
export type KeyedPreference = PreferenceBase &
  (
    | { type: 'checkbox'; invert?: boolean }
    | { type: 'select'; options: readonly PreferenceOption[] }
    | { type: 'color-select'; options: readonly PreferenceOption[] }
    | { type: 'brightness' }
    | NumberPreference
    | { type: 'custom'; build(value: unknown): { el: HTMLElement; value(): unknown } }
  );

export interface PreferenceSection {
  /**
   * Other sections refer to this in `after`, and the commands that open a section pass it on, so
   * changing it breaks both.
   */
  id: string;
  label: string;
  fields: readonly PreferenceField[];
  /** Displayed at the end of the section. */
  note?: string;
}

/** A section that a feature adds after the one named by `after`, or at the end. */
export interface ProvidedPreferenceSection extends PreferenceSection {
  /**
   * The id of a section, not its label. An unknown id isn't an error; the section then goes to the
   * end.
   */
  after?: string;
}

/**
 * Has no key, so it contributes nothing to the values that are stored.
 */
const heading = (label: string): PreferenceField => ({ type: 'heading', label });
/**
 * Offers no `invert`. A checkbox whose label says the opposite of its preference has to be written
 * out, as "Disable Auto Add/Delete" is.
 */
const check = (key: Key, label: string, help?: string): PreferenceField => ({
  type: 'checkbox',
  key,
  label,
  help,
});
/**
 * Limits are in points whatever unit is displayed. The increments start at 0.001 rather than 0,
 * since a step of zero would move nothing.
 */
const length = (key: Key, label: string, min: number, max: number): PreferenceField => ({
  type: 'length',
  key,
  label,
  min,
  max,
});
/**
 * For counts and pixels, where fractions make no sense. The autosave interval is written out
 * instead, because it allows half a minute.
 */
const whole = (key: Key, label: string, min: number, max: number, help?: string): PreferenceField => ({
  type: 'number',
  key,
  label,
  min,
  max,
  step: 1,
  integer: true,
  help,
});
/**
 * For fixed lists. Unlike `color`, it offers no custom value, so what is stored is one of the
 * options.
 */
const choice = (
  key: Key,
  label: string,
  options: readonly PreferenceOption[],
  help?: string,
): PreferenceField => ({ type: 'select', key, label, options, help });
/**
 * The options are suggestions: the control adds a "Custom..." entry, so the stored value can also
 * be any color such as '#123456'. Code that reads it must handle both forms.
 */
const color = (key: Key, label: string, options: readonly PreferenceOption[]): PreferenceField => ({
  type: 'color-select',
  key,
  label,
  options,
});

/**
 * Shared by guides and grid. The page tests for 'dots' and treats other guide styles as lines.
 */
const LINE_STYLES = [
  { value: 'lines', label: 'Lines' },
  { value: 'dots', label: 'Dots' },
];
/**
 * "Default" has no color of its own. Applying it clears the page's property, so the grid gets the
 * color of the style sheet.
 */
const GRID_COLORS = [{ value: 'default', label: 'Default' }, ...GUIDE_COLORS];
/**
 * Here the value is the color itself, not a name: Cyan is stored as '#3fd6ff', while the guide
 * color stores 'cyan'. The preset Orange is left out because the list begins with a different
 * orange, and two entries would have the same label.
 */
const SLICE_COLORS = [
  { value: '#e8590c', label: 'Orange', color: '#e8590c' },
  ...GUIDE_COLORS.filter(each => each.value !== 'orange').map(each => ({ ...each, value: each.color })),
];

/**
 * Takes the label from the table that also creates a command for each section, so the dialog and
 * the commands show the same name. An id missing from that table doesn't compile.
 */
const named = (id: keyof typeof PREFERENCE_SECTION_NAMES) => ({ id, label: PREFERENCE_SECTION_NAMES[id] });

/**
 * The order is the order in the dialog, before provided sections are put in between. Keys must be
 * unique across sections, since two fields with one key would compete for the same preference. The
 * limits bind what is typed in the dialog; code that applies values has its own checks, as with
 * the history limit, which accepts 1 although the field starts at 5.
 */
const PREFERENCE_SECTIONS: readonly PreferenceSection[] = [
  {
    ...named('general'),
    fields: [
      length('keyboardIncrement', 'Keyboard Increment', 0.001, 1000),
      { type: 'angle', key: 'constrainAngle', label: 'Constrain Angle', min: -360, max: 360 },
      length('cornerRadius', 'Corner Radius', 0, 1000),
      heading('Editing'),
      {
        type: 'checkbox',
        key: 'autoAddDelete',
        label: 'Disable Auto Add/Delete',
        invert: true,
        help: 'The Pen tool adds and deletes anchor points when it is over a selected path.',
      },
      check('doubleClickToIsolate', 'Double Click To Isolate'),
      check('previewBounds', 'Use Preview Bounds', 'Sizes and alignment include stroke widths and effects.'),
      heading('Transforming'),
      check('transformPatterns', 'Transform Pattern Tiles'),
      check('scaleCorners', 'Scale Corners'),
      check('scaleStrokes', 'Scale Strokes & Effects'),
      heading('Workspace'),
      check('showTooltips', 'Show Tool Tips'),
      check(
        'zoomWithWheel',
        'Zoom with Mouse Wheel',
        'The wheel zooms; hold Alt (Option) to scroll instead.',
      ),
      check('showStartScreen', 'Show the Home Screen When No Documents Are Open'),
    ],
  },
  {
    ...named('selection'),
    fields: [
      heading('Selection'),
      whole('selectionTolerance', 'Tolerance (px)', 1, 8),
      check('selectBehind', withLocalKeys('Command-click to select objects behind')),
      check(
        'objectSelectionByPath',
        'Object Selection by Path Only',
        'Clicking inside a filled shape does not select it; click its outline.',
      ),
      check(
        'zoomToSelection',
        'Zoom to Selection',
        'Zoom In and Zoom Out keep the selection in the middle of the window.',
      ),
      heading('Anchor Points and Handles'),
      choice('anchorSize', 'Anchor Point Size', [
        { value: 4, label: 'Small' },
        { value: 6, label: 'Medium' },
        { value: 8, label: 'Large' },
      ]),
      check('showMultiHandles', 'Show Handles When Multiple Anchors Are Selected'),
      heading('Artboards'),
      check('showArtboardNames', 'Show Artboard Names on Canvas'),
    ],
  },
  {
    ...named('type'),
    fields: [
      heading('Keyboard Increments'),
      length('typeSizeIncrement', 'Size/Leading', 0.001, 72),
      whole('typeTrackingIncrement', 'Tracking (/1000 em)', 1, 1000),
      length('typeBaselineIncrement', 'Baseline Shift', 0.001, 72),
      heading('New Type'),
      check('typePlaceholder', 'Fill New Type Objects With Placeholder Text'),
      heading('Fonts'),
      check('showRecentFonts', 'Show Recent Fonts', 'Type > Recent Fonts lists the fonts you used last.'),
      whole('recentFontsCount', 'Number of Recent Fonts', 1, 30),
    ],
  },
  {
    ...named('units'),
    fields: [
      choice('units', 'General', UNIT_OPTIONS, 'Also changes the units of the active document.'),
      choice('strokeUnits', 'Stroke', UNIT_OPTIONS),
      choice('typeUnits', 'Type', UNIT_OPTIONS),
      check(
        'bareNumbersArePoints',
        'Numbers Without Units Are Points',
        "A value typed without a unit (like 12) is read as points instead of the field's unit.",
      ),
    ],
  },
  {
    ...named('guides'),
    fields: [
      heading('Guides'),
      color('guideColor', 'Color', GUIDE_COLORS),
      choice('guideStyle', 'Style', LINE_STYLES),
      heading('Grid'),
      color('gridColor', 'Color', GRID_COLORS),
      choice('gridStyle', 'Style', LINE_STYLES),
      length('gridSpacing', 'Gridline every', 1, 10000),
      whole('gridSubdivisions', 'Subdivisions', 1, 100),
      check('gridsInBack', 'Grids In Back'),
      check('showPixelGrid', 'Show Pixel Grid (Above 600% Zoom)', 'In Pixel Preview.'),
    ],
    note: 'Grid spacing applies to the active document and to new documents.',
  },
  {
    ...named('alignment'),
    fields: [
      check('alignmentGuides', 'Alignment Guides on in new windows'),
      color('alignmentGuideColor', 'Color', GUIDE_COLORS),
      check('alignmentGuideHighlight', 'Object Highlighting'),
      check('alignmentGuideLabels', 'Anchor/Path Labels'),
      whole('snapTolerance', 'Snapping Tolerance (px)', 1, 20),
    ],
  },
  {
    ...named('slices'),
    fields: [
      check('showSliceNumbers', 'Show Slice Numbers'),
      color('sliceLineColor', 'Line Color', SLICE_COLORS),
    ],
  },
  {
    ...named('ui'),
    fields: [
      { type: 'brightness', key: 'theme', label: 'Brightness' },
      choice('canvasColor', 'Canvas Color', [
        { value: 'match', label: 'Match User Interface Brightness' },
        { value: 'white', label: 'White' },
      ]),
    ],
  },
  {
    ...named('performance'),
    fields: [
      whole(
        'undoLevels',
        'History States',
        5,
        1000,
        'How many steps Undo can go back in each document. Fewer steps use less memory.',
      ),
    ],
  },
  {
    ...named('files'),
    fields: [
      check('autosaveEnabled', 'Automatically Save Recovery Data'),
      { type: 'number', key: 'autosaveMinutes', label: 'Interval (minutes)', min: 0.5, max: 60 },
      choice('filesSaveDialog', 'Save As opens', [
        { value: 'tessary', label: 'Your files (with Choose Location)' },
        { value: 'cirrane', label: 'The Cirrane file dialog' },
      ]),
      check(
        'filesUseDocuments',
        'Keep Your files in Documents/Tessary',
        'Asks once for access to your Documents folder. Otherwise files stay in the app folder.',
      ),
      check('filesOfferSignIn', 'Offer to sign in when saving while signed out'),
      whole('recentFilesMax', 'Number of Recent Files', 1, 50),
      { type: 'button', label: 'Clear Recent Files', run: app => app.files?.clearRecent() },
    ],
  },
];

/** Returns the built-in sections and those of features. */
export function allPreferenceSections(app: App): PreferenceSection[] {
  // A copy, because `splice` below would otherwise change the shared list and add the provided
  // sections again each time the dialog asks for them.
  const sections = [...PREFERENCE_SECTIONS];
  // Providers run in order of registration, and each sees the sections added before it. A section
  // can therefore follow another provided one, if that was registered earlier.
  for (const provide of preferenceSectionProviders) {
    const provided = provide(app);
    // Gives -1 both for an unknown id and for a missing `after`, since no section has an undefined
    // id.
    const before = sections.findIndex(section => section.id === provided.after);
    // Inserts directly behind the named section: after 'type' at index 2, the new one gets index
    // 3. If two providers name the same section, the later one comes first, as it pushes the
    // earlier one down.
    sections.splice(before < 0 ? sections.length : before + 1, 0, provided);
  }
  return sections;
}
