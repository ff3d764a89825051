/*
 * Draws a sample square with the fields of a style on a new canvas. The group appearance is left
 * out, as the sample is a single path.
 */
import { createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import { drawNodeThumbnail } from '../../shell/panels/paint-thumbnail';
import { buildElement } from '../../shell/ui/build-element';
import type { GraphicStyleFields } from './graphic-styles';

/**
 * Leaves a margin of 4 within the default size of 48.
 */
const SAMPLE = createPath(roundedRectAnchors(4, 4, 40, 40), true, {}, { id: 'gs-preview' });

/** Draws a square with the appearance of a style. The document provides patterns and images. */
export function graphicStylePreview(
  doc: DocumentView,
  { groupAppearance: _, ...style }: GraphicStyleFields,
  size = 48,
): HTMLCanvasElement {
  const ratio = window.devicePixelRatio || 1;
  // Canvas sizes are whole numbers: 20 at a ratio of 1.33 gives 27 pixels.
  const pixels = Math.round(size * ratio);
  const canvas = buildElement('canvas.style-preview', {
    width: pixels,
    height: pixels,
    style: { width: `${size}px`, height: `${size}px` },
  });
  const context = canvas.getContext('2d')!;
  // Lets the drawing below use CSS pixels at any ratio.
  context.scale(ratio, ratio);
  // The style is spread last to replace the defaults of the sample. The last argument is 6 for
  // size 48.
  drawNodeThumbnail(context, doc, { ...SAMPLE, ...style }, size, Math.round(size / 8));
  return canvas;
}
