import { readFile } from 'node:fs/promises';
import { describe, expect, test } from 'vitest';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import type { Node, PathNode } from '../../core/document/node';
import { cmapFiles } from '../../engines/pdf/fonts/named-cmaps';
import { textBytes } from '../../engines/pdf/objects/lexer';
import { dosEpsSections, epsDscInfo, isPostScript } from './eps-file';
import { importEps } from './import-eps';
import { readEpsiPreview } from './previews';

const HEAD = '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 10 10 110 60\n';

async function drawn(program: string, head = HEAD) {
  const tree = await importEps(textBytes(head + program), { families: ['Arial', 'Times New Roman'] });
  const { nodes, layers } = tree;
  return { ...tree, art: layers.flatMap(({ ids }) => ids.map(id => nodes.get(id)!)) };
}

const corners = (node: Node) => (node.type === 'path' ? node.anchors.map(({ x, y }) => [x, y]) : null);

describe('artwork', () => {
  test('lies where the page shows it; a fill and the stroke of its path are one object', async () => {
    const { art, artboard, layers } = await drawn(`
      10 10 moveto 30 10 lineto 30 30 lineto 10 10 lineto closepath
      gsave 1 0 0 setrgbcolor fill grestore 2 setlinewidth 0 0 1 setrgbcolor stroke
      0 setlinewidth 0 0 moveto 9 0 lineto stroke
      gsave 10 10 20 20 rectclip 0 0 100 100 rectfill grestore 0 setgray showpage`);
    expect(artboard).toEqual({ x: 0, y: 0, w: 100, h: 50 });
    expect(layers).toHaveLength(1);
    expect(art).toMatchObject([
      { fill: { color: '#ff0000' }, stroke: { color: '#0000ff' }, strokeWidth: 2, closed: true },
      { strokeWidth: 0.25 },
      { type: 'group', clip: true },
    ]);
    expect(corners(art[0])).toEqual([
      [0, 50],
      [20, 50],
      [20, 30],
    ]);
  });

  test('is closed by a fill, unless a stroke of the same path leaves it open', async () => {
    const line = '10 10 moveto 30 10 lineto 30 30 lineto 10 10 lineto';
    const both = 'gsave fill grestore stroke';
    const { art, nodes } = await drawn(
      `${line} fill ${line} ${both} ${line} 50 50 moveto 60 50 lineto ${both}`,
    );
    expect(art).toMatchObject([
      { closed: true, stroke: null },
      { closed: false, fill: {}, stroke: {} },
      { type: 'compound', fill: {}, stroke: {} },
    ]);
    const lines = [...art.slice(0, 2), ...art[2].children!.map(id => nodes.get(id)!)];
    expect(lines.map(node => [(node as PathNode).closed, corners(node)!.length])).toEqual([
      [true, 3],
      [false, 4],
      [false, 4],
      [false, 2],
    ]);
  });

  test('is as wide and where it should be, though programs round that to whole dots of a device', async () => {
    const { art } = await drawn(`
      /Width {0 exch dtransform dup abs 1 lt {pop 0} {round} ifelse idtransform setlinewidth pop} bind def
      0.5 Width 12.3 15.6 transform round exch round exch itransform moveto 50 0 rlineto stroke
      matrix defaultmatrix setmatrix 1.5 Width 10 10 moveto 20 20 lineto stroke`);
    expect(art).toMatchObject([{ strokeWidth: 0.5 }, { strokeWidth: 1.5 }]);
    expect(art.map(node => corners(node)![0].map(value => Number(value.toFixed(2))))).toEqual([
      [2.3, 44.4],
      [0, 50],
    ]);
  });

  test('fills the area of a line where the program asks for that', async () => {
    loadEngineFromDisk();
    const { art } = await drawn('4 setlinewidth 20 20 moveto 60 20 lineto strokepath fill showpage');
    const places = corners(art[0])!.map(([x, y]) => `${Math.round(x)} ${Math.round(y)}`);
    expect(places.sort()).toEqual(['10 38', '10 42', '50 38', '50 42']);
  });

  test('keeps its inks', async () => {
    const { art, spots, colorMode, nodes } = await drawn(`
      0 0 0 1 setcmykcolor 0 0 9 9 rectfill
      [/Separation (Gold) /DeviceCMYK {dup dup 0 exch 0.2 mul 3 -1 roll 0}] setcolorspace 0.5 setcolor 0 0 9 9 rectfill
      [/Separation /None /DeviceGray {}] setcolorspace 1 setcolor 0 0 9 9 rectfill
      0 setgray 0 0 9 9 rectfill
      gsave 0 0 50 50 rectclip << /ShadingType 2 /ColorSpace /DeviceCMYK /Coords [0 0 50 0] /Extend [true true]
        /Function << /FunctionType 2 /Domain [0 1] /C0 [1 0 0 0] /C1 [0 1 0 0] /N 1 >> >> shfill grestore`);
    expect(colorMode).toBe('CMYK');
    expect(spots).toMatchObject([{ name: 'Gold', spot: true, spotCmyk: { c: 0, m: 20, y: 100, k: 0 } }]);
    expect(art).toHaveLength(4);
    expect(art).toMatchObject([
      { fill: { mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 100 } } },
      { fill: { swatchId: spots![0].id, tint: 0.5 } },
      { fill: { cmyk: { k: 100 } } },
      { fill: { type: 'linear', stops: [{ cmyk: { c: 100 } }, { cmyk: { m: 100 } }] } },
    ]);
    expect(nodes.size).toBe(4);
  });

  test('overprints what the program says, be it type, a fill or its stroke', async () => {
    const { art } = await drawn(`
      0 0 0 1 setcmykcolor true setoverprint /Arial 9 selectfont 0 0 moveto (Over) show
      currentoverprint not setoverprint 0 0 moveto 9 0 lineto 9 9 lineto closepath
      gsave fill grestore true setoverprint stroke`);
    expect(art).toMatchObject([{ text: 'Over', overprintFill: true }, { overprintStroke: true }]);
    expect(art[1].overprintFill).toBeUndefined();
  });

  test('is translucent and blended where converters to PDF would have it so', async () => {
    const { art } = await drawn(`
      /Multiply .setblendmode 0.5 .setfillconstantalpha 0 0 9 9 rectfill
      /Compatible .setblendmode 0.25 .setopacityalpha 0 0 moveto 9 9 lineto stroke`);
    expect(art).toMatchObject([
      { blendMode: 'multiply', opacity: 0.5 },
      { blendMode: 'normal', opacity: 0.25 },
    ]);
  });

  test('keeps bilevel pictures on the plate of their ink', async () => {
    const { art, nodes, spots } = await drawn(`
      [/Separation (Gold) /DeviceCMYK {dup 0 exch 0.2 mul 3 -1 roll 0}] setcolorspace 20 20 scale
      8 1 true [8 0 0 1 0 0] {<aa>} imagemask
      << /ImageType 1 /Width 8 /Height 1 /BitsPerComponent 1 /ImageMatrix [8 0 0 1 0 0] /Decode [0 1]
         /DataSource <aa> >> image`);
    const stencil = { fill: { swatchId: spots![0].id }, opacityMask: expect.anything() };
    expect(art).toMatchObject([stencil, { type: 'group' }]);
    const parts = art[1].children!.map(id => nodes.get(id));
    expect(parts).toMatchObject([{ fill: { color: '#ffffff' } }, stencil]);
  });

  test('repeats tiles, and has the pictures that programs hand over in any way', async () => {
    const { art, patterns, assets } = await drawn(`
      << /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 5 5] /XStep 5 /YStep 5
         /PaintProc {pop 1 0 0 setrgbcolor 0 0 2 2 rectfill} >> matrix makepattern setpattern 0 0 50 50 rectfill
      10 10 translate 20 20 scale
      2 2 8 [2 0 0 -2 0 2] {<00ff>} image
      0 1 0 setrgbcolor 8 1 true [8 0 0 1 0 0] {<aa>} imagemask
      1 1 8 [1 0 0 1 0 0] <ff> <80> <00> true 3 colorimage
      [/Separation (Gold) /DeviceRGB {dup dup}] setcolorspace
      << /ImageType 1 /Width 2 /Height 1 /BitsPerComponent 8 /ImageMatrix [2 0 0 1 0 0] /Decode [0 1]
         /DataSource currentfile /ASCIIHexDecode filter >> image
      00ff> 0 0 1 1 rectfill`);
    expect(patterns).toHaveLength(1);
    expect(art.map(({ type }) => type)).toEqual(['path', 'image', 'image', 'image', 'image', 'path']);
    expect(art[0].fill).toMatchObject({ type: 'pattern', id: patterns![0].id });
    expect(art[1]).toMatchObject({ transform: [expect.anything(), 0, 0, expect.anything(), 0, 30] });
    expect(assets.size).toBe(4);
  });

  test('has what tiles repeat once, also where a pattern paints it that repeats something, too', async () => {
    const repeated = (copy: string) => `[/TQrepeat /BMC pdfmark ${copy} [/EMC pdfmark`;
    const tile = (side: number, steps: string) =>
      `<< /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 ${side} ${side}] /XStep ${side} /YStep ${side}
          /TQrepeat true /PaintProc {pop ${steps}} >> matrix makepattern setpattern`;
    const dots = `0 0 1 1 rectfill ${repeated('2 0 1 1 rectfill')}`;
    const square = `${tile(2, dots)} 0 0 6 6 rectfill 0 setgray 0 0 1 6 rectfill`;
    const { patterns } = await drawn(`${tile(5, `${square} ${repeated(square)}`)} 0 0 50 50 rectfill`);
    expect(patterns!.map(({ art }) => art.nodes.length)).toEqual([1, 2]);
  });

  test('has the colors of pictures whose channels come row by row from the same file', async () => {
    const picture = async (source: string) => {
      const { assets } = await drawn(`/row 2 string def 2 2 8 [2 0 0 2 0 0] ${source}`);
      return [...assets.values()].map(({ data }) => data);
    };
    const channel = '{currentfile row readhexstring pop}';
    expect(await picture(`${channel} dup dup true 3 colorimage\nff00 8040 0102 00ff 4080 0304`)).toEqual(
      await picture('{<ff8001 004002 004003 ff8004>} false 3 colorimage'),
    );
  });

  test('may be in forms', async () => {
    const { art } = await drawn(
      '<< /FormType 1 /BBox [0 0 5 5] /Matrix [2 0 0 2 10 10] /PaintProc {pop 0 0 5 5 rectfill} >> execform',
    );
    expect(art.map(corners)).toEqual([
      [
        [0, 50],
        [10, 50],
        [10, 40],
        [0, 40],
      ],
    ]);
  });

  test('is what the first page shows', async () => {
    const { art, warnings } = await drawn('0 0 9 9 rectfill showpage 0 0 9 9 rectfill showpage foo');
    expect(art).toHaveLength(1);
    expect(warnings).toEqual(['Page 1 of 2 was imported.']);
    const counted = await drawn('0 0 9 9 rectfill showpage foo', `${HEAD}%%Pages: 8 1\n`);
    expect(counted.warnings).toEqual(['Page 1 of 8 was imported.']);
  });
});

