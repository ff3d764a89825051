/*
 * Tests the task bar in a browser against a document with a plain path, a rectangle shape, a text,
 * a group and a live group. Each test gets a new app, shared with the helpers through `hand` and
 * `bar`. The bar refreshes in an animation frame or after a short rest, so checks that depend on
 * such a refresh poll. Hiding the bar and changing its preferences take effect at once and are
 * checked directly.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { createGroup, createText } from '../core/document/create-node';
import type { Node } from '../core/document/node';
import { lastInput } from '../shell/ui/last-input';
import { installType } from '../type/install';
import { installTaskbar } from './install';

let hand: Hand;
let bar: HTMLElement;

const group = { ...createGroup(), id: 'g' } as Node;
const shape = { kind: 'rect', cx: 125, cy: 125, w: 50, h: 50, radii: [0, 0, 0, 0] } as const;

beforeEach(async () => {
  const doc = drawing(
    rectPath('path', 20, 20, 50, 50),
    rectPath('rect', 100, 100, 50, 50, { shape: shape as never }),
    createText('Hi', 200, 50, { id: 'text' }),
    [group, rectPath('in', 300, 20, 10, 10)],
    { ...group, id: 'live', live: { kind: 'toString' } } as Node,
  );
  hand = await startHand(doc, app => {
    installTaskbar(app);
    installType(app);
  });
  bar = hand.app.taskbar;
  // The bar's class is imported only once there is an active editor. Until the bar shows, nothing
  // reacts to the events that the tests send.
  await vi.waitUntil(() => !bar.hidden);
  return () => hand.close();
});

/**
 * Buttons with only an icon are known by their ARIA label, others by their text. Inputs such as
 * the font size are left out.
 */
const labels = () => [...bar.querySelectorAll('button')].map(each => each.ariaLabel ?? each.textContent);
const isShown = () => !bar.hidden;
const top = () => Number.parseInt(bar.style.top, 10);
const key = (name: string, keys: KeyboardEventInit = {}) =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, ...keys }));
const pointer = (type: string) =>
  hand.app.canvasHost.dispatchEvent(
    new PointerEvent(type, { bubbles: true, clientX: 500, clientY: 300, pointerId: 1, buttons: 1 }),
  );

it('offers what is done most with the kind of object that is selected', async () => {
  const { app, editor } = hand;
  // Commands that this app doesn't register get no button, which is why `Offset Path` and `Expand`
  // are missing here.
  const cases: [string[], string[]][] = [
    [['path'], ['Edit Path', 'Fill', 'Stroke', 'Lock']],
    [['rect'], ['Edit Path', 'Shape Properties', 'Fill', 'Stroke', 'Lock']],
    [['text'], ['Create Outlines', 'Fill', 'Stroke', 'Lock']],
    [['g'], ['Ungroup', 'Isolate', 'Fill', 'Stroke', 'Lock']],
    [['live'], ['Fill', 'Stroke', 'Lock']],
    [
      ['path', 'rect'],
      ['Group', 'Align', 'Fill', 'Stroke'],
    ],
  ];
  for (const [ids, expected] of cases) {
    editor.select(ids);
    await expect.poll(labels).toEqual(['Move task bar', ...expected, 'More options']);
  }
  // The kind of selection stays `multiple`, so only the larger number of commands changes the
  // bar's key and makes it rebuild.
  app.commands.register({ id: 'pathfinder.unite', label: 'Unite', run: () => {} });
  editor.select(['path', 'rect', 'g']);
  await expect.poll(labels).toContain('Unite');

  // A button that says what its command says goes on doing so.
  let name = 'Edit Contents';
  app.commands.register({ id: 'own.name', label: () => name, run: () => {} });
  app.taskbarExtras = [(_, make) => make.cmdButton('own.name')];
  editor.select(['g']);
  await expect.poll(labels).toContain('Edit Contents');
  name = 'Edit Envelope';
  // The selection is the same, so the button isn't rebuilt; the refresh writes the new label into
  // it.
  app.emit('chrome');
  await expect.poll(labels).toContain('Edit Envelope');
  app.taskbarExtras = [];

  editor.select(['text']);
  const size = await vi.waitUntil(() => bar.querySelector('input'));
  size.focus();
  size.value = '30';
  size.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect([editor.doc.get('text'), editor.doc.undoLabel]).toMatchObject([
    { char: { fontSize: 30 } },
    'Font Size',
  ]);
});

