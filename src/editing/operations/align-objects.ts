import { idsBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { editablePath } from '../../engines/type/layout/editable-path';
import { offsetAnchor } from '../gestures/anchor-handles';
import { reshapePath } from '../gestures/reshape-path';
import { partlySelectedPaths } from '../gestures/selected-points';
import { movingOptions } from './move-selection';

/** A line of an object's bounds that others are brought into line with. */
export type AlignEdge = 'left' | 'hcenter' | 'right' | 'top' | 'vcenter' | 'bottom';

/** What is spread evenly: the objects' lines, or the room between the objects. */
export type DistributeMode = AlignEdge | 'hspace' | 'vspace';

export interface AlignOptions {
  /** What the objects align to: with `selection` one object alone aligns to the artboard. */
  to?: 'selection' | 'artboard' | 'key';
  /** The selected object that stays where it is. */
  key?: string | null;
  /** Strokes and effects count. */
  previewBounds?: boolean;
}

export interface DistributeOptions extends AlignOptions {
  /** The room between objects, in points; without it they keep their extent. */
  spacing?: number | null;
}

/** On which axis a line lies, and where between the two sides of the bounds. */
const LINES: Record<AlignEdge, { axis: 'x' | 'y'; at: number }> = {
  left: { axis: 'x', at: 0 },
  hcenter: { axis: 'x', at: 0.5 },
  right: { axis: 'x', at: 1 },
  top: { axis: 'y', at: 0 },
  vcenter: { axis: 'y', at: 0.5 },
  bottom: { axis: 'y', at: 1 },
};

const SIZES = { x: 'w', y: 'h' } as const;

/** What is brought into line: an object, or a selected point of a path. */
interface Part {
  id: string;
  /** Of the point. */
  index?: number;
  bounds: Rect;
}

/** How many objects and single points are brought into line. */
export function alignedCount(editor: Editor): number {
  const points = partlySelectedPaths(editor).map(({ id }) => editor.selectedAnchors(id).size);
  return editor.topSelection().length - points.length + points.reduce((sum, size) => sum + size, 0);
}

/** Moves the selected objects and points so that one line of their bounds agrees. */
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

/** Spreads the selected objects evenly between the outermost two, or at fixed distances. */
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
  if (row.length < 2) return;
  const places = spaces ? spacedPlaces(row, spacing, key) : evenPlaces(row);
  editor.doc.transact('Distribute', () =>
    moveAlong(
      editor,
      axis,
      row.map(({ part, from }, i) => [part, places[i] - from]),
    ),
  );
}

/** What stands in the row that is being distributed: where it starts on the axis, and how much room it takes. */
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

function selectedParts(editor: Editor, previewBounds = false): Part[] {
  const partial = partlySelectedPaths(editor);
  const apart = new Set(partial.map(({ id }) => id));
  const objects = editor.topSelection().flatMap((id): Part[] => {
    const bounds = apart.has(id) ? null : idsBounds(editor.doc, [id], previewBounds);
    return bounds ? [{ id, bounds }] : [];
  });
  const points = partial.flatMap(({ id, anchors }) =>
    Array.from(editor.selectedAnchors(id), (index): Part => {
      const { x, y } = anchors[index];
      return { id, index, bounds: { x, y, w: 0, h: 0 } };
    }),
  );
  return [...objects, ...points];
}

function moveAlong(editor: Editor, axis: 'x' | 'y', moves: readonly (readonly [Part, number])[]): void {
  const { doc } = editor;
  const step = (distance: number): [number, number] => (axis === 'x' ? [distance, 0] : [0, distance]);
  const ofPaths = new Map<string, Map<number, number>>();
  for (const [{ id, index }, distance] of moves) {
    if (Math.abs(distance) < 1e-9) continue;
    if (index === undefined)
      transformNodes(doc, [id], translateMatrix(...step(distance)), movingOptions(editor));
    else ofPaths.set(id, (ofPaths.get(id) ?? new Map<number, number>()).set(index, distance));
  }
  for (const [id, distances] of ofPaths) {
    const path = editablePath(doc.get(id))!;
    reshapePath(
      doc,
      path,
      path.anchors.map((anchor, i) => offsetAnchor(anchor, ...step(distances.get(i) ?? 0))),
    );
  }
}
