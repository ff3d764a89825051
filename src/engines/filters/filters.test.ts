/*
 * Puts the gallery filters through small synthetic pictures and checks properties of the results
 * instead of stored images: sound color values, equal bytes when the work is divided, no traces of
 * reused memory, and similar strength at different resolutions. `disc` draws many of the pictures,
 * and `run` sends one filter through the whole stack with a fixed seed, which keeps noise
 * repeatable. The broad tests take their lists from GALLERY_FILTERS, so a filter added there is
 * tested without changes here. The last tests cover parameters, labels, blurs and sampling on
 * their own.
 */
import { describe, expect, it, test } from 'vitest';
import { bandsOf, joinBands } from './filter-bands';
import { type FilterJob, runFilterJob } from './filter-job';
import { clampFilterParams } from './gallery/gallery-filter';
import { GALLERY_FILTERS } from './gallery/gallery-filters';
import { galleryGrow, galleryLabel, makeGalleryEntry, runGalleryStack } from './gallery/gallery-stack';
import { gaussianBlur } from './gaussian-blur';
import { luminance } from './mix-colors';
import { cellHash } from './noise';
import { type PixelPlanes, pixelsToPlanes, planesToPixels } from './pixel-planes';
import { reusingPlanes, unwrittenPlane } from './plane-memory';
import { sampleClamped, sampleZero } from './sampling';
import { blurColor, edgePreservingSmooth, motionBlur } from './soften';

/**
 * An entry without values passes undefined on. The `!` takes for granted that makeGalleryEntry
 * knows the name.
 */
const stack = (...entries: [string, object?][]) => ({
  stack: entries.map(([filter, values]) => makeGalleryEntry(filter, values as Record<string, unknown>)!),
  scale: 1,
});

/** A picture with a disc on nothing, `k` pixels a point; its right half may be lighter. */
function disc(k = 1, [r, g, b] = [200, 60, 40], lighter = 0): PixelPlanes {
  const side = 48 * k;
  const bytes = new Uint8ClampedArray(4 * side * side);
  for (let i = 0; i < side * side; i++) {
    const distance = Math.hypot((i % side) + 0.5 - side / 2, Math.floor(i / side) + 0.5 - side / 2);
    // The disc has a radius of 0.4 sides, 19.2 pixels when `k` is 1. Alpha falls from 255 to 0
    // between half a pixel inside that radius and half a pixel outside.
    const alpha = 255 * Math.min(1, Math.max(0, side * 0.4 - distance + 0.5));
    const more = i % side > side / 2 ? lighter : 0;
    bytes.set([r + more, g + more, b + more, alpha], 4 * i);
  }
  return pixelsToPlanes(bytes, side, side);
}

function run(planes: PixelPlanes, filter: string, values: object = {}, k = 1): PixelPlanes {
  const bounds = { x: 0, y: 0, w: planes.w, h: planes.h };
  const context = { k, finalK: k, ox: 0, oy: 0, seed: 9, bounds, isPhoto: false };
  return runGalleryStack(planes, stack([filter, values]), context);
}

/** How strongly neighboring pixels differ on average. */
function roughness({ r, a, w }: PixelPlanes): number {
  let sum = 0;
  let count = 0;
  for (let i = 1; i < r.length; i++) {
    // Skips pairs that wrap from the end of one row to the start of the next, and pairs that touch
    // the soft edge, so that only differences inside the shape count.
    if (i % w === 0 || a[i] < 0.99 || a[i - 1] < 0.99) continue;
    sum += Math.abs(r[i] - r[i - 1]);
    count++;
  }
  return (255 * sum) / count;
}

test.each([...GALLERY_FILTERS.keys()])('%s answers colors for every pixel, of any picture', filter => {
  // Black and a single transparent pixel are the cases in which divisions by lightness, alpha or
  // size can go wrong. NaN fails both comparisons below, so it is caught as well.
  for (const planes of [disc(), disc(1, [0, 0, 0]), pixelsToPlanes(new Uint8ClampedArray(4), 1, 1)]) {
    const { r, g, b, a } = run(planes, filter);
    for (const plane of [r, g, b, a]) expect(plane.every(value => value >= 0 && value <= 1)).toBe(true);
  }
  // The step of 50 between the halves gives something to change even to filters that leave flat
  // colors alone.
  const halves = disc(1, [120, 90, 60], 50);
  expect(planesToPixels(run(halves, filter))).not.toEqual(planesToPixels(halves));
});

