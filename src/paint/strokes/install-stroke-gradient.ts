import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, PathNode } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import { makeAnchor, subpathLength } from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';
import { hasAppearance, isPathOrCompound } from '../../core/live/appearance';
import { type GeneratedArtwork, registerLiveKind } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { activePathEffects, effectSubpaths, pathEffectState } from '../../core/live/path-effects';
import { arrowheadInsets, nodeArrowheadPaths, trimPathEnds } from '../model/arrowheads';
import { gradientColorAt, isGradientPaint } from '../model/gradient';
import { strokeGradientBands } from '../model/stroke-bands';
import { strokeGradientMode } from '../model/stroke-gradient';

/** Draws gradients that run along or across a stroke, as many small pieces in one colour each. */
export function installStrokeGradient(): void {
  registerLiveKind('strokeGradient', {
    bounds: 'source',
    test: hasStrokeGradient,
    deps: () => [pathEffectState()],
    generate: generateStrokeGradient,
  });
}

/** Brushes and stacks of paints draw strokes in their own way. */
export function hasStrokeGradient(node: Node): boolean {
  return (
    isPathOrCompound(node) &&
    node.strokeWidth > 0 &&
    strokeGradientMode(node.stroke) !== 'within' &&
    !(node as { brush?: unknown }).brush &&
    !hasAppearance(node)
  );
}

function generateStrokeGradient(doc: DocumentView, node: Node): GeneratedArtwork {
  const { stroke } = node;
  if (!isPathOrCompound(node) || !isGradientPaint(stroke)) return { items: [] };
  const items: Node[] = [];
  if (node.fill) items.push(fillOnly(node));
  const piece = (anchors: Anchor[], color: string, opacity: number): void => {
    items.push({
      ...DEFAULT_STYLE,
      id: newVirtualId(node.id),
      source: node.id,
      type: 'path',
      name: '',
      hidden: false,
      locked: false,
      anchors,
      closed: true,
      fill: { type: 'solid', color, ...(opacity < 1 && { opacity }) },
      stroke: null,
      strokeWidth: 0,
    });
  };

  let subpaths = effectSubpaths(doc, node);
  const arrows = nodeArrowheadPaths(node);
  const { start, end } = arrowheadInsets(node);
  if ((start || end) && subpaths.length === 1 && !activePathEffects(node))
    subpaths = [{ ...subpaths[0], anchors: trimPathEnds(subpaths[0].anchors, start, end) }];
  for (const { points, color, opacity } of strokeGradientBands(subpaths, stroke, node))
    piece(
      points.map(({ x, y }) => makeAnchor(x, y)),
      color,
      opacity,
    );
  for (const { anchors } of arrows) {
    const { color, opacity } = gradientColorAt(stroke.stops, arrowPlace(node as PathNode, anchors[0]));
    piece(anchors, color, opacity);
  }
  return { items, extra: new Map(items.map(item => [item.id, item])) };
}

/** The object without its stroke, but in the shape that its path effects give it. */
function fillOnly(node: Node): Node {
  return {
    ...node,
    id: newVirtualId(node.id),
    source: node.id,
    stroke: null,
    strokeWidth: 0,
    opacity: 1,
    blendMode: 'normal',
    effects: (node.effects ?? []).filter(effect => hasPathEffectType(effect.type)),
    arrowStart: null,
    arrowEnd: null,
  } as Node;
}

/** Which colour of the gradient an arrowhead has: that of its end, or the middle one when the gradient runs across. */
function arrowPlace({ anchors, stroke }: PathNode, at: Point): number {
  if (strokeGradientMode(stroke) === 'across') return 0.5;
  const [first, last] = [anchors[0], anchors[anchors.length - 1]];
  const away = ({ x, y }: Point) => Math.hypot(at.x - x, at.y - y);
  return away(first) < away(last) && subpathLength(anchors, false) > 0 ? 0 : 1;
}
