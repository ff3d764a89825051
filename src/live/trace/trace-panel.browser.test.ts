/*
 * Tests the Image Trace panel in a real browser, with a document that holds one small image. The
 * setup traces that image by command and opens the panel, and the tests then work its controls and
 * look at the document, the undo steps and the preferences. Tracing runs in the background, so
 * tests that change options or the image wait with `traced` before they read colors.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createImage } from '../../core/document/create-node';
import '../../filters/gallery-effect';
import { installImageTrace } from './install';
import { isTraceObject, isTraceStale, type TraceNode } from './trace-object';

let hand: Hand;
const trace = () => hand.editor.doc.children('layer').find(isTraceObject) as TraceNode;
/**
 * Reads the fill color of a shape, or its stroke color if it has no fill. Gives undefined while
 * there is no result.
 */
const colors = () => trace().live.result?.shapes.map(shape => ('f' in shape ? shape.f : shape.s));
const panel = () => document.querySelector<HTMLElement>('.panel-traceImage')!;
const choose = (label: string, value: string) => {
  const select = panel().querySelector<HTMLSelectElement>(`select[aria-label="${label}"]`)!;
  select.value = value;
  select.dispatchEvent(new Event('change', { bubbles: true }));
};
const press = (label: string) =>
  [...panel().querySelectorAll('button')]
    .find(button => (button.ariaLabel ?? button.textContent) === label)!
    .click();
/**
 * Waits until the stored key matches the current image and options, for at most ten seconds.
 */
const traced = () => vi.waitFor(() => expect(isTraceStale(hand.editor.doc, trace())).toBe(false), 10_000);

beforeEach(async () => {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [120, 80];
  const context = canvas.getContext('2d')!;
  // White covers the whole width, then red covers the left 60 of 120 pixels, so a color trace has
  // exactly two colors.
  for (const [color, width] of [
    ['#ffffff', 120],
    ['#e30613', 60],
  ] as const) {
    context.fillStyle = color;
    context.fillRect(0, 0, width, 80);
  }
  const doc = drawing(createImage('photo', 120, 80, [1, 0, 0, 1, 50, 50], { id: 'i' }));
  // The asset has to be stored under the name that the image node refers to.
  doc.assets.set('photo', { data: canvas.toDataURL(), mime: 'image/png' });
  hand = await startHand(doc, installImageTrace);
  hand.editor.select(['i']);
  // The first test reads colors without waiting, so the result has to be there when this setup
  // ends.
  await hand.app.commands.run('trace.make');
  hand.app.openPanel('traceImage');
  await vi.waitFor(() => expect(panel().querySelector('select')).toBeTruthy());
});
afterEach(() => hand.close());

test('other options are traced by themselves, and undo brings the old result back with them', async () => {
  const { doc } = hand.editor;
  expect(colors()!.sort()).toEqual(['#e30613', '#ffffff']);
  choose('Mode', 'gray');
  // The new options are in the document as soon as the event returns, while the result still has
  // the old key.
  expect(isTraceStale(doc, trace())).toBe(true);
  await traced();
  expect(colors()).not.toContain('#e30613');
  // Storing the gray result adds no third step, because `storeTraceResult` writes it outside the
  // history.
  expect(hand.steps()).toEqual(['Trace Image', 'Trace Options']);
  doc.undo();
  // Undo restores the old options and the old result, so their keys match at once and nothing
  // needs to be traced.
  expect(isTraceStale(doc, trace())).toBe(false);
  expect(colors()).toContain('#e30613');
  doc.redo();
  expect(isTraceStale(doc, trace())).toBe(false);
});

test('what has nothing to do with a trace lets it go on', async () => {
  const { doc } = hand.editor;
  let endings = 0;
  // A value of null marks the end of a job. A job that was stopped and started again would be
  // counted more than once.
  hand.app.on('trace-progress', ({ value }) => value === null && endings++);
  choose('Mode', 'gray');
  // Opacity and the document name aren't part of the result key, so the running job stays valid.
  doc.transact('Fade', () => doc.update(trace().id, { opacity: 0.5 }));
  doc.transact('Rename', () => doc.updateRoot({ name: 'Poster' }));
  await traced();
  expect(endings).toBe(1);
});

test('a picture that is put in the place of the traced one is traced', async () => {
  const { doc } = hand.editor;
  const canvas = document.createElement('canvas');
  canvas.getContext('2d')!.fillStyle = '#003da5';
  // Larger than a canvas of default size, 300 by 150, so the picture has a single color.
  canvas.getContext('2d')!.fillRect(0, 0, 400, 400);
  doc.assets.set('other', { data: canvas.toDataURL(), mime: 'image/png' });
  // The asset is part of the key, so this alone makes the result stale, with the options
  // unchanged.
  doc.transact('Relink', () => doc.update('i', { asset: 'other' } as never));
  await traced();
  expect(colors()).toEqual(['#003da5']);
});

test('comparing leaves the document as it is', () => {
  // Comparing must not write to the nodes, so their version and the stored view both have to stay
  // the same.
  const { version } = hand.editor.doc.nodes;
  press('Compare with source image');
  expect(hand.editor.doc.nodes.version).toBe(version);
  expect(trace().live.view).toBe('result');
});

test('own presets get names that no other has', async () => {
  const { prefs } = hand.app;
  // With "Custom 2" taken, the dialog is expected to offer "Custom 1".
  prefs.set('tracePresets', [{ id: 'user-a', label: 'Custom 2', options: { colors: 5 } }]);
  press('Preset options');
  const save = await vi.waitFor(() => {
    const item = [...document.querySelectorAll<HTMLElement>('[role=menuitem]')].find(each =>
      each.textContent?.startsWith('Save as New Preset'),
    );
    // Throwing makes `vi.waitFor` try again until the menu is open.
    if (!item) throw new Error('No menu');
    return item;
  });
  save.click();
  await vi.waitFor(() => expect(topDialog()?.querySelector('input')?.value).toBe('Custom 1'));
  await pressInDialog('Save');
  await vi.waitFor(() => expect(prefs.get('tracePresets')).toHaveLength(2));
  // The new preset comes after the existing one, and the trace now refers to it.
  expect(trace().live.preset).toBe(prefs.get('tracePresets')[1].id);
});
