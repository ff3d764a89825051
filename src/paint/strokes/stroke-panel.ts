/*
 * Builds the Stroke panel and keeps its controls in step with the selection. Each control is a
 * pair of an element and a `refresh` function, collected in one list that `update` runs through.
 * Edits travel the other way: a control calls `apply`, which changes the selection's style and
 * then updates the whole panel. Sections registered by other features join the same list when the
 * panel next updates. The weight stays outside the options container, while everything else sits
 * inside it and is governed by the `strokeOptions` preference.
 */
import type { StyleFields } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToSelection, commonStyleValue } from '../../editing/operations/apply-paint';
import { changeEach } from '../../editing/operations/change-each';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { MIXED } from '../../engines/paint/paint';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { type SegmentedOption, segmentedControl } from '../../shell/ui/segmented-control';
import { propertyRow } from '../../shell/ui/small-controls';
import { newCoalesceKey } from '../focus/focused-paint';
import { panelOptionsEntry, showPanelOptions } from '../focus/panel-options';
import { arrowheadControls } from './arrowhead-controls';
import { dashControls } from './dash-controls';
import { extraSections } from './stroke-section';
import '../focus/paint-panel.css';
import './stroke-panel.css';

/**
 * Adds the key to the shared preference type, so that reading `strokeOptions` is type-checked. The
 * default value is declared separately below.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    strokeOptions: boolean;
  }
}
declarePreferences({ strokeOptions: true });

/** A part of the panel that is updated from the active editor. */
export interface StrokeControls {
  el: HTMLElement;
  refresh(editor: Editor): void;
}

/** Applies stroke attributes to the selection as one undo step. */
export type ApplyStroke = (patch: StylePatch, label: string, coalesce?: string | null) => void;

/**
 * The order matters in this and the next two lists: `choice` shows the first option when the
 * selection has no value for the attribute, so butt, miter and center act as the defaults.
 */
const CAPS = [
  { value: 'butt', label: 'Butt Cap', icon: 'stroke-cap-butt' },
  { value: 'round', label: 'Round Cap', icon: 'stroke-cap-round' },
  { value: 'square', label: 'Projecting Cap', icon: 'stroke-cap-square' },
] as const;
const JOINS = [
  { value: 'miter', label: 'Miter Join', icon: 'stroke-join-miter' },
  { value: 'round', label: 'Round Join', icon: 'stroke-join-round' },
  { value: 'bevel', label: 'Bevel Join', icon: 'stroke-join-bevel' },
] as const;
const ALIGNMENTS = [
  { value: 'center', label: 'Align Stroke to Center', icon: 'stroke-align-center' },
  { value: 'inside', label: 'Align Stroke to Inside', icon: 'stroke-align-inside' },
  { value: 'outside', label: 'Align Stroke to Outside', icon: 'stroke-align-outside' },
] as const;

/** Edits the strokes of the selection, or those of new artwork. */
export class StrokePanel extends Panel {
  private parts: StrokeControls[] = [];
  private readonly options = buildElement('div.stroke-options.panel-options');
  /** The number of sections from other features added so far. */
  private extras = 0;

  override build(): void {
    const { app } = this;
    // The arrow function keeps `this` bound when the dash and arrowhead controls call it later.
    const apply: ApplyStroke = (...change) => this.apply(...change);
    const weight = this.number(
      'strokeWidth',
      'Stroke Weight',
      { ariaLabel: 'Weight', kind: 'length', max: 1000 },
      0,
    );
    const cap = this.choice('strokeCap', 'Cap', 'Stroke Cap', CAPS);
    const corner = this.choice('strokeJoin', 'Corner', 'Stroke Corner', JOINS);
    const limit = this.number(
      'miterLimit',
      'Miter Limit',
      { label: 'Limit', kind: 'number', min: 1, max: 500, width: 44 },
      10,
    );
    const align = this.choice('strokeAlign', 'Align Stroke', 'Align Stroke', ALIGNMENTS);
    const dashes = dashControls(app, apply);
    const arrows = arrowheadControls(app, apply);
    this.parts = [weight, cap, corner, limit, align, dashes, arrows];
    const alignRow = propertyRow('Align Stroke', align.el);
    // The row is a part of its own, because its state depends on the type of the selected objects
    // and not on a style value. It reuses `align.el`, which the `align` part already refreshes.
    this.parts.push({ el: alignRow, refresh: editor => restOnType(editor, align.el, alignRow) });
    this.options.append(
      propertyRow('Cap', cap.el),
      propertyRow('Corner', buildElement('div.stroke-corner', corner.el, limit.el)),
      alignRow,
      dashes.el,
      arrows.el,
    );
    this.el.append(propertyRow('Weight', weight.el), this.options);
    showPanelOptions(this, 'strokeOptions');
  }

