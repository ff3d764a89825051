/*
 * Traces small synthetic pictures and checks what comes out: colours, commands in path data,
 * counts of shapes and anchors. A test describes its picture as a function from a point to a
 * colour, `picture` turns that into smoothed pixels, and `soft` and `enlarged` then imitate a scan
 * and the resizing before tracing. Where both are used, blurring comes first, and the scale given
 * to `enlarged` is passed on to `tracePixels`, so that sizes in the options still refer to the
 * drawing. One test skips `tracePixels` and runs the steps for regions by hand, in the order in
 * which they depend on each other.
 */
import { describe, expect, test } from 'vitest';
import { seededRandom } from '../../base/random';
import type { RasterImage } from '../../base/raster-image';
import { dissolveBlendRegions } from './dissolve-blend-regions';
import { labelComponents } from './merge-regions';
import { measureRegions, type Region } from './region-map';
import type { TraceOptions } from './trace-options';
import { tracePixels } from './trace-pixels';

/**
 * Gets points rather than whole pixels, so edges may lie at fractions such as 24.5. Colours must
 * be written as `#rrggbb`, as `picture` cuts the channels out by position.
 */
type Paint = (x: number, y: number) => string;

/** A picture whose pixels are the mean of four by four points, as cameras and drawing programs smooth edges. */
function picture(width: number, height: number, paint: Paint): RasterImage {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let i = 0; i < width * height; i++) {
    const sum = [0, 0, 0];
    for (let s = 0; s < 16; s++) {
      // The sixteen points lie at 0.125, 0.375, 0.625 and 0.875 in both directions. For s = 6,
      // that is column 2 and row 1 of the grid, so the point is 0.625 to the right and 0.375 down.
      const color = paint((i % width) + (s % 4) / 4 + 0.125, Math.floor(i / width) + (s >> 2) / 4 + 0.125);
      for (let c = 0; c < 3; c++) sum[c] += Number.parseInt(color.slice(1 + 2 * c, 3 + 2 * c), 16);
    }
    // The mean is rounded on storing. A pixel half covered by black on white becomes 127.5 and is
    // stored as 128. Edges on whole coordinates give no mixed pixels.
    data.set([...sum.map(value => value / 16), 255], i * 4);
  }
  return { width, height, data };
}

/** What a small picture is traced as: its pixels fade into each other. */
function enlarged({ data, width, height }: RasterImage, scale: number): RasterImage {
  // The scale must give whole sizes, as with 1.75, which makes 105 by 112 pixels of 60 by 64.
  const image = { width: width * scale, height: height * scale };
  const pixels = new Uint8ClampedArray(4 * image.width * image.height);
  // Maps the centre of an enlarged pixel back to the small picture, held within its outermost
  // centres. With a scale of 2, pixel 0 lands at -0.25 and is moved to 0, and pixel 1 lands at
  // 0.25, so it takes three quarters of column 0 and a quarter of column 1.
  const place = (at: number, size: number) => Math.min(size - 1, Math.max(0, (at + 0.5) / scale - 0.5));
  // Runs over channels, not pixels: `i >> 2` is the pixel and `i & 3` the channel.
  for (let i = 0; i < pixels.length; i++) {
    const [x, y] = [place((i >> 2) % image.width, width), place(Math.floor((i >> 2) / image.width), height)];
    // At a whole position, both entries name the same column, but the second has the weight 0, so
    // nothing is counted twice.
    for (const [column, across] of [
      [Math.floor(x), 1 - (x % 1)],
      [Math.ceil(x), x % 1],
    ])
      for (const [row, down] of [
        [Math.floor(y), 1 - (y % 1)],
        [Math.ceil(y), y % 1],
      ])
        pixels[i] += data[4 * (row * width + column) + (i & 3)] * across * down;
  }
  return { ...image, data: pixels };
}

/** As a scanner or a camera sees it: edges are some four pixels wide. */
function soft({ data, width, height }: RasterImage): RasterImage {
  // The mean of five values that are `step` apart: 4 reaches the same channel of the next pixel, 4
  // * width that of the next row. Black beside white turns into 51, 102, 153 and 204 in between.
  // Beyond the ends of the array, the pixel's own value stands in.
  const blur = (from: Uint8ClampedArray, step: number) =>
    from.map((own, i) => [-2, -1, 0, 1, 2].reduce((sum, k) => sum + (from[i + k * step] ?? own), 0) / 5);
  return { width, height, data: blur(blur(data, 4), 4 * width) };
}

