import { clippingPath, geometricBounds } from '../core/bounds/node-bounds';
import { isPathOrCompound } from '../core/document/appearance';
import { childRecords, type DocumentView } from '../core/document/document-view';
import type { BlendMode, Node, StyleFields } from '../core/document/node';
import type { Subpath } from '../core/geometry/types';
import { generateLive } from '../core/live/generate-live';
import { isLiveNode } from '../core/live/live-kinds';
import { hasPathEffectType } from '../core/live/path-effect-registry';
import { effectSubpaths, groupSubpathsByPaint } from '../core/live/path-effects';
import { fillRuleOf } from '../core/render/node-path';
import type { BrushArt, StyledItem } from '../engines/brushes/brush';
import { brushArtBounds } from '../engines/brushes/brush-art';
import { ask } from '../engines/brushes/editable-outlines';
import { GeomOp, type GeomShape } from '../engines/geometry/geometry-codec';
import { strokeEngineParams } from '../engines/geometry/stroke-params';
import { nodeArrowheadPaths, strokeAnchorsOf } from '../engines/paint/arrowheads';
import { dashPatternOf } from '../engines/paint/dash-alignment';
import { absoluteGradient, isGradientPaint } from '../engines/paint/gradient';

export interface CapturedArt {
  art: BrushArt | null;
  /** How many objects can't be part of a brush, such as type and images. */
  skipped: number;
  /** What these objects are, and what the others have that no brush shows. */
  leftOut: string[];
}

/** What lies around a piece of artwork and reaches it. */
interface Surroundings {
  opacity: number;
  blendMode: BlendMode;
  clips: readonly GeomShape[];
}

const KEPT = ['strokeWidth', 'strokeCap', 'strokeJoin', 'miterLimit'] as const;

const NAMES: Partial<Record<Node['type'], string>> = {
  text: 'type',
  image: 'images',
  mesh: 'gradient meshes',
};

/**
 * Artwork for a brush, made of what nodes show. What is cut by a clipping path, dashes and arrowheads become areas: that
 * takes the geometry engine, without which they stay as they were.
 */
export function captureBrushArt(doc: DocumentView, nodes: readonly (Node | null | undefined)[]): CapturedArt {
  const items: StyledItem[] = [];
  const leftOut = new Set<string>();
  let skipped = 0;

  const visit = (view: DocumentView, node: Node | null | undefined, around: Surroundings): void => {
    if (!node || node.hidden) return;
    if (node.effects?.some(({ type, hidden }) => !hidden && !hasPathEffectType(type))) leftOut.add('effects');
    if (node.opacityMask) leftOut.add('opacity masks');
    const { opacity = 1, blendMode = 'normal' } = node;
    const inner: Surroundings = {
      opacity: around.opacity * opacity,
      blendMode: blendMode === 'normal' ? around.blendMode : blendMode,
      clips: around.clips,
    };
    if (node.type !== 'mesh' && isLiveNode(node)) {
      const { items: artwork, vdoc } = generateLive(view, node);
      for (const item of artwork) visit(vdoc ?? view, item, inner);
    } else if (node.type === 'group') visitGroup(view, node, inner);
    else if (isPathOrCompound(node)) items.push(...styledItems(view, node, inner));
    else {
      skipped++;
      leftOut.add(NAMES[node.type] ?? 'some objects');
    }
  };
  const visitGroup = (view: DocumentView, group: Node, around: Surroundings): void => {
    const children = childRecords(view, group);
    const clip = group.type === 'group' && group.clip ? clippingPath(view, group) : null;
    if (!clip) {
      for (const child of children) visit(view, child, around);
      return;
    }
    const shape = clipShape(view, clip);
    if (!shape) leftOut.add('clipping masks of other kinds than paths');
    const clips = shape ? [...around.clips, shape] : around.clips;
    for (const child of children.slice(0, -1)) visit(view, child, { ...around, clips });
    // The last child only shows its stroke, above the others.
    if (shape && !clip.hidden) items.push(...styledItems(view, { ...clip, fill: null } as Node, around));
  };
  for (const node of nodes) visit(doc, node, { opacity: 1, blendMode: 'normal', clips: [] });
  return {
    art: items.length ? { items, bounds: brushArtBounds(items) } : null,
    skipped,
    leftOut: [...leftOut],
  };
}

