/*
 * Runs the Appearance panel inside the app and checks how keys, clicks, typed values and commands
 * change the document. Before each test, two rectangles with the same blur and stroke are drawn
 * and only the first is selected. The helpers look up rows by their text at each call, since an
 * edit can move or replace them.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { makeEffect } from '../../core/live/effect-types';
import { installPaintPanels } from '../../paint/install';
import type { App } from '../../shell/app/app';
import { installVectorEffects } from '../install';
import { installAppearance } from '../install-appearance';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(each => {
    installPaintPanels(each);
    installAppearance(each);
    installVectorEffects(each);
  });
  const blurred = { effects: [makeEffect('blur', { radius: 3 })!] };
  const stroke = { type: 'solid', color: '#000000' } as const;
  editor = app.addDocument(
    drawing(
      rectPath('a', 0, 0, 90, 90, { ...blurred, stroke }),
      rectPath('b', 0, 0, 50, 50, { ...blurred, stroke }),
    ),
  );
  editor.select(['a']);
  app.openPanel('appearance');
  // The tests read rows right away, so setup ends only when the panel has listed some.
  await vi.waitUntil(() => lines().length);
  // Vitest runs the returned function after each test.
  return () => app.destroy();
});

const node = (id = 'a') => editor.doc.get(id) as PathNode;
const lines = () => [...document.querySelectorAll<HTMLElement>('.ap-row')];
const texts = () => lines().map(line => line.querySelector('.ap-label')!.textContent);
/**
 * With equal labels, the first match is the topmost row.
 */
const line = (text: string, at = 0) => lines().filter((_, i) => texts()[i] === text)[at];
const button = (name: string) =>
  document.querySelector<HTMLButtonElement>(`.panel-flyout [aria-label="${name}"]`)!;
function press(key: string, options: KeyboardEventInit = {}): void {
  // The event has to bubble, because the list handles the keys of its rows.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options });
  document.activeElement!.dispatchEvent(event);
}

it('is worked by keys, also after a click on a line', async () => {
  expect(texts()).toEqual(['Stroke:', 'Fill:', 'Gaussian Blur', 'Opacity: Default']);
  line('Stroke:').focus();
  press('ArrowDown');
  expect(document.activeElement).toBe(line('Fill:'));
  press('ArrowUp', { altKey: true });
  await expect.poll(texts).toEqual(['Fill:', 'Stroke:', 'Gaussian Blur', 'Opacity: Default']);
  expect(document.activeElement).toBe(line('Fill:'));
  press(' ');
  // The stack is stored from bottom to top, so the fill, now first in the list, comes last here.
  expect(node().appearance).toEqual([
    { type: 'stroke', base: true },
    { type: 'fill', base: true, hidden: true },
  ]);
  // Unfolds the fill, which lists its own opacity below it.
  press('ArrowRight');
  expect(texts().slice(0, 3)).toEqual(['Fill:', 'Opacity: Default', 'Stroke:']);
  press('Delete');
  expect(node().fill).toBeNull();
  // The click moves the focus into the list, so Delete removes the effect and not the object.
  line('Gaussian Blur').click();
  press('Delete');
  expect(node().effects).toEqual([]);
});

it('leaves the keys to the canvas after a weight was entered', async () => {
  await userEvent.click(line('Stroke:').querySelector('input')!);
  // Selecting the old value first makes the 7 replace it.
  await userEvent.keyboard('{Control>}a{/Control}7{Enter}');
  expect([node().strokeWidth, document.activeElement]).toEqual([7, app.canvasHost]);
});

it('sends colors and new effects to the stroke that was added', async () => {
  button('Add New Stroke').click();
  await expect.poll(() => lines().length).toBe(5);
  // Two rows are called "Stroke:" now. The new one is on top and is therefore found first.
  const width = line('Stroke:').querySelector('input')!;
  width.focus();
  width.value = '9';
  press('Enter');
  // The object's own stroke keeps its weight of 1. The added one, at index 2 of the stack, holds
  // the 9 itself.
  expect([node().strokeWidth, node().appearance![2].strokeWidth]).toEqual([1, 9]);
  await app.commands.run('effect.cropMarks');
  expect(node().appearance![2].effects).toMatchObject([{ type: 'cropMarks' }]);
  expect(node().effects).toHaveLength(1);
  // Effects are added to the whole object if its row is selected.
  lines().at(-1)!.click();
  await app.commands.run('effect.cropMarks');
  expect([node().effects.length, node().appearance![2].effects!.length]).toEqual([2, 1]);
});

it('changes the effect of one object, and gives another one to each of several', async () => {
  line('Gaussian Blur').querySelector<HTMLElement>('.ap-label')!.click();
  await pressInDialog('OK');
  await vi.waitUntil(() => !topDialog());
  expect(node().effects).toHaveLength(1);
  editor.select(['a', 'b']);
  app.dock.update();
  await expect.poll(texts).toHaveLength(4);
  line('Gaussian Blur').querySelector<HTMLElement>('.ap-label')!.click();
  await pressInDialog('OK');
  // For two objects, OK adds an effect to each, while the single object above still had one
  // afterwards.
  await expect.poll(() => node('b').effects).toHaveLength(2);
});

it('arrow keys make each of several strokes heavier', async () => {
  editor.doc.transact('Weight', () => editor.doc.update('b', { strokeWidth: 5 }));
  editor.select(['a', 'b']);
  const weight = () => line('Stroke:').querySelector('input')!;
  await expect.poll(() => weight().placeholder).toBe('Mixed');
  weight().focus();
  press('ArrowUp');
  // The step is added to each weight, 1 and 5, instead of setting both to the same value.
  expect([node('a').strokeWidth, node('b').strokeWidth]).toEqual([2, 6]);
});
