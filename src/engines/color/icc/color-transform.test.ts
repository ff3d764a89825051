/*
 * Exercises color transforms from profile bytes to converted colors. In the first two groups,
 * profiles are written, read back and built into models before `buildTransform` joins them, so an
 * error in any of these stages shows up here. The first group compares results with stored
 * reference colors, and the second checks which directions still work when a profile lacks tags.
 * The last group covers keys, chaining and lookup tables; its tests share `toPress` and `proof`,
 * whose tables stay cached once built.
 */
import { describe, expect, test } from 'vitest';
import { writeGrayProfile, writePressProfile, writeRgbProfile } from './built-in-profiles';
import { deltaE76, xyzToLab } from './color-math';
import { RGB_SPACES } from './color-spaces';
import { buildTransform, chainTransforms } from './color-transform';
import { type CurveSpec, makeCurve } from './icc-curve';
import type { IccTag } from './icc-profile';
import type { Triple } from './matrix3';
import { calibratedModel, LAB_PROFILE_MODEL } from './plain-models';
import { pressProfileModel } from './press-profile-model';
import { buildProfileModel, type ProfileModel } from './profile-model';
import { readIccProfile } from './read-profile';
import { writeIccProfile } from './write-profile';

const rgbModel = (key: string, version?: number) => {
  const { label, primaries, white, curve } = RGB_SPACES[key];
  return buildProfileModel(readIccProfile(writeRgbProfile(label, primaries, white, curve, version)), key);
};
const srgb = rgbModel('srgb');

/** Returns the visible difference between two colors of a device. */
function distance(model: ProfileModel, a: ArrayLike<number>, b: ArrayLike<number>): number {
  // Both colors go through the device's own relative conversion to Lab. Two ink mixtures with
  // different amounts therefore count as equal if they look the same.
  const look = model.toPcs('relative')!;
  return deltaE76(xyzToLab(look(a)), xyzToLab(look(b)));
}

/**
 * Reference values from another color engine for the same profile files: device values (0 to 255 or percent),
 * intent, black point compensation, and the result.
 */
describe('agrees with others about', () => {
  type Case = [from: number[], intent: string, bpc: boolean, to: number[]];
  const check = (source: ProfileModel, destination: ProfileModel, cases: Case[]) => {
    // Four-channel values are percentages and the others are bytes, so 100 becomes 1 for ink,
    // while 128 becomes about 0.502 for gray.
    const scale = (model: ProfileModel, values: number[]) =>
      values.map(value => value / (model.channels === 4 ? 100 : 255));
    for (const [from, intent, bpc, to] of cases) {
      const result = buildTransform(source, destination, { intent, bpc }).convert(scale(source, from));
      expect(distance(destination, result, scale(destination, to)), `${from} ${intent} ${bpc}`).toBeLessThan(
        0.5,
      );
    }
  };
  const pressModel = (key: string) => buildProfileModel(readIccProfile(writePressProfile(key)), key);

  test('matrix and gray profiles', () => {
    // Both versions must give the same numbers. Version 4 forces black point compensation only for
    // intents other than relative and absolute, and absolute ignores `bpc` altogether.
    for (const version of [2, 4])
      check(rgbModel('p3', version), rgbModel('rec2020', version), [
        [[255, 0, 0], 'relative', false, [226.7, 70.5, 0]],
        [[30, 200, 90], 'absolute', true, [108.7, 198.1, 101.9]],
      ]);
    const gray = (key: string) => buildProfileModel(readIccProfile(writeGrayProfile(key)), key);
    check(gray('dotgain20'), gray('gray18'), [
      [[128], 'relative', true, [131.1]],
      [[64], 'perceptual', false, [71.2]],
    ]);
  });

  test('what ink looks like', () => {
    const blue = [100, 0, 0, 0];
    const dark = [40, 30, 30, 100];
    const paper = [0, 0, 0, 0];
    // Compensation pulls the dark ink from about 30 down to nearly 0. Relative maps paper to pure
    // white, while absolute keeps its tint of 251, 251, 248. Absolute also leaves the dark ink
    // near 29 although `bpc` is set, since it only scales the white points.
    check(pressModel('coatedWeb'), srgb, [
      [blue, 'perceptual', false, [0, 150.04, 217.48]],
      [blue, 'relative', false, [0, 152, 218]],
      [dark, 'perceptual', true, [0, 2.09, 4.34]],
      [dark, 'relative', false, [29.26, 30.47, 30.76]],
      [dark, 'relative', true, [0, 1.19, 1.95]],
      [paper, 'relative', true, [255, 255, 255]],
      [paper, 'absolute', false, [251, 251, 248]],
      [dark, 'absolute', true, [28.64, 29.81, 29.61]],
    ]);
  });

  test('which ink prints a color', () => {
    const blue = [40, 90, 200];
    check(srgb, pressModel('newsprint'), [
      [blue, 'perceptual', false, [98.28, 45.95, 0, 0.39]],
      [blue, 'relative', false, [99.93, 41.32, 0, 0.43]],
      [blue, 'relative', true, [94.98, 38.84, 0, 0.36]],
      [blue, 'absolute', false, [99.74, 17.29, 0, 0.35]],
      [[0, 0, 0], 'relative', true, [60.23, 50.17, 46.74, 82.55]],
    ]);
  });
});

