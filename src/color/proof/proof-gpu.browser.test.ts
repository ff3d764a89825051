import { afterEach, beforeEach, expect, test } from 'vitest';
import { colorTransform, proofTransform } from '../../engines/color/profiles/profile-transforms';
import { inkModelOf } from '../separations/ink-model';
import { looksByProfile } from './ink-colors';
import { lutTexture3d } from './lut-texture';
import type { ProofLook } from './plate-look';
import { renderOnCpu } from './proof-cpu';
import { acceptImitatedGpu, renderProofOrSeparations } from './proof-gpu';

beforeEach(() => acceptImitatedGpu(true));
afterEach(() => acceptImitatedGpu(false));

const SIDE = 24;

function picture(paint: (x: number, y: number) => string): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width: SIDE, height: SIDE });
  const context = canvas.getContext('2d')!;
  for (let y = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++) {
      context.fillStyle = paint(x, y);
      context.fillRect(x, y, 1, 1);
    }
  return canvas;
}

function pixelsOf(canvas: HTMLCanvasElement): Uint8ClampedArray {
  const copy = Object.assign(document.createElement('canvas'), { width: SIDE, height: SIDE }).getContext(
    '2d',
  )!;
  copy.drawImage(canvas, 0, 0);
  return copy.getImageData(0, 0, SIDE, SIDE).data;
}

test('with and without a graphics card a picture looks the same', async () => {
  const colors = picture((x, y) => `hsl(${x * 15} ${100 - y * 2}% ${20 + y * 3}%)`);
  const ink = picture((x, y) => `hsl(0 0% ${x > y ? 100 : x * 4}%)`);
  const plates = [7, 11, 13].map(step => picture((x, y) => `hsl(0 0% ${(x * step + y * 3) % 100}%)`));
  plates.push(ink);
  const inks = colorTransform('srgb', 'coatedWeb', { intent: 'relative', bpc: true })!;
  const proof = proofTransform('srgb', 'coatedWeb')!;
  await proof.prepare();
  const screen = colorTransform('coatedWeb', 'srgb', { intent: 'relative', bpc: true })!;
  const { overprints, gain, blackRel } = inkModelOf('coatedWeb');
  const print = {
    mode: 'separations',
    lut: lutTexture3d(null, 17, inks.fast),
    overprints,
    gain,
    blackRel,
  } as const;
  const spots = [
    { absorb: [0.1, 0.5, 0.9] as const, show: true, coverage: ink },
    { absorb: [0.9, 0.1, 0] as const, show: false, coverage: ink },
  ];
  const looks: [ProofLook<HTMLCanvasElement>, typeof inks][] = [
    [{ mode: 'proof', lut: lutTexture3d(null, 33, proof.fast) }, proof],
    [print, inks],
    [{ ...print, spots, show: [true, false, true, true] }, inks],
    [{ ...print, single: 1 }, inks],
    [{ ...print, plates, spots }, inks],
    [{ ...print, plates: [...plates.slice(0, 3), null] }, inks],
    [{ ...print, plates: [null, plates[1], null, ink], single: 1 }, inks],
    [{ ...print, plates, single: 3 }, inks],
    [{ ...print, spots, single: 4 }, inks],
    [{ ...print, ...looksByProfile(screen), blackRel: [0, 0, 0], plates }, inks],
  ];
  for (const [look, transform] of looks) {
    const quick = pixelsOf(renderProofOrSeparations(colors, look)!);
    const slow = pixelsOf(renderOnCpu(colors, look, transform));
    const differences = quick.map((value, i) => Math.abs(value - slow[i]));
    expect(differences.reduce((sum, value) => sum + value, 0) / quick.length).toBeLessThan(1.5);
    expect(Math.max(...differences)).toBeLessThan(12);
  }
});
