import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import type { Subpath } from '../../core/geometry/types';
import { isPathOrCompound } from '../../core/live/appearance';
import { generateLive } from '../../core/live/generate-live';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { clearPathEffectCaches } from '../../core/live/path-effects';
import { drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { isOpaquePaint } from '../../core/render/paint-style';
import { isOutsideStroke } from '../../core/render/stroke-path';
import { isGradientPaint } from '../model/gradient';
import { drawStrokeGradient } from './draw-stroke-gradient';
import {
  type ColoredPiece,
  gradientArrowheads,
  gradientBands,
  strokedSubpaths,
} from './stroke-gradient-pieces';

/** Draws the fill, and the stroke as many small pieces in one colour each. */
export function drawStrokeGradientNode(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): void {
  const { items, vdoc } = generateLive(doc, node);
  const drawFill = () => node.fill && drawNode(context, vdoc ?? doc, items[0], options);
  const underFill = isOutsideStroke(node) && isOpaquePaint(node.fill);
  if (!underFill) drawFill();
  drawStrokeGradient(context, doc, node, underFill);
  if (underFill) drawFill();
}

/** The same as vector artwork, for clicks, files and Expand: the pieces in a group that the stroke's outline clips. */
export function generateStrokeGradient(doc: DocumentView, node: Node): GeneratedArtwork {
  const { stroke } = node;
  if (!isPathOrCompound(node) || !isGradientPaint(stroke)) return { items: [] };
  const extra = new Map<string, Node>();
  const add = (record: object): string => {
    const id = newVirtualId(node.id);
    const base = { ...DEFAULT_STYLE, stroke: null, strokeWidth: 0, name: '', hidden: false, locked: false };
    extra.set(id, { ...base, source: node.id, ...record, id } as Node);
    return id;
  };
  const addPiece = ({ subpath, color, opacity }: ColoredPiece): string =>
    add({ type: 'path', ...subpath, fill: { type: 'solid', color, ...(opacity < 1 && { opacity }) } });

  const items = node.fill ? [add(fillOnly(node))] : [];
  const outline = strokeOutline?.(node, strokedSubpaths(doc, node));
  if (!strokeOutline) void loadOutlines();
  // In one opacity, all pieces together are translucent instead of each: they may overlap without showing it.
  const opacities = new Set(stroke.stops.map(({ opacity = 1 }) => opacity));
  const [opacity] = opacities.size === 1 ? opacities : [1];
  const bands = gradientBands(doc, node, { bleed: outline && 0.5, overlap: opacities.size === 1 });
  const children = bands.map(band => addPiece(opacities.size === 1 ? { ...band, opacity: 1 } : band));
  if (outline) children.push(addOutline(add, outline));
  items.push(add({ type: 'group', children, clip: !!outline, fill: undefined, opacity }));
  items.push(...gradientArrowheads(node).map(addPiece));
  return { items, extra };
}

function addOutline(add: (record: object) => string, outline: readonly Subpath[]): string {
  const members = outline.map(subpath => add({ type: 'path', ...subpath }));
  return add({ type: 'compound', children: members, fillRule: 'nonzero', fill: null });
}

/** The object without its stroke, but in the shape that its path effects give it. */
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

/** Set once the geometry engine has come, which only those need who have such a stroke. */
let strokeOutline: typeof import('./stroke-outline').strokeOutline | null = null;
let loading = false;

async function loadOutlines(): Promise<void> {
  if (loading) return;
  loading = true;
  try {
    const outlines = await import('./stroke-outline');
    await outlines.prepareOutlines();
    strokeOutline = outlines.strokeOutline;
    clearPathEffectCaches();
  } catch {
    // The pieces are shown as they are; the next object asks again.
    loading = false;
  }
}