function clipShape(doc: DocumentView, clip: Node): GeomShape | null {
  if (!isPathOrCompound(clip)) return null;
  return { subpaths: effectSubpaths(doc, clip), filled: true, evenodd: fillRuleOf(clip) === 'evenodd' };
}

function styledItems(doc: DocumentView, node: Node, around: Surroundings): StyledItem[] {
  const subpaths = effectSubpaths(doc, node).filter(({ anchors }) => anchors.length > 1);
  const parts = groupSubpathsByPaint(node, subpaths) ?? [{ style: {}, subpaths }];
  return parts.flatMap(part => {
    const style: Partial<StyleFields> = { ...node, ...part.style };
    const { fill = null, strokeWidth = 0 } = style;
    const stroke = strokeWidth > 0 ? (style.stroke ?? null) : null;
    if (!part.subpaths.length || !(fill || stroke)) return [];
    const item: StyledItem = {
      subpaths: part.subpaths.map(({ anchors, closed }) => ({ anchors, closed })),
      fill,
      stroke,
      opacity: around.opacity,
    };
    if (around.blendMode !== 'normal') item.blendMode = around.blendMode;
    for (const key of KEPT) if (style[key] !== undefined) Object.assign(item, { [key]: style[key] });
    if (node.type === 'compound') item.fillRule = node.fillRule;
    const drawn = { ...node, ...part.style } as Node;
    const isPlain = !around.clips.length && !(stroke && isMoreThanALine(drawn));
    return isPlain ? item : asAreas(doc, drawn, item, around.clips);
  });
}

function isMoreThanALine({ dash, arrowStart, arrowEnd, strokeAlign = 'center' }: Node): boolean {
  return !!(dash?.length || arrowStart || arrowEnd || strokeAlign !== 'center');
}

/** Fill and stroke of an item as the areas that are left of them within all clipping paths. */
function asAreas(doc: DocumentView, node: Node, item: StyledItem, clips: readonly GeomShape[]): StyledItem[] {
  const { subpaths, fill, stroke, opacity, blendMode, fillRule } = item;
  const evenodd = fillRule === 'evenodd';
  const look = { opacity, ...(blendMode && { blendMode }), stroke: null };
  const within = (area: readonly Subpath[], isEvenodd = false): Subpath[] | undefined =>
    clips.length
      ? ask(GeomOp.INTERSECT, [{ subpaths: area, filled: true, evenodd: isEvenodd }, ...clips])
      : [...area];
  const filled = fill && within(subpaths, evenodd);
  const covered = stroke && strokeArea(node, subpaths, evenodd);
  const stroked = covered && within(covered);
  if ((fill && !filled) || (stroke && !stroked)) return [item];
  const bounds = isGradientPaint(stroke) && geometricBounds(doc, node);
  return [
    ...(filled?.length ? [{ ...look, subpaths: filled, fill, ...(!clips.length && { fillRule }) }] : []),
    ...(stroked?.length
      ? [{ ...look, subpaths: stroked, fill: bounds ? absoluteGradient(stroke, bounds) : stroke }]
      : []),
  ];
}

/** What a stroke covers, with its dashes and arrowheads. */
function strokeArea(node: Node, subpaths: readonly Subpath[], evenodd: boolean): Subpath[] | undefined {
  const [first] = subpaths;
  const line = { ...node, anchors: first.anchors } as Node;
  const hasEnds = node.type === 'path' && subpaths.length === 1 && !first.closed;
  const drawn = hasEnds ? [{ anchors: strokeAnchorsOf(line) ?? first.anchors, closed: false }] : subpaths;
  const params = strokeEngineParams(node, dashPatternOf(node) ?? { dash: [], offset: 0 });
  const area = ask(GeomOp.STROKE, [{ subpaths: drawn, filled: true, evenodd }], params);
  return area && [...area, ...(hasEnds ? nodeArrowheadPaths(line) : [])];
}
