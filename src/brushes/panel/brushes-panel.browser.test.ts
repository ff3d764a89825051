/*
 * Runs the Brushes panel in a real app and checks the results in the document: brush ids on paths,
 * brush names and labels of undo steps. Each test starts with a new app and three separate squares
 * a, b and c, none of which has a brush. The first group covers the list itself, with clicks,
 * previews, libraries, keys and hidden types; the second goes through the dialogs that edit,
 * create and delete brushes. Panel and dialogs update asynchronously, hence the many `vi.waitFor`
 * calls.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import { installPaintPanels } from '../../paint/install';
import type { App } from '../../shell/app/app';
import { menuItems } from '../../shell/commands/menu-items';
import { brushState } from '../brush-state';
import { documentBrushes } from '../document-brushes';
import { installBrushes } from '../install';
import type { BrushesPanel } from './brushes-panel';

const stroke = { type: 'solid', color: '#000000' } as const;

let app: App;
let editor: Editor;
let panel: BrushesPanel;

beforeEach(async () => {
  app = await openApp(each => {
    installPaintPanels(each);
    installBrushes(each);
  });
  const path = (id: string, x: number) => rectPath(id, x, 0, 60, 60, { stroke });
  editor = app.addDocument(drawing(path('a', 0), path('b', 100), path('c', 200)));
  app.openPanel('brushes');
  // Waits for the panel to load, since the helpers below query its element directly.
  panel = (await app.dock.panels.get('brushes')!.loaded()) as BrushesPanel;
});
afterEach(() => app.destroy());

const steps = () => editor.doc.undoStack.map(({ label }) => label);
const names = () => documentBrushes(editor.doc).map(({ name }) => name);
/**
 * The comma ends the name within the label, so that "Basic" doesn't match "Basic copy".
 */
const item = (name: string) => panel.el.querySelector<HTMLElement>(`.brush-item[aria-label^="${name},"]`)!;
const shown = () => [...panel.el.querySelectorAll('.brush-item')].map(each => each.ariaLabel!.split(',')[0]);
const brushOf = (id: string) => editor.doc.get(id)!.brush?.id;

/**
 * Fails if the entry is disabled. Where an entry opens a dialog, the tests don't await this,
 * because they have to answer the dialog first.
 */
async function fromMenu(label: string): Promise<void> {
  const found = menuItems(app, panel.menu()).find(each => each.label === label)!;
  expect(found.enabled ?? true).toBe(true);
  await found.run!(app);
}

/** Simulates typing into a dialog field. */
function enter(label: string, value: string): void {
  const field = topDialog()!.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)!;
  field.value = value;
  // Setting a value by script fires no event, so the dialog has to be told.
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

describe('the Brushes panel', () => {
  test('has a click draw the selected strokes, and new ones', async () => {
    editor.select(['a']);
    item('Chisel Pen').click();
    expect([brushOf('a'), brushState(app).currentId, steps()]).toEqual([
      'def.chisel',
      'def.chisel',
      ['Apply Chisel Pen'],
    ]);
    // With Shift, a click only adds to the selected brushes: the path keeps its brush and no undo
    // step is made.
    item('Basic').dispatchEvent(new MouseEvent('click', { bubbles: true, shiftKey: true }));
    expect([brushOf('a'), steps()]).toEqual(['def.chisel', ['Apply Chisel Pen']]);
    await fromMenu('Duplicate Brush');
    // Both selected brushes were duplicated, each copy right behind its original.
    expect(names().slice(0, 4)).toEqual(['Basic', 'Basic copy', 'Chisel Pen', 'Chisel Pen copy']);
    // Path b still has no brush, so the two selected paths differ.
    editor.select(['a', 'b']);
    await vi.waitFor(() => expect(panel.el.textContent).toContain('Selection uses several brushes'));
  });

  test('draws pictures of strokes as they come into sight', async () => {
    const painted = (name: string) => {
      const canvas = item(name).querySelector('canvas')!;
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
      // An untouched canvas is all zeros, so one higher value proves that something was drawn.
      return data.some(value => value > 0);
    };
    for (const name of ['Basic', 'Charcoal', 'Dot Trail', 'Soft Round'])
      await vi.waitFor(() => expect(painted(name)).toBe(true));
  });

  test('takes brushes from libraries, once', async () => {
    panel.showSource('decorative-scatter');
    editor.select(['a']);
    item('Hearts').click();
    expect([brushOf('a'), names().at(-1), steps()]).toEqual([
      'lib.scatter.hearts',
      'Hearts',
      ['Apply Hearts'],
    ]);
    // Without selected strokes, a click still copies the library brush into the document. The
    // second click on Hearts must not add it again, so Bubbles stays last.
    editor.clearSelection();
    item('Bubbles').click();
    item('Hearts').click();
    expect(names().slice(-2)).toEqual(['Hearts', 'Bubbles']);

    const mine = {
      id: 'lib1',
      name: 'Mine',
      items: [{ id: 'br1', type: 'bristle', name: 'Hog' }, { id: 'x' }],
    };
    app.prefs.set('userLibraries:brushes', [mine]);
    panel.showSource('user:lib1');
    expect(shown()).toEqual(['Hog']);
    editor.select(['b']);
    item('Hog').click();
    // The stored brush has no density, so 40 shows that missing values are filled in.
    expect([brushOf('b'), documentBrushes(editor.doc).at(-1), steps().at(-1)]).toEqual([
      'br1',
      expect.objectContaining({ name: 'Hog', density: 40 }),
      'Apply Hog',
    ]);
  });

  test('is gone through by keyboard', () => {
    const press = (key: string) =>
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    editor.select(['a']);
    item('Basic').focus();
    // End goes to the last brush, the arrow one back, and Enter applies that one to path a. Focus
    // has to stay on it after the document has changed.
    press('End');
    expect(document.activeElement).toBe(item('Stitch'));
    press('ArrowLeft');
    press('Enter');
    expect(brushOf('a')).toBe('def.soft-round');
    expect(document.activeElement).toBe(item('Soft Round'));
  });

  test('hides types, and says when that leaves nothing', async () => {
    // The entry is a toggle that starts switched on, so running it hides the type.
    await fromMenu('Show Bristle Brushes');
    expect(shown()).not.toContain('Soft Round');
    const [bristle] = documentBrushes(editor.doc).filter(({ type }) => type === 'bristle');
    // Leaves a single brush of the hidden type, so the document has brushes but the list is empty.
    editor.doc.transact('One', () => editor.doc.updateRoot({ brushes: [bristle] }));
    await vi.waitFor(() => expect(panel.el.textContent).toContain('All brush types are hidden.'));
  });
});

