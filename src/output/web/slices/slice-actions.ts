/*
 * Carries out the slice commands on an editor's document. The usual path is to work out the target
 * slices, change the document inside a named transaction, and then set the slice selection to the
 * ids that the transaction returned, or to nothing after a deletion. Targets can be promoted from
 * automatic to user slices, and that promotion runs inside a transaction because it writes to the
 * document. New slices are mostly shown through showNewSlices, which also makes hidden slices
 * visible.
 */
import { loadOnce } from '../../../base/load-once';
import { wholeBounds } from '../../../core/bounds/node-bounds';
import { intersectRect, unionRect } from '../../../core/bounds/rects';
import type { Document } from '../../../core/document/document';
import type { Editor } from '../../../core/editor/editor';
import type { Rect } from '../../../core/geometry/types';
import type { App } from '../../../shell/app/app';
import { gridCells } from './divide-slices';
import { showNewSlices } from './slice-gestures';
import { selectedSlices, setSliceSelection } from './slice-selection';
import {
  addSlices,
  deleteSlices,
  docSlices,
  objectSlicesOf,
  type Slice,
  setSlices,
  sliceById,
  sliceRect,
  slicesClipToArtboards,
} from './slices';
import { targetSlices } from './target-slices';

const dialog = loadOnce(() => import('./slice-options-dialog'));

export { divideSlicesDialog } from './divide-slices-dialog';

/** Creates a linked slice for each selected object that has none. */
export function makeSlices(editor: Editor, app: App): void {
  const { doc } = editor;
  // Objects that already have a slice are left out, so running the command twice adds no second
  // link. With three objects selected and one already linked, two slices are made.
  const nodes = editor.topSelection().filter(id => !objectSlicesOf(doc, [id]).length);
  if (!nodes.length) {
    app.notify('The selected objects already have slices.');
    return;
  }
  const slices = nodes.map(node => ({ kind: 'object' as const, node }));
  showNewSlices(
    editor,
    doc.transact('Make Slice', () => addSlices(doc, slices)),
  );
}

/**
 * Automatic slices are not promoted here, since there would be no use in creating a slice just to
 * delete it. Emptying the selection keeps it from holding ids of deleted slices.
 */
export function releaseSlices(editor: Editor): void {
  const { doc } = editor;
  doc.transact('Release Slice', () => deleteSlices(doc, targetSlices(editor)));
  setSliceSelection(editor, []);
}

/** Divides the active artboard along its guides and replaces its existing slices. */
export async function createSlicesFromGuides(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  const artboard = editor.artboard();
  if (!artboard) return;
  // The question is asked only if user slices would be lost. Object slices don't count, because
  // they are kept.
  if (userSlicesOn(doc, artboard).length) {
    const isWanted = await app.dialogs.confirm({
      title: 'Create from Guides',
      message: 'Slices made from the guides replace the user slices on the active artboard.',
      okLabel: 'Create Slices',
    });
    if (!isWanted) return;
  }
  showNewSlices(
    editor,
    doc.transact('Create Slices from Guides', () => slicesFromGuides(doc, artboard)),
  );
}

/** Replaces the slices on an artboard with ones made from its guides. Must run inside a transaction. */
export function slicesFromGuides(doc: Document, artboard: Rect): string[] {
  // Returns the sorted edges of the columns or rows. For an artboard from 0 to 100 with guides at
  // 30.4 and 100, the second guide fails the strict comparison and the result is [0, 30, 100].
  const cuts = (axis: 'x' | 'y', start: number, size: number) => {
    const inside = doc.root.guides.filter(({ pos, ...guide }) => {
      return guide.axis === axis && pos > start && pos < start + size;
    });
    // Rounding can move a guide onto an edge: with a start of 0, a guide at 0.3 becomes 0. The Set
    // drops that duplicate, which would otherwise give a column of no width. The sort needs its
    // comparator because the default one compares numbers as text.
    const places = [start, start + size, ...inside.map(({ pos }) => Math.round(pos))];
    return [...new Set(places)].sort((a, b) => a - b);
  };
  const xs = cuts('x', artboard.x, artboard.w);
  const ys = cuts('y', artboard.y, artboard.h);
  // The old slices must go before the new ones are added. Afterwards the same search would find
  // the new slices too, since they overlap the artboard.
  deleteSlices(doc, userSlicesOn(doc, artboard));
  return addSlices(doc, gridCells(xs, ys));
}

/** Returns the user slices that overlap an artboard. Touching it isn't enough. */
const userSlicesOn = (doc: Document, artboard: Rect): string[] =>
  docSlices(doc).flatMap(slice => (slice.kind === 'user' && intersectRect(slice, artboard) ? slice.id : []));

