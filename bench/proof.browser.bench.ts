/*
 * Measures the parts of color proofing one after another: preparing the conversions, building
 * tables and fitting a filter, then drawing frames on the graphics card, on the processor and
 * through an SVG filter. Preparation comes first because the later steps use the prepared
 * transforms. One canvas serves as the source picture and a second one receives the results. The
 * second is also the one that ends up in the page for the filter test, so that test comes last.
 */
import { it } from 'vitest';
import { prepareLevels, sampleLevels } from '../src/color/proof/color-levels';
import { fitColorFilter } from '../src/color/proof/fit-color-filter';
import { lutTexture3d } from '../src/color/proof/lut-texture';
import type { ProcessPlates } from '../src/color/proof/plate-look';
import { proofFilterFromTransform } from '../src/color/proof/proof-filters';
import { renderProofOrSeparations, separationsGlAvailable } from '../src/color/proof/proof-gpu';
import { separationsCpu } from '../src/color/proof/separations-cpu';
import { colorTransform, proofTransform } from '../src/engines/color/profiles/profile-transforms';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const WIDTH = 1600;
const HEIGHT = 1000;

/** Creates a picture of gradients with hardly any equal pixels. */
function colorful(): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
  const across = context.createLinearGradient(0, 0, WIDTH, 0);
  // Seven stops go once around the color wheel, from 0 to 360 degrees.
  for (let i = 0; i <= 6; i++) across.addColorStop(i / 6, `hsl(${i * 60} 100% 50%)`);
  context.fillStyle = across;
  context.fillRect(0, 0, WIDTH, HEIGHT);
  const down = context.createLinearGradient(0, 0, 0, HEIGHT);
  down.addColorStop(0, '#fff');
  // Two stops at 0.5 switch from clear white to clear black at once. Canvas gradients blend color
  // and alpha separately, so a clear black here would turn the upper half gray.
  down.addColorStop(0.5, '#fff0');
  down.addColorStop(0.5, '#0000');
  down.addColorStop(1, '#000');
  context.fillStyle = down;
  context.fillRect(0, 0, WIDTH, HEIGHT);
  return context;
}

/** Returns the longest time for which the page was blocked while something ran. */
async function longestBlock(make: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  // Messages to itself come back without the minimum delay that browsers give nested timers. A gap
  // between two ticks is therefore time in which the page could do nothing else: ticks at 0, 2, 45
  // and 47 ms give 43.
  const channel = new MessageChannel();
  const tick = () => {
    const time = performance.now();
    longest = Math.max(longest, time - last);
    last = time;
    channel.port2.postMessage(null);
  };
  channel.port1.onmessage = tick;
  tick();
  await make();
  // Counts the stretch since the last message too, which would be missed if the work ended with a
  // long block. Removing the handler then ends the chain of messages.
  tick();
  channel.port1.onmessage = null;
  return longest;
}

/** Compares frames of a constantly changing canvas with and without an SVG filter. */
async function filteredFrames(context: CanvasRenderingContext2D, body: string): Promise<Ratio[]> {
  const { canvas } = context;
  document.body.append(canvas);
  // SVG filters work in linear RGB by default. The attribute keeps the values in sRGB, so that
  // they are not converted before and after the filter.
  document.body.insertAdjacentHTML(
    'beforeend',
    `<svg width="0" height="0"><filter id="bench-proof" color-interpolation-filters="sRGB">${body}</filter></svg>`,
  );
  const frames = 60;
  const run = async () => {
    const start = performance.now();
    for (let i = 0; i < frames; i++) {
      // Changes one column of pixels per frame, so that the browser has to filter the canvas anew
      // each time.
      context.fillRect(i, 0, 1, 1);
      await new Promise(requestAnimationFrame);
    }
    return (performance.now() - start) / frames;
  };
  // Must run before the style is set, since the filter then stays on the canvas. Both runs wait
  // for animation frames, so a frame takes at least as long as the display needs, and only the
  // difference shows the cost of the filter.
  const plain = await run();
  canvas.style.filter = 'url(#bench-proof)';
  const filtered = await run();
  return [
    {
      name: 'A frame through the filter of the browser, against one without it',
      ms: filtered,
      baseline: plain,
    },
    {
      name: 'What the filter adds, against 30 ms',
      ms: filtered - plain,
      baseline: onThisMachine(30),
      bound: 1,
    },
  ];
}

