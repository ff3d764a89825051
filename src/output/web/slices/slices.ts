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
  /** Only cells of the page that are images become files; the others hold a text. */
  type: 'image' | 'noImage' | 'html';
  /** Where a click on the cell leads, and in which window. */
  url?: string;
  target?: string;
  /** The image's title. */
  message?: string;
  /** What is read out in place of the image. */
  alt?: string;
  /** The text of a cell without image, and where it stands there. */
  html?: string;
  align?: 'left' | 'center' | 'right';
  valign?: 'top' | 'middle' | 'bottom';
  /** A CSS colour behind the cell. */
  bg?: string | null;
  /** What Save for Web does otherwise than for other slices. */
  export?: Partial<OptimizeSettings>;
}

export interface UserSlice extends SliceContent, Rect {
  kind: 'user';
}

/** A slice that is always as large as its object. */
export interface ObjectSlice extends SliceContent {
  kind: 'object';
  node: string;
}

/** A rectangle of the artwork that becomes an image of its own. Records are replaced, never changed. */
export type Slice = UserSlice | ObjectSlice;

export type NewSlice = Partial<SliceContent> & (Rect | Pick<ObjectSlice, 'kind' | 'node'>);
export type SlicePatch = Partial<Omit<SliceContent, 'id'> & Rect>;

declare module '../../../core/document/node' {
  interface RootRecord {
    slices?: readonly Slice[];
    /** Only false lets slices reach beyond their artboards. */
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

/** Replaces the list, within a transaction. */
export function setSlices(doc: Document, slices: readonly Slice[]): void {
  doc.updateRoot({ slices });
}

/** Adds slices at a place of the list, within a transaction, and answers their ids. */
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

/** Changes slices by their ids, within a transaction. */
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

/** The slices that follow one of these objects. */
export function objectSlicesOf(doc: DocumentView, nodeIds: Iterable<string>): string[] {
  const slices = docSlices(doc);
  if (!slices.length) return [];
  const nodes = new Set(nodeIds);
  return slices.flatMap(slice => (slice.kind === 'object' && nodes.has(slice.node) ? slice.id : []));
}

/** Where a slice is; null when its object is gone. */
export function sliceRect(doc: DocumentView, slice: Slice): Rect | null {
  if (slice.kind === 'user') return { x: slice.x, y: slice.y, w: slice.w, h: slice.h };
  const bounds = wholeBounds(doc, [slice.node]);
  return bounds && pixelRect(bounds);
}

/** The rectangle grown to whole pixels, at least one each way. */
export function pixelRect({ x, y, w, h }: Rect): Rect {
  // What is whole but for rounding errors stays as it is.
  const left = Math.floor(x + 1e-6);
  const top = Math.floor(y + 1e-6);
  return {
    x: left,
    y: top,
    w: Math.max(1, Math.ceil(x + w - 1e-6) - left),
    h: Math.max(1, Math.ceil(y + h - 1e-6) - top),
  };
}

/** The name of a slice without one: that of the document's file and the slice's number. */
export function sliceDefaultName(fileName: string, number: number): string {
  const base = stripKnownExtension(fileName).replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '_') || 'Untitled';
  return `${base}_${sliceNumber(number)}`;
}

/** As it is shown on the canvas: 07. */
export const sliceNumber = (number: number): string => String(number).padStart(2, '0');
