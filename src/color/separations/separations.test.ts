import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import { MappedDocument } from '../../core/document/derived-document';
import type { Document } from '../../core/document/document';
import type { Node, Swatch, TextNode } from '../../core/document/node';
import type { Paint, SolidPaint } from '../../core/document/paint-types';
import { registerRasterEffect } from '../../core/render/raster-effects';
import type { Press } from '../../engines/color/icc/press';
import { PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import { freeInkName, inkNameProblem } from '../../engines/paint/ink-names';
import { patternOfPaint, patternPaint, putPattern } from '../../engines/paint/pattern-definitions';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { addSwatch, swatchById } from '../../engines/paint/swatches';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import type { App } from '../../shell/app/app';
import { installStoryHook } from '../../type/stories/story-hook';
import { inkDocument, namesInks, spotDocument } from './plate-document';
import { platesUsed } from './plates-used';
import { applySpotColorSettings } from './spot-colors-dialog';
import { spotCmykDefinitions, spotInks } from './spot-inks';

const solid = (color: string, extra = {}): Paint => ({ type: 'solid', color, ...extra });
const ORANGE: Swatch = { id: 'ink', name: 'Orange', paint: solid('#ff6600'), spot: true, global: true };
const ofInk = { swatchId: 'ink' };

function printed(swatch: Swatch, ...nodes: Node[]): Document {
  const doc = drawing(...nodes);
  doc.transact('Swatch', () => doc.updateRoot({ swatches: [swatch] }));
  return doc;
}

/** Uses the complement of each color as inks, without black. */
const PRESS: Press = { convert: rgb => [...Array.from(rgb, light => 1 - light), 0] };

/** Returns the plate of a process ink or spot ink. */
const plateOf = (doc: Document, plate: string) =>
  PROCESS_INKS.includes(plate as ProcessInk)
    ? inkDocument(doc, plate as ProcessInk, PRESS)
    : spotDocument(doc, plate);

const fillOn = (doc: Document, plate: string, id = 'a') => {
  const { fill } = plateOf(doc, plate).get(id) as { fill: Paint | null };
  return fill?.type === 'solid' ? fill.color : fill;
};

test('each plate holds what its ink prints, and leaves room for the others', () => {
  const doc = printed(
    ORANGE,
    rectPath('a', 0, 0, 10, 10, { fill: solid('#ffb380', { ...ofInk, tint: 0.3 }) }),
    rectPath('b', 0, 0, 10, 10, { fill: solid('#0000ff') }),
    rectPath('c', 0, 0, 10, 10, { fill: solid('#ff6600', ofInk), overprintFill: true }),
    rectPath('d', 0, 0, 10, 10, {
      fill: {
        type: 'linear',
        angle: 0,
        stops: [
          { offset: 0, color: '#ff6600', ...ofInk },
          { offset: 1, color: '#00ff00' },
        ],
      },
      effects: [{ type: 'dropShadow', mode: 'multiply' }],
    }),
  );
  expect(['a', 'b', 'c'].map(id => fillOn(doc, 'ink', id))).toEqual(['#b3b3b3', '#ffffff', '#000000']);
  expect(['a', 'b', 'c'].map(id => fillOn(doc, 'c', id))).toEqual(['#ffffff', '#000000', null]);
  // A tint replaces the same ink below.
  expect(plateOf(doc, 'ink').get('c')!.overprintFill).toBeUndefined();
  const stops = (plate: string) =>
    (fillOn(doc, plate, 'd') as { stops: { color: string }[] }).stops.map(({ color }) => color);
  expect([stops('ink'), stops('c')]).toEqual([
    ['#000000', '#ffffff'],
    ['#ffffff', '#000000'],
  ]);
  expect(plateOf(doc, 'ink').get('d')!.effects).toEqual([]);
  doc.transact('Shadow', () => doc.update('layer', { effects: [{ type: 'dropShadow', mode: 'multiply' }] }));
  expect(plateOf(doc, 'ink').get('layer')!.effects).toEqual([]);

  const before = plateOf(doc, 'ink').get('a');
  doc.transact('Fill', () => doc.update('b', { fill: solid('#ff0000', ofInk) }));
  expect(fillOn(doc, 'ink', 'b')).not.toBe('#ffffff');
  expect(plateOf(doc, 'ink').get('a')).toBe(before);
});

test('white ink has its tints', () => {
  const tint = (offset: number) => ({ offset, color: '#ffffff', ...ofInk, tint: offset / 2 });
  const fading: Paint = { type: 'linear', angle: 0, stops: [0, 1].map(tint) };
  const white = { ...ORANGE, paint: solid('#ffffff') };
  const doc = printed(white, rectPath('b', 0, 0, 10, 10, { fill: fading }));
  const { stops } = fillOn(doc, 'ink', 'b') as { stops: { color: string }[] };
  expect(stops.map(({ color }) => color)).toEqual(['#ffffff', '#808080']);
});

test.each(['plain', 'a', 'b', 'stack'])('linked frames are printed with the inks of their story: %s', id => {
  registerRasterEffect('filter', () => null);
  const fill = solid('#ff6600', ofInk);
  const frame = (own: string, links: object) =>
    createText('Text', 0, 0, {
      id: own,
      kind: 'area',
      fill,
      ...links,
      ...(own === id && { effects: [{ type: 'filter' }] }),
      ...(id === 'stack' && { appearance: [1, 2].map(() => ({ type: 'fill', fill }) as const) }),
    });
  const doc = printed(ORANGE, frame('a', { threadNext: 'b' }), frame('b', { threadPrev: 'a' }));
  const ended: (() => void)[] = [];
  installStoryHook({ editors: [{ doc }], own: (end: () => void) => ended.push(end) } as unknown as App);
  const shown = (plate: string) => {
    const view = plateOf(doc, plate);
    const frame = view.get('b')!;
    const node = frame.type === 'group' ? view.get(frame.children[0])! : frame;
    return (TextEngineHooks.story!(node as TextNode)![0].fill as SolidPaint).color;
  };
  // Recolored artwork is shown in the color of the ink until it is converted.
  expect(['ink', 'm'].map(shown)).toEqual([id === 'b' ? '#ff6600' : '#000000', '#ffffff']);
  for (const end of ended) end();
});

test('blurred objects are blurred on the plates of their inks, and overprint all others', () => {
  const effects = [{ type: 'blur', radius: 3 }];
  const over = { overprintFill: true, overprintStroke: true };
  const look = { fill: solid('#ff6600', ofInk), stroke: solid('#ff6600', ofInk), ...over, effects };
  const doc = printed(
    ORANGE,
    rectPath('below', 0, 0, 10, 10, { fill: solid('#000000', { cmyk: { c: 0, m: 0, y: 0, k: 100 } }) }),
    rectPath('a', 0, 0, 10, 10, look),
  );
  expect(plateOf(doc, 'ink').get('a')).toMatchObject({ fill: { color: '#000000' }, effects });
  expect(['c', 'k'].map(plate => fillOn(doc, plate))).toEqual([null, null]);
  expect(plateOf(doc, 'k').get('a')!.effects).toEqual(effects);
});

test('what overprints still casts its shadow on the plates that have none of its ink', () => {
  const shadow = { type: 'dropShadow', color: '#3366cc', mode: 'multiply' };
  const look = { fill: solid('#ff6600', ofInk), overprintFill: true, effects: [shadow] };
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, look));
  expect(plateOf(doc, 'c').get('a')).toMatchObject({
    fill: look.fill,
    effects: [
      { ...shadow, color: '#333333' },
      { type: 'onlyBeneath', around: true },
    ],
  });
  expect(plateOf(doc, 'ink').get('a')).toMatchObject({ fill: { color: '#000000' }, effects: [] });
});

