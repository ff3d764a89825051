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

/**
 * The positions of the first three pins along the longer side of the artwork, and the positions across it
 * that are tried until one is on the artwork.
 */
const ALONG = [0.15, 0.5, 0.85];
const ACROSS = [0.5, 0.35, 0.65, 0.2, 0.8];

/** A path at the start of the warp. */
interface FlatPath {
  record: PathNode;
  /**
   * The outline, subdivided into segments short enough to bend. Each anchor has three points: anchor, in
   * handle, out handle.
   */
  points: Float64Array;
  bent: Float64Array;
  /** Whether each anchor is smooth and has to stay so. */
  smooth: boolean[];
  /** The last result of the warp. */
  anchors: Anchor[];
}

/** Artwork that is bent like a rubber sheet, and the pins that hold it. */
export class PinWarp {
  readonly bounds: Rect;
  readonly pins: Pin[];
  /** Indexes of the selected pins. */
  selected = new Set<number>();
  private readonly editor: Editor;
  private readonly paths: FlatPath[];
  /** The diagonal of the artwork's bounding box. */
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
    this.pins = this.autoPins();
  }

  get deformation(): Deformation {
    return rigidMlsDeformation(this.constraints);
  }

  /** Adds a pin without changing the deformation. */
  addPin({ x, y }: Point): void {
    const p = invertDeformation(this.deformation, x, y);
    this.selected = new Set([this.pins.push({ p, q: { x, y }, angle: 0 }) - 1]);
  }

  /** Adds a pin to the selection or removes it. */
  toggle(index: number): void {
    if (!this.selected.delete(index)) this.selected.add(index);
  }

  removePins(indexes: ReadonlySet<number>): void {
    const kept = this.pins.filter((_, i) => !indexes.has(i));
    this.pins.splice(0, this.pins.length, ...kept);
    this.selected.clear();
  }

  /** Returns whether the paths still have the outlines that this warp gave them. */
  isCurrent(): boolean {
    return this.present().every(({ flat, path }) => path.anchors === flat.anchors);
  }

  /** Deforms the artwork to match the pins. Must run inside a transaction. */
  apply(): void {
    const { constraints } = this;
    for (const { flat, path } of this.present()) {
      flat.anchors = anchorsFrom(deformPoints(constraints, flat.points, flat.bent), flat.smooth);
      reshapePath(this.editor.doc, path, flat.anchors);
    }
  }

  /** Accepts the current outlines, so that `isCurrent` returns true. */
  follow(): void {
    for (const { flat, path } of this.present()) flat.anchors = path.anchors;
  }

  /** Removes unnecessary anchors from the changed paths. */
  tidy(): void {
    const { doc } = this.editor;
    const tolerance = Math.max(0.05, this.size / 4000);
    const bent = this.bent();
    if (!bent.length) return;
    doc.transact('Pin Warp', () => {
      for (const { path } of bent) {
        const anchors = mergeAnchorsAfterStroke(path.anchors, path.closed, tolerance);
        if (anchors !== path.anchors) reshapePath(doc, path, anchors);
      }
    });
  }

  /** Restores the original outlines of all paths. */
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

  /** Returns the paths that still exist, with their current records. */
  private present(): { flat: FlatPath; path: PathNode }[] {
    return this.paths.flatMap(flat => {
      const path = this.editor.doc.get(flat.record.id);
      return path?.type === 'path' ? { flat, path } : [];
    });
  }

  /** Returns the paths that the warp has changed. */
  private bent(): { flat: FlatPath; path: PathNode }[] {
    return this.present().filter(({ flat, path }) => path.anchors !== flat.record.anchors);
  }

  private autoPins(): Pin[] {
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

/** Returns the selected paths that can be warped, except those of selected layers. */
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
