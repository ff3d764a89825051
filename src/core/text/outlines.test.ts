import { readFile } from 'node:fs/promises';
import { describe, expect, test, vi } from 'vitest';
import { BUNDLED_FONTS } from '../../engines/type/fonts/catalog';
import { findLetterSet } from '../../engines/type/fonts/letter-set-files';
import { fontSource, listLocalFonts } from '../../engines/type/fonts/load-fonts';
import type { PathCommand } from '../../engines/type/fonts/parsed-font';
import { sansSerifFamily } from '../../engines/type/fonts/sans-serif';
import '../../geometry/effects/geometry-effects';
import { outlineTextNode } from '../../type/commands/create-outlines';
import { createText } from '../document/create-node';
import type { TextNode } from '../document/node';
import { CHAR_DEFAULTS } from '../document/node-defaults';
import type { CharAttrs } from '../document/text-types';
import { subpathsBounds } from '../geometry/curves';
import { glyphCommandsToSubpaths } from './glyph-contours';
import { textOutlineItems, textOutlineItemsIfReady, textShapes } from './text-outlines';

vi.mock(import('../../engines/type/fonts/sans-serif'), () => ({ sansSerifFamily: vi.fn(() => null) }));

fontSource.read = async url => {
  const { buffer, byteOffset, byteLength } = await readFile(process.cwd() + url);
  return buffer.slice(byteOffset, byteOffset + byteLength);
};

const text = (string: string, char: Partial<CharAttrs> = {}, extra: Partial<TextNode> = {}) =>
  createText(string, 0, 0, { char: { ...CHAR_DEFAULTS, fontSize: 100, ...char }, ...extra });

test('glyph outlines become subpaths without doubled anchors', () => {
  const commands: PathCommand[] = [
    { type: 'M', x: 0, y: 0 },
    { type: 'Q', x1: 3, y1: 3, x: 6, y: 0 },
    { type: 'L', x: 6, y: 0 },
    { type: 'L', x: 3, y: -3 },
    { type: 'C', x1: 2, y1: -2, x2: 1, y2: -1, x: 0, y: 0 },
    { type: 'Z' },
    { type: 'M', x: 9, y: 9 },
    { type: 'L', x: 1, y: 2 },
    { type: 'M', x: 5, y: 5 },
  ];
  const [closed, unsaid, ...rest] = glyphCommandsToSubpaths(commands, [1, 0, 0, 1, 10, 0]);
  expect(closed).toEqual({
    closed: true,
    anchors: [
      { x: 10, y: 0, ix: 11, iy: -1, ox: 12, oy: 2 },
      { x: 16, y: 0, ix: 14, iy: 2, ox: 16, oy: 0 },
      { x: 13, y: -3, ix: 13, iy: -3, ox: 12, oy: -2 },
    ],
  });
  expect([unsaid.closed, unsaid.anchors.length, rest.length]).toEqual([true, 2, 0]);
});

