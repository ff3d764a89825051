import { collectSubtree, transformSubtreePaints } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import { copyInPlace } from '../../editing/gestures/copy-in-place';
import { type Gesture, isDragged, showDistance } from '../../editing/gestures/gesture';
import { attachToPlane } from './attach-to-plane';
import type { PerspectiveGrid } from './perspective-grid';
import {
  attachmentArtBounds,
  attachmentFrame,
  attachmentGrid,
  isPerspectiveAttachment,
  type PlaneAttachment,
} from './perspective-group';
import {
  type PlaneFrame,
  planeDepthAt,
  planeScaleAt,
  projectPlanePoint,
  unprojectToPlane,
} from './plane-frame';
import { nearestLine } from './snap-to-cells';
import { activePlane, perspectiveViewState } from './view-state';

/** The minimum depth of moved art, as a fraction of the viewing distance. */
const NEAREST = 0.05;

export interface SceneMove {
  /** Begins the transaction of the drag. Returns null if the document can't be edited. */
  begin(label: string): Transaction | null;
  /** Whether the drag moves art toward or away from its plane instead of within it. */
  isPerpendicular(): boolean;
  /** Called if the pointer was released without a drag. */
  click(): void;
}

/**
 * Moves or, with Alt, duplicates the selection within the perspective scene. Plain objects are first attached
 * to the active plane.
 */
export function moveInScene(editor: Editor, press: ToolEvent, move: SceneMove): Gesture {
  let moving: { step: Transaction; scene: MovingScene } | null = null;
  let hasMoved = false;
  return {
    move(event) {
      if (!hasMoved) {
        if (!isDragged(editor, press, event)) return;
        hasMoved = true;
        const duplicate = press.alt || event.alt;
        const step = move.begin(duplicate ? 'Duplicate' : 'Move');
        if (!step) return;
        if (duplicate) copyInPlace(editor, editor.topSelection());
        moving = { step, scene: new MovingScene(editor, press) };
      }
      moving?.scene.follow(event, move.isPerpendicular());
    },
    end() {
      if (hasMoved) moving?.step.commit();
      else move.click();
    },
    cancel: () => moving?.step.cancel(),
  };
}

/** The objects of a drag. Each move is computed from their positions at the start. */
class MovingScene {
  private readonly editor: Editor;
  private readonly press: Point;
  private readonly art: MovingArt[];
  private readonly plain: ReadonlyMap<string, Node>;
  private isPerpendicular = false;

  constructor(editor: Editor, press: Point) {
    const { doc } = editor;
    this.editor = editor;
    this.press = press;
    const isPlain = (id: string) => !isPerspectiveAttachment(doc.get(id));
    const top = editor.topSelection();
    const plane = activePlane(editor);
    if (plane && top.some(isPlain))
      editor.select([...top.filter(id => !isPlain(id)), ...attachToPlane(doc, top.filter(isPlain), plane)]);
    const ids = editor.topSelection();
    this.art = ids.filter(id => !isPlain(id)).map(id => new MovingArt(doc, id, press));
    this.plain = collectSubtree(doc, ids.filter(isPlain));
  }

  follow(event: ToolEvent, isPerpendicular: boolean): void {
    const { editor, art, press } = this;
    if (isPerpendicular !== this.isPerpendicular) {
      this.isPerpendicular = isPerpendicular;
      for (const each of art) each.settle(event);
      return;
    }
    const { snap } = perspectiveViewState(editor);
    const reach = snap ? 6 / editor.view.zoom : 0;
    for (const each of art) {
      if (isPerpendicular) each.moveAway(event, reach);
      else each.slide(event, event.shift, reach);
    }
    const by = straight({ x: event.x - press.x, y: event.y - press.y }, event.shift);
    if (this.plain.size) transformSubtreePaints(editor.doc, this.plain, translateMatrix(by.x, by.y));
    const shown = art.find(({ box }) => box);
    if (!shown) showDistance(editor, event, by.x, by.y);
    else if (!isPerpendicular) showDistance(editor, event, shown.shift.x, shown.shift.y);
    else {
      const text = `Plane position: ${formatDocLength(editor, shown.offset)}`;
      editor.feedback = { sx: event.sx, sy: event.sy, text };
    }
  }
}

/** A perspective group that is being dragged. */
class MovingArt {
  offset: number;
  /** The distance that the art has moved on its plane. */
  shift: Point = { x: 0, y: 0 };
  readonly box: Rect | null;
  private readonly doc: Document;
  private readonly grid: PerspectiveGrid;
  private readonly id: string;
  readonly live: PlaneAttachment;
  private readonly start: ReadonlyMap<string, Node>;
  private base: { offset: number; shift: Point };
  /** The pointer position when the drag last switched between sliding and moving away. */
  private from: Point;

