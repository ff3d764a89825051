import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { VersionedSet } from '../../core/document/versioned';
import type { Editor, SelectOptions } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { reachOf } from '../../editing/gestures/gesture';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { hitMeshHandle, hitMeshPoint } from '../../engines/mesh/mesh-hits';
import {
  type BareGrid,
  type GridPoint,
  type MeshDirection,
  translateMeshPoint,
} from '../../engines/mesh/mesh-node';

/** What sets one kind of objects with grids apart from others. */
export interface GridKind<N extends Node> {
  /** In undo texts, such as "Move Mesh Point". */
  readonly name: string;
  /** Whether a node is of the kind and its grid can be edited just now. */
  matches(node: Node | null | undefined): node is N;
  /** The grid that people see and take hold of. */
  gridOf(doc: Document, node: N): BareGrid | null;
  /** Readies an object inside a transaction that is about to change its points. */
  prepare?(doc: Document, id: string): void;
  setPoints(doc: Document, id: string, points: readonly GridPoint[]): void;
  /** Whether Shift slides a single point along its row or column, and doesn't lead it in one of eight directions. */
  readonly slides?: boolean;
}

/** A point of a grid, or with `dir` one of its handles. */
export interface GridGrip<N extends Node> {
  node: N;
  grid: BareGrid;
  k: number;
  dir?: MeshDirection;
}

/** The selected points by object, and the selection of objects that they belong to. */
interface PointSelection {
  selection: VersionedSet<string>;
  version: number;
  points: ReadonlyMap<string, ReadonlySet<number>>;
  /** How many points the grids had: with more or fewer, as after Undo, the numbers stand for other ones. */
  counts: ReadonlyMap<string, number | undefined>;
}

/** How near a press has to be to a point or handle, in screen pixels. */
const HIT_RADIUS = 5;
const NONE: ReadonlySet<number> = new Set();

/** Objects whose points lie on a grid that can be edited: which of them are selected, and what of them is pressed. */
export class GridObjects<N extends Node> {
  readonly kind: GridKind<N>;
  /** To be read through `selected`: whatever else selects objects ends a selection of points. */
  private readonly selections = new WeakMap<Editor, PointSelection>();

  constructor(kind: GridKind<N>) {
    this.kind = kind;
  }

  /** The selected points by object. */
  selected(editor: Editor): ReadonlyMap<string, ReadonlySet<number>> {
    const { selection, doc } = editor;
    const stored = this.selections.get(editor);
    const selected = new Map<string, ReadonlySet<number>>();
    if (stored?.selection !== selection || stored.version !== selection.version) return selected;
    for (const [id, indexes] of stored.points) {
      const grid = selection.has(id) ? this.gridOf(doc, id) : null;
      if (grid && grid.points.length === stored.counts.get(id)) selected.set(id, indexes);
    }
    return selected;
  }

  /** The selected points of one object. */
  selectedOf(editor: Editor, id: string): ReadonlySet<number> {
    return this.selected(editor).get(id) ?? NONE;
  }

  /** Selects an object with some of its points, alone or in addition to what is selected. */
  select(
    editor: Editor,
    id: string,
    indexes: Iterable<number>,
    { add = false, toggle = false }: SelectOptions = {},
  ): void {
    const keeps = add || toggle;
    const points = new Map(keeps ? this.selected(editor) : []);
    const chosen = new Set(points.get(id));
    for (const index of indexes) {
      if (toggle && chosen.has(index)) chosen.delete(index);
      else chosen.add(index);
    }
    if (chosen.size) points.set(id, chosen);
    else points.delete(id);
    editor.select([id], { add: keeps });
    this.store(editor, points);
  }

  /** Moves the selected points, inside a transaction, and answers their objects. */
  moveSelected(editor: Editor, dx: number, dy: number): string[] {
    const { doc } = editor;
    const selected = this.selected(editor);
    for (const [id, indexes] of selected) {
      if (doc.isLocked(id)) continue;
      this.kind.prepare?.(doc, id);
      const points = this.gridOf(doc, id)?.points;
      if (!points) continue;
      const moved = points.map((point, k) => (indexes.has(k) ? translateMeshPoint(point, dx, dy) : point));
      this.kind.setPoints(doc, id, moved);
    }
    return [...selected.keys()];
  }

  /** Leaves the objects selected as a whole. */
  forget(editor: Editor): void {
    if (this.selected(editor).size) this.store(editor, new Map());
  }

  /** The selected objects that can be changed, and one more. */
  editable(editor: Editor, extra?: N | null): N[] {
    const { doc } = editor;
    const nodes = editor
      .selectedNodes()
      .filter(this.kind.matches)
      .filter(({ id }) => !doc.isLocked(id) && !doc.isHidden(id));
    return extra && !nodes.includes(extra) ? [...nodes, extra] : nodes;
  }

  gridOf(doc: Document, id: string): BareGrid | null {
    const node = doc.get(id);
    return this.kind.matches(node) ? this.kind.gridOf(doc, node) : null;
  }

  /** The object under a document point. */
  at(editor: Editor, x: number, y: number): N | null {
    const hit = hitTestDocument(editor.doc, x, y, hitTolerance(editor, 2), {
      outline: editor.viewOptions.mode === 'outline',
      filter: ({ id }) => editor.inIsolation(id),
    });
    return this.kind.matches(hit) ? hit : null;
  }

  /** What of these objects is pressed: the handles of selected points lie above all points. */
  gripAt(editor: Editor, event: ToolEvent, nodes: readonly N[]): GridGrip<N> | null {
    const toScreen = (x: number, y: number) => editor.view.toScreen(x, y);
    const reach = reachOf(event, HIT_RADIUS);
    const grids = nodes.flatMap(node => {
      const grid = this.kind.gridOf(editor.doc, node);
      return grid ? { node, grid } : [];
    });
    for (const { node, grid } of grids) {
      const selected = this.selectedOf(editor, node.id);
      const handle = hitMeshHandle(grid, selected, event.sx, event.sy, reach, toScreen);
      if (handle) return { node, grid, ...handle };
    }
    for (const { node, grid } of grids) {
      const k = hitMeshPoint(grid, event.sx, event.sy, reach, toScreen);
      if (k >= 0) return { node, grid, k };
    }
    return null;
  }

  private store(editor: Editor, points: ReadonlyMap<string, ReadonlySet<number>>): void {
    const { selection, doc } = editor;
    const counts = new Map([...points.keys()].map(id => [id, this.gridOf(doc, id)?.points.length]));
    this.selections.set(editor, { selection, version: selection.version, points, counts });
    editor.emit('selection');
  }
}