it('stands below the selection, and above it where the canvas ends, unless it is pinned', async () => {
  const { app, editor } = hand;
  editor.select(['path']);
  await expect.poll(labels).toContain('Edit Path');
  const host = app.views.get(editor)!.host.getBoundingClientRect();
  const offset = host.top - bar.parentElement!.getBoundingClientRect().top;
  // The path spans 20 to 70 in y, and the gap to the bar is 18. `offset` converts from the canvas
  // to the element that the bar is placed in.
  await expect.poll(top).toBe(Math.round(offset + 70 + 18));
  // The path now spans from 60 to 10 pixels above the lower edge of the canvas. The gap and the
  // bar don't fit below it, so the bar flips above the path.
  editor.view.set({ panY: host.height - 80 });
  editor.viewChanged();
  expect(isShown()).toBe(false);
  await expect.poll(isShown).toBe(true);
  expect(top()).toBe(Math.round(offset + host.height - 60 - 18 - bar.offsetHeight));

  app.prefs.set('taskbarPos', { x: 40, y: 50 });
  editor.view.set({ panY: 0 });
  editor.viewChanged();
  expect([isShown(), top()]).toEqual([true, 50]);
  app.prefs.set('taskbarPos', null);
  expect(top()).toBe(Math.round(offset + 70 + 18));

  // The buttons that end what is edited in place stay within reach.
  editor.isolation = 'g';
  editor.emit('isolation');
  // The path ends at 70 - 80 = -10, so with the gap the bar would stand at 8, if the isolation bar
  // didn't set a larger minimum.
  editor.view.set({ panY: -80 });
  editor.viewChanged();
  const exit = () => document.querySelector('.isolation-bar')!.getBoundingClientRect();
  await expect.poll(isShown).toBe(true);
  expect([exit().height > 0, bar.getBoundingClientRect().top > exit().bottom]).toEqual([true, true]);
});

it('is away while something is drawn or written', async () => {
  const { app, editor, click } = hand;
  pointer('pointerdown');
  expect(isShown()).toBe(false);
  editor.select(['path']);
  // Waits out the frame in which the bar would refresh after the new selection. The pointer is
  // still down, so the bar must stay hidden.
  await new Promise(resolve => app.on('chrome', () => requestAnimationFrame(resolve)));
  expect(isShown()).toBe(false);
  pointer('pointerup');
  await expect.poll(isShown).toBe(true);

  app.setTool('pencil');
  await expect.poll(isShown).toBe(false);
  app.setTool('pen');
  await expect.poll(isShown).toBe(true);
  editor.clearSelection();
  click([300, 200]);
  await expect.poll(isShown).toBe(false);
  click([350, 250]);
  hand.key('Escape');
  await expect.poll(isShown).toBe(true);
  app.setTool('type');
  editor.clearSelection();
  click([300, 300]);
  await expect.poll(isShown).toBe(false);
  key('Escape');
  await expect.poll(isShown).toBe(true);
});

it('has the keys only for those who ask for them', async () => {
  const { app, editor } = hand;
  editor.select(['g']);
  await expect.poll(labels).toContain('Ungroup');
  lastInput.byPointer = false;
  await app.commands.run('window.focusTaskbar');
  const focused = () => document.activeElement!.ariaLabel ?? document.activeElement!.textContent;
  // The grip is the first control, but the tab stop starts on the one after it.
  expect(focused()).toBe('Ungroup');
  key('ArrowRight');
  expect(focused()).toBe('Isolate');
  key('End');
  // The step past the last control wraps round to the first, the grip.
  key('ArrowRight');
  expect(focused()).toBe('Move task bar');
  const y = top();
  key('ArrowUp', { altKey: true, shiftKey: true });
  expect([app.prefs.get('taskbarPos')?.y, top()]).toEqual([y - 20, y - 20]);
  key('ArrowRight');
  (document.activeElement as HTMLElement).click();
  // Ungrouping leaves the inner path selected. The rebuild removes the focused button, so the bar
  // moves the focus to the first control after the grip.
  await expect.poll(focused).toBe('Edit Path');
  key('Escape');
  expect(document.activeElement).toBe(app.canvasHost);
  await app.commands.run('window.contextualTaskbar');
  expect([isShown(), app.commands.isEnabled('window.focusTaskbar')]).toEqual([false, false]);
});
