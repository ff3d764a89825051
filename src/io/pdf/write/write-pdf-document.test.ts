import { expect, test } from 'vitest';
import { box, disc, group, solid } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import type { Node } from '../../../core/document/node';
import type { GradientPaint } from '../../../core/document/paint-types';
import { PATTERN_DEFAULTS, patternPaint } from '../../../engines/paint/pattern-definitions';
import { pdfPaintWriters } from '../../export-hooks';
import { letsThrough } from './lets-through';
import { downsampleSize } from './write-images';
import { writePdfDocument } from './write-pdf-document';

const PAGE = { x: 0, y: 0, w: 200, h: 100 };
const RED = solid('#ff0000');
const BLACK = solid('#000000');

/** Writes a document and returns the text of the uncompressed file. */
async function written(
  nodes: Parameters<typeof drawing>,
  options: Parameters<typeof writePdfDocument>[2] = {},
  pages = [PAGE],
): Promise<{ text: string; warnings: string[] }> {
  const { bytes, warnings } = await writePdfDocument(drawing(...nodes), pages, {
    compress: false,
    ...options,
  });
  return { text: new TextDecoder('latin1').decode(bytes), warnings };
}

const square = (extra = {}) => box(10, 10, 20, 20, { fill: RED, ...extra });

test('an opaque shape is filled and stroked at once, in the colors of the file', async () => {
  const node = square({ stroke: BLACK, strokeWidth: 2 });
  const { text } = await written([node]);
  expect(text).toContain(
    '1 0 0 rg\n2 w 0 J 0 j 10 M\n[] 0 d\n0 0 0 RG\n10 10 m\n30 10 l\n30 30 l\n10 30 l\nh\nB',
  );
  expect(text).not.toContain('/ExtGState');
  const cmyk = await written([node], { colorSpace: 'cmyk', cmykTransform: { convert: () => [0, 1, 1, 0] } });
  expect(cmyk.text).toContain('0 1 1 0 k');
});

test('a banner of 6 m is a tenth of that where a program takes units for points, which nobody overlooks', async () => {
  const banner = { x: 0, y: 0, w: 17_000, h: 2000 };
  const { text } = await written([square()], { version: '1.6' }, [banner]);
  expect(text).toContain('/MediaBox [0 0 1700 200] /UserUnit 10');
  expect(text).toContain('0.1 0 0 -0.1 0 200 cm');
  const old = await written([square()], { version: '1.4' }, [banner]);
  expect(old.warnings).toEqual([expect.stringContaining('need PDF 1.6')]);
});

test('square dots have some length, without which many programs leave them out', async () => {
  const dots = { stroke: BLACK, strokeWidth: 2, dash: [0, 7] };
  expect((await written([square({ ...dots, strokeCap: 'square' })])).text).toContain('[0.001 6.999] 0 d');
  expect((await written([square({ ...dots, strokeCap: 'round' })])).text).toContain('[0 7] 0 d');
});

test('the head of an opaque arrow is opaque beside a fill that isn’t', async () => {
  const line = { stroke: BLACK, strokeWidth: 2, closed: false, arrowEnd: { shape: 'triangle' } };
  const { text } = await written([square({ ...line, fill: { ...RED, opacity: 0.5 } })]);
  expect(text).toMatch(/\/GS1 gs\n1 0 0 rg[^Q]*S\nQ\nq\n0 0 0 rg/);
});

test('objects share their states, and a group has one of its own', async () => {
  const { text } = await written([
    square({ opacity: 0.5 }),
    square({ opacity: 0.5 }),
    group({ opacity: 0.5, blendMode: 'multiply' }, square(), square()),
  ]);
  expect(text.match(/\/Type \/ExtGState.*/g)).toEqual([
    '/Type /ExtGState /ca 0.5 /CA 1 >>',
    '/Type /ExtGState /ca 0.5 /CA 0.5 /BM /Multiply >>',
  ]);
  expect(text.match(/\/Subtype \/Form/g)).toHaveLength(1);
});

