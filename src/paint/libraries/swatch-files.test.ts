import { describe, expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createImage, createPath } from '../../core/document/create-node';
import { definitionKinds } from '../../core/document/definitions';
import type { GradientPaint } from '../../core/document/paint-types';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';
import { PATTERN_DEFAULTS, PATTERN_KIND } from '../../engines/paint/pattern-definitions';
import { SWATCH_KIND } from '../../engines/paint/swatch-definitions';
import { addColorGroup, addSwatch } from '../../engines/paint/swatches';
import { BUILTIN_SWATCH_LIBRARIES } from './built-in-libraries';
import { takeLibrary } from './library-popover';
import { type LibrarySwatch, toLibrarySwatches } from './library-swatch';
import {
  cssCustomPropertyName,
  parseSwatchFile,
  parseSwatchText,
  writeGpl,
  writeSwatchCss,
} from './palette-texts';
import { readPaint } from './read-library-swatch';
import { readSwatchExchange, SwatchFileWriter, writeSwatchExchange } from './swatch-exchange';

const color = (name: string, hex: string, more: Partial<LibrarySwatch> = {}): LibrarySwatch => ({
  name,
  paint: { type: 'solid', color: hex },
  ...more,
});
const fade: GradientPaint = {
  type: 'radial',
  angle: 33.3,
  aspect: 0.4,
  stops: [
    { offset: 0, color: '#ff0000', opacity: 0.3, midpoint: 0.7 },
    { offset: 0.55, color: '#0000ff', opacity: 1 },
  ],
};
const swatches: LibrarySwatch[] = [
  color('Red', '#ff0000'),
  color('Brand', '#123456', { global: true, group: 'Wörter' }),
  color('Ink', '#336699', {
    global: true,
    spot: true,
    mode: 'cmyk',
    spotCmyk: { c: 67, m: 33.5, y: 0, k: 40 },
  }),
  color('Dark', '#333333', { mode: 'gray', group: 'Wörter' }),
  { name: 'Fade', paint: fade },
];

describe('the exchange file', () => {
  it('keeps colors, groups and gradients to the last digit', () => {
    const bytes = writeSwatchExchange([...swatches, { name: 'Tile', paint: { type: 'pattern', id: 'p' } }]);
    expect([...bytes.subarray(0, 12)]).toEqual([84, 81, 87, 88, 0, 1, 0, 0, 0, 0, 0, 7]);
    // Groups stand together.
    const order = [0, 2, 4, 1, 3].map(i => swatches[i]);
    expect(parseSwatchFile(bytes, 'My.Colors.tqwx')).toEqual({ name: 'My.Colors', swatches: order });
  });

  it('has room for any number of swatches', () => {
    const many = Array.from({ length: 300 }, (_, i) => color(`Color ${i}`, '#336699'));
    expect(readSwatchExchange(writeSwatchExchange([...many, ...swatches])).swatches).toHaveLength(305);
  });

  it('keeps inks where they give the color that is in the file', () => {
    const cmyk = { c: 0, m: 100, y: 0, k: 20 };
    const pink = color('Pink', '#cc00cc', { mode: 'cmyk' });
    const mixed = { ...pink, paint: { type: 'solid', color: '#cc00cc', mode: 'cmyk', cmyk } as const };
    const elsewhere = { ...mixed, paint: { ...mixed.paint, color: '#c4167f' } };
    const spot = { ...mixed, global: true, spot: true, spotCmyk: cmyk } as const;
    const { swatches } = readSwatchExchange(writeSwatchExchange([mixed, elsewhere, spot]));
    expect(swatches).toEqual([mixed, { ...pink, paint: { type: 'solid', color: '#c4167f' } }, spot]);
  });

  it('is written byte for byte as others read it', () => {
    const bytes = writeSwatchExchange([color('Red', '#ff0000')]);
    expect(Buffer.from(bytes.subarray(12)).toString('hex')).toBe(
      '0100035265640000' + '3f8000000000000000000000' + 'ff0000',
    );
  });

  it('says what is wrong with it, and is no library then', () => {
    const header = (version: number, count: number) => {
      const file = new SwatchFileWriter();
      for (const letter of 'TQWX') file.u8(letter.charCodeAt(0));
      file.u16(version);
      file.u16(0);
      file.u32(count);
      return file;
    };
    const unknown = header(1, 1);
    unknown.u8(9);
    const whole = writeSwatchExchange(swatches);
    for (const [bytes, message] of [
      [new Uint8Array(20), 'Not a swatch exchange file'],
      [header(2, 0).result(), 'Unsupported swatch file version 2'],
      [unknown.result(), 'Unknown swatch entry type 9'],
      [whole.subarray(0, whole.length - 1), 'Truncated swatch file'],
    ] as const) {
      expect(() => readSwatchExchange(bytes)).toThrow(message);
      expect(parseSwatchFile(bytes)).toBeNull();
    }
  });
});

