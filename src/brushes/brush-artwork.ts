import { fnv1a } from '../base/hash';
import { geometricBounds } from '../core/bounds/node-bounds';
import { strokeOutset } from '../core/bounds/outsets';
import { createCompound, createPath } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import { newVirtualId } from '../core/document/ids';
import type { Effect, Node, PathNode } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import type { Subpath } from '../core/geometry/types';
import { expandLiveToNodes, replaceNode } from '../core/live/expand-live';
import { generateLive } from '../core/live/generate-live';
import { GenerationLimitError, generationHooks } from '../core/live/generation-count';
import type { GeneratedArtwork } from '../core/live/live-kinds';
import { hasPathEffectType } from '../core/live/path-effect-registry';
import { claimFor, effectSubpaths } from '../core/live/path-effects';
import { drawNode } from '../core/render/draw-node';
import type { DrawOptions } from '../core/render/draw-options';
import type { Brush, ResolvedBrush, StyledItem } from '../engines/brushes/brush';
import { generateBrushStroke } from '../engines/brushes/brush-stroke';
import type { BrushStrokeOptions } from '../engines/brushes/generate-stroke';
import { type StrokeAttributes, strokeAttributes } from '../engines/brushes/stroke-attributes';
import { brushReach } from '../engines/brushes/stroke-reach';
import { variableWidthOutline } from '../engines/brushes/variable-width';
import { widthProfileAt, widthProfileMaxFactor } from '../engines/brushes/width-profile';
import { arrowheadInsets, nodeArrowheadPaths, trimPathEnds } from '../engines/paint/arrowheads';
import { dashPatternOf } from '../engines/paint/dash-alignment';
import { absoluteGradient, isGradientPaint } from '../engines/paint/gradient';
import { strokeGradientMode } from '../engines/paint/stroke-gradient';
import { drawStrokeGradient, type VaryingStroke } from '../paint/strokes/draw-stroke-gradient';
import { addVaryingBands } from '../paint/strokes/stroke-gradient-artwork';
import { setBrushCatalog } from './brush-catalog';
import { BRUSH_LIBRARIES, DEFAULT_BRUSHES } from './built-in/brush-libraries';
import { findBrush, resolveBrush } from './document-brushes';

setBrushCatalog(() => ({ defaults: DEFAULT_BRUSHES, libraries: BRUSH_LIBRARIES }));

/** Generates the fill of a path and its brush stroke. */
export function generateBrushed(doc: DocumentView, node: Node): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const fill = keepFill(doc, node, extra);
  const brush = resolveBrush(doc, node);
  if (!brush) return { items: [...fill, keep(extra, plainStroke(node))], extra };
  try {
    return {
      items: [...fill, ...styledItemsToNodes(brushStrokeItems(doc, node, brush), node, extra)],
      extra,
    };
  } catch (error) {
    if (!(error instanceof GenerationLimitError)) throw error;
    generationHooks.exceeded?.(node, error);
    return { items: [...fill, keep(extra, plainStroke(node))], extra };
  }
}

/** Like `generateBrushed`, with separately editable pieces. */
export function expandedBrushed(doc: DocumentView, node: Node): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const items = brushStrokeItems(doc, node, resolveBrush(doc, node), { drawn: false });
  return { items: [...keepFill(doc, node, extra), ...styledItemsToNodes(items, node, extra)], extra };
}

/**
 * Cached, since it is needed for every redraw. Compound paths aren't cached, since they change with their
 * members.
 */
const reaches = new WeakMap<Node, { brush: Brush | null; reach: number }>();

/** Returns how far a stroke extends from its path, in points. */
export function brushedReach(doc: DocumentView, node: Node): number {
  const brush = findBrush(doc, node.brush?.id);
  const known = reaches.get(node);
  if (known?.brush === brush) return known.reach;
  const resolved = node.stroke && resolveBrush(doc, node);
  const painted = resolved ? brushReach(resolved, strokeAttributes(node), effectSubpaths(doc, node)) : 0;
  const reach = Math.max(painted, strokeOutset(node));
  if (node.type === 'path') reaches.set(node, { brush, reach });
  return reach;
}

/** Returns the same for a stroke with a width profile. The factor 2 covers strokes that aren't centered. */
export function variableWidthReach(node: Node): number {
  return 2 * strokeOutset(node) * widthProfileMaxFactor(node.widthProfile);
}