test.each([
  ['preserve', '/ca 1 /CA 1 /op true /OP false /OPM 1'],
  ['simulate', '/ca 1 /CA 1 /BM /Multiply'],
  ['discard', undefined],
] as const)('overprinting: %s', async (overprint, state) => {
  const { text } = await written([square({ overprintFill: true })], { overprint });
  expect(/\/ExtGState (\/ca.*) >>/.exec(text)?.[1]).toBe(state);
});

test('what multiplies doesn’t overprint as well, which would print the inks beneath it twice', async () => {
  const { text } = await written([square({ overprintFill: true, blendMode: 'multiply' })]);
  expect(text).toContain('/ca 1 /CA 1 /BM /Multiply >>');
});

test('ink that overprints does so in half transparent artwork, too, unless something blends there', async () => {
  const varnish = square({ overprintFill: true });
  const outlined = square({ opacity: 0.5, overprintFill: true, stroke: BLACK, strokeWidth: 2 });
  for (const [node, isIsolated] of [
    [outlined, false],
    [group({ opacity: 0.5 }, group({}, varnish)), false],
    [group({ opacity: 0.5 }, varnish, square({ blendMode: 'multiply' })), true],
    [group({ opacity: 0.5, blendMode: 'multiply' }, varnish), true],
    [group({ opacity: 0.5 }, square()), true],
  ] as const) {
    const [form] = (await written([node])).text.match(/\/Form .*/)!;
    expect(form.includes('/I true')).toBe(isIsolated);
  }
});

test('what covers the ink in a half transparent brush stroke does so beside pieces that overprint', async () => {
  const stroke = group({ opacity: 0.5, overprintStroke: true }, square({ overprintFill: true }), square());
  const { text } = await written([stroke]);
  expect(text.match(/\/ca 0.5 .*/g)).toEqual(['/ca 0.5 /CA 0.5 >>']);
});

test('only the outline is mixed with what lies beneath where it alone overprints', async () => {
  const outlined = square({ stroke: BLACK, strokeWidth: 2, overprintStroke: true });
  const { text } = await written([outlined], { overprint: 'simulate' });
  expect(text).toMatch(/1 0 0 rg\n[^g]*h\nf\n.* gs\n.*h\nS\n/s);
  expect(text).not.toMatch(/ gs\n.*h\nf\n/s);
});

test('what fades is clipped before, since browsers forget the holes of later clips', async () => {
  const stops = [
    { offset: 0, color: '#ff0000' },
    { offset: 1, color: '#ff0000', opacity: 0 },
  ];
  const { text } = await written([square({ fill: { type: 'linear', angle: 0, stops } })]);
  expect(text).toMatch(/W n\n\/GS\d gs\n\/Sh1 sh/);
});

test('gradients between inks keep their numbers', async () => {
  const stop = (offset: number, color: string, k: number) => ({
    offset,
    color,
    midpoint: offset ? undefined : 0.25,
    cmyk: { c: 0, m: 0, y: 0, k },
  });
  const fill = { type: 'linear', angle: 0, stops: [stop(0, '#222222', 100), stop(1, '#ffffff', 0)] } as const;
  const { text } = await written([square({ fill })], { colorSpace: 'cmyk' });
  const colors = [...text.matchAll(/\/C0 \[0 0 0 ([\d.]+)\]/g)].map(([, k]) => Number(k));
  expect([colors.length, colors[0], colors[3]]).toEqual([12, 1, 0.5]);
});

test('gradients between colors that become ink are mixed before, as pictures show them', async () => {
  const stops = ['#2060c0', '#c0e0ff'].map((color, offset) => ({ offset, color }));
  const fill = { type: 'linear', angle: 0, stops } as const;
  const { text } = await written([square({ fill })], { colorSpace: 'cmyk', profile: 'coatedWeb' });
  const [, samples] = text.match(/\/FunctionType 0 [^>]*>>\nstream\n(.{136})/s)!;
  const amountAt = (place: number, ink: number) => samples.charCodeAt(8 * place + 2 * ink) / 255;
  // Halfway, there is less magenta than the average of both ends.
  expect(amountAt(8, 1)).toBeLessThan(0.45 * (amountAt(0, 1) + amountAt(16, 1)));
});

