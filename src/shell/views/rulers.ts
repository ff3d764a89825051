/*
 * Draws the two canvas rulers and turns drags that start on them into guides. `refresh` shows or
 * hides the rulers and schedules a redraw, which reads the view, unit and ruler origin of the
 * current editor afresh. `setPointer` only moves two marker elements, so following the pointer
 * needs no redraw. A drag keeps its preview in the editor's `alignmentGuides` and changes the
 * document only on a valid drop, as one transaction.
 */
import { UNITS } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { rulerOrigin } from '../../core/editor/ruler-origin';
import type { Point } from '../../core/geometry/types';
import { CANVAS_FONT } from '../../core/render/screen/canvas-marks';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { followPointer } from '../ui/follow-pointer';
import { oncePerFrame } from '../ui/once-per-frame';
import type { Rulers } from '../workspace/chrome-types';
import { rulerStep, rulerTicks } from './ruler-ticks';
import './rulers.css';

/** Thickness of both rulers, in pixels. */
const RULER_SIZE = 18;
/** Length of the guide preview in both directions, in points. */
const FAR = 1_000_000;

/** `x` is the horizontal ruler at the top. */
type Axis = 'x' | 'y';

/** Creates the rulers at the top and left of the canvas. Dragging from a ruler creates a guide. */
export function createRulers(app: App, canvasWrap: HTMLElement): Rulers {
  const rulers: Record<Axis, HTMLCanvasElement> = {
    x: buildElement('canvas.ruler.ruler-x', { 'aria-hidden': 'true' }),
    y: buildElement('canvas.ruler.ruler-y', { 'aria-hidden': 'true' }),
  };
  const marks = { x: buildElement('div.ruler-mark-x'), y: buildElement('div.ruler-mark-y') };
  const corner = buildElement('div.ruler-corner', {
    ondblclick: () => app.editor?.setViewOption('rulers', true),
  });
  canvasWrap.append(corner, rulers.x, rulers.y, marks.x, marks.y);
  // Cached because computed styles are read from the DOM; null means they must be read again
  // before the next drawing.
  let colors: { background: string; ink: string } | null = null;

  // Null both without an editor and with rulers switched off, so callers need a single check.
  const shownIn = (): Editor | null => (app.editor?.viewOptions.rulers ? app.editor : null);
  const draw = (): void => {
    const editor = shownIn();
    if (!editor) return;
    colors ??= readColors(canvasWrap);
    const origin = rulerOrigin(editor);
    for (const axis of ['x', 'y'] as const) drawRuler(rulers[axis], axis, editor, origin, colors);
  };
  const drawSoon = oncePerFrame(draw);
  // Dropping the cache must come with a redraw, or the rulers would keep the old colors until the
  // next refresh.
  const changeTheme = (): void => {
    colors = null;
    drawSoon();
  };
  window.addEventListener('themechange', changeTheme, { signal: app.ended });

  // Takes pixel offsets for the two marks; null hides them, and so does an editor without rulers.
  const setPointer = (at: { sx: number; sy: number } | null): void => {
    const shown = at && shownIn();
    for (const mark of [marks.x, marks.y]) mark.hidden = !shown;
    if (!shown) return;
    marks.x.style.transform = `translateX(${at.sx}px)`;
    marks.y.style.transform = `translateY(${at.sy}px)`;
  };
  // Hides the marks until a first pointer position arrives.
  setPointer(null);

  // The horizontal ruler creates horizontal guides, which have a `y` position.
  rulers.x.addEventListener('pointerdown', press => dragGuide(app, rulers.x, 'y', press));
  // The vertical ruler likewise creates guides with an `x` position.
  rulers.y.addEventListener('pointerdown', press => dragGuide(app, rulers.y, 'x', press));

  return {
    refresh: () => {
      // The class is set at once, while the drawing waits for the frame.
      canvasWrap.classList.toggle('with-rulers', !!shownIn());
      drawSoon();
    },
    setPointer,
  };
}

/**
 * The fixed colors apply when a custom property is unset or blank.
 */
function readColors(element: Element): { background: string; ink: string } {
  const style = getComputedStyle(element);
  return {
    background: style.getPropertyValue('--ruler-bg').trim() || '#2b2b2b',
    ink: style.getPropertyValue('--ruler-fg').trim() || '#999',
  };
}

