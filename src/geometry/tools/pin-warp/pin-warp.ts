import { geometricBounds } from '../../../core/bounds/node-bounds';
import { unionRect } from '../../../core/bounds/rects';
import type { Node, PathNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { applyLiveCorners } from '../../../core/geometry/corners';
import { isSmoothAnchor } from '../../../core/geometry/curves';
import type { Anchor, Point, Rect } from '../../../core/geometry/types';
import { liveGeneratorOf } from '../../../core/live/live-kinds';
import { hitTestDocument } from '../../../editing/gestures/hit-test';
import { reshapePath } from '../../../editing/gestures/reshape-path';
import { mergeAnchorsAfterStroke } from '../../../engines/geometry/merge-anchors';
import { subdivideForWarp } from '../../../engines/geometry/subdivide';
import { alignHandles } from '../align-handles';
import {
  type Deformation,
  deformPoints,
  invertDeformation,
  type Pin,
  type PinConstraint,
  pinConstraints,
  rigidMlsDeformation,
} from './rigid-deformation';

/** Where the first three pins go along the longer side of the artwork, and where across it may be something to pin. */
const ALONG = [0.15, 0.5, 0.85];
const ACROSS = [0.5, 0.35, 0.65, 0.2, 0.8];

/** A path as it was when the warp began. */
interface FlatPath {
  record: PathNode;
  /** The same outline in pieces that are short enough to bend, three points each: anchor, in-handle, out-handle. */
  points: Float64Array;
  bent: Float64Array;
  /** For each anchor whether the outline runs on there without a bend, as it does when it is warped. */
  smooth: boolean[];
  /** What the warp has made of it last. */
  anchors: Anchor[];
}

/** Artwork that is bent like a sheet of rubber, and the pins that hold it. */
export class PinWarp {
  readonly bounds: Rect;
  readonly pins: Pin[];
  /** Indexes of pins. */
  selected = new Set<number>();
  private readonly editor: Editor;
  private readonly paths: FlatPath[];
  /** The length of the artwork from corner to corner. */
  private readonly size: number;

  constructor(editor: Editor, paths: readonly PathNode[]) {
    const { doc } = editor;
    this.editor = editor;
    this.bounds = paths.reduce<Rect | null>(
      (union, path) => unionRect(union, geometricBounds(doc, path)),
      null,
    )!;
    this.size = Math.hypot(this.bounds.w, this.bounds.h) || 1;
    this.paths = paths.map(record => {
      const anchors = applyLiveCorners(record.anchors, record.closed);
      const pieces = subdivideForWarp(anchors, record.closed, this.size / 30);
      const points = coordinates(pieces);
      const bent = new Float64Array(points.length);
      return {
        record,
        points,
        bent,
        smooth: pieces.map(piece => isSmoothAnchor(piece)),
        anchors: record.anchors,
      };
    });
    this.pins = this.firstPins();
  }

  get deformation(): Deformation {
    return rigidMlsDeformation(this.constraints);
  }

  /** Sticks a pin into the bent sheet, which stays as it is. */
  addPin({ x, y }: Point): void {
    const p = invertDeformation(this.deformation, x, y);
    this.selected = new Set([this.pins.push({ p, q: { x, y }, angle: 0 }) - 1]);
  }

  /** Selects a pin beside the others, or no longer. */
  toggle(index: number): void {
    if (!this.selected.delete(index)) this.selected.add(index);
  }

  removePins(indexes: ReadonlySet<number>): void {
    const kept = this.pins.filter((_, i) => !indexes.has(i));
    this.pins.splice(0, this.pins.length, ...kept);
    this.selected.clear();
  }

  /** Whether nobody else has changed the outlines meanwhile. */
  isCurrent(): boolean {
    return this.present().every(({ flat, path }) => path.anchors === flat.anchors);
  }

  /** Bends the artwork as the pins are now, inside a transaction. */
  apply(): void {
    const { constraints } = this;
    for (const { flat, path } of this.present()) {
      flat.anchors = anchorsFrom(deformPoints(constraints, flat.points, flat.bent), flat.smooth);
      reshapePath(this.editor.doc, path, flat.anchors);
    }
  }

  /** Takes the outlines as they are now for its own work. */
  follow(): void {
    for (const { flat, path } of this.present()) flat.anchors = path.anchors;
  }

  /** Takes out the anchors that the bent outlines don't need; `step` is the undo step that this belongs to. */
  tidy(step: string): void {
    const { doc } = this.editor;
    const tolerance = Math.max(0.05, this.size / 4000);
    const tidied = this.bent().flatMap(({ path }) => {
      const anchors = mergeAnchorsAfterStroke(path.anchors, path.closed, tolerance);
      return anchors === path.anchors ? [] : { path, anchors };
    });
    if (!tidied.length) return;
    doc.continueStep(step, 'Pin Warp');
    const change = () => {
      for (const { path, anchors } of tidied) reshapePath(doc, path, anchors);
    };
    doc.transact('Pin Warp', change, { coalesce: step });
  }

  /** Gives all paths the outlines back that they had when the warp began. */
  restore(): void {
    const { doc } = this.editor;
    const bent = this.bent();
    if (!bent.length) return;
    doc.transact('Cancel Pin Warp', () => {
      for (const { record } of bent.map(({ flat }) => flat))
        doc.update(record.id, { anchors: record.anchors, shape: record.shape });
    });
  }

  get constraints(): PinConstraint[] {
    return pinConstraints(this.pins, this.size * 0.08);
  }

  /** The paths that the document still has, as they are now. */
  private present(): { flat: FlatPath; path: PathNode }[] {
    return this.paths.flatMap(flat => {
      const path = this.editor.doc.get(flat.record.id);
      return path?.type === 'path' ? { flat, path } : [];
    });
  }

  /** Those that the warp has changed. */
  private bent(): { flat: FlatPath; path: PathNode }[] {
    return this.present().filter(({ flat, path }) => path.anchors !== flat.record.anchors);
  }

  private firstPins(): Pin[] {
    const { x, y, w, h } = this.bounds;
    const at = (along: number, across: number): Point =>
      w >= h ? { x: x + along * w, y: y + across * h } : { x: x + across * w, y: y + along * h };
    return ALONG.map(along => {
      const places = ACROSS.map(across => at(along, across));
      const p = places.find(place => this.isOnArtwork(place)) ?? places[0];
      return { p, q: p, angle: 0 };
    });
  }

  private isOnArtwork({ x, y }: Point): boolean {
    const { doc } = this.editor;
    const own = new Set(
      this.paths.flatMap(({ record }) => {
        const parent = doc.parentOf(record.id);
        return parent?.type === 'compound' ? [record.id, parent.id] : [record.id];
      }),
    );
    return !!hitTestDocument(doc, x, y, 0.5, { filter: ({ id }) => own.has(id) });
  }
}

/** The paths under the selection that a warp bends; a selected layer has none. */
export function pinWarpTargets(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths: PathNode[] = [];
  const visit = (node: Node | undefined): void => {
    if (!node || node.hidden || node.locked || node.type === 'layer') return;
    if (node.type === 'path') paths.push(node);
    else if (!liveGeneratorOf(node)?.ownSpace) for (const id of node.children ?? []) visit(doc.get(id));
  };
  for (const id of editor.topSelection()) if (!doc.isLocked(id)) visit(doc.get(id));
  return paths;
}

function coordinates(anchors: readonly Anchor[]): Float64Array {
  const points = new Float64Array(6 * anchors.length);
  let k = 0;
  for (const { x, y, ix, iy, ox, oy } of anchors) {
    points[k++] = x;
    points[k++] = y;
    points[k++] = ix;
    points[k++] = iy;
    points[k++] = ox;
    points[k++] = oy;
  }
  return points;
}

function anchorsFrom(points: Float64Array, smooth: readonly boolean[]): Anchor[] {
  const anchors: Anchor[] = new Array(points.length / 6);
  for (let i = 0, k = 0; i < anchors.length; i++, k += 6) {
    const anchor = {
      x: points[k],
      y: points[k + 1],
      ix: points[k + 2],
      iy: points[k + 3],
      ox: points[k + 4],
      oy: points[k + 5],
    };
    if (smooth[i]) alignHandles(anchor, anchor.ox - anchor.ix, anchor.oy - anchor.iy);
    anchors[i] = anchor;
  }
  return anchors;
}
