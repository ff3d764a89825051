/*
 * Runs the options dialog for existing dimensions or for the style of new ones. `changesIn`
 * compares the form with the values shown at first and returns only the differences, which feed
 * the sample, the preferences and the dimensions. Without nodes, scale, prefix and suffix go to
 * `setNextReading` instead of the preferences; with nodes, `previewForm` gets an `apply` that
 * writes the changes to the document. `orient` is split off from the style changes, because it's
 * stored on the dimension itself.
 */
import type { NodePatch } from '../../core/document/node';
import { commonValue } from '../../editing/operations/apply-paint';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
import { choices } from '../../shell/ui/small-controls';
import {
  type DimensionChoices,
  dimensionToolSettings,
  newDimensionStyle,
  setDimensionToolSettings,
  setNextReading,
} from './dimension-choices';
import { LINEAR_LABELS, RADIAL_LABELS } from './dimension-labels';
import {
  DIMENSION_KIND_LABELS,
  type DimensionKind,
  type DimensionNode,
  dimensionStyle,
} from './dimension-record';
import { changedStyle, fieldOf, type Row, readRow, STYLE_ROWS, styleValue } from './dimension-rows';
import { dimensionSample } from './sample';
import './dimension-options.css';

export interface DimensionOptionsScope {
  /** The dimensions to change. Without any, the dialog edits the style of new dimensions. */
  nodes: readonly DimensionNode[];
  /** Also shows the settings of the Dimension tool. */
  tool: boolean;
}

/**
 * Opens the options dialog for the given dimensions, or for new ones. Mixed values are blank, and only values
 * that were changed are applied.
 */
export async function openDimensionOptions(app: App, { nodes, tool }: DimensionOptionsScope): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const styles = nodes.length
    ? nodes.map(({ dim }) => dimensionStyle(dim))
    : [newDimensionStyle(app, editor)];
  const groups = Object.entries(STYLE_ROWS).map(
    ([heading, rows]) => [heading, rows.filter(row => !row.isRadial || mayBeRadial(nodes))] as const,
  );
  const measure = measureRow(nodes);
  const rows = [...(measure ? [measure] : []), ...groups.flatMap(([, rows]) => rows)];
  // The measure row is recognized by identity, as its value comes from the nodes rather than from
  // their styles.
  const shown = new Map(
    rows.map(row => [
      row.key,
      commonValue(
        row === measure ? nodes.map(({ orient }) => orient) : styles.map(style => styleValue(style, row)),
      ),
    ]),
  );
  // Two dimensions with text sizes of 8 and 10 show a blank size. If only the color is changed,
  // the size gives no entry here, and both keep their own.
  const changesIn = (values: FormValues) =>
    rows.flatMap((row): [string, unknown][] => {
      const value = readRow(row, values[row.key]);
      // A mixed value that was left blank.
      if (value === '' && shown.get(row.key) === MIXED) return [];
      return value === undefined || value === shown.get(row.key) ? [] : [[row.key, value]];
    });

  const sample = buildElement('div.dim-sample-frame');
  const drawSample = (values: FormValues): void => {
    // An existing dimension decides the kind of the sample. For new ones, form values override the
    // saved tool settings, so the sample follows the Type field before anything is saved.
    const { kind } = nodes[0] ?? { ...dimensionToolSettings(app), ...values };
    const style = changedStyle(styles[0], styleChanges(changesIn(values)));
    sample.replaceChildren(dimensionSample(style, kind, doc.root.units));
  };
  drawSample({});

  const form = {
    className: 'dim-dialog wide',
    hasPages: true,
    figure: sample,
    fields: [
      ...(tool ? toolFields(dimensionToolSettings(app)) : []),
      ...(measure ? [fieldOf(measure, shown.get(measure.key))] : []),
      ...groups.flatMap(([label, rows]): FormField[] => [
        { label, type: 'heading' },
        ...rows.map(row => fieldOf(row, shown.get(row.key))),
      ]),
    ].map((field): FormField => ({ ...field, onInput: (_, { values }) => drawSample(values()) })),
    remember(values: FormValues) {
      const changes = styleChanges(changesIn(values)).filter(([key]) => !isReading(key));
      // Only changed keys are written over the stored preferences, so the others stay as they are.
      const kept = app.prefs.get('dimensionOptions');
      app.prefs.set('dimensionOptions', { ...kept, ...Object.fromEntries(changes) });
      if (tool) setDimensionToolSettings(app, chosenTool(values));
    },
  };
  if (!nodes.length) {
    const title = tool ? 'Dimension Tool Options' : 'Dimension Options (New Dimensions)';
    const values = await app.dialogs.form({ ...form, title });
    // Confirming sets all three parts of the reading, even unchanged ones. Without a result from
    // the dialog, the next reading stays as it was.
    if (values) setNextReading(doc, changedStyle(styles[0], changesIn(values)));
    return;
  }
  await previewForm(app, doc, {
    ...form,
    title: 'Dimension Options',
    apply(values) {
      const changes = changesIn(values);
      if (!changes.length) return;
      const orient = changes.find(([key]) => key === 'orient')?.[1];
      for (const { id } of nodes) {
        // Each dimension is read again by its id, so that the changes go onto its current style,
        // and one that no longer exists is skipped.
        const node = doc.get(id) as DimensionNode | undefined;
        const dim = node && changedStyle(node.dim, styleChanges(changes));
        if (dim) doc.update(id, { dim, ...(orient ? { orient } : {}) } as NodePatch);
      }
    },
  });
}