describe('profiles that have only a part of what others have', () => {
  const xyz = (...values: Triple[]): IccTag => ({ kind: 'XYZ', values });
  const trc = (spec: CurveSpec): IccTag => ({ kind: 'curve', curve: makeCurve(spec) });
  const identity = makeCurve({ kind: 'identity' });
  // The 2 × 2 × 2 grid with three outputs needs 24 numbers. All are equal, so the table returns
  // the same color for every input.
  const toLab = (value: number): IccTag => ({
    kind: 'mAB',
    inputs: 3,
    outputs: 3,
    clut: { grid: [2, 2, 2], inputs: 3, outputs: 3, data: new Float32Array(24).fill(value) },
    B: [identity, identity, identity],
  });
  const modelWith = (tags: [string, IccTag][], colorSpace = 'RGB ', pcs = 'XYZ ') =>
    buildProfileModel(readIccProfile(writeIccProfile({ deviceClass: 'scnr', colorSpace, pcs, tags })), 'x');

  test('without any table or curve there is no model', () => {
    expect(() => modelWith([['wtpt', xyz([1, 1, 1])]])).toThrow(
      'This profile has no color conversion tables.',
    );
  });

  test('a table to the connection space serves all intents, but nothing leads back', () => {
    const model = modelWith([['A2B0', toLab(0.5)]], 'RGB ', 'Lab ');
    // `toBe` compares identity: both intents must share one function, not merely give equal
    // results.
    expect(model.toPcs('saturation')).toBe(model.toPcs('relative'));
    // The constant table holds a middle gray, so green is well above 0 even though the input is
    // pure red.
    expect(buildTransform(model, srgb).convert([1, 0, 0])[1]).toBeGreaterThan(0.4);
    // `buildTransform` tries the requested intent, then perceptual, then relative, and throws only
    // when none of them has a conversion from the connection space.
    expect(() => buildTransform(srgb, model)).toThrow(
      '“Unnamed profile” cannot be used as a destination profile.',
    );
  });

  test('a table with other channels than the profile counts as missing, whatever curves there are', () => {
    const curves: [string, IccTag][] = [['kTRC', trc({ kind: 'gamma', gamma: 2 })]];
    expect(modelWith(curves, 'GRAY').toPcs('relative')).toBeTruthy();
    // The table takes three inputs but a gray profile has one channel. The model must not fall
    // back to the curve, which works on its own in the line above.
    expect(modelWith([...curves, ['A2B0', toLab(0.5)]], 'GRAY').toPcs('relative')).toBeUndefined();
  });

  test('flat primaries can be read and not written; a falling curve inverts to a falling one', () => {
    const gamma = trc({ kind: 'gamma', gamma: 2 });
    const names = ['rXYZ', 'gXYZ', 'bXYZ'];
    const flat = modelWith([
      ...names.map((name): [string, IccTag] => [name, xyz([0.3, 0.3, 0.3])]),
      ...['rTRC', 'gTRC', 'bTRC'].map((name): [string, IccTag] => [name, gamma]),
    ]);
    // Three equal primaries of 0.3 add up to a luminance of 0.9. Their matrix has identical
    // columns and thus no inverse, which is why `fromPcs` is missing.
    expect(flat.toPcs('relative')!([1, 1, 1])[1]).toBeCloseTo(0.9, 3);
    expect(flat.fromPcs('relative')).toBeUndefined();

    const negative = modelWith([['kTRC', trc({ kind: 'table', table: [1, 0.7, 0] })]], 'GRAY');
    // The table's middle entry, for input 0.5, is 0.7, so luminance 0.7 must lead back to 0.5.
    // Luminance 1 belongs to the first entry and leads back to 0.
    expect(negative.fromPcs('relative')!([0, 0.7, 0])[0]).toBeCloseTo(0.5, 3);
    expect(negative.fromPcs('relative')!([0, 1, 0])[0]).toBe(0);
  });
});

