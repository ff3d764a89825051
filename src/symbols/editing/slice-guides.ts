import { clamp } from '../../base/numbers';
import type { SymbolDefinition } from '../../core/document/symbol-records';
import type { Point, Rect } from '../../core/geometry/types';
import { changeInStep } from '../../editing/operations/held-step';
import type { App } from '../../shell/app/app';
import { followPointer } from '../../shell/ui/follow-pointer';
import { symbolBounds } from '../model/symbol-bounds';
import { getSymbol, updateSymbolDefinition } from '../model/symbol-store';
import { editingSymbolId } from './symbol-editing-mode';

type Side = 'left' | 'right' | 'top' | 'bottom';

interface Guide {
  side: Side;
  definition: SymbolDefinition & { symbolDef: { slice9: Rect } };
}

/** The hit distance in screen pixels. */
const REACH = 4;
const TOOLS = new Set(['selection', 'direct-selection', 'group-selection']);
const UPRIGHT: ReadonlySet<Side> = new Set(['left', 'right']);

/** Returns the 9-slice guide of the edited symbol under the pointer, the nearest one if there are several. */
export function sliceGuideAt(app: App, event: { clientX: number; clientY: number }): Guide | null {
  const { editor } = app;
  if (!editor || !TOOLS.has(app.toolId)) return null;
  const definition = getSymbol(editor.doc, editingSymbolId(editor));
  const slice = definition?.symbolDef.slice9;
  if (!slice) return null;
  const { x, y } = app.eventToDoc(event);
  const distances: [Side, number][] = [
    ['left', Math.abs(x - slice.x)],
    ['right', Math.abs(x - slice.x - slice.w)],
    ['top', Math.abs(y - slice.y)],
    ['bottom', Math.abs(y - slice.y - slice.h)],
  ];
  const [side, distance] = distances.reduce((best, each) => (each[1] < best[1] ? each : best));
  return distance * editor.view.zoom <= REACH
    ? { side, definition: definition as Guide['definition'] }
    : null;
}

export function sliceGuideCursor({ side }: Guide): string {
  return UPRIGHT.has(side) ? 'col-resize' : 'row-resize';
}

/** Drags a 9-slice guide as one undo step. */
export function dragSliceGuide(app: App, press: PointerEvent, { side, definition }: Guide): void {
  const editor = app.editor!;
  const { doc } = editor;
  const limits = symbolBounds(doc, definition) ?? definition.symbolDef.slice9;
  followPointer(app.canvasWrap, press, event => {
    const slice = getSymbol(doc, definition.id)?.symbolDef.slice9;
    if (!slice) return;
    changeInStep(doc, 'Move 9-Slice Guide', `slice-guide:${side}`, () => {
      updateSymbolDefinition(doc, definition.id, {
        slice9: movedSide(slice, side, app.eventToDoc(event), limits),
      });
    });
    editor.emit('overlay');
  });
}

/** Moves one side of a rectangle to a point, within the limits and not past the opposite side. */
function movedSide(slice: Rect, side: Side, { x, y }: Point, limits: Rect): Rect {
  const px = clamp(x, limits.x, limits.x + limits.w);
  const py = clamp(y, limits.y, limits.y + limits.h);
  const [right, bottom] = [slice.x + slice.w, slice.y + slice.h];
  switch (side) {
    case 'left':
      return { ...slice, x: Math.min(px, right), w: right - Math.min(px, right) };
    case 'right':
      return { ...slice, w: Math.max(slice.x, px) - slice.x };
    case 'top':
      return { ...slice, y: Math.min(py, bottom), h: bottom - Math.min(py, bottom) };
    case 'bottom':
      return { ...slice, h: Math.max(slice.y, py) - slice.y };
  }
}
