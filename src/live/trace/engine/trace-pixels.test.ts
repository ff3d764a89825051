/*
 * Paints small synthetic pictures and checks what tracePixels makes of them: the colours it keeps,
 * the number of anchors and loops in its outlines, and how thin lines come out as strokes. Each
 * test describes its picture as a function from a position to a hex colour, which picture() turns
 * into pixels. The expectations read the returned shapes or the anchor count in the stats, so they
 * hold for the tracer as a whole and not for a single step of it.
 */
import { describe, expect, test } from 'vitest';
import type { RasterImage } from '../../../base/raster-image';
import type { TraceOptions } from './trace-options';
import { tracePixels } from './trace-pixels';

type Paint = (x: number, y: number) => string;

/** A picture whose pixels are the mean of four by four points, as cameras and drawing programs smooth edges. */
function picture(width: number, height: number, paint: Paint): RasterImage {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let i = 0; i < width * height; i++) {
    const sum = [0, 0, 0];
    for (let s = 0; s < 16; s++) {
      // The 16 samples of a pixel sit at offsets 0.125, 0.375, 0.625 and 0.875 both ways. An edge
      // on a whole coordinate therefore leaves no mixed pixels, while one at x = 10.5 gives pixel
      // 10 half of each colour.
      const color = paint((i % width) + (s % 4) / 4 + 0.125, Math.floor(i / width) + (s >> 2) / 4 + 0.125);
      // Reads the channels at characters 1–2, 3–4 and 5–6, so a paint function must return the
      // full #rrggbb form.
      for (let c = 0; c < 3; c++) sum[c] += Number.parseInt(color.slice(1 + 2 * c, 3 + 2 * c), 16);
    }
    data.set([...sum.map(value => value / 16), 255], i * 4);
  }
  return { width, height, data };
}

/**
 * Takes the colour of a fill or of a stroke, in the order of the shapes, which is bottom first.
 */
const fills = (image: RasterImage, options: Partial<TraceOptions> = {}) =>
  tracePixels(image, options).shapes.map(shape => ('f' in shape ? shape.f : shape.s));
/**
 * The right and bottom edges are left out, so [20, 60, 180, 62] covers exactly 160 by 2 pixels.
 */
const inBox = (x: number, y: number, [x0, y0, x1, y1]: number[]) => x >= x0 && x < x1 && y >= y0 && y < y1;

describe('colours', () => {
  test.each<[string, string[], Paint]>([
    [
      'exact ones of a logo',
      ['#ffffff', '#e30613', '#003da5'],
      (x, y) =>
        Math.hypot(x - 60, y - 60) < 40
          ? '#e30613'
          : Math.hypot(x - 150, y - 70) < 30
            ? '#003da5'
            : '#ffffff',
    ],
    [
      'a flat gray between black and white',
      ['#ffffff', '#000000', '#808080'],
      (x, y) =>
        inBox(x, y, [10, 10, 90, 90]) ? '#000000' : inBox(x, y, [110, 20, 160, 70]) ? '#808080' : '#ffffff',
    ],
    [
      'a thin line on a page',
      ['#ffffff', '#000000'],
      (x, y) => (inBox(x, y, [20, 60, 180, 62]) ? '#000000' : '#ffffff'),
    ],
  ])('keeps %s', (_, expected, paint) => {
    // Sorted on both sides, as the stacking doesn't matter here. A blend from the smoothed edges
    // that came out as a colour of its own would make the list too long and fail the test.
    expect(fills(picture(200, 120, paint)).sort()).toEqual([...expected].sort());
  });

  test('takes the nearest of given colours', () => {
    const image = picture(40, 40, x => (x < 20 ? '#dd2222' : '#eeeeee'));
    const { shapes } = tracePixels(
      image,
      { palette: 'swatches' },
      { swatches: ['#ff0000', '#ffffff', '#0000ff'] },
    );
    // Blue is among the swatches but near neither colour, so it must not turn up. A stroke would
    // give false here and fail the comparison.
    expect(shapes.map(shape => 'f' in shape && shape.f).sort()).toEqual(['#ff0000', '#ffffff']);
  });
});

