/*
 * Runs popovers in a real browser, since their position, focus and key handling depend on layout
 * and native events. Anchors are fixed boxes of 20 by 20 pixels, so the expected coordinates
 * follow from the size of the content. The tests share the page and the single open popover of the
 * module, which are reset after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from './build-element';
import { closePopover, openPopover } from './popover';

afterEach(() => {
  // Closing comes first because it also removes the press listener from the document, which
  // clearing the body would leave behind.
  closePopover();
  document.body.replaceChildren();
});

const SIZE = { width: '200px', height: '100px' };
function anchorAt(left: number, top: number): HTMLElement {
  const style = { position: 'fixed', left: `${left}px`, top: `${top}px`, width: '20px', height: '20px' };
  const anchor = buildElement('button', { style });
  document.body.append(anchor);
  return anchor;
}
const content = () => buildElement('div', { style: SIZE }, buildElement('button', 'Inside'));

test('it stands left of its anchor, right of one near the edge, and inside the window', () => {
  const place = (left: number, top: number) => {
    const { el } = openPopover(anchorAt(left, top), content());
    const box = el.getBoundingClientRect();
    return [box.left, box.top, box.right, box.bottom].map(Math.round);
  };
  // The left edge is 600 - 200 - 8 = 392, so the right edge is 592. The top is 200 - 8 = 192.
  const [, top, right] = place(600, 200);
  expect([top, right]).toEqual([192, 592]);
  // 10 - 200 - 8 is beyond the window edge, so the popover moves to the right of the anchor: 30 +
  // 8 = 38.
  expect(place(10, 200)[0]).toBe(38);
  expect(place(600, innerHeight - 20)[3]).toBe(innerHeight - 4);
});

test('one at a time; a press outside or Escape closes it, its anchor doesn’t', async () => {
  const closed = vi.fn();
  const anchor = anchorAt(600, 200);
  openPopover(anchor, content(), { onClose: () => closed('first') });
  // The second popover remembers this focus and gives it back on Escape.
  anchor.focus();
  openPopover(anchor, content(), { onClose: () => closed('second') });
  expect([closed.mock.calls, document.activeElement!.textContent]).toEqual([[['first']], 'Inside']);
  anchor.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(closed).toHaveBeenCalledTimes(1);
  await userEvent.keyboard('{Escape}');
  expect([closed.mock.lastCall, document.activeElement]).toEqual([['second'], anchor]);
  openPopover(anchor, content(), { onClose: () => closed('third') });
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect([closed.mock.lastCall, document.querySelector('.popover')]).toEqual([['third'], null]);
});

test('it begins with the tab stop of a list, such as the swatch in use', () => {
  const list = ['A', 'B'].map(text => buildElement('button', { tabIndex: text === 'B' ? 0 : -1 }, text));
  openPopover(anchorAt(600, 200), buildElement('div', list));
  expect(document.activeElement).toBe(list[1]);
});

test('Tab goes round inside', async () => {
  const body = buildElement(
    'div',
    buildElement('button', 'A'),
    buildElement('input'),
    buildElement('button', 'B'),
  );
  openPopover(anchorAt(600, 200), body);
  const seen: (string | null)[] = [];
  // The focus starts on A. The third Tab wraps from B to A, and Shift+Tab wraps back to B.
  for (const keys of ['{Tab}', '{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}']) {
    await userEvent.keyboard(keys);
    seen.push(document.activeElement!.textContent);
  }
  expect(seen).toEqual(['', 'B', 'A', 'B']);
});