/**
 * One entry per shape in the order of drawing, so a colour that is split into two shapes appears
 * twice.
 */
const fills = (image: RasterImage, options: Partial<TraceOptions> = {}) =>
  tracePixels(image, options).shapes.map(shape => ('f' in shape ? shape.f : shape.s));
/**
 * The right and bottom sides are excluded, so boxes that share a side don't overlap, and a box
 * from 60 to 62 is exactly two pixels high.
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
    // Sorted, as the order of shapes doesn't matter here. Comparing lists also demands a single
    // shape per colour, so a mixed colour from a smoothed edge would fail the test.
    expect(fills(picture(200, 120, paint)).sort()).toEqual([...expected].sort());
  });

  test('takes the nearest of given colours', () => {
    const image = picture(40, 40, x => (x < 20 ? '#dd2222' : '#eeeeee'));
    const { shapes } = tracePixels(
      image,
      { palette: 'swatches' },
      { swatches: ['#ff0000', '#ffffff', '#0000ff'] },
    );
    // Blue is in the swatches but near no pixel, so it must not turn up.
    expect(shapes.map(shape => 'f' in shape && shape.f).sort()).toEqual(['#ff0000', '#ffffff']);
  });
});

describe('outlines', () => {
  // Leaves out the white region, so that the anchors counted below belong to the black shape
  // alone.
  const white = { ignoreWhite: true, mode: 'bw' as const };
  test('a page of one colour is a rectangle of four lines', () => {
    const { shapes } = tracePixels(
      picture(30, 20, () => '#336699'),
      {},
    );
    // The pattern allows no decimal point, so the coordinates have to be whole numbers.
    expect(shapes).toEqual([{ f: '#336699', d: expect.stringMatching(/^M0 0(L[\d ]+){4}Z$/) }]);
  });

  test('circles have four anchors, whatever their size', () => {
    for (const radius of [10, 40, 180]) {
      const size = 2 * radius + 20;
      const disc = picture(size, size, (x, y) =>
        Math.hypot(x - size / 2, y - size / 2) < radius ? '#000000' : '#ffffff',
      );
      expect(tracePixels(disc, white).stats.anchors, `${radius}`).toBe(4);
    }
  });

  test('a circle has no step where its two colours meet', () => {
    const { shapes } = tracePixels(
      picture(200, 200, (x, y) =>
        Math.hypot(x - 100, y - 100) > 80 ? '#ffffff' : x + 0.3 * y > 130 ? '#d22828' : '#2846c8',
      ),
      {},
    );
    // Skips the first shape and demands exactly one L in the others: the chord that both colours
    // share. A step at its end would add another short line to the arc.
    for (const { d } of shapes.slice(1)) expect(d).toMatch(/^M[^L]+L[^L]+$/);
  });

  test.each([3, 4, 5, 6])('polygons with %i sides have as many corners, at most odd angles, too', sides => {
    const counts = [0, 5, 11, 19, 33].map(degrees => {
      // A point is inside if it is on the inner side of each edge. The corners are 120 pixels from
      // the centre, and the edges 120 * cos(180° / sides): 60 for a triangle, about 84.9 for a
      // square.
      const isInside = (x: number, y: number) =>
        Array.from({ length: sides }, (_, i) => ((degrees + (360 * i) / sides) * Math.PI) / 180).every(
          angle =>
            (x - 135) * Math.cos(angle) + (y - 135) * Math.sin(angle) <= 120 * Math.cos(Math.PI / sides),
        );
      const polygon = picture(270, 270, (x, y) => (isInside(x, y) ? '#000000' : '#ffffff'));
      return tracePixels(polygon, white).stats.anchors;
    });
    // The median of five angles, so a single angle with a different count doesn't matter. The
    // comparison function is needed because sorting without one would put 10 before 9.
    expect(counts.sort((a, b) => a - b)[2]).toBe(sides);
  });

  test('holes are cut out, unless shapes overlap', () => {
    const image = picture(60, 60, (x, y) => (inBox(x, y, [20, 20, 40, 40]) ? '#ff0000' : '#ffffff'));
    // Counts the subpaths of each shape. The ground has two if the square is cut out of it, and
    // one if the square lies on top.
    const loops = (method: TraceOptions['method']) =>
      tracePixels(image, { method }).shapes.map(({ d }) => d.split('M').length - 1);
    expect(loops('abutting')).toEqual([2, 1]);
    expect(loops('overlapping')).toEqual([1, 1]);
  });

  test.each([2, 3])('dashes %i pixels high keep their sides apart, level and slanted', high => {
    for (const long of [8, 12, 30, 90])
      for (const slant of [0, 0.4]) {
        // Shifts each column down by `slant` pixels per pixel. This shear keeps the area, so `long
        // * high` is right for slanted dashes, too.
        const isInside = (x: number, y: number) => inBox(x, y - slant * x, [10, 10, 10 + long, 10 + high]);
        const dash = picture(110, 70, (x, y) => (isInside(x, y) ? '#000000' : '#ffffff'));
        // The smallest dash covers only 16 pixels, so the noise is lowered to keep it out of reach
        // of the merging of specks.
        const [{ d }] = tracePixels(dash, { ...white, noise: 1 }).shapes;
        const corners = [...d.matchAll(/(-?[\d.]+) (-?[\d.]+)/g)].map(([, x, y]) => [Number(x), Number(y)]);
        // The shoelace formula. Its sign depends on the direction of the path, hence the absolute
        // value below. Control points of curves would count as corners, which is good enough for a
        // lower bound.
        const area = corners.reduce((sum, [x, y], i) => {
          const [nextX, nextY] = corners[(i + 1) % corners.length];
          return sum + (x * nextY - y * nextX) / 2;
        }, 0);
        // A dash of 8 by 2 must keep more than 9.6 of its 16 pixels. If its long sides collapsed
        // onto each other, the ratio would drop towards 0.
        expect(Math.abs(area) / (long * high), `${long} ${slant}`).toBeGreaterThan(0.6);
      }
  });

  test('specks go to the neighbour that surrounds them', () => {
    // The speck has 4 pixels: fewer than a noise of 16 keeps, but enough for a noise of 1.
    const image = picture(60, 60, (x, y) => (inBox(x, y, [10, 10, 12, 12]) ? '#000000' : '#ffffff'));
    expect(fills(image, { noise: 16 })).toEqual(['#ffffff']);
    expect(fills(image, { noise: 1, palette: 'limited' })).toEqual(['#ffffff', '#000000']);
  });
});

test('shades of little contrast keep their number, and a soft drawing in them stays sharp', () => {
  const fog = picture(300, 300, (x, y) => {
    // The bands are 6 rows high and fall from 255 to 206, so each value has two hexadecimal digits
    // and repeating it three times gives a valid colour.
    const value = Math.hypot(x - 150, y - 150) < 60 ? 208 : 255 - Math.floor(y / 6);
    return `#${value.toString(16).repeat(3)}`;
  });
  const grays = (wanted: number) => tracePixels(fog, { mode: 'gray', grays: wanted, noise: 1 }).stats.colors;
  expect(grays(8)).toBe(8);
  expect(grays(32)).toBeGreaterThan(12);
});

describe('enlarged pictures', () => {
  // Edges at halves and other fractions produce mixed pixels even before enlarging. The red box
  // touches the dark one above it and reaches across the border of white and green, so several
  // pairs of colours blend.
  const scene = picture(120, 120, (x, y) => {
    if (Math.hypot(x - 92, y - 30) < 18) return '#f7c52d';
    if (inBox(x, y, [10, 10, 60, 11])) return '#000000';
    if (inBox(x, y, [24.5, 40.5, 36.5, 56.5])) return '#222222';
    if (inBox(x, y, [12.3, 56.5, 80.5, 104.6])) return '#f05a50';
    return y > 92.5 ? '#1a6b30' : '#ffffff';
  });

  test.each<[string, Partial<TraceOptions>]>([
    ['colors', { palette: 'limited', colors: 16 }],
    ['full tone', { palette: 'fullTone', colors: 24 }],
    ['grays', { mode: 'gray', grays: 8 }],
  ])('have no slivers along their edges and keep thin lines: %s', (_, options) => {
    // White, green, the disc, the thin line and the two boxes make six. A sliver along an edge
    // would add to them, and a lost line would be missing.
    for (const scale of [2, 4])
      expect(tracePixels(enlarged(scene, scale), options, { scale }).shapes, `${scale}`).toHaveLength(6);
  });

  test('small letters have the corners that were drawn, and no others', () => {
    /** The stem of a letter, or a bowl: straight sides that run into tight curves. */
    const tracedAt = (left: number, isRound: boolean) => {
      // The bowl is made of the points within 9 pixels of an upright segment from y = 24 to 40, so
      // it is as high as the stem, from 15 to 49.
      const isInk = (x: number, y: number) =>
        isRound
          ? Math.hypot(x - left - 9, y - Math.min(40, Math.max(24, y))) < 9
          : inBox(x, y, [left, 15, left + 7, 49]);
      const letter = picture(60, 64, (x, y) => (isInk(x, y) ? '#000000' : '#ffffff'));
      const { shapes } = tracePixels(enlarged(letter, 1.75), { ignoreWhite: true }, { scale: 1.75 });
      return shapes[0].d.replace(/[^A-Z]/g, '');
    };
    // Different fractions of a pixel change how the edges are smoothed, which must not change the
    // commands.
    for (const left of [20, 20.3, 20.5, 20.8]) {
      expect(tracedAt(left, false), `${left}`).toBe('MLLLLZ');
      expect(tracedAt(left, true), `${left}`).toBe('MCCCCZ');
    }
  });

  test('keep thin lines on an empty page', () => {
    const page = picture(200, 200, (x, y) => (inBox(x, y, [20, 30, 170, 31]) ? '#000000' : '#ffffff'));
    // The page and the line, which is one pixel high before enlarging.
    expect(tracePixels(enlarged(page, 4), {}, { scale: 4 }).shapes).toHaveLength(2);
  });
});

