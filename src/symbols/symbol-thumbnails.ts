import { boundsVersion } from '../core/bounds/node-bounds';
import type { DocumentView } from '../core/document/document-view';
import type { SymbolDefinition } from '../core/document/symbol-records';
import { imagesMissedBy } from '../core/render/decoded-images';
import { drawNode } from '../core/render/draw-node';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { symbolBounds } from './model/symbol-bounds';
import { type SymbolState, symbolState } from './model/symbol-dependencies';
import { masterArt } from './model/symbol-store';

/**
 * Larger symbols have no thumbnail, because it would take too long. Nested symbols can have billions of
 * nodes.
 */
const MOST_NODES = 50_000;

/** The cached thumbnails by symbol and size, with the state that they show. */
const symbolThumbnailCache = new Map<string, { state: SymbolState; epoch: number; url: string | null }>();

/** Returns the URL of a symbol's thumbnail, or null if it is empty. It is cached until the symbol changes. */
export function symbolThumbnailUrl(doc: DocumentView, definition: SymbolDefinition, size: number) {
  const key = `${definition.id}:${size}`;
  const state = symbolState(doc, definition.id);
  const epoch = boundsVersion();
  const known = symbolThumbnailCache.get(key);
  if (known?.state === state && known.epoch === epoch) return known.url;
  let url: string | null = null;
  const { loading } = imagesMissedBy(() => {
    if (state.size <= MOST_NODES) url = paint(doc, definition, size);
  });
  // Don't cache a thumbnail with missing images.
  if (loading.length) symbolThumbnailCache.delete(key);
  else symbolThumbnailCache.set(key, { state, epoch, url });
  return url;
}

/** Creates the thumbnail of a symbol, or a placeholder if it is empty. */
export function symbolThumbnail(doc: DocumentView, definition: SymbolDefinition, size: number): HTMLElement {
  const url = symbolThumbnailUrl(doc, definition, size);
  if (url)
    return buildElement('img.sym-thumb', {
      src: url,
      alt: '',
      width: size,
      height: size,
      draggable: 'false',
    });
  const style = { width: `${size}px`, height: `${size}px` };
  return buildElement('span.sym-thumb.empty', { style }, icon('symbol', Math.min(24, size - 4)));
}

/** Removes the cached thumbnails of all other symbols. */
export function dropStaleSymbolThumbnails(symbolIds: Iterable<string>): void {
  const kept = new Set(symbolIds);
  for (const key of symbolThumbnailCache.keys())
    if (!kept.has(key.slice(0, key.lastIndexOf(':')))) symbolThumbnailCache.delete(key);
}

function paint(doc: DocumentView, definition: SymbolDefinition, size: number): string | null {
  const bounds = symbolBounds(doc, definition, true);
  if (!bounds || !(bounds.w > 0 || bounds.h > 0)) return null;
  const ratio = Math.min(2, window.devicePixelRatio || 1);
  const side = Math.round(size * ratio);
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
  const context = canvas.getContext('2d')!;
  const margin = Math.max(2, 0.08 * size);
  const scale = (size - 2 * margin) / Math.max(bounds.w, bounds.h, 1e-6);
  context.scale(ratio, ratio);
  context.translate(size / 2, size / 2);
  context.scale(scale, scale);
  context.translate(-bounds.x - bounds.w / 2, -bounds.y - bounds.h / 2);
  for (const node of masterArt(doc, definition))
    drawNode(context, doc, node, { hairline: 1 / scale, scale: scale * ratio });
  try {
    return canvas.toDataURL();
  } catch {
    return null;
  }
}
