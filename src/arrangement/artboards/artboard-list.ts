import { clamp } from '../../base/numbers';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { artboardCopies, companionsOf } from '../../core/document/artboard-companions';
import { artboardGap } from '../../core/document/artboard-gap';
import { copyName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Artboard } from '../../core/document/node';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import { copyAbove } from '../../editing/gestures/copy-in-place';
import { artboardArtwork, artworkByArtboard } from './artboard-artwork';

declare module '../../core/document/node' {
  interface Artboard {
    showCenter?: boolean;
    showCross?: boolean;
  }
}

/**
 * Changes of a document's artboards. All must run inside a transaction. They replace the whole list, which
 * always has at least one artboard.
 */

const MIN_SIDE = 1;

/** Returns the next unused name "Artboard <number>". */
function nextArtboardName(artboards: readonly Artboard[]): string {
  const taken = new Set(artboards.map(({ name }) => name));
  let number = artboards.length + 1;
  while (taken.has(`Artboard ${number}`)) number++;
  return `Artboard ${number}`;
}

export interface NewArtboard extends Partial<Omit<Artboard, 'id' | keyof Rect>> {
  /** The position in the list, by default the last. */
  index?: number;
}

/** Adds an artboard and returns its index. */
export function addArtboard(
  doc: Document,
  { x, y, w, h }: Rect,
  { index = Number.POSITIVE_INFINITY, ...more }: NewArtboard = {},
): number {
  const { artboards } = doc;
  const at = clamp(index, 0, artboards.length);
  const name = more.name ?? nextArtboardName(artboards);
  const added = sized(doc, { ...more, id: newId('a'), name, x, y, w, h });
  doc.updateRoot({ artboards: artboards.toSpliced(at, 0, added) });
  return at;
}

export function updateArtboard(doc: Document, index: number, patch: Partial<Omit<Artboard, 'id'>>): void {
  const { artboards } = doc;
  const old = artboards[index];
  if (old) doc.updateRoot({ artboards: artboards.with(index, sized(doc, { ...old, ...patch })) });
}

export interface MoveArtboardOptions {
  withArtwork?: boolean;
  /** The objects to move. Defaults to all artwork of the artboard. */
  artwork?: readonly string[];
}

export function moveArtboardBy(
  doc: Document,
  index: number,
  dx: number,
  dy: number,
  { withArtwork = false, artwork }: MoveArtboardOptions = {},
): void {
  const board = doc.artboards[index];
  if (!board) return;
  const moving = withArtwork ? (artwork ?? artboardArtwork(doc, index)) : [];
  const moveCompanions = withArtwork ? companionsOf(doc, index) : null;
  const by = artboardStep(doc, board, dx, dy);
  updateArtboard(doc, index, { x: board.x + by.x, y: board.y + by.y });
  moveArtwork(doc, moving, by.x, by.y);
  moveCompanions?.(by.x, by.y);
}

/** Returns how far an artboard moves. In pixel documents it moves to whole pixels. */
export function artboardStep(doc: Document, { x, y }: Point, dx: number, dy: number): Point {
  return isInPixels(doc) ? { x: Math.round(x + dx) - x, y: Math.round(y + dy) - y } : { x: dx, y: dy };
}

/** Deletes an artboard but not its artwork. Returns false if it is the only one. */
export function deleteArtboard(doc: Document, index: number): boolean {
  const { artboards } = doc;
  if (artboards.length < 2 || !artboards[index]) return false;
  doc.updateRoot({ artboards: artboards.toSpliced(index, 1) });
  return true;
}

/** Deletes artboards, except the last one. Returns the number of deleted artboards. */
export function deleteArtboards(doc: Document, indices: readonly number[]): number {
  const leaving = indices.flatMap(index => doc.artboards[index]?.id ?? []);
  return leaving.filter(id =>
    deleteArtboard(
      doc,
      doc.artboards.findIndex(board => board.id === id),
    ),
  ).length;
}

/** Moves artboards before the one at `slot`. They keep their order. */
export function reorderArtboards(doc: Document, ids: readonly string[], slot: number): void {
  const isMoved = ({ id }: Artboard) => ids.includes(id);
  const stay = (boards: readonly Artboard[]) => boards.filter(board => !isMoved(board));
  const { artboards } = doc;
  const [before, behind] = [artboards.slice(0, slot), artboards.slice(slot)];
  const next = [...stay(before), ...artboards.filter(isMoved), ...stay(behind)];
  if (next.some((board, i) => board !== artboards[i])) doc.updateRoot({ artboards: next });
}

/**
 * Adds a copy of an artboard at a distance, with copies of its artwork directly above the originals. Returns
 * the new index and the ids of the copied artwork.
 */
export function duplicateArtboard(
  doc: Document,
  index: number,
  dx: number,
  dy: number,
  { withArtwork = false, artwork }: MoveArtboardOptions,
): { index: number; artwork: string[] } {
  const source = doc.artboards[index];
  if (!source) return { index: -1, artwork: [] };
  const originals = withArtwork ? (artwork ?? artboardArtwork(doc, index)) : [];
  const { id: _, ...fields } = source;
  const by = artboardStep(doc, source, dx, dy);
  const place = { ...source, x: source.x + by.x, y: source.y + by.y };
  const added = addArtboard(doc, place, { ...fields, name: copyName(source.name, doc.artboards) });
  let copies: readonly string[] = copyAbove(doc, doc.sortByPaintOrder(originals));
  for (const settle of artboardCopies) copies = settle(doc, copies);
  moveArtwork(doc, copies, by.x, by.y);
  return { index: added, artwork: [...copies] };
}

/** Adds copies of artboards in a row to the right of all others. Returns their indexes. */
export function duplicateArtboards(
  doc: Document,
  indices: readonly number[],
  { withArtwork = true }: { withArtwork?: boolean } = {},
): number[] {
  // Determine the artwork first: a copy may overlap artwork of another artboard.
  const artwork = withArtwork ? artworkByArtboard(doc) : [];
  let place = besideAll(doc);
  return indices.flatMap(index => {
    const source = doc.artboards[index];
    if (!source) return [];
    const by = place - source.x;
    place += source.w + artboardGap(doc.root);
    return duplicateArtboard(doc, index, by, 0, { withArtwork, artwork: artwork[index] }).index;
  });
}

/** Returns the x position for a new artboard to the right of all others. */
export function besideAll({ artboards, root }: Document): number {
  return Math.max(...artboards.map(({ x, w }) => x + w)) + artboardGap(root);
}

export function moveArtwork(doc: Document, ids: readonly string[], dx: number, dy: number): void {
  if (ids.length && (dx || dy)) transformNodes(doc, ids, translateMatrix(dx, dy), { withPage: true });
}

const isInPixels = (doc: Document) => doc.root.units === 'px';

/**
 * Limits the size and, in pixel documents, aligns the artboard to whole pixels, so that exported images
 * aren't blurred.
 */
function sized(doc: Document, board: Artboard): Artboard {
  const whole = isInPixels(doc) ? Math.round : (value: number) => value;
  return {
    ...board,
    x: whole(board.x),
    y: whole(board.y),
    w: Math.max(MIN_SIDE, whole(board.w)),
    h: Math.max(MIN_SIDE, whole(board.h)),
  };
}