test('small lettering keeps its own colour beside larger shapes in others', () => {
  const page = picture(300, 160, (x, y) => {
    if (inBox(x, y, [20, 20, 150, 90])) return '#17345c';
    if (Math.hypot(x - 220, y - 55) < 35) return '#dd3333';
    // The distance from a circle of radius 5, repeated every 14 pixels. Together with the limit of
    // 1.2, it draws rings 2.4 pixels thick.
    const ring = Math.abs(Math.hypot((x % 14) - 7, y - 130) - 5);
    return inBox(x, y, [14, 120, 100, 140]) && ring < 1.2 ? '#22aa99' : '#ffffff';
  });
  const { shapes } = tracePixels(enlarged(page, 2), { noise: 16 }, { scale: 2 });
  const colors = new Set(shapes.flatMap(shape => ('f' in shape ? shape.f : [])));
  const isGreen = (hex: string) => {
    const [r, g, b] = [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16));
    return Math.hypot(r - 0x22, g - 0xaa, b - 0x99) < 24;
  };
  // Four colours in total, just one of them near the green of the rings. This rules out both a
  // lost green and one split into several shades.
  expect([colors.size, [...colors].filter(isGreen).length]).toEqual([4, 1]);
});

test('neighbours on a ground have their seams above it, and it needs none', () => {
  const image = picture(60, 40, (x, y) => {
    if (!inBox(x, y, [10, 10, 50, 30])) return '#ffffff';
    return x < 30 ? '#cc0000' : '#0000cc';
  });
  const traced = (method: TraceOptions['method']) => tracePixels(image, { method, colors: 3 });
  const { hasGround, shapes, seams } = traced('overlapping');
  // Ground and two halves, with one seam where the halves meet.
  expect([hasGround, shapes.length, seams!.length]).toEqual([true, 3, 1]);
  expect(seams![0]).not.toMatchObject({ s: '#ffffff' });
  expect(traced('abutting').hasGround).toBeUndefined();
});

