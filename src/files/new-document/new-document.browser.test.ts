/*
 * Drives the New Document dialog as a user would, in a freshly opened app, and then looks at the
 * document that comes out. `open` starts the dialog and keeps its promise in `asked`, which
 * settles only when the dialog closes. A test therefore opens, changes fields, presses a button
 * and only then awaits `asked`. Fields and buttons are looked up in the top dialog at each use, so
 * a helper acts on whichever dialog is in front.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { installFiles } from '../install';
import { createFromSettings, newDocumentQuick, takeUntitledName } from './create-document';

let app: App;
let asked: Promise<Editor | null>;

beforeEach(async () => {
  // Removes what the previous test left on the page, which the lookups could otherwise find.
  document.body.innerHTML = '';
  app = await openApp(installFiles, { sdk: undefined });
});

async function open(): Promise<void> {
  // Not awaited here, since the promise waits for the user and the test would hang.
  asked = app.newDocumentDialog!() as typeof asked;
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Preset Details'));
}
const field = (label: string) =>
  topDialog()!.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)!;
/**
 * Finds cards as well as buttons. A card's text begins with the preset name and continues with its
 * size, hence the match on the start of the text; the first match wins.
 */
const button = (label: string) =>
  [...topDialog()!.querySelectorAll<HTMLElement>('button, .card')].find(
    each => each.ariaLabel === label || each.textContent.startsWith(label),
  )!;
const errorText = () => topDialog()!.querySelector('.form-error')!.textContent;
const cards = () => topDialog()!.querySelectorAll('.card').length;
/**
 * Setting `value` from code fires no event, so the input event is sent by hand for the dialog to
 * notice.
 */
function type(label: string, text: string): void {
  field(label).value = text;
  field(label).dispatchEvent(new Event('input', { bubbles: true }));
}

