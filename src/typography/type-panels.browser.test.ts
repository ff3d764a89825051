import { afterEach, expect, test, vi } from 'vitest';
import { drawing } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { createText } from '../core/document/create-node';
import type { TextNode } from '../core/document/node';
import { CHAR_DEFAULTS } from '../core/document/node-defaults';
import { installType } from '../type/install';
import type { TypeTool } from '../type/tools/type-tool';
import { installTypography } from './install';
import { documentStyles, storeStyles } from './styles/text-styles';

let hand: Hand;
const at = (id: string) => hand.editor.doc.get(id) as TextNode;

async function open(panel: string, ...selected: string[]): Promise<void> {
  const text = (id: string, y: number, fontSize: number) =>
    createText('Wave', 50, y, { id, char: { ...CHAR_DEFAULTS, fontSize } });
  hand = await startHand(drawing(text('a', 50, 12), text('b', 90, 24)), app => {
    installType(app);
    installTypography(app);
  });
  hand.editor.select(selected);
  hand.app.openPanel(panel);
  await vi.waitFor(() => expect(document.querySelector(`.panel-${panel} > *`)).toBeTruthy());
}

afterEach(() => hand.close());

const field = (label: string) =>
  [...document.querySelectorAll<HTMLInputElement>(`input[aria-label^="${label}"]`)].at(-1)!;
const press = (label: string) =>
  document.querySelector<HTMLElement>(`button[aria-label^="${label}"]`)!.click();
function enter(label: string, value: string): void {
  const input = field(label);
  input.focus();
  input.value = value;
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  input.blur();
}
const shown = (label: string) => field(label).value;

test('the Character panel shows what texts have in common and changes all of them', async () => {
  await open('character', 'a', 'b');
  expect([shown('Font size'), field('Font size').placeholder]).toEqual(['', 'Mixed']);
  enter('Font size', '');
  expect([at('a').char.fontSize, at('b').char.fontSize]).toEqual([12, 24]);
  field('Leading').dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp' }));
  expect([at('a').char.leading, at('b').char.leading]).toEqual(
    [15.4, 29.8].map(each => expect.closeTo(each)),
  );
  window.dispatchEvent(new KeyboardEvent('keyup', { key: 'ArrowUp' }));
  enter('Leading', 'auto');
  enter('Font size', '0.25 in');
  expect([at('a').char.fontSize, at('b').char.fontSize]).toEqual([18, 18]);
  await expect.poll(() => shown('Leading')).toBe('(21.6 pt)');
  enter('Leading', '30');
  expect(at('b').char.leading).toBe(30);
  enter('Leading', 'auto');
  expect(at('b').char.leading).toBeNull();
  enter('Kerning', 'optical');
  expect(at('b').char.kernMode).toBe('optical');
  press('All Caps');
  expect(at('a').char.caps).toBe('all');
  hand.app.prefs.set('typeUnits', 'mm');
  hand.app.dock.update();
  await expect.poll(() => shown('Font size')).toBe('6.35 mm');
});

test('a size stated as the height of capitals stays what was entered', async () => {
  await open('character', 'a');
  hand.app.prefs.set('showFontHeightOptions', true);
  hand.app.prefs.set('fontSizeReference', 'cap');
  hand.app.dock.update();
  await expect.poll(() => parseFloat(shown('Font size'))).toBeLessThan(10);
  enter('Font size', '10');
  expect(at('a').char.fontSize).toBeGreaterThan(12);
  await expect.poll(() => shown('Font size')).toBe('10 pt');

  // The cap height differs between fonts and in bold text.
  const { doc } = hand.editor;
  const runs = [{ len: 1, fontWeight: 700 }, { len: 2 }];
  doc.transact('Font', () => doc.update('b', { runs, char: { ...at('b').char, fontFamily: 'Lato' } }));
  await hand.app.textFontsReady?.(doc);
  hand.editor.select(['a', 'b']);
  await expect.poll(() => field('Font size').placeholder).toBe('Mixed');
  enter('Font size', '20');
  await expect.poll(() => shown('Font size')).toBe('20 pt');
  expect(at('a').char.fontSize).toBeGreaterThan(24);
  expect(at('b').char.fontSize).toBeGreaterThan(at('a').char.fontSize + 0.1);

  doc.transact('Squeeze', () => doc.update('a', { char: { ...at('a').char, verticalScale: 80 } }));
  hand.editor.select(['a']);
  await expect.poll(() => shown('Font size')).toBe('16 pt');
});

test('a number kerns the pair at the caret', async () => {
  await open('character');
  hand.app.setTool('type');
  const session = (hand.app.tool as TypeTool).editText('a')!;
  session.setSelection(0, 0);
  enter('Kerning', '50');
  expect(at('a').runs).toBeUndefined();
  session.setSelection(1, 1);
  enter('Kerning', '-80');
  expect(at('a').runs).toEqual([{ len: 1 }, { len: 1, kerning: -80 }, { len: 2 }]);
  await expect.poll(() => shown('Kerning')).toBe('-80');
});

test('an arrow key steps the indents of paragraphs that differ from what each has', async () => {
  await open('paragraph', 'a', 'b');
  const { doc } = hand.editor;
  const first = { ...at('a').para, indentLeft: 10 };
  doc.transact('Indent', () =>
    doc.update('a', { text: 'Two\nlines', para: first, paras: [null, { indentLeft: 20 }] }),
  );
  await expect.poll(() => field('Left indent').placeholder).toBe('Mixed');
  field('Left indent').dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }));
  expect([at('a').para.indentLeft, at('a').paras, at('b').para.indentLeft]).toEqual([
    10,
    [{ indentLeft: 11 }, { indentLeft: 21 }],
    1,
  ]);
});

