import { mapInSlices } from '../../base/time-slices';
import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { hasAppearanceStroke } from '../../core/document/appearance';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import { applyLiveCorners } from '../../core/geometry/corners';
import type { Subpath } from '../../core/geometry/types';
import { geomShapeOf, nodeSubpaths, type PathItem } from '../../editing/operations/engine-shapes';
import { handDown } from '../../editing/operations/grouping';
import { type BuiltItem, groupItems, lookOf, nodesFromSubpaths } from '../../editing/operations/results';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import type { App } from '../../shell/app/app';
import { ChosenObjects } from './chosen-objects';
import { dividedLook } from './divided-look';
import { editPaths, hasStroke, placeEach, placementAbove, undoStep } from './edit-paths';
import { expandLooks } from './expand-appearance';

const TOLERANCE = 0.01;
/** The tolerance for thin strokes, as a fraction of their width. */
const TOLERANCE_OF_WIDTH = 0.002;

/** A path with the outline of its stroke. */
interface OutlinedStroke {
  node: PathItem;
  outline: Subpath[];
  arrowheads: Subpath[];
}

/**
 * Replaces the strokes of the selected paths with filled shapes. A path that also has a fill becomes a group
 * of both. Returns false if there was no stroke or if a path was edited meanwhile.
 */
export async function outlineStroke(app: App, step = undoStep('Outline Stroke')): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const chosen = new ChosenObjects(editor);
  const isStroked = (node: Node) => hasStroke(node) || hasAppearanceStroke(node);
  // Brush strokes are already shapes.
  const expanded = await expandLooks(app, editor, step, isStroked, chosen);
  const sources = chosen.paths().filter(hasStroke);
  if (!sources.length) {
    if (!expanded.length) app.notify('Select a path with a stroke.');
    return expanded.length > 0;
  }
  const { doc } = editor;
  const ids = await editPaths(app, editor, {
    ...step,
    chosen,
    sources,
    compute: () => mapInSlices(sources, node => outlineOf(app, doc, node)),
    // Objects without a stroke stay selected too.
    apply: strokes => [...replaceStrokes(doc, strokes), ...chosen.top],
  });
  return !!ids;
}

async function outlineOf(app: App, doc: Document, node: PathItem): Promise<OutlinedStroke> {
  const shape = geomShapeOf(doc, node);
  let drawn: Node = node;
  let arrowheads: Subpath[] = [];
  if (node.type === 'path') {
    // Dashes and arrowheads follow the drawn path, including its live corners.
    drawn = { ...node, anchors: applyLiveCorners(node.anchors, node.closed) };
    if (!node.closed && (node.arrowStart || node.arrowEnd)) {
      const anchors = app.strokeAnchors?.(drawn) ?? drawn.anchors;
      shape.subpaths = anchors.length > 1 ? [{ anchors, closed: false }] : [];
      arrowheads = app.arrowheadPaths?.(drawn) ?? [];
    }
  }
  const params = strokeEngineParams(node, app.dashPattern?.(drawn));
  const [result] = await runGeometry(GeomOp.STROKE, [shape], params, {
    tol: Math.min(TOLERANCE, TOLERANCE_OF_WIDTH * (node.strokeWidth || 1)),
  });
  return { node, outline: result?.subpaths ?? [], arrowheads };
}

/** Replaces the paths with their outlined strokes and returns the ids. Must run inside a transaction. */
function replaceStrokes(doc: Document, strokes: readonly OutlinedStroke[]): string[] {
  const replacements = new Map<string, BuiltItem[]>();
  const besides: string[] = [];
  for (const stroke of strokes) {
    const { node } = stroke;
    const clips = clipsItsGroup(doc, node.id);
    const item = outlinedItem(doc, stroke, clips);
    if (!item) continue;
    if (!clips) {
      replacements.set(node.id, [item]);
      continue;
    }
    // A clipping path keeps clipping. Its outlined stroke goes above the clip group.
    const group = doc.parentOf(node.id)!;
    const { parentId, index } = placementAbove(doc, group);
    doc.update(node.id, { stroke: null, arrowStart: null, arrowEnd: null });
    const { id } = doc.insert(item.node, parentId, index, item.descendants);
    // The stroke keeps the group's opacity, but not its effects, because a shadow would fall on the clipped
    // objects.
    handDown(doc, { ...group, effects: [], textWrap: undefined } as Node, [id]);
    besides.push(id);
  }
  return [...placeEach(doc, replacements, 'instead'), ...besides];
}

/** Returns the replacement for a stroked path: the outlined stroke, or a group of it and the fill. */
function outlinedItem(
  doc: Document,
  { node, outline, arrowheads }: OutlinedStroke,
  strokeOnly: boolean,
): BuiltItem | null {
  const filled: NodePatch = {
    fill: paintsInPlace(doc, node).stroke,
    stroke: null,
    dash: [],
    dashOffset: 0,
    dashAlign: undefined,
    strokeAlign: 'center',
    arrowStart: null,
    arrowEnd: null,
    fillRule: 'nonzero',
    overprintFill: node.overprintStroke,
    overprintStroke: undefined,
  };
  const { whole, part } = dividedLook(node);
  const shapes = [outline, arrowheads].filter(({ length }) => length);
  const hasFill = !!node.fill && !strokeOnly;
  if (shapes.length === 1 && !hasFill) {
    const { graphicStyle, ...look } = lookOf(node);
    return nodesFromSubpaths(shapes[0], {}, { ...look, ...filled });
  }
  const pieces = shapes.flatMap(subpaths => nodesFromSubpaths(subpaths, {}, { ...part, ...filled }) ?? []);
  if (!pieces.length) return null;
  const bare = { ...part, stroke: null, arrowStart: null, arrowEnd: null };
  const fill = hasFill ? nodesFromSubpaths(nodeSubpaths(doc, node), {}, bare) : null;
  return groupItems(fill ? [fill, ...pieces] : pieces, whole);
}