/** Creates a slice with the current size of each selected object. */
export function createSlicesFromSelection(editor: Editor): void {
  const { doc } = editor;
  // Objects without bounds are skipped. The slices are plain rectangles with no link to the
  // objects, so they stay in place when an object moves later.
  const rects = editor.topSelection().flatMap(id => wholeBounds(doc, [id]) ?? []);
  if (!rects.length) return;
  showNewSlices(
    editor,
    doc.transact('Create Slices from Selection', () => addSlices(doc, rects)),
  );
}

/**
 * Copies are placed 10 points right and down of the originals and become the new selection. A copy
 * of an object slice takes the object's current rectangle and loses the link. The name is emptied
 * so that two slices don't share a custom one.
 */
export function duplicateSlices(editor: Editor): void {
  const { doc } = editor;
  const copies = doc.transact('Duplicate Slice', () => {
    const copied = slicesOf(doc, targetSlices(editor, { promoteAuto: true }));
    return addSlices(
      doc,
      copied.map(({ slice, rect }) => ({
        ...contentOf(slice),
        name: '',
        x: rect.x + 10,
        y: rect.y + 10,
        w: rect.w,
        h: rect.h,
      })),
    );
  });
  setSliceSelection(editor, copies);
}

/** Replaces several slices with one that covers them all and has the settings of the first. */
export function combineSlices(editor: Editor): void {
  const { doc } = editor;
  const combined = doc.transact('Combine Slices', () => {
    const parts = slicesOf(doc, targetSlices(editor, { promoteAuto: true }));
    const union = parts.reduce<Rect | null>((all, { rect }) => unionRect(all, rect), null);
    // With fewer than two parts nothing is deleted or added, and the empty list then clears the
    // selection.
    if (parts.length < 2 || !union) return [];
    const first = parts[0].slice;
    // The position must be read while the first slice is still in the list, as indexOf would
    // return -1 after the deletion. It puts the combined slice where the first one stood.
    const index = docSlices(doc).indexOf(first);
    deleteSlices(
      doc,
      parts.map(({ slice }) => slice.id),
    );
    return addSlices(doc, [{ ...contentOf(first), ...union }], index);
  });
  setSliceSelection(editor, combined);
}

/**
 * Pairs slices with their current rectangles, keeping the order of the ids. Ids without a slice or
 * a rectangle are dropped, so the result can be shorter than the input.
 */
function slicesOf(doc: Document, ids: readonly string[]): { slice: Slice; rect: Rect }[] {
  return ids.flatMap(id => {
    const slice = sliceById(doc, id);
    const rect = slice && sliceRect(doc, slice);
    return rect ? { slice, rect } : [];
  });
}

/** Returns the image settings of a slice without its position. */
function contentOf(slice: Slice) {
  // The default node lets the same destructuring work for slices that have none. A user slice's x,
  // y, w and h remain in the result, so callers must write their own rectangle after spreading it.
  const { id: _id, kind: _kind, node: _node, ...content } = { node: '', ...slice };
  return content;
}

export function deleteSelectedSlices(editor: Editor): void {
  const { doc } = editor;
  const ids = selectedSlices(editor);
  doc.transact(ids.length > 1 ? 'Delete Slices' : 'Delete Slice', () => deleteSlices(doc, ids));
  setSliceSelection(editor, []);
}

/**
 * Removes object slices as well as user slices, since the whole list is replaced.
 */
export function deleteAllSlices(editor: Editor): void {
  const { doc } = editor;
  doc.transact('Delete All Slices', () => setSlices(doc, []));
  setSliceSelection(editor, []);
}

/** Opens the options of the selected slice. An automatic slice becomes a user slice. */
export async function editSliceOptions(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  // Existing slices are tried first without promotion, so opening the options of one doesn't
  // change the document. Promotion runs only if that finds nothing, and the selection then moves
  // to the promoted ids.
  let targets = targetSlices(editor);
  if (!targets.length) {
    targets = doc.transact('Slice Options', () => targetSlices(editor, { promoteAuto: true }));
    setSliceSelection(editor, targets);
  }
  if (targets.length !== 1) return;
  const { sliceOptionsDialog } = await dialog();
  await sliceOptionsDialog(app, editor, targets[0]);
}

/**
 * Flips the value that slicesClipToArtboards reports, which is also the one behind the command's
 * check mark.
 */
export function toggleSliceClip({ doc }: Editor): void {
  doc.transact('Clip Slices to Artboard', () => doc.updateRoot({ sliceClip: !slicesClipToArtboards(doc) }));
}
