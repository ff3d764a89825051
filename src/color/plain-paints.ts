import type { Node } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';

/**
 * The paint fields of nodes. Baked documents have no others. `engines/paint/node-paints.ts` also finds the
 * paints of appearance stacks and features.
 */
const PAINTS = ['fill', 'stroke'] as const;

/**
 * Returns all fills and strokes of a path or text, including those of text ranges. Strokes without width are
 * skipped.
 */
export function paintsOf(node: Node): Paint[] {
  if (node.type === 'path' || node.type === 'compound')
    return [node.fill, node.strokeWidth > 0 ? node.stroke : null].filter(paint => !!paint);
  const styles = [node, ...(node.type === 'text' ? (node.runs ?? []) : [])];
  return styles.flatMap(style => PAINTS.flatMap(key => style[key] ?? []));
}

/**
 * Maps all paints of a path, compound path or text. Returns the changed fields, or null if nothing changes or
 * the node is of another type.
 */
export function mapNodePaints(
  node: Node,
  map: (paint: Paint, which: 'fill' | 'stroke') => Paint | null,
): Partial<Node> | null {
  if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text') return null;
  const patch = mapped(node, map);
  if (node.type !== 'text' || !node.runs?.length) return patch;
  let isChanged = false;
  const runs = node.runs.map(run => {
    const change = mapped(run, map);
    isChanged ||= !!change;
    return change ? { ...run, ...change } : run;
  });
  return isChanged ? ({ ...patch, runs } as Partial<Node>) : patch;
}

function mapped(
  style: { fill?: Paint | null; stroke?: Paint | null },
  map: (paint: Paint, which: 'fill' | 'stroke') => Paint | null,
): { fill?: Paint | null; stroke?: Paint | null } | null {
  const patch: { fill?: Paint | null; stroke?: Paint | null } = {};
  for (const key of PAINTS) {
    const paint = style[key];
    if (!paint) continue;
    const other = map(paint, key);
    if (other !== paint) patch[key] = other;
  }
  return Object.keys(patch).length ? patch : null;
}
