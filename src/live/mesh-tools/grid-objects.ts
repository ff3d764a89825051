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

/** The properties of a type of objects with editable grids. */
export interface GridKind<N extends Node> {
  /** Used in undo labels, such as "Move Mesh Point". */
  readonly name: string;
  /** Returns whether a node is of this type and its grid can currently be edited. */
  matches(node: Node | null | undefined): node is N;
  /** Returns the visible grid. */
  gridOf(doc: Document, node: N): BareGrid | null;
  /** Prepares an object for changes to its points. Runs inside a transaction. */
  prepare?(doc: Document, id: string): void;
  setPoints(doc: Document, id: string, points: readonly GridPoint[]): void;
  /**
   * Whether Shift slides a single point along its row or column, instead of constraining it to multiples of
   * 45°.
   */
  readonly slides?: boolean;
}

/** A point of a grid, or one of its handles if `dir` is set. */
export interface GridGrip<N extends Node> {
  node: N;
  grid: BareGrid;
  k: number;
  dir?: MeshDirection;
}

/** The selected points by object id, with the object selection that they belong to. */
interface PointSelection {
  selection: VersionedSet<string>;
  version: number;
  points: ReadonlyMap<string, ReadonlySet<number>>;
  /**
   * Number of points in each grid. If it has changed, for example after Undo, the indexes are no longer
   * valid.
   */
  counts: ReadonlyMap<string, number | undefined>;
}

/** Hit distance for points and handles, in screen pixels. */
const HIT_RADIUS = 5;
const NONE: ReadonlySet<number> = new Set();

/** Handles selection and hit testing for objects with editable grids. */
export class GridObjects<N extends Node> {
  readonly kind: GridKind<N>;
  /** Only read this through `selected`, which ignores point selections that are out of date. */
  private readonly selections = new WeakMap<Editor, PointSelection>();

  constructor(kind: GridKind<N>) {
    this.kind = kind;
  }

  /** Returns the selected points by object id. Any change of the object selection clears them. */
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

  /** Returns the selected points of an object. */
  selectedOf(editor: Editor, id: string): ReadonlySet<number> {
    return this.selected(editor).get(id) ?? NONE;
  }

  /** Selects an object with some of its points. `add` and `toggle` keep the current selection. */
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

  /** Moves the selected points and returns the ids of their objects. Must run inside a transaction. */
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

  /** Deselects all points but keeps their objects selected. */
  forget(editor: Editor): void {
    if (this.selected(editor).size) this.store(editor, new Map());
  }

  /** Returns the selected objects that can be edited, plus `extra`. */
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

  /** Returns the object at a document position. */
  at(editor: Editor, x: number, y: number): N | null {
    const hit = hitTestDocument(editor.doc, x, y, hitTolerance(editor, 2), {
      outline: editor.viewOptions.mode === 'outline',
      filter: ({ id }) => editor.inIsolation(id),
    });
    return this.kind.matches(hit) ? hit : null;
  }

  /** Returns the pressed point or handle. Handles of selected points are above all points. */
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