it('proofs and separations', { timeout: 300_000 }, async () => {
  const rows: Ratio[] = [];
  const proof = proofTransform('srgb', 'coatedWeb')!;
  const inks = colorTransform('srgb', 'coatedWeb', { intent: 'relative', bpc: true })!;
  rows.push({
    name: 'Longest block while the table of a proof is made, against 50 ms',
    ms: await longestBlock(() => proof.prepare()),
    baseline: onThisMachine(50),
    bound: 1,
  });
  // Awaited outside the measurement, so that the next row contains only the conversion of the
  // levels.
  await inks.prepare();
  rows.push({
    name: 'The same while its levels are converted',
    ms: await longestBlock(() => prepareLevels(inks)),
    baseline: onThisMachine(50),
    bound: 1,
  });
  const start = performance.now();
  const lut = lutTexture3d('bench', 33, proof.fast);
  rows.push({
    name: 'Its texture, against 50 ms',
    ms: performance.now() - start,
    baseline: onThisMachine(50),
    bound: 1,
  });
  const fit = performance.now();
  fitColorFilter(proof.convert);
  rows.push({
    name: 'Fitting a filter, against 50 ms',
    ms: performance.now() - fit,
    baseline: onThisMachine(50),
    bound: 1,
  });

  const context = colorful();
  const target = colorful();
  // An emulated graphics card is never used.
  if (separationsGlAvailable()) {
    const draw = () => {
      target.drawImage(renderProofOrSeparations(context.canvas, { mode: 'proof', lut })!, 0, 0);
    };
    rows.push({
      name: 'A frame on the graphics card, script alone, against 3 ms',
      ms: await bestTime(draw),
      baseline: onThisMachine(3),
      bound: 1,
    });
    rows.push({
      name: 'The same until a pixel can be read',
      ms: await bestTime(() => {
        draw();
        // Drawing calls may return before the graphics card is done; reading a pixel waits for the
        // result.
        target.getImageData(0, 0, 1, 1);
      }),
      baseline: onThisMachine(3),
    });
  }
  const sample = sampleLevels(inks);
  const table = lutTexture3d('bench-inks', 17, inks.fast);
  // The browser draws the picture only when a pixel is read.
  context.getImageData(0, 0, 1, 1);
  // The first frame is timed alone, because the best of several runs would hide work that is
  // needed only once.
  const first = performance.now();
  const frame = (plates?: ProcessPlates<Uint8ClampedArray>) => {
    // Reads slightly less than the full canvas. The plates below must have the same 1549 × 968
    // pixels, since they are matched to this data byte by byte.
    const pixels = context.getImageData(0, 0, 1549, 968);
    separationsCpu(pixels.data, { mode: 'separations', lut: table, plates }, sample);
    target.putImageData(pixels, 0, 0);
  };
  frame();
  rows.push({
    name: 'The first frame without one, against 50 ms',
    ms: performance.now() - first,
    baseline: onThisMachine(50),
    bound: 1,
  });
  rows.push({
    name: 'A frame without one, against 30 ms',
    ms: await bestTime(() => frame()),
    baseline: onThisMachine(30),
    bound: 1,
  });
  // Bars like very bold type, over plates with hardly any equal pixels.
  const plates = [0, 1, 2].map(channel => {
    const { data } = context.getImageData(0, 0, 1549, 968);
    // Copies one channel into all four bytes of a pixel. For channel 2, the bytes 4 to 7 all take
    // the value of byte 6.
    return data.map((_, i) => data[i - (i % 4) + channel]);
  });
  const k = new Uint8ClampedArray(1549 * 968 * 4).fill(255);
  for (let x = 0; x < 1549; x += 40) {
    // Clears the first 20 of every 40 pixels in a row. In row 1, the bar at `x` = 40 covers the
    // bytes from 6356 up to 6436. The last bar goes from 1520 to 1540, so 780 of 1549 columns are
    // black.
    for (let y = 0; y < 968; y++) k.fill(0, 4 * (y * 1549 + x), 4 * (y * 1549 + Math.min(1549, x + 20)));
  }
  rows.push({
    name: 'The same from the plates of four inks, with black on half of it',
    ms: await bestTime(() => frame([...plates, k])),
    baseline: onThisMachine(30),
    bound: 1,
  });
  rows.push(...(await filteredFrames(target, proofFilterFromTransform('bench', proof))));
  report('Proofs and separations, 1,600 × 1,000 pixels', rows);
});
