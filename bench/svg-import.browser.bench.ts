import { it } from 'vitest';
import { nextTask } from '../src/base/time-slices';
import { parseSvgText } from '../src/engines/svg/parse-svg';
import { svgToDocument } from '../src/io/svg/reader/open-svg';
import { SvgImporter } from '../src/io/svg/reader/svg-importer';
import { onThisMachine, type Ratio, report } from './measure';

const COUNT = 50_000;

/** Creates a 10 MB map: outlines of land and lakes, some with curves, in a few dozen colors. */
function map(): string {
  let seed = 1;
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647;
  const step = () => ((random() - 0.5) * 12).toFixed(2);
  const line = () => `l${step()},${step()}`;
  const curve = () => `c${step()},${step()} ${step()},${step()} ${step()},${step()}`;
  const paths = Array.from({ length: COUNT }, (_, i) => {
    const pieces = Array.from({ length: i % 5 ? 11 : 4 }, i % 5 ? line : curve);
    const start = `M${(random() * 2000).toFixed(2)},${(random() * 2000).toFixed(2)}`;
    const color = `#${(0x1000000 + (i % 40) * 98317).toString(16).slice(-6)}`;
    return `<path id="way${i}" fill="${color}" stroke="#333" stroke-width=".3" d="${start}${pieces.join('')}z"/>`;
  });
  const areas = Array.from({ length: 50 }, (_, i) => paths.slice(i * 1000, (i + 1) * 1000).join('\n'));
  const groups = areas.map((area, i) => `<g id="area${i}">${area}</g>`);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="200mm" height="200mm" viewBox="0 0 2000 2000">${groups.join('\n')}</svg>`;
}

/** The baseline: parses the file with the browser and reads the numbers of each path. */
function readNumbers(text: string): number {
  let count = 0;
  for (const path of parseSvgText(text).svg.querySelectorAll('path'))
    count += path
      .getAttribute('d')!
      .match(/-?[\d.]+/g)!
      .map(Number).length;
  return count;
}

/** Returns the longest time for which the page is blocked during the work, in milliseconds. */
async function longestWait(work: () => Promise<unknown>): Promise<number> {
  let isRunning = true;
  const end = work().finally(() => {
    isRunning = false;
  });
  let longest = 0;
  for (let last = performance.now(); isRunning; last = performance.now()) {
    await nextTask();
    longest = Math.max(longest, performance.now() - last);
  }
  await end;
  return longest;
}

it('SVG import', async () => {
  const text = map();
  const time = async (run: () => unknown) => {
    const start = performance.now();
    await run();
    return performance.now() - start;
  };
  const name = `open a map of ${COUNT} paths and ${(text.length / 1e6).toFixed(0)} MB, against parsing it and reading its numbers`;
  const runs: Ratio[] = [];
  for (let i = 0; i < 8; i++)
    runs.push({
      name,
      ms: await time(() => svgToDocument(text)),
      baseline: await time(() => readNumbers(text)),
      bound: 1.5,
    });
  // The first run is always slower.
  const counted = runs.slice(1).sort((a, b) => a.ms / a.baseline - b.ms / b.baseline);
  const parsed = new SvgImporter(text);
  const wait = await longestWait(() => parsed.runAsync());
  report('SVG import', [
    counted[counted.length >> 1],
    {
      name: 'the longest wait of the page once the browser has parsed it, against 16 ms',
      ms: wait,
      baseline: onThisMachine(16),
      bound: 1,
    },
  ]);
});
