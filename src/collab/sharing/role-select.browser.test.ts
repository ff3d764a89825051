/*
 * Checks in a real browser that roles passed with the arrow keys aren't reported until the list
 * loses focus, and then only the last one, while a direct choice is reported at once.
 */
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { roleSelect } from './role-select';

it('gives nobody a role that an arrow key only passes', async () => {
  const choose = vi.fn();
  const list = roleSelect('Access for Ben', 'editor', choose);
  document.body.replaceChildren(list);
  list.focus();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect([list.value, choose.mock.calls]).toEqual(['viewer', []]);
  list.blur();
  expect(choose.mock.calls).toEqual([['viewer']]);
  await userEvent.selectOptions(list, 'commenter');
  expect(choose.mock.calls).toEqual([['viewer'], ['commenter']]);
});
