import { sharedBounds } from '../../core/bounds/node-bounds';
import { intersectRect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import type { BlendMode, GroupNode, Node } from '../../core/document/node';
import type { ColorFields, Paint, SolidPaint } from '../../core/document/paint-types';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect, Subpath } from '../../core/geometry/types';
import { isLiveNode } from '../../core/live/live-kinds';
import { effectSubpaths, groupSubpathsByPaint } from '../../core/live/path-effects';
import { fillRuleOf } from '../../core/render/node-path';
import { isPaintedAsOne } from '../../core/render/painted-as-one';
import { blendsSeveralPaints } from '../../core/render/several-paints';
import type { GeomShape } from '../../engines/geometry/geometry-codec';
import { hexToRgb01 } from '../../engines/paint/color';
import { type Color, compositeColor, type Rgb } from '../../engines/paint/composite-color';
import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { mixInks } from '../../engines/paint/mix-inks';
import type { TextOutlines } from '../../io/text-outlines';
import type { PicturedPlaces } from './pictured-places';

/** A group that is composited separately before it is blended with the artwork below. */
interface BlendLayer {
  opacity: number;
  mode: BlendMode;
}

/** An area with a single paint. */
export interface FlatShape extends GeomShape {
  /** The color, or the kind of a paint that has to be rasterized. */
  paint: Color | 'gradient' | 'other';
  /** The id of the painted node. */
  node?: string;
  /** The color with its inks, for any blend mode. */
  color?: SolidPaint;
  /** Whether the paint overprints the artwork below. */
  overprints?: boolean;
  /** The color with its inks. Only set if it blends normally. */
  solid?: SolidPaint;
  /** The original paint. Only set if it hides everything below. */
  opaque?: Paint;
  mode: BlendMode;
  /** The enclosing groups, innermost last. */
  layers: readonly BlendLayer[];
}

export interface BlendTreeOptions {
  /**
   * The outlines of strokes by path id. Each list holds areas that are painted in order. Strokes without an
   * entry are left out.
   */
  strokes: ReadonlyMap<string, readonly (readonly Subpath[])[]>;
  textOutlines?: TextOutlines;
  /** Nodes that are not split into areas. */
  kept?: ReadonlySet<string>;
  /** The visible bounds of the artwork. */
  shown: Rect;
  /** Areas where objects must be rasterized. Defaults to their bounding boxes. */
  places?: PicturedPlaces;
}

/** Returns all painted areas from bottom to top, with the data needed to compute the colors of overlaps. */
export function buildBlendTree(
  doc: DocumentView,
  ids: readonly string[],
  { strokes, textOutlines, kept, shown, places }: BlendTreeOptions,
): FlatShape[] {
  const shapes: FlatShape[] = [];

  const visit = (node: Node | undefined, layers: readonly BlendLayer[]): void => {
    const { opacity = 1, blendMode: mode = 'normal' } = node ?? {};
    if (!node || node.hidden || !opacity || kept?.has(node.id)) return;
    const isOne = blendsSeveralPaints(node);
    const own = isOne ? { opacity: 1, mode: 'normal' as const } : { opacity, mode };
    const blending = { mode: own.mode, layers: isOne ? [...layers, { opacity, mode }] : layers };
    const add = (
      subpaths: readonly Subpath[],
      paint: Paint | null | undefined,
      { evenodd = false, over = !!node.overprintFill } = {},
    ): void => {
      const isInvisible = !paint || (paint.type === 'solid' && paint.opacity === 0);
      if (isInvisible || !subpaths.length) return;
      const isPlain = [blending, ...blending.layers].every(isPlainLayer);
      const hides = own.opacity === 1 && isPlain && opaquePaint(doc, node, paint);
      shapes.push({
        subpaths,
        filled: true,
        evenodd,
        paint: flatPaint(paint, own.opacity),
        ...blending,
        node: node.id,
        overprints: over,
        ...(paint.type === 'solid' && { color: paint }),
        ...(isPlain && paint.type === 'solid' && { solid: paint }),
        ...(hides && { opaque: hides }),
      });
    };

    if (isPlainGroup(node)) {
      const isApart = opacity < 1 || mode !== 'normal' || node.isolate;
      const inner = isApart ? [...layers, { opacity, mode }] : layers;
      for (const id of node.children) visit(doc.get(id), inner);
      return;
    }
    const isWhole = isLiveNode(node) || hasOwnPicture(node);
    if (isPathOrCompound(node) && !isWhole) {
      const subpaths = effectSubpaths(doc, node);
      if (!groupSubpathsByPaint(node, subpaths)) {
        add(subpaths, node.fill, { evenodd: fillRuleOf(node) === 'evenodd' });
        const over = !!node.overprintStroke;
        for (const area of strokes.get(node.id) ?? []) add(area, node.stroke, { over });
        return;
      }
    }
    const outlines = isWhole ? undefined : textOutlines?.get(node.id);
    if (outlines?.every(({ fill, stroke }) => !stroke && (!fill || fill.type === 'solid'))) {
      for (const { subpaths, fill } of outlines) add(subpaths, fill);
      return;
    }
    const painted = sharedBounds(doc, node, 'painted');
    const seen = painted && intersectRect(painted, shown);
    if (!seen) return;
    const subpaths = (places?.get(node.id) ?? [seen]).map(({ x, y, w, h }) => ({
      anchors: roundedRectAnchors(x, y, w, h),
      closed: true,
    }));
    if (subpaths.length) shapes.push({ subpaths, filled: true, paint: 'other', mode, layers, node: node.id });
  };

  for (const id of ids) visit(doc.get(id), []);
  return shapes;
}