describe('outlines', () => {
  const white = { ignoreWhite: true, mode: 'bw' as const };
  test('a page of one colour is a rectangle of four lines', () => {
    const { shapes } = tracePixels(
      picture(30, 20, () => '#336699'),
      {},
    );
    // The path has to start in the corner 0 0 and have exactly four line commands before it
    // closes, with no curves and no second shape.
    expect(shapes).toEqual([{ f: '#336699', d: expect.stringMatching(/^M0 0(L[\d ]+){4}Z$/) }]);
  });

  test('discs are round and squares have four corners at any angle', () => {
    const disc = tracePixels(
      picture(400, 400, (x, y) => (Math.hypot(x - 200, y - 200) < 180 ? '#000000' : '#ffffff')),
      white,
    );
    expect(disc.stats.anchors).toBeLessThanOrEqual(10);
    for (const degrees of [0, 5, 37]) {
      const turn = (degrees * Math.PI) / 180;
      const square = picture(400, 400, (x, y) => {
        const [dx, dy] = [x - 200, y - 200];
        const along = dx * Math.cos(turn) + dy * Math.sin(turn);
        const across = dy * Math.cos(turn) - dx * Math.sin(turn);
        return Math.max(Math.abs(along), Math.abs(across)) < 120 ? '#000000' : '#ffffff';
      });
      // The limit leaves room for one anchor more than the four corners. The angle is the message,
      // which tells the rounds of the loop apart when one fails.
      expect(tracePixels(square, white).stats.anchors, `${degrees}°`).toBeLessThanOrEqual(5);
    }
  });

  test('holes are cut out, unless shapes overlap', () => {
    const image = picture(60, 60, (x, y) => (inBox(x, y, [20, 20, 40, 40]) ? '#ff0000' : '#ffffff'));
    // Each loop starts with an M, so splitting "M…ZM…Z" gives three parts, and one less is the
    // number of loops.
    const loops = (method: TraceOptions['method']) =>
      tracePixels(image, { method }).shapes.map(({ d }) => d.split('M').length - 1);
    // Abutting, the white page has its outer edge and the hole for the red square; overlapping, it
    // runs on beneath the square.
    expect(loops('abutting')).toEqual([2, 1]);
    expect(loops('overlapping')).toEqual([1, 1]);
  });

  test('specks go to the neighbour that surrounds them', () => {
    // The speck is 2 by 2 pixels, so its area of 4 lies between the two noise settings tried
    // below.
    const image = picture(60, 60, (x, y) => (inBox(x, y, [10, 10, 12, 12]) ? '#000000' : '#ffffff'));
    expect(fills(image, { noise: 16 })).toEqual(['#ffffff']);
    expect(fills(image, { noise: 1, palette: 'limited' })).toEqual(['#ffffff', '#000000']);
  });
});

describe('lines', () => {
  const lines = {
    mode: 'bw' as const,
    fills: false,
    strokes: true,
    strokeWidth: 12,
    ignoreWhite: true,
    noise: 1,
  };

  test('a thin line becomes an open path with its width', () => {
    const { shapes } = tracePixels(
      picture(80, 40, (x, y) => (inBox(x, y, [10, 20, 70, 21]) ? '#000000' : '#ffffff')),
      lines,
    );
    // The bar covers x from 10 to 70 and y from 20 to 21. Its path runs between the centres of the
    // first and last pixel, 10.5 and 69.5, at the middle height of 20.5.
    expect(shapes).toEqual([{ s: '#000000', sw: 1, d: 'M10.5 20.5L69.5 20.5' }]);
  });

  test('a spot that touches a line is filled, the line stays a line', () => {
    // The bar starts at x = 40, the centre of the disc, so the two are one connected black area.
    // It is three pixels high, from 48 to 51, hence the width of 3 expected below.
    const image = picture(200, 100, (x, y) =>
      Math.hypot(x - 40, y - 50) < 25 || inBox(x, y, [40, 48, 190, 51]) ? '#000000' : '#ffffff',
    );
    const { shapes } = tracePixels(image, lines);
    expect(shapes.map(shape => ('sw' in shape ? shape.sw : 'spot'))).toEqual(['spot', 3]);
  });
});
