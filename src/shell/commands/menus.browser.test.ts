/*
 * Drives popup menus and the menu bar in a real browser and checks which menus are open, which row
 * has the focus and what ran. A stub app with a focusable canvas host is built before each test,
 * and the body is emptied afterwards. Keys are dispatched by script to whatever has the focus,
 * except where the browser's own reaction to real input matters, as with a modal dialog. Results
 * are often compared as a pair: the labels of the open menus, then the focused row.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { App } from '../app/app';
import { CommandRegistry } from './command-registry';
import { menuBar } from './menu-bar';
import type { MenuItem } from './menu-types';
import { popupMenu } from './popup-menu';

/**
 * Shared by the rows of `cmd` and the registered commands. It receives the label or id, so its
 * calls tell what was chosen.
 */
const ran = vi.fn();
let app: App;

const cmd = (label: string, enabled = true): MenuItem => ({
  type: 'cmd',
  label,
  enabled,
  run: () => ran(label),
});
const sub = (label: string, ...items: MenuItem[]): MenuItem => ({ type: 'sub', label, items });

beforeEach(() => {
  // Forgets the recorded calls but keeps an implementation that a test has set.
  ran.mockClear();
  // A div takes the focus only with a tab index, and menus hand the focus back to this one.
  const canvasHost = Object.assign(document.createElement('div'), { tabIndex: 0, id: 'canvas' });
  document.body.append(canvasHost);
  app = {
    canvasHost,
    editor: {},
    menuSources: new Map(),
    whenComplete: (act: () => unknown) => act(),
  } as unknown as App;
  // The registry needs the app and the app needs the registry, so the app is made first and
  // completed below.
  const commands = new CommandRegistry(app);
  commands.register(['one', 'two'].map(id => ({ id, label: id, run: () => ran(id) })));
  Object.assign(app, { commands });
});
afterEach(() => document.body.replaceChildren());

/** Presses keys where the focus is. */
function press(...keys: string[]): void {
  // Looks up the focused element anew for each key, because the key before may have opened or
  // closed a menu. The events must bubble to reach the handler on the menu element.
  for (const key of keys) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    (document.activeElement ?? document.body).dispatchEvent(event);
  }
}
/**
 * Prefers the label of a menu row, which leaves out a shortcut beside it. Buttons of the bar have
 * no such label and give their whole text.
 */
const focused = () =>
  document.activeElement?.querySelector('.menu-label')?.textContent ?? document.activeElement?.textContent;
/**
 * In document order. A submenu is appended after its parent, so the outermost menu comes first.
 */
const openMenus = () => [...document.querySelectorAll('.menu')].map(menu => menu.getAttribute('aria-label'));
const row = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.menu-item')].find(each => each.textContent === label)!;

describe('a menu by keyboard', () => {
  beforeEach(() => {
    popupMenu(app, [
      cmd('Align'),
      cmd('Off', false),
      sub('Arrange', cmd('Front'), cmd('Back')),
      cmd('Again'),
    ]);
  });

  test('the arrows go round past what is disabled, letters through what starts with them', () => {
    expect(focused()).toBe('Align');
    press('ArrowDown');
    expect(focused()).toBe('Arrange');
    // Only Align, Arrange and Again can be focused. From index 1 the steps go to 2 and then to 3 %
    // 3 = 0, which is Align; up from there is index -1, the last row.
    press('ArrowDown', 'ArrowDown');
    expect(focused()).toBe('Align');
    press('ArrowUp');
    expect(focused()).toBe('Again');
    const seen = [];
    // The search begins after the focused row and takes that row last, so repeated presses visit
    // each match in turn, starting here from Again.
    for (let i = 0; i < 3; i++) {
      press('a');
      seen.push(focused());
    }
    expect(seen).toEqual(['Align', 'Arrange', 'Again']);
  });

  test('a submenu opens to the right, and Left or Escape lead back to its row', () => {
    press('ArrowDown', 'ArrowRight');
    expect([openMenus(), focused()]).toEqual([['Menu', 'Arrange'], 'Front']);
    press('ArrowLeft');
    expect([openMenus(), focused()]).toEqual([['Menu'], 'Arrange']);
    // Escape closes one level only, unlike Tab below, which closes them all.
    press('Enter', 'Escape');
    expect([openMenus(), focused()]).toEqual([['Menu'], 'Arrange']);
    press('Enter', 'Tab');
    expect(openMenus()).toEqual([]);
  });

  test('Tab gives the focus back to what had it, from a submenu too', () => {
    const field = document.body.appendChild(document.createElement('input'));
    // The new menu remembers what has the focus when it opens, so the field must be focused first.
    field.focus();
    popupMenu(app, [sub('Arrange', cmd('Front'))]);
    press('ArrowRight', 'Tab');
    expect(document.activeElement).toBe(field);
  });

  test('Enter runs an item once all menus are gone, and keys never leave the menu', () => {
    const outside = vi.fn();
    document.addEventListener('keydown', outside);
    // Checks the menus at the moment the command runs, not after the keys have been handled.
    ran.mockImplementation(() => expect(openMenus()).toEqual([]));
    press('ArrowDown', 'ArrowRight', 'End', 'Enter');
    expect(ran.mock.calls).toEqual([['Back']]);
    expect(outside).not.toHaveBeenCalled();
    document.removeEventListener('keydown', outside);
  });
});

