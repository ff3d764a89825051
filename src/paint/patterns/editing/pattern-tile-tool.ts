/*
 * Lets the user resize or move the tile of the edited pattern by dragging its corners, edges or
 * interior. A press finds the part under the pointer and opens a transaction, then each pointer
 * move recomputes the tile from its starting rectangle and writes it to the layer's pattern.
 * Releasing commits the transaction and cancelling cancels it. The drag record is the state these
 * steps share: while it is null, moves and endings have no effect.
 */
import { roundTo } from '../../../base/numbers';
import type { Transaction } from '../../../core/document/history';
import type { Editor } from '../../../core/editor/editor';
import type { ToolEvent } from '../../../core/editor/tool-event';
import type { Point, Rect } from '../../../core/geometry/types';
import { clearFeedback, reachOf } from '../../../editing/gestures/gesture';
import { Tool } from '../../../editing/gestures/tool';
import { patternEditLayer } from './edit-layer';
import { patternTileRect, placeTile } from './edited-tile';

/** The whole tile, or an edge or corner named by its compass direction. */
export type TilePart = 'nw' | 'ne' | 'se' | 'sw' | 'n' | 's' | 'e' | 'w' | 'move';

const TILE_HANDLE_CURSORS: Readonly<Record<TilePart, string>> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  e: 'ew-resize',
  w: 'ew-resize',
  move: 'move',
};

/** Hit distances of edges and corners in screen pixels. */
const TILE_EDGE_HIT_TOLERANCE = 6;
const CORNER_REACH = 8;

interface TileDrag {
  part: TilePart;
  /** The tile at the start of the drag. */
  start: Rect;
  /**
   * The press point in document coordinates. Moves are measured from here and not from the
   * previous event, so the minimum size and rounding never build up during a drag.
   */
  from: Point;
  tx: Transaction;
}

/** Resizes and moves the tile of the edited pattern. */
export class PatternTileTool extends Tool {
  private drag: TileDrag | null = null;

  override activate(): void {
    super.activate();
    this.overlay();
  }

  override deactivate(): void {
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const part = this.partAt(event);
    this.setCursor(part ? TILE_HANDLE_CURSORS[part] : this.layer ? 'default' : 'not-allowed');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, layer } = this;
    if (!editor || !layer) {
      this.app.notify('The Pattern Tile tool works in pattern editing mode.');
      return;
    }
    const part = this.partAt(event);
    if (!part) return;
    // Without a transaction no drag is recorded, so the moves that follow return at once.
    const tx = this.beginChange(() => editor.doc.begin(part === 'move' ? 'Move Tile' : 'Resize Tile'));
    if (tx)
      this.drag = { part, start: patternTileRect(editor.doc, layer), from: { x: event.x, y: event.y }, tx };
  }

  override onPointerMove(event: ToolEvent): void {
    const { drag, editor, layer } = this;
    if (!drag || !editor || !layer) return;
    const rect = dragTileRect(drag.start, drag.part, event.x - drag.from.x, event.y - drag.from.y, event);
    const size = { sizeToArt: false, width: rect.w, height: rect.h };
    // The values from `placeTile` are spread last, so they win over both the old pattern and the
    // new size.
    editor.doc.update(layer.id, {
      pattern: { ...layer.pattern, ...size, ...placeTile(editor.doc, layer, rect) },
    });
    const text = `W: ${roundTo(rect.w, 2)}\nH: ${roundTo(rect.h, 2)}`;
    editor.feedback = { sx: event.sx, sy: event.sy, text };
  }

  override onPointerUp(): void {
    this.end(tx => tx.commit());
  }

  override cancel(): void {
    this.end(tx => tx.cancel());
  }

  override commit(): void {
    this.onPointerUp();
  }

  private get layer() {
    return this.doc && patternEditLayer(this.doc);
  }

  private partAt(event: ToolEvent): TilePart | null {
    const { editor, layer } = this;
    return editor && layer && hitTileHandle(editor, patternTileRect(editor.doc, layer), event);
  }

  private end(finish: (tx: Transaction) => unknown): void {
    const { drag } = this;
    if (!drag) return;
    // Cleared before the transaction finishes, so a second call, even one made while finishing,
    // finds no drag to end.
    this.drag = null;
    clearFeedback(this.editor);
    finish(drag.tx);
  }
}

