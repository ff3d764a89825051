import { isPathOrCompound } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, OpacityMask } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import { identityMatrix } from '../../core/geometry/matrix';
import type { Subpath } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { isOpaquePaint } from '../../core/render/paint-style';
import { isOutsideStroke } from '../../core/render/stroke-path';
import { rgbToHex } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { drawStrokeGradient, type VaryingStroke } from './draw-stroke-gradient';
import {
  type ColoredPiece,
  gradientArrowheads,
  gradientBands,
  strokedSubpaths,
  varyingBands,
} from './stroke-gradient-pieces';
import { strokeOutline } from './stroke-outline';

/** Draws the fill and the stroke gradient of a node. */
export function drawStrokeGradientNode(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): void {
  const { items, vdoc } = generateLive(doc, node);
  const drawFill = () => node.fill && drawNode(context, vdoc, items[0], options);
  const underFill = isOutsideStroke(node) && isOpaquePaint(node.fill);
  if (!underFill) drawFill();
  drawStrokeGradient(context, doc, node, underFill);
  if (underFill) drawFill();
}

/**
 * Returns the stroke gradient as vector artwork for hit testing, exports and Expand: colored pieces in a
 * group that is clipped by the stroke's outline.
 */
export function generateStrokeGradient(doc: DocumentView, node: Node): GeneratedArtwork {
  if (!isPathOrCompound(node) || !isGradientPaint(node.stroke)) return { items: [] };
  const extra = new Map<string, Node>();
  const fill = node.fill ? generated(node, fillOnly(node)) : null;
  if (fill) extra.set(fill.id, fill);
  const outline = strokeOutline(node, strokedSubpaths(doc, node));
  const bands = gradientBands(doc, node, { bleed: outline ? BLEED : 0, overlap: true });
  return { items: [...(fill ? [fill.id] : []), ...addBands(doc, node, bands, outline, extra)], extra };
}

/** How far the pieces extend beyond the clipping outline, in points. */
const BLEED = 0.5;

/** Adds the pieces of a variable-width stroke. */
export function addVaryingBands(
  doc: DocumentView,
  node: Node,
  stroke: VaryingStroke,
  extra: Map<string, Node>,
): string[] {
  return addBands(
    doc,
    node,
    varyingBands(node, stroke, { bleed: BLEED, overlap: true }),
    stroke.outline,
    extra,
  );
}

/**
 * Adds the pieces as a group. Neighboring pieces overlap, so they are opaque and the group has the
 * transparency.
 */
function addBands(
  doc: DocumentView,
  node: Node,
  bands: readonly ColoredPiece[],
  outline: readonly Subpath[] | null,
  extra: Map<string, Node>,
): string[] {
  const add: AddRecord = record => {
    const made = generated(node, record);
    extra.set(made.id, made);
    return made.id;
  };
  const inks = { overprintFill: node.overprintStroke };
  const arrowheads = () =>
    gradientArrowheads(doc, node).map(head => addPiece(add, head, { ...inks, opacity: head.opacity }));
  // The dashes may not leave any part of the line.
  if (outline && !outline.length) return arrowheads();
  const children = bands.map(piece => addPiece(add, piece, inks));
  if (outline) children.push(addCompound(add, outline, { fill: null }));
  const opacities = new Set(bands.map(band => band.opacity));
  const look = opacities.size > 1 ? { opacityMask: fadingMask(node, bands) } : { opacity: [...opacities][0] };
  return [add({ type: 'group', children, clip: !!outline, fill: undefined, ...look }), ...arrowheads()];
}

type AddRecord = (record: object) => string;

function generated(source: Node, record: object): Node {
  const base = { ...DEFAULT_STYLE, stroke: null, strokeWidth: 0, name: '', hidden: false, locked: false };
  return { ...base, source: source.id, ...record, id: newVirtualId(source.id) } as Node;
}

function addPiece(add: AddRecord, { subpaths, color }: ColoredPiece, more: object = {}): string {
  const style = { fill: { type: 'solid', color }, ...more };
  return subpaths.length === 1
    ? add({ type: 'path', ...subpaths[0], ...style })
    : addCompound(add, subpaths, style);
}

function addCompound(add: AddRecord, subpaths: readonly Subpath[], style: object): string {
  const members = subpaths.map(subpath => add({ type: 'path', ...subpath }));
  return add({ type: 'compound', children: members, fillRule: 'nonzero', ...style });
}

/** Returns an opacity mask with the opacity of each piece, so that overlaps don't show. */
function fadingMask(node: Node, bands: readonly ColoredPiece[]): OpacityMask {
  const pieces = bands.map(({ subpaths: [band], opacity }) => {
    const light = 255 * opacity;
    const color = rgbToHex({ r: light, g: light, b: light });
    return generated(node, { type: 'path', ...band, fill: { type: 'solid', color } });
  });
  const children = pieces.map(({ id }) => id);
  const group = generated(node, { type: 'group', children, clip: false, fill: undefined });
  const nodes = [group, ...pieces.map(piece => ({ ...piece, parent: group.id }) as Node)];
  return { art: { root: group.id, nodes }, transform: identityMatrix(), clip: true };
}

/** Returns the node without its stroke, keeping its path effects. */
function fillOnly(node: Node): object {
  return {
    ...node,
    stroke: null,
    strokeWidth: 0,
    opacity: 1,
    blendMode: 'normal',
    opacityMask: undefined,
    effects: (node.effects ?? []).filter(effect => hasPathEffectType(effect.type)),
    arrowStart: null,
    arrowEnd: null,
  };
}
