import { wholeBounds } from '../../../core/bounds/node-bounds';
import type { Document } from '../../../core/document/document';
import type { DocumentView } from '../../../core/document/document-view';
import { newId } from '../../../core/document/ids';
import type { Rect } from '../../../core/geometry/types';
import { stripKnownExtension } from '../../../files/format/file-names';
import type { OptimizeSettings } from '../optimize-settings';

interface SliceContent {
  id: string;
  /** Empty for the default name. */
  name: string;
  /** Only cells of type `image` are exported as files. The others contain text. */
  type: 'image' | 'noImage' | 'html';
  /** The link of the cell and its target window. */
  url?: string;
  target?: string;
  /** The title attribute of the image. */
  message?: string;
  /** The alternative text of the image. */
  alt?: string;
  /** The text of a cell without an image, and its alignment. */
  html?: string;
  align?: 'left' | 'center' | 'right';
  valign?: 'top' | 'middle' | 'bottom';
  /** A CSS background color. */
  bg?: string | null;
  /** Settings that differ from the defaults of Save for Web. */
  export?: Partial<OptimizeSettings>;
}

export interface UserSlice extends SliceContent, Rect {
  kind: 'user';
}

/** A slice that follows the bounds of an object. */
export interface ObjectSlice extends SliceContent {
  kind: 'object';
  node: string;
}

/** A rectangle of the artwork that is exported as an image. Records are immutable. */
export type Slice = UserSlice | ObjectSlice;

export type NewSlice = Partial<SliceContent> & (Rect | Pick<ObjectSlice, 'kind' | 'node'>);
export type SlicePatch = Partial<Omit<SliceContent, 'id'> & Rect>;

declare module '../../../core/document/node' {
  interface RootRecord {
    slices?: readonly Slice[];
    /** Slices are clipped to their artboards unless this is false. */
    sliceClip?: boolean;
  }
}

const NO_SLICES: readonly Slice[] = [];

export function docSlices(doc: DocumentView): readonly Slice[] {
  return doc.root.slices ?? NO_SLICES;
}

export function slicesClipToArtboards(doc: DocumentView): boolean {
  return doc.root.sliceClip !== false;
}

export function sliceById(doc: DocumentView, id: string): Slice | null {
  return docSlices(doc).find(slice => slice.id === id) ?? null;
}

/** Replaces all slices. Must run inside a transaction. */
export function setSlices(doc: Document, slices: readonly Slice[]): void {
  doc.updateRoot({ slices });
}

/** Inserts slices at an index and returns their ids. Must run inside a transaction. */
export function addSlices(
  doc: Document,
  added: readonly NewSlice[],
  index = Number.POSITIVE_INFINITY,
): string[] {
  const slices = added.map(newSlice);
  setSlices(doc, docSlices(doc).toSpliced(index, 0, ...slices));
  return slices.map(({ id }) => id);
}

export function newSlice(fields: NewSlice): Slice {
  const content = { name: '', type: 'image' as const, ...fields, id: fields.id ?? newId('sl') };
  return 'node' in content ? content : { ...content, kind: 'user', ...pixelRect(content) };
}

/** Changes slices by id. Must run inside a transaction. */
export function updateSlices(doc: Document, patches: ReadonlyMap<string, SlicePatch>): void {
  setSlices(
    doc,
    docSlices(doc).map(slice => {
      const patch = patches.get(slice.id);
      if (!patch) return slice;
      const changed = { ...slice, ...patch };
      return changed.kind === 'user' ? { ...changed, ...pixelRect(changed) } : changed;
    }),
  );
}

export function deleteSlices(doc: Document, ids: Iterable<string>): void {
  const unwanted = new Set(ids);
  setSlices(
    doc,
    docSlices(doc).filter(({ id }) => !unwanted.has(id)),
  );
}

/** Returns the slices linked to any of the given objects. */
export function objectSlicesOf(doc: DocumentView, nodeIds: Iterable<string>): string[] {
  const slices = docSlices(doc);
  if (!slices.length) return [];
  const nodes = new Set(nodeIds);
  return slices.flatMap(slice => (slice.kind === 'object' && nodes.has(slice.node) ? slice.id : []));
}

/** Returns the bounds of a slice, or null if its object was deleted. */
export function sliceRect(doc: DocumentView, slice: Slice): Rect | null {
  if (slice.kind === 'user') return { x: slice.x, y: slice.y, w: slice.w, h: slice.h };
  const bounds = wholeBounds(doc, [slice.node]);
  return bounds && pixelRect(bounds);
}

/** Expands a rectangle to whole pixels, with a minimum size of one pixel. */
export function pixelRect({ x, y, w, h }: Rect): Rect {
  // The tolerance ignores rounding errors.
  const left = Math.floor(x + 1e-6);
  const top = Math.floor(y + 1e-6);
  return {
    x: left,
    y: top,
    w: Math.max(1, Math.ceil(x + w - 1e-6) - left),
    h: Math.max(1, Math.ceil(y + h - 1e-6) - top),
  };
}

/** Returns the default name of a slice: the file name and the slice number. */
export function sliceDefaultName(fileName: string, number: number): string {
  const base = stripKnownExtension(fileName).replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '_') || 'Untitled';
  return `${base}_${sliceNumber(number)}`;
}

/** Formats a slice number with two digits, as on the canvas. */
export const sliceNumber = (number: number): string => String(number).padStart(2, '0');
