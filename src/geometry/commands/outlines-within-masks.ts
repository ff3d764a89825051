import { isPathOrCompound } from '../../core/document/appearance';
import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { StyledSubpaths } from '../../core/document/styled-outlines';
import { generateLive } from '../../core/live/generate-live';
import { isLiveNode } from '../../core/live/live-kinds';
import { groupSubpathsByPaint } from '../../core/live/path-effects';
import { collectStyledSubpaths, styledSubpathsOf } from '../../core/live/styled-subpaths';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';

/** Outlines with their brush and width profile, which aren't part of a style. */
export interface SeenOutlines extends StyledSubpaths {
  brushed?: Pick<Node, 'brush' | 'brushPressure' | 'widthProfile'>;
}

/**
 * Returns the outlines of everything that a node shows, with their styles, reduced to the area that clipping
 * paths show.
 */
export async function outlinesWithinMasks(
  view: DocumentView,
  node: Node,
  masks: readonly GeomShape[] = [],
): Promise<SeenOutlines[]> {
  if (node.hidden) return [];
  const inside = async (inner: DocumentView, items: readonly Node[], around: readonly GeomShape[]) =>
    (await Promise.all(items.map(item => outlinesWithinMasks(inner, item, around)))).flat();
  if (!isPathOrCompound(node) && isLiveNode(node)) {
    const { items, vdoc } = generateLive(view, node);
    return inside(vdoc, items, masks);
  }
  if (node.type === 'group') {
    const mask = clippingPathId(node);
    const others = node.children.flatMap(id => (id === mask ? [] : (view.get(id) ?? [])));
    return inside(view, others, mask ? [...masks, maskShape(view, mask)] : masks);
  }
  const entries = styledSubpathsOf(view, node).map(entry => ({ ...entry, ...brushedStrokeOf(node) }));
  if (!masks.length) return entries;
  const parts = entries.flatMap(entry => {
    const painted = groupSubpathsByPaint(entry.style, entry.subpaths);
    return painted?.map(part => ({ ...entry, ...part, style: { ...entry.style, ...part.style } })) ?? entry;
  });
  const seen = parts.map(async part => {
    const { style, subpaths, fillRule } = part;
    const shape = { subpaths, filled: !!style.fill, evenodd: fillRule === 'evenodd' };
    const cut = await cutToMasks(shape, masks);
    return cut === shape ? part : { ...part, subpaths: [...cut.subpaths], fillRule: 'nonzero' as const };
  });
  return (await Promise.all(seen)).filter(({ subpaths }) => subpaths.length);
}

function brushedStrokeOf({ brush, brushPressure, widthProfile }: Node): Pick<SeenOutlines, 'brushed'> {
  if (!brush && !widthProfile) return {};
  return { brushed: { ...(brush && { brush, brushPressure }), ...(widthProfile && { widthProfile }) } };
}

/** Returns the area that a clipping object shows. */
export function maskShape(view: DocumentView, id: string): GeomShape {
  const entries = collectStyledSubpaths(view, { children: [id] });
  const evenodd = entries.some(({ fillRule }) => fillRule === 'evenodd');
  return { subpaths: entries.flatMap(({ subpaths }) => subpaths), filled: true, evenodd };
}

/** Intersects a shape with masks. Lines have no area and stay unchanged. */
export async function cutToMasks(shape: GeomShape, masks: readonly GeomShape[]): Promise<GeomShape> {
  const isLine = !shape.filled && shape.subpaths.every(({ closed }) => !closed);
  const cutting = masks.filter(({ subpaths }) => subpaths.length);
  if (isLine || !cutting.length) return shape;
  const [shared] = await runGeometry(GeomOp.INTERSECT, [shape, ...cutting], [], { tol: 0.01 });
  return { ...shape, subpaths: shared?.subpaths ?? [], evenodd: false };
}
