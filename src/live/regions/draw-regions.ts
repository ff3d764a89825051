/*
 * Draws the overlay of Paint Regions groups and the small squares that preview a paint. The
 * overlay takes the selected faces and edges first, then the closed gaps if the view option is on,
 * and sends each of them through the same highlight function. That function works in document
 * coordinates and divides sizes by the zoom, whereas paint squares are drawn directly in screen
 * pixels. Hatch patterns are cached by color for the whole module.
 */
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { withDocumentTransform } from '../../core/render/overlay-batch';
import { tracedPath } from '../../core/render/trace-path';
import { edgePolyline } from '../../engines/geometry/planar-map/edge-curves';
import { faceSubpaths } from '../../engines/geometry/planar-map/planar-lookup';
import type { PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { isGradientPaint } from '../../engines/paint/gradient';
import { selectedLiveGroups } from '../selected-live-groups';
import { regionMap } from './region-map';
import { isPaintRegions, type PaintRegionsNode, regionGapsOf } from './region-records';
import { resolveRegionSelection } from './region-selection';
import type { RegionTarget } from './region-targets';

export interface HighlightOptions {
  /** In screen pixels. */
  width?: number;
  /** Fills the face. */
  pattern?: CanvasPattern | null;
}

/** Highlights a face or an edge on the overlay. */
export function drawRegionHighlight(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  { face, edge }: Pick<RegionTarget, 'face' | 'edge'>,
  color: string,
  { width = 2.5, pattern = null }: HighlightOptions = {},
): void {
  withDocumentTransform(context, view, () => {
    context.strokeStyle = color;
    // The context is scaled by the zoom here, so the width is divided by it: 2.5 at zoom 2 gives
    // 1.25 document units, which is 2.5 pixels on the screen.
    context.lineWidth = width / view.zoom;
    context.lineJoin = 'round';
    context.setLineDash([]);
    if (face) {
      const path = tracedPath(faceSubpaths(face));
      if (pattern) {
        // Keep the size of the pattern on the screen.
        pattern.setTransform(new DOMMatrix().scale(1 / view.zoom));
        context.fillStyle = pattern;
        // With the even-odd rule, inner subpaths of the face stay unfilled as holes.
        context.fill(path, 'evenodd');
      }
      context.stroke(path);
    } else if (edge) {
      context.beginPath();
      // The first `lineTo` on an empty path acts as a `moveTo`, so the first point needs no
      // special case.
      for (const [x, y] of edgePolyline(edge)) context.lineTo(x, y);
      context.stroke();
    }
  });
}

/** Draws a small square that shows a paint. Coordinates are in screen pixels. */
export function drawPaintChip(
  context: CanvasRenderingContext2D,
  paint: Paint | null,
  x: number,
  y: number,
  w: number,
  h: number,
  outline: string,
): void {
  context.save();
  context.setLineDash([]);
  context.fillStyle = paint ? chipStyle(context, paint, x, y, w, h) : '#ffffff';
  context.fillRect(x, y, w, h);
  // No paint appears as a red diagonal on white. Its ends are inset by 2 to keep the line inside
  // the square.
  if (!paint) {
    context.strokeStyle = '#e5322d';
    context.lineWidth = 2;
    context.beginPath();
    context.moveTo(x + w - 2, y + 2);
    context.lineTo(x + 2, y + h - 2);
    context.stroke();
  }
  context.strokeStyle = outline;
  context.lineWidth = 1;
  // A line of width 1 is sharp when centered on a half pixel. With x = 10.3 and w = 12 the outline
  // runs from 10.5 to 21.5 and covers 10 to 22.
  context.strokeRect(Math.round(x) + 0.5, Math.round(y) + 0.5, w - 1, h - 1);
  context.restore();
}

function chipStyle(
  context: CanvasRenderingContext2D,
  paint: Paint,
  x: number,
  y: number,
  w: number,
  h: number,
): string | CanvasGradient {
  if (paint.type === 'solid') return paint.color;
  // A radial gradient reaches its last stop at half the width, so the corners show that color.
  // Every other type is drawn from left to right, whatever its own direction.
  const [cx, cy] = [x + w / 2, y + h / 2];
  const gradient =
    paint.type === 'radial'
      ? context.createRadialGradient(cx, cy, 0, cx, cy, w / 2)
      : context.createLinearGradient(x, y, x + w, y);
  const stops = isGradientPaint(paint) ? paint.stops : [];
  // `addColorStop` throws for offsets outside 0 to 1, so 1.2 is drawn as 1.
  for (const { offset, color } of stops) gradient.addColorStop(Math.min(1, Math.max(0, offset)), color);
  // Paints without stops, including those that are neither solid nor a gradient, get a neutral
  // gray.
  return stops.length ? gradient : '#b0b0b0';
}

/**
 * The patterns are shared between calls, and `setTransform` changes them in place. Code that fills
 * with one must therefore set the scale for its own view first, as `drawRegionHighlight` does.
 */
const hatches = new Map<string, CanvasPattern | null>();

function hatchOf(context: CanvasRenderingContext2D, color: string): CanvasPattern | null {
  // Tests with `has`, so that a null from `createPattern` is remembered too and not tried again.
  if (!hatches.has(color)) {
    const tile = new OffscreenCanvas(8, 8);
    const drawn = tile.getContext('2d')!;
    drawn.strokeStyle = color;
    drawn.globalAlpha = 0.55;
    drawn.lineWidth = 1.5;
    // The line joins opposite corners, so repeated tiles continue it as unbroken diagonals.
    drawn.moveTo(0, 8);
    drawn.lineTo(8, 0);
    drawn.stroke();
    hatches.set(color, context.createPattern(tile, 'repeat'));
  }
  return hatches.get(color) ?? null;
}

/** Draws the selected faces and edges and, if the view option is on, the closed gaps. */
export function drawRegionOverlay(
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  const color = colors.selection || '#4f80ff';
  const selected = resolveRegionSelection(editor);
  if (selected) {
    const { faces, edges } = selected;
    const pattern = hatchOf(context, color);
    for (const face of faces) drawRegionHighlight(context, editor, { face }, color, { width: 1.5, pattern });
    for (const edge of edges) drawRegionHighlight(context, editor, { edge }, color, { width: 4 });
  }
  if (!editor.viewOptions.paintRegionsGaps) return;
  for (const group of groupsWithShownGaps(editor)) {
    const map: PlanarMap = regionMap(editor.doc, group);
    const { color } = regionGapsOf(group);
    // Edges without an owner come from no path: they are the ones that close gaps.
    for (const edge of map.edges)
      if (edge.owner === null) drawRegionHighlight(context, editor, { edge }, color, { width: 3 });
  }
}

/** Returns the selected groups and the one under the pointer of a region tool. */
function groupsWithShownGaps(editor: Editor): Set<PaintRegionsNode> {
  // The hovered group is looked up again by its id, because the tool may hold a node that has
  // since changed or been removed. The set keeps a node that is both selected and hovered from
  // being drawn twice.
  const { doc } = editor;
  const hot = editor.toolsInHand().flatMap(tool => {
    const id = (tool as { hot?: RegionTarget | null }).hot?.group.id;
    const group = id && doc.get(id);
    return group && isPaintRegions(group) ? group : [];
  });
  return new Set([...selectedLiveGroups(editor, isPaintRegions), ...hot]);
}