test('levels of gray that only smooth edges are none, those of thin lines are', () => {
  const page = picture(200, 120, (x, y) => {
    if (inBox(x, y, [20, 20, 180, 21.5])) return '#999999';
    return Math.hypot(x - 100, y - 70) < 35 && Math.hypot(x - 100, y - 70) > 31 ? '#000000' : '#ffffff';
  });
  const { shapes } = tracePixels(enlarged(soft(page), 2), { mode: 'gray', noise: 12 }, { scale: 2 });
  // The ground, the gray line, the ring and the white inside it. Levels between black and white
  // along the soft ring must not form regions of their own.
  expect(shapes).toHaveLength(4);
});

test('soft edges of a scan become one outline, halfway between its sides', () => {
  const scan = soft(
    picture(200, 120, x => (x > 20 && x < 80 ? '#d8262c' : x > 120 && x < 130 ? '#123a78' : '#ffffff')),
  );
  for (const colors of [4, 6, 10]) {
    const { shapes } = tracePixels(enlarged(scan, 3), { palette: 'limited', colors }, { scale: 3 });
    const widths = shapes.map(({ d }) => {
      // Divided by the scale to compare with the drawing.
      const xs = [...d.matchAll(/([\d.]+) [\d.]+/g)].map(([, x]) => Number(x) / 3);
      return Math.max(...xs) - Math.min(...xs);
    });
    // The widths of the five stripes, largest first, which is the order expected of the shapes. An
    // edge placed at one side of its blur instead of the middle would show up as a wrong width.
    const drawn = [70, 60, 40, 20, 10];
    expect(widths).toHaveLength(drawn.length);
    for (const [i, width] of widths.entries())
      expect(Math.abs(width - drawn[i]), `${colors}`).toBeLessThan(1);
  }
});