describe('text files', () => {
  it('are read line by line', () => {
    const text = [
      'GIMP Palette',
      'Name: Sea ',
      'Columns: 4',
      '# a remark',
      '  0 128 255\tSky',
      '300 0 0',
      'ff0000 Bright  Red',
      '#F00',
      '100 200',
      'nothing',
    ].join('\r\n');
    const read = parseSwatchText(text, 'x.gpl')!;
    expect([
      read.name,
      ...read.swatches.map(({ name, paint }) => [name, (paint as { color: string }).color]),
    ]).toEqual([
      'Sea',
      ['Sky', '#0080ff'],
      ['R=255 G=0 B=0', '#ff0000'],
      ['Bright Red', '#ff0000'],
      ['R=255 G=0 B=0', '#ff0000'],
      ['200', '#110000'],
    ]);
    expect(parseSwatchText('no colors here')).toBeNull();
    const plain = swatches.filter(({ paint }) => paint.type === 'solid');
    const again = parseSwatchText(writeGpl('Sea', swatches))!;
    expect(again).toEqual({ name: 'Sea', swatches: plain.map(({ name, paint }) => ({ name, paint })) });
  });

  it('name paints for style sheets without ending their comments', () => {
    expect(
      writeSwatchCss('**//x', [...swatches.slice(0, 2), color('red', '#ee0000', { group: 'A **// B' })]),
    ).toBe(
      [
        '/* x */',
        ':root {',
        '  --red: #ff0000;',
        '  /* Wörter */',
        '  --brand: #123456;',
        '  /* A  B */',
        '  --red-2: #ee0000;',
        '}',
        '',
      ].join('\n'),
    );
    const used = new Set<string>();
    expect(['1 Réd', '1 red', '♥', ''].map(name => cssCustomPropertyName(name, used))).toEqual([
      '--c-1-red',
      '--c-1-red-2',
      '--swatch',
      '--swatch-2',
    ]);
  });
});

it('comes into a document as a whole, but with no pattern or global color twice', () => {
  const doc = drawing();
  doc.transact('None', () => doc.updateRoot({ swatches: [] }));
  const tile: PatternSwatch = {
    ...PATTERN_DEFAULTS,
    id: 'dots',
    name: 'Dots',
    art: { roots: [], nodes: [] },
  };
  const library = {
    name: 'Sea',
    swatches: [
      { name: 'Dots', paint: { type: 'pattern', id: 'dots' }, needs: { patterns: [tile] } } as const,
      color('Red', '#ff0000'),
      color('Brand', '#123456', { global: true, group: 'House' }),
    ],
  };
  const ends = [plug(definitionKinds, SWATCH_KIND), plug(definitionKinds, PATTERN_KIND)];
  const groups = () =>
    doc.root.swatchGroups!.map(({ id, name }) => [
      name,
      ...doc.root.swatches.flatMap(swatch => (swatch.group === id ? swatch.name : [])),
    ]);
  expect([takeLibrary(doc, library), doc.root.swatches.length]).toEqual([3, 3]);
  expect(groups()).toEqual([
    ['Sea', 'Dots', 'Red'],
    ['House', 'Brand'],
  ]);
  expect([takeLibrary(doc, library), groups()[2]]).toEqual([2, ['Sea', 'Dots', 'Red']]);
  for (const end of ends) end();
});

