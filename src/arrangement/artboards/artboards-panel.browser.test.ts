/*
 * Drives the panel in a browser with clicks, keys, drag events and a dialog, on five equal
 * artboards. The document is read directly after an action, while the rows are awaited, since they
 * follow later. `hand.steps()` shows which actions left a step and which changed nothing.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { Document } from '../../core/document/document';
import { installArrangeFeatures } from '../install';
import { rearrangeDialog } from './artboard-dialogs';

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(Document.create({ width: 100, height: 50.4, artboards: 5 }), installArrangeFeatures);
  hand.app.openPanel('artboards');
  await vi.waitFor(() => expect(rows().length).toBe(5));
});
afterEach(() => hand.close());

const rows = () => [...document.querySelectorAll<HTMLElement>('.artboard-row')];
/**
 * Unselected rows give an empty array, which `flatMap` drops, so only the selected indexes remain.
 */
const picked = () => rows().flatMap((row, i) => (row.ariaSelected === 'true' ? i : []));
const names = () => hand.editor.doc.artboards.map(({ name }) => name.replace('Artboard ', '')).join(' ');
const click = (row: number, keys: MouseEventInit = {}) =>
  rows()[row].dispatchEvent(new MouseEvent('click', { bubbles: true, ...keys }));
const label = (id: string) => hand.app.commands.label(id);

it('picks artboards, on which the commands then act', async () => {
  // The row's number, name and size run together in the text, and the height of 50.4 is shown
  // rounded.
  expect([rows()[4].textContent, picked()]).toEqual(['5Artboard 5100 x 50', [0]]);
  click(1);
  click(3, { shiftKey: true });
  await vi.waitFor(() => expect(picked()).toEqual([1, 2, 3]));
  expect([hand.editor.activeArtboard, label('artboards.duplicate')]).toEqual([3, 'Duplicate Artboards']);
  // This takes index 2 out of 1 to 3, so Artboards 2 and 4 are deleted.
  click(2, { ctrlKey: true });
  await hand.app.commands.run('artboards.delete');
  expect([names(), hand.steps()]).toEqual(['1 3 5', ['Delete Artboards']]);
  await vi.waitFor(() => expect(rows().length).toBe(3));
  // No artboard holds artwork, but one has to stay, and the last one cannot be deleted.
  await hand.app.commands.run('artboards.deleteEmpty');
  expect([names(), hand.app.commands.isEnabled('artboards.delete')]).toEqual(['5', false]);
});

it('goes through the list, reorders and renames by keys', async () => {
  rows()[0].parentElement!.focus();
  // Artboard 2 becomes active and moves below 3, Up at the top stays there, and End with Delete
  // removes Artboard 5.
  await userEvent.keyboard('{ArrowDown}{Alt>}{ArrowDown}{/Alt}{Home}{ArrowUp}{End}{Delete}');
  expect([names(), hand.editor.activeArtboard]).toEqual(['1 3 2 4', 3]);
  // A blank name changes nothing and leaves no step, so only Cover counts as a rename.
  await userEvent.keyboard('{F2}   {Enter}{F2}Cover{Enter}{ArrowUp}');
  expect([names(), hand.editor.activeArtboard]).toEqual(['1 3 2 Cover', 2]);
  // Escape drops the typed name, and Enter then fits the artboard, which narrows the visible part.
  await userEvent.keyboard('{F2}Back{Escape}{Enter}');
  expect(hand.steps()).toEqual(['Reorder Artboards', 'Delete Artboard', 'Rename Artboard']);
  expect(hand.editor.view.visibleRect().w).toBeLessThan(400);
});

it('drops a dragged row in its new place', async () => {
  const transfer = new DataTransfer();
  // `part` is the height within the row, from 0 at its top to 1 at its bottom.
  const drag = (type: string, row: number, part: number) => {
    const { top, height } = rows()[row].getBoundingClientRect();
    const at = { clientY: top + part * height, dataTransfer: transfer };
    rows()[row].dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, ...at }));
  };
  const move = (from: number, to: number, part: number) => {
    drag('dragstart', from, 0.5);
    drag('dragover', to, part);
    drag('drop', to, part);
  };
  // Neither drop changes the order: row 0 already lies above row 1, and the other lands on itself.
  move(0, 1, 0.1);
  move(0, 0, 0.9);
  expect(hand.steps()).toEqual([]);
  // This gives 2 3 1 4 5. The next drag must wait until the rows show it.
  move(0, 2, 0.9);
  await vi.waitFor(() => expect(rows()[0].textContent).toContain('Artboard 2'));
  move(4, 0, 0.1);
  expect(names()).toBe('5 2 3 1 4');
});

it('rearranges with room for the bleeds that a document has by then, unless another spacing was entered', async () => {
  const { doc } = hand.editor;
  const arranged = async (bleed: number, spacing?: string) => {
    doc.transact('Bleed', () =>
      doc.updateRoot({ bleed: { top: bleed, bottom: bleed, left: bleed, right: bleed } }),
    );
    const done = rearrangeDialog(hand.app);
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Spacing'));
    const label = [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === 'Spacing')!;
    const field = document.getElementById(label.htmlFor) as HTMLInputElement;
    if (spacing) {
      field.value = spacing;
      // Setting a value from a script fires no event, so the change is announced by hand.
      field.dispatchEvent(new Event('change', { bubbles: true }));
    }
    await pressInDialog('OK');
    await done;
    return doc.artboards[1].x - doc.artboards[0].x - 100;
  };
  // Bleeds of 50 need 50 + 50, no bleed gives the usual 20, and an entered 0 outlasts the later
  // bleed.
  expect([await arranged(50), await arranged(0), await arranged(0, '0'), await arranged(50)]).toEqual([
    100, 20, 0, 0,
  ]);
});
