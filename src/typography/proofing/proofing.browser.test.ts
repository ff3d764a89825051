import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createGroup, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import { fontSource } from '../../engines/type/fonts/load-fonts';
import { applyFontFamily } from '../../type/attributes/type-attributes';
import { ensureTypeDefaults } from '../../type/attributes/type-targets';
import { beginEditing } from '../../type/editing/begin-editing';
import { installType } from '../../type/install';
import { fitAreaHeight } from '../commands/area-height';
import { installTypography } from '../install';
import { lastFind } from './find/find-text';

let hand: Hand;
const at = (id: string) => hand.editor.doc.get(id) as TextNode;
const start = async (doc: Document) => {
  hand = await startHand(doc, app => {
    installType(app);
    installTypography(app);
  });
};

afterEach(() => {
  hand.close();
  for (const dialog of document.querySelectorAll('dialog')) dialog.remove();
  Object.assign(lastFind, { query: '', replace: '', current: null, includeLocked: false });
});

/** Returns the edited text with its selection in brackets. */
function selected(): string | null {
  const session = hand.app.typeSession;
  if (!session?.node) return null;
  const { start, end } = session.range;
  const { text } = session.node;
  return `${session.id}: ${text.slice(0, start)}[${text.slice(start, end)}]${text.slice(end)}`;
}

/** Clicks a button in the open dialog as soon as it is enabled. */
async function press(label: string): Promise<void> {
  const button = await vi.waitFor(() => {
    const found = [...(topDialog()?.querySelectorAll('button') ?? [])].find(
      ({ textContent, disabled }) => textContent === label && !disabled,
    );
    if (!found) throw new Error(`No button "${label}"`);
    return found;
  });
  button.click();
}
const field = (label: string) =>
  vi.waitFor(() => {
    const found = topDialog()?.querySelector<HTMLInputElement>(`[aria-label="${label}"]`);
    if (!found) throw new Error(`No field "${label}"`);
    return found;
  });
const status = () => topDialog()?.querySelector('[role="status"]')?.textContent;

test('words are found, replaced one by one or all at once, and found again from the menu', async () => {
  const locked = [createGroup([], { id: 'g', locked: true }), createText('a cat', 50, 200, { id: 'c' })];
  await start(
    drawing(
      createText('A cat, a cat', 50, 100, { id: 'a' }),
      createText('Cats', 50, 3000, { id: 'b' }),
      locked,
    ),
  );
  const { app, editor } = hand;
  void app.commands.run('edit.findReplace');
  await userEvent.fill(await field('Find'), 'cat');
  await userEvent.keyboard('{Enter}');
  await expect.poll(selected).toBe('a: A [cat], a cat');
  await userEvent.fill(await field('Replace With'), 'cat^_cat');
  await press('Replace & Find');
  await expect.poll(selected).toBe('a: A cat—cat, a [cat]');
  await press('Find Next');
  await expect.poll(selected).toBe('b: [Cat]s');
  // The view scrolls to a distant match.
  const { y } = editor.view.toScreen(50, 3000);
  expect(y > 0 && y < editor.view.height).toBe(true);

  (await field('Replace With')).value = 'dog';
  await press('Replace All');
  await expect.poll(status).toBe('Replaced 4 matches.');
  expect([at('a').text, at('b').text, at('c').text]).toEqual(['A dog—dog, a dog', 'dogs', 'a cat']);
  expect(hand.steps()).toEqual(['Replace', 'Replace All']);
  await press('Find Next');
  await expect.poll(status).toBe('No matches found.');
  topDialog()!.querySelectorAll<HTMLInputElement>('input[type="checkbox"]')[2].click();
  await press('Find Next');
  await expect.poll(status).toBe('Found in locked text: “a cat”');
  await press('Replace');
  await expect.poll(() => at('c').text).toBe('a dog');
  await userEvent.fill(await field('Find'), 'dog');
  await pressInDialog('Done');
  await expect.poll(() => topDialog()).toBeUndefined();

  // Typing replaces the match, and the search continues from the caret.
  await app.commands.run('edit.findNext');
  expect(selected()).toBe('a: A [dog]—dog, a dog');
  await userEvent.keyboard('x');
  await app.commands.run('edit.findNext');
  expect(selected()).toBe('a: A x—[dog], a dog');
});

test('a word that was found is replaced where it stands by then, while somebody else writes in the text', async () => {
  await start(drawing(createText('one cat, two cats', 50, 100, { id: 'a' })));
  Object.assign(lastFind, { query: 'cat', replace: 'dog' });
  void hand.app.commands.run('edit.findReplace');
  await press('Find Next');
  const text = 'Here are one cat, two cats';
  hand.editor.doc.applyRemote(new Map([['a', { ...at('a'), text }]]));
  await press('Replace');
  expect(selected()).toBe('a: Here are one [dog], two cats');
});

