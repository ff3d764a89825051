import { newestOnly } from '../../base/newest-only';
import { pluralCount } from '../../base/plural-count';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import { childRecords } from '../../core/document/document-view';
import { editsHere } from '../../core/document/edited-in-place';
import type { StyleFields } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { reverseAnchors, signedArea } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import { nodeSubpaths } from '../../editing/operations/engine-shapes';
import { type BuiltItem, lookOf, nodesFromSubpaths } from '../../editing/operations/results';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { offsetEngineParams } from '../../engines/geometry/stroke-params';
import type { App } from '../../shell/app/app';
import { editPaths, placeEach, reshapedPathItems, selectedPathItems } from './edit-paths';
import { type Operand, seenOperands } from './operands';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    offsetPath: OffsetSettings;
  }
}

interface OffsetSettings {
  /** In points. Negative values shrink the path. */
  offset: number;
  joins: StyleFields['strokeJoin'];
  /** The miter limit. */
  miter: number;
}

declarePreferences({ offsetPath: { offset: 10, joins: 'miter', miter: 4 } });

const LABEL = 'Offset Path';
const TOLERANCE = 0.01;

/** Adds an enlarged or reduced copy next to each selected path. Returns whether any were added. */
export async function offsetPath(app: App): Promise<boolean> {
  const { editor, prefs } = app;
  if (!editor) return false;
  if (!selectedPathItems(editor).length) {
    app.notify('Select one or more paths.');
    return false;
  }
  const { doc } = editor;
  const stored = prefs.get('offsetPath');
  const shown = await selectedOutlines(editor);
  const preview = new PreviewTransaction(doc, LABEL);
  const showPreview = newestOnly(async (settings: OffsetSettings) => {
    if (preview.disposed) return;
    try {
      await preview.showLatest(offsetCopies(shown, settings), copies =>
        insertCopies(editor, settings, copies),
      );
    } catch (error) {
      app.notify((error as Error).message, { error: true });
    }
  });
  const answer = await app.dialogs.form<OffsetSettings & { preview: boolean }>({
    title: LABEL,
    fields: [
      { key: 'offset', label: 'Offset', type: 'length', value: stored.offset },
      {
        key: 'joins',
        label: 'Joins',
        type: 'select',
        value: stored.joins,
        options: [
          { value: 'miter', label: 'Miter' },
          { value: 'round', label: 'Round' },
          { value: 'bevel', label: 'Bevel' },
        ],
      },
      { key: 'miter', label: 'Miter limit', type: 'number', value: stored.miter, min: 1, max: 500 },
      { key: 'preview', label: 'Preview', type: 'checkbox', value: false },
    ],
    onChange: values => (values.preview ? showPreview(values) : preview.clear()),
    remember: ({ offset, joins, miter }) => prefs.set('offsetPath', { offset, joins, miter }),
  });
  preview.dispose();
  if (!answer) return false;
  const { offset, joins, miter } = answer;
  const settings = { offset, joins, miter };
  const operands = await selectedOutlines(editor);
  const ids = await editPaths(app, editor, {
    label: LABEL,
    sources: operands.map(({ source }) => source),
    compute: () => offsetCopies(operands, settings),
    apply: copies => {
      tellWithout(app, operands.filter(({ source }) => !copies.has(source.id)).length);
      return insertCopies(editor, settings, copies);
    },
  });
  if (!ids?.length) return false;
  if (editor.selection.has(ids[0])) isolateAround(editor, ids[0]);
  return true;
}

/** Reports how many paths have no copy: with many paths, the user may not notice. */
function tellWithout(app: App, count: number): void {
  if (!count) return;
  const has = count === 1 ? 'has' : 'have';
  app.notify(`${pluralCount(count, 'path is', 'paths are')} too narrow for this offset and ${has} no copy.`);
}

/**
 * Extends the isolation to the copy's parent if the copy lies outside it, because it couldn't be clicked
 * otherwise.
 */
function isolateAround(editor: Editor, copy: string): void {
  const { doc } = editor;
  if (editor.inIsolation(copy)) return;
  const { id, type } = doc.parentOf(copy)!;
  const isWhole = type === 'layer' && !editsHere(doc).some(edit => edit.id === id);
  editor.isolation = isWhole ? null : id;
  editor.isolationLeaf = null;
  editor.emit('isolation');
  editor.invalidate();
}

/** Returns the selected shapes as they appear. Of a compound path, only the selected members are included. */
async function selectedOutlines(editor: Editor): Promise<Operand[]> {
  const { doc } = editor;
  const operands = await seenOperands(editor);
  const selected = new Set(reshapedPathItems(editor).map(({ id }) => id));
  return operands.map(operand => {
    const { source, shape } = operand;
    if (source.type !== 'compound' || selected.has(source.id)) return operand;
    const paths = childRecords(doc, source).filter(({ id }) => selected.has(id));
    return { ...operand, shape: { ...shape, subpaths: paths.flatMap(path => nodeSubpaths(doc, path)) } };
  });
}

/** Returns the copies by the ids of their sources. Paths that shrink to nothing have none. */
async function offsetCopies(
  operands: readonly Operand[],
  settings: OffsetSettings,
): Promise<Map<string, BuiltItem[]>> {
  const shapes = operands.map(({ shape }) => shape);
  const params = offsetEngineParams(settings.offset, settings.joins, settings.miter);
  const results = await runGeometry(GeomOp.OFFSET, shapes, params, { tol: TOLERANCE });
  const copies = new Map<string, BuiltItem[]>();
  for (const { owner, subpaths } of results) {
    const { source, node, shape } = operands[owner];
    const copy = nodesFromSubpaths(alike(subpaths, shape.subpaths), {}, { ...lookOf(node), name: '' });
    if (copy) copies.set(source.id, [...(copies.get(source.id) ?? []), copy]);
  }
  return copies;
}

/** Gives the outlines the direction of their source, so that a blend between them doesn't turn inside out. */
function alike(subpaths: Subpath[], source: readonly Pick<Subpath, 'anchors' | 'closed'>[]): Subpath[] {
  const [way, wanted] = [subpaths, source].map(outlines => {
    const areas = outlines.map(({ anchors, closed }) => (closed ? signedArea(anchors) : 0));
    return Math.sign(
      areas.reduce((largest, area) => (Math.abs(area) > Math.abs(largest) ? area : largest), 0),
    );
  });
  if (way * wanted >= 0) return subpaths;
  return subpaths.map(({ anchors, closed }) => ({ anchors: reverseAnchors(anchors), closed }));
}

/** Inserts reduced copies directly above their paths and enlarged ones directly below. */
function insertCopies(
  { doc }: Editor,
  { offset }: OffsetSettings,
  made: ReadonlyMap<string, readonly BuiltItem[]>,
): string[] {
  const copies = new Map<string, BuiltItem[]>();
  for (const [id, items] of made) {
    const place = seenBeside(doc, id);
    copies.set(place, [...(copies.get(place) ?? []), ...items]);
  }
  return placeEach(doc, copies, offset < 0 ? 'above' : 'below');
}

/**
 * Returns the object to place a copy next to. For a clipping path that is its group, which would clip the
 * copy.
 */
function seenBeside(doc: Document, id: string): string {
  return clipsItsGroup(doc, id) ? seenBeside(doc, doc.get(id)!.parent!) : id;
}