test('a picture that is divided among workers becomes the same, byte for byte', () => {
  // Soft and hard edges, flat areas, grain, and nothing around them.
  const [w, h] = [50, 331];
  const bytes = Uint8ClampedArray.from({ length: 4 * w * h }, (_, at) => {
    const [i, channel] = [at >> 2, at & 3];
    const [x, y] = [i % w, Math.floor(i / w)];
    // Clamping makes this opaque up to about 10 pixels beside the center and transparent from
    // about 28 on. Distances along the columns count a fifth, so the first and last rows are
    // empty.
    if (channel === 3) return 400 - 14 * Math.hypot(x - 25, (y - 165) / 5);
    const grain = y % 100 < 50 ? (Math.imul(at + 1, 48271) >>> 7) % 40 : 0;
    return 90 + 60 * Math.sin(x / 9 + channel) + (y % 64 > 40 ? 70 : 0) + grain;
  });
  const differing = [...GALLERY_FILTERS].filter(([filter, { params, reach }]) =>
    [0, 0.4, 1].some((share, n) => {
      if (!reach) return false;
      // The three rounds use the minimum, 40 percent and the maximum of each number, at 1, 1.7 and
      // 2.4 pixels a point. A select takes the option with the index of the round, so a longer
      // list has only its first three tried.
      const values = Object.entries(params).map(([name, param]) => {
        if (param.type === 'select') return [name, param.options[n % param.options.length].value];
        return [name, param.type === 'number' ? param.min + (param.max - param.min) * share : param.def];
      });
      const k = 1 + 0.7 * n;
      const job: FilterJob = {
        type: 'gallery',
        settings: stack([filter, Object.fromEntries(values)]),
        bytes: bytes.slice(),
        w,
        h,
        context: {
          k,
          finalK: k,
          ox: -3,
          oy: -5,
          seed: 7,
          isPhoto: false,
          bounds: { x: 3, y: 5, w: w - 6.3, h: h - 10.7 },
        },
      };
      // Every band gets its own copy of the bytes, so nothing written there can reach another band
      // or the undivided job, which runs last.
      const answers = bandsOf(job, 5).map(band => runFilterJob({ ...band, bytes: band.bytes.slice() }));
      const joined = joinBands(new Uint8ClampedArray(bytes.length), answers);
      return runFilterJob(job).some((value, i) => value !== joined[i]);
    }),
  );
  expect(differing.map(([filter]) => filter)).toEqual([]);
});

test('what earlier jobs have left in memory shows in no picture', () => {
  const bytes = planesToPixels(disc(1, [120, 90, 60], 50)) as FilterJob['bytes'];
  const context = { k: 1, finalK: 1, ox: 0, oy: 0, seed: 3, isPhoto: false };
  const differing = [...GALLERY_FILTERS.keys()].filter(filter => {
    // Fills the reusable memory with 0.25 and then with NaN before the same job. A filter that
    // reads a value before writing it would calculate with different numbers in the two runs. 2 **
    // 22 values cover about 1,800 planes of 48 by 48.
    const [first, second] = [0.25, Number.NaN].map(left => {
      reusingPlanes(() => unwrittenPlane(2 ** 22).fill(left));
      return runFilterJob({
        type: 'gallery',
        settings: stack([filter]),
        bytes: bytes.slice(),
        w: 48,
        h: 48,
        context: { ...context, bounds: { x: 0, y: 0, w: 48, h: 48 } },
      });
    });
    return first.some((value, i) => value !== second[i]);
  });
  expect(differing).toEqual([]);
});

test('sums that run down a picture are exact, so that they are the same wherever they began', () => {
  const [w, h, cut] = [40, 200, 60];
  // What bright rows leave behind would show in the dark ones below.
  const valueAt = (i: number) => cellHash(i, 3, 0) * (i < 90 * w ? 1 : 1e-9);
  // The index is shifted by the rows left out, so both pictures have the same values in the rows
  // they share.
  const plane = (from: number) =>
    Float32Array.from({ length: w * (h - from) }, (_, i) => valueAt(i + w * from));
  // The second picture starts at row 60 and has only 30 of the 90 bright rows. Rounding errors
  // that a running sum carried along from them would differ between the two.
  const pictures = [0, cut].map(from => {
    const channel = plane(from);
    return { w, h: h - from, r: channel, g: channel, b: channel, a: channel };
  });
  const softeners: ((planes: PixelPlanes) => PixelPlanes)[] = [
    planes => blurColor(planes, 6),
    planes => motionBlur(planes, 1, 30),
    planes => edgePreservingSmooth(planes, 18),
  ];
  for (const soften of softeners) {
    const [whole, part] = pictures.map(soften);
    // Row 99 of the whole picture is row 39 of the part. Rows above that are not compared, since
    // the softeners may need neighbors there that the part doesn't have.
    expect(whole.r.subarray(w * (cut + 39))).toEqual(part.r.subarray(w * 39));
  }
});

describe('lettering in one color', () => {
  it.each(['photocopy', 'basRelief', 'chrome', 'plasticWrap', 'posterEdges', 'inkOutlines', 'watercolor'])(
    'has edges with %s',
    filter => {
      // The disc has the same color in all pixels, even in transparent ones, so alpha is the only
      // thing in the picture that edges can come from.
      const result = run(disc(), filter);
      const light = luminance(result).filter((_, i) => result.a[i] === 1);
      expect(Math.max(...light) - Math.min(...light)).toBeGreaterThan(0.1);
    },
  );
});