describe('text outlines', () => {
  test('have the numbers of a list from the right as the canvas has them', async () => {
    const node = text('abc', {}, { kind: 'area', width: 900, height: 300 });
    const list = { kind: 'number', start: 12 } as const;
    const shown = async (words: string) => {
      const shapes = await textShapes({ ...node, text: words, para: { ...node.para, list } });
      const marker = shapes!.filter(shape => /[\d.]/.test(shape.text)).sort((a, b) => a.m[4] - b.m[4]);
      return marker.map(shape => shape.text).join('');
    };
    expect([await shown('abc'), await shown('שלום')]).toEqual(['12.', '.12']);
  });

  test('stand in document coordinates, glyphs first, each bar with its paint', async () => {
    const red = { type: 'solid', color: '#ff0000' } as const;
    const node = text(
      'H i',
      { underline: true, underlineStyle: { color: red }, strike: true },
      { transform: [2, 0, 0, 2, 1000, 0] },
    );
    const items = await textOutlineItems(node);
    expect(items.map(({ index, fill, contours }) => [index, fill === red, contours.length])).toEqual([
      [0, false, 1],
      [2, false, 2],
      [0, true, 1],
      [0, false, 1],
    ]);
    const { x, y, h } = subpathsBounds(items[0].contours)!;
    expect(x).toBeGreaterThan(1000);
    expect([y, h]).toEqual([expect.closeTo(-145, -1), expect.closeTo(145, -1)]);
    expect(textOutlineItemsIfReady(node)).toEqual(items);
  });

  test('lean where the family has no italic, and join the letters that are drawn joined', async () => {
    const slantOfStem = async (fontStyle: 'normal' | 'italic') => {
      const [{ contours }] = await textOutlineItems(text('I', { fontFamily: 'Oswald', fontStyle }));
      const anchors = contours[0].anchors.toSorted((a, b) => a.y - b.y || a.x - b.x);
      return (anchors[0].x - anchors[2].x) / (anchors[2].y - anchors[0].y);
    };
    expect(await slantOfStem('normal')).toBeCloseTo(0);
    expect(await slantOfStem('italic')).toBeCloseTo(0.21);
    const indexes = async (char: Partial<CharAttrs>) =>
      (await textOutlineItems(text('fin', { fontFamily: 'Playfair Display', ...char }))).map(i => i.index);
    expect(await indexes({})).toEqual([0, 2]);
    expect(await indexes({ tracking: 20 })).toEqual([0, 1, 2]);
    expect(await textOutlineItems(text('\t \u00a0\u00ad'))).toEqual([]);
  });

  test.each([
    ['x', 'Unheard Of', 'The font "Unheard Of" has no outlines available. Choose a bundled or local font.'],
    ['x 語', 'Inter', 'The font "Inter" has no outline for "語". Choose another font for it.'],
    ['ש x 語', 'Inter', 'The font "Inter" has no outlines for "ש", "語". Choose another font for them.'],
  ])('%j in %s stays text and says why', async (string, fontFamily, message) => {
    const node = text(string, { fontFamily });
    await expect(textOutlineItems(node)).rejects.toThrow(message);
    expect(textOutlineItemsIfReady(node)).toBeNull();
  });

  test('have letters of other languages, and accents that follow their letters', async () => {
    const [{ contours }, ...others] = await textOutlineItems(text('éе\u0301łЖΩ'.normalize('NFD')));
    expect(contours).toHaveLength(3);
    expect(others.map(({ index }) => index)).toEqual([2, 4, 5, 6]);
  });

  test('are in every language those of Inter where a bundled font lacks them', async () => {
    const heights = async (fontFamily: string) =>
      (await textOutlineItems(text('ЯΩł', { fontFamily }))).map(i => subpathsBounds(i.contours)!.h);
    expect(await heights('Permanent Marker')).toEqual(await heights('Inter'));
    // Lato contains some letters of the set.
    const [own, others] = [await heights('Lato'), await heights('Inter')];
    expect(own.map((height, i) => height === others[i])).toEqual([true, true, false]);
  });

  test('are there in every bundled font for the letters, prices and signs of all Europe', async () => {
    const letters = 'čďęğħįķľņőřșţůŵžßþ Ằ ЖїҐќқө ώἀ †‡‰№₹₺₴₫★→½';
    for (const { family } of BUNDLED_FONTS) {
      const shapes = await textShapes(text(letters, { fontFamily: family }));
      expect([family, ...shapes!.filter(({ shape }) => !shape)]).toEqual([family]);
    }
  });

  test('have what the font lacks from its other letters or from the font of signs', async () => {
    const outline = async (string: string) =>
      (await textOutlineItems(text(string))).map(i => i.contours.length);
    expect(await outline('\u2011 \ufb03')).toEqual([1, 1, 1, 2]);
    expect(await outline('2\u2153')).toEqual([1, 1, 1, 1]);
    expect(await outline('\u2192 \u2605')).toEqual([1, 1]);
    expect(await outline('Việt')).toEqual([1, 2, 4, 1]);
    expect(await outline('†‡‰\u2010')).toEqual([1, 1, 7, 1]);
    expect(await outline('Қөἀ')).toHaveLength(3);
  });

  test('have what an installed font lacks from the one that browsers take then', async () => {
    const url = await findLetterSet('Inter', 400, 'normal', 'greek');
    const blob = async () => new Blob([await fontSource.read(url!)]);
    vi.stubGlobal('queryLocalFonts', async () => [{ family: 'Only Greek', style: 'Regular', blob }]);
    await listLocalFonts();
    vi.unstubAllGlobals();
    const node = text('Ω, 1', { fontFamily: 'Only Greek' });
    await expect(textOutlineItems(node)).rejects.toThrow('has no outlines for ",", "1"');
    vi.mocked(sansSerifFamily).mockReturnValue('Lora');
    const items = await textOutlineItems(node);
    const inLora = await textOutlineItems(text('1', { fontFamily: 'Lora' }));
    const sizeOf = ([item]: typeof items) => subpathsBounds(item.contours)!.h;
    expect(items.map(({ index }) => index)).toEqual([0, 1, 3]);
    expect(sizeOf(items.slice(-1))).toBeCloseTo(sizeOf(inLora));
    vi.mocked(sansSerifFamily).mockReturnValue(null);
  });

  test('are left to the platform where it hands out one file for all faces of a font', async () => {
    const surface = { font: '', measureText: () => ({ width: Number.parseInt(surface.font, 10) }) };
    vi.stubGlobal(
      'OffscreenCanvas',
      class {
        getContext = () => surface;
      },
    );
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const blob = () => Promise.reject(new Error('The file is that of the italics'));
    vi.stubGlobal('queryLocalFonts', async () => [{ family: 'Two Files', style: 'Semi Bold', blob }]);
    await listLocalFonts();
    const node = text('ab', { fontFamily: 'Two Files' });
    expect(await textShapes(node)).toMatchObject([{ text: 'ab', shape: null }]);
    await expect(textOutlineItems(node)).rejects.toThrow('has no outlines available');
    vi.unstubAllGlobals();
    warn.mockRestore();
  });

  test('have nothing for invisible characters, and the kerning of older fonts', async () => {
    const fontFamily = 'Permanent Marker';
    const items = await textOutlineItems(text('A\u200e\u200b\u2060V', { fontFamily }));
    expect(items.map(({ index }) => index)).toEqual([0, 4]);
    const startOf = async (string: string) =>
      subpathsBounds((await textOutlineItems(text(string, { fontFamily })))[1].contours)!.x;
    expect(await startOf('AV')).toBeLessThan((await startOf('A\u200eV')) - 2);
  });

  test('of a typed fraction are those of small digits beside their slash', async () => {
    const items = await textOutlineItems(text('1\u20442'));
    const [one, , two] = items.map(({ contours }) => subpathsBounds(contours)!);
    expect(one.h).toBeLessThan(60);
    expect(two.x).toBeGreaterThan(one.x + one.w);
  });

  test('have the gradient of a slanted text where the canvas shows it', async () => {
    const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }));
    const upwards = { type: 'linear', angle: 0, stops, x1: 40, y1: 0, x2: 0, y2: -100 } as const;
    const slanted = text('I', {}, { fill: upwards, transform: [1, 0, 0.4, 1, 0, 0] });
    const { descendants } = await outlineTextNode(slanted);
    expect(descendants[0]).toMatchObject({ fill: upwards });
  });

  test('become paths and compound paths under one gradient', async () => {
    const stops = [
      { offset: 0, color: '#000000' },
      { offset: 1, color: '#ffffff' },
    ];
    const node = text(
      'lo',
      {},
      { fill: { type: 'linear', angle: 0, stops } as TextNode['fill'], opacity: 0.5 },
    );
    const { group, descendants } = await outlineTextNode(node);
    const shapes = group.children.map(id => descendants.find(each => each.id === id)!);
    expect([group.opacity, ...shapes.map(({ type, opacity }) => `${type} ${opacity}`)]).toEqual([
      0.5,
      'path 1',
      'compound 1',
    ]);
    expect(shapes[0].fill).toEqual(shapes[1].fill);
    expect(shapes[0].fill).toMatchObject({ x1: 0, x2: expect.any(Number) });
    expect(descendants).toHaveLength(4);
    expect((await outlineTextNode(text('  '))).group.children).toEqual([]);
  });

  test('keeps the fills and strokes that the text has besides its own, and its mask', async () => {
    const gold = { type: 'fill', fill: { type: 'solid', color: '#f5a604' } } as const;
    const look: Partial<TextNode> = {
      appearance: [{ type: 'contents' }, gold],
      opacityMask: { art: { root: 'm', nodes: [] }, transform: [1, 0, 0, 1, 0, 0] },
    };
    expect((await outlineTextNode(text('i', {}, look))).group).toMatchObject(look);
    // Brushes don't apply to text.
    const brushed = { type: 'stroke', brush: { id: 'def.chisel' }, strokeWidth: 2 } as const;
    const { group } = await outlineTextNode(text('i', {}, { appearance: [{ type: 'contents' }, brushed] }));
    expect(group.appearance![1]).toEqual({ type: 'stroke', strokeWidth: 2 });
    // An outline around the word must not become one around each letter.
    const around = { type: 'stroke' as const, effects: [{ type: 'offsetPath', offset: 2 }] };
    const { appearance } = (
      await outlineTextNode(text('ii', {}, { appearance: [{ type: 'contents' }, around] }))
    ).group;
    expect(appearance![1].effects!.map(({ type }) => type)).toEqual(['pathfinder', 'offsetPath']);
    // Nor may an offset of the word apply to each letter.
    const offset = text('ii', {}, { effects: around.effects });
    const { effects, children } = (await outlineTextNode(offset)).group;
    expect([effects!.map(({ type }) => type), children.length]).toEqual([['pathfinder', 'offsetPath'], 2]);
  });
});