/** Generates the fill and the stroke with its width profile. */
export function generateVariableWidth(doc: DocumentView, node: Node): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const fill = keepFill(doc, node, extra);
  return { items: [...fill, ...paintVariableWidth(doc, node, variableWidthItems(doc, node), extra)], extra };
}

/** Fills the outlines of a stroke. Gradients along or across the stroke are split into clipped pieces. */
function paintVariableWidth(
  doc: DocumentView,
  node: Node,
  items: readonly StyledItem[],
  extra: Map<string, Node>,
): string[] {
  if (strokeGradientMode(node.stroke) === 'within') return styledItemsToNodes(items, node, extra);
  return addVaryingBands(doc, node, varyingStroke(doc, node, items), extra);
}

function varyingStroke(doc: DocumentView, node: Node, items: readonly StyledItem[]): VaryingStroke {
  const { subpaths, arrows } = strokeSubpathsOf(doc, node);
  const strokes = arrows.length ? items.slice(0, -1) : items;
  return {
    line: subpaths,
    outline: strokes.flatMap(item => item.subpaths),
    widthsAt: widthProfileAt(node.widthProfile),
  };
}

/**
 * Draws a stroke with a gradient along or across it. Returns false for all others, which are drawn as
 * generated.
 */
export function drawVariableWidth(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): boolean {
  if (strokeGradientMode(node.stroke) === 'within') return false;
  const { items, vdoc } = generateLive(doc, node);
  // The fill comes first, followed by a group with the pieces of the stroke.
  const [first] = items;
  if (first && first.type !== 'group') drawNode(context, vdoc, first, options);
  drawStrokeGradient(context, doc, node, false, () =>
    varyingStroke(doc, node, variableWidthItems(doc, node)),
  );
  return true;
}

const TOO_MUCH_PAINT =
  'A stroke is drawn without its brush, since it would make more points than can be drawn. Make the brush larger or its artwork simpler.';

/** Returns the brush stroke of a node, including its arrowheads. */
function brushStrokeItems(
  doc: DocumentView,
  node: Node,
  brush: ResolvedBrush | null,
  { drawn = true }: Pick<BrushStrokeOptions, 'drawn'> = {},
): StyledItem[] {
  if (!brush || !node.stroke) return [];
  const { subpaths, arrows } = strokeSubpathsOf(doc, node);
  const attributes = placedAttributes(doc, node);
  const items = generateBrushStroke(subpaths, attributes, brush, {
    seed: node.brush?.seed ?? fnv1a(node.source ?? node.id ?? 'brush'),
    pressure: node.brushPressure,
    drawn,
    claim: claimFor(doc, TOO_MUCH_PAINT),
  });
  if (arrows.length)
    items.push({ subpaths: arrows, fill: attributes.stroke!, stroke: null, fillRule: 'nonzero' });
  return items;
}

function variableWidthItems(doc: DocumentView, node: Node): StyledItem[] {
  const { subpaths, arrows } = strokeSubpathsOf(doc, node);
  const { dash, offset } = dashPatternOf(node) ?? {};
  const attributes = { ...placedAttributes(doc, node), dashOffset: offset };
  return variableWidthOutline(subpaths, attributes, { arrows, dash });
}

/**
 * Returns the outlines that a stroke follows after all path effects, and its arrowheads. Leaves out outlines
 * that effects have painted themselves.
 */
export function strokeSubpathsOf(
  doc: DocumentView,
  node: Node,
): { subpaths: readonly Subpath[]; arrows: Subpath[] } {
  const subpaths = effectSubpaths(doc, node).filter(({ paint }) => (paint?.stroke ?? 'stroke') === 'stroke');
  const [first] = subpaths;
  if (node.type !== 'path' || subpaths.length !== 1 || first.closed || !(node.arrowStart || node.arrowEnd))
    return { subpaths, arrows: [] };
  const bent: PathNode = { ...node, anchors: first.anchors };
  const { start, end } = arrowheadInsets(bent);
  const anchors = start || end ? trimPathEnds(first.anchors, start, end) : first.anchors;
  return { subpaths: [{ anchors, closed: false }], arrows: nodeArrowheadPaths(bent) };
}