describe('text', () => {
  const first = async (program: string) => (await drawn(program)).art[0];

  test('is type with the size, place and letters of the file', async () => {
    const { art, warnings } = await drawn(
      '/Times-Bold findfont 24 scalefont setfont 20 20 moveto 0 0 1 setrgbcolor (Hello) show',
    );
    expect(art).toMatchObject([
      {
        type: 'text',
        text: 'Hello',
        fill: { color: '#0000ff' },
        transform: [1, 0, 0, 1, 10, 40],
        char: { fontFamily: 'Times New Roman', fontWeight: 700, fontSize: 24 },
      },
    ]);
    expect(warnings).toEqual([
      'Fonts that are not available were substituted: Times (using Times New Roman).',
    ]);
    expect(await first('/Helvetica 10 selectfont 0 0 moveto 10 0 (abc) ashow')).toMatchObject({
      char: { tracking: 1000 },
    });
  });

  test('goes through the encoding of its font, whatever the units of that are', async () => {
    const font = `/F << /FontType 1 /FontName /Arial /FontMatrix [1 0 0 1 0 0]
      /Encoding [256 {/.notdef} repeat] dup 65 /one put dup 66 /fi put >> definefont 12 scalefont setfont`;
    expect(await first(`${font} 0 0 moveto (AB) show`)).toMatchObject({
      text: '1fi',
      char: { fontSize: 12 },
    });
    expect(await first('/Arial 9 selectfont 0 0 moveto /two glyphshow')).toMatchObject({ text: '2' });
  });

  test('in fonts of the far East is read in the order of codes that they name', async () => {
    cmapFiles.read = name => readFile(`node_modules/pdfjs-dist/cmaps/${name}.bcmap`);
    expect(
      await first('/Ryumin-Light-90ms-RKSJ-H 20 selectfont 0 0 moveto <93fa967b2041> show'),
    ).toMatchObject({
      text: '日本 A',
      char: { fontSize: 20 },
    });
    expect(await first('/STSong-Light-GB-EUC-V 20 selectfont 0 0 moveto <d6d0b9fa> show')).toMatchObject({
      text: '中国',
      vertical: true,
    });
  });

  test('that is only measured leaves nothing behind', async () => {
    const { art } = await drawn(`/Helvetica 10 selectfont 0 0 moveto (60) true charpath pathbbox newpath
      4 2 roll pop pop moveto (x) show 0 0 moveto (yes) false charpath fill`);
    expect(art).toMatchObject([{ text: 'x' }, { text: 'yes', fill: { type: 'solid' } }]);
    const [, , , , x, y] = (art[0] as Node & { transform: number[] }).transform;
    expect([x + 10, 60 - y]).toEqual([expect.closeTo(11.12), expect.closeTo(7.2)]);
  });

  test('without letters that anybody knows is drawn', async () => {
    const drawing = await first(`/F << /FontType 3 /FontMatrix [.1 0 0 .1 0 0] /FontBBox [0 0 9 9]
      /Encoding [256 {/.notdef} repeat] dup 65 /g1 put
      /BuildChar {pop pop 10 0 0 0 9 9 setcachedevice 1 0 0 setrgbcolor 0 0 9 9 rectfill} >> definefont
      10 scalefont setfont 20 20 moveto 0 1 0 setrgbcolor (AA) show`);
    expect(drawing).toMatchObject({ type: 'group' });
    expect(drawing.children).toHaveLength(2);
  });

  test('in a font of formulas, or one without a name, is drawn as its procedures do', async () => {
    const shown = (font: string) =>
      first(`/${font} << /FontType 3 /FontName /${font} /FontMatrix [.001 0 0 .001 0 0] /FontBBox [0 0 900 900]
        /Encoding [256 {/.notdef} repeat] dup 65 /R put
        /BuildChar {pop pop 1000 0 0 0 900 900 setcachedevice 0 0 900 900 rectfill} >> definefont
        10 scalefont setfont 20 20 moveto (A) show`);
    expect(await shown('Roman')).toMatchObject({ type: 'text', text: 'R' });
    for (const font of ['T3_35_0', 'MSBM10', 'ABCDEF+CMMI12'])
      expect(await shown(font)).toMatchObject({ type: 'group', name: 'R' });
  });
});