test('shadows that cover what lies beneath take away of its inks, and black ones are black ink alone', () => {
  const shadow = { type: 'dropShadow', color: '#000000', mode: 'normal' };
  const look = { fill: solid('#ff6600', ofInk), effects: [shadow] };
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, look));
  doc.transact('Mode', () => doc.updateRoot({ colorMode: 'CMYK' }));
  const colorsOn = (plate: string) =>
    plateOf(doc, plate)
      .get('a')!
      .effects!.map(({ color }) => color);
  expect(['k', 'ink', 'c'].map(colorsOn)).toEqual([['#000000'], ['#ffffff'], ['#ffffff']]);
});

test('what multiplies in a group with a shadow isn’t mixed with inks beneath that, on plates without the shadow either', () => {
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, { fill: solid('#3366cc'), blendMode: 'multiply' }));
  const shadow = { type: 'dropShadow', color: '#000000', mode: 'multiply' };
  doc.transact('Shadow', () => doc.update('layer', { effects: [shadow] }));
  expect(plateOf(doc, 'ink').get('layer')).toMatchObject({ effects: [], isolate: true });
});

test('gradients in inks of their own overprint converted colors, too', () => {
  const stops = [0, 1].map(offset => ({ offset, color: '#ff6600', ...ofInk }));
  const fill: Paint = { type: 'linear', angle: 0, stops };
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, { fill, overprintFill: true }));
  expect(fillOn(doc, 'c')).toBeNull();
});

