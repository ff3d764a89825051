/*
 * Runs the swatches panel inside a real app in the browser and checks what its actions do to the
 * document, the artwork and the focus. Before each test a new app opens with a small drawing, both
 * of its objects selected and the panel loaded, and afterwards the app is destroyed. The tests act
 * through methods of the panel as well as through clicks and keys on the page, and poll for
 * dialogs and popovers, which appear with a delay. New documents already contain swatches, so the
 * tests look at the end of the list for new ones.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { plug } from '../../base/plug';
import type { SolidPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { patternPaint } from '../../engines/paint/pattern-definitions';
import { addColorGroup, swatchesOf, swatchGroupsOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { installPaintPanels } from '../install';
import type { SwatchesPanel } from './swatches-panel';

const solid = (color: string): SolidPaint => ({ type: 'solid', color });

let app: App;
let editor: Editor;
let panel: SwatchesPanel;

beforeEach(async () => {
  app = await openApp(installPaintPanels);
  // Three paints but two colors: the fills are equal, and only `a` has a black stroke.
  editor = app.addDocument(
    drawing(
      rectPath('a', 0, 0, 100, 50, { fill: solid('#102030'), stroke: solid('#000000') }),
      rectPath('b', 200, 0, 100, 50, { fill: solid('#102030') }),
    ),
  );
  editor.select(['a', 'b']);
  app.openPanel('swatches');
  // The panel is loaded on demand, so its methods can be called only after this.
  panel = (await app.dock.panels.get('swatches')!.loaded()) as SwatchesPanel;
});
afterEach(() => app.destroy());

const names = () => swatchesOf(editor.doc).map(({ name }) => name);
/**
 * Throwing makes `waitFor` try again until the element is there.
 */
const inPopover = (label: string) =>
  vi.waitFor(() => {
    const found = document.querySelector<HTMLElement>(`.popover [aria-label="${label}"]`);
    if (!found) throw new Error(`No ${label}`);
    return found;
  });

describe('colors of the selection', () => {
  test('become swatches once, and global ones that it follows', async () => {
    const before = swatchesOf(editor.doc).length;
    panel.addSelectedColors();
    // Only the fill is added, once for both objects, because black is among the swatches from the
    // start. The name gives the bytes of #102030 in decimal: 16, 32 and 48.
    expect(names().slice(before)).toEqual(['R=16 G=32 B=48']);
    panel.addSelectedColors();
    expect(app.toastHost.textContent).toContain('Every selected color is already a swatch.');
    panel.addSelectedColors('global');
    // Global swatches are made for both colors, although process swatches of the same colors
    // exist.
    const [dark, black] = swatchesOf(editor.doc).slice(-2);
    expect([dark, black]).toMatchObject([{ global: true }, { global: true }]);
    // The paint keeps its color and gains the link to the swatch.
    expect(editor.doc.get('b')!.fill).toEqual({ ...solid('#102030'), swatchId: dark.id });
    expect(editor.doc.get('a')!.stroke).toEqual({ ...solid('#000000'), swatchId: black.id });
  });

  test('become a color group, which asks for its name alone', async () => {
    // Not awaited yet, because the promise settles only after the dialog is answered below.
    const made = panel.newGroup();
    await vi.waitFor(() => expect(topDialog()!.querySelectorAll('.form-row')).toHaveLength(1));
    await pressInDialog('OK');
    await made;
    const [group] = swatchGroupsOf(editor.doc);
    // The group gets its own swatch for each color, even for black, which the document has
    // already.
    expect(names().slice(-2)).toEqual(['R=16 G=32 B=48', 'R=0 G=0 B=0']);
    expect([panel.editableGroup(), [...panel.selected]]).toEqual([group.id, [group.id]]);
  });
});

test('a library gives single swatches to the artwork, and all of them to the document', async () => {
  // A group that exists before the library is opened, to show that it stays first and keeps its
  // id.
  const group = editor.doc.transact('Group', () => addColorGroup(editor.doc, 'Mine'));
  await panel.openLibraryFromMenu({
    id: 'x',
    name: 'Sea',
    swatches: [
      { name: 'Deep', paint: solid('#000080'), global: true, group: 'Blues' },
      { name: 'Foam', paint: solid('#f0ffff') },
    ],
  });
  const deep = await inPopover('Deep');
  deep.click();
  // The second click finds the swatch that the first one added, so there is one Deep and one undo
  // step.
  deep.click();
  expect(names().filter(name => name === 'Deep')).toHaveLength(1);
  const { id: swatchId } = swatchesOf(editor.doc).at(-1)!;
  expect(editor.doc.get('b')!.fill).toEqual({ ...solid('#000080'), swatchId });
  // The last button of the popover adds the whole library.
  [...document.querySelectorAll<HTMLElement>('.popover .btn')].at(-1)!.click();
  const groups = swatchGroupsOf(editor.doc);
  // Foam had no group and goes into one named after the library. Deep is in the document already
  // and is not added again, so no group Blues appears.
  expect(groups.map(({ name }) => name)).toEqual(['Mine', 'Sea']);
  expect(swatchesOf(editor.doc).slice(-2)).toMatchObject([
    { name: 'Deep', global: true },
    { name: 'Foam', group: groups[1].id },
  ]);
  // The two clicks together made one step, and adding the rest made another.
  expect(editor.doc.undoStack.map(({ label }) => label)).toEqual(['Group', 'Add Swatch', 'Add Swatches']);
  expect(group).toBe(groups[0].id);
});

