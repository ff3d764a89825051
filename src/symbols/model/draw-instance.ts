import { transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { SymbolInstance } from '../../core/document/symbol-records';
import { invertMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { LiveResult } from '../../core/live/generate-live';
import { drawItems } from '../../core/render/draw-items';
import { paintNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { drawStamp, OF_EDITED_ARTWORK } from './instance-stamps';
import { artworkOfStandIn, type SharedArtwork, sharedArtwork } from './shared-artwork';

/**
 * Draws an instance from artwork shared with similar instances. Returns false if it needs its own artwork.
 */
export function drawInstance(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  instance: SymbolInstance,
  options: DrawOptions,
): boolean {
  const shared = sharedToDraw(doc, instance);
  if (!shared) return false;
  const artwork = artworkOfStandIn(shared, options.strict);
  if (!artwork.items.length || drawStamp(context, shared, artwork, options)) return true;
  context.save();
  try {
    context.transform(...(shared.matrix as Matrix));
    drawItems(context, artwork.vdoc, artwork.items, optionsInside(shared, options), paintNode);
  } finally {
    context.restore();
  }
  return true;
}

/** Returns the shared artwork that an instance is drawn from, or null if it has its own. */
export function artworkLikeInstance(doc: DocumentView, instance: SymbolInstance): LiveResult | null {
  const shared = sharedToDraw(doc, instance);
  return shared && artworkOfStandIn(shared);
}

function sharedToDraw(doc: DocumentView, instance: SymbolInstance): SharedArtwork | null {
  return instance.knockout || instance.appearance ? null : sharedArtwork(doc, instance);
}

/**
 * Draws an instance as one picture, so that opacity applies to it as a whole. Returns false if there is no
 * bitmap that it shares.
 */
export function drawInstanceAsOne(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  instance: SymbolInstance,
  options: DrawOptions,
): boolean {
  const shared = instance.appearance ? null : sharedArtwork(doc, instance);
  return !!shared && drawStamp(context, shared, artworkOfStandIn(shared), options);
}

function optionsInside({ matrix }: SharedArtwork, options: DrawOptions): DrawOptions {
  const { viewRect, hairline, scale = 1 } = options;
  const factor = matrixScaleFactor(matrix);
  return {
    ...options,
    ...OF_EDITED_ARTWORK,
    scale: scale * factor,
    ...(hairline !== undefined && { hairline: hairline / factor }),
    ...(viewRect && { viewRect: transformRectBounds(viewRect, invertMatrix(matrix)) }),
  };
}