describe('the New Document dialog', () => {
  it('starts with Letter and makes what was chosen', async () => {
    await open();
    expect(topDialog()!.querySelector('h3')!.textContent).toBe('Blank Print presets (8)');
    expect([field('Document name'), field('Width'), field('Height')].map(each => each.value)).toEqual([
      'Untitled-1',
      '8.5',
      '11',
    ]);
    // A4 also switches the units to millimeters, so the bleed typed below is 5 mm.
    button('A4').click();
    button('Landscape').click();
    type('Artboards', '2');
    type('Top', '5');
    await pressInDialog('Create');
    const { doc } = (await asked)!;
    // The second artboard is checked to show that landscape applies beyond the first one.
    const { w, h } = doc.artboards[1];
    expect([Math.round(w), Math.round(h), doc.artboards.length]).toEqual([842, 595, 2]);
    expect(doc.root).toMatchObject({ name: 'Untitled-1', units: 'mm', colorMode: 'CMYK' });
    // Only the top bleed was typed, but the right one has it too: 5 mm is about 14 pt.
    expect(Math.round(doc.root.bleed.right)).toBe(14);
    expect(doc.canUndo).toBe(false);
    // The changed settings no longer count as A4, so they are remembered as "Custom".
    expect(app.prefs.get('newDocRecent')).toMatchObject([{ name: 'Custom', artboards: 2 }]);
    expect(takeUntitledName(app)).toBe('Untitled-2');
  });

  it('shows other presets without a change to what was typed', async () => {
    await open();
    type('Width', '5');
    button('Web').click();
    expect(topDialog()!.querySelector('h3')!.textContent).toBe('Blank Web presets (8)');
    expect(topDialog()!.querySelector('.card[aria-selected="true"]')).toBe(null);
    await pressInDialog('Create');
    const { doc } = (await asked)!;
    // The width of 5 is still read in inches, 5 * 72 = 360, and the height stays at 11 in, or 792
    // pt, although the Web presets are showing.
    expect(doc.root).toMatchObject({ units: 'in', colorMode: 'RGB', artboards: [{ w: 360, h: 792 }] });
    expect(doc.canUndo || doc.dirty).toBe(false);
  });

  it('keeps artboards as far apart as their bleeds need, until another spacing is entered', async () => {
    // Creates the document, which closes the dialog, and measures from the right edge of the first
    // artboard to the left edge of the second. The dialog has to be opened again afterwards.
    const gapOf = async () => {
      await pressInDialog('Create');
      const [first, second] = (await asked)!.doc.artboards;
      return Math.round(second.x - first.x - first.w);
    };
    await open();
    button('A4').click();
    type('Artboards', '2');
    type('Top', '20');
    // Two facing bleeds of 20 mm need 40 mm, which is about 113 pt in the document.
    expect(field('Spacing').value).toBe('40');
    expect(await gapOf()).toBe(113);
    await open();
    // The dialog starts from the last settings, so there are still two artboards in millimeters
    // and only the bleed has to be typed.
    type('Top', '5');
    expect(field('Spacing').value).toBe('10');
    // From here the spacing is the user's own, and the larger bleed on the next line must not
    // replace it.
    type('Spacing', '0');
    type('Top', '20');
    expect(await gapOf()).toBe(0);
    await open();
    expect(field('Spacing').value).toBe('0');
  });

  it('gives documents for print their grays in black ink alone', async () => {
    await open();
    button('Letter').click();
    await pressInDialog('Create');
    const { doc } = (await asked)!;
    const paintOf = (name: string) => doc.root.swatches.find(each => each.name === name)!.paint;
    // The gray has become a CMYK paint with black only, while the red swatch below keeps its plain
    // color.
    expect(paintOf('Gray 70%')).toMatchObject({ mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 70 } });
    expect(paintOf('Red')).toEqual({ type: 'solid', color: '#ed1c24' });
    expect(doc.canUndo || doc.dirty).toBe(false);
  });

  it('remembers an unchanged preset by its name, also after a change of units', async () => {
    await open();
    button('A4').click();
    const units = topDialog()!.querySelector<HTMLSelectElement>('[aria-label="Units"]')!;
    units.value = 'in';
    units.dispatchEvent(new Event('change', { bubbles: true }));
    // 210 mm is 8.268 in. The shown number changes but the size doesn't, so the entry below is
    // still named A4 and not "Custom".
    expect(field('Width').value).toBe('8.268');
    await pressInDialog('Create');
    await asked;
    expect(app.prefs.get('newDocRecent')).toMatchObject([{ name: 'A4', units: 'in' }]);
  });

  it('stays open with a message until the values are right', async () => {
    await open();
    // 227.6 in is 16387.2 pt, a little over the limit.
    type('Width', '227.6');
    await pressInDialog('Create');
    expect(errorText()).toBe('Width must be between 1 pt and 16383 pt (227 in).');
    expect(document.activeElement).toBe(field('Width'));
    await pressInDialog('Close');
    // Closing the dialog gives null and opens no editor.
    expect([await asked, app.editors.length]).toEqual([null, 0]);
  });

  it('moves through the cards by keyboard', async () => {
    await open();
    button('Letter').focus();
    // End goes to the last print card. Moving the focus also selects it, so the width becomes 6
    // without a click.
    await userEvent.keyboard('{ArrowRight}{End}');
    expect(document.activeElement?.textContent).toContain('Postcard');
    expect(field('Width').value).toBe('6');
    await userEvent.keyboard('{Enter}');
    expect((await asked)!.doc.artboards[0].w).toBe(432);
  });

  it('keeps presets of the user until they are deleted', async () => {
    await open();
    button('Business Card').click();
    // Saves twice under the same name. The count stays at 1, so the second save replaces the
    // first.
    for (const _ of [1, 2]) {
      button('Save Preset').click();
      await vi.waitFor(() => expect(topDialog()!.textContent).toContain('Preset name'));
      // The name prompt is now the top dialog, so this finds its input and not one of the form.
      const name = topDialog()!.querySelector('input')!;
      name.value = 'Mine';
      await pressInDialog('Save');
      await vi.waitFor(() => expect(topDialog()!.textContent).toContain('Your saved presets (1)'));
    }
    expect(cards()).toBe(1);
    button('Delete Saved Preset').click();
    expect([cards(), app.prefs.get('newDocSaved')]).toEqual([0, []]);
    await pressInDialog('Close');
  });
});

it('repeats the last settings without asking, within what a document can be', () => {
  expect(newDocumentQuick(app).doc.artboards[0]).toMatchObject({ w: 612, h: 792 });
  // These settings skip the form's checks. Creation pulls the values into range instead of
  // refusing them: a height of 0 becomes 1 and the huge count becomes 1000.
  const wild = { name: 'Wild', width: 1e9, height: 0, units: 'ell', artboards: 1e9, spacing: Number.NaN };
  const { artboards } = createFromSettings(app, wild).doc;
  expect([artboards.length, artboards[999].w, artboards[0].h]).toEqual([1000, 16383, 1]);
  // A spacing of NaN would spread into the positions if it were used as it is.
  expect(artboards.every(({ x, y }) => Number.isFinite(x + y))).toBe(true);
  const placed = { name: 'Untitled-9', width: 10, height: 10, units: 'pt', artboards: 4 };
  // Each step of 30 is the width of 10 plus a gap of 20, and right to left puts the first artboard
  // at x = 30.
  const { doc } = createFromSettings(app, { ...placed, layout: 'gridRow', columns: 2, rtl: true });
  expect(doc.artboards.map(({ x, y }) => [x, y])).toEqual([
    [30, 0],
    [0, 0],
    [30, 30],
    [0, 30],
  ]);
  // The next name follows the highest number used, here 9, although that document was named by its
  // settings.
  expect(takeUntitledName(app)).toBe('Untitled-10');
});