test('a press outside closes the whole menu; one on its anchor is the anchor’s own business', () => {
  const anchor = document.body.appendChild(document.createElement('button'));
  const onClose = vi.fn();
  popupMenu(app, [sub('More', cmd('One'))], { anchor, onClose });
  row('More').click();
  const down = (target: Element) => target.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  // Neither press closes anything: the first is on the anchor, the second in a submenu, which is
  // found by following the open children.
  down(anchor);
  down(row('One'));
  expect(openMenus()).toHaveLength(2);
  down(document.body);
  // The submenu closes along with its parent but doesn't report to this callback, so there is one
  // call.
  expect([openMenus(), onClose.mock.calls]).toEqual([[], [['outside']]]);
});

test('a click that chooses nothing leaves the keys in the menu', () => {
  popupMenu(app, [cmd('Off', false), sub('More', cmd('Off too', false))]);
  row('More').dispatchEvent(new PointerEvent('pointermove', { bubbles: true }));
  for (const [label, left] of [
    ['More', ['Menu']],
    ['Off', []],
  ] as const) {
    // As after any click.
    app.canvasHost.focus();
    // Neither click finds an enabled row to focus, so the menu must take the focus back from the
    // canvas. For More it goes to the open submenu, which is why Escape leaves the parent open.
    row(label).click();
    press('Escape');
    expect(openMenus()).toEqual(left);
  }
});

test('a menu that opens while a modal dialog has the page to itself belongs to it, and closes alone', async () => {
  const dialog = document.body.appendChild(document.createElement('dialog'));
  // A modal dialog makes the rest of the page inert, so a menu outside it couldn't take the focus.
  dialog.showModal();
  popupMenu(app, [cmd('One')]);
  expect([focused(), dialog.querySelector('.menu')]).toEqual(['One', expect.anything()]);
  // Has to be a real key press: a dispatched event wouldn't make the browser close the dialog in
  // any case.
  await userEvent.keyboard('{Escape}');
  expect([openMenus(), dialog.open]).toEqual([[], true]);
});

test('menus stay in the window, and a submenu without room opens on the other side', () => {
  const { innerWidth: width, innerHeight: height } = window;
  const { el } = popupMenu(app, [cmd('One'), sub('More', cmd('Two'))], { x: width - 10, y: height - 10 });
  row('More').click();
  const [first, second] = [el, document.querySelector('.menu[aria-label="More"]')!].map(menu =>
    menu.getBoundingClientRect(),
  );
  for (const { right, bottom } of [first, second]) {
    expect(right).toBeLessThanOrEqual(width - 4);
    expect(bottom).toBeLessThanOrEqual(height - 4);
  }
  // The submenu starts from 2 px inside the right edge of its parent. Moved to the left side, it
  // overlaps the parent by 4 - 2 = 2 px, which is within the 5 allowed.
  expect(second.right).toBeLessThanOrEqual(first.left + 5);
});

