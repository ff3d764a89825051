/*
 * Turns a document into bytes with its thumbnail inside, and returns the thumbnail separately too,
 * so callers needn't read it back.
 */
import type { Document } from '../core/document/document';
import { serializeDocument } from './format/write-document';
import { renderThumbnail } from './render-thumbnail';

const PICTURE_SIDE = 192;

/** Serializes a document with a thumbnail, for versions, templates, and other copies. */
export async function documentBytesWithThumbnail(
  doc: Document,
  { comments = true } = {},
): Promise<{ bytes: Uint8Array<ArrayBuffer>; thumb: string | null }> {
  const state = doc.beginSave();
  doc.endSave(state);
  const thumb = await renderThumbnail(doc, { size: PICTURE_SIDE });
  // Leaves the comments out in a shallow copy, so the state itself keeps them.
  const content = comments ? state : { ...state, comments: null };
  return { bytes: await serializeDocument(content, { thumbnail: thumb }), thumb };
}