describe('a library in JSON', () => {
  const read = (...paints: unknown[]) =>
    parseSwatchText(JSON.stringify({ items: paints.map(paint => ({ paint })) }))?.swatches.map(
      ({ paint }) => paint,
    ) ?? null;

  it('brings nothing that could break a drawing or load something', () => {
    const stops = [
      { offset: -3, color: 'F00' },
      { offset: 2, color: '#0000ff', opacity: 7, midpoint: 'x' },
    ];
    expect(
      read(
        { type: 'linear' },
        { type: 'linear', stops: [stops[0], { offset: null, color: '#fff' }] },
        { type: 'solid', color: 'url(//x)' },
        { type: 'video', src: 'x' },
        null,
      ),
    ).toBeNull();
    expect(
      read({ type: 'solid', color: 'ABC', swatchId: 'x', opacity: 3, extra: 1 }, { type: 'linear', stops }),
    ).toEqual([
      { type: 'solid', color: '#aabbcc', opacity: 1 },
      {
        type: 'linear',
        angle: 0,
        stops: [
          { offset: 0, color: '#ff0000' },
          { offset: 1, color: '#0000ff', opacity: 1 },
        ],
      },
    ]);
    for (const text of ['{', '{"swatches": 3}', '{"swatches": []}']) expect(parseSwatchText(text)).toBeNull();
  });

  it('keeps whatever the program itself offers', () => {
    for (const { swatches } of BUILTIN_SWATCH_LIBRARIES)
      for (const { paint } of swatches) expect(readPaint(paint)).toEqual(paint);
    const point = (x: number, color: string) => ({ x, y: 0.5, color, opacity: 1, spread: 0.2 });
    const clouds = {
      type: 'freeform',
      mode: 'lines',
      points: [point(0, '#ff0000'), point(1, '#0000ff')],
      lines: [[0, 1]],
    };
    expect(readPaint(clouds)).toEqual(clouds);
    expect(readPaint({ ...clouds, lines: [[0, 2], 'x'] })).toEqual({ ...clouds, lines: [] });
  });

  it('takes patterns to other documents with their artwork, and swatches with the names of their groups', () => {
    const doc = drawing();
    const tile: PatternSwatch = {
      id: 'dots',
      ...PATTERN_DEFAULTS,
      art: {
        roots: ['a'],
        nodes: [
          { ...createPath([], true, { fill: { type: 'pattern', id: 'photos' } }, { id: 'a' }), parent: null },
        ],
      },
    };
    const photos: PatternSwatch = {
      ...PATTERN_DEFAULTS,
      id: 'photos',
      art: { roots: ['b'], nodes: [{ ...createImage('photo', 5, 5, undefined, { id: 'b' }), parent: null }] },
    };
    const photo = { data: 'data:image/png;base64,' };
    doc.assets.set('photo', photo);
    doc.transact('Pattern', () => {
      doc.updateRoot({ swatches: [], patterns: [tile, photos] });
      addSwatch(doc, { name: 'Dots', paint: { type: 'pattern', id: 'dots' } });
      const group = addColorGroup(doc, 'Reds', {
        paints: [{ name: 'Red', paint: { type: 'solid', color: '#ff0000' } }],
      });
      addSwatch(doc, {
        name: 'Lost',
        paint: { type: 'solid', color: '#00ff00' },
        group: `${group}x`,
        mode: 'rgb',
      });
    });
    const end = plug(definitionKinds, PATTERN_KIND);
    const library = toLibrarySwatches(doc);
    end();
    expect(library).toEqual([
      {
        name: 'Dots',
        paint: { type: 'pattern', id: 'dots' },
        needs: { patterns: [tile, photos], assets: { photo } },
      },
      color('Red', '#ff0000', { group: 'Reds' }),
      color('Lost', '#00ff00'),
    ]);
    const text = JSON.stringify({ format: 'tessary-swatches', version: 1, name: 'All', swatches: library });
    expect(parseSwatchText(text)).toEqual({ name: 'All', swatches: library });
  });
});
