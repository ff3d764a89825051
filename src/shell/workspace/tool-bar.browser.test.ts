import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp } from '../../../test/fixtures/open-app';
import { Tool, type ToolClass } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import { TOOLBAR_LAYOUT } from './tool-layout';

/**
 * Makes a tool class with nothing but its static data. Only `pencil` has a shortcut, which later
 * shows up in its flyout row as `pencil ToolN`.
 */
function tool(id: string): ToolClass {
  return class extends Tool {
    static override readonly id = id;
    static override readonly label = `${id} Tool`;
    static override readonly shortcut = id === 'pencil' ? 'N' : '';
  };
}

let app: App;
beforeEach(async () => {
  await page.viewport(1200, 800);
  const ids = ['pencil', 'smooth', 'lasso', 'rectangle', 'ellipse', 'flare', 'own-tool'];
  app = await openApp(each => ids.forEach(id => void each.registerTool(tool(id))));
  app.newDocument();
});
afterEach(() => {
  app.toolbar.closeFlyout();
  app.destroy();
});

/**
 * These helpers query the page on each call, because a rebuild or a closed flyout makes earlier
 * results stale.
 */
const buttons = () => [...app.toolbar.list.querySelectorAll('button')];
/**
 * `data-tools` lists all tools of a button, so `smooth` finds the button that shows `pencil`.
 */
const button = (id: string) => buttons().find(each => each.dataset.tools!.split(' ').includes(id))!;
/**
 * The prefix also matches roles such as `menuitemradio`.
 */
const flyoutRows = () => [...document.querySelectorAll<HTMLElement>('.icon-menu [role^="menuitem"]')];

test('what is missing or filtered out leaves no empty groups or titles', () => {
  const sections = () => [...app.toolbar.list.children].map(each => each.getAttribute('aria-label'));
  expect([sections(), buttons().length]).toEqual([['Select', 'Draw', 'Shapes'], 4]);
  // The filter takes effect with the next rebuild.
  app.toolbarFilter = id => id === 'smooth' || id === 'lasso';
  app.toolbar.rebuild();
  expect([sections(), buttons().map(each => each.ariaLabel)]).toEqual([
    ['Select', 'Draw'],
    ['lasso Tool', 'smooth Tool'],
  ]);
  // With `pencil` filtered out, one tool is left in the group, so the button no longer offers a
  // flyout.
  expect(button('smooth').matches('.has-group')).toBe(false);
});

test('a button stands for the tool used last, until the bar is built again', () => {
  app.setTool('smooth');
  app.setTool('lasso');
  // Choosing `lasso` from another group releases the button but leaves `smooth` on it.
  expect([button('smooth').ariaLabel, button('smooth').ariaPressed]).toEqual(['smooth Tool', 'false']);
  app.toolbar.rebuild();
  expect(button('smooth').ariaLabel).toBe('pencil Tool');
});

test('Alt-click goes through the group and starts again after its last tool', async () => {
  app.setTool('flare');
  // `flare` is the last of its group, so the next tool is the first, `rectangle`.
  await userEvent.click(button('flare'), { modifiers: ['Alt'] });
  expect(app.toolId).toBe('rectangle');
});