function drawRuler(
  canvas: HTMLCanvasElement,
  axis: Axis,
  { view, doc }: Editor,
  origin: Point,
  { background, ink }: { background: string; ink: string },
): void {
  const across = axis === 'x';
  const [width, height] = across ? [view.width, RULER_SIZE] : [RULER_SIZE, view.height];
  // Falls back to 1 if the ratio is 0 or missing, which would otherwise give an empty canvas.
  const dpr = view.dpr || 1;
  const [w, h] = [Math.round(width * dpr), Math.round(height * dpr)];
  // Assigning a canvas size clears it and resets its context even if the value is the same, so it
  // is done only on a change.
  if (canvas.width !== w || canvas.height !== h) Object.assign(canvas, { width: w, height: h });
  const context = canvas.getContext('2d', { alpha: false })!;
  // Replaces the transform left by the last drawing instead of adding to it; from here on, units
  // are CSS pixels.
  context.setTransform(dpr, 0, 0, dpr, 0, 0);
  context.fillStyle = background;
  // Painted before the rotation check, so a rotated view gets a blank ruler rather than outdated
  // ticks.
  context.fillRect(0, 0, width, height);
  // Rulers make no sense in a rotated view.
  if (view.rotation) return;

  // An unset unit means points, and an unknown one gets the factor of points.
  const factor = UNITS[doc.root.units || 'pt']?.factor ?? 1;
  // Ticks count from the ruler origin: with the left edge at document x 50 and the origin at 20,
  // `start` is 30.
  const start = view.toDoc(0, 0)[axis] - origin[axis];
  const end = view.toDoc(view.width, view.height)[axis] - origin[axis];
  context.fillStyle = ink;
  context.font = `9px ${CANVAS_FONT}`;
  for (const { at, length, label } of rulerTicks(start, end, rulerStep(view.zoom, factor), factor)) {
    // `at` is added to both coordinates, but only the one along the axis is read. Without rotation
    // the other has no effect on it.
    const position = view.toScreen(at + origin.x, at + origin.y)[axis];
    const line = Math.round(position);
    // Ticks grow from the edge next to the canvas; a labeled tick of 18 pixels spans the whole
    // ruler.
    if (across) context.fillRect(line, RULER_SIZE - length, 1, length);
    else context.fillRect(RULER_SIZE - length, line, length, 1);
    if (label === null) continue;
    if (across) context.fillText(label, position + 3, 9);
    else {
      // Turned a quarter counterclockwise, the text reads upwards from just above its tick.
      // Restoring keeps the turn from affecting later ticks.
      context.save();
      context.translate(9, position - 3);
      context.rotate(-Math.PI / 2);
      context.fillText(label, 0, 0);
      context.restore();
    }
  }
}

/** Shows a line at the pointer, which becomes a guide when dropped on the canvas. */
function dragGuide(app: App, ruler: HTMLElement, axis: Axis, press: PointerEvent): void {
  const { editor, canvasHost } = app;
  // Only the primary button starts a guide, and never while guides are locked or the document is
  // read-only.
  if (!editor || press.button !== 0 || editor.viewOptions.lockGuides || editor.doc.readOnly) return;
  const { left, top } = canvasHost.getBoundingClientRect();
  // Stays null until a move has been handled, so a release without one adds no guide.
  let pos: number | null = null;

  followPointer(
    ruler,
    press,
    event => {
      // Converted on every move through the current view, so the position stays right if the view
      // changes during the drag.
      pos = editor.view.toDoc(event.clientX - left, event.clientY - top)[axis];
      const line =
        axis === 'x' ? { x1: pos, y1: -FAR, x2: pos, y2: FAR } : { x1: -FAR, y1: pos, x2: FAR, y2: pos };
      editor.alignmentGuides = { lines: [line], labels: [] };
      editor.emit('overlay');
    },
    ({ type, clientX, clientY }) => {
      // Cleared however the drag ends, so a cancelled one leaves no preview line behind.
      editor.alignmentGuides = null;
      // A drop left of or above the canvas host, as when dragging back onto the ruler, is
      // discarded.
      if (pos !== null && type === 'pointerup' && clientX > left && clientY > top)
        addGuide(editor, axis, pos);
      editor.emit('overlay');
    },
  );
}

function addGuide(editor: Editor, axis: Axis, pos: number): void {
  const { doc } = editor;
  doc.transact('Add Guide', () => doc.updateRoot({ guides: [...(doc.root.guides ?? []), { axis, pos }] }));
  // Turns guides on if they are hidden, or the new one would not be seen.
  if (!editor.viewOptions.guides) editor.setViewOption('guides', true);
}
