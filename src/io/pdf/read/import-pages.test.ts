import { deflateSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import type { Document } from '../../../core/document/document';
import type { Node } from '../../../core/document/node';
import { profileBytes } from '../../../engines/color/profiles/profile-registry';
import { byteText, textBytes } from '../../../engines/pdf/objects/lexer';
import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import { PdfRef, type PdfStream } from '../../../engines/pdf/objects/values';
import { PAPER_TAG } from '../text-marks';
import { importPdfPage, importPdfPages } from './import-pages';
import { pageMatrix } from './page-matrix';
import { pdfFile, pdfStream } from './test-file';

const TOO_MUCH = 'The page has too much content; part of it was not imported.';

/** Returns the top-level nodes of all layers. */
function artwork(doc: Document): Node[] {
  return doc.layers.flatMap(layer => (layer.children ?? []).map(id => doc.get(id)!));
}

async function drawn(content: string, options?: Parameters<typeof pdfFile>[1]) {
  const doc = await importPdfPages(pdfFile(content, options));
  return { doc, nodes: artwork(doc), warnings: doc.importWarnings!.slice(1) };
}

const points = (node: Node) => (node.type === 'path' ? node.anchors.map(({ x, y }) => [x, y]) : null);

test('artwork blends as on its page, where no paper lies beneath', async () => {
  const layer = async (mode: string, content = '') => {
    const resources = `/ExtGState << /G << /BM /${mode} >> >>`;
    const { doc } = await drawn(`${content} /G gs 0 0 9 9 re f`, { resources });
    return doc.layers[0];
  };
  expect(await layer('Screen')).toMatchObject({ isolate: true });
  expect(await layer('Multiply')).not.toHaveProperty('isolate');
  expect(await layer('Screen', `/${PAPER_TAG} BMC 0 0 200 100 re f EMC`)).not.toHaveProperty('isolate');
});

test('what a file says about itself is in File Info', async () => {
  const record = '/Title (Annual report) /Author (Ann Lee; Bob) /Subject (Figures) /Keywords (port, ships)';
  const file = byteText(pdfFile('0 0 9 9 re f')).replace('/Root', `/Info << ${record} >> /Root`);
  const info = (name: string) =>
    importPdfPages(textBytes(file), { name }).then(({ root }) => (root as { info?: object }).info);
  const others = { author: ['Ann Lee', 'Bob'], description: 'Figures', keywords: ['port', 'ships'] };
  expect(await info('2026')).toEqual({ title: 'Annual report', ...others });
  expect(await info('Annual report')).toEqual(others);
});

describe('paths', () => {
  test('lie where the page shows them, with what is set for their lines', async () => {
    const { nodes } = await drawn(`
      q 2 0 0 2 10 10 cm 3 w [3 1] 1 d 1 J 0 0 m 5 5 l S Q Q
      1 0 0 rg 10 10 m 20 10 l 20 20 l 10 10 l h f
      0 w 0 0 m 9 0 l S 1 J 0 0 m 0 0 l S
      0 0 10 10 re W n 5 5 50 50 re f`);
    expect(nodes).toMatchObject([
      {
        stroke: { color: '#000000' },
        fill: null,
        strokeWidth: 6,
        dash: [6, 2],
        dashOffset: 2,
        strokeCap: 'round',
      },
      { fill: { color: '#ff0000' }, stroke: null, closed: true },
      { strokeWidth: 0.25 },
      { strokeCap: 'round' },
      { type: 'group', clip: true },
    ]);
    expect(nodes.slice(0, 2).map(points)).toEqual([
      [
        [10, 90],
        [20, 80],
      ],
      [
        [10, 90],
        [20, 90],
        [20, 80],
      ],
    ]);
    // A dot has a tiny length, so that it is drawn.
    expect(points(nodes[3])![1][0]).toBeCloseTo(0.01);
  });

  test('are closed where they are only filled, also without being told so', async () => {
    const shape = '10 10 m 20 10 l 20 20 l 10 10 l';
    const drop = '10 10 m 40 60 -20 60 10 10 c';
    const { nodes } = await drawn(`${shape} f ${shape} B ${drop} f 1 J ${drop} h S`);
    expect(nodes).toMatchObject([{ closed: true }, { closed: false }, { closed: true }, { closed: true }]);
    expect(nodes.map(node => points(node)!.length)).toEqual([3, 4, 2, 2]);
    // Round caps don't make a dot of it.
    expect(points(nodes[3])).toEqual(points(nodes[2]));
  });

  test('keep their holes, inks and how they mix with others', async () => {
    const star = '50 90 m 70 30 l 20 70 l 80 70 l 30 30 l h';
    const gold = '[/Separation /Gold /DeviceCMYK << /FunctionType 2 /C0 [0 0 0 0] /C1 [0 .2 1 0] >>]';
    const { doc, nodes } = await drawn(
      `${star} f* 0 0 0 1 k /Over gs 0 0 9 9 re f /Gold cs .5 scn 0 0 9 9 re f .5 g 0 0 9 9 re f`,
      {
        resources: `/ColorSpace << /Gold ${gold} >> /ExtGState << /Over << /OP true /BM /Multiply /ca .5 >> >>`,
      },
    );
    const swatch = doc.root.swatches.find(({ name }) => name === 'Gold')!;
    expect(doc.root).toMatchObject({ colorMode: 'CMYK', spotColors: { definition: 'cmyk' } });
    expect(swatch.paint).toMatchObject({ cmyk: { c: 0, m: 20, y: 100, k: 0 } });
    expect(nodes).toMatchObject([
      { type: 'compound', fillRule: 'evenodd' },
      { fill: { cmyk: { k: 100 } }, opacity: 0.5, overprintFill: true, blendMode: 'multiply' },
      { fill: { swatchId: swatch.id, tint: 0.5, cmyk: { c: 0, m: 10, y: 50, k: 0 } } },
      // Gray becomes pure black ink.
      { fill: { cmyk: { c: 0, m: 0, y: 0, k: 50 } } },
    ]);
  });
});

test('objects are as transparent as a whole, unless their fill and stroke differ', async () => {
  const { nodes } = await drawn(
    '/Half gs 0 0 9 9 re f 0 0 9 9 re S 0 0 9 9 re B BT /F 9 Tf (a) Tj ET /Less gs 0 0 9 9 re B',
    {
      resources: `/ExtGState << /Half << /ca .5 /CA .5 >> /Less << /CA .2 >> >>
        /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>`,
    },
  );
  expect(nodes.map(({ opacity }) => opacity)).toEqual([0.5, 0.5, 0.5, 0.5, 1]);
  expect(nodes[2].stroke).not.toHaveProperty('opacity');
  expect(nodes[4]).toMatchObject({ fill: { opacity: 0.5 }, stroke: { opacity: 0.2 } });
});

describe('forms, patterns and masks', () => {
  const form = (entries: string, content: string) =>
    pdfStream(`/Subtype /Form /BBox [0 0 200 100] ${entries}`, content);

  test('a transparent group says once how it is seen, and nothing draws itself', async () => {
    const { nodes } = await drawn('/G gs /Fx Do', {
      resources: '/ExtGState << /G << /ca .5 >> >> /XObject << /Fx 10 0 R >>',
      objects: {
        10: form('/Group << /S /Transparency /I true >>', '0 0 9 9 re f 9 9 9 9 re f /Fx Do'),
      },
    });
    expect(nodes).toMatchObject([{ type: 'group', opacity: 0.5, isolate: true, children: { length: 2 } }]);
  });

  test('a tile is made once for each color, and one that is painted with itself ends', async () => {
    const cell = (type: number, content: string) =>
      pdfStream(
        `/PatternType 1 /PaintType ${type} /BBox [0 0 5 5] /XStep 10 /YStep 10 /Resources << /Pattern << /P 11 0 R >> >>`,
        content,
      );
    const { doc, nodes } = await drawn(
      `/Cs cs 1 0 0 /U scn 0 0 9 9 re f 0 0 9 9 re f 0 1 0 /U scn 0 0 9 9 re f
       /Pattern cs /P scn 0 0 9 9 re f`,
      {
        resources: '/ColorSpace << /Cs [/Pattern /DeviceRGB] >> /Pattern << /U 10 0 R /P 11 0 R >>',
        objects: {
          10: cell(2, '0 0 3 3 re f'),
          11: cell(1, '/Pattern cs /P scn 0 0 5 5 re f 1 0 0 rg 0 0 2 2 re f'),
        },
      },
    );
    const used = nodes.map(({ fill }) => (fill?.type === 'pattern' ? fill.id : null));
    expect(new Set(used).size).toBe(3);
    expect(used[0]).toBe(used[1]);
    const tile = doc.root.patterns!.find(({ id }) => id === used[2])!;
    expect(tile.art.nodes).toMatchObject([{ fill: { color: '#00ff00' } }]);
  });

  test('masks hide what they leave out', async () => {
    const masks = ['Alpha', 'Luminosity'].map(
      (kind, i) => `/M${i} << /SMask << /S /${kind} /G ${10 + i} 0 R >> >>`,
    );
    const { nodes } = await drawn('/M0 gs 0 0 9 9 re f /M1 gs 0 0 9 9 re f /Off gs 0 0 9 9 re f', {
      resources: `/ExtGState << ${masks.join(' ')} /Half << /ca .5 >> /Off << /SMask /None >> >>`,
      objects: {
        10: form('/Resources << /ExtGState << /H << /ca .5 >> >> >>', '/H gs 1 0 0 rg 0 0 5 5 re f'),
        11: form('', ''),
      },
    });
    const [alpha, empty, plain] = nodes;
    expect(alpha.opacityMask).toMatchObject({ clip: true, invert: false });
    expect(alpha.opacityMask!.art.nodes).toMatchObject([{ fill: { color: '#ffffff' }, opacity: 0.5 }]);
    expect(empty).toMatchObject({ type: 'group', clip: true });
    expect(plain.opacityMask).toBeUndefined();
  });
});

test('the ground of a mask is as light as its inks make it', async () => {
  const mask = (name: string, ground: string) =>
    `/${name} << /SMask << /S /Luminosity /G 10 0 R /BC [${ground}] >> >>`;
  const { nodes } = await drawn('/Dark gs 0 0 9 9 re f /Light gs 20 20 9 9 re f', {
    resources: `/ExtGState << ${mask('Dark', '0 0 0 1')} ${mask('Light', '0 0 0 0')} >>`,
    objects: {
      10: pdfStream('/Subtype /Form /Group << /S /Transparency /CS /DeviceCMYK >>', '0 0 0 0 k 0 0 5 5 re f'),
    },
  });
  expect(nodes.map(({ opacityMask }) => opacityMask?.clip)).toEqual([true, false]);
});

describe('pictures', () => {
  test('a stencil in two colors is two pictures, one that is drawn again the same', async () => {
    const { doc, nodes } = await drawn(
      `50 0 0 50 10 10 cm /I Do 1 0 0 rg /I Do /I Do
       BI /W 2 /H 1 /CS /G /BPC 8 /F /AHx ID\r\n00FF> EI
       BI /W 1 /H 1 /IM true ID \0 EI`,
      {
        resources: '/XObject << /I 10 0 R >>',
        objects: {
          10: pdfStream('/Subtype /Image /Width 2 /Height 1 /ImageMask true /Interpolate true', '\x40'),
        },
      },
    );
    const assets = nodes.map(node => (node.type === 'image' ? node.asset : node.type));
    expect(assets[0]).not.toBe(assets[1]);
    expect(assets[1]).toBe(assets[2]);
    expect(doc.assets.size).toBe(3);
    expect(nodes[0]).toMatchObject({ width: 2, transform: [25, 0, 0, 50, 10, 40] });
    // A picture with a single pixel becomes a path.
    expect(nodes.slice(3)).toMatchObject([{ width: 2, height: 1 }, { type: 'path' }]);
  });
});

test('grays are black ink in files for a press, and light in their masks', async () => {
  const { doc, nodes } = await drawn('0.2 g 0 0 9 9 re f /M gs 0 1 0 0 k 0 0 9 9 re f', {
    resources: '/ExtGState << /M << /SMask << /S /Luminosity /G 10 0 R >> >> >>',
    objects: { 10: pdfStream('/Subtype /Form', '0.2 g 0 0 5 5 re f') },
  });
  expect(doc.root.colorMode).toBe('CMYK');
  expect(nodes[0].fill).toMatchObject({ cmyk: { c: 0, m: 0, y: 0, k: 80 } });
  expect(nodes[1].opacityMask!.art.nodes[0].fill).toEqual({ type: 'solid', color: '#333333' });
});

test('files for a press open in its inks, unless all of them is mixed of light', async () => {
  const press = byteText(profileBytes('newsprint')!);
  const modeOf = async (content: string) => {
    const { doc } = await drawn(content, {
      catalog: '/OutputIntents [<< /DestOutputProfile 10 0 R >>]',
      objects: { 10: pdfStream('/N 4', press) },
    });
    return doc.root.colorMode;
  };
  expect(await modeOf('1 0 0 rg 0 0 9 9 re f')).toBe('RGB');
  expect(await modeOf('1 0 0 rg 0 0 9 9 re f 0 g 0 0 9 9 re f')).toBe('CMYK');
  expect(await modeOf('1 0 0 rg 0 0 9 9 re f 0 1 0 0 k 0 0 9 9 re f')).toBe('CMYK');
});

test('a stamp in inks makes no press file of a page for screens', async () => {
  const modeOf = async (content: string) => (await drawn(content)).doc.root.colorMode;
  const [light, ink] = ['0 1 0 rg 0 0 9 9 re f ', '0 1 0 0 k 0 0 9 9 re f '];
  expect(await modeOf(light + light + ink)).toBe('RGB');
  expect(await modeOf(light + ink + ink)).toBe('CMYK');
});

test('layers keep their names and what is switched off, and paper is none', async () => {
  const { doc } = await drawn(
    '/TQpaper BMC 1 1 1 rg 0 0 200 100 re f EMC /OC /A BDC 0 0 9 9 re f EMC /OC /B BDC 20 0 9 9 re f EMC /Fx Do 5 0 9 9 re f',
    {
      catalog: '/OCProperties << /D << /OFF [11 0 R] >> >>',
      resources: '/Properties << /A 10 0 R /B 11 0 R >> /XObject << /Fx 12 0 R >>',
      objects: {
        10: '<< /Type /OCG /Name (Plan) >>',
        11: '<< /Type /OCG /Name (Notes) >>',
        12: pdfStream('/Subtype /Form /OC 11 0 R', '50 0 9 9 re f'),
      },
    },
  );
  expect(doc.layers).toMatchObject([
    { name: 'Plan', hidden: false },
    { name: 'Notes', hidden: true },
    { name: 'Layer 1', hidden: false },
  ]);
  expect(artwork(doc).map(({ hidden }) => hidden)).toEqual([false, false, true, false]);
});

test('damaged content costs no more than itself', async () => {
  const { nodes, warnings } = await drawn(
    '0 0 9 9 re f /DeviceN cs [1 >> ] gs 1 2 3 4 5 6 7 re f /None Do ( 0 0 1 1 re f',
  );
  expect(nodes.length).toBe(2);
  expect(warnings).toEqual([]);
});

test('content that unpacks without end, or never comes to an operator, is cut off and told of', async () => {
  const hollow = (unit: string, size: number) => {
    const packed = deflateSync(Buffer.alloc(size, unit));
    const stream = pdfStream('/Filter /FlateDecode', packed.toString('latin1'));
    return new PdfDocument(pdfFile('', { objects: { 4: stream } }));
  };
  const bomb = hollow(' ', 2 ** 27 + 2 ** 20);
  expect((await importPdfPages(bomb)).importWarnings).toContain(TOO_MUCH);
  // Decoding stops as soon as there is too much content.
  expect((bomb.fetch(new PdfRef(4, 0)) as PdfStream).decoded.length).toBe(2 ** 27 + 1);
  expect((await importPdfPages(hollow('1 ', 2 ** 24))).importWarnings).toContain(TOO_MUCH);
  expect((await drawn(`${'1 '.repeat(30_000)} 0 0 9 9 re f`)).nodes.length).toBe(1);
});

test('reading ends in the middle of a page when nobody wants it any more', async () => {
  const stop = new AbortController();
  const opening = importPdfPages(pdfFile('0 0 9 9 re f '.repeat(20_000)), { signal: stop.signal });
  stop.abort();
  await expect(opening).rejects.toBe(stop.signal.reason);
});

test('a page is placed by its boxes, as it is turned', async () => {
  const box = { x: 10, y: 20, w: 100, h: 50 };
  const corner = (rotate: 0 | 90 | 180 | 270, userUnit = 1) => {
    const [a, b, c, d, e, f] = pageMatrix({ rotate, userUnit }, box, 5);
    return [a * 10 + c * 20 + e, b * 10 + d * 20 + f];
  };
  expect([corner(0), corner(90), corner(180), corner(270), corner(0, 2)]).toEqual([
    [5, 50],
    [5, 0],
    [105, 0],
    [55, 100],
    [5, 100],
  ]);
  const file = pdfFile('0 0 200 100 re f', { page: '/TrimBox [50 0 100 100] /Rotate 90' });
  const whole = await importPdfPage(file);
  expect(whole).toMatchObject({ bounds: { x: 0, y: 0, w: 100, h: 200 } });
  const trimmed = await importPdfPage(file, { crop: 'trim' });
  expect(trimmed).toMatchObject({ bounds: { x: 0, y: 0, w: 100, h: 50 } });
  expect(trimmed.subtree!.nodes[0]).toMatchObject({ type: 'group', clip: true });
});

test('pages for a press open as they are trimmed, with their bleed, and without the marks of their neighbors', async () => {
  const boxes = '/TrimBox [40 20 160 80] /BleedBox [30 15 165 85]';
  const file = pdfFile('0 0 200 100 re f 0 20 5 .1 re f 0 80 5 .1 re f', {
    page: boxes,
    objects: { 2: '<< /Kids [3 0 R 10 0 R] >>', 10: `<< /Type /Page /Rotate 90 ${boxes} >>` },
  });
  const [first, both, whole] = await Promise.all([
    importPdfPages(file, { pages: [0] }),
    importPdfPages(file),
    importPdfPages(file, { pages: [0], box: 'crop' }),
  ]);
  expect(first.root).toMatchObject({
    artboards: [{ x: 0, y: 0, w: 120, h: 60 }],
    bleed: { top: 5, bottom: 5, left: 10, right: 5 },
  });
  expect(artwork(first)).toHaveLength(3);
  expect(both.root).toMatchObject({
    artboards: [
      { x: 0, w: 120 },
      { x: 156, w: 60, h: 120 },
    ],
    bleed: { top: 10, bottom: 5, left: 10, right: 5 },
  });
  const [clip] = artwork(both);
  expect(clip).toMatchObject({ type: 'group', clip: true, children: { length: 2 } });
  expect(points(both.get(clip.children!.at(-1)!)!)).toEqual([
    [-10, -5],
    [125, -5],
    [125, 65],
    [-10, 65],
  ]);
  expect(whole.root).toMatchObject({ artboards: [{ w: 200, h: 100 }], bleed: { left: 0 } });
});
