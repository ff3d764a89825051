import { counted } from '../../base/counted';
import { newestOnly } from '../../base/newest-only';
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
import { nodeSubpaths } from '../../engines/geometry/engine-shapes';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { type BuiltItem, lookOf, nodesFromSubpaths } from '../../engines/geometry/results';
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
  /** In points; a negative one shrinks. */
  offset: number;
  joins: StyleFields['strokeJoin'];
  /** The miter limit. */
  miter: number;
}

declarePreferences({ offsetPath: { offset: 10, joins: 'miter', miter: 4 } });

const LABEL = 'Offset Path';
const TOLERANCE = 0.01;

/** Puts a grown or shrunk copy beside each selected path. Answers whether there are any. */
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

/** Among many pieces nobody would see that some have shrunk to nothing. */
function tellWithout(app: App, count: number): void {
  if (!count) return;
  const has = count === 1 ? 'has' : 'have';
  app.notify(`${counted(count, 'path is', 'paths are')} too narrow for this offset and ${has} no copy.`);
}

/** Whoever works within a group goes on around it where a copy lies beside that: it couldn't be clicked otherwise. */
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

/** The selected shapes as they are seen; of a compound path only the outlines that are selected. */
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

/** The copies by the ids of the objects that they come from. What shrinks to nothing has none. */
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

/** The outlines run the way their source does, so that a blend between both doesn't turn inside out. */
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

/** Shrunk copies lie directly above their paths, grown ones directly below. */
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

/** What a copy of this path stands beside: for a clipping path its group, which would cut the copy off. */
function seenBeside(doc: Document, id: string): string {
  return clipsItsGroup(doc, id) ? seenBeside(doc, doc.get(id)!.parent!) : id;
}