test('soft edges of several colours leave no muddy one that stands for all of them', () => {
  const logo = picture(300, 200, (x, y) => {
    // The box is painted over the disc, which reaches x = 145, so red, blue and white meet in
    // pairs and each pair has its own blend.
    if (inBox(x, y, [120, 60, 200, 120])) return '#124a9c';
    return Math.hypot(x - 90, y - 90) < 55 ? '#dd2222' : '#ffffff';
  });
  const scan = enlarged(soft(logo), 2);
  for (const colors of [4, 5, 12])
    expect(tracePixels(scan, { palette: 'limited', colors }, { scale: 2 }).shapes, `${colors}`).toHaveLength(
      3,
    );
});

test('a blurred scan has the shapes and colours of the drawing, and none between them', () => {
  const sheet = picture(360, 240, (x, y) => {
    if (inBox(x, y, [200, 40, 300, 110])) return '#1f4e9c';
    if (inBox(x, y, [40, 160, 320, 176])) return '#101010';
    return Math.hypot(x - 100, y - 80) < 50 ? '#c0392b' : '#f4efe2';
  });
  const scan = enlarged(soft(soft(soft(sheet))), 2);
  // A fixed seed makes the grain the same in each run.
  const random = seededRandom(7);
  for (let i = 0; i < scan.data.length; i += 4) {
    // At most 5 levels up or down, the same for the three channels, so that it changes the
    // brightness of a pixel rather than its hue.
    const grain = 10 * (random() - 0.5);
    for (let c = 0; c < 3; c++) scan.data[i + c] += grain;
  }
  for (const options of [
    { palette: 'limited', colors: 6, noise: 20 },
    { mode: 'gray', noise: 12 },
  ] as const)
    expect(tracePixels(scan, options, { scale: 2 }).shapes).toHaveLength(4);
});

test('two inks on paper never melt into one, however the search for colours begins', () => {
  const inks = ['#f3ead2', '#c8102e', '#14213d'];
  const isNear = (a: string, b: string) =>
    [1, 3, 5].every(at => {
      const [x, y] = [a, b].map(color => Number.parseInt(color.slice(at, at + 2), 16));
      return Math.abs(x - y) < 40;
    });
  // The drawing stays the same while the paper gets wider, which changes the number and the
  // position of the pixels from which colours are chosen.
  for (let width = 120; width < 150; width++) {
    const scan = picture(width, 90, (x, y) => {
      if (inBox(x, y, [8, 8, 48, 38])) return inks[1];
      return Math.hypot(x - 85, y - 52) < 12 ? inks[2] : inks[0];
    });
    const found = fills(soft(scan), { palette: 'limited', colors: 3 });
    // Blurring may shift a colour, so each channel may be off by up to 39. Each ink needs at least
    // one shape near it.
    expect(inks.map(ink => found.some(color => isNear(color, ink)))).toEqual([true, true, true]);
  }
});

test('a colour has no spurs along soft edges of two others that look like it', () => {
  // The gray is exactly the mean of the other two: (0x11 + 0xff) / 2 = 0x88. Soft edges between
  // dark and white therefore pass through it.
  const boxes = picture(240, 200, (x, y) => {
    if (inBox(x, y, [90, 90, 210, 170])) return '#888888';
    return inBox(x, y, [30, 30, 140, 130]) ? '#111111' : '#ffffff';
  });
  for (const scan of [soft(boxes), soft(soft(boxes))]) {
    const { shapes } = tracePixels(scan, { palette: 'limited', colors: 3 });
    const gray = shapes.filter(shape => 'f' in shape && shape.f === '#888888');
    const corners = gray.flatMap(({ d }) =>
      [...d.matchAll(/([\d.]+) ([\d.]+)/g)].map(([, x, y]) => [+x, +y]),
    );
    // The gray box begins at 90 in both directions, so one limit serves x and y. A spur along the
    // edges of the dark box would run up or left, towards 30.
    expect(Math.min(...corners.flat())).toBeGreaterThan(84);
  }
});