/** Whether a setting belongs to a drawing rather than to the preferences. */
const isReading = (key: string): boolean => /^(scale|prefix|suffix)/.test(key);

const styleChanges = (changes: [string, unknown][]) => changes.filter(([key]) => key !== 'orient');

/**
 * New dimensions can be of any kind, so their dialog keeps the radial rows.
 */
const mayBeRadial = (nodes: readonly DimensionNode[]): boolean =>
  !nodes.length || nodes.some(({ kind }) => kind === 'radial');

/** Returns the row for the type of measurement, or null for angles and mixed kinds. */
function measureRow(nodes: readonly DimensionNode[]): Row | null {
  // `every` is true for an empty list, so the length has to be checked as well.
  const isAll = (wanted: DimensionKind) => nodes.length > 0 && nodes.every(({ kind }) => kind === wanted);
  const row = { key: 'orient', label: 'Measure', type: 'select' } as const;
  if (isAll('radial')) return { ...row, labels: RADIAL_LABELS };
  if (!isAll('linear')) return null;
  // `rotated` is offered only if all the dimensions already have it, so it can't be chosen for
  // others.
  const areRotated = nodes.every(({ orient }) => orient === 'rotated');
  return { ...row, labels: areRotated ? { ...LINEAR_LABELS, rotated: 'Rotated' } : LINEAR_LABELS };
}

/**
 * The keys `toolOrient` and `toolRadial` differ from the names of the settings, because `orient`
 * is already the key of the measure row, which can be in the same form. `chosenTool` maps them
 * back, so the two functions must be changed together.
 */
function toolFields({ kind, orient, radial, associative }: DimensionChoices): FormField[] {
  const list = (key: string, label: string, value: string, labels: Record<string, string>): FormField => ({
    key,
    label,
    type: 'select',
    value,
    options: choices(labels),
  });
  return [
    { label: 'Tool', type: 'heading' },
    list('kind', 'Type', kind, DIMENSION_KIND_LABELS),
    list('toolOrient', 'Linear', orient, { auto: 'Auto', ...LINEAR_LABELS }),
    list('toolRadial', 'Radial', radial, RADIAL_LABELS),
    { key: 'associative', label: 'Attach to measured objects', type: 'checkbox', value: associative },
  ];
}

const chosenTool = ({ kind, toolOrient, toolRadial, associative }: FormValues) =>
  ({ kind, orient: toolOrient, radial: toolRadial, associative }) as DimensionChoices;
