import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp } from '../../../test/fixtures/open-app';
import { createGroup } from '../../core/document/create-node';
import type { GroupNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { installPaintPanels } from '../install';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(installPaintPanels);
  editor = app.addDocument(
    drawing(
      rectPath('a', 0, 0, 200, 100, { fill: { type: 'solid', color: '#ff0000' } }),
      rectPath('light', 0, 0, 100, 100, { fill: { type: 'solid', color: '#ffffff' } }),
      [createGroup([], { id: 'g', knockout: true }), rectPath('inner', 300, 0, 50, 50)],
    ),
  );
});
afterEach(() => app.destroy());

const panel = () => document.querySelector<HTMLElement>('.panel-transparency')!;
const labeled = <E extends HTMLElement = HTMLInputElement>(start: string): E =>
  panel().querySelector<E>(`[aria-label^="${start}"]`)!;
const check = (label: string) =>
  [...panel().querySelectorAll('label')].find(each => each.textContent === label)!.querySelector('input')!;
const make = () => panel().querySelector<HTMLButtonElement>('.mask-settings > .btn')!;
const steps = () => editor.doc.undoStack.map(({ label }) => label);
/** Selects objects and shows the panel. */
const work = (...ids: string[]) => {
  editor.select(ids);
  app.openPanel('transparency');
};

test('opacity, blending and group settings reach what can have them', () => {
  work('a', 'g');
  const slider = labeled('Opacity slider');
  slider.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  for (const value of ['80', '40']) {
    slider.value = value;
    slider.dispatchEvent(new Event('input'));
  }
  window.dispatchEvent(new PointerEvent('pointerup'));
  // What groups are given isn't for the next drawing.
  expect([steps(), editor.doc.get('g')!.opacity, editor.style.opacity]).toEqual([['Opacity'], 0.4, 1]);

  check('Isolate Blending').click();
  expect([editor.doc.get('g')!.isolate, editor.doc.get('a')!.isolate]).toEqual([true, undefined]);
  expect(check('Isolate Blending').checked).toBe(true);
  check('Isolate Blending').click();
  expect(editor.doc.get('g')!.isolate).toBeUndefined();

  const shape = 'Opacity & Mask Define Knockout Shape';
  expect(check(shape).disabled).toBe(true);
  work('inner');
  check(shape).click();
  expect([editor.doc.get('inner')!.knockoutShape, check('Knockout Group').disabled]).toEqual([true, true]);
});

test('the thumbnails make, edit, disable and release a mask', async () => {
  work('a');
  expect([labeled('No opacity mask').hasAttribute('disabled'), make().disabled]).toEqual([true, true]);
  work('a', 'light');
  labeled('No opacity mask').click();
  await vi.waitFor(() => expect(make().textContent).toBe('Release'));
  expect(check('Clip').checked).toBe(true);

  labeled('Opacity mask.').click();
  await vi.waitFor(() => expect(labeled('Opacity mask, being edited')).toBeTruthy());
  expect(make().disabled).toBe(true);
  const group = editor.doc.get(editor.isolation!) as GroupNode;
  expect(group.maskEdit).toEqual({ owner: 'a' });
  labeled('Artwork').click();
  await vi.waitFor(() => expect(editor.isolation).toBeNull());

  const mask = await vi.waitFor(() => labeled('Opacity mask. ') ?? Promise.reject());
  mask.dispatchEvent(new MouseEvent('click', { shiftKey: true, bubbles: true }));
  await vi.waitFor(() => expect(labeled('Opacity mask, disabled')).toBeTruthy());
  expect(steps().at(-1)).toBe('Disable Opacity Mask');
  make().click();
  await vi.waitFor(() => expect(editor.selection.size).toBe(2));
  expect(editor.doc.get('a')!.opacityMask).toBeUndefined();
});

test('a mask shows what is light, and is only drawn again when it looks different', async () => {
  work('a', 'light');
  await app.commands.run('transparency.makeMask');
  const { view } = editor;
  view.set({ zoom: 1.3, panX: 20.4, panY: 30 });
  const canvas = app.views.get(editor)!;
  canvas.renderNow();
  const color = (x: number, y: number) => {
    const at = view.toScreen(x, y);
    const pixel = canvas.actx.getImageData(at.x * view.dpr, at.y * view.dpr, 1, 1).data;
    return [...pixel.slice(0, 3)];
  };
  const [red, white] = [
    [255, 0, 0],
    [255, 255, 255],
  ];
  const show = () => {
    canvas.artDirty = true;
    canvas.renderNow();
  };
  expect([color(50, 50), color(150, 50)]).toEqual([red, white]);

  const reading = vi.spyOn(CanvasRenderingContext2D.prototype, 'getImageData');
  const readings = () => {
    const count = reading.mock.calls.length;
    reading.mockClear();
    return count;
  };
  view.set({ panX: 47.9, panY: 11 });
  show();
  expect(readings()).toBe(0);
  expect([color(97, 50), color(103, 50)]).toEqual([red, white]);
  readings();
  await app.commands.run('transparency.maskInvert');
  show();
  expect(readings()).toBe(1);
  expect([color(50, 50), color(150, 50)]).toEqual([white, red]);
});
