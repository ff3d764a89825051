/*
 * Shows the selection's transform values and the options that govern transforms. The controls are
 * created once as fields and placed by build; update then refreshes them from the editor and the
 * preferences, and hides the sections that don't apply. A committed shear goes through
 * shearSelection, which turns the wanted angle into a relative matrix, and the panel is updated
 * afterwards. Menu entries change preferences and update the panel in the same way.
 */
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { decomposeMatrix, skewMatrix } from '../../core/geometry/matrix';
import { changeInStep } from '../../editing/operations/held-step';
import { applySelectionTransform } from '../../editing/operations/transform-selection';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { preferenceCheck, type SwitchPreference } from '../../shell/panels/preference-check';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { REFERENCE_POINTS } from '../../shell/ui/reference-point';
import { emptyNote, panelSection } from '../../shell/ui/small-controls';
import { liveShapeProperties } from '../../tools/properties/live-shape-properties';
import { transformSection, transformSectionState } from '../../tools/properties/transform-section';

/**
 * Merges the key into the shared preference types, so that prefs.get and prefs.set accept it. The
 * call below supplies the value at run time.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    transformShowOptions: boolean;
  }
}
declarePreferences({ transformShowOptions: true });

const MODES = [
  { value: 'object', label: 'Transform Object Only', note: 'Transforms objects only (patterns stay put).' },
  { value: 'pattern', label: 'Transform Pattern Only', note: 'Transforms patterns only.' },
  { value: 'both', label: 'Transform Both', note: '' },
] as const;

/** The maximum shear in degrees. At 90 degrees it would be infinite. */
const STEEPEST = 89.99;

/** The position, size, rotation and shear of the selection, with the options for transforms. */
export class TransformPanel extends Panel {
  private readonly empty = emptyNote('Open or create a document to transform objects.');
  private readonly numbers = transformSection(this.app);
  private readonly shear = numberField({
    label: 'Shear',
    icon: 'tool-shear',
    kind: 'angle',
    // Updating afterwards puts the measured shear back into the field, also when shearSelection
    // refused the value.
    onCommit: (value, { live }) => {
      if (this.editor) shearSelection(this.editor, value, live);
      this.update();
    },
  });
  private readonly checks = [
    preferenceCheck(this.app.prefs, 'scaleCorners', 'Scale Corners'),
    preferenceCheck(this.app.prefs, 'scaleStrokes', 'Scale Strokes & Effects'),
  ];
  private readonly note = buildElement('p.panel-note', { role: 'status' });
  private readonly shape = liveShapeProperties(this.app, { kinds: ['rect', 'ellipse', 'polygon', 'star'] });
  private readonly sections = {
    numbers: buildElement('section.panel-section', this.numbers.el),
    options: buildElement(
      'section.panel-section',
      this.checks.map(check => check.el),
      this.note,
    ),
    shape: panelSection('', this.shape.el),
  };

  override build(): void {
    const { numbers, options, shape } = this.sections;
    // Placed below the rotation.
    this.numbers.el.append(
      buildElement('div.transform-turn', { style: { 'grid-column': '2' } }, this.shear.el),
    );
    this.el.append(this.empty, numbers, options, shape);
  }

  /**
   * Without an editor it returns early, after hiding the sections, because the remaining steps
   * read the editor.
   */
  override update(): void {
    const { editor, sections, app } = this;
    this.empty.hidden = !!editor;
    sections.numbers.hidden = !editor;
    const isShown = !!editor && app.prefs.get('transformShowOptions');
    sections.options.hidden = !isShown;
    // The shape controls are updated only while the options are shown, and the result of that
    // update decides whether their section appears.
    sections.shape.hidden = !(isShown && this.shape.update(editor));
    if (!editor) return;
    this.numbers.refresh();
    this.shear.input.disabled = !editor.hasSelection();
    // Null stands for no value when nothing is selected, as opposed to a shear of 0.
    this.shear.set(editor.hasSelection() ? currentShear(editor) : null);
    for (const check of this.checks) check.refresh();
    // Relies on the preference holding one of the values in MODES; any other value would make this
    // throw.
    const { note } = MODES.find(({ value }) => value === app.prefs.get('transformMode'))!;
    this.note.hidden = !note;
    // The note is a live region, so rewriting the same text on every update could make screen
    // readers announce it again.
    if (this.note.textContent !== note) this.note.textContent = note;
    sections.shape.querySelector('.section-title')!.textContent = this.shape.title;
  }

  override menu(): MenuSpec[] {
    const { prefs } = this.app;
    const change = (set: () => void) => () => {
      set();
      this.update();
    };
    // The check mark is read when the menu is built, but the value to invert is read when the
    // entry runs.
    const toggle = (key: SwitchPreference, label: string): MenuSpec => ({
      label,
      checked: prefs.get(key),
      run: change(() => prefs.set(key, !prefs.get(key))),
    });
    return [
      this.optionsEntry('transformShowOptions'),
      '-',
      'object.flipH',
      'object.flipV',
      '-',
      toggle('scaleStrokes', 'Scale Strokes & Effects'),
      toggle('scaleCorners', 'Scale Corners'),
      toggle('previewBounds', 'Use Preview Bounds'),
      '-',
      ...MODES.map(({ value, label }) => ({
        label,
        choice: true,
        checked: prefs.get('transformMode') === value,
        run: change(() => prefs.set('transformMode', value)),
      })),
    ];
  }
}

/** Returns the shear of a single text, image or symbol instance in degrees, or 0. */
function currentShear({ selection, doc }: Editor): number {
  // Takes the first ID of the set, which is undefined for an empty selection. The size test below
  // keeps it from being used then.
  const [id] = selection;
  const node = selection.size === 1 ? doc.get(id) : undefined;
  // The sign is flipped to match the field. Adding 0 turns the -0 of an unsheared node into 0.
  return node && 'transform' in node ? -decomposeMatrix(node.transform).skew + 0 : 0;
}

/** Shears the selection about its reference point to the given angle. */
function shearSelection(editor: Editor, wanted: number, live: boolean): void {
  // Without bounds there is nothing to shear. Angles from 89.99 degrees on, in either direction,
  // are ignored rather than clamped.
  const bounds = editor.selectionBounds();
  if (!bounds || Math.abs(wanted) >= STEEPEST) return;
  const tangent = (degrees: number) => Math.tan((degrees * Math.PI) / 180);
  // Consecutive shears add their slopes, not their angles.
  const slope = tangent(wanted) - tangent(currentShear(editor));
  // The wanted angle is already there, so no change is made to the document.
  if (Math.abs(slope) < 1e-9) return;
  // The reference point is a fraction of the bounds: 0.5 with x = 100 and w = 200 gives 200. It
  // stays in place during the shear.
  const at = REFERENCE_POINTS[transformSectionState.ref];
  const [x, y] = [bounds.x + at.x * bounds.w, bounds.y + at.y * bounds.h];
  // From 30 to 45 degrees the slope grows by 1 - 0.577 = 0.423, so the added shear is about 22.9
  // degrees, not 15. The minus undoes the flipped sign of currentShear.
  const matrix = skewMatrix((-Math.atan(slope) * 180) / Math.PI, 0, x, y);
  changeInStep(editor.doc, 'Shear', live ? 'transform-shear' : null, () =>
    applySelectionTransform(editor, 'Shear', matrix),
  );
}
