/*
 * Carries out the artboard actions that users start, by wrapping the list and fitting functions in
 * labelled transactions. A transaction hands back what its callback returns, and the actions use
 * that result to choose the active artboard or to decide on a message. Artboards are mostly
 * addressed by their index, which shifts when the list changes, so the active one is set after the
 * transaction and not before.
 */
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { artworkByArtboard } from './artboard-artwork';
import {
  addArtboard,
  besideAll,
  deleteArtboard,
  deleteArtboards,
  duplicateArtboards,
  reorderArtboards,
  updateArtboard,
} from './artboard-list';
import { convertToArtboards, fitArtboardToArtwork, fitArtboardToSelection } from './fit-artboards';
import { pickedArtboards } from './picked-artboards';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether artwork moves and is copied with its artboard. */
    artboardMoveArtwork: boolean;
  }
}
declarePreferences({ artboardMoveArtwork: true });

/** The artboard actions of the tool, panels and commands. Each one is an undo step. */

/** Adds an artboard with the size of the active one to the right of all others. */
export function newArtboard(editor: Editor): void {
  const { doc } = editor;
  const { y, w, h } = editor.artboard()!;
  // Taken before the new artboard exists, so that the position depends only on the others. The top
  // edge is that of the active artboard.
  const x = besideAll(doc);
  editor.setActiveArtboard(doc.transact('New Artboard', () => addArtboard(doc, { x, y, w, h })));
}

/** Shows a message if it is the only artboard. */
export function deleteActiveArtboard(editor: Editor, app: App): void {
  const { doc } = editor;
  // A falsy result means that nothing was deleted.
  if (!doc.transact('Delete Artboard', () => deleteArtboard(doc, editor.activeArtboard))) refuseLast(app);
}

export function deletePickedArtboards(editor: Editor, app: App): void {
  const { doc } = editor;
  const picked = pickedArtboards(editor);
  const label = picked.length > 1 ? 'Delete Artboards' : 'Delete Artboard';
  // Fewer deletions than picks mean that one artboard had to stay, which is when the message
  // appears. The others are deleted all the same.
  if (doc.transact(label, () => deleteArtboards(doc, picked)) < picked.length) refuseLast(app);
  editor.setActiveArtboard(picked[0]);
}

export function deleteEmptyArtboards(editor: Editor, app: App): void {
  const { doc } = editor;
  // `flatMap` drops the empty arrays and keeps the indexes: artwork lists of lengths 2, 0, 1, 0
  // give `[1, 3]`.
  const empty = artworkByArtboard(doc).flatMap((artwork, i) => (artwork.length ? [] : i));
  if (!empty.length) {
    app.notify('Every artboard has artwork on it.');
    return;
  }
  // The message uses the count that was really deleted, which can be lower than `empty.length`.
  const count = doc.transact('Delete Empty Artboards', () => deleteArtboards(doc, empty));
  app.notify(`Deleted ${count} empty artboard${count === 1 ? '' : 's'}.`, { polite: true });
}

export function duplicatePickedArtboards(editor: Editor): void {
  const { doc, prefs } = editor;
  const picked = pickedArtboards(editor);
  const withArtwork = prefs.get('artboardMoveArtwork');
  const copies = doc.transact('Duplicate Artboards', () => duplicateArtboards(doc, picked, { withArtwork }));
  editor.setActiveArtboard(copies.at(-1)!);
}

/** Moves artboards in the list before the one at `slot`. The active artboard stays active. */
export function placeArtboards(editor: Editor, ids: readonly string[], slot: number): void {
  const { doc } = editor;
  // Remembered by id, because reordering can change the index of the active artboard even if it
  // isn't among those moved.
  const active = editor.artboard()!.id;
  doc.transact('Reorder Artboards', () => reorderArtboards(doc, ids, slot));
  editor.setActiveArtboard(doc.artboards.findIndex(({ id }) => id === active));
}

/** Moves the active artboard up (−1) or down (+1) in the list. */
export function moveActiveArtboard(editor: Editor, by: number): void {
  // A slot means "before this index" in the list as it is now, so moving down has to skip the next
  // artboard too. From index 0, +1 gives slot 2, which is behind the neighbour at 1; from index 2,
  // −1 gives slot 1. At the top, −1 gives a negative slot and nothing happens.
  const slot = editor.activeArtboard + (by > 0 ? by + 1 : by);
  if (slot >= 0) placeArtboards(editor, [editor.artboard()!.id], slot);
}

/** Ignores empty and unchanged names. */
export function renameArtboard({ doc }: Editor, id: string, typed: string): void {
  const index = doc.artboards.findIndex(board => board.id === id);
  const name = typed.trim();
  // An unknown id gives the index −1, for which the list has no entry, so it ends here too.
  // Returning early also avoids an undo step without a change.
  if (!name || !doc.artboards[index] || doc.artboards[index].name === name) return;
  doc.transact('Rename Artboard', () => updateArtboard(doc, index, { name }));
}

export function resetArtboardNames({ doc }: Editor): void {
  // Numbers follow the current order, starting at 1. The boards are copied, not changed in place,
  // and replaced in a single update.
  const artboards = doc.artboards.map((board, i) => ({ ...board, name: `Artboard ${i + 1}` }));
  doc.transact('Reset Artboard Names', () => doc.updateRoot({ artboards }));
}

export function switchOrientation(editor: Editor): void {
  const { doc } = editor;
  const { w, h } = editor.artboard()!;
  // The position stays, so the artboard turns about its x and y corner: 300 × 200 becomes 200 ×
  // 300 there.
  doc.transact('Switch Orientation', () => updateArtboard(doc, editor.activeArtboard, { w: h, h: w }));
}

export function fitToArtwork(editor: Editor, app: App): void {
  const { doc } = editor;
  const fits = doc.transact('Fit to Artwork Bounds', () => fitArtboardToArtwork(doc, editor.activeArtboard));
  if (!fits) app.notify('There is no artwork on the active artboard.');
}

export function fitToSelection(editor: Editor): void {
  const { doc } = editor;
  const ids = editor.topSelection();
  doc.transact('Fit to Selected Art', () => fitArtboardToSelection(doc, editor.activeArtboard, ids));
}

export function convertSelection(editor: Editor): void {
  const added = editor.doc.transact('Convert to Artboards', () =>
    convertToArtboards(editor, editor.topSelection()),
  );
  // If nothing was converted, the active artboard stays as it is.
  if (added.length) editor.setActiveArtboard(added.at(-1)!);
}

function refuseLast(app: App): void {
  app.notify('A document needs at least one artboard.');
}
