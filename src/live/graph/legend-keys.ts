import { copySubtrees } from '../../core/document/copy-subtrees';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node, PathNode } from '../../core/document/node';
import { transformAnchors } from '../../core/geometry/curves';
import { identityMatrix } from '../../core/geometry/matrix';
import type { Anchor, Rect } from '../../core/geometry/types';
import { expandLiveToNodes } from '../../core/live/expand-live';
import { sampleGraphData } from './graph-data';
import { graphLayout } from './graph-layout';
import { GRAPH_PALETTE, type GraphNode, type GraphRecord, type GraphType, isGraph } from './graph-record';
import { rectAnchors } from './graph-shapes';

/** The optional settings of a new graph. */
export interface NewGraph extends Pick<GraphRecord, 'data' | 'decimal' | 'options'> {
  type?: GraphType;
  index?: number;
}

/** Creates a graph whose plot area fills a rectangle, and returns its id. Must run inside a transaction. */
export function createGraph(
  doc: Document,
  parentId: string,
  { x, y, w, h }: Rect,
  { type = 'column', data = sampleGraphData(type), decimal, options = {}, index }: NewGraph = {},
): string {
  const frame = { w: Math.max(1, w), h: Math.max(1, h) };
  const live: GraphRecord = {
    kind: 'graph',
    type,
    data,
    options,
    frame,
    matrix: [1, 0, 0, 1, x, y],
    ...(decimal && { decimal }),
  };
  const { id } = doc.insert(createGroup([], { live }), parentId, index);
  syncGraphKeys(doc, id);
  return id;
}

/** Changes fields of a graph record. Must run inside a transaction. */
export function updateGraph(doc: Document, id: string, patch: Partial<GraphRecord>): void {
  const graph = doc.get(id);
  if (!isGraph(graph)) return;
  doc.update(id, { live: { ...graph.live, ...patch } });
  syncGraphKeys(doc, id);
}

/** Returns the legend keys by series number. In old files, the position among siblings is the number. */
export function legendKeys(doc: DocumentView, graph: Node): Map<number, PathNode> {
  const keys = new Map<number, PathNode>();
  childRecords(doc, graph).forEach((child, place) => {
    if (child.type !== 'path' || child.graphKey === undefined) return;
    const series = child.graphKey === true ? place : child.graphKey;
    if (!keys.has(series)) keys.set(series, child);
  });
  return keys;
}

/**
 * Adds missing legend keys, updates the names and positions of others, and removes those of series that are
 * gone. Never changes the style of a key.
 */
export function syncGraphKeys(doc: Document, id: string): void {
  const graph = doc.get(id);
  if (!isGraph(graph)) return;
  const { data, keys: rects } = graphLayout(graph.live);
  const present = legendKeys(doc, graph);
  data.series.forEach((series, i) => {
    const name = series.name || `Series ${i + 1}`;
    const anchors = transformAnchors(rectAnchors(rects[i]), graph.live.matrix ?? identityMatrix());
    const key = present.get(i);
    if (!key) {
      const fill = { type: 'solid', color: GRAPH_PALETTE[i % GRAPH_PALETTE.length] } as const;
      const style = { fill, stroke: null, strokeWidth: 0 };
      doc.insert(createPath(anchors, true, style, { name, graphKey: i }), id, i);
    } else if (key.name !== name || key.graphKey !== i || !isSamePlace(key.anchors, anchors))
      doc.update(key.id, { name, anchors, graphKey: i, shape: undefined });
  });
  for (const [series, key] of present) if (series >= data.series.length) doc.remove(key.id);
}

function isSamePlace(a: readonly Anchor[], b: readonly Anchor[]): boolean {
  const isNear = (p: number, q: number) => Math.abs(p - q) <= 1e-6;
  return (
    a.length === b.length && a.every((anchor, i) => isNear(anchor.x, b[i].x) && isNear(anchor.y, b[i].y))
  );
}

/** Keeps legend keys that are deleted without their graph: their series still has data and needs a style. */
export function keepLegendKeys(
  doc: Document,
  leaving: readonly string[],
  keep: (id: string) => unknown,
): void {
  for (const id of leaving) {
    const key = doc.get(id);
    const graph = key?.graphKey === undefined ? undefined : doc.get(key.parent!);
    if (!isGraph(graph) || leaving.includes(graph.id)) continue;
    const count = graphLayout(graph.live).data.series.length;
    if ([...legendKeys(doc, graph)].some(([series, each]) => each.id === id && series < count)) keep(id);
  }
}

/** Replaces the legend keys of a graph with its expanded artwork. Used when the group is dissolved. */
export function releaseGraph(doc: Document, graph: GraphNode): void {
  const [{ node: artwork, descendants }] = copySubtrees([expandLiveToNodes(doc, graph)]);
  doc.update(graph.id, { live: undefined });
  doc.removeAll(graph.children);
  doc.insert(artwork, graph.id, 0, descendants);
  doc.moveAll(artwork.children ?? [], graph.id);
  doc.remove(artwork.id);
}
