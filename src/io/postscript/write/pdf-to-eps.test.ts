import { describe, expect, test } from 'vitest';
import { box, disc, solid } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import type { Node } from '../../../core/document/node';
import { textBytes } from '../../../engines/pdf/objects/lexer';
import { ascii85Decode } from '../../../engines/pdf/objects/stream-filters';
import { pdfFile, pdfStream } from '../../pdf/read/test-file';
import type { PdfWriterOptions } from '../../pdf/write/pdf-writer-options';
import { writePdfDocument } from '../../pdf/write/write-pdf-document';
import { importEps } from '../import-eps';
import { dosEpsWithPreview, pdfToEps } from './pdf-to-eps';
import { ascii85Encode, psNameLiteral, psNumber, psStringLiteral } from './ps-syntax';

const PAGE = { x: 0, y: 0, w: 100, h: 50 };
const INK = { type: 'solid', color: '#ff6600', swatchId: 'ink', tint: 0.5 } as const;
const PRESS: PdfWriterOptions = {
  colorSpace: 'cmyk',
  plainBlack: true,
  spots: new Map([['ink', { name: 'Signal Orange', color: '#ff6600', cmyk: { c: 0, m: 60, y: 100, k: 0 } }]]),
};

/** Writes artwork to an EPS file and opens that file again. */
async function exported(nodes: Node[], options: PdfWriterOptions = {}, level = 3) {
  const pdf = await writePdfDocument(drawing(...nodes), [PAGE], { compress: false, ...options });
  const colorMode = options.colorSpace;
  const { text, warnings } = await pdfToEps(pdf.bytes, { level, colorMode, title: 'A (small)\nfile' });
  const tree = await importEps(textBytes(text));
  const art = tree.layers.flatMap(({ ids }) => ids.map(id => tree.nodes.get(id)!));
  return { ...tree, text, lost: warnings, art };
}

test('shapes, their colors and the comments are as other programs want them', async () => {
  const { text, art, artboard } = await exported([
    box(10, 10, 20, 20, { fill: solid('#ff0000'), stroke: solid('#000000'), strokeWidth: 2 }),
    box(50, 10, 20, 20, { stroke: solid('#000000'), strokeWidth: 0.06 }),
  ]);
  expect(text).toMatch(/^%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 100 50\n/);
  expect(text).toContain('%%Title: (A  small  file)');
  expect(text).toContain('gsave 1 0 0 rgb fill grestore 0 gr stroke');
  expect(artboard).toEqual(PAGE);
  expect(art).toMatchObject([
    { fill: { color: '#ff0000' }, stroke: { color: '#000000' }, strokeWidth: 2, closed: true },
    { strokeWidth: 0.06 },
  ]);
});

test('black stays black ink, and inks keep their plates', async () => {
  const gradient = {
    type: 'linear',
    angle: 0,
    stops: [INK, { ...INK, tint: 1 }].map((s, offset) => ({ ...s, offset })),
  };
  const { text, art, spots, colorMode } = await exported(
    [
      box(0, 0, 20, 20, { fill: solid('#000000') }),
      disc(50, 20, 10, { fill: INK }),
      box(70, 0, 20, 20, { fill: gradient as never }),
    ],
    PRESS,
  );
  expect(text).toContain('0 0 0 1 cmyk fill');
  expect(text).toContain('[/Separation (Signal Orange) cvn /DeviceCMYK {');
  expect(colorMode).toBe('CMYK');
  expect(spots).toMatchObject([{ name: 'Signal Orange', spotCmyk: { c: 0, m: 60, y: 100, k: 0 } }]);
  expect(art).toMatchObject([
    { fill: { cmyk: { c: 0, m: 0, y: 0, k: 100 } } },
    { fill: { swatchId: spots![0].id, tint: 0.5 } },
    { fill: { type: 'linear', stops: [{ swatchId: spots![0].id }, { swatchId: spots![0].id }] } },
  ]);
});

test('what overprints names only its own inks, since all others of a space are knocked out', async () => {
  const black = { fill: solid('#000000'), overprintFill: true };
  const red = { type: 'solid', color: '#ff0000', cmyk: { c: 0, m: 90, y: 80, k: 0 } } as const;
  const nodes = [
    box(0, 0, 20, 20, black),
    box(30, 0, 20, 20, { fill: red, overprintFill: true }),
    box(60, 0, 20, 20, { ...black, fill: INK, stroke: solid('#000000'), strokeWidth: 2 }),
    box(0, 0, 60, 20, { ...black, fill: solid('#ffffff') }),
  ];
  const { text, art, spots } = await exported(nodes, PRESS);
  const [, space] = /\/(\w+) \[\/Separation \/Black \/DeviceCMYK \{0 0 0 4 -1 roll\}\] def/.exec(text)!;
  expect(text).toContain(`true setoverprint 1 ${space} sc fill`);
  expect(text).toContain('[/DeviceN [/Magenta /Yellow] /DeviceCMYK {0 3 -1 roll 3 -1 roll 0}]');
  expect(text).toMatch(/true setoverprint 0\.5 \w+ sc fill\n[\s\S]*\nfalse setoverprint 0 0 0 1 cmyk stroke/);
  expect(spots).toHaveLength(1);
  const stops = [0, 1].map(offset => ({ ...INK, offset }));
  const fill = { type: 'linear', angle: 0, stops } as const;
  const lined = { ...black, fill, stroke: solid('#000000'), overprintFill: false, overprintStroke: true };
  for (const level of [2, 3])
    expect((await exported([box(0, 0, 20, 20, lined)], PRESS, level)).text).toMatch(
      /false setoverprint [\s\S]*true setoverprint 1 \w+ sc stroke/,
    );
  // White has no ink and leaves everything beneath it.
  expect(art).toMatchObject([
    { fill: { cmyk: { c: 0, m: 0, y: 0, k: 100 } } },
    { fill: { cmyk: red.cmyk } },
    { stroke: { cmyk: { k: 100 } } },
  ]);
});