test('a black shade within what overprints is black ink alone, over all that lies beneath', () => {
  const shade = { type: 'innerGlow', color: '#000000', mode: 'multiply', blur: 3 };
  const look = { fill: solid('#ff6600', ofInk), overprintFill: true, effects: [shade] };
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, look));
  doc.transact('Mode', () => doc.updateRoot({ colorMode: 'CMYK' }));
  const black = { fill: { color: '#ffffff' }, blendMode: 'multiply', effects: [shade] };
  expect(plateOf(doc, 'k').get('a')).toMatchObject(black);
  expect(plateOf(doc, 'c').get('a')).toMatchObject({ fill: null, effects: [] });
  expect([...platesUsed(doc, 'coatedWeb').process]).toEqual(['k']);
  doc.transact('Soft', () => doc.update('a', { effects: [{ type: 'feather', radius: 2 }, shade] }));
  expect([...platesUsed(doc, 'coatedWeb').process]).toEqual(['k']);
});

test('beside a freeform gradient, a fill keeps its inks', () => {
  const points = ['#ff0000', '#0000ff'].map((color, x) => ({ x, y: 0.5, color }));
  const stroke: Paint = { type: 'freeform', mode: 'points', points };
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, { fill: solid('#ff6600', ofInk), stroke }));
  expect(plateOf(doc, 'm').get('a')).toMatchObject({
    fill: { color: '#ffffff' },
    stroke: { type: 'freeform' },
  });
  // A spot-colored gradient is converted point by point and keeps other inks below if it overprints.
  const inked = points.map(point => ({ ...point, color: '#ff6600', ...ofInk }));
  const own: Paint = { type: 'freeform', mode: 'points', points: inked };
  const spot = printed(ORANGE, rectPath('a', 0, 0, 10, 10, { fill: own, overprintFill: true }));
  expect(fillOn(spot, 'ink')).toMatchObject({ points: [{ color: '#000000' }, { color: '#000000' }] });
  expect(fillOn(spot, 'm')).toBeNull();
  expect(platesUsed(spot, 'basic')).toEqual({ process: new Set(), spots: new Set(['ink']) });
});

test('patterns on lines leave each ink of their tiles on its own plate', () => {
  const stroke = patternPaint('p');
  const doc = printed(
    ORANGE,
    rectPath('a', 0, 0, 10, 10, { fill: null, stroke }),
    rectPath('b', 0, 0, 10, 10, { fill: null, stroke, overprintStroke: true }),
  );
  const art = {
    roots: ['a', 'b'],
    nodes: [
      rectPath('a', 0, 0, 4, 4, { fill: solid('#ff6600', ofInk), stroke: null }),
      rectPath('b', 4, 0, 4, 4, { fill: solid('#00ffff'), stroke: null }),
    ],
  };
  doc.transact('Pattern', () => putPattern(doc, { id: 'p', art }));
  const tileOn = (plate: string, id: string) => {
    // Exports use a view of the plate with changed objects.
    const view = new MappedDocument(plateOf(doc, plate), node => node);
    const tile = patternOfPaint(view, view.get(id)!.stroke as Paint)!;
    return tile.art.nodes.map(({ fill }) => fill && (fill as SolidPaint).color);
  };
  expect([tileOn('ink', 'a'), tileOn('c', 'a')]).toEqual([
    ['#000000', '#ffffff'],
    ['#ffffff', '#000000'],
  ]);
  expect([tileOn('ink', 'b'), tileOn('c', 'b')]).toEqual([
    ['#000000', null],
    [null, '#000000'],
  ]);
  const { process, spots } = platesUsed(doc, 'basic');
  expect([...process, ...spots]).toEqual(['c', 'ink']);
});

