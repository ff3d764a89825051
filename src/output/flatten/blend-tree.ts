import { sharedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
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
import { hexToRgb } from '../../engines/paint/color';
import { type Color, compositeColor, type Rgb } from '../../engines/paint/composite-color';
import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { mixInks } from '../../engines/paint/mix-inks';
import type { TextOutlines } from '../../io/text-outlines';
import type { PicturedPlaces } from './pictured-places';

/** A group that is put together by itself before it is laid over what lies beneath. */
interface BlendLayer {
  opacity: number;
  mode: BlendMode;
}

/** An area of the artwork with one paint. */
export interface FlatShape extends GeomShape {
  /** Its colour; where that isn't the same everywhere, the kind of paint that only a picture can show. */
  paint: Color | 'gradient' | 'other';
  /** The object that is painted with it. */
  node?: string;
  /** The colour with its inks, whichever way it blends. */
  color?: SolidPaint;
  /** Whether its ink is printed over what lies beneath. */
  overprints?: boolean;
  /** The colour with its inks, where it is simply laid over what lies beneath. */
  solid?: SolidPaint;
  /** The paint as it is, where it hides all that lies beneath. */
  opaque?: Paint;
  mode: BlendMode;
  /** The groups that it is part of, the innermost last. */
  layers: readonly BlendLayer[];
}

export interface BlendTreeOptions {
  /** What strokes cover, by their paths: areas that are painted one after the other. Strokes without any are left out. */
  strokes: ReadonlyMap<string, readonly (readonly Subpath[])[]>;
  textOutlines?: TextOutlines;
  /** Nodes that aren't cut into areas. */
  kept?: ReadonlySet<string>;
  /** All that is seen of the artwork. */
  shown: Rect;
  /** Where objects are seen that only a picture can show; absent means in all of their box. */
  places?: PicturedPlaces;
}

/** All areas that nodes paint, from bottom to top, with what is needed to tell the colour where some overlap. */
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
        ...{ subpaths, filled: true, evenodd, paint: flatPaint(paint, own.opacity), ...blending },
        ...{ node: node.id, overprints: over },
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
    const seen = painted && commonRect(painted, shown);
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

/** What is seen of overlapping shapes: nothing beneath the uppermost one that hides it. */
export function visibleCover(shapes: readonly FlatShape[], cover: readonly number[]): number[] {
  const sorted = cover.toSorted((a, b) => a - b);
  return sorted.slice(
    Math.max(
      0,
      sorted.findLastIndex(index => shapes[index].opaque),
    ),
  );
}

/** The inks where just these shapes overlap; null where they don't simply lie over each other, or name none. */
export function regionInks(shapes: readonly FlatShape[], cover: readonly number[]): SolidPaint | null {
  let mixed: ColorFields = { color: '#ffffff' };
  for (const index of cover) {
    const { solid, paint } = shapes[index];
    if (!solid) return null;
    mixed = mixInks(mixed, solid, (paint as Color).alpha);
  }
  return mixed.cmyk || mixed.swatchId ? { type: 'solid', ...mixed } : null;
}

/** The colour on white where just these shapes overlap, given by their places in the list. */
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

/** A solid colour, or the gradient of a fill where it lies over the whole object; null where it lets anything through. */
function opaquePaint(doc: DocumentView, node: Node, paint: Paint): Paint | null {
  if (paint.type === 'solid') return (paint.opacity ?? 1) === 1 ? paint : null;
  if (!isGradientPaint(paint) || paint !== node.fill || paint.stops.some(({ opacity = 1 }) => opacity < 1))
    return null;
  const bounds = sharedBounds(doc, node, 'geometric');
  return bounds && absoluteGradient(paint, bounds);
}

const WHITE: Color = { rgb: [1, 1, 1], alpha: 1 };
const NOTHING: Color = { rgb: [0, 0, 0], alpha: 0 };

/** Whether a group is no more than what is in it, put together. */
export function isPlainGroup(node: Node): node is GroupNode {
  return node.type === 'group' && !node.clip && !isLiveNode(node) && !hasOwnPicture(node);
}

/** Whether effects or a mask make more of a node than its paints. */
export function hasOwnPicture(node: Node): boolean {
  return !!node.knockout || isPaintedAsOne(node);
}

function flatPaint(paint: Paint, nodeOpacity: number): FlatShape['paint'] {
  if (paint.type !== 'solid') return isGradientPaint(paint) ? 'gradient' : 'other';
  const { r, g, b } = hexToRgb(paint.color);
  return { rgb: [r / 255, g / 255, b / 255], alpha: (paint.opacity ?? 1) * nodeOpacity };
}
