import { afterEach, describe, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup, createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { fontSource } from '../../engines/type/fonts/load-fonts';
import { layoutText } from '../../engines/type/layout/layout';
import { placedGlyphs } from '../../engines/type/layout/placed-glyphs';
import { getCharAttrs } from '../attributes/type-attributes';
import { installType } from '../install';
import type { TypeTool } from '../tools/type-tool';

let hand: Hand;

/** Opens texts with the ids a, b and so on, all of them selected. */
async function select(...texts: (Partial<TextNode> & { text: string })[]): Promise<void> {
  const nodes = texts.map(({ text, ...extra }, i) =>
    createText(text, 20 + 120 * i, 50, { id: 'abcd'[i], para: PARA_DEFAULTS, ...extra }),
  );
  hand = await startHand(drawing(...nodes), installType);
  hand.editor.select(nodes.map(({ id }) => id));
}
const area = (text: string, width: number, height: number, extra: Partial<TextNode> = {}) => ({
  text,
  kind: 'area' as const,
  width,
  height,
  ...extra,
});
const at = (id: string) => hand.editor.doc.get(id) as TextNode;
const run = (id: string) => hand.app.commands.run(id);

afterEach(() => {
  hand.close();
  vi.restoreAllMocks();
});

describe('selected texts', () => {
  test('change their case and size in one step each', async () => {
    await select({ text: 'one TWO. three' }, { text: 'x', char: { ...CHAR_DEFAULTS, fontSize: 1295 } });
    await run('type.case.sentence');
    expect([at('a').text, hand.steps()]).toEqual(['One two. Three', ['Change Case to Sentence case']]);
    expect(getCharAttrs(hand.app)).toMatchObject({ fontSize: 'mixed', fontFamily: 'Inter' });
    await run('type.sizeUp');
    expect([at('a').char.fontSize, at('b').char.fontSize]).toEqual([14, 1296]);
    hand.editor.select(['a']);
    hand.app.sizeMenuItems!().find(({ label }) => label === '72 pt')!.run!(hand.app);
    hand.app.fontMenuItems!().find(({ label }) => label === 'Lobster')!.run!(hand.app);
    expect(at('a').char).toMatchObject({ fontSize: 72, fontFamily: 'Lobster', fontWeight: 400 });
    hand.editor.clearSelection();
    expect([getCharAttrs(hand.app)?.fontSize, hand.app.commands.isEnabled('type.sizeUp')]).toEqual([
      12,
      false,
    ]);
  });

  test('lose their frame but not their lines', async () => {
    const para = { ...PARA_DEFAULTS, align: 'right' as const };
    await select(area('aaaaaaaa bbbbbbbb cccccccc', 60, 32, { para }));
    await run('type.convertToPoint');
    const text = 'aaaaaaaa\u2028bbbbbbbb\u2028cccccccc';
    expect(at('a')).toMatchObject({ kind: 'point', text, x: 80, width: 0 });
    const { w } = layoutText(at('a')).bounds;
    await run('type.convertToArea');
    expect(at('a')).toMatchObject({ kind: 'area', width: w + 1 });
    expect(layoutText(at('a')).lines).toHaveLength(3);
  });

  test.each(['left', 'center', 'right'] as const)('stay in their column without a frame: %s', async align => {
    const areaOptions = { inset: 5, columns: 2, columnGutter: 10 };
    await select(area('one\ntwo', 150, 60, { areaOptions, para: { ...PARA_DEFAULTS, align } }));
    const places = () => placedGlyphs(layoutText(at('a'))).map(({ m }) => m.map(value => value.toFixed(3)));
    const before = places();
    await run('type.convertToPoint');
    expect(places()).toEqual(before);
  });

  test('find room for their indents in a frame, and stay where they are', async () => {
    const para = { ...PARA_DEFAULTS, indentLeft: 10, indentFirst: 15, indentRight: 5 };
    const centered = { ...para, align: 'center' as const };
    await select(
      { text: 'one two\nthree four five', para },
      { text: 'one two', para: centered },
      { text: 'ab\ncd', vertical: true },
    );
    const glyphs = () => ['a', 'b', 'c'].flatMap(id => placedGlyphs(layoutText(at(id))));
    const places = () => glyphs().map(({ m }) => m.map(value => value.toFixed(3)));
    const before = places();
    await run('type.convertToArea');
    expect(places()).toEqual(before);
  });

  test('converting a frame of a thread leaves the others their text', async () => {
    await select(
      area('aaaaaaaa bbbbbbbb', 60, 16, { threadNext: 'b' }),
      area('', 60, 16, { threadPrev: 'a' }),
    );
    hand.editor.select(['a']);
    await run('type.convertToPoint');
    expect([at('a').text, at('b').text, at('b').threadPrev]).toEqual(['aaaaaaaa ', 'bbbbbbbb', undefined]);
    hand.editor.doc.undo();
    await run('type.createOutlines');
    expect([at('a').type, at('b').text, hand.steps()]).toEqual(['group', 'bbbbbbbb', ['Create Outlines']]);
  });

  test('a copy that stands for one paint of a frame shows its part of the story in that paint', async () => {
    await select(
      area('aaaaaaaa bbbbbbbb', 60, 16, { threadNext: 'b' }),
      area('', 60, 16, { threadPrev: 'a' }),
    );
    const red = { type: 'solid', color: '#ff0000' } as const;
    const { lines, chars } = layoutText({ ...at('b'), id: 'b~1', source: 'b', fill: red });
    expect([lines.map(({ text }) => text), chars.sty[10].fill]).toEqual([['bbbbbbbb'], red]);
  });

  test('are filled with as many words as can be seen', async () => {
    await select(
      area('x', 100, 60, { threadNext: 'b' }),
      area('', 100, 60, { threadPrev: 'a' }),
      area('x', 100, 60, { areaOptions: { autoSize: true } }),
    );
    hand.editor.select(['b']);
    await run('type.loremIpsum');
    hand.editor.select(['c']);
    await run('type.loremIpsum');
    const [thread, growing] = [at('a').text, at('c').text];
    expect([thread, growing].map(text => /^Lorem ipsum .*\.$/.test(text))).toEqual([true, true]);
    expect(thread.length).toBeGreaterThan(1.5 * growing.length);
    expect(growing.length).toBeLessThan(100);
    expect(layoutText(at('b')).overflow).toBe(false);
  });

  test('a headline fills its line', async () => {
    await select(area('Headline\nmore', 200, 60));
    await run('type.fitHeadline');
    const { lines } = layoutText(at('a'));
    expect(lines[0].width).toBeGreaterThan(195);
    expect(lines.map(({ text }) => text)).toEqual(['Headline', 'more']);
    // No space behind the last letter keeps it from the edge.
    expect(at('a').runs![0]).toEqual({ len: 7, tracking: expect.any(Number) });
    expect(Number.isInteger(at('a').runs![0].tracking)).toBe(true);
    await select(area('H', 200, 60));
    await run('type.fitHeadline');
    expect(at('a')).toMatchObject({ text: 'H', char: { tracking: 0 } });
  });

  test('wait for a slow font instead of being measured in another one', async () => {
    const { read } = fontSource;
    let arrive = () => {};
    const arrival = new Promise<void>(resolve => {
      arrive = resolve;
    });
    const words = 'eight words that only a narrow font fits';
    await select(area(words, 200, 20), { text: words }, area('Headline', 200, 40), area('', 200, 40));
    vi.spyOn(fontSource, 'read').mockImplementation(url => arrival.then(() => read(url)));
    // A narrow face that nothing else here is set in, so that it has yet to come.
    const char = { ...CHAR_DEFAULTS, fontFamily: 'Bebas Neue', fontSize: 14 };
    const { doc } = hand.editor;
    doc.transact('Font', () => [...'abcd'].forEach(id => void doc.update(id, { char })));
    doc.clearHistory();
    const commands = ['type.convertToPoint', 'type.convertToArea', 'type.fitHeadline', 'type.loremIpsum'];
    await import('./type-operations');
    const runs: Promise<unknown>[] = [];
    for (const [i, command] of commands.entries()) {
      hand.editor.select(['abcd'[i]]);
      runs.push(run(command));
      // Each takes what is selected as soon as it runs.
      await new Promise(resolve => setTimeout(resolve));
    }
    await vi.waitFor(() => expect(fontSource.read).toHaveBeenCalled());
    expect(hand.steps()).toEqual([]);
    arrive();
    await Promise.all(runs);
    expect(hand.steps()).toHaveLength(4);
    expect(at('a').text).toBe(words);
    expect(at('b').width).toBeLessThan(200);
    expect(layoutText(at('c')).lines[0].width).toBeGreaterThan(195);
    const { text } = at('d');
    expect(layoutText(at('d')).overflow).toBe(false);
    expect(layoutText({ ...at('d'), text: `${text} Lorem ipsum dolor sit` }).overflow).toBe(true);
  });

  test('become one path where a group has an effect on the lines around its objects', async () => {
    await select({ text: 'one' }, { text: 'two' });
    const { doc } = hand.editor;
    const effects = [{ type: 'roundCorners', radius: 2 }];
    const around = { type: 'stroke' as const, strokeWidth: 2, effects };
    doc.transact('Group', () => {
      doc.insert(createGroup([], { id: 'group', appearance: [{ type: 'contents' }, around] }), 'layer');
      doc.move('a', 'group');
    });
    await run('type.createOutlines');
    expect(['a', 'b'].map(id => doc.children(id).length)).toEqual([1, 3]);
  });

  test('stay texts when a font has no outlines', async () => {
    await select({ text: 'a' }, { text: 'b', char: { ...CHAR_DEFAULTS, fontFamily: 'Unheard Of' } });
    const notify = vi.spyOn(hand.app, 'notify');
    await run('type.createOutlines');
    expect([hand.steps(), notify.mock.lastCall?.[0]]).toEqual([
      [],
      'The font "Unheard Of" has no outlines available. Choose a bundled or local font.',
    ]);
  });
});

test('while text is edited, the commands of the Edit menu work on it', async () => {
  await select({ text: 'one two' });
  hand.app.setTool('type');
  const session = (hand.app.tool as TypeTool).editText('a')!;
  session.setSelection(0, 4);
  await run('edit.clear');
  expect([at('a').text, hand.steps()]).toEqual(['two', ['Clear']]);
  await run('edit.undo');
  expect(session.selectedText).toBe('one ');
  await run('select.all');
  expect(session.selectedText).toBe('one two');
  await run('type.case.upper');
  expect(at('a').text).toBe('ONE TWO');
});
