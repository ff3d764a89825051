import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { matrixScaleFactor } from '../../core/geometry/matrix';
import type { Subpath } from '../../core/geometry/types';
import { lineAfterEffects } from '../../core/live/line-after-effects';
import { effectSubpaths } from '../../core/live/path-effects';
import { translucent } from '../../core/render/canvas-colors';
import { contextMatrix } from '../../core/render/device-rect';
import { drawApart } from '../../core/render/draw-apart';
import { effectPath, fillRuleOf } from '../../core/render/node-path';
import { strokeAligned, strokeBothSides } from '../../core/render/stroke-path';
import { tracedPath } from '../../core/render/trace-path';
import type { BandStyle } from '../../engines/paint/stroke-bands';
import { trimmedStrokeDrawPath } from './install-stroke-shapes';
import { type ColoredPiece, gradientArrowheads, gradientBands, varyingBands } from './stroke-gradient-pieces';

/** The cached parts of a node's stroke gradient for one range of scales. */
interface Pieces {
  bleed: number;
  subpaths: readonly Subpath[];
  bands: DrawnPiece[];
  arrowheads: DrawnPiece[];
  /** The node with a solid stroke. */
  plain: Node;
  /** The outline of a variable-width stroke. */
  outline: Path2D | null;
}

/** A variable-width stroke: its center line and its outline. */
export interface VaryingStroke {
  line: readonly Subpath[];
  outline: readonly Subpath[];
  widthsAt: BandStyle['widthsAt'];
}

interface DrawnPiece {
  path: Path2D;
  color: string;
  opaque: boolean;
}

const drawn = new WeakMap<Node, Pieces>();

/**
 * Draws a stroke with a gradient along or across it. The colors are drawn on a separate layer and then masked
 * by the same stroke in one color, so dashes, caps and joins are correct and no seams show. `underFill` means
 * that the fill is drawn later and covers the inner half.
 */
export function drawStrokeGradient(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  underFill: boolean,
  varying?: () => VaryingStroke,
): void {
  const path = effectPath(doc, node);
  if (!path) return;
  const scale = matrixScaleFactor(contextMatrix(context));
  const { plain, bands, arrowheads, outline } = piecesOf(doc, node, scale, varying);
  const bounds = sharedBounds(doc, plain, 'painted');
  const line = lineAfterEffects(doc, node);
  drawApart(context, bounds, colors => {
    for (const band of bands) replace(colors, band);
    colors.globalCompositeOperation = 'destination-in';
    drawApart(colors, bounds, shape => {
      shape.fillStyle = shape.strokeStyle = '#000';
      if (outline) shape.fill(outline);
      else if (underFill) strokeBothSides(shape, line, path);
      else strokeAligned(shape, doc, plain, trimmedStrokeDrawPath(line) ?? path, fillRuleOf(node), { line });
    });
    for (const arrowhead of arrowheads) replace(colors, arrowhead);
  });
}

/**
 * Replaces what the layer shows in an area, including its transparency. Antialiased edges add up to full
 * coverage.
 */
function replace(context: CanvasRenderingContext2D, { path, color, opaque }: DrawnPiece): void {
  if (!opaque) {
    context.globalCompositeOperation = 'destination-out';
    context.fillStyle = '#000';
    context.fill(path);
  }
  context.globalCompositeOperation = opaque ? 'source-over' : 'lighter';
  context.fillStyle = color;
  context.fill(path);
}

function piecesOf(doc: DocumentView, node: Node, scale: number, varying?: () => VaryingStroke): Pieces {
  const subpaths = effectSubpaths(doc, node);
  // A few pixels wider than the stroke. Rounded to powers of two, so that small zoom steps reuse the cache.
  const bleed = 2 ** Math.ceil(1 - Math.log2(Math.max(scale, 1e-6)));
  const known = drawn.get(node);
  if (known?.bleed === bleed && known.subpaths === subpaths) return known;
  const ready = ({ subpaths, color, opacity }: ColoredPiece): DrawnPiece => ({
    path: tracedPath(subpaths),
    color: translucent(color, opacity),
    opaque: opacity >= 1,
  });
  const stroke = varying?.();
  const layout = { bleed, overlap: true };
  const bands = stroke ? varyingBands(node, stroke, layout) : gradientBands(doc, node, layout);
  const pieces: Pieces = {
    bleed,
    subpaths,
    bands: bands.map(ready),
    arrowheads: gradientArrowheads(doc, node).map(ready),
    plain: { ...node, fill: null, stroke: { type: 'solid', color: '#000000' } } as Node,
    outline: stroke ? tracedPath(stroke.outline) : null,
  };
  drawn.set(node, pieces);
  return pieces;
}