/**
 * Returns the stroke attributes with absolute gradient coordinates. The gradient then spans the whole path,
 * however many pieces are painted.
 */
function placedAttributes(doc: DocumentView, node: Node): StrokeAttributes {
  const attributes = strokeAttributes(node);
  const { stroke } = attributes;
  const bounds = isGradientPaint(stroke) && geometricBounds(doc, node);
  return bounds ? { ...attributes, stroke: absoluteGradient(stroke, bounds) } : attributes;
}

const NO_STROKE = { stroke: null, strokeWidth: 0, arrowStart: null, arrowEnd: null } as const;

function keepFill(doc: DocumentView, node: Node, extra: Map<string, Node>): string[] {
  const fill = brushFillCopy(doc, node);
  return fill ? [keep(extra, fill)] : [];
}

/** Returns a copy without the stroke, or null if it has no fill and no paint from effects. */
function brushFillCopy(doc: DocumentView, node: Node): Node | null {
  const isPainted = node.fill || effectSubpaths(doc, node).some(({ paint }) => paint);
  return isPainted ? copyWithout(node, NO_STROKE) : null;
}

/** Returns a copy with a plain stroke, for missing brushes. */
const plainStroke = (node: Node) => copyWithout(node, { fill: null });

/** Copies a node as a part of itself. Opacity, blend mode and effects stay with the original. */
function copyWithout(node: Node, changes: Partial<PathNode>): Node {
  const { brush: _, widthProfile: __, brushPressure: ___, ...plain } = node;
  return {
    ...plain,
    ...changes,
    id: newVirtualId(node.id),
    source: node.source ?? node.id,
    opacity: 1,
    blendMode: 'normal',
    opacityMask: undefined,
    effects: pathEffectsOf(node),
  } as Node;
}

function pathEffectsOf({ effects = [] }: Node): Effect[] {
  return effects.filter(effect => hasPathEffectType(effect.type));
}

const PLAIN_MEMBER = { type: 'path', name: '', hidden: false, locked: false } as const;

const isWhite = (paint: Paint | null | undefined): boolean =>
  paint?.type === 'solid' && paint.color === '#ffffff';

/**
 * Stores nodes for the painted outlines of a stroke and returns their ids. They overprint like the stroke,
 * except for white details, which would disappear.
 */
function styledItemsToNodes(items: readonly StyledItem[], node: Node, extra: Map<string, Node>): string[] {
  const source = node.source ?? node.id;
  const inks = node.overprintStroke && { overprintFill: true, overprintStroke: true };
  const isDetail = ({ fill, stroke }: StyledItem) => isWhite(fill ?? stroke) && !isWhite(node.stroke);
  return items.map(item => {
    const { subpaths, fillRule = 'nonzero', ...painted } = item;
    const style = { ...painted, ...(!isDetail(item) && inks) };
    const id = newVirtualId(source);
    if (subpaths.length === 1) {
      const [{ anchors, closed }] = subpaths;
      return keep(extra, createPath(anchors, closed, style, { id, source }));
    }
    const members = subpaths.map(({ anchors, closed }) =>
      keep(extra, { ...PLAIN_MEMBER, id: newVirtualId(source), parent: id, anchors, closed, source } as Node),
    );
    return keep(extra, createCompound(members, style, { id, source, fillRule }));
  });
}

/**
 * Replaces a node with the artwork of its stroke, without a group for a single piece. Returns the node itself
 * if its stroke paints nothing.
 */
export function expandBrushStroke(doc: Document, node: Node): Node {
  const subtree = expandLiveToNodes(doc, node);
  const [group, ...parts] = subtree.nodes;
  if (!group.children?.length) return node;
  if (group.children.length !== 1) return replaceNode(doc, node, subtree);
  const { id: _, type: __, children: ___, clip: ____, ...look } = group as typeof group & { clip?: boolean };
  const nodes = parts.map(part => {
    if (part.id !== group.children![0]) return part;
    const opacity = (group.opacity ?? 1) * (part.opacity ?? 1);
    return {
      ...part,
      ...look,
      opacity,
      effects: [...(group.effects ?? []), ...(part.effects ?? [])],
    } as Node;
  });
  return replaceNode(doc, node, { root: group.children[0], nodes });
}

function keep(extra: Map<string, Node>, node: Node): string {
  extra.set(node.id, node);
  return node.id;
}