const rows = () => [...document.querySelectorAll<HTMLElement>('.text-style-row')];
const chosen = () => rows().flatMap(row => (row.ariaSelected === 'true' ? row.ariaLabel! : []));

test('a style is made, tried out and changed', async () => {
  await open('paragraphStyles', 'b');
  await expect.poll(chosen).toEqual(['[Normal Paragraph Style] (with overrides)']);
  press('Create New Style');
  await expect.poll(chosen).toEqual(['Paragraph Style 1']);
  hand.editor.select(['a']);
  await expect.poll(chosen).toEqual(['[Normal Paragraph Style]']);
  const doubleClick = (): void => {
    for (const detail of [1, 2]) rows()[1].dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  };
  doubleClick();
  await pressInDialog('Cancel');
  await expect.poll(topDialog).toBeFalsy();
  expect(at('a').char.fontSize).toBe(24);

  const change = async (size: string): Promise<void> => {
    doubleClick();
    const field = await vi.waitUntil(() =>
      topDialog()?.querySelector<HTMLInputElement>('[aria-label="Size"]'),
    );
    field.value = size;
    field.dispatchEvent(new Event('change'));
    await expect.poll(() => at('a').char.fontSize).toBe(Math.min(1296, Number(size)));
  };
  const steps = hand.steps();
  await change('2000');
  await pressInDialog('Cancel');
  await expect.poll(() => at('a').char.fontSize).toBe(24);
  expect(hand.steps()).toEqual(steps);
  await change('40');
  await pressInDialog('OK');
  await expect.poll(() => hand.steps().at(-1)).toBe('Paragraph Style Options');
  expect([at('b').char.fontSize, documentStyles(hand.editor.doc).para[1].attrs]).toEqual([
    40,
    { fontSize: 40 },
  ]);

  press('Delete Paragraph Style');
  await pressInDialog('Delete');
  await expect.poll(() => rows().length).toBe(1);
  expect(at('a')).toMatchObject({ char: { fontSize: 40 }, para: { paraStyle: null } });
});

const choices = (select: HTMLSelectElement) => Array.from(select.options, ({ text }) => text);

test('texts of several fonts are made bold or italic together', async () => {
  await open('character', 'a', 'b');
  const { doc } = hand.editor;
  doc.transact('Font', () => doc.update('b', { char: { ...at('b').char, fontFamily: 'Lato' } }));
  const styles = () => document.querySelector<HTMLSelectElement>('select[aria-label="Font style"]')!;
  await expect.poll(() => choices(styles())).toContain('Bold Italic');
  styles().value = '700|italic';
  styles().dispatchEvent(new Event('change'));
  expect([at('a').char, at('b').char]).toMatchObject([
    { fontFamily: 'Inter', fontWeight: 700, fontStyle: 'italic' },
    { fontFamily: 'Lato', fontWeight: 700, fontStyle: 'italic' },
  ]);
});

test('a character style without a font can be italic, and calls its ink by name', async () => {
  await open('characterStyles', 'a');
  const { doc } = hand.editor;
  const fill = { type: 'solid', color: '#e52c29', swatchId: 'red' } as const;
  doc.transact('Style', () => {
    const swatch = { id: 'red', name: 'Signal Red', paint: fill, spot: true, global: true } as const;
    doc.updateRoot({ swatches: [swatch] });
    const styles = documentStyles(doc);
    storeStyles(doc, {
      ...styles,
      char: [...styles.char, { id: 'em', name: 'Emphasis', basedOn: null, attrs: { fill } }],
    });
  });
  await expect.poll(() => rows().length).toBe(2);
  for (const detail of [1, 2]) rows()[1].dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  await expect.poll(() => topDialog()?.textContent).toContain('Signal Red');
  const face = topDialog()!.querySelector<HTMLSelectElement>('select[aria-label="Font Style"]')!;
  const tabs = [...topDialog()!.querySelectorAll<HTMLElement>('[role=tab]')];
  tabs.find(tab => tab.textContent === 'Basic Character Formats')!.click();
  expect(choices(face)).toEqual(['Not set', 'Regular', 'Italic', 'Bold', 'Bold Italic']);
  await pressInDialog('Cancel');
});

test('a numbered style that starts elsewhere keeps its digits and what follows them', async () => {
  await open('paragraphStyles', 'a');
  const { doc } = hand.editor;
  const list = { kind: 'number', format: '01', suffix: ')' } as const;
  const style = { id: 'steps', name: 'Steps', basedOn: null, attrs: { list } };
  const styles = documentStyles(doc);
  doc.transact('Style', () => storeStyles(doc, { ...styles, para: [...styles.para, style] }));
  await expect.poll(() => rows().length).toBe(2);
  for (const detail of [1, 2]) rows()[1].dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  await expect.poll(() => topDialog()?.textContent).toContain('Numbers 01)');
  const tabs = [...topDialog()!.querySelectorAll<HTMLElement>('[role=tab]')];
  tabs.find(tab => tab.textContent === 'Bullets and Numbering')!.click();
  const start = field('Start at');
  start.value = '5';
  start.dispatchEvent(new Event('change'));
  await pressInDialog('OK');
  await expect.poll(() => documentStyles(doc).para[1].attrs.list).toEqual({ ...list, start: 5 });
});