test('old devices get mixed inks as what they look like', async () => {
  const stops = [
    { ...INK, tint: 1, offset: 0 },
    { type: 'solid', color: '#000000', offset: 1 },
  ];
  const art = [box(0, 0, 100, 50, { fill: { type: 'linear', angle: 0, stops } as never })];
  const { text, lost, nodes, warnings } = await exported(art, PRESS, 2);
  expect(text).not.toContain('DeviceN');
  expect(lost).toEqual([expect.stringContaining('cannot mix spot inks')]);
  expect(warnings).toEqual([]);
  const inks = Array.from(nodes.values(), ({ fill }) => (fill as { cmyk?: unknown } | null)?.cmyk).filter(
    Boolean,
  );
  expect(inks[0]).toEqual({ c: 0, m: 60, y: 100, k: 0 });
  expect(inks.at(-1)).toEqual({ c: 0, m: 0, y: 0, k: 100 });
});

/** Returns a point on the border of a square. Each side has three steps. */
function along(side: number, step: number): [number, number] {
  const at = Math.round((0xffff * step) / 3);
  return (
    [
      [0, at],
      [at, 0xffff],
      [0xffff, 0xffff - at],
      [0xffff - at, 0],
    ] as const
  )[side] as [number, number];
}

describe('what pages hold', () => {
  const converted = (content: string, options: Parameters<typeof pdfFile>[1] = {}, level = 3) =>
    pdfToEps(pdfFile(content, options), { level });

  test('is translated with its rules', async () => {
    const { text } = await converted('0 0 9 9 re W* 1 0 0 rg 0 g B 0 0 m 9 9 l W n 5 5 m n');
    expect(text).toContain('gsave gsave 0 gr fill grestore 0 gr stroke grestore eoclip newpath');
    expect(text).toContain('clip newpath\n5 5 m\nnewpath');
  });

  test('finds its patterns in the space of the form that it is in', async () => {
    const shading =
      '<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 10 0] /Function 11 0 R /Extend [true true] >>';
    const objects = {
      10: pdfStream(
        `/Subtype /Form /BBox [0 0 50 50] /Matrix [2 0 0 2 10 0] /Resources << /Pattern << /P 12 0 R >> >>`,
        '/Pattern CS /P SCN 0 5 m 10 5 l S',
      ),
      11: '<< /FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0 1] /N 1 >>',
      12: `<< /PatternType 2 /Shading ${shading} >>`,
    };
    const options = { resources: '/XObject << /F 10 0 R >>', objects };
    const { layers, nodes } = await importEps(textBytes((await converted('/F Do', options)).text));
    const { stroke } = nodes.get(layers[0].ids[0]) as { stroke: unknown };
    expect(stroke).toMatchObject({ type: 'linear', stops: [{ color: '#ff0000' }, { color: '#0000ff' }] });
    const old = await converted('/F Do', options, 2);
    expect(old.text).toContain('gsave strokepath clip newpath');
    expect(old.warnings).toEqual([]);
  });

  test('has the data of its meshes and of functions that are tables', async () => {
    const point = (x: number, y: number) => [x, y].flatMap(value => [value >> 8, value & 255]);
    const outline = [0, 1, 2, 3].flatMap(i => [0, 1, 2].map(step => [i, step]));
    const patch = [
      0,
      ...outline.flatMap(([i, step]) => point(...along(i, step))),
      ...['#f00', '#0f0', '#00f', '#fff'].flatMap(color =>
        [...color.slice(1)].map(digit => 17 * parseInt(digit, 16)),
      ),
    ];
    const mesh = (patches: number) =>
      pdfStream(
        '/ShadingType 6 /ColorSpace /DeviceRGB /BitsPerCoordinate 16 /BitsPerComponent 8 /BitsPerFlag 8 /Decode [0 40 0 40 0 1 0 1 0 1]',
        String.fromCharCode(...Array.from({ length: patches }, () => patch).flat()),
      );
    const table = pdfStream(
      '/FunctionType 0 /Domain [0 1] /Range [0 1 0 1 0 1] /Size [2] /BitsPerSample 8',
      '\xff\0\0\0\0\xff',
    );
    const blend = '<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 40 0] /Function 12 0 R >>';
    const objects = { 10: mesh(1), 11: mesh(1000), 12: table, 13: blend };
    const resources = '/Shading << /Mesh 10 0 R /Long 11 0 R /Blend 13 0 R >>';
    const opened = async (name: string) => {
      const { text } = await converted(`0 0 40 40 re W n /${name} sh`, { objects, resources });
      return [...(await importEps(textBytes(text))).nodes.values()];
    };
    const corners = ['#ff0000', '#00ff00', '#ffffff', '#0000ff'].map(c => ({ c }));
    expect(await opened('Mesh')).toMatchObject([{ type: 'mesh', points: corners }]);
    // More data than fit into a string of the program.
    expect((await opened('Long')).filter(({ type }) => (type as string) === 'mesh')).toHaveLength(1000);
    const [{ fill }] = await opened('Blend');
    expect(fill).toMatchObject({ type: 'linear' });
  });

  test('keeps its letters, also those beyond ASCII', async () => {
    const font =
      '/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >> >>';
    const { text } = await converted('BT /F 10 Tf 1 Tc 5 5 Td (Gr\\366\\337e) Tj 3 Tr (unseen) Tj ET', {
      resources: font,
    });
    const { layers, nodes } = await importEps(textBytes(text), { families: ['Arial'] });
    expect(layers.flatMap(({ ids }) => ids.map(id => nodes.get(id)))).toMatchObject([
      { text: 'Größe', char: { fontSize: 10, tracking: 100 } },
    ]);
  });

  test('has the data of a picture once, however often it is drawn', async () => {
    const gray = '/Subtype /Image /BitsPerComponent 8 /ColorSpace /DeviceGray';
    // More data than fit into a string of the program.
    const mask = '\xff'.repeat(490_000) + '\0'.repeat(110_000);
    const objects = {
      10: pdfStream(`${gray} /Width 2 /Height 1 /SMask 11 0 R`, '\x40\x80'),
      11: pdfStream(`${gray} /Width 1000 /Height 600`, mask),
    };
    const options = { resources: '/XObject << /I 10 0 R >>', objects };
    const [once, again] = [await converted('/I Do', options), await converted('/I Do /I Do', options)];
    expect(again.text.split(ascii85Encode(Uint8Array.of(0x40, 0x80)))).toHaveLength(2);
    const pictures = async (text: string) => [...(await importEps(textBytes(text))).assets.values()];
    const [{ data }] = await pictures(once.text);
    expect((await pictures(again.text)).map(picture => picture.data === data)).toEqual([true, true]);
  });

  test('tells what can’t be kept', async () => {
    const picture = (entries: string, data: string) =>
      pdfStream(`/Subtype /Image /Width 2 /Height 1 /BitsPerComponent 8 ${entries}`, data);
    const objects = {
      10: picture('/ColorSpace /DeviceGray /SMask 11 0 R', '\x40\x80'),
      11: picture('/ColorSpace /DeviceGray', '\xff\0'),
      12: picture('/ColorSpace /DeviceGray /Filter /JPXDecode', 'nothing'),
    };
    const resources = '/ExtGState << /G << /ca 0.5 >> >> /XObject << /I 10 0 R /J 12 0 R >>';
    const options = { resources, objects };
    expect((await converted('/G gs /I Do /J Do', options)).warnings).toEqual([
      'PostScript has no transparency: opacity and blending modes were not kept.',
      'Some pictures could not be converted and were left out.',
    ]);
    const { text, warnings } = await converted('/I Do', options, 2);
    expect(warnings).toEqual(['Image transparency was flattened on white.']);
    expect(text).toContain(ascii85Encode(Uint8Array.of(0x40, 0xff)));
  });
});