describe('a transform', () => {
  const press = pressProfileModel('coatedWeb');
  // The invalid intent becomes `relative`, as the key checked below shows.
  const toPress = buildTransform(srgb, press, { intent: 'nonsense', bpc: true });
  const proof = chainTransforms(toPress, buildTransform(press, srgb));

  test('is named by its profiles, intent and black point compensation', () => {
    expect(proof.key).toBe('srgb>press:coatedWeb|relative|1»press:coatedWeb>srgb|relative|0');
    expect([proof.nIn, proof.nOut, toPress.nOut]).toEqual([3, 3, 4]);
    // Calibrated models need keys that reflect their parameters, or transforms of different models
    // would share a cache key.
    expect(calibratedModel({ channels: 1 }).key).not.toBe(calibratedModel().key);
  });

  test('has a grid that holds its own colors exactly and comes near between them', async () => {
    const grid = await toPress.prepare();
    // `prepare` and `lut` share one cached table per size, so the same object must come back.
    expect(grid).toBe(toPress.lut());
    // A costly destination with a three-channel source gets 17 points per input instead of the
    // usual 33.
    expect(grid.n).toBe(17);
    // With 17 points, these inputs fall exactly on indices 3, 16 and 8. No interpolation is
    // involved, and the tolerance only has to absorb the rounding to 32-bit floats.
    const point = [3 / 16, 1, 0.5];
    expect(Math.max(...toPress.convert(point).map((v, i) => Math.abs(v - grid.eval(point)[i])))).toBeLessThan(
      1e-6,
    );
    // The chain's `convert` already reads the table of `toPress`, so this measures only the error
    // that the chain's own table adds.
    expect(distance(srgb, proof.fast([0.4, 0.5, 0.6]), proof.convert([0.4, 0.5, 0.6]))).toBeLessThan(1);
    const out = new Float32Array(4);
    expect(toPress.fast([1, 1, 1], out)).toBe(out);
    // Four inputs take the other interpolation path, which blends all corners of a cell instead of
    // using tetrahedra.
    const back = buildTransform(press, srgb);
    expect(distance(srgb, back.fast([0.2, 0.3, 0.4, 0.1]), back.convert([0.2, 0.3, 0.4, 0.1]))).toBeLessThan(
      0.5,
    );
  });

  test('reads Lab and calibrated colors', () => {
    // These channels decode to lightness 50 with both color axes at 0, so the result must be
    // neutral.
    const gray = buildTransform(LAB_PROFILE_MODEL, srgb).convert([0.5, 128 / 255, 128 / 255]);
    expect(gray.map(value => Math.round(value * 255))).toEqual([119, 119, 119]);
    // The matrix lists the XYZ values of red first, then those of green and blue. Read in rows
    // instead, pure red would not come out as red.
    const calibrated = calibratedModel({
      gamma: [2.2, 2.2, 2.2],
      matrix: [0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505],
    });
    const [r, g, b] = buildTransform(calibrated, srgb).convert([1, 0, 0]);
    expect([r > 0.99, g < 0.03, b < 0.03]).toEqual([true, true, true]);
  });
});
