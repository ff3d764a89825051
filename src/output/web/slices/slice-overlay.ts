/*
 * Paints slices over the canvas and works out the handles that the selection tool also uses for
 * hit testing. Rows come from the slice table in document coordinates, are mapped to screen
 * corners, and are then outlined and labelled if they are in view. Handles come last so that no
 * outline covers them. The drawing functions share one context, so the font and alignment set at
 * the start hold for the labels, and dashes are reset after use.
 */
import type { Editor } from '../../../core/editor/editor';
import type { Point, Rect } from '../../../core/geometry/types';
import { boundingBoxHandles, type FrameHandle, type HandleName } from '../../../core/render/bounding-box';
import { polygon } from '../../../core/render/selection-outlines';
import { hexToRgb } from '../../../engines/paint/color';
import { sliceSelection } from './slice-selection';
import { type SliceRow, sliceTable } from './slice-table';
import { docSlices, sliceById, sliceNumber } from './slices';

export const DEFAULT_SLICE_LINE_COLOR = '#e8590c';
const SLICE_HANDLE_SIZE = 7;
export const SLICE_LABEL_FONT = '600 10px Inter, system-ui, sans-serif';

/**
 * Draws the outlines and numbers of slices, and handles on a selected slice if the Slice Selection tool is
 * active.
 */
export function drawSliceOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
  // Either slice tool shows the slices even if the view option hides them, so that they can be
  // worked on.
  const withTool = editor.tool?.id === 'slice' || editor.tool?.id === 'slice-select';
  if (!docSlices(editor.doc).length || !(editor.viewOptions.slices || withTool)) return;
  const rows = sliceTable(editor);
  // Automatic slices are not drawn by themselves; at least one user or object slice must be in the
  // table.
  if (rows.every(({ kind }) => kind === 'auto')) return;
  const selected = sliceSelection(editor);
  const hasNumbers = editor.prefs.get('showSliceNumbers');
  context.font = SLICE_LABEL_FONT;
  context.textBaseline = 'middle';
  context.textAlign = 'left';
  for (const row of rows) {
    const isSelected = selected.has(row.id);
    const corners = cornersOnScreen(editor, row.rect);
    if (!isInView(editor, corners)) continue;
    outlineSlice(context, editor, row, corners, isSelected);
    if (hasNumbers) labelSlice(context, editor, row, corners[0], isSelected);
  }
  const handles = sliceHandles(editor);
  if (handles) drawHandles(context, editor, Object.values(handles));
}

/** Returns the handles of the selected slice, or null unless exactly one resizable slice is selected. */
export function sliceHandles(editor: Editor): Record<HandleName, FrameHandle> | null {
  // An empty selection leaves id undefined, and a second selected slice ends up in others. Both
  // cases give null.
  const [id, ...others] = sliceSelection(editor);
  if (!id || others.length || editor.viewOptions.lockSlices || editor.tool?.id !== 'slice-select')
    return null;
  const slice = sliceById(editor.doc, id);
  // An object slice takes its size from its object, so it gets no handles. An automatic slice has
  // none either until it is promoted.
  return slice?.kind === 'user' ? boundingBoxHandles(editor, slice) : null;
}

/** Returns the user's color for slices. */
export function sliceStrokeColor({ prefs }: Pick<Editor, 'prefs'>, alpha = 1): string {
  const chosen = prefs.get('sliceLineColor');
  // The preference is checked before it is parsed, and anything but six hex digits after a # falls
  // back to the default. A short form such as #abc falls back too.
  const { r, g, b } = hexToRgb(/^#[0-9a-f]{6}$/i.test(chosen) ? chosen : DEFAULT_SLICE_LINE_COLOR);
  return `rgba(${r}, ${g}, ${b}, ${alpha})`;
}

/**
 * The corners run around the rectangle from x, y. Labels rely on that one being first, and polygon
 * on neighbours following each other.
 */
export function cornersOnScreen({ view }: Editor, { x, y, w, h }: Rect): Point[] {
  return [view.toScreen(x, y), view.toScreen(x + w, y), view.toScreen(x + w, y + h), view.toScreen(x, y + h)];
}

function isInView({ view }: Editor, corners: readonly Point[]): boolean {
  // Compares extents instead of looking for a corner inside the view. At a width of 800, corners
  // from -50 to -10 fail, while a slice from -100 to 900 passes although its corners all lie
  // outside.
  const meets = (places: readonly number[], size: number) =>
    Math.max(...places) >= 0 && Math.min(...places) <= size;
  return (
    meets(
      corners.map(({ x }) => x),
      view.width,
    ) &&
    meets(
      corners.map(({ y }) => y),
      view.height,
    )
  );
}

function outlineSlice(
  context: CanvasRenderingContext2D,
  editor: Editor,
  { kind }: SliceRow,
  corners: readonly Point[],
  isSelected: boolean,
): void {
  context.beginPath();
  polygon(context, corners);
  // The tint is filled before the outline is stroked, so it doesn't cover the line. Both use the
  // path begun above.
  if (isSelected) {
    context.fillStyle = sliceStrokeColor(editor, 0.08);
    context.fill();
  }
  context.setLineDash(kind === 'auto' ? [3, 3] : []);
  context.lineWidth = isSelected ? 2 : 1;
  context.strokeStyle = sliceStrokeColor(editor, kind === 'auto' ? 0.55 : 1);
  context.stroke();
  context.setLineDash([]);
}

function labelSlice(
  context: CanvasRenderingContext2D,
  editor: Editor,
  { kind, number }: SliceRow,
  corner: Point,
  isSelected: boolean,
): void {
  const text = sliceNumber(number) + (kind === 'object' ? ' ◆' : '');
  const [x, y] = [Math.round(corner.x), Math.round(corner.y)];
  context.fillStyle =
    kind === 'auto' ? 'rgba(120, 120, 120, 0.85)' : sliceStrokeColor(editor, isSelected ? 1 : 0.85);
  // The box is 8 wider than the text, which starts 4 inside it. A text 12 wide gets a box from x +
  // 1 to x + 21 and runs from x + 5 to x + 17. The width depends on the font set in
  // drawSliceOverlay.
  context.fillRect(x + 1, y + 1, context.measureText(text).width + 8, 14);
  context.fillStyle = '#ffffff';
  context.fillText(text, x + 5, y + 8.5);
}

function drawHandles(context: CanvasRenderingContext2D, editor: Editor, places: readonly Point[]): void {
  context.fillStyle = '#ffffff';
  context.strokeStyle = sliceStrokeColor(editor);
  context.lineWidth = 1;
  context.beginPath();
  for (const { x, y } of places) {
    // Adding 0.5 after rounding lets a line one unit wide fill whole pixels instead of blurring
    // over two. For a place at 100, 96.5 rounds to 97 and the square runs from 97.5 to 104.5.
    const [left, top] = [x, y].map(place => Math.round(place - SLICE_HANDLE_SIZE / 2) + 0.5);
    context.rect(left, top, SLICE_HANDLE_SIZE, SLICE_HANDLE_SIZE);
  }
  context.fill();
  context.stroke();
}
