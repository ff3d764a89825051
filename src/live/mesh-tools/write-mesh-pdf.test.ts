/*
 * Checks how meshes are written to PDF, first by the objects and operators that `writeMeshPdf`
 * emits into a small fake writer, then by writing whole documents and reading them back. The round
 * trips compare inks, grid curves and the numbers of rows and columns, because a mesh may be
 * written as many more patches than it has. Meshes are registered and the artwork modules awaited
 * before the first test runs.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { artworkReady } from '../../base/artwork-modules';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Matrix, Subpath } from '../../core/geometry/types';
import { meshFromPath } from '../../engines/mesh/mesh-from-path';
import { makeMeshNode, meshGridCurves } from '../../engines/mesh/mesh-node';
import { MESH_REACH } from '../../engines/mesh/mesh-shading';
import { mixColors } from '../../engines/paint/color';
import { DEVICE_SPACES } from '../../engines/pdf/objects/color-spaces';
import { PdfDocument } from '../../engines/pdf/objects/pdf-document';
import { PdfFile } from '../../engines/pdf/objects/pdf-file';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import { PdfRef, PdfStream } from '../../engines/pdf/objects/values';
import { importPdfPages } from '../../io/pdf/read/import-pages';
import { meshesFromShading } from '../../io/pdf/read/mesh-shadings';
import { readPatches } from '../../io/pdf/read/mesh-stream';
import { PdfColors } from '../../io/pdf/write/pdf-colors';
import { writePdfDocument } from '../../io/pdf/write/write-pdf-document';
import { registerMeshes } from './mesh-kind';
import { writeMeshPdf } from './write-mesh-pdf';

registerMeshes();
await artworkReady();

/** Just enough of a PDF writer to see what a mesh asks of one. */
function paper() {
  const objects: (string | Uint8Array)[][] = [];
  // `push` returns the new length, so the first object gets number 1 and numbers follow the order
  // of writing.
  const add = (...parts: (string | Uint8Array)[]) => objects.push(parts);
  const f = (value: number) => String(Math.round(value * 1000) / 1000);
  const painter = {
    doc: drawing(),
    warnings: new Set<string>(),
    w: {
      add: (body: string) => add(body),
      addStream: (dictionary: string, data: string | Uint8Array) =>
        add(`<< ${dictionary} /Length ${data.length} >>\nstream\n`, data, '\nendstream'),
    },
    f,
    pathOps: (subpaths: readonly Subpath[]) =>
      subpaths
        .map(({ anchors: [first, ...rest] }) => {
          // Each curve takes the outgoing handle of the last anchor and the incoming handle of the
          // next. The first anchor comes again at the end to close the outline with a curve.
          let last = first;
          const curves = [...rest, first].map(to => {
            const curve = [last.ox, last.oy, to.ix, to.iy, to.x, to.y].map(f).join(' ');
            last = to;
            return `${curve} c`;
          });
          return `${f(first.x)} ${f(first.y)} m ${curves.join(' ')} h`;
        })
        .join(' '),
    // Full opacity needs no graphics state, so an opaque mesh adds no object for it.
    extGState: (opacity: number) => (opacity < 1 ? add(`<< /Type /ExtGState /ca ${opacity} >>`) : null),
    pixelsXObject: () => 0,
    artwork: async () => null,
    colorKey: '',
    spaceRef: '/DeviceCMYK',
    // Only pure red gets ink, which is enough for a test that looks at structure and not at color.
    colorValues: (color: string) => [0, 0, 0, color === '#ff0000' ? 1 : 0],
  } satisfies PdfPainter;
  const names = new Map<number, string>();
  const map = () => new Map<string, number>();
  const context: PdfContext = {
    ops: [],
    patternBase: [1, 0, 0, 1, 0, 0],
    res: {
      ext: map(),
      xobject: map(),
      shading: map(),
      // An object keeps its first name even when another resource map asks for it. Object 1 with
      // the prefix `Sh` becomes `Sh1`, as the operators below expect.
      name(into, prefix, object) {
        const name = names.get(object) ?? `${prefix}${object}`;
        names.set(object, name);
        into.set(name, object);
        return name;
      },
    },
  };
  return { objects, painter, context };
}

