import type { Editor } from '../../core/editor/editor';
import { docPerspectiveGrid } from './document-grid';
import { type GridHandle, type GridHandleId, planeOfHandle, shownHandles } from './grid-handles';
import { perspectiveViewState } from './view-state';

/** Draws the handles of a visible grid and highlights one of them. */
export function drawGridHandles(
  context: CanvasRenderingContext2D,
  editor: Editor,
  highlighted: GridHandleId | null,
): void {
  const { visible, lock } = perspectiveViewState(editor);
  if (!visible) return;
  const { colors } = docPerspectiveGrid(editor.doc);
  context.lineWidth = 1;
  context.strokeStyle = lock ? '#6a6a6a' : '#2b2b33';
  for (const handle of shownHandles(editor)) {
    const isHighlighted = handle.id === highlighted;
    const plane = planeOfHandle(handle.id);
    const free = (plane && colors[plane]) ?? (isHighlighted ? '#2563eb' : '#ffffff');
    context.fillStyle = lock ? '#9a9a9a' : free;
    context.beginPath();
    traceHandle(context, handle, isHighlighted ? 6 : 5);
    context.fill();
    context.stroke();
  }
}

function traceHandle(context: CanvasRenderingContext2D, { kind, x, y }: GridHandle, size: number): void {
  if (kind === 'vp' || kind === 'origin') {
    const reach = size + 1;
    context.moveTo(x, y - reach);
    context.lineTo(x + reach, y);
    context.lineTo(x, y + reach);
    context.lineTo(x - reach, y);
    context.closePath();
  } else if (kind === 'extent' || kind === 'cell') {
    const side = 2 * size - 2;
    context.rect(Math.round(x - side / 2) + 0.5, Math.round(y - side / 2) + 0.5, side, side);
  } else context.arc(x, y, size - 1, 0, 2 * Math.PI);
}
