import { it } from 'vitest';
import type { RasterImage } from '../src/base/raster-image';
import { tracePixels } from '../src/engines/tracing/trace-pixels';
import { TRACE_PRESETS } from '../src/live/trace/trace-presets';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

/** The size to which a picture of 1,633 × 1,225 pixels is reduced before tracing. */
const [width, height] = [1200, 900];
const scale = width / 1633;

function picture(colorAt: (x: number, y: number, grain: number) => readonly number[]): RasterImage {
  const data = new Uint8ClampedArray(4 * width * height);
  let seed = 1;
  for (let i = 0; i < width * height; i++) {
    seed = (seed * 48_271) % 2_147_483_647;
    data.set([...colorAt(i % width, Math.floor(i / width), (seed % 25) - 12), 255], 4 * i);
  }
  return { width, height, data };
}

/** Soft shapes, edges and grain. */
const photo = picture((x, y, grain) => {
  const soft = 90 * Math.sin(x / 110) * Math.cos(y / 80) + 25 * Math.sin((x + y) / 9);
  const edge = (x % 240) + (y % 180) > 220 ? 40 : 0;
  return [0, 1, 2].map(c => 120 + soft * (1 - c / 3) + edge * (c - 1) + grain);
});

/** Rings and hatching in ink. */
const drawing = picture((x, y) => {
  const ring = Math.hypot((x % 200) - 100, (y % 180) - 90) % 24 < 5;
  const hatch = y > 540 && (x + y) % 30 < 4;
  return ring || hatch ? [20, 20, 20] : [250, 250, 250];
});

it('tracing', async () => {
  const rows: Ratio[] = [];
  for (const [what, image, preset, bound] of [
    ['a photo of 2 million pixels', photo, 'colors-16', 2000],
    ['a drawing', drawing, 'bw', 500],
  ] as const) {
    const { label, options } = TRACE_PRESETS.find(({ id }) => id === preset)!;
    rows.push({
      name: `${label} of ${what}, against ${bound} ms`,
      ms: await medianTime(() => tracePixels(image, options, { scale }), 3),
      baseline: onThisMachine(bound),
      bound: 1,
    });
  }
  report('Tracing', rows);
});
