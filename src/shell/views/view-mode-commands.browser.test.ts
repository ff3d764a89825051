/*
 * Runs the view commands against a real app in the browser and reads the outcome from the editor,
 * the command states or the DOM. Each test gets a new app with one document of 400 by 300, held in
 * `app` and `editor`. Commands that open a dialog are started without waiting, since the test has
 * to answer the dialog before their promise can settle. Presentations are started directly, so
 * that the test can hold the returned object and end it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createImage } from '../../core/document/create-node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { menuItems } from '../commands/menu-items';
import { installViewAndWindow } from '../workspace/install';
import { startPresentation } from './presentation';
import { proofHooks } from './proof-view';
import { savedViews } from './saved-views';

let app: App;
let editor: Editor;
beforeEach(async () => {
  await page.viewport(1200, 800);
  app = await openApp(installViewAndWindow);
  editor = app.newDocument({ width: 400, height: 300 });
});
afterEach(() => {
  // A dialog left behind by a failed test would otherwise still be found in the page by the next
  // one.
  for (const dialog of document.querySelectorAll('dialog')) dialog.remove();
  app.destroy();
});

const run = (id: string) => app.commands.run(id);
const proofs = () => app.editors.map(each => app.views.get(each)!.art.style.filter);

test('each document shows the proof that it was given', async () => {
  await run('view.proof.protanopia');
  app.newDocument();
  // The first document keeps its filter while the new one has none. The class on the root follows
  // the active document, which is the new one here, so it has to be gone.
  expect([proofs(), app.root.matches('.proof-colors')]).toEqual([['url("#tq-proof-protanopia")', ''], false]);
  await run('view.proof.grayscale');
  app.activate(editor);
  expect(app.root.style.getPropertyValue('--proof-filter')).toBe('url(#tq-proof-protanopia)');
  expect(document.querySelector('#tq-proof-protanopia feColorMatrix')).toBeTruthy();
  // Switching proof colors off clears the filter but keeps the chosen proof, so its command stays
  // checked.
  await run('view.proofColors');
  expect([proofs()[0], app.commands.isChecked('view.proof.protanopia')]).toEqual(['', true]);
});

test('exact proofs wait for color management, which may also draw them itself', async () => {
  expect(app.commands.isEnabled('view.proof.srgb')).toBe(false);
  proofHooks.body = key => (key === 'srgb' ? '<feFlood/>' : null);
  // With true from this hook the canvas draws the proof itself. The view then gets no CSS filter,
  // although the SVG filter with the markup from `body` is still created.
  proofHooks.canvas = () => true;
  try {
    await run('view.proof.srgb');
    expect([proofs(), document.querySelectorAll('#tq-proof-srgb feFlood').length]).toEqual([[''], 1]);
  } finally {
    // The hooks belong to the module, not to the app, so they would stay set for the tests that
    // follow.
    proofHooks.body = proofHooks.canvas = undefined;
    document.querySelector('.proof-filters')!.remove();
  }
});

test('half a turn is half a turn both ways', async () => {
  await run('view.rotate.-90');
  expect(editor.view.rotation).toBe(270);
  // Angles are stored within one whole turn: -90 became 270 above, and -180 becomes 180. Both
  // entries for half a turn therefore match.
  await run('view.rotate.-180');
  expect(['view.rotate.180', 'view.rotate.-180'].map(id => app.commands.isChecked(id))).toEqual([true, true]);
});

test('views are kept in the document and come back from the menu', async () => {
  const artboard = editor.doc.artboards[0];
  editor.doc.transact('Artboard', () =>
    editor.doc.updateRoot({ artboards: [artboard, { ...artboard, id: 'second', x: 500 }] }),
  );
  editor.view.set({ zoom: 4, rotation: 30 });
  editor.view.centerOn(100, 50);
  editor.setActiveArtboard(1);
  const saving = run('view.newView');
  await pressInDialog('OK');
  await saving;
  expect([editor.doc.undoLabel, savedViews(editor.doc)[0].name]).toEqual(['New View', 'View 1']);
  // Moves artboard, zoom and center away from the saved values, so that the checks below can pass
  // only if the view is restored.
  editor.setActiveArtboard(0);
  editor.fitAll();
  const [item] = menuItems(app, [{ label: '', source: 'savedViews' }])[0].items!;
  item.run!(app);
  const center = editor.view.toDoc(editor.view.width / 2, editor.view.height / 2);
  expect([editor.view.zoom, editor.view.rotation, editor.activeArtboard]).toEqual([4, 30, 1]);
  // Rounded because the center has passed through a zoomed and rotated transform in floating
  // point.
  expect([Math.round(center.x), Math.round(center.y)]).toEqual([100, 50]);
});

test('deleting a view chooses the next one, and a view without a name gets one', async () => {
  for (let n = 0; n < 3; n++) {
    const saving = run('view.newView');
    await pressInDialog('OK');
    await saving;
  }
  const editing = run('view.editViews');
  await expect.poll(topDialog).toBeTruthy();
  const options = () => [...topDialog()!.querySelectorAll<HTMLElement>('[role="option"]')];
  options()[1].click();
  await userEvent.keyboard('{Delete}');
  // Of three views the second was deleted, so index 1 now holds the former third, which has to be
  // selected. The blank name below goes to that view.
  expect([options().length, options()[1].ariaSelected]).toEqual([2, 'true']);
  await userEvent.fill(topDialog()!.querySelector('input')!, '  ');
  await pressInDialog('OK');
  await editing;
  expect(savedViews(editor.doc).map(({ name }) => name)).toEqual(['View 1', 'View']);
});

test('a presentation goes through the artboards and leaves the last one shown active', async () => {
  const [board] = editor.doc.artboards;
  const boards = [0, 1, 2].map(i => ({ ...board, id: `b${i}`, name: `Slide ${i}`, x: i * 500 }));
  editor.doc.transact('Artboards', () => editor.doc.updateRoot({ artboards: boards }));
  editor.setActiveArtboard(1);
  const show = startPresentation(app)!;
  show.dialog.requestFullscreen = () => Promise.reject();
  expect(show.dialog.querySelector('canvas')!.ariaLabel).toBe('Slide 1, slide 2 of 3');
  await userEvent.keyboard('{Home}{ArrowLeft}{PageDown}{PageDown}{Enter}');
  expect(show.index).toBe(2);
  const swipe = (from: number, to: number) => {
    for (const [type, clientX] of [
      ['pointerdown', from],
      ['pointerup', to],
    ] as const)
      show.dialog.dispatchEvent(new PointerEvent(type, { clientX }));
  };
  // Moving 50 pixels to the right goes back from slide 2 to 1. The 30 pixels below are too short
  // for a swipe and act as a click, which goes forward again.
  swipe(100, 150);
  expect(show.index).toBe(1);
  swipe(100, 130);
  expect(show.index).toBe(2);
  show.end();
  expect([editor.activeArtboard, document.querySelector('dialog')]).toEqual([2, null]);
});

test('a slide shows pictures that the canvas has never drawn, as soon as they are decoded', async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 4, height: 4 });
  canvas.getContext('2d')!.fillRect(0, 0, 4, 4);
  const { doc } = editor;
  const [board] = doc.artboards;
  doc.assets.set('photo', { data: canvas.toDataURL(), mime: 'image/png' });
  // The picture and its artboard lie 90,000 units to the right of what the canvas shows, so normal
  // drawing has had no reason to decode it.
  doc.transact('Far away', () => {
    doc.insert(createImage('photo', 400, 300, [1, 0, 0, 1, 90_000, 0]), editor.activeLayerId!);
    doc.updateRoot({ artboards: [board, { ...board, id: 'far', x: 90_000 }] });
  });
  editor.setActiveArtboard(1);
  const { dialog, end } = startPresentation(app)!;
  const slide = dialog.querySelector('canvas')!;
  const middle = () =>
    slide
      .getContext('2d')!
      .getImageData(slide.width / 2, slide.height / 2, 1, 1)
      .data.join();
  // The slide is first drawn with its white background alone. Once the black picture is decoded,
  // the slide has to be redrawn without any input.
  expect(middle()).toBe('255,255,255,255');
  await vi.waitFor(() => expect(middle()).toBe('0,0,0,255'));
  end();
});
