import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawing } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { createText } from '../core/document/create-node';
import type { TextNode } from '../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../core/document/node-defaults';
import { installType } from '../type/install';
import type { TypeTool } from '../type/tools/type-tool';
import { installTypography } from './install';

let hand: Hand;
const at = (id = 'a') => hand.editor.doc.get(id) as TextNode;

async function open(...texts: TextNode[]): Promise<void> {
  hand = await startHand(drawing(...texts), app => {
    installType(app);
    installTypography(app);
  });
}

afterEach(() => hand.close());

const named = (label: string) =>
  vi.waitFor(() => {
    const found = [...document.querySelectorAll<HTMLElement>(`[aria-label^="${label}"]`)].at(-1);
    if (!found?.checkVisibility()) throw new Error(`Nothing is called ${label}`);
    return found;
  });

/** Presses an element at the first position, drags to the others and releases. */
function drag(el: HTMLElement, ...places: (readonly [x: number, y: number])[]): void {
  const send = (type: string, [clientX, clientY]: readonly [number, number], target = el) =>
    target.dispatchEvent(
      new PointerEvent(type, { clientX, clientY, bubbles: true, buttons: type === 'pointerup' ? 0 : 1 }),
    );
  const ruler = el.closest<HTMLElement>('.tab-ruler')!;
  ruler.setPointerCapture = () => {};
  send('pointerdown', places[0]);
  for (const place of places.slice(1)) send('pointermove', place, ruler);
  send('pointerup', places.at(-1)!, ruler);
}

test('stops are set, moved and taken off the ruler above the text, each by one drag', async () => {
  await open(createText('a\tb', 50, 100, { id: 'a', kind: 'area', width: 300, height: 100 }));
  hand.editor.select(['a']);
  hand.app.openPanel('tabs');
  const ruler = await named('Tab ruler above the text');
  const { left, top } = ruler.getBoundingClientRect();
  const y = top + 10;
  drag(ruler, [left + 40, y], [left + 60, y], [left + 100, y]);
  expect(at().para.tabs).toEqual([{ pos: 100, align: 'left' }]);
  drag(ruler, [left + 30, y]);
  (await named('Decimal-Justified Tab')).click();
  expect(at().para.tabs).toEqual([
    { pos: 30, align: 'decimal', decimal: '.' },
    { pos: 100, align: 'left' },
  ]);
  const marker = (label: string) => ruler.querySelector<HTMLElement>(`[aria-label^="${label}"]`)!;
  drag(marker('Decimal tab at 30 pt'), [left + 30, y], [left + 120, y]);
  expect(at().para.tabs?.map(({ pos }) => pos)).toEqual([100, 120]);
  drag(marker('Decimal tab at 120 pt'), [left + 120, y], [left + 140, y], [left + 140, y + 60]);
  expect(at().para.tabs).toEqual([{ pos: 100, align: 'left' }]);
  drag(marker('Left indent'), [left, y], [left + 20, y]);
  expect(at().para).toMatchObject({ indentLeft: 20, indentFirst: -20 });
  const tabSteps = ['Add Tab', 'Add Tab', 'Tab Alignment', 'Move Tab', 'Move Tab', 'Left Indent'];
  expect(hand.steps()).toEqual(tabSteps);
  hand.editor.doc.undo();
  hand.editor.doc.undo();
  expect(at().para.tabs?.map(({ pos }) => pos)).toEqual([100, 120]);
});

test('on enlarged text the ruler, its stops and its indents measure what is seen', async () => {
  const text = createText('a\tb', 50, 100, { id: 'a', kind: 'area', width: 100, height: 50 });
  await open({ ...text, transform: [2, 0, 0, 3, -50, -200] });
  hand.editor.select(['a']);
  hand.app.openPanel('tabs');
  const ruler = await named('Tab ruler above the text');
  expect(ruler.style.width).toBe('200px');
  const { left, top } = ruler.getBoundingClientRect();
  drag(ruler, [left + 60, top + 10], [left + 80, top + 10]);
  expect(at().para.tabs).toEqual([{ pos: 40, align: 'left' }]);
  const marker = ruler.querySelector<HTMLElement>('[aria-label="Left tab at 80 pt"]')!;
  expect(marker.style.left).toBe('80px');
  drag(ruler.querySelector<HTMLElement>('.left')!, [left, top + 10], [left + 20, top + 10]);
  expect(at().para).toMatchObject({ indentLeft: 10, indentFirst: -10 });
});

test('delete keys are for the clicked stop, and never for the text', async () => {
  await open(createText('a\tb', 50, 100, { id: 'a' }));
  hand.editor.select(['a']);
  hand.app.prefs.set('tabsSnap', true);
  hand.app.openPanel('tabs');
  await userEvent.click(await named('Tab ruler above the text'), { position: { x: 100, y: 8 } });
  expect(at().para.tabs).toEqual([{ pos: 100, align: 'left' }]);
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}');
  expect(at().para.tabs).toEqual([{ pos: 110, align: 'left' }]);
  await userEvent.keyboard('{Delete}{Delete}');
  expect(at().para.tabs).toBeNull();
});

test('whoever works by keyboard adds stops from the menu of the panel', async () => {
  await open(createText('a\tb', 50, 100, { id: 'a' }));
  hand.editor.select(['a']);
  hand.app.openPanel('tabs');
  await named('Tab ruler above the text');
  for (const _ of 'ab') {
    (await named('Tabs panel menu')).focus();
    await userEvent.keyboard('{Enter}');
    const entry = page.getByRole('menuitem', { name: 'Add Tab' });
    await expect.element(entry).toHaveFocus();
    await userEvent.keyboard('{Enter}');
  }
  expect(at().para.tabs?.map(({ pos }) => pos)).toEqual([36, 72]);
});