test('pictures leave room for no other ink in their own shape, and need all process inks', () => {
  const image = { id: 'a', type: 'image', name: '', asset: 'x', width: 10, height: 20 };
  const doc = printed(ORANGE, { ...image, transform: [2, 0, 0, 1, 5, 0] } as Node);
  expect(plateOf(doc, 'ink').get('a')).toMatchObject({
    type: 'image',
    effects: [{ type: 'inkKnockout' }],
  });
  expect([...platesUsed(doc, 'coatedWeb').process]).toEqual(['c', 'm', 'y', 'k']);
});

test('a filtered group prints the ink that an object in it gets later', () => {
  registerRasterEffect('filter', () => null);
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, { fill: solid('#0000ff') }));
  doc.transact('Filter', () => doc.update('layer', { effects: [{ type: 'filter' }] }));
  const shown = () => [
    fillOn(doc, 'ink'),
    ...plateOf(doc, 'ink')
      .get('layer')!
      .effects!.map(({ type }) => type),
  ];
  expect(shown()).toEqual(['#ffffff', 'filter', 'inSpotInk']);
  doc.transact('Fill', () => doc.update('a', { fill: solid('#ff6600', ofInk) }));
  expect(shown()).toEqual(['#ff6600', 'filter', 'inSpotInk']);
});

const BLACK = solid('#231f20', { cmyk: { c: 0, m: 0, y: 0, k: 100 } });

test('ink values that artwork names itself are printed instead of a conversion', () => {
  const green = solid('#00a050', { cmyk: { c: 100, m: 0, y: 50, k: 20 } });
  registerRasterEffect('filter', () => null);
  const shadow = { type: 'dropShadow', shadowFrom: 'darkness' };
  const doc = printed(
    ORANGE,
    rectPath('a', 0, 0, 10, 10, { fill: BLACK }),
    rectPath('b', 0, 0, 10, 10, { fill: green }),
    rectPath('c', 0, 0, 10, 10, { fill: BLACK, overprintFill: true }),
    rectPath('d', 0, 0, 10, 10, { fill: solid('#0000ff') }),
    rectPath('e', 0, 0, 10, 10, { fill: BLACK, effects: [{ type: 'filter' }, shadow] }),
  );
  const fills = (plate: string) => ['a', 'b', 'c', 'd'].map(id => fillOn(doc, plate, id));
  expect(namesInks(doc)).toBe(true);
  expect(fills('c')).toEqual(['#ffffff', '#000000', null, '#000000']);
  expect(fills('y')).toEqual(['#ffffff', '#808080', null, '#ffffff']);
  expect(fills('k')).toEqual(['#000000', '#cccccc', '#000000', '#ffffff']);
  // Filtered artwork is rasterized, so its colors are converted.
  expect(fillOn(doc, 'k', 'e')).toBe('#231f20');
  const { effects } = plateOf(doc, 'k').get('e')!;
  expect(effects!.map(({ type }) => type)).toEqual(['filter', 'inInk', 'dropShadow']);
  doc.transact('Blur', () => doc.update('e', { effects: [shadow] }));
  expect([fillOn(doc, 'c', 'e'), fillOn(doc, 'k', 'e')]).toEqual(['#ffffff', '#000000']);
});

test('plain black is black ink alone where the document is made for a press', () => {
  const doc = printed(ORANGE, rectPath('a', 0, 0, 10, 10, { fill: solid('#000000') }));
  const seen = () => [namesInks(doc), fillOn(doc, 'c'), fillOn(doc, 'k')];
  expect(seen()).toEqual([false, '#000000', '#ffffff']);
  doc.transact('Mode', () => doc.updateRoot({ colorMode: 'CMYK' }));
  expect(seen()).toEqual([true, '#ffffff', '#000000']);
  expect([...platesUsed(doc, 'coatedWeb').process]).toEqual(['k']);
});