test('after a dialog that has ended the editing, the keys are for the canvas', async () => {
  await start(drawing(createText('A cat', 50, 100, { id: 'a' })));
  const { app, editor } = hand;
  app.setTool('type');
  beginEditing(app, editor, 'a');
  expect(document.activeElement?.ariaLabel).toBe('Text');
  void app.commands.run('edit.findReplace');
  await userEvent.fill(await field('Find'), 'cat');
  await press('Replace All');
  await expect.poll(() => at('a').text).toBe('A ');
  await pressInDialog('Done');
  await expect.poll(() => document.activeElement).toBe(app.canvasHost);
});

test('missing fonts are named and replaced, and the new one is remembered', async () => {
  const char = { ...CHAR_DEFAULTS, fontFamily: 'Lost Mono' };
  const frame = { kind: 'area', width: 120, height: 20, areaOptions: { autoSize: true } } as const;
  const words = 'Words that want several lines of their frame';
  await start(drawing(createText(words, 50, 50, { id: 'a', char, ...frame })));
  const { app } = hand;
  await expect
    .poll(() => app.toastHost.textContent)
    .toContain('Missing fonts: Lost Mono. Use Type > Resolve Missing Fonts to replace them.');
  const newType = ensureTypeDefaults(app).char;
  newType.fontFamily = 'Lost Mono';
  void app.commands.run('type.resolveFonts');
  expect((await field('Replacement for Lost Mono Regular')).value).toBe('Roboto Mono');
  await pressInDialog('Replace Fonts');
  await expect.poll(() => at('a').char.fontFamily).toBe('Roboto Mono');
  expect(hand.steps()).toEqual(['Resolve Missing Fonts']);
  await expect.poll(() => at('a').height > 40 && at('a').height === fitAreaHeight(at('a'))).toBe(true);
  expect([newType.fontFamily, app.prefs.get('recentFonts')]).toEqual(['Roboto Mono', ['Roboto Mono']]);
});

test('a frame is as high as its text in a font that comes late, as part of the same step', async () => {
  const frame = { kind: 'area', width: 120, height: 40, areaOptions: { autoSize: true } } as const;
  await start(
    drawing(createText('Words that want several lines of their frame', 50, 50, { id: 'a', ...frame })),
  );
  const { editor, app } = hand;
  const { read } = fontSource;
  let arrive = () => {};
  const arrival = new Promise<void>(resolve => {
    arrive = resolve;
  });
  const reading = vi.spyOn(fontSource, 'read').mockImplementation(url => arrival.then(() => read(url)));
  editor.select(['a']);
  applyFontFamily(app, 'Source Code Pro');
  const provisional = at('a').height;
  arrive();
  await expect.poll(() => at('a').height).not.toBe(provisional);
  reading.mockRestore();
  expect(at('a').height).toBe(fitAreaHeight(at('a')));
  expect(hand.steps()).toEqual(['Font']);
  editor.doc.undo();
  expect(at('a').height).toBe(40);
});

test('text in one font is found and changed, piece by piece or everywhere', async () => {
  const runs = [{ len: 2 }, { len: 2, fontFamily: 'Lato' }, { len: 1 }, { len: 2, fontFamily: 'Lato' }];
  await start(drawing(createText('ab cd ef', 50, 100, { id: 'a', runs })));
  const { app } = hand;
  void app.commands.run('type.findFont');
  const fonts = () =>
    [...document.querySelectorAll('.named-list-item .font-name')].map(each => each.textContent);
  await expect.poll(fonts).toEqual(['Inter Regular', 'Lato Regular']);
  await userEvent.keyboard('{ArrowDown}');
  await userEvent.selectOptions(await field('Font'), 'Oswald');
  await press('Find');
  await expect.poll(selected).toBe('a: ab[ c]d ef');
  await press('Change');
  await expect.poll(selected).toBe('a: ab cd[ e]f');
  expect(status()).toBe('Changed to Oswald.');
  await press('Change All');
  await expect.poll(fonts).toEqual(['Inter Regular', 'Oswald Regular']);
  expect(hand.steps()).toEqual(['Change Font', 'Change Font']);
  // New type uses the replacement font.
  expect(ensureTypeDefaults(app).char.fontFamily).toBe('Inter');
  await press('Change All');
  await expect.poll(fonts).toEqual(['Oswald Regular']);
  expect(ensureTypeDefaults(app).char.fontFamily).toBe('Oswald');
});

test('special characters come by keys and menus while text is edited, punctuation from a dialog', async () => {
  await start(drawing(createText('"a"', 50, 100, { id: 'a' })));
  const { app } = hand;
  const entries = () => app.menuSources.get('insertBreak')!(app)!;
  expect(entries()).toMatchObject([{ label: 'Forced Line Break', enabled: false }]);
  hand.editor.select(['a']);
  void app.commands.run('type.smartPunctuation');
  await pressInDialog('OK');
  await expect.poll(() => topDialog()?.textContent).toContain('2 replacements made.');
  await pressInDialog('OK');
  await expect.poll(() => topDialog()).toBeUndefined();
  expect(at('a').text).toBe('“a”');
  app.setTool('type');
  app.tool!.editText!('a', null as never);
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}{Control>}{Shift>}m{/Shift}{/Control}');
  expect(at('a').text).toBe('“a”\u2028\u2003');
  expect(entries()).toMatchObject([{ enabled: true }]);
});
