import { appearancePaints, mapAppearancePaints } from '../../core/document/appearance';
import type { Node, NodePatch, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { TextRun } from '../../core/document/text-types';

export type PaintKey = 'fill' | 'stroke';

/** Returns a replacement for a node's paint, or the same record. */
export type PaintChange = (paint: Paint, key: PaintKey) => Paint;

/** A feature that stores paints in its own fields. */
export interface KeptPaints {
  paints(node: Node): readonly (Paint | null)[];
  /** Returns a patch with the changed paints, or null. */
  change(node: Node, change: PaintChange): NodePatch | null;
}

export const keptPaints = new Set<KeptPaints>();

/** Returns the paints that features store in a node. */
export function paintsKeptIn(node: Node): Paint[] {
  return [...keptPaints].flatMap(each => each.paints(node)).filter(paint => !!paint);
}

/**
 * Returns all paints of a node: fill and stroke, those of text ranges and the appearance, and those that
 * features store.
 */
export function nodePaints(node: Node): Paint[] {
  const runs = node.type === 'text' ? (node.runs ?? []).flatMap(run => [run.fill, run.stroke]) : [];
  return [node.fill, node.stroke, ...runs, ...appearancePaints(node), ...paintsKeptIn(node)].filter(
    paint => !!paint,
  );
}

/** Changes the paints of nodes and returns patches. Unchanged nodes have none. */
export function changeNodePaints(nodes: Iterable<Node>, change: PaintChange): Map<string, NodePatch> {
  const patches = new Map<string, NodePatch>();
  for (const node of nodes) {
    const patch = paintPatch(node, change);
    if (patch) patches.set(node.id, patch);
  }
  return patches;
}

function paintPatch(node: Node, change: PaintChange): NodePatch | null {
  let patch: NodePatch | null = null;
  const appearance = node.appearance?.length && mapAppearancePaints(node, change);
  if (appearance) patch = { appearance };
  for (const kept of keptPaints) {
    const own = kept.change(node, change);
    if (own) patch = { ...patch, ...own };
  }
  if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text') return patch;
  const paints = changePaints(node, change);
  if (paints) patch = { ...patch, ...paints };
  const runs = node.type === 'text' && changeRuns(node, change);
  return runs ? { ...patch, runs } : patch;
}

/** Returns the changed paints of a record, or null. */
function changePaints(
  { fill, stroke }: { fill?: Paint | null; stroke?: Paint | null },
  change: PaintChange,
): Partial<Record<PaintKey, Paint>> | null {
  const newFill = fill ? change(fill, 'fill') : fill;
  const newStroke = stroke ? change(stroke, 'stroke') : stroke;
  if (newFill === fill && newStroke === stroke) return null;
  return {
    ...(newFill !== fill && { fill: newFill! }),
    ...(newStroke !== stroke && { stroke: newStroke! }),
  };
}

function changeRuns({ runs = [] }: TextNode, change: PaintChange): TextRun[] | null {
  const changed = runs.map(run => {
    const paints = changePaints(run, change);
    return paints ? { ...run, ...paints } : run;
  });
  return changed.some((run, i) => run !== runs[i]) ? changed : null;
}
