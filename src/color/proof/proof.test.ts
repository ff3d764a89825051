import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { Preferences } from '../../core/document/preferences';
import { inkReflectance, pressStateOf, withoutBlack } from '../../engines/color/icc/press-inks';
import { colorTransform, proofTransform } from '../../engines/color/profiles/profile-transforms';
import { inkModelOf } from '../separations/ink-model';
import { fitColorFilter } from './fit-color-filter';
import { lutTexture3d } from './lut-texture';
import type { ProofLook } from './plate-look';
import { monitorProfileFilter } from './proof-filters';
import { proofSetupTransform } from './proof-setups';
import { separationsCpu } from './separations-cpu';

const inks = colorTransform('srgb', 'coatedWeb', { intent: 'relative', bpc: true })!;
const sample = (r: number, g: number, b: number, out: number[]) =>
  void inks.convert([r / 255, g / 255, b / 255]).forEach((ink, i) => {
    out[i] = ink;
  });
const lut = lutTexture3d(null, 2, rgb => rgb);

/** Returns a pixel as separations show it. */
function shown(look: Partial<ProofLook<Uint8ClampedArray>>, ...rgb: number[]): number[] {
  const { overprints, gain, blackRel } = inkModelOf('coatedWeb');
  const pixels = new Uint8ClampedArray([...rgb, 255]);
  separationsCpu(pixels, { mode: 'separations', lut, overprints, gain, blackRel, ...look }, sample);
  return [...pixels.slice(0, 3)];
}

test('a print shows what the press makes of a color, and each plate its own ink', () => {
  expect(shown({}, 255, 255, 255)).toEqual([255, 255, 255]);
  expect(Math.max(...shown({}, 0, 0, 0))).toBeLessThan(8);
  const [c, m, y, k] = inks.convert([0.2, 0.4, 0.6]);
  const { blackRel } = inkModelOf('coatedWeb');
  const printed = inkReflectance(pressStateOf('coatedWeb'), [c, m, y, k]);
  const wanted = printed.map((value, t) => 255 * withoutBlack(value, blackRel[t]));
  shown({}, 51, 102, 153).forEach((value, t) => {
    expect(Math.abs(value - wanted[t])).toBeLessThan(4);
  });
  expect(shown({ show: [false, false, false, false] }, 51, 102, 153)).toEqual([255, 255, 255]);
  const [gray, same] = shown({ single: 0, gain: 0 }, 51, 102, 153);
  expect(Math.abs(gray - 255 * (1 - c))).toBeLessThan(4);
  expect(same).toBe(gray);
});

test('spot inks are printed over the others', () => {
  const layer = (coverage: number, show = true) => ({
    absorb: [0, 0.6, 1] as const,
    show,
    coverage: new Uint8ClampedArray([coverage, 0, 0, 255]),
  });
  const look = { blackRel: [0, 0, 0] as const };
  expect(shown({ ...look, spots: [layer(0)] }, 255, 255, 255)).toEqual([255, 102, 0]);
  expect(shown({ ...look, spots: [layer(0, false)] }, 255, 255, 255)).toEqual([255, 255, 255]);
  expect(shown({ single: 5, spots: [layer(0), layer(90)] }, 0, 0, 0)).toEqual([90, 90, 90]);
});

test('a filter keeps grays and comes close to what can be printed', () => {
  const { convert } = proofTransform('srgb', 'coatedWeb')!;
  const { matrix, tables } = fitColorFilter(convert);
  const filtered = (rgb: number[]) =>
    tables.map((table, t) => {
      const value = rgb.reduce((sum, channel, i) => sum + channel * matrix[3 * t + i], 0);
      return table[Math.round(Math.min(1, Math.max(0, value)) * (table.length - 1))];
    });
  for (const gray of [0, 0.25, 0.5, 1])
    filtered([gray, gray, gray]).forEach((value, t) => {
      expect(value).toBeCloseTo(convert([gray, gray, gray])[t], 2);
    });
  const green = convert([0.5, 0.75, 0.25]);
  filtered([0.5, 0.75, 0.25]).forEach((value, t) => {
    expect(Math.abs(value - green[t])).toBeLessThan(0.06);
  });
});

test('each setup proofs the device that it names', () => {
  const app = { prefs: new Preferences(null) };
  const doc = drawing();
  const key = (setup: string) => proofSetupTransform(app, doc, setup)?.key;
  expect([key('cmyk'), key('mac18'), key('grayscale')]).toEqual([
    'proof:cmyk:srgb:coatedWeb:relative:true',
    'proof:rgb:mac18',
    undefined,
  ]);
  doc.transact('Assign', () => doc.updateRoot({ colorProfile: 'newsprint' }));
  expect(key('cmyk')).toContain('newsprint');
  app.prefs.set('proofCustom', { device: 'rgb:p3', preserve: true });
  expect(proofSetupTransform(app, doc, 'custom')).toMatchObject({ rgb: 'p3' });
  app.prefs.set('proofCustom', { device: 'cmyk:uncoated', paper: true });
  const paper = proofSetupTransform(app, doc, 'custom')!;
  expect(paper.key).toBe('proof:custom:srgb:cmyk:uncoated:relative:true:true:false');
  expect(Math.min(...paper.transform!.convert([1, 1, 1]))).toBeLessThan(0.99);
  expect(monitorProfileFilter('monitor')).toContain('values="1 0 0 0 0 0 1');
});
