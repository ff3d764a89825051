import { idsBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { editablePath } from '../../engines/type/layout/editable-path';
import { offsetAnchors } from '../gestures/anchor-handles';
import { reshapePath } from '../gestures/reshape-path';
import { movingOptions } from './move-selection';

/** The edge or center line of the bounding boxes to align. */
export type AlignEdge = 'left' | 'hcenter' | 'right' | 'top' | 'vcenter' | 'bottom';

/** What to distribute evenly: an edge or center line of the objects, or the gaps between them. */
export type DistributeMode = AlignEdge | 'hspace' | 'vspace';

export interface AlignOptions {
  /** What to align to. With `selection`, a single object aligns to the artboard. */
  to?: 'selection' | 'artboard' | 'key';
  /** Id of the selected object that stays in place. */
  key?: string | null;
  /** Includes strokes and effects in the bounding boxes. */
  previewBounds?: boolean;
}

export interface DistributeOptions extends AlignOptions {
  /** The gap between objects, in points. By default the objects keep their total extent. */
  spacing?: number | null;
}

/** The axis of each line, and its relative position in the bounding box. */
const LINES: Record<AlignEdge, { axis: 'x' | 'y'; at: number }> = {
  left: { axis: 'x', at: 0 },
  hcenter: { axis: 'x', at: 0.5 },
  right: { axis: 'x', at: 1 },
  top: { axis: 'y', at: 0 },
  vcenter: { axis: 'y', at: 0.5 },
  bottom: { axis: 'y', at: 1 },
};

const SIZES = { x: 'w', y: 'h' } as const;

/** An object or a selected point of a path. */
interface Part {
  id: string;
  /** The index of the anchor, for a point. */
  index?: number;
  bounds: Rect;
}

/** Aligns the selected objects and points by one line of their bounding boxes. */
export function alignObjects(editor: Editor, edge: AlignEdge, options: AlignOptions = {}): void {
  const parts = selectedParts(editor, options.previewBounds);
  const reference = alignmentReference(editor, parts, options);
  if (!reference) return;
  const target = lineOf(reference, edge);
  const others = parts.filter(({ id }) => id !== options.key);
  editor.doc.transact('Align', () =>
    moveAlong(
      editor,
      LINES[edge].axis,
      others.map(part => [part, target - lineOf(part.bounds, edge)]),
    ),
  );
}

/** Distributes the selected objects evenly between the outermost two, or with a fixed gap. */
export function distributeObjects(
  editor: Editor,
  mode: DistributeMode,
  { spacing = null, key = null, previewBounds = false }: DistributeOptions = {},
): void {
  const parts = selectedParts(editor, previewBounds);
  if (parts.length < (spacing === null ? 3 : 2)) return;
  const spaces = mode === 'hspace' || mode === 'vspace';
  const edge = mode === 'hspace' ? 'left' : mode === 'vspace' ? 'top' : mode;
  const { axis } = LINES[edge];
  const row = parts
    .map(part => ({ part, from: lineOf(part.bounds, edge), size: part.bounds[SIZES[axis]] }))
    .sort((a, b) => a.from - b.from);
  const places = spaces ? spacedPlaces(row, spacing, key) : evenPlaces(row);
  editor.doc.transact('Distribute', () =>
    moveAlong(
      editor,
      axis,
      row.map(({ part, from }, i) => [part, places[i] - from]),
    ),
  );
}

/** An object in the distributed row: its position and size on the axis. */
interface Placed {
  part: Part;
  from: number;
  size: number;
}

function evenPlaces(row: readonly Placed[]): number[] {
  const first = row[0].from;
  const step = (row.at(-1)!.from - first) / (row.length - 1);
  return row.map((_, i) => first + i * step);
}

function spacedPlaces(row: readonly Placed[], spacing: number | null, key: string | null): number[] {
  const first = row[0].from;
  const end = row.reduce((most, { from, size }) => Math.max(most, from + size), first);
  const filled = row.reduce((sum, { size }) => sum + size, 0);
  const gap = spacing ?? (end - first - filled) / (row.length - 1);
  let next = first;
  const places = row.map(({ size }) => {
    const place = next;
    next += size + gap;
    return place;
  });
  const held = spacing === null ? -1 : row.findIndex(({ part }) => part.id === key);
  const shift = held < 0 ? 0 : row[held].from - places[held];
  return places.map(place => place + shift);
}

function alignmentReference(
  editor: Editor,
  parts: readonly Part[],
  { to = 'selection', key = null, previewBounds = false }: AlignOptions,
): Rect | null {
  if (!parts.length) return null;
  if (to === 'key' && key) return idsBounds(editor.doc, [key], previewBounds);
  if (to === 'artboard' || parts.length === 1) return editor.artboard();
  return parts.reduce<Rect | null>((union, { bounds }) => unionRect(union, bounds), null);
}

function lineOf(bounds: Rect, edge: AlignEdge): number {
  const { axis, at } = LINES[edge];
  return bounds[axis] + at * bounds[SIZES[axis]];
}

/** Returns the selected objects. Partly selected paths give their selected points instead. */
function selectedParts(editor: Editor, previewBounds = false): Part[] {
  const { doc } = editor;
  return editor.topSelection().flatMap((id): Part[] => {
    if (editor.isPartiallySelected(id)) {
      const { anchors } = editablePath(doc.get(id))!;
      const at = (index: number): Rect => ({ x: anchors[index].x, y: anchors[index].y, w: 0, h: 0 });
      return Array.from(editor.selectedAnchors(id), index => ({ id, index, bounds: at(index) }));
    }
    const bounds = idsBounds(doc, [id], previewBounds);
    return bounds ? [{ id, bounds }] : [];
  });
}

function moveAlong(editor: Editor, axis: 'x' | 'y', moves: readonly (readonly [Part, number])[]): void {
  const { doc } = editor;
  for (const [{ id, index }, distance] of moves) {
    if (Math.abs(distance) < 1e-9) continue;
    const [dx, dy] = axis === 'x' ? [distance, 0] : [0, distance];
    if (index === undefined) transformNodes(doc, [id], translateMatrix(dx, dy), movingOptions(editor));
    else {
      const path = editablePath(doc.get(id))!;
      reshapePath(doc, path, offsetAnchors(path.anchors, new Set([index]), dx, dy));
    }
  }
}
