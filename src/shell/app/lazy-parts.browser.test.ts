import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openApp } from '../../../test/fixtures/open-app';
import { IS_MAC } from '../../base/platform';
import { overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { Tool } from '../../editing/gestures/tool';
import { editingCommands } from '../../tools/commands/editing-commands';
import { lazyPanel } from '../panels/lazy-panel';
import { Panel } from '../panels/panel';
import { buildElement } from '../ui/build-element';
import type { App } from './app';

const calls: string[] = [];

class InkTool extends Tool {
  override activate(): void {
    calls.push('activate');
    this.setCursor('cell');
  }
  override deactivate(): void {
    calls.push('deactivate');
  }
  override onPointerDown(): void {
    calls.push('down');
  }
  override onPointerMove(): void {
    calls.push('move');
  }
  override onPointerUp(): void {
    calls.push('up');
  }
  override onKeyDown({ key }: KeyboardEvent): boolean {
    if (key !== 'v') calls.push(key);
    return key !== 'v';
  }
  override openOptions(): void {
    calls.push('options');
  }
}

class InkPanel extends Panel {
  override build(): void {
    this.el.append(buildElement('button', 'Dip'));
  }
  override update(): void {
    calls.push('update');
  }
  override menu() {
    return [{ label: 'Empty the Well', run: () => {} }];
  }
}

let app: App;
let gate: Promise<void>;
/** Lets the modules arrive, or fail to. */
let arrive: () => void;
let fail: () => void;

beforeEach(async () => {
  calls.length = 0;
  app = await openApp(({ commands }) => commands.register(editingCommands()));
  gate = new Promise<void>((resolve, reject) => {
    arrive = resolve;
    fail = () => reject(new Error('offline'));
  });
  gate.catch(() => {});
  app.registerTool(
    lazyTool(
      { id: 'ink', label: 'Ink Tool', icon: 'pen-tool', hint: 'Drag to ink', ownKeys: ['Delete'] },
      async () => {
        await gate;
        return InkTool;
      },
    ),
  );
  app.dock.register(
    lazyPanel({ id: 'ink', title: 'Ink', icon: 'pen-tool' }, async () => {
      await gate;
      return InkPanel;
    }),
  );
  app.newDocument();
});
afterEach(() => app.destroy());

const point = (type: string, clientX = 400) =>
  app.canvasHost.dispatchEvent(
    new PointerEvent(type, { pointerId: 1, clientX, clientY: 300, buttons: 1, bubbles: true }),
  );
const here = () => vi.waitFor(() => expect(app.getTool('ink')).toBeInstanceOf(InkTool));

test('a tool shows its names at once and does what was drawn before it came, in the middle of the drag', async () => {
  app.setTool('ink');
  expect(app.root.querySelector('.statusbar')!.textContent).toContain('Drag to ink');
  expect(app.canvasHost.style.cursor).toBe('crosshair');
  point('pointerdown');
  point('pointermove');
  expect(calls).toEqual([]);
  expect(app.canvasHost.style.cursor).toBe('progress');
  arrive();
  await here();
  point('pointerup');
  expect(calls).toEqual(['activate', 'down', 'move', 'up']);
  expect([app.editor!.tool, app.canvasHost.style.cursor]).toEqual([app.tool, 'cell']);
});

test('keys that follow a press are for what it begins, unless the tool has no use for them', async () => {
  const run = vi.spyOn(app.commands, 'run');
  const press = (key: string, keys: KeyboardEventInit = {}) =>
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key, code: `Key${key.toUpperCase()}`, bubbles: true, ...keys }),
    );
  app.toolKeys.set('s', 'selection').set('v', 'selection');
  app.setTool('ink');
  press('s');
  expect(app.toolId).toBe('selection');
  app.setTool('ink');
  point('pointerdown');
  point('pointerup');
  for (const key of 'sos') press(key);
  press('a', { ctrlKey: true });
  press('v');
  for (const type of ['pointerdown', 'pointerup']) point(type, 450);
  expect([app.toolId, run.mock.calls]).toEqual(['ink', []]);
  arrive();
  await here();
  expect(run.mock.calls).toEqual([['select.all']]);
  expect([calls, app.toolId]).toEqual([['activate', 'down', 'up', 's', 'o', 's', 'deactivate'], 'selection']);
});

