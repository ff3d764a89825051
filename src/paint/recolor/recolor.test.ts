import { beforeEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { wrap } from '../../base/plug';
import { createCompound, createGroup, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { GradientPaint, Paint, SolidPaint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { makeInstance } from '../../core/document/symbol-records';
import { Editor } from '../../core/editor/editor';
import { sharedPaints } from '../../editing/operations/paint-style-hooks';
import { colorConverter, invertColor } from '../../engines/paint/color';
import { addSwatch, swatchById, swatchesOf, updateSwatch } from '../../engines/paint/swatches';
import { createSymbol } from '../../symbols/model/symbol-store';
import { storyFrames } from '../../type/stories/story-frames';
import { isOverprintBlack, setBlackOverprint } from './black-overprint';
import { blendFillColors } from './blend-fill-colors';
import { convertPaintColorMode, convertSelectionColorMode } from './convert-color-mode';
import { recolorColorGroup } from './recolor-color-group';
import {
  collectColors,
  colorTargetNodes,
  linkColorsToSwatches,
  paintRecolorer,
  recolorSelection,
} from './recolor-nodes';

const solid = (color: string, more: Partial<SolidPaint> = {}): SolidPaint => ({
  type: 'solid',
  color,
  ...more,
});
const ink = { mode: 'cmyk', cmyk: { c: 0, m: 50, y: 50, k: 0 } } as const;
const gradient: GradientPaint = {
  type: 'linear',
  angle: 0,
  swatchId: 'fade',
  stops: [
    { offset: 0, color: '#ff0000', swatchId: 'brand' },
    { offset: 1, color: '#0000ff' },
  ],
};

let doc: Document;
let editor: Editor;
const fill = (id: string) => doc.get(id)!.fill;
const ids = (nodes: Node[]) => nodes.map(({ id }) => id);

const box = (id: string, x: number, paint: Paint | null, more = {}) =>
  rectPath(id, x, 0, 10, 10, { fill: paint, ...more });

beforeEach(() => {
  doc = drawing(
    [
      createGroup([], {
        id: 'group',
        appearance: [{ type: 'contents' }, { type: 'fill', fill: solid('#000000') }],
      }),
      box('red', -5, solid('#ff0000', { swatchId: 'brand', tint: 0.5, ...ink })),
      box('fade', 5, gradient, { stroke: solid('#FF0000') }),
    ],
    [
      createCompound([], { fill: solid('#ffffff') }, { id: 'ring' }),
      box('outer', 95, null),
      box('inner', 95, null),
    ],
    createText('ab', 0, 0, {
      id: 'text',
      fill: solid('#111111'),
      runs: [{ len: 1 }, { len: 1, fill: solid('#ff0000') }],
    }),
    box('tile', 50, { type: 'pattern', id: 'p' }),
  );
  doc.transact('Swatch', () => {
    doc.updateRoot({ swatches: [] });
    addSwatch(doc, { id: 'brand', name: 'Brand', paint: solid('#ff0000'), global: true });
  });
  editor = new Editor(doc, new Preferences(null));
  editor.select(['group', 'outer', 'inner', 'text', 'tile']);
});

it('finds what carries colors, each once, and counts them as they are seen', () => {
  const targets = colorTargetNodes(doc, editor.topSelection());
  expect(ids(targets)).toEqual(['group', 'red', 'fade', 'ring', 'text', 'tile']);
  expect(collectColors(targets)).toEqual([
    { color: '#ff0000', count: 4 },
    { color: '#000000', count: 2 },
    { color: '#0000ff', count: 1 },
    { color: '#ffffff', count: 1 },
    { color: '#111111', count: 1 },
  ]);
});

describe('changing colors', () => {
  it('takes them off their swatches and inks, everywhere and as one step', () => {
    const tile = doc.get('tile');
    expect(recolorSelection(editor, 'Invert Colors', invertColor)).toBe(5);
    expect(fill('red')).toEqual(solid('#00ffff'));
    expect(fill('fade')).toEqual({
      type: 'linear',
      angle: 0,
      stops: [
        { offset: 0, color: '#00ffff' },
        { offset: 1, color: '#ffff00' },
      ],
    });
    expect(doc.get('group')!.appearance![1]).toMatchObject({ fill: solid('#ffffff') });
    expect(doc.get('text')).toMatchObject({ fill: solid('#eeeeee'), runs: [{}, { fill: solid('#00ffff') }] });
    expect(doc.get('tile')).toBe(tile);
    expect(swatchById(doc, 'brand')!.paint).toEqual(solid('#ff0000'));
    doc.undo();
    expect(fill('red')).toMatchObject({ swatchId: 'brand', tint: 0.5 });
    expect(recolorSelection(editor, 'Nothing', color => color.toUpperCase())).toBe(0);
  });

  it('leaves patterns, freeform gradients and whatever keeps its colors elsewhere as they are', () => {
    const free: Paint = { type: 'freeform', mode: 'points', points: [{ x: 0, y: 0, color: '#ff0000' }] };
    doc.transact('More', () => {
      doc.insert(box('free', 0, free), 'layer');
      const { id: symbol } = createSymbol(doc, { name: 'S' });
      doc.insert(makeInstance(symbol, undefined, { id: 'shown' }), 'layer');
    });
    editor.select(['tile', 'free', 'shown']);
    expect(collectColors(colorTargetNodes(doc, editor.topSelection()))).toEqual([]);
    expect(recolorSelection(editor, 'Invert Colors', invertColor)).toBe(0);
    expect(fill('free')).toBe(free);
  });

  it('a group of the recolored colors keeps its inks as inks', () => {
    doc.transact('Inks', () => {
      addSwatch(doc, { id: 'foil', name: 'Foil', paint: solid('#d4af37'), spot: true, group: 'g' });
      doc.updateRoot({ swatchGroups: [{ id: 'g', name: 'Spring' }] });
    });
    for (const change of [() => '#ff00ff', (color: string) => color])
      doc.transact('Colorway', () => recolorColorGroup(doc, 'g', change, { asNew: true }));
    expect(swatchesOf(doc).slice(-2)).toMatchObject([
      { name: 'Foil 2', spot: true, global: true },
      { name: 'Foil 3', spot: true, paint: solid('#d4af37') },
    ]);
  });

  it('works a paint out once and keeps the records of those that stay', () => {
    const asked: string[] = [];
    const recolor = paintRecolorer(color => {
      asked.push(color);
      return color === '#ff0000' ? '#00ff00' : color;
    });
    const [red, blue] = [solid('#ff0000'), solid('#0000ff')];
    expect([recolor(blue), recolor(red)]).toEqual([blue, solid('#00ff00')]);
    expect(recolor(red)).toBe(recolor(red));
    expect(recolor(blue)).toBe(blue);
    recolor(solid('#ff0000'));
    expect(asked).toEqual(['#0000ff', '#ff0000']);
  });
});

it('colors that are linked to swatches lose the tint of an earlier link', () => {
  doc.transact('Link', () => {
    doc.update('red', { fill: solid('#ff0000', { tint: 0.4 }) });
    linkColorsToSwatches(doc, ['group', 'text'], new Map([['#ff0000', 'brand']]));
  });
  expect(fill('red')).toEqual(solid('#ff0000', { swatchId: 'brand' }));
  expect(doc.get('fade')!.stroke).toEqual(solid('#FF0000', { swatchId: 'brand' }));
  expect(doc.get('text')).toMatchObject({ runs: [{}, { fill: { swatchId: 'brand' } }] });
});

it('blends fills by where the objects stand, or by their order', () => {
  const at = (id: string, x: number, color: string) => rectPath(id, x, 0, 0, 0, { fill: solid(color) });
  const row = [at('a', 0, '#000000'), at('c', 100, '#ffffff'), at('b', 10, '#ff0000')];
  expect([...blendFillColors(doc, row, 'horizontal')!]).toEqual([['b', solid('#1a1a1a')]]);
  expect([...blendFillColors(doc, row, 'vertical')!]).toEqual([['c', solid('#000000')]]);
  expect([...blendFillColors(doc, row, 'front')!]).toEqual([['c', solid('#800000')]]);
  expect(blendFillColors(doc, row.slice(1), 'front')).toBeNull();
});

describe('converting to CMYK', () => {
  it('stores whole percents with the color that they print as', () => {
    const converted = convertPaintColorMode(solid('#123456'), 'cmyk');
    expect(converted).toMatchObject({ mode: 'cmyk', cmyk: { c: 79, m: 40, y: 0, k: 66 } });
    expect(convertPaintColorMode(converted, 'cmyk')).toBe(converted);
    const { color } = converted as SolidPaint;
    expect(convertPaintColorMode(converted, 'rgb')).toEqual(solid(color, { mode: 'rgb' }));
    const plain = solid('#123456');
    expect(convertPaintColorMode(plain, 'rgb')).toBe(plain);
  });

  it('makes plain black black ink alone, also in gradients, and forgets inks on the way back', () => {
    const press = vi.spyOn(colorConverter, 'toCmyk').mockReturnValue({ c: 75, m: 68, y: 67, k: 90 });
    const black = { color: '#000000', mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 100 } };
    const stops = [{ offset: 0, color: '#000000' }];
    const converted = convertPaintColorMode({ ...gradient, stops }, 'cmyk');
    expect(convertPaintColorMode(solid('#000000'), 'cmyk')).toEqual({ type: 'solid', ...black });
    expect(converted).toMatchObject({ stops: [black] });
    expect(convertPaintColorMode(converted, 'rgb')).toMatchObject({ stops: [{ ...stops[0], mode: 'rgb' }] });
    expect((convertPaintColorMode(converted, 'rgb') as GradientPaint).stops[0]).not.toHaveProperty('cmyk');
    press.mockRestore();
  });

  it('takes swatches along, and what follows them stays with them', () => {
    doc.transact('Brand', () => {
      doc.updateRoot({ swatches: [] });
      addSwatch(doc, { id: 'brand', paint: solid('#123456'), global: true });
      doc.update('red', { fill: solid('#889aab', { swatchId: 'brand', tint: 0.5 }) });
      doc.update('fade', { fill: gradient });
    });
    expect(convertSelectionColorMode(editor, 'cmyk')).toBeGreaterThan(0);
    const brand = swatchById(doc, 'brand')!;
    expect(brand).toMatchObject({ mode: 'cmyk', paint: solid('#123457') });
    expect(fill('red')).toMatchObject({ color: '#899aab', tint: 0.5, mode: 'cmyk', cmyk: { k: 33 } });
    expect((fill('fade') as GradientPaint).stops[0]).toMatchObject({ color: '#123457', swatchId: 'brand' });
    const steps = doc.undoStack.length;
    convertSelectionColorMode(editor, 'cmyk');
    expect(doc.undoStack).toHaveLength(steps);

    // A spot ink has inks of its own that stand in for it.
    const spotCmyk = { c: 100, m: 72, y: 0, k: 32 };
    doc.transact('Spot', () => updateSwatch(doc, 'brand', { paint: solid('#0f3379'), spot: true, spotCmyk }));
    convertSelectionColorMode(editor, 'cmyk');
    expect(swatchById(doc, 'brand')).toMatchObject({ spotCmyk, paint: { color: '#0f3379', cmyk: spotCmyk } });
    expect(fill('red')).toMatchObject({ cmyk: { c: 50, m: 36, y: 0, k: 16 } });

    // The sliders that a swatch was set up with don't say what it is made of.
    doc.transact('Sliders', () => updateSwatch(doc, 'brand', { mode: 'rgb' }));
    convertSelectionColorMode(editor, 'rgb');
    expect([swatchById(doc, 'brand')!.paint, fill('red')].filter(paint => paint && 'cmyk' in paint)).toEqual(
      [],
    );
  });
});

it('overprints what is black enough', () => {
  const rich = solid('#000000', { mode: 'cmyk', cmyk: { c: 60, m: 40, y: 40, k: 100 } });
  expect([isOverprintBlack(rich), isOverprintBlack(rich, 100, true)]).toEqual([false, true]);
  expect([isOverprintBlack(solid('#0d0d0d'), 95), isOverprintBlack(solid('#0d0d0d'))]).toEqual([true, false]);
  doc.transact('Black', () => doc.update('red', { fill: solid('#000000') }));
  expect([setBlackOverprint(editor, { stroke: false }), setBlackOverprint(editor)]).toEqual([1, 1]);
  expect(setBlackOverprint(editor)).toBe(0);
  expect([doc.get('red'), doc.get('ring')]).toMatchObject([
    { overprintFill: true },
    { overprintStroke: true },
  ]);
  expect(setBlackOverprint(editor, { remove: true })).toBe(2);
  // A colored word would take on what lies beneath it.
  doc.transact('Text', () => doc.update('text', { fill: solid('#000000') }));
  editor.select(['text']);
  expect(setBlackOverprint(editor)).toBe(0);
  doc.transact('Text', () => doc.update('text', { runs: undefined }));
  expect(setBlackOverprint(editor)).toBe(1);
  expect(doc.get('text')).toMatchObject({ overprintFill: true });
});

it('overprints a black story in all of its frames, whichever is selected', () => {
  const frame = (id: string, text: string, links: object) =>
    createText(text, 0, 0, { id, kind: 'area', fill: solid('#000000'), ...links });
  doc = drawing(frame('first', 'Black', { threadNext: 'last' }), frame('last', '', { threadPrev: 'first' }));
  editor = new Editor(doc, new Preferences(null));
  const unwrap = wrap(
    sharedPaints,
    'sharing',
    () => (doc, text) => storyFrames(doc, text).filter(each => each !== text),
  );
  const overprinted = () => ['first', 'last'].map(id => !!doc.get(id)!.overprintFill);
  for (const id of ['first', 'last']) {
    editor.select([id]);
    expect([setBlackOverprint(editor), setBlackOverprint(editor)]).toEqual([2, 0]);
    expect(overprinted()).toEqual([true, true]);
    expect(setBlackOverprint(editor, { remove: true })).toBe(2);
  }
  doc.transact('Red', () => doc.update('first', { runs: [{ len: 2 }, { len: 3, fill: solid('#ff0000') }] }));
  expect(setBlackOverprint(editor)).toBe(0);
  unwrap();
});