describe('the menu bar', () => {
  let buttons: HTMLElement[];
  beforeEach(() => {
    const bar = menuBar(app, [
      { label: 'File', submenu: ['one'] },
      { label: 'Edit', submenu: ['two'] },
      { label: 'Help', submenu: ['one', 'two'] },
    ]);
    document.body.append(bar);
    buttons = [...bar.querySelectorAll<HTMLElement>('button')];
  });

  test('one tab stop, arrows between buttons and between open menus, round both ends', () => {
    buttons[0].focus();
    press('ArrowLeft');
    expect(focused()).toBe('Help');
    // The tab stop moves along with the focus, so Tab comes back to the button used last.
    expect(buttons.map(button => button.tabIndex)).toEqual([-1, -1, 0]);
    press('ArrowUp');
    expect([openMenus(), focused()]).toEqual([['Help'], 'two']);
    press('ArrowRight');
    expect([openMenus(), focused()]).toEqual([['File'], 'one']);
    press('Escape');
    expect([openMenus(), focused()]).toEqual([[], 'File']);
  });

  test('a second click closes, the pointer switches, and the canvas has the focus afterwards', async () => {
    buttons[0].click();
    buttons[0].click();
    expect(openMenus()).toEqual([]);
    buttons[0].click();
    // This event doesn't bubble, so it is sent to the button itself.
    buttons[1].dispatchEvent(new PointerEvent('pointerenter', { pointerType: 'mouse' }));
    expect([openMenus(), buttons.map(button => button.ariaExpanded)]).toEqual([
      ['Edit'],
      ['false', 'true', 'false'],
    ]);
    row('two').click();
    // The menu doesn't wait for the command it starts, so the call may come later.
    await vi.waitFor(() => expect(ran).toHaveBeenCalledWith('two'));
    expect(document.activeElement).toBe(app.canvasHost);
    await userEvent.click(buttons[0]!);
    // After a click the focus goes to the canvas, whereas a menu reached by keyboard gives it back
    // to its button.
    await userEvent.keyboard('{Escape}');
    expect([openMenus(), document.activeElement]).toEqual([[], app.canvasHost]);
  });
});

test('in a narrow window, where it covers its parent, a submenu opens by a click and not before', async () => {
  await page.viewport(700, 800);
  popupMenu(app, [sub('Arrange', cmd('Front')), cmd('Align')], { x: 20, y: 20 });
  await userEvent.hover(row('Arrange'));
  expect(openMenus()).toEqual(['Menu']);
  await userEvent.click(row('Arrange'));
  // The click that opens the submenu must not also choose Front, which now lies on top.
  expect([openMenus(), ran.mock.calls]).toEqual([['Menu', 'Arrange'], []]);
  // The window is shared with the tests that follow, and these need submenus that open by pointer.
  await page.viewport(1440, 900);
});

test('a submenu waits for a pointer that crosses other rows on the way to it', () => {
  const items = [sub('More', cmd('One'), cmd('Two'), cmd('Three')), cmd('Next'), cmd('Last')];
  popupMenu(app, items, { x: 20, y: 20 });
  const move = (label: string, clientX: number, clientY: number) =>
    row(label).dispatchEvent(new PointerEvent('pointermove', { clientX, clientY, bubbles: true }));
  move('More', 40, 35);
  // Goes 40 px right and 10 px down, a line that meets the submenu, so closing is put off.
  move('Next', 80, 45);
  expect(openMenus()).toEqual(['Menu', 'More']);
  // Goes 2 px back to the left, away from the submenu, which therefore closes at once.
  move('Last', 78, 70);
  expect(openMenus()).toEqual(['Menu']);
});

test('a menu that opens by key below a resting pointer starts with its first row', async () => {
  const place = Object.assign(document.createElement('button'), { textContent: 'Place' });
  place.style.cssText = 'position: absolute; top: 80px; left: 60px; height: 60px';
  document.body.append(place);
  await userEvent.hover(place);
  popupMenu(
    app,
    ['One', 'Two', 'Three', 'Four', 'Five'].map(each => cmd(each)),
    { x: 20, y: 20 },
  );
  // The browser must have noticed the row under the pointer first, or the next check would prove
  // nothing.
  await vi.waitFor(() => expect(document.querySelector('.menu-item:hover')).toBeTruthy());
  expect(focused()).toBe('One');
  await userEvent.hover(row('Two'));
  expect(focused()).toBe('Two');
});