test('numbers, strings and bytes are written so that any device reads them', async () => {
  expect([612, 1 / 3, -0.00001, 2.5, Number.NaN].map(value => psNumber(value))).toEqual([
    '612',
    '0.3333',
    '0',
    '2.5',
    '0',
  ]);
  expect(psStringLiteral('a(b)\\\n\xe4')).toBe('(a\\(b\\)\\\\\\012\\344)');
  expect([psNameLiteral('Gold'), psNameLiteral('Old Gold')]).toEqual(['/Gold', '(Old Gold) cvn']);
  expect(ascii85Encode(new Uint8Array(4))).toBe('z~>');
  expect(ascii85Encode(new Uint8Array())).toBe('~>');
  const bytes = Uint8Array.from({ length: 999 }, (_, i) => (i * 37) & 255);
  expect(ascii85Decode(textBytes(ascii85Encode(bytes)))).toEqual(bytes);
  const blob = new Blob(dosEpsWithPreview('x'.repeat(1000), new Uint8Array(2000)));
  const file = new DataView(await blob.arrayBuffer());
  expect(file.byteLength).toBe(3030);
  expect([4, 8, 12, 16, 20, 24].map(at => file.getUint32(at, true))).toEqual([30, 1000, 0, 0, 1030, 2000]);
});
