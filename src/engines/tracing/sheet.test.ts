/*
 * Renders each drawing of the sheet to pixels, traces those, turns the trace back into an SVG and
 * measures how far it is from the drawing without its blur. Rendering works only once the hook
 * before the tests has loaded the WebAssembly module and the fonts. Each test leaves its drawing
 * and its trace in a shared list, from which the hook after the tests can compose one large
 * picture.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { initWasm, Resvg } from '@resvg/resvg-wasm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { unlikePixels } from '../../../test/fixtures/unlike-pixels';
import type { RasterImage } from '../../base/raster-image';
import { resizePixels } from '../../base/resize-pixels';
import { type TraceOptions, traceWorkingSize } from './trace-options';
import { tracePixels } from './trace-pixels';
import type { TracedShape, TraceResult } from './trace-result';

/**
 * Traces the ten pictures in `sheet/` as people would, and compares each trace with what was drawn: before a
 * scanner or a camera blurred it. With `TESSARY_SHEET=tmp/sheet.png`, also writes all pictures with their
 * traces beside them. Look at it before and after every change to the tracer.
 */
interface Sheet {
  options: Partial<TraceOptions>;
  /** The share of pixels that may look different, in percent. Gradients become steps. */
  unlike: number;
  /** More anchors than this are no pleasure to edit. */
  anchors: number;
}

const bw = { mode: 'bw', ignoreWhite: true } as const;
/**
 * Spread before a picture's own options, so those win: the map has noise 12 instead of 20.
 */
const few = { palette: 'limited', noise: 20 } as const;

const SHEET: Record<string, Sheet> = {
  logo: { options: {}, unlike: 0.5, anchors: 550 },
  icon: { options: {}, unlike: 1.5, anchors: 160 },
  lettering: { options: { ...bw, paths: 80, noise: 18 }, unlike: 0.5, anchors: 1800 },
  scan: { options: { ...few, colors: 6 }, unlike: 1, anchors: 850 },
  map: { options: { ...few, colors: 16, noise: 12 }, unlike: 0.5, anchors: 2200 },
  plan: {
    options: { ...bw, paths: 90, corners: 92, noise: 10, strokes: true, strokeWidth: 4, snapLines: true },
    unlike: 0.2,
    anchors: 400,
  },
  'line-art': {
    options: { ...bw, corners: 60, noise: 10, fills: false, strokes: true, strokeWidth: 12 },
    unlike: 0.2,
    anchors: 160,
  },
  pencil: { options: { mode: 'gray', noise: 12 }, unlike: 1, anchors: 4500 },
  'still-life': { options: { ...few, colors: 16, noise: 12 }, unlike: 12, anchors: 6800 },
  photo: {
    options: { palette: 'fullTone', colors: 10, paths: 55, corners: 60, noise: 36, method: 'overlapping' },
    unlike: 2,
    anchors: 34_000,
  },
};

const FONTS = [
  'inter/files/inter-latin-400-normal',
  'inter/files/inter-latin-700-normal',
  'playfair-display/files/playfair-display-latin-400-normal',
  'lobster/files/lobster-latin-400-normal',
];
let fontBuffers: Uint8Array[] = [];

// Must end before the first `Resvg` is made. These paths start at the working directory, so the
// tests have to run from the folder that holds `node_modules`; the drawings are found relative to
// this module instead.
beforeAll(async () => {
  await initWasm(await readFile('node_modules/@resvg/resvg-wasm/index_bg.wasm'));
  fontBuffers = await Promise.all(FONTS.map(name => readFile(`node_modules/@fontsource/${name}.woff2`)));
});

/**
 * A width of 0 keeps the SVG's own size. The white background fills what is transparent, so that a
 * trace with gaps is compared as if it lay on white paper.
 */
const rendered = (svg: string, width: number) =>
  new Resvg(svg, {
    font: { fontBuffers },
    fitTo: width ? { mode: 'width', value: width } : { mode: 'original' },
    background: '#ffffff',
  }).render();

function pixelsOf(svg: string, width = 0): RasterImage {
  const picture = rendered(svg, width);
  return { width: picture.width, height: picture.height, data: new Uint8ClampedArray(picture.pixels) };
}

function svgOf({ w, h, shapes, seams = [], hasGround }: TraceResult): string {
  const path = (shape: TracedShape, cap: string) =>
    'f' in shape
      ? `<path fill="${shape.f}" fill-rule="evenodd" d="${shape.d}"/>`
      : `<path fill="none" stroke="${shape.s}" stroke-width="${shape.sw}" stroke-linecap="${cap}" stroke-linejoin="round" d="${shape.d}"/>`;
  const drawn = shapes.map(shape => path(shape, 'round'));
  // What comes later in an SVG covers what comes before. Seams therefore go beneath the shapes,
  // but above the ground, which is the first shape if there is one; at index 0 that ground would
  // hide them.
  drawn.splice(hasGround ? 1 : 0, 0, ...seams.map(seam => path(seam, 'butt')));
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${w} ${h}" width="${w}" height="${h}">${drawn.join('')}</svg>`;
}

const pairs: string[] = [];

test.each(Object.entries(SHEET))('%s looks like its picture', async (name, { options, unlike, anchors }) => {
  const svg = await readFile(new URL(`sheet/${name}.svg`, import.meta.url), 'utf8');
  const picture = pixelsOf(svg);
  const { w, h } = traceWorkingSize(picture.width, picture.height, 2);
  // The scale tells how many traced pixels there are for each of the picture: a picture 400 wide
  // that is traced at 800 gives 2.
  const result = tracePixels(resizePixels(picture, w, h), options, { scale: w / picture.width });
  const trace = svgOf(result);
  // Stored before the checks, so that a picture that fails them is still on the sheet, and both at
  // once, so that drawings keep the even places and traces the odd ones.
  pairs.push(svg, trace);
  // Only this exact attribute is taken out; a drawing without it is compared as it is. Rendering
  // at the traced width makes the pixels of both line up.
  const drawn = pixelsOf(svg.replace('filter="url(#scanner)"', ''), w);
  // A share becomes percent here: a limit of 0.5 lets fewer than one pixel in 200 differ.
  expect(100 * unlikePixels(drawn as ImageData, pixelsOf(trace, w) as ImageData, 24)).toBeLessThan(unlike);
  expect(result.stats.anchors).toBeLessThan(anchors);
});

afterAll(async () => {
  const path = process.env.TESSARY_SHEET;
  if (!path) return;
  const [width, height] = [600, 450];
  const images = pairs.map((svg, i) => {
    const png = Buffer.from(rendered(svg, width).asPng()).toString('base64');
    // Four images to a row make two pairs: image 5, the trace of the third drawing, is at x 600
    // and y 450.
    const place = `x="${(i % 4) * width}" y="${Math.floor(i / 4) * height}" width="${width}" height="${height}"`;
    return `<image ${place} href="data:image/png;base64,${png}"/>`;
  });
  // Ten drawings give 20 images, so 5 rows and a sheet of 2400 by 2250; a row that isn't full
  // still counts whole.
  const size = `width="${4 * width}" height="${Math.ceil(pairs.length / 4) * height}"`;
  const sheet = `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${images.join('')}</svg>`;
  await writeFile(path, rendered(sheet, 0).asPng());
});