test.each([
  ['a fleck', 0, [20, 21, 26, 23]],
  ['a large fleck between thick ends', 6, [11, 21, 35, 23]],
])('a dark line with a soft edge and %s is complete', (_, thickEnds, fleckBox) => {
  const [ground, line, fleck, edge, fill] = ['#faf6ee', '#311408', '#281209', '#461a09', '#c65517'];
  // The line fills rows 20 to 23, with the fleck inside. Rows 24 and 25 are the soft edge, except
  // at thick ends, where they belong to the line.
  const colorAt: Paint = (x, y) => {
    if (y < 20) return ground;
    if (inBox(x, y, fleckBox)) return fleck;
    if (y < 24 || (y < 26 && (x < thickEnds || x >= 46 - thickEnds))) return line;
    return y < 26 ? edge : fill;
  };
  const image = picture(46, 60, colorAt);
  // Labels are set by hand instead of by a search for colours, so the line is 1, the fleck 2 and
  // the edge 3 for certain.
  const labels = Int32Array.from({ length: 46 * 60 }, (_, i) =>
    [ground, line, fleck, edge, fill].indexOf(colorAt(i % 46, Math.floor(i / 46))),
  );
  const { comp, label } = labelComponents(labels, 46, 60);
  // Regions start with nothing but a label; `measureRegions` has to run before blends are
  // dissolved.
  const regions = Array.from(label, own => ({ label: own }) as Region);
  measureRegions(comp, regions, image);
  dissolveBlendRegions(comp, regions, image, 1);
  // Rows 20 to 23. Only label 1 may be left in them: the fleck has joined the line, and no part of
  // the line has gone to a neighbour.
  const found = new Set(comp.subarray(20 * 46, 24 * 46).map(n => regions[n].label));
  expect([...found]).toEqual([1]);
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
    // The path runs along the middle of the row and stops half a width before each end: 10.5
    // instead of 10, and 69.5 instead of 70.
    expect(shapes).toEqual([{ s: '#000000', sw: 1, d: 'M10.5 20.5L69.5 20.5' }]);
  });

  test('a spot is filled', () => {
    const image = picture(200, 100, (x, y) =>
      Math.hypot(x - 40, y - 50) < 25 || inBox(x, y, [80, 48, 190, 51]) ? '#000000' : '#ffffff',
    );
    const { shapes } = tracePixels(image, lines);
    // The disc is 50 pixels across, far above the maximum width of 12, so it is filled although
    // fills are off. Fills come before strokes in the result.
    expect(shapes.map(shape => ('sw' in shape ? shape.sw : 'spot'))).toEqual(['spot', 3]);
  });

  test('white lines on black are left out of a black ground', () => {
    const image = picture(80, 40, (x, y) => (inBox(x, y, [10, 20, 70, 23]) ? '#ffffff' : '#000000'));
    const { shapes } = tracePixels(image, lines);
    // The second subpath is the hole that the white line leaves. White itself is ignored and
    // becomes no stroke.
    expect(shapes).toEqual([{ f: '#000000', d: expect.stringMatching(/^M[^M]+M[^M]+$/) }]);
  });

  test('a bold T keeps both arms', () => {
    const image = picture(120, 120, (x, y) =>
      inBox(x, y, [20, 20, 100, 40]) || inBox(x, y, [50, 20, 70, 100]) ? '#000000' : '#ffffff',
    );
    // The bars are 20 pixels thick, so a maximum of 24 lets them become strokes.
    const { shapes } = tracePixels(image, { ...lines, strokeWidth: 24 });
    const xs = shapes.flatMap(({ d }) => [...d.matchAll(/[ML]([\d.]+) /g)].map(([, x]) => Number(x)));
    // A centreline that stops half a width before the end of an arm would reach x = 30 and 90. The
    // limits leave 5 pixels beyond that.
    expect(Math.min(...xs)).toBeLessThan(35);
    expect(Math.max(...xs)).toBeGreaterThan(85);
  });
});