test('plain black is black ink alone in documents for a press, and a conversion in others', async () => {
  const cmykTransform = { convert: () => [0.7, 0.6, 0.6, 0.9] };
  const black = square({ fill: BLACK });
  const { text } = await written([black], { colorSpace: 'cmyk', cmykTransform, plainBlack: true });
  expect(text).toContain('0 0 0 1 k');
  const converted = await written([black], { colorSpace: 'cmyk', cmykTransform });
  expect(converted.text).toContain('0.7 0.6 0.6 0.9 k');
});

test('spot inks keep their plates, or become process inks', async () => {
  const paint = { ...solid('#ff6666'), swatchId: 'warm', tint: 0.4 };
  const ink = { name: 'Warm Red', color: '#ff0000', cmyk: { c: 0, m: 90, y: 80, k: 0 } };
  const options = { colorSpace: 'cmyk' } as const;
  const kept = await written([square({ fill: paint })], { ...options, spots: new Map([['warm', ink]]) });
  expect(kept.text).toContain('[/Separation /Warm#20Red /DeviceCMYK');
  expect(kept.text).toContain('/C0 [0 0 0 0] /C1 [0 0.9 0.8 0]');
  expect(kept.text).toContain('/CS1 cs 0.4 scn');
  const spotEquivalents = new Map([['warm', { ...ink.cmyk, color: ink.color }]]);
  const converted = await written([square({ fill: paint })], { ...options, spotEquivalents });
  expect(converted.text).toContain('0 0.36 0.32 0 k');
});

test('gradients run on the plates of their inks', async () => {
  const spots = new Map(['Gold', 'Sky'].map(name => [name, { name, color: '#aa8800' }]));
  const stop = (offset: number, color: string, swatchId?: string) => ({ offset, color, swatchId });
  const shaded = async (...stops: object[]) => {
    const fill = { type: 'linear', angle: 0, stops } as GradientPaint;
    return (await written([square({ fill })], { spots, colorSpace: 'cmyk' })).text;
  };
  const tints = await shaded(stop(0, '#aa8800', 'Gold'), stop(1, '#ffffff'));
  expect(tints).toContain('[/Separation /Gold');
  expect(tints).toContain('/C0 [1] /C1 [0]');
  const two = await shaded(stop(0, '#aa8800', 'Gold'), stop(1, '#aa8800', 'Sky'));
  expect(two).toContain('[/DeviceN [/Gold /Sky] /DeviceCMYK');
  expect(two).toContain('/C0 [1 0] /C1 [0 1]');
  const mixed = await shaded(stop(0, '#aa8800', 'Gold'), stop(1, '#000000'));
  expect(mixed).toContain('[/DeviceN [/Cyan /Magenta /Yellow /Black /Gold]');
});

test('what overprints has no ink but its own, which would take the place of what lies beneath', async () => {
  const stop = (offset: number, c: number, y: number) => ({
    offset,
    color: '#808080',
    cmyk: { c, m: 0, y, k: 0 },
  });
  const fill: GradientPaint = { type: 'linear', angle: 0, stops: [stop(0, 100, 0), stop(1, 0, 100)] };
  const options = { colorSpace: 'cmyk', cmykTransform: { convert: () => [0.004, 1, 1, 0] } } as const;
  const { text } = await written([square({ fill, overprintFill: true })], options);
  expect(text).toContain('[/DeviceN [/Cyan /Yellow] /DeviceCMYK');
  expect((await written([square({ fill })], options)).text).not.toContain('/DeviceN');
  // The stroke uses the same paint record but doesn't overprint.
  const both = await written([square({ fill, stroke: fill, overprintFill: true })], options);
  expect(both.text).toContain('[/DeviceN [/Cyan /Yellow] /DeviceCMYK');
  const white: GradientPaint = { ...fill, stops: [stop(0, 0, 0), stop(1, 0, 0)] };
  const nothing = await written([square({ fill: white, overprintFill: true })], options);
  expect(nothing.text).toContain('[/Separation /None /DeviceCMYK');
  expect((await written([square({ overprintFill: true })], options)).text).toContain('0 1 1 0 k');
});