test('ink values that overprint take the place of their inks in converted colors, too, and leave the others', () => {
  const pale = solid('#d0f0ff', { cmyk: { c: 20, m: 0, y: 0, k: 0 } });
  const doc = printed(
    ORANGE,
    rectPath('a', 0, 0, 10, 10, { fill: solid('#0000ff') }),
    rectPath('b', 0, 0, 10, 10, { fill: pale, overprintFill: true }),
  );
  const press = { convert: () => [0.8, 0.6, 0, 0] };
  const fillsOf = (ink: 'c' | 'm') =>
    ['a', 'b'].map(id => (inkDocument(doc, ink, press).get(id) as { fill: SolidPaint | null }).fill?.color);
  expect([fillsOf('c'), fillsOf('m')]).toEqual([
    ['#333333', '#cccccc'],
    ['#666666', undefined],
  ]);
});

test('a plate is used when something visible leaves ink on it', () => {
  const inks = (fill: Paint, swatch: Swatch, extra = {}) => {
    const doc = printed(swatch, rectPath('a', 0, 0, 10, 10, { fill, ...extra }));
    const { process, spots } = platesUsed(doc, 'basic');
    return [...process, ...spots].join();
  };
  expect(inks(solid('#000000'), ORANGE)).toBe('k');
  expect(inks(BLACK, ORANGE)).toBe('k');
  expect(inks(solid('#231f20'), ORANGE)).toBe('m,y,k');
  expect(inks(solid('#ff6600', ofInk), ORANGE)).toBe('ink');
  expect(inks(solid('#ff6600', ofInk), { ...ORANGE, printAsProcess: true })).toBe('m,y');
  expect(inks(solid('#ff6600', ofInk), ORANGE, { hidden: true })).toBe('');
});

test.each([
  ['#ff6600', '#ff6600', 1],
  ['#ffffff', '#ff6600', 0],
  ['#ffb380', '#ff6600', 0.5],
  ['#123456', '#ffffff', 1],
])('%s is made of this much %s', (color, ink, coverage) => {
  expect(spotCoverage(color, ink)).toBeCloseTo(coverage, 2);
});

test('a typed ink name that differs by its case alone is refused, one that a file brought is not', () => {
  const doc = printed(ORANGE);
  doc.transact('Ink', () =>
    addSwatch(doc, { id: 'loud', name: 'ORANGE', paint: { type: 'solid', color: '#ff6600' }, spot: true }),
  );
  expect(inkNameProblem(doc, ' orange', 'new')).toBe('Another spot ink is named “Orange” already.');
  expect([inkNameProblem(doc, 'ORANGE', 'loud'), freeInkName(doc, 'orange')]).toEqual([null, 'orange 2']);
});

test('what stands in for spot inks is kept with the document', () => {
  const doc = printed(ORANGE);
  const apply = (definition: 'cmyk' | 'lab', name: string, printAsProcess: boolean) =>
    doc.transact('Spot Colors', () =>
      applySpotColorSettings(doc, {
        definition,
        inks: [
          { id: 'ink', name, printAsProcess, cmyk: { c: 0, m: 120, y: Number.NaN } },
          { id: 'gone', name: 'Gone', printAsProcess, cmyk: {} },
        ],
      }),
    );
  apply('cmyk', '', false);
  expect(spotInks(doc)).toEqual([
    { id: 'ink', name: 'Orange', color: '#ff6600', cmyk: { c: 0, m: 100, y: 0, k: 0 } },
  ]);
  apply('lab', 'Warm', true);
  expect([spotInks(doc), spotCmykDefinitions(doc).size, swatchById(doc, 'ink')!.name]).toEqual([
    [],
    0,
    'Warm',
  ]);
});

test('an ink that was mixed of process inks has just these stand in for it', () => {
  const cmyk = { c: 100, m: 72, y: 0, k: 32 };
  const blue = { ...ORANGE, paint: solid('#0f3379', { mode: 'cmyk', cmyk }) };
  expect(spotInks(printed(blue))).toMatchObject([{ cmyk }]);
});