test('the ruler stands above the frame that the caret is in, and is as wide as a column', async () => {
  const story = createText('Some words of a longer story', 50, 100, { id: 'a', threadNext: 'b' });
  const next = createText('', 250, 300, { id: 'b', threadPrev: 'a', areaOptions: { columns: 2, inset: 5 } });
  await open(
    { ...story, kind: 'area', width: 100, height: 20 },
    { ...next, kind: 'area', width: 200, height: 100 },
  );
  hand.app.setTool('type');
  const session = (hand.app.tool as TypeTool).editText('a')!;
  hand.app.openPanel('tabs');
  const ruler = await named('Tab ruler above the text');
  const expectAt = async (x: number, y: number, width: number): Promise<void> => {
    const place = () => {
      const at = hand.editor.view.toScreen(x, y);
      return ruler.style.translate === `${Math.round(at.x)}px ${Math.round(at.y) - 34}px`;
    };
    await expect.poll(place).toBe(true);
    expect(ruler.style.width).toBe(`${width}px`);
  };
  session.setSelection(0, 0);
  await expectAt(50, 100, 100);
  session.setSelection(28, 28);
  await expectAt(255, 300, 81);
});

test('the numbers of a thread become text from whichever of its frames is selected', async () => {
  const para = { ...TEXT_PARA_DEFAULTS, list: { kind: 'number' as const } };
  await open(
    createText('One\nTwo', 50, 100, { id: 'a', kind: 'area', width: 100, height: 20, para, threadNext: 'b' }),
    createText('', 250, 100, { id: 'b', kind: 'area', width: 100, height: 50, threadPrev: 'a' }),
  );
  hand.editor.select(['b']);
  expect(hand.app.commands.isEnabled('type.listToText')).toBe(true);
  await hand.app.commands.run('type.listToText');
  expect(at().text).toBe('1.\tOne\n2.\tTwo');
});

test('area type options are seen at once and leave nothing when they are canceled', async () => {
  await open(createText('Barley', 0, 0, { id: 'a', kind: 'area', width: 200, height: 100 }));
  hand.editor.select(['a']);
  const before = at();
  const openOptions = async (): Promise<HTMLInputElement> => {
    void hand.app.commands.run('type.areaOptions');
    await vi.waitUntil(() => topDialog()?.open);
    const labels = [...topDialog()!.querySelectorAll('label')];
    return labels.find(label => label.textContent.startsWith('Auto Size'))!.querySelector('input')!;
  };
  (await openOptions()).click();
  const { height } = at();
  expect(height).toBeLessThan(20);
  await pressInDialog('Cancel');
  await expect.poll(() => at()).toEqual(before);
  expect(hand.steps()).toEqual([]);
  (await openOptions()).click();
  await pressInDialog('OK');
  await expect.poll(() => hand.steps()).toEqual(['Area Type Options']);
  expect(at().height).toBe(height);
});

test('single characters are chosen and moved', async () => {
  const char = { ...CHAR_DEFAULTS, fontSize: 100 };
  await open(createText('H H', 100, 200, { id: 'a', char }));
  hand.app.setTool('character-edit');
  await vi.waitFor(() => expect(hand.app.tool?.constructor.name).toBe('CharacterEditTool'));
  hand.click([130, 170]);
  expect([...hand.editor.selection, hand.steps()]).toEqual(['a', []]);
  // The first character of a line can't be moved along it.
  hand.drag([
    [130, 170],
    [155, 160],
  ]);
  expect(at().runs).toEqual([{ len: 1, baselineShift: 10 }, { len: 2 }]);
  const { canvasHost } = hand.app;
  canvasHost.dataset.byPointer = '';
  canvasHost.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }));
  hand.key('ArrowRight');
  hand.key('ArrowRight');
  expect(at().runs).toEqual([{ len: 1, baselineShift: 10 }, { len: 1 }, { len: 1, kerning: 20 }]);
  expect(hand.steps()).toEqual(['Character Edit', 'Character Edit']);
});

test('each letter of a word is chosen by itself, also where the font joins two of them', async () => {
  const char = { ...CHAR_DEFAULTS, fontSize: 100, fontFamily: 'Source Serif 4' };
  await open(createText('first', 100, 200, { id: 'a', char }));
  hand.app.setTool('character-edit');
  await vi.waitFor(() => expect(hand.app.tool?.constructor.name).toBe('CharacterEditTool'));
  hand.click([110, 170]);
  for (const key of ['Tab', 'Tab', 'ArrowUp']) hand.key(key);
  expect(at().runs).toEqual([{ len: 2 }, { len: 1, baselineShift: 1 }, { len: 2 }]);
});

test('a glyph without a character comes as the letter that it is an alternate of', async () => {
  await open(createText('Oats', 100, 200, { id: 'a' }));
  hand.app.openPanel('glyphs');
  hand.app.setTool('type');
  const session = (hand.app.tool as TypeTool).editText('a')!;
  session.setSelection(0, 1);
  const show = (await named('Glyphs')).parentElement!.querySelector('select')!;
  await vi.waitFor(() => expect(document.querySelectorAll('.glyph-cell').length).toBeGreaterThan(20));
  show.value = 'numbers';
  show.dispatchEvent(new Event('change'));
  (await named('three U+0033')).click();
  const numerator = await named('three.numr (numr)');
  numerator.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  expect([at().text, session.caret, hand.steps()]).toEqual(['3ats', 1, ['Insert Glyph']]);
  expect(at().runs).toEqual([{ len: 1, altGlyph: expect.any(Number) }, { len: 3 }]);
  expect(hand.app.prefs.get('glyphsRecent')).toHaveLength(1);
});
