/*
 * Checks the small building blocks of the interface in a browser: elements, announcements, icons,
 * choice controls, the dial, lists and tooltips. Most tests put a control on the page, operate it
 * with real key presses or dispatched events, and compare what it reports with what assistive
 * technology would find in its attributes. The page is emptied after each test and real timers
 * come back, since the tooltip test replaces them.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setListContent } from '../panels/list-content';
import { angleDial } from './angle-dial';
import { buildElement } from './build-element';
import { addIcons, icon } from './icons';
import { announce } from './notices/announce';
import { installTooltips } from './notices/tooltips';
import { referencePointPicker, refPointField } from './reference-point';
import { segmentedControl } from './segmented-control';
import { selectField } from './small-controls';

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});
const press = (keys: string) => userEvent.keyboard(keys);

describe('an element', () => {
  // The value comes first here on purpose. A range input has a maximum of 100 by default, so
  // setting 150 before the new maximum of 200 would clamp it to 100.
  test('takes attributes as properties or attributes, whichever they are, in any order', () => {
    const el = buildElement('input#size.a.b', {
      value: '150',
      type: 'range',
      max: 200,
      tabindex: '0',
      'aria-hidden': 'true',
      title: null,
      dataset: { kind: 'x' },
      style: { '--gap': '4px', width: '10px' },
    });
    // The value is missing from the markup because it is set as a property, and the null title
    // leaves no attribute.
    expect(el.outerHTML).toBe(
      '<input id="size" class="a b" type="range" max="200" tabindex="0" aria-hidden="true" data-kind="x" style="--gap: 4px; width: 10px;">',
    );
    expect(el.value).toBe('150');
  });

  test('takes text, numbers and nested lists as children, and text is never markup', () => {
    // Zero is kept as text although it is falsy; only null, undefined and false are dropped.
    const el = buildElement('p', [null, false, 'a', 0, [buildElement('b', '<i>')]]);
    expect(el.innerHTML).toBe('a0<b>&lt;i&gt;</b>');
  });
});

test('a message is spoken again when it is repeated', async () => {
  const region = buildElement('div#live-region');
  document.body.append(region);
  const heard: string[] = [];
  // Records the text after each change of the region's children, including the empty text in
  // between, which is filtered out below.
  new MutationObserver(() => heard.push(region.textContent)).observe(region, { childList: true });
  for (const times of [1, 2]) {
    announce('Saved');
    // Waits until the message has arrived before the next round, as a new call cancels one that is
    // still pending.
    await vi.waitFor(() => expect(heard.filter(Boolean)).toEqual(Array(times).fill('Saved')));
  }
});

test('an unknown icon is a dashed square, and an added one wins over the general set', async () => {
  const drawing = (name: string) => icon(name).innerHTML;
  // Every plain object inherits a member named "toString", so this name also shows that the icon
  // lookup doesn't pick up inherited members.
  await vi.waitFor(() => expect(drawing('toString')).toBe(drawing('square-dashed')));
  addIcons({ pin: [['line', { x1: '1' }]] });
  expect(drawing('pin')).toBe('<line x1="1"></line>');
});

test('a segmented control asks; its owner marks the choice', async () => {
  const asked = vi.fn();
  const options = ['a', 'b', 'c'].map(value => ({ value, label: value }));
  const { el, set } = segmentedControl('Letters', options, 'a', asked);
  document.body.append(el);
  const marks = () => [...el.children].map(button => button.ariaChecked).join();
  (el.firstElementChild as HTMLElement).focus();
  await press('{ArrowLeft}');
  // Left from the first option wraps around to the last. The callback and the focus move to "c" at
  // once, but the mark stays on "a" until the owner calls set.
  expect([asked.mock.calls, marks(), document.activeElement!.textContent]).toEqual([
    [['c']],
    'true,false,false',
    'c',
  ]);
  set('c');
  expect(marks()).toBe('false,false,true');
});

describe('reference points', () => {
  const focusOn = (el: HTMLElement, label: string) => {
    document.body.append(el);
    el.querySelector<HTMLElement>(`[aria-label="${label}"]`)!.focus();
  };

  // The nine points are numbered row by row from 0, so "Middle left" is 3. Left and right change
  // the index by 1, even across rows, and up and down change it by 3.
  test('of panels run on from row to row', async () => {
    const picker = referencePointPicker(3, () => {});
    focusOn(picker.el, 'Middle left');
    const seen = [];
    for (const key of ['ArrowLeft', 'ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight']) {
      await press(`{${key}}`);
      seen.push(picker.get());
    }
    // Left goes from 3 to 2, the end of the row above. Up from 2 would be -1 and stops at 0; down
    // from 6 would be 9 and stops at 8.
    expect(seen).toEqual([2, 0, 3, 6, 8, 8]);
  });

  // Coordinates run from 0 to 1 in steps of a half, with y growing downward. At the top right
  // corner, right and up therefore change nothing, and down gives y 0.5.
  test('of forms stop at the edges and tell the form', async () => {
    const field = refPointField({ value: { x: 1, y: 0 } });
    const changed = vi.fn();
    // The event is caught on the body, so it has to bubble up from the field as a native change
    // event would.
    document.body.addEventListener('change', changed, { once: true });
    focusOn(field.el, 'Top right');
    await press('{ArrowRight}{ArrowUp}');
    expect(field.get()).toEqual({ x: 1, y: 0 });
    await press('{ArrowDown}');
    expect([field.get(), changed.mock.calls.length]).toEqual([{ x: 1, y: 0.5 }, 1]);
  });
});

test('a dial turns by the keyboard through half a turn', async () => {
  const turned = vi.fn();
  const dial = angleDial('Angle', turned);
  // Setting the angle doesn't call back, so the mock holds only the two key presses.
  dial.set(170);
  document.body.append(dial.el);
  dial.el.focus();
  await press('{Shift>}{ArrowUp}{/Shift}{ArrowRight}');
  // 170 plus 15 is 185, which wraps to -175; one step to the right then gives -176.
  expect(turned.mock.calls).toEqual([[-175], [-176]]);
});

test('a drop-down shows the first entry for an unknown value, and none for null', () => {
  const { el, set } = selectField('Mode', [{ value: 'a', label: 'A' }], 'z');
  expect(el.value).toBe('a');
  set(null);
  // An index of -1 means that no entry is selected, so the drop-down looks blank.
  expect(el.selectedIndex).toBe(-1);
});

test('an empty list is no list to assistive technology', () => {
  const list = buildElement('ul', { role: 'listbox', 'aria-label': 'Layers' });
  const item = buildElement('li');
  setListContent(list, [], buildElement('p', 'None'));
  expect(list.outerHTML).toContain('<p>None</p>');
  // Without items, both the role and the label have to go, since the element then holds only a
  // plain text.
  expect([list.role, list.ariaLabel]).toEqual([null, null]);
  setListContent(list, [item]);
  // The role and label come back with the first item, and the placeholder is gone.
  expect([list.role, list.ariaLabel, list.firstChild]).toEqual(['listbox', 'Layers', item]);
});

test('a tooltip shows for the keyboard and the mouse, not for a finger, and describes what it adds', () => {
  // Without a pause nothing comes in between, such as the mouse that an earlier test has left over the button.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The tooltip adds the shortcut to the label, which is why the button is expected to refer to it
  // as its description.
  const button = buildElement('button', { 'aria-label': 'Pen Tool', 'data-tip': 'Pen Tool (P)' });
  document.body.append(button);
  installTooltips(document.body);
  const tip = document.querySelector('.tooltip')!;
  const enter = (pointerType: string) =>
    button.dispatchEvent(new PointerEvent('pointerover', { pointerType, bubbles: true }));
  enter('touch');
  // This is longer than the tooltip's delay, as the same wait opens it for the mouse below. The
  // closed tooltip is therefore due to the touch and not to a wait that was too short.
  vi.advanceTimersByTime(650);
  expect(tip.matches(':popover-open')).toBe(false);
  enter('mouse');
  vi.advanceTimersByTime(650);
  expect(tip.matches(':popover-open')).toBe(true);
  expect([tip.textContent, button.getAttribute('aria-describedby')]).toEqual(['Pen Tool (P)', tip.id]);
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  // A press must hide the tooltip at once and take the reference to it off the button.
  expect([tip.matches(':popover-open'), button.hasAttribute('aria-describedby')]).toEqual([false, false]);
  // The end of a drag enters the element once more, though the pointer never left it.
  enter('mouse');
  vi.advanceTimersByTime(650);
  expect(tip.matches(':popover-open')).toBe(false);
});
