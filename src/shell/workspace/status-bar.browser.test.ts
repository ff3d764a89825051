/*
 * Runs the real app in a browser to check the status bar's hint and zoom field, and guides dragged
 * from the rulers. Each test gets a new app with a 400 × 300 document.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { toolHint } from './tool-hint';

let app: App;
let editor: Editor;
beforeEach(async () => {
  await page.viewport(1200, 800);
  app = await openApp(() => {});
  editor = app.newDocument({ width: 400, height: 300 });
});
afterEach(() => app.destroy());

// Only leading keys and gestures are bold: `Hold or drag to pull` marks `Hold or`, while `Dragging
// on moves` marks nothing.
test.each([
  ['Drag to push | Shift+Click sends it back', ['Drag', 'Shift+Click']],
  ['Hold or drag to pull | Alt to push', ['Hold or']],
  ['Alt+Shift+Drag copies | Dragging on moves', ['Alt+Shift+Drag']],
  ['', []],
])('actions stand out in "%s"', (hint, actions) => {
  const parts = toolHint(hint);
  expect(parts.flatMap(part => [...part.querySelectorAll('b')]).map(b => b.textContent)).toEqual(actions);
  expect(parts.map(part => part.textContent).join('')).toBe(hint.replace(' | ', '|'));
});

test.each([
  ['200', 2],
  ['150 %', 1.5],
  ['150x', 1.5],
  ['0', 1],
  ['-5', 1],
  ['abc', 1],
])('typing "%s" zooms to %d', async (text, zoom) => {
  // A known start, so that ignored input such as `0` or `abc` shows as an unchanged zoom of 1.
  editor.view.set({ zoom: 1 });
  editor.viewChanged();
  const field = page.getByLabelText('Zoom level');
  await userEvent.fill(field, text);
  await userEvent.keyboard('{Enter}');
  expect(editor.view.zoom).toBe(zoom);
  expect((field.element() as HTMLInputElement).value).toBe(`${zoom * 100}%`);
});

/** Presses the ruler along the top and drops at a place relative to the canvas. */
function dragFromRuler(...places: [x: number, y: number][]): void {
  const ruler = app.canvasWrap.querySelector<HTMLElement>('.ruler-x')!;
  // The browser has no active pointer with the id of these made-up events, so the real method
  // would throw.
  ruler.setPointerCapture = () => {};
  const { left, top } = app.canvasHost.getBoundingClientRect();
  const send = (type: string, [x, y]: [number, number]) =>
    ruler.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, button: 0, clientX: left + x, clientY: top + y, bubbles: true }),
    );
  send('pointerdown', [50, -5]);
  for (const place of places) send('pointermove', place);
  send('pointerup', places.at(-1) ?? [50, -5]);
}

test('a guide is dragged out of a ruler, and given up by going back', () => {
  // At zoom 2 without panning, a drop at 120 pixels gives a guide at 120 / 2 = 60.
  editor.view.set({ zoom: 2, panX: 0, panY: 0 });
  dragFromRuler([50, 10], [60, 120]);
  expect(editor.doc.root.guides).toEqual([{ axis: 'y', pos: 60 }]);
  // None of these adds a guide: the first drag ends above the canvas, the second press never
  // moves, and the third meets locked guides.
  dragFromRuler([50, 10], [60, -3]);
  dragFromRuler();
  editor.setViewOption('lockGuides', true);
  dragFromRuler([50, 10]);
  expect([editor.doc.root.guides.length, editor.doc.undoLabel]).toEqual([1, 'Add Guide']);
});