/** Returns the part of the tile under the pointer. Corners take precedence. */
function hitTileHandle(
  editor: Editor,
  { x, y, w, h }: Rect,
  event: Pick<ToolEvent, 'x' | 'y' | 'sx' | 'sy' | 'pointerType'>,
): TilePart | null {
  const corners = { nw: [x, y], ne: [x + w, y], se: [x + w, y + h], sw: [x, y + h] } as const;
  for (const part of ['nw', 'ne', 'se', 'sw'] as const) {
    const at = editor.view.toScreen(...corners[part]);
    if (Math.hypot(at.x - event.sx, at.y - event.sy) <= reachOf(event, CORNER_REACH)) return part;
  }
  // Corners are compared in screen pixels but edges in document units, hence the division: a reach
  // of 6 pixels is 3 units at zoom 2.
  const reach = reachOf(event, TILE_EDGE_HIT_TOLERANCE) / editor.view.zoom;
  const isNear = (a: number, b: number) => Math.abs(a - b) < reach;
  if (event.y > y - reach && event.y < y + h + reach) {
    if (isNear(event.x, x)) return 'w';
    if (isNear(event.x, x + w)) return 'e';
  }
  if (event.x > x - reach && event.x < x + w + reach) {
    if (isNear(event.y, y)) return 'n';
    if (isNear(event.y, y + h)) return 's';
  }
  return event.x > x && event.x < x + w && event.y > y && event.y < y + h ? 'move' : null;
}

/**
 * Returns the tile after one of its parts was dragged. The opposite side stays in place, or the center with
 * Alt. Shift keeps the proportions.
 */
function dragTileRect(
  rect: Rect,
  part: TilePart,
  dx: number,
  dy: number,
  { shift, alt }: { shift: boolean; alt: boolean },
): Rect {
  // This case must return first: the side test below looks for letters, and "move" contains an
  // "e", so it would count as an east drag.
  if (part === 'move') return { ...rect, x: rect.x + dx, y: rect.y + dy };
  const [west, east, north, south] = ['w', 'e', 'n', 's'].map(side => part.includes(side));
  const k = alt ? 2 : 1;
  // With Alt both sides move, so the drag counts twice: a tile 100 wide dragged east by 20 becomes
  // 140 wide. The lower limit stops a drag past the opposite side from giving a zero or negative
  // size.
  let w = Math.max(1, rect.w + k * dx * (Number(east) - Number(west)));
  let h = Math.max(1, rect.h + k * dy * (Number(south) - Number(north)));
  if (shift) {
    const [across, down] = [w / rect.w, h / rect.h];
    // A corner follows the axis that grew more: 100 by 50 dragged to 120 by 55 gives factors 1.2
    // and 1.1, so the result is 120 by 60. An edge uses its own axis.
    const factor = part.length === 2 ? Math.max(across, down) : west || east ? across : down;
    [w, h] = [rect.w * factor, rect.h * factor];
  }
  /** The fraction of the growth that is added on the left or top. */
  const before = (back: boolean, forth: boolean) => (alt || back === forth ? 0.5 : back ? 1 : 0);
  // Dragging west by 20 widens 100 to 120 and moves x by -20, so the east side stays. An axis
  // without a dragged side, as when Shift scales from an edge, grows evenly around its center.
  return {
    x: rect.x + before(west, east) * (rect.w - w),
    y: rect.y + before(north, south) * (rect.h - h),
    w,
    h,
  };
}