describe('files', () => {
  test('say what they are and how large', () => {
    expect(isPostScript(textBytes(`${' '.repeat(64)}%!`))).toBe(true);
    expect(isPostScript(textBytes(`${' '.repeat(65)}%!`))).toBe(false);
    for (const length of [10, 70_000]) {
      const late = textBytes(
        `%!\n%%BoundingBox: (atend)\n${' '.repeat(length)}\n%%BoundingBox: 0 0 100 50\n`,
      );
      expect(epsDscInfo(late).bbox).toEqual({ x: 0, y: 0, w: 100, h: 50 });
    }
    expect(epsDscInfo(textBytes('%!\n%%BoundingBox: 10 10 10 20\n')).bbox).toBeNull();
    const placed = '%%BeginDocument: a\n%%HiResBoundingBox: 0 0 5 5\n%%Pages: 3\n%%EndDocument\n';
    const around = textBytes(`%!\n%%BoundingBox: 0 0 100 50\n${placed}%%Trailer\n`);
    expect(epsDscInfo(around)).toEqual({ bbox: { x: 0, y: 0, w: 100, h: 50 }, pages: 0 });
  });

  test('that fail show their preview, else what there is, else why', async () => {
    const preview = '%%BeginPreview: 2 1 1 1\n% 80\n%%EndPreview\n';
    const shown = await drawn('0 0 9 9 rectfill foo', HEAD + preview);
    expect(shown.art).toMatchObject([
      { type: 'image', name: 'Preview', width: 2, transform: [50, 0, 0, 50, 0, 0] },
    ]);
    expect(shown.warnings[0]).toContain('editable artwork (undefined in foo).');
    const part = await drawn('0 0 9 9 rectfill foo');
    expect(part.warnings[0]).toBe(
      'Part of this file could not be converted (undefined in foo); the artwork may be incomplete.',
    );
    await expect(importEps(textBytes('%!'))).rejects.toThrow(
      'The PostScript in this file could not be converted, and the file has no preview image.',
    );
  });

  test('show their first page that isn’t blank', async () => {
    const { art, warnings } = await drawn('showpage 0 0 9 9 rectfill showpage 0 0 5 5 rectfill showpage');
    expect(art).toHaveLength(1);
    expect(warnings).toEqual(['Page 2 of 3 was imported.']);
  });

  test('can’t ask for pictures of any size', () => {
    const huge = '%%BeginPreview: 9999999 9999999 1 1\n% 80\n%%EndPreview\n';
    expect(readEpsiPreview(textBytes(huge))).toBeNull();
    expect(dosEpsSections(textBytes(`\xc5\xd0\xd3\xc6${'\xff'.repeat(40)}`)).ps).toHaveLength(0);
  });
});
