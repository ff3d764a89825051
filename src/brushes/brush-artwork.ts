import { geometricBounds } from '../core/bounds/node-bounds';
import { paintedStrokeOutset } from '../core/bounds/outsets';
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
import { brushSeedHash } from '../engines/brushes/brush-values';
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

/** The fill of a path or compound path, and what the brush makes of its stroke. */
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

/** The same in pieces that can be edited, such as each copy of artwork by itself. */
export function expandedBrushed(doc: DocumentView, node: Node): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const items = brushStrokeItems(doc, node, resolveBrush(doc, node), { drawn: false });
  return { items: [...keepFill(doc, node, extra), ...styledItemsToNodes(items, node, extra)], extra };
}

/** Asked for on every pass. Compound paths change with their members. */
const reaches = new WeakMap<Node, { brush: Brush | null; reach: number }>();

/** How far a stroke is painted beside its path, in points. */
export function brushedReach(doc: DocumentView, node: Node): number {
  const brush = findBrush(doc, node.brush?.id);
  const known = reaches.get(node);
  if (known?.brush === brush) return known.reach;
  const resolved = node.stroke && resolveBrush(doc, node);
  const painted = resolved ? brushReach(resolved, strokeAttributes(node), effectSubpaths(doc, node)) : 0;
  const reach = Math.max(painted, paintedStrokeOutset(node));
  if (node.type === 'path') reaches.set(node, { brush, reach });
  return reach;
}

/** The same for a stroke of varying width; one that isn't centred has all of it on one side. */
export function variableWidthReach(node: Node): number {
  return 2 * paintedStrokeOutset(node) * widthProfileMaxFactor(node.widthProfile);
}

/** The fill, and the stroke as wide as its profile says. */
export function generateVariableWidth(doc: DocumentView, node: Node): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const fill = keepFill(doc, node, extra);
  return { items: [...fill, ...paintVariableWidth(doc, node, variableWidthItems(doc, node), extra)], extra };
}

/** Fills the outlines of a stroke; a gradient that runs along or across it comes in pieces that they clip. */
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

/** Draws a stroke whose gradient runs along or across it; any other is drawn as it was generated. */
export function drawVariableWidth(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): boolean {
  if (strokeGradientMode(node.stroke) === 'within') return false;
  const { items, vdoc } = generateLive(doc, node);
  // The first group holds the pieces of the stroke; the fill comes before it.
  const [first] = items;
  if (first && first.type !== 'group') drawNode(context, vdoc ?? doc, first, options);
  drawStrokeGradient(context, doc, node, false, () =>
    varyingStroke(doc, node, variableWidthItems(doc, node)),
  );
  return true;
}

const TOO_MUCH_PAINT =
  'A stroke is drawn without its brush, since it would make more points than can be drawn. Make the brush larger or its artwork simpler.';

/** What a brush paints along a node, with the arrowheads of its stroke. */
function brushStrokeItems(
  doc: DocumentView,
  node: Node,
  brush: ResolvedBrush | null = resolveBrush(doc, node),
  { drawn = true }: Pick<BrushStrokeOptions, 'drawn'> = {},
): StyledItem[] {
  if (!brush || !node.stroke) return [];
  const { subpaths, arrows } = strokeSubpathsOf(doc, node);
  const attributes = placedAttributes(doc, node);
  const items = generateBrushStroke(subpaths, attributes, brush, {
    seed: node.brush?.seed ?? brushSeedHash(node.source ?? node.id ?? 'brush'),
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
 * The outlines that a stroke follows after all path effects, and its arrowheads. What effects have painted themselves
 * isn't part of the stroke.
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

/** The stroke with a gradient that lies where it would on the whole path, however many pieces are painted with it. */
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

/** The node without its stroke, if anything is left to be drawn: its fill, or what its effects paint. */
function brushFillCopy(doc: DocumentView, node: Node): Node | null {
  const isPainted = node.fill || effectSubpaths(doc, node).some(({ paint }) => paint);
  return isPainted ? copyWithout(node, NO_STROKE) : null;
}

/** The stroke as it is without a brush that is missing. */
const plainStroke = (node: Node) => copyWithout(node, { fill: null });

/** A copy that is drawn as part of the node: what concerns the whole stays with the node itself. */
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
 * Keeps nodes that show the painted outlines of a stroke, which they overprint as, and answers the ids of those on top.
 * White details of a brush cover the rest of it, though: printed over it, they would be lost.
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
 * Puts the artwork of a stroke in the place of its node; a single piece needs no group around it. A path along which
 * nothing is painted stays.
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