test('a clicked swatch paints the selection and leaves the keys to it', async () => {
  // `exact` keeps options whose names merely contain the word from matching.
  await userEvent.click(page.getByRole('option', { name: 'Red', exact: true }));
  // The focus has to be on the canvas after the click, so that the next keys go to the artwork.
  expect([editor.doc.get('b')!.fill, document.activeElement]).toMatchObject([
    solid('#ed1c24'),
    app.canvasHost,
  ]);
});

test('a double click shows the options of a swatch, also where the first click has painted something', async () => {
  const red = swatchesOf(editor.doc).find(({ name }) => name === 'Red')!;
  // Looks the item up for each click, because the first click may replace its element. The list
  // tells a double click by `detail`, so that is set by hand.
  const click = (detail: number) =>
    document
      .querySelector(`.panel-swatches [data-id="${red.id}"]`)!
      .dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  editor.select(['a']);
  click(1);
  click(2);
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Swatch Options'));
  await pressInDialog('Cancel');
  // Cancel closes the options but does not take back the paint of the first click.
  expect(editor.doc.get('a')!.fill).toEqual(red.paint);
});

test('a new global swatch goes to the words or the further fill whose color it was made of, and not to all of the object', async () => {
  const given: unknown[] = [];
  // A hook that acts as if a part of the object were selected. It reports a fill that neither
  // rectangle has and records what it is given. `push` returns the new length, so `applyStyle`
  // always answers true.
  const leave = plug(paintStyleHooks, {
    of: 'letters',
    applyStyle: (_, { fill }) => given.push(fill) > 0,
    commonStyle: (_, key) => (key === 'fill' ? solid('#c0a040') : undefined),
  });
  const before = ['a', 'b'].map(id => editor.doc.get(id));
  const made = panel.newSwatch();
  // The first select in the dialog is the color type.
  const type = await vi.waitFor(() => {
    const found = topDialog()?.querySelector<HTMLSelectElement>('select');
    if (!found) throw new Error('No dialog');
    return found;
  });
  type.value = 'spot';
  // Setting the value from code fires no event, so the change has to be sent by hand.
  type.dispatchEvent(new Event('change', { bubbles: true }));
  await pressInDialog('OK');
  await made;
  // Unplugged before the checks, so that a failure there does not leave the hook in place for
  // later tests.
  leave();
  // The hook gets the linked color exactly once, and the rectangles stay as they were.
  expect(given).toEqual([{ ...solid('#c0a040'), swatchId: swatchesOf(editor.doc).at(-1)!.id }]);
  expect(['a', 'b'].map(id => editor.doc.get(id))).toEqual(before);
});

test('without a document there is nothing to paint with, until one is opened', async () => {
  // The same element is checked throughout, so the panel has to keep its list when the document
  // closes and another one opens.
  const list = document.querySelector('.panel-swatches .swatch-list')!;
  await app.closeDocument(editor, { force: true });
  await vi.waitFor(() => expect(list.textContent).toBe('No document'));
  app.addDocument(drawing(rectPath('a', 0, 0, 9, 9)));
  // More than one option means that swatches are listed, not just [None].
  await vi.waitFor(() => expect(list.querySelectorAll('[role=option]').length).toBeGreaterThan(1));
});

test('a pattern that the artwork has already stays where it lies', () => {
  // The same pattern as in the swatch below, but moved by 7 and 3.
  const fill = patternPaint('dots', [1, 0, 0, 1, 7, 3]);
  editor.doc.transact('Move', () => editor.doc.update('a', { fill }));
  editor.select(['a']);
  panel.applySwatch({ id: 's', name: 'Dots', paint: patternPaint('dots') });
  expect(editor.doc.get('a')!.fill).toEqual(fill);
  // Another pattern replaces the fill completely, including the position.
  panel.applySwatch({ id: 't', name: 'Lines', paint: patternPaint('lines') });
  expect(editor.doc.get('a')!.fill).toEqual(patternPaint('lines'));
});

test('the Color Guide proposes colors, applies them and keeps them as a group', async () => {
  app.openPanel('colorGuide');
  // Matches the start of the label, because some labels end with a color that changes.
  const find = (label: string) =>
    document.querySelector<HTMLElement>(`.panel-colorGuide [aria-label^="${label}"]`)!;
  await vi.waitFor(() => expect(find('Set base color')).toBeTruthy());
  find('Set base color').click();
  expect(find('Base color').getAttribute('aria-label')).toBe('Base color #102030');
  find('Harmony color 2').click();
  // The opposite hue of #102030 swaps its red and blue: 210 degrees become 30, which gives
  // #302010.
  expect(editor.doc.get('a')!.fill).toEqual(solid('#302010'));
  const cell = find('Row 1, shades');
  cell.focus();
  cell.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
  // The arrow key moves the focus down by one row within the same column.
  expect(document.activeElement!.getAttribute('aria-label')).toMatch(/^Row 2, shades/);
  cell.dispatchEvent(new MouseEvent('click', { shiftKey: true }));
  // A Shift click makes the color of the cell the new base instead of painting with it.
  expect(find('Base color').getAttribute('aria-label')).toBe('Base color #000000');
  find('Save Color Group').click();
  expect(swatchGroupsOf(editor.doc).map(({ name }) => name)).toEqual(['Complementary Group']);
  // Black has no complement: both colors are one.
  expect(names().at(-2)).not.toBe('R=0 G=0 B=0');
});