describe('the flyout', () => {
  test('opens when the button is held, and the release chooses nothing', async () => {
    // Fake timers let the hold pass at once. They are switched back before anything else needs
    // real time.
    vi.useFakeTimers();
    button('pencil').dispatchEvent(new PointerEvent('pointerdown', { button: 0 }));
    vi.advanceTimersByTime(350);
    vi.useRealTimers();
    expect(flyoutRows().map(row => row.textContent)).toEqual([
      'pencil ToolN',
      'smooth Tool',
      'Tear Off as Floating Tools',
    ]);
    // A `detail` of 1 marks a click by pointer, as the browser sends on release. It must not
    // choose `pencil`, so the tool stays `selection`.
    button('pencil').dispatchEvent(new MouseEvent('click', { detail: 1 }));
    expect(app.toolId).toBe('selection');
    flyoutRows()[1].click();
    expect([app.toolId, flyoutRows().length]).toEqual(['smooth', 0]);
  });

  test('is reached and left by keyboard, and closed by a press elsewhere', async () => {
    button('pencil').focus();
    await userEvent.keyboard('{ArrowRight}{ArrowUp}');
    // Two tools and the tear-off row make index 2 the last one, so ArrowUp right after opening
    // goes round to the end.
    expect(document.activeElement).toBe(flyoutRows()[2]);
    await userEvent.keyboard('{ArrowLeft}');
    expect([flyoutRows().length, document.activeElement]).toEqual([0, button('pencil')]);
    await userEvent.keyboard('{ArrowRight}');
    // It has to bubble to reach listeners above the body.
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    expect(flyoutRows().length).toBe(0);
  });

  test('tears a group off into a bar of its own', async () => {
    button('pencil').focus();
    await userEvent.keyboard('{ArrowRight}');
    flyoutRows()[2].click();
    const panel = document.querySelector('.floating-tools')!;
    expect(panel.ariaLabel).toBe('pencil tools');
    panel.querySelector<HTMLElement>('[aria-label^="Close"]')!.click();
    // Closing the bar removes it and returns focus to the button that the group came from.
    expect([panel.isConnected, document.activeElement]).toEqual([false, button('pencil')]);
  });
});

test('takes more columns where the window is low, unless the user wants one', () => {
  // The first value is the column class of the root, or undefined if there is none.
  const state = () => [app.root.className.match(/tools-\w+/)?.[0], app.toolbar.el.matches('.compact')];
  app.showHome();
  app.root.style.height = '310px';
  // At once, so that a large drawing isn't drawn for a wider canvas first.
  app.newDocument();
  // Checked without waiting, so the columns must be settled by the time `newDocument` returns.
  expect(state()).toEqual(['tools-two', false]);
  app.prefs.set('toolbarColumns', 1);
  app.root.style.height = '240px';
  // Refits directly instead of waiting for the new height to be noticed.
  app.toolbar.refit();
  expect([...state(), app.toolbar.el.matches('.overflowing')]).toEqual([undefined, true, true]);
});

test('the paint buttons run the commands of their keys, which they name', () => {
  // The spy still calls the real method, so the command does run.
  const run = vi.spyOn(app.commands, 'run');
  app.commands.setOverrides({ 'paint.swap': 'F8' });
  app.toolbar.refreshTips();
  const swap = app.toolbar.el.querySelector<HTMLElement>('[aria-label="Swap Fill and Stroke"]')!;
  expect(swap.dataset.tip).toBe('Swap Fill and Stroke (F8)');
  swap.click();
  expect(run).toHaveBeenCalledWith('paint.swap');
});

test('a laptop that shows everything twice as large has room for the page, and its wheel reaches all tools and tabs', async () => {
  await page.viewport(683, 330);
  app.root.style.height = '330px';
  // Each section holds groups of tool ids, and flattening them gives one list. Tools already
  // registered are skipped below, so the bar ends up with its full layout.
  const all = TOOLBAR_LAYOUT.flatMap(({ groups }) => groups.flat());
  for (const id of all) if (!app.toolClasses.has(id)) app.registerTool(tool(id));
  app.toolbar.rebuild();
  // Several documents make the row of tabs wider than the window, so that there is something to
  // scroll.
  for (let i = 0; i < 4; i++) app.newDocument({ width: 612, height: 792 });
  const editor = app.editor!;
  // The layout settles after a while, so the height is polled before fitting the artboard.
  await expect.poll(() => editor.view.height).toBeLessThan(200);
  editor.fitArtboard();
  // The page must fill over 60% of the height: in a view 190 high, more than 114 pixels.
  expect((792 * editor.view.zoom) / editor.view.height).toBeGreaterThan(0.6);
  for (const row of [document.querySelector('.toolbar')!, app.tabsEl]) {
    row.scrollLeft = 0;
    // A vertical wheel movement has to scroll the row sideways. The huge delta goes to the very
    // end, where 2 pixels of tolerance allow for rounding.
    row.dispatchEvent(new WheelEvent('wheel', { deltaY: 9999 }));
    expect(row.scrollLeft).toBeGreaterThan(50);
    expect(row.scrollLeft + row.clientWidth).toBeGreaterThan(row.scrollWidth - 2);
  }
});