test('a mesh is a shading clipped by its outline, and masked where it is transparent', () => {
  const { rows, cols, points } = meshFromPath(ellipseAnchors(20, 20, 160, 110), { rows: 2, cols: 2 });
  // A row has three points, so each column gets one color: red, yellow, then blue.
  const colored = points.map((point, k) => ({ ...point, c: ['#ff0000', '#ffff00', '#0000ff'][k % 3] }));
  const opaque = paper();
  writeMeshPdf(opaque.painter, opaque.context, makeMeshNode(rows, cols, colored));
  expect(opaque.objects).toHaveLength(1);
  // The array ends with a range from 0 to 1 for each of the four CMYK inks.
  expect(opaque.objects[0][0]).toMatch(/DeviceCMYK .* 0 1 0 1 0 1 0 1\]/);
  expect(
    opaque.context.ops.map(line => line.replace(/.* h/, 'outline').replace(/^[\d. ]+ cm/, 'place')),
  ).toEqual(['q', 'outline W n', 'place /Sh1 sh', 'Q']);

  const clear = paper();
  // One transparent point in the middle is enough to need a mask. `with` copies the array, so
  // `colored` stays opaque.
  const faded = colored.with(4, { ...colored[4], a: 0 });
  writeMeshPdf(
    clear.painter,
    clear.context,
    makeMeshNode(rows, cols, faded, { opacity: 0.5, blendMode: 'multiply' }),
  );
  const texts = clear.objects.map(parts => String(parts[0]));
  // Reduces each object to the first of these words in it, which shows the kinds of objects and
  // their order. There are two shadings now, where the opaque mesh had one.
  expect(texts.map(text => /ShadingType|Form|\/Mask|Resources|Shading/.exec(text)?.[0])).toEqual([
    'ShadingType',
    'ShadingType',
    'Shading',
    'Form',
    '/Mask',
    // The colors as one piece of artwork, which is seen through the mask.
    'Shading',
    'Form',
  ]);
  expect(texts[4]).toContain('/BM /Multiply');
  // A finished form is painted here, where the opaque mesh had its `sh` operator.
  expect(clear.context.ops.at(-2)).toMatch(/Do$/);
});

test('between its points a mesh has the inks of its mixed colors, and is opened as it was drawn', async () => {
  const { points } = meshFromPath(roundedRectAnchors(0, 0, 100, 100), { rows: 1, cols: 1 });
  // The four corners are counted row by row, so the left side is yellow and the right side blue,
  // and the color depends on x alone.
  const colored = points.map((point, k) => ({ ...point, c: k % 2 ? '#0033cc' : '#ffee00' }));
  const mesh = makeMeshNode(1, 1, colored, { id: 'mesh' });
  const options = { colorSpace: 'cmyk', compress: false } as const;
  const { bytes } = await writePdfDocument(drawing(mesh), [{ x: 0, y: 0, w: 100, h: 100 }], options);
  const file = new PdfDocument(bytes);
  // The number of the shading object is not known, so all objects are searched for a stream with a
  // `ShadingType`.
  const shading = [...file.entries.keys()]
    .map(num => file.fetch(new PdfRef(num, 0)))
    .find((value): value is PdfStream => value instanceof PdfStream && !!value.dict.get('ShadingType'))!;
  // Shading coordinates run up to `MESH_REACH`, and this scales them back to the 100 units of the
  // page.
  const scale = 100 / MESH_REACH;
  const place: Matrix = [scale, 0, 0, scale, 0, 0];
  const { patches } = readPatches(shading, DEVICE_SPACES.cmyk, place, 1000);
  const colors = new PdfColors(new PdfFile(), options);
  // The single patch has been cut into many, so that there are corners between its own points to
  // check.
  expect(patches.length).toBeGreaterThan(8);
  for (const { surface, values } of patches) {
    // x / 100 is the share of blue: a corner at x = 25 must have the inks of a mix with a quarter
    // of blue.
    const inks = colors.colorValues(mixColors('#ffee00', '#0033cc', surface[0][0].x / 100));
    for (const [ink, amount] of values[0].entries()) expect(Math.abs(amount - inks[ink])).toBeLessThan(0.02);
  }
  const [again] = meshesFromShading(file, shading, place)!.meshes;
  // The pieces must come together again as the one patch that was drawn.
  expect([again.rows, again.cols]).toEqual([1, 1]);
  const [before, after] = [mesh, again].map(each => meshGridCurves(each).flatMap(({ curve }) => curve));
  after.forEach((value, i) => {
    // Two decimals allow a difference below 0.005, which leaves room for the rounding of written
    // coordinates.
    expect(value).toBeCloseTo(before[i], 2);
  });
});

test('a mesh is one object again with its own rows and columns, however finely it was written', async () => {
  const { rows, cols, points } = meshFromPath(ellipseAnchors(5, 5, 90, 60), { rows: 2, cols: 2 });
  const page = { x: 0, y: 0, w: 100, h: 100 };
  const { bytes } = await writePdfDocument(drawing(makeMeshNode(rows, cols, points)), [page]);
  const { layers, nodes } = await importPdfPages(bytes);
  const opened = layers[0].children?.map(id => nodes.get(id)!);
  // The grid must come back as 2 by 2, not as the finer patches in the file.
  expect(opened).toMatchObject([{ type: 'mesh', rows: 2, cols: 2 }]);
  // Curved patches of this size would leave gaps between the straight edges that browsers draw.
  expect(new TextDecoder('latin1').decode(bytes)).toContain('/TessaryMeshCuts');
});
