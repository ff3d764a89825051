/*
 * Builds one page with four traces of the same small picture, which is computed here pixel by
 * pixel. `traced` runs the tracer on it and stores options and result in a live group, with an
 * image node as the child.
 */
import { createGroup, createImage } from '../../src/core/document/create-node';
import type { GroupNode } from '../../src/core/document/node';
import type { Matrix } from '../../src/core/geometry/types';
import { normalizeTraceOptions, type TraceOptions } from '../../src/engines/tracing/trace-options';
import { tracePixels } from '../../src/engines/tracing/trace-pixels';
import type { NestedNodes } from '../fixtures/drawing';
import type { Gallery } from './gallery';
import { box, YELLOW } from './parts';

/**
 * The size of the picture in pixels, not of the page, which is why the yellow band below spells
 * out its 180.
 */
const [WIDTH, HEIGHT] = [120, 80];

/** A sun above a hill, with a line across both. */
function landscape(): Uint8ClampedArray<ArrayBuffer> {
  const data = new Uint8ClampedArray(4 * WIDTH * HEIGHT);
  for (let i = 0; i < WIDTH * HEIGHT; i++) {
    const [x, y] = [i % WIDTH, Math.floor(i / WIDTH)];
    // An ellipse around (50, 90) with radii 90 and 40. Its center lies below the last row, 79, so
    // only the upper part shows, from row 51 down.
    const isHill = ((x - 50) / 90) ** 2 + ((y - 90) / 40) ** 2 < 1;
    // The line is three rows thick where x / 4 is whole: at x = 40 it covers rows 29 to 31.
    const isLine = Math.abs(y - 20 - x / 4) < 1.5 && x > 10 && x < 110;
    const isSun = Math.hypot(x - 90, y - 22) < 12;
    const color = isLine ? 0x212529 : isSun ? 0xffd43b : isHill ? 0x2f9e44 : 0x74c0fc;
    // Four bytes for each pixel, with full alpha: 0xffd43b becomes 255, 212, 59, 255.
    data.set([color >> 16, (color >> 8) & 255, color & 255, 255], 4 * i);
  }
  return data;
}

function traced(
  transform: Matrix,
  given: Partial<TraceOptions>,
  extra: Partial<GroupNode> = {},
): NestedNodes {
  // `given` comes after the noise value and can replace it.
  const options = normalizeTraceOptions({ noise: 4, ...given });
  const result = tracePixels({ width: WIDTH, height: HEIGHT, data: landscape() }, options);
  const live = { kind: 'trace', preset: null, options, result: { ...result, key: 'made here' } };
  // The tracer works on untransformed pixels; the matrix goes to the image alone.
  return [createGroup([], { live, ...extra }), createImage('photo', WIDTH, HEIGHT, transform)];
}

/** What traced pictures bring. */
export const documents: Gallery = {
  traces: () => [
    box(0, 0, 180, 25, { fill: YELLOW }),
    traced([0.65, 0, 0, 0.65, 6, 6], {}),
    traced([0.6, 0.1, -0.1, 0.6, 102, 6], { strokes: true, strokeWidth: 5 }, { opacity: 0.6 }),
    traced([0.55, 0, 0, 0.55, 6, 68], { method: 'overlapping', ignoreWhite: true }),
    traced([0.55, 0, 0, 0.55, 100, 70], { mode: 'gray', grays: 4 }, { blendMode: 'multiply' }),
  ],
};