  constructor(doc: Document, id: string, from: Point) {
    const group = doc.get(id);
    if (!isPerspectiveAttachment(group)) throw new Error(`${id} isn't in perspective`);
    this.doc = doc;
    this.grid = attachmentGrid(doc, group.live);
    this.id = id;
    this.live = group.live;
    this.offset = group.live.offset ?? 0;
    this.box = attachmentArtBounds(doc, group);
    this.start = collectSubtree(doc, group.children);
    this.base = { offset: this.offset, shift: this.shift };
    this.from = from;
  }

  /** Makes the current position the start for further moves. */
  settle({ x, y }: Point): void {
    this.base = { offset: this.offset, shift: this.shift };
    this.from = { x, y };
  }

  /** Moves the art within its plane, following the pointer. */
  slide(to: Point, isStraight: boolean, reach: number): void {
    const { box, base, grid, from } = this;
    const frame = this.frameAt(this.offset);
    const [start, end] = [unprojectToPlane(frame, from.x, from.y), unprojectToPlane(frame, to.x, to.y)];
    if (!box || !start || !end) return;
    const by = straight({ x: end.x - start.x, y: end.y - start.y }, isStraight);
    const shift = { x: by.x + base.shift.x, y: by.y + base.shift.y };
    const middle = (): [number, number] => [box.x + box.w / 2 + shift.x, box.y + box.h / 2 + shift.y];
    if (reach) {
      const near = reach / Math.max(1e-6, planeScaleAt(frame, ...middle()));
      const left = nearestLine(box.x + shift.x, frame.ox, grid.cell, near);
      const top = nearestLine(box.y + shift.y, frame.oy, grid.cell, near);
      if (left !== null) shift.x = left - box.x;
      if (top !== null) shift.y = top - box.y;
    }
    if (planeDepthAt(frame, ...middle()) < NEAREST) return;
    this.shift = shift;
    this.apply();
  }

  /** Changes the plane offset of the art, so that its center follows the pointer as closely as possible. */
  moveAway({ x, y }: Point, reach: number): void {
    const offset = this.solveOffset(x - this.from.x, y - this.from.y, reach);
    const { base, box, live } = this;
    this.offset = offset;
    // Once the plane is visible from its other side, its `u` axis is reversed.
    const isTurned = this.frameAt(offset).flipped !== this.frameAt(base.offset).flipped;
    const across = box ? 2 * (live.ox - box.x - box.w / 2) - base.shift.x : 0;
    this.shift = isTurned ? { x: across, y: base.shift.y } : base.shift;
    this.apply();
  }

  /** Returns the plane offset that moves the projected center of the art by a distance on the page. */
  solveOffset(dx: number, dy: number, reach: number): number {
    const { box, base, grid, live } = this;
    if (!box) return base.offset;
    const middle = { x: box.x + box.w / 2 + base.shift.x, y: box.y + box.h / 2 + base.shift.y };
    const isFlipped = this.frameAt(base.offset).flipped;
    const placeOn = (frame: PlaneFrame): [number, number] => [
      frame.flipped === isFlipped ? middle.x : 2 * live.ox - middle.x,
      middle.y,
    ];
    const seen = (offset: number): Point => {
      const frame = this.frameAt(offset);
      return projectPlanePoint(frame, ...placeOn(frame));
    };
    const isTooNear = (offset: number): boolean => {
      const frame = this.frameAt(offset);
      return planeDepthAt(frame, ...placeOn(frame)) < NEAREST;
    };
    const start = seen(base.offset);
    const target = { x: start.x + dx, y: start.y + dy };
    const h = Math.max(0.5, grid.cell / 10);
    let offset = base.offset;
    for (let i = 0; i < 8; i++) {
      const [at, next] = [seen(offset), seen(offset + h)];
      const [gx, gy] = [(next.x - at.x) / h, (next.y - at.y) / h];
      const square = gx * gx + gy * gy;
      if (square < 1e-12) break;
      let step = ((target.x - at.x) * gx + (target.y - at.y) * gy) / square;
      for (let k = 0; k < 20 && isTooNear(offset + step); k++) step /= 2;
      offset += step;
      if (Math.abs(step) < 1e-4) break;
    }
    const line = Math.round(offset / grid.cell) * grid.cell + 0;
    return Math.abs(line - offset) < reach ? line : offset;
  }

  private frameAt(offset: number): PlaneFrame {
    return attachmentFrame(this.doc, this, offset);
  }

  private apply(): void {
    const { doc, id, live, offset, shift, start } = this;
    doc.update(id, { live: { ...live, offset } });
    transformSubtreePaints(doc, start, translateMatrix(shift.x, shift.y));
  }
}

/** Returns only the longer component of a distance if `isAsked` is set. */
function straight(by: Point, isAsked: boolean): Point {
  if (!isAsked) return by;
  return Math.abs(by.x) >= Math.abs(by.y) ? { x: by.x, y: 0 } : { x: 0, y: by.y };
}