  override update(): void {
    const { editor } = this;
    this.el.inert = !this.canEdit;
    // Has to run before the loop, so that sections added just now are refreshed in the same
    // update.
    this.addExtras();
    if (editor) for (const part of this.parts) part.refresh(editor);
  }

  override menu(): MenuSpec[] {
    return [panelOptionsEntry(this, 'strokeOptions')];
  }

  /** Features that load after the panel was built add their sections later. */
  private addExtras(): void {
    // `slice` makes a copy, so raising `extras` inside the loop doesn't disturb it. With three
    // sections registered and one already built, it yields the last two and leaves `extras` at 3.
    // This relies on sections being appended to the end of the list.
    for (const section of extraSections.slice(this.extras)) {
      const content = section.build(this.app);
      this.parts.push(content);
      this.options.append(content.el);
      this.extras++;
    }
  }

  private apply(patch: StylePatch, label: string, coalesce: string | null = null): void {
    if (!this.editor) return;
    applyStyleToSelection(this.editor, patch, label, coalesce);
    // Refreshes all parts, since one change can affect what other controls show.
    this.update();
  }

  /** A number field for a stroke attribute. Dragging its label creates one undo step. */
  private number(
    key: 'strokeWidth' | 'miterLimit',
    undoText: string,
    options: Parameters<typeof numberField>[0],
    missing: number,
  ): StrokeControls {
    // Live commits of one drag share this key, so that they merge into a single undo step.
    let drag = newCoalesceKey('stroke');
    // `options` is spread after `min: 0` and can override it, as the miter limit does with a
    // minimum of 1.
    const field = numberField({
      min: 0,
      ...options,
      // Only live changes carry the key. A final or typed value passes null and isn't merged
      // through it.
      onCommit: (value, { live }) => this.apply({ [key]: value }, undoText, live ? drag : null),
      // A step passes on a difference instead of a value, so objects with different values aren't
      // all set to the same one. `changeEach` knows the width under the key `strokeWeight`, hence
      // the mapping.
      onStep: by =>
        this.editor &&
        changeEach(this.editor, key === 'strokeWidth' ? 'strokeWeight' : key, { by }, undoText),
    });
    const begin = (): void => {
      drag = newCoalesceKey('stroke');
    };
    // Listens in the capture phase, so the new key is in place before elements inside the field
    // handle the press and start sending live values. Without a new key, two successive drags
    // would share one.
    field.el.addEventListener('pointerdown', begin, true);
    return {
      el: field.el,
      refresh: editor => {
        // The unit is set before the value and read again on each refresh, so a changed preference
        // shows up at the next update.
        if (options.kind === 'length') field.setUnit(this.app.prefs.get('strokeUnits'));
        // `missing` stands in only for null or undefined: 0 for the weight and 10 for the miter
        // limit. A mixed value goes to the field as it is.
        field.set(commonStyleValue(editor, key) ?? missing);
      },
    };
  }

  private choice<K extends 'strokeCap' | 'strokeJoin' | 'strokeAlign'>(
    key: K,
    label: string,
    undoText: string,
    options: readonly SegmentedOption<StyleFields[K]>[],
  ): StrokeControls {
    // Passes no coalesce key, so `apply` uses null for each click.
    const control = segmentedControl<StyleFields[K]>(label, options, null, value =>
      this.apply({ [key]: value }, undoText),
    );
    return {
      el: control.el,
      refresh: editor => {
        const value = commonStyleValue(editor, key) ?? options[0].value;
        // Null selects no segment, which is how differing values in the selection are shown.
        control.set(value === MIXED ? null : value);
      },
    };
  }
}

/** Disables stroke alignment for texts: browsers can only center the strokes of glyphs. */
function restOnType(editor: Editor, control: HTMLElement, row: HTMLElement): void {
  const nodes = editor.selectedNodes();
  // The length check is needed because `every` is true for an empty array. With nothing selected,
  // the control stays usable for the style of new artwork. One object that isn't text also keeps
  // it enabled.
  const isType = nodes.length > 0 && nodes.every(({ type }) => type === 'text');
  control.inert = isType;
  if (isType) row.dataset.tip = 'Strokes of type are centered. Create outlines to align them.';
  else delete row.dataset.tip;
}