test('a stroke is drawn before another tool is chosen, but not in another document', async () => {
  app.setTool('ink');
  for (const type of ['pointerdown', 'pointerup']) point(type);
  app.newDocument();
  for (const type of ['pointerdown', 'pointerup']) point(type, 450);
  app.setTool('selection');
  arrive();
  await here();
  expect([calls, app.toolId]).toEqual([['activate', 'down', 'up', 'deactivate'], 'selection']);
});

test.each([
  { meanwhile: 'nothing', drawn: ['activate', 'down', 'up', 'deactivate'] },
  { meanwhile: 'another document', drawn: ['activate', 'deactivate'] },
])('a tool that a later feature replaces first draws its stroke, then gives way: $meanwhile', async row => {
  app.setTool('ink');
  point('pointerdown');
  class QuillTool extends InkTool {
    static override readonly id = 'ink';
    override onPointerDown = () => void calls.push('quill');
  }
  app.registerTool(QuillTool);
  point('pointerup');
  if (row.meanwhile === 'another document') app.newDocument();
  arrive();
  await vi.waitFor(() => expect(app.tool instanceof QuillTool).toBe(true));
  for (const type of ['pointerdown', 'pointerup']) point(type, 450);
  expect(calls).toEqual([...row.drawn, 'activate', 'quill', 'up']);
});

test('what is written after a press is written once the tool has come', async () => {
  class NoteTool extends Tool {
    override onPointerUp(): void {
      const note = document.createElement('textarea');
      note.addEventListener('input', () => calls.push(note.value));
      app.canvasHost.append(note);
      note.focus();
    }
  }
  const names = { id: 'note', label: 'Note Tool', icon: 'pen-tool' };
  app.registerTool(lazyTool(names, () => gate.then(() => NoteTool)));
  app.setTool('note');
  for (const type of ['pointerdown', 'pointerup']) point(type);
  for (const key of 'hi')
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  arrive();
  await vi.waitFor(() => expect(calls).toEqual(['h', 'hi']));
});

test('keys that wait for a tool reach it although Mod holds another one when it comes', async () => {
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const selecting = vi.spyOn(app.getTool('selection')!, 'onKeyDown').mockReturnValue(true);
  app.setTool('ink');
  press('Enter');
  press('s');
  press(IS_MAC ? 'Meta' : 'Control');
  arrive();
  await here();
  expect(calls).toEqual(['activate', 'Enter', 's']);
  expect(selecting).not.toHaveBeenCalled();
  expect(app.input.currentTool()!.id).toBe('selection');
});

test('a key that the tool takes from a command waits for it', async () => {
  const run = vi.spyOn(app.commands, 'run');
  app.setTool('ink');
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true }));
  arrive();
  await here();
  expect([calls, run.mock.calls]).toEqual([['activate', 'Delete'], []]);
});

test('a tool that could not be fetched says so and is fetched again', async () => {
  app.setTool('ink');
  point('pointerdown');
  fail();
  await vi.waitFor(() => expect(app.toastHost.textContent).toContain('The Ink Tool could not be loaded.'));
  expect(app.canvasHost.style.cursor).toBe('crosshair');
  expect(app.getTool('ink')).not.toBeInstanceOf(InkTool);
});

test('a panel opens at once and gets content, menu and focus when it has come', async () => {
  app.openPanel('ink');
  const flyout = app.dock.el.querySelector<HTMLElement>('.panel-flyout')!;
  expect(flyout.ariaLabel).toBe('Ink');
  expect(document.activeElement).toBe(flyout);
  arrive();
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Dip'));
  expect(flyout.querySelector<HTMLElement>('.panel-flyout-head button')!.hidden).toBe(false);
  expect(app.dock.flyoutId).toBe('ink');
  expect(calls).toContain('update');
  app.dock.closeFlyout();
  app.openPanel('ink');
  expect(flyout.querySelectorAll('.panel-flyout-body button')).toHaveLength(1);
});

test('an application that has ended leaves no hooks, listeners or elements', async () => {
  arrive();
  const painters = [...overlayPainters];
  const other = await openApp(each => {
    const painter = () => {};
    overlayPainters.add(painter);
    each.own(() => overlayPainters.delete(painter));
  });
  other.newDocument();
  other.destroy();
  expect([...overlayPainters]).toEqual(painters);
  expect(document.querySelectorAll('.tooltip, .topbar')).toHaveLength(0);
});
