import { afterEach, expect, test, vi } from 'vitest';
import { Preferences } from '../../core/document/preferences';
import { Tool } from '../../editing/gestures/tool';
import { installLayers } from '../../layers/install';
import { installTools } from '../../tools/install';
import { Panel } from '../panels/panel';
import { installViewAndWindow } from '../workspace/install';
import type { App } from './app';
import { startApp } from './start-app';

class Early extends Panel {
  static override readonly id = 'swatches';
  static override readonly title = 'Swatches';
}
class Late extends Panel {
  static override readonly id = 'character';
  static override readonly title = 'Character';
  static override readonly shortcut = 'F9';
}

let app: App;
/** The commands that ran. */
let ran: string[];
afterEach(() => app.destroy());

/** The program before its later features are there, and what brings them. */
async function startHalf(prefs = new Preferences(null), failures = 0): Promise<() => void> {
  let left = failures;
  document.body.innerHTML = '<div id="app" style="height: 600px"></div><div id="live-region"></div>';
  let finish = () => {};
  const promise = new Promise<void>(resolve => {
    finish = resolve;
  });
  ran = [];
  app = await startApp({
    prefs,
    sdkTimeout: 0,
    install(app) {
      installTools(app);
      installLayers(app);
      installViewAndWindow(app);
      app.registerPanel(Early);
    },
    async installLater(app) {
      await promise;
      if (left-- > 0) throw new Error('offline');
      app.registerPanel(Late);
      for (const id of ['blend', 'mesh'])
        app.registerTool(
          class extends Tool {
            static override readonly id = id;
          },
        );
      app.commands.register({
        id: 'object.rasterize',
        label: 'Rasterize...',
        shortcut: 'F8',
        run: () => ran.push('late'),
      });
    },
  });
  app.commands.register({ id: 'early', label: 'Early', shortcut: 'F7', run: () => ran.push('early') });
  return finish;
}
const press = (key: string, target: Element = app.canvasHost) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true }));

test('keys that nobody knows yet wait for later features, and those after them keep their turn', async () => {
  const finish = await startHalf();
  press('Control');
  press('F7');
  press('F8');
  press('F7');
  press('F9');
  expect(press('Tab')).toBe(true);
  expect(ran).toEqual(['early']);
  finish();
  await vi.waitUntil(() => app.dock.flyoutId === 'character');
  expect(ran).toEqual(['early', 'late', 'early']);
});

test('without a connection keys are given up, and the next menu tries again', async () => {
  const finish = await startHalf(undefined, 1);
  press('F8');
  finish();
  await vi.waitUntil(() => document.querySelector('.toasts')?.textContent?.includes('could not be loaded'));
  // An idle page may have tried again by itself.
  expect(ran).toEqual([]);
  app.menubar.querySelector('button')!.click();
  await vi.waitUntil(() => app.isComplete && document.querySelector('[role="menu"]'));
});

test('a menu opened too early shows all commands as soon as they are there', async () => {
  const finish = await startHalf();
  const button = [...app.menubar.querySelectorAll('button')].find(each => each.textContent === 'Object')!;
  button.click();
  expect(document.querySelector('[role="menu"]')).toBeNull();
  finish();
  const menu = await vi.waitUntil(() => document.querySelector('[role="menu"]'));
  expect(menu.textContent).toContain('Rasterize...');
});

test('later panels stand where the arrangement of the window has them', async () => {
  const prefs = new Preferences(null);
  prefs.set('workspace', 'typography');
  prefs.set('dockTab', 'character');
  const finish = await startHalf(prefs);
  expect(app.dock.getLayout()).toMatchObject({ dock: ['properties'], active: 'properties' });
  finish();
  await vi.waitUntil(() => app.isComplete);
  expect(app.dock.getLayout()).toEqual({
    dock: ['properties', 'character'],
    strip: ['layers', 'swatches'],
    active: 'character',
  });
});

test('later tools are in the tool bar, unless the user has taken them out', async () => {
  const prefs = new Preferences(null);
  prefs.set('toolbarSet', 'custom');
  prefs.set('toolbarHidden', ['mesh', 'selection']);
  const finish = await startHalf(prefs);
  finish();
  await vi.waitUntil(() => app.isComplete);
  const shown = (id: string) => !!app.toolbar.list.querySelector(`[data-tools~="${id}"]`);
  expect(['blend', 'mesh', 'selection'].map(shown)).toEqual([true, false, false]);
});

test('a later tool takes the place of the one in hand, after the stroke that this is drawing', async () => {
  const heard: string[] = [];
  const finish = await startHalf();
  app.registerTool(
    class extends Tool {
      static override readonly id = 'mesh';
      override onPointerUp = () => void heard.push('release');
      override deactivate = () => void heard.push('laid down');
    },
  );
  app.newDocument();
  app.setTool('mesh');
  const early = app.tool;
  const point = (type: string) => app.canvasHost.dispatchEvent(new PointerEvent(type, { pointerId: 1 }));
  point('pointerdown');
  finish();
  await vi.waitUntil(() => app.isComplete);
  expect([heard, app.editor!.tool === early]).toEqual([[], true]);
  point('pointerup');
  expect(heard).toEqual(['release', 'laid down']);
  expect(app.tool).not.toBe(early);
  expect(app.editor!.tool).toBe(app.tool);
});
