/*
 * Runs the navigator panel inside a started app and checks it from outside: canvas pixels tell
 * what was painted, and the view's center, pan and zoom tell what pointer and key events did. One
 * red rectangle of 600 by 400 is the artwork, so the middle pixel shows whether a repaint
 * happened. The margin arithmetic is checked directly, without the panel.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { Document } from '../../core/document/document';
import { menuItems } from '../../shell/commands/menu-items';
import { installArrangeFeatures } from '../install';
import { navigatorBounds } from './overview';

let hand: Hand;
let panel: HTMLElement;

const RED = { type: 'solid', color: '#ff0000' } as const;

beforeEach(async () => {
  hand = await startHand(drawing(rectPath('a', 0, 0, 600, 400, { fill: RED })), installArrangeFeatures);
  hand.app.openPanel('navigator');
  panel = hand.app.dock.panels.get('navigator')!.el;
  await vi.waitUntil(() => panel.querySelector('canvas'));
  // Vitest runs a function returned from beforeEach after the test, so the app is closed even when
  // an expectation fails.
  return () => hand.close();
});

const find = (selector: string) => panel.querySelector<HTMLElement>(selector)!;
/** The color in the middle of the picture. */
const middle = () => {
  const canvas = panel.querySelector('canvas')!;
  const [r, g, b] = canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data;
  return [r, g, b].join();
};
const pointer = (type: string, x: number, y: number) => {
  // Events carry viewport coordinates, while x and y count from the corner of the picture.
  const { left, top } = find('.navigator-picture').getBoundingClientRect();
  const at = { clientX: left + x, clientY: top + y, pointerId: 1, bubbles: true };
  find('.navigator-picture').dispatchEvent(new PointerEvent(type, at));
};
const center = () => {
  const { view } = hand.editor;
  const { x, y } = view.toDoc(view.width / 2, view.height / 2);
  return [Math.round(x), Math.round(y)];
};

it('shows the whole document, and follows it only while somebody sees that', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  await expect.poll(middle).toBe('255,0,0');
  const paint = (color: string) => doc.transact('Fill', () => doc.update('a', { fill: { ...RED, color } }));
  // Promises and clocks stay real. A single object never reaches the pause after 20 parts in
  // drawOverview, so a repaint completes without waiting and its pixels can be read right after
  // the timers advance.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  paint('#00ff00');
  vi.advanceTimersByTime(300);
  expect(middle()).toBe('255,0,0');
  vi.advanceTimersByTime(100);
  expect(middle()).toBe('0,255,0');
  app.dock.closeFlyout();
  // With the flyout closed, even a full second brings no repaint. Reopening the panel paints the
  // missed change at once.
  paint('#0000ff');
  vi.advanceTimersByTime(1000);
  expect(middle()).toBe('0,255,0');
  vi.useRealTimers();
  app.openPanel('navigator');
  expect(middle()).toBe('0,0,255');
});

it('moves and zooms the view', async () => {
  const { app, editor } = hand;
  await expect.poll(middle).toBe('255,0,0');
  editor.view.set({ zoom: 4 });
  editor.view.centerOn(300, 200);
  editor.viewChanged();
  // Synthetic events have no active pointer, and the real method throws for an unknown pointer ID.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {});
  pointer('pointerdown', 122, 85);
  pointer('pointermove', 122, 85);
  expect(center()).toEqual([300, 200]);
  // The artboard is 600 wide and 650 with margins, so the scale is at most 240 / 650, about 0.37.
  // Moving 20 pixels is then at least 54 document units, well past 340.
  pointer('pointermove', 142, 85);
  expect([center()[0] > 340, center()[1]]).toEqual([true, 200]);
  pointer('pointerup', 142, 85);
  pointer('pointerdown', 30, 40);
  pointer('pointerup', 30, 40);
  expect(center()[0]).toBeLessThan(100);

  // After a click the arrows go on with the view.
  await expect.poll(() => document.activeElement).toBe(find('.navigator-picture'));
  const before = editor.view.panX;
  const key = new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true });
  find('.navigator-picture').dispatchEvent(key);
  expect(editor.view.panX).toBeCloseTo(before - Math.min(editor.view.width, editor.view.height) / 10);
  const field = panel.querySelector<HTMLInputElement>('.navigator-zoom')!;
  field.value = '250';
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect([editor.view.zoom, field.value]).toEqual([2.5, '250%']);

  const [artboardOnly] = menuItems(app, app.dock.panels.get('navigator')!.menu());
  artboardOnly.run!(app);
  expect(app.prefs.get('navigator').artboardOnly).toBe(true);
});

it('has some room around what there is', () => {
  const doc = Document.create();
  doc.nodes.set('root', { ...doc.root, artboards: [] });
  // Without artboards and artwork the default page of 612 by 792 counts: 792 * 0.04 + 1 = 32.68 on
  // each side.
  expect(navigatorBounds(doc, null, null).x).toBeCloseTo(-32.68);
  const { editor } = hand;
  const far = { x: 1000, y: 0, w: 10, h: 10 };
  expect(navigatorBounds(editor.doc, null, far).w).toBeCloseTo(1010 * 1.08 + 2);
  expect(navigatorBounds(editor.doc, editor.artboard(), far).w).toBeCloseTo(600 * 1.08 + 2);
});