describe('a filter', () => {
  it('is as strong in print documents as on the screen', () => {
    for (const filter of ['grain', 'filmGrain']) {
      // If a grain covers 4 by 4 pixels in print, only about one pair of neighbors in four lies
      // across a border between grains. The average difference is then about a quarter of that on
      // the screen, and an eighth leaves some room.
      const [screen, print] = [run(disc(), filter), run(disc(4), filter, {}, 4)].map(roughness);
      expect(print).toBeGreaterThan(screen / 8);
    }
    const average = (planes: PixelPlanes) =>
      luminance(planes).reduce((sum, value) => sum + value) / planes.r.length;
    const glow = (k: number) => average(run(disc(k, [90, 160, 220]), 'glowingEdges', {}, k));
    expect(glow(4) / glow(1)).toBeGreaterThan(0.6);
  });

  it('keeps something of an object that is smaller than its cells', () => {
    const { a } = run(disc(), 'crystallize', { size: 300 });
    expect(a.some(alpha => alpha === 1)).toBe(true);
  });

  it.each(['watercolor', 'dryBrush', 'paintDaubs'])('leaves no gaps in a thin outline: %s', filter => {
    // A white area below a black line that covers half of two rows, and of one pixel a little less.
    const side = 40;
    const bytes = new Uint8ClampedArray(4 * side * side);
    for (let i = 10 * side; i < side * side; i++) bytes.set([255, 255, 255, 255], 4 * i);
    for (let x = 0; x < side; x++) {
      // The line becomes 127 in row 10, but 139 in column 20, which is a difference of 0.05. The
      // limit of 0.1 permits this, but not a gap through which the white area shows.
      const cover = x === 20 ? 116 : 128;
      bytes.set([0, 0, 0, cover], 4 * (9 * side + x));
      bytes.set([255 - cover, 255 - cover, 255 - cover, 255], 4 * (10 * side + x));
    }
    const { r } = run(pixelsToPlanes(bytes, side, side), filter);
    const line = r.subarray(10 * side, 11 * side);
    expect(Math.max(...line) - Math.min(...line)).toBeLessThan(0.1);
  });

  it('leaves no speckles in flat colors', () => {
    const { r, a } = run(disc(), 'cutout');
    expect(new Set(r.filter((_, i) => a[i] === 1)).size).toBe(1);
  });
});

test('values from outside become sound ones', () => {
  const filter = GALLERY_FILTERS.get('smartBlur')!;
  // Null counts like 0 and is raised to the minimum of 0.1, while an unknown option and a missing
  // one get their defaults. A radius of 3.14 stays as it is in spite of its step of 0.1.
  expect(clampFilterParams(filter, { radius: 3.14, threshold: null, quality: 'best', other: 1 })).toEqual({
    radius: 3.14,
    threshold: 0.1,
    quality: 'medium',
    mode: 'normal',
  });
  const glow = GALLERY_FILTERS.get('neonGlow')!;
  // Halves are rounded upwards, as Math.round does, so -2.5 becomes -2.
  expect(clampFilterParams(glow, { size: -2.5, brightness: '4.6', color: '#AABBCC' })).toEqual({
    size: -2,
    brightness: 5,
    color: '#aabbcc',
  });
});

test('a stack is named after its only filter, and grows by all', () => {
  const { stack: entries } = stack(['spatter', { radius: 10 }], ['glass', { distortion: 4 }]);
  expect([galleryLabel(entries), galleryLabel(entries.slice(1)), galleryLabel([])]).toEqual([
    'Effect Gallery',
    'Glass',
    'Effect Gallery',
  ]);
  expect(galleryGrow({ stack: entries, scale: 1 }, null)).toBe(7);
  expect(galleryGrow({ stack: entries, scale: 2 }, null)).toBe(14);
});

test('blurs widen evenly from the smallest on', () => {
  const point = new Float32Array(41).fill(0);
  point[20] = 1;
  const width = (sigma: number) => {
    const blurred = gaussianBlur(point, 41, 1, sigma);
    // This is the standard deviation of the blurred point, which should be close to sigma. Even
    // for a sigma of 4, the row has 5 sigmas of room on both sides.
    return Math.sqrt(blurred.reduce((sum, value, i) => sum + value * (i - 20) ** 2, 0));
  };
  // A precision of 0 digits accepts ratios between 0.5 and 1.5. The comparison after it makes sure
  // that small radii aren't rounded to the same blur.
  for (const sigma of [0.5, 0.8, 1.2, 1.9, 2.5, 4]) expect(width(sigma) / sigma).toBeCloseTo(1, 0);
  expect(width(0.5)).toBeLessThan(width(0.6));
});

test('pictures are read between their pixels', () => {
  const row = new Float32Array([1, 3]);
  expect([sampleClamped(row, 2, 1, 0.5, 0), sampleClamped(row, 2, 1, -5, -5)]).toEqual([2, 1]);
  // Everything outside counts as 0, so half a pixel before the first one there is half of its
  // value left.
  expect([sampleZero(row, 2, 1, -0.5, 0), sampleZero(row, 2, 1, -5, 0)]).toEqual([0.5, 0]);
});