test('no ink shares a plate with another', async () => {
  const names = ['Gold', 'Gold', 'Black', 'None'];
  const spots = new Map(names.map((name, i) => [`${i}`, { name, color: '#aa8800' }]));
  const nodes = names.map((_, i) => square({ fill: { ...solid('#aa8800'), swatchId: `${i}` } }));
  const { text, warnings } = await written(nodes, { spots });
  const plates = Array.from(text.matchAll(/\/Separation \/(\S+)/g), ([, name]) => name);
  expect(plates).toEqual(['Gold', 'Gold#202', 'Black#20Ink', 'None#20Ink']);
  expect(warnings).toHaveLength(3);
});

test('pages have bleed, marks, layers and links', async () => {
  const link = { url: 'https://example.org/ü' } as Partial<Node>;
  const options = { bleed: 9, layers: true, marks: { trim: true } };
  const { text } = await written([square(link)], options, [PAGE, PAGE]);
  // Marks need 28 points on each side.
  expect(text).toContain('/MediaBox [0 0 274 174] /TrimBox [37 37 237 137] /BleedBox [28 28 246 146]');
  expect(text.match(/\/Type \/OCG /g)).toHaveLength(1);
  expect(text).toContain(
    '/Rect [47 107 67 127] /Border [0 0 0] /A << /S /URI /URI (https://example.org/%C3%BC)',
  );
  expect(text).toContain('/Separation /All');
  const twice = await written([square(link), square(link)]);
  expect(twice.text.match(/\/Subtype \/Link/g)).toHaveLength(1);
  const plain = await written([square(link)], { pdfx: 'x4' });
  expect(plain.text).not.toContain('/Annot');
  expect(plain.text.match(/Untitled/g)).toHaveLength(2);
  expect((await written([square()], {}, [])).text).toContain('/Kids [] /Count 0');
});

test('what the oldest standard lacks is told once', async () => {
  const nodes = [square({ opacity: 0.5 }), disc(50, 50, 9, { fill: RED, opacity: 0.5 })];
  const { text, warnings } = await written(nodes, { pdfx: 'x1a', version: '1.3' });
  expect(warnings).toEqual(['Some transparency could not be flattened and prints opaque.']);
  expect(text).not.toMatch(/\/ca|\/SMask|\/Group/);
});

test('a file whose pages become pictures can be canceled between these', async () => {
  const options = { flatten: { balance: 0, ppi: 72 }, signal: AbortSignal.abort() };
  await expect(written([square({ opacity: 0.5 })], options)).rejects.toMatchObject({ name: 'AbortError' });
});

test('images above a resolution are brought down to another', () => {
  const options = { downsample: 'bicubic', ppi: 300, above: 450, compression: 'auto' } as const;
  const image = (scale: number) => ({
    width: 1000,
    height: 500,
    transform: [scale, 0, 0, scale, 0, 0] as const,
  });
  const size = (scale: number) =>
    downsampleSize({ ...image(scale), transform: [...image(scale).transform] }, options);
  expect([size(0.25), size(0.1)]).toEqual([null, { width: 417, height: 208 }]);
});

test('a line with a pattern has a state of its own beside a fill that is more transparent', async () => {
  pdfPaintWriters.pattern = painter => painter.w.add('<< /PatternType 1 >>');
  const fill = { ...RED, opacity: 0.5 };
  const { text } = await written([square({ fill, stroke: patternPaint('veil'), strokeWidth: 4 })]);
  const unfilled = { fill: null, overprintFill: true, opacity: 0.5 };
  const line = await written([square({ ...unfilled, stroke: patternPaint('veil') })]);
  pdfPaintWriters.pattern = undefined;
  expect(text).toMatch(/\nf\nQ\n.*\/Pattern CS/s);
  // Some viewers use the opacity of fills for strokes.
  expect(line.text).toContain('/ca 0.5 /CA 0.5');
  expect(line.text).not.toContain('/op true');
});

test('a pattern lets through what its artwork does', () => {
  const doc = drawing();
  const art = { roots: ['tile'], nodes: [{ ...square({ opacity: 0.5 }), id: 'tile' }] };
  doc.transact('Pattern', () => doc.updateRoot({ patterns: [{ ...PATTERN_DEFAULTS, id: 'veil', art }] }));
  const seen = [patternPaint('veil'), RED].map(fill => letsThrough({ doc, options: {} }, square({ fill })));
  expect(seen).toEqual([true, false]);
});