/** Returns the visible shapes of an overlap: the topmost opaque one and everything above it. */
export function visibleCover(shapes: readonly FlatShape[], cover: readonly number[]): number[] {
  const sorted = cover.toSorted((a, b) => a - b);
  return sorted.slice(
    Math.max(
      0,
      sorted.findLastIndex(index => shapes[index].opaque),
    ),
  );
}

/** Returns the mixed inks of an overlap, or null if the shapes don't blend normally or define no inks. */
export function regionInks(shapes: readonly FlatShape[], cover: readonly number[]): SolidPaint | null {
  let mixed: ColorFields = { color: '#ffffff' };
  for (const index of cover) {
    const { solid, paint } = shapes[index];
    if (!solid) return null;
    mixed = mixInks(mixed, solid, (paint as Color).alpha);
  }
  return mixed.cmyk || mixed.swatchId ? { type: 'solid', ...mixed } : null;
}

/** Returns the color of an overlap on white. `cover` holds indices of shapes. */
export function regionColor(shapes: readonly FlatShape[], cover: readonly number[]): Rgb {
  const open: { layer: BlendLayer | null; color: Color }[] = [{ layer: null, color: WHITE }];
  const closeLayer = (): void => {
    const { layer, color } = open.pop()!;
    const below = open.at(-1)!;
    const alpha = color.alpha * layer!.opacity;
    below.color = compositeColor(below.color, { ...color, alpha }, layer!.mode);
  };
  for (const index of cover.toSorted((a, b) => a - b)) {
    const { paint, mode, layers } = shapes[index];
    while (open.length > 1 && open.at(-1)!.layer !== layers[open.length - 2]) closeLayer();
    for (const layer of layers.slice(open.length - 1)) open.push({ layer, color: NOTHING });
    const top = open.at(-1)!;
    top.color = compositeColor(top.color, paint as Color, mode);
  }
  while (open.length > 1) closeLayer();
  return open[0].color.rgb;
}

const isPlainLayer = ({ opacity = 1, mode }: Partial<BlendLayer>) => opacity === 1 && mode === 'normal';

/** Returns a fully opaque solid color or fill gradient, or null for any other paint. */
function opaquePaint(doc: DocumentView, node: Node, paint: Paint): Paint | null {
  if (paint.type === 'solid') return (paint.opacity ?? 1) === 1 ? paint : null;
  if (!isGradientPaint(paint) || paint !== node.fill || paint.stops.some(({ opacity = 1 }) => opacity < 1))
    return null;
  const bounds = sharedBounds(doc, node, 'geometric');
  return bounds && absoluteGradient(paint, bounds);
}

const WHITE: Color = { rgb: [1, 1, 1], alpha: 1 };
const NOTHING: Color = { rgb: [0, 0, 0], alpha: 0 };

/** Whether a group only contains its children, without clipping, effects or generated artwork. */
export function isPlainGroup(node: Node): node is GroupNode {
  return node.type === 'group' && !node.clip && !isLiveNode(node) && !hasOwnPicture(node);
}

/** Whether effects, masks or a knockout make a node render as a whole. */
export function hasOwnPicture(node: Node): boolean {
  return !!node.knockout || isPaintedAsOne(node);
}

function flatPaint(paint: Paint, nodeOpacity: number): FlatShape['paint'] {
  if (paint.type !== 'solid') return isGradientPaint(paint) ? 'gradient' : 'other';
  return { rgb: hexToRgb01(paint.color), alpha: (paint.opacity ?? 1) * nodeOpacity };
}