describe('editing brushes', () => {
  test('shows the artwork first, and gives selected strokes a brush of their own', async () => {
    editor.select(['a', 'b', 'c']);
    item('Chisel Pen').click();
    editor.select(['a']);
    item('Chisel Pen').dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
    await vi.waitFor(topDialogTitled('Calligraphic Brush Options'));
    // Fields accept arithmetic, and the result of 7 reaches the document while the dialog is still
    // open.
    enter('Size', '2*3+1');
    const size = () => (documentBrushes(editor.doc)[1] as { size?: { value: number } }).size!.value;
    await vi.waitFor(() => expect(size()).toBe(7));
    enter('Size', 'abc');
    await vi.waitFor(() => expect(topDialog()!.textContent).toContain('Enter valid numbers.'));
    // Must not close the dialog, as the next lines go on typing into it.
    await pressInDialog('OK');
    enter('Size', '5000');
    await pressInDialog('OK');
    await vi.waitFor(topDialogTitled('Brush Change'));
    // While the question is open, the document is back at the original size of 6.
    expect(size()).toBe(6);
    await pressInDialog('Apply to Selected Strokes');
    // The live changes and the new brush together make up one undo step.
    await vi.waitFor(() => expect(steps()).toEqual(['Apply Chisel Pen', 'Brush Options']));
    const copy = documentBrushes(editor.doc)[2];
    // The entered 5000 was limited to 1296. Only path a moves to the copy, while b keeps the
    // original brush.
    expect(copy).toMatchObject({ name: 'Chisel Pen copy', size: { value: 1296 } });
    expect(['a', 'b'].map(brushOf)).toEqual([copy.id, 'def.chisel']);
  });

  test('changes what single strokes have of their own, and nothing when nothing was changed', async () => {
    editor.select(['a', 'b']);
    item('Charcoal').click();
    const before = editor.doc.get('a');
    void fromMenu('Options of Selected Object...');
    await vi.waitFor(topDialogTitled('Stroke Options (Art Brush)'));
    expect(topDialog()!.textContent).not.toContain('Direction');
    // Confirming without a change must leave the node equal and add no undo step.
    await pressInDialog('OK');
    await vi.waitFor(() => expect(topDialog()).toBeUndefined());
    expect([editor.doc.get('a'), steps()]).toEqual([before, ['Apply Charcoal']]);
    void fromMenu('Options of Selected Object...');
    await vi.waitFor(topDialogTitled('Stroke Options (Art Brush)'));
    enter('Width', '50');
    await pressInDialog('OK');
    await vi.waitFor(() => expect(steps()).toEqual(['Apply Charcoal', 'Stroke Options']));
    const { brush } = editor.doc.get('b')!;
    // An exact match: besides id and seed, the reference holds just the option that was changed.
    // The seed is compared with itself, so its value is left open.
    expect(brush).toEqual({
      id: 'def.charcoal',
      seed: brush!.seed,
      width: { mode: 'fixed', value: 50, variation: 0 },
    });
  });

  test('makes one of the selected artwork, and deletes one in use', async () => {
    editor.select(['a']);
    // Not awaited yet, because the command finishes only after both dialogs below are answered.
    const making = app.commands.run('brush.new');
    await pressInDialog('Continue');
    await vi.waitFor(topDialogTitled('New Art Brush'));
    await pressInDialog('Create');
    const brush = (await making) as { id: string; art: { items: unknown[] } };
    expect([brush.art.items.length, names().at(-1), brushState(app).currentId]).toEqual([
      1,
      'Art Brush',
      brush.id,
    ]);
    // The new item may not be in the list yet; clicking null throws, and `waitFor` tries again.
    await vi.waitFor(() => item('Art Brush').click());
    expect(brushOf('a')).toBe(brush.id);
    void fromMenu('Delete Brush');
    await vi.waitFor(topDialogTitled('Delete Brush'));
    expect(topDialog()!.textContent).toContain('1 object uses this brush.');
    await pressInDialog('Remove Strokes');
    await vi.waitFor(() => expect(names()).not.toContain('Art Brush'));
    // Deleting the current brush makes the basic one current, and the path is left without a
    // brush.
    expect([brushOf('a'), brushState(app).currentId]).toEqual([undefined, 'def.basic']);
  });
});

/**
 * Returns a function, so that `waitFor` can repeat the check until the dialog is there.
 */
const topDialogTitled = (title: string) => () =>
  expect(topDialog()?.querySelector('.dialog-title')?.textContent).toBe(title);
