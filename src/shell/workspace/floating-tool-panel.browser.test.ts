/*
 * Checks the floating toolbar against a stub app: an emitter with three tool classes, a working
 * setTool and a mocked showMenuAt. The tests open a panel, act on it through keys, clicks, drops
 * or pointer events, and compare its buttons and the calls recorded by the shared `changed` mock,
 * which is cleared after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Emitter } from '../../base/emitter';
import type { App } from '../app/app';
import { type FloatingToolPanelOptions, floatingToolPanel } from './floating-tool-panel';

const changed = vi.fn();
let app: App;
let panel: ReturnType<typeof floatingToolPanel>;

beforeEach(() => {
  const toolClasses = new Map(
    ['pen', 'line', 'star'].map(id => [id, { id, label: id, icon: id, shortcut: '' }]),
  );
  // The id is written before the event goes out, because the panel reads app.toolId when it hears
  // of the change.
  const setTool = (id: string) => {
    Object.assign(app, { toolId: id });
    app.emit('tool', id);
  };
  app = Object.assign(new Emitter(), {
    toolClasses,
    toolId: 'line',
    setTool,
    showMenuAt: vi.fn(),
  }) as unknown as App;
});
afterEach(() => {
  panel.remove();
  changed.mockClear();
});

/**
 * The default ids repeat `pen` and include the unknown `gone`, so the panel shows only pen and
 * line. Without `sections` there is no add button.
 */
function open(options: Partial<FloatingToolPanelOptions> = {}): void {
  panel = floatingToolPanel(app, {
    ids: ['pen', 'pen', 'gone', 'line'],
    label: 'Mine',
    x: 80,
    y: 80,
    onChange: changed,
    ...options,
  });
}
const buttons = () => [...panel.el.querySelectorAll<HTMLElement>('[data-tool], [aria-label="Add tool"]')];
const tools = () => buttons().flatMap(({ dataset }) => dataset.tool ?? []);
const button = (label: string) => panel.el.querySelector<HTMLElement>(`[aria-label="${label}"]`)!;
const drop = (type: string, id: string) => {
  const dataTransfer = new DataTransfer();
  dataTransfer.setData(type, id);
  panel.el.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
};

test('it shows known tools once, follows the current one, and is one stop of the Tab key', async () => {
  open();
  expect(tools()).toEqual(['pen', 'line']);
  const states = () => buttons().map(each => [each.ariaPressed, each.tabIndex]);
  expect(states()).toEqual([
    ['false', -1],
    ['true', 0],
  ]);
  button('line').focus();
  // Line is the last button, so the arrow key wraps round to pen, and Enter then clicks it.
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect([app.toolId, states()]).toEqual([
    'pen',
    [
      ['true', 0],
      ['false', -1],
    ],
  ]);
});

test('tools can be dropped in and added from a menu that offers only what is missing', () => {
  open({ sections: [{ label: 'Tools', ids: ['pen', 'line', 'star'] }] });
  const offered = () => {
    button('Add tool').click();
    return vi.mocked(app.showMenuAt).mock.lastCall![1];
  };
  expect(offered()).toMatchObject([{ label: 'Tools', submenu: [{ label: 'star' }] }]);
  drop('text/x-tq-toolbar', 'star');
  // This id isn't in toolClasses, so the drop is refused and `changed` keeps its single call, from
  // the star.
  drop('text/x-tq-tool', 'gone');
  expect([tools(), changed.mock.calls]).toEqual([
    ['pen', 'line', 'star'],
    [[{ ids: ['pen', 'line', 'star'] }]],
  ]);
  expect(offered()).toMatchObject([{ label: 'Every tool is in this toolbar', enabled: false }]);
});

test('it is moved by its head and stays inside the window', () => {
  open({ x: 100, y: 100 });
  const head = panel.el.firstElementChild as HTMLElement;
  // A synthetic event has no active pointer behind it, and the browser's own method would throw
  // for its id.
  head.setPointerCapture = () => {};
  const point = (type: string, clientX: number, clientY: number) =>
    head.dispatchEvent(new PointerEvent(type, { clientX, clientY, pointerId: 1, bubbles: true }));
  point('pointerdown', 110, 110);
  // From a panel at 100, x becomes 100 - 500 - 110 = -510 and is clamped to 0, while y becomes 100
  // + 130 - 110 = 120.
  point('pointermove', -500, 130);
  point('pointerup', -500, 130);
  expect(changed.mock.calls).toEqual([[{ x: 0, y: 120 }]]);
});
