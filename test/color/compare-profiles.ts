/*
 * Measures color conversions against those of the command `transicc` and fails when they look too
 * different. Profiles are written to a folder first, because the other program reads files. Each
 * profile is then paired in both directions with Lab and with the screen profile, and `compare`
 * sends the same random colors through both programs. The count of pairs beyond the limits decides
 * the exit code.
 */
import { spawnSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { seededRandom } from '../../src/base/random';
import { deltaE76, xyzToLab } from '../../src/engines/color/icc/color-math';
import { buildTransform } from '../../src/engines/color/icc/color-transform';
import { LAB_PROFILE_MODEL } from '../../src/engines/color/icc/plain-models';
import {
  buildProfileModel,
  type ProfileModel,
  RENDERING_INTENTS,
} from '../../src/engines/color/icc/profile-model';
import { readIccProfile } from '../../src/engines/color/icc/read-profile';
import { listProfiles } from '../../src/engines/color/profiles/profile-registry';

const COLORS = 1500;
/**
 * The name by which `transicc` knows its built-in Lab profile. It is no path, so `modelOf` answers
 * it with a model of its own.
 */
const LAB = '*Lab4';
/**
 * The limits are distances by `deltaE76`, for the average and for the worst color.
 */
const MEAN = 0.5;
const MOST = 2;

/** Converts the same colors here and with Little CMS, from and to each profile, and prints how far apart they look. */
const [folder, ...given] = process.argv.slice(2);
/**
 * A profile without content has no file and is left out.
 */
const own = listProfiles().flatMap(({ id, bytes }) => {
  const content = bytes();
  const path = join(folder, `${id}.icc`);
  if (content) writeFileSync(path, content);
  return content ? [path] : [];
});
const screen = join(folder, 'srgb.icc');
/**
 * The fixed seed makes runs repeatable, but the pairs draw from one sequence: a further profile
 * changes the colors of those after it.
 */
const random = seededRandom(1);
let failures = 0;
for (const path of [...own, ...given])
  for (const [from, to] of [
    [path, LAB],
    [LAB, path],
    [path, screen],
    [screen, path],
  ])
    compare(from, to);
console.log(failures ? `${failures} comparisons beyond the limits` : 'all within the limits');
process.exitCode = failures ? 1 : 0;

function compare(from: string, to: string): void {
  const source = modelOf(from);
  const destination = modelOf(to);
  // Both results are channels of the destination, so both go through its own way back to Lab and
  // are compared as they look.
  const look = destination.toPcs('relative');
  // Some profiles can't be used in both directions; such a pair is skipped without counting as a
  // failure.
  if (!look || !source.toPcs('relative') || !destination.fromPcs('relative')) return;
  const colors = Array.from({ length: COLORS }, () => Array.from({ length: source.channels }, random));
  const results = RENDERING_INTENTS.flatMap((intent, i) =>
    [false, true].map(bpc => {
      // The index serves as the number of the intent, so the order of `RENDERING_INTENTS` must
      // match that of `transicc`. `-n` gives bare numbers, `-c0` turns precalculation off, and
      // `-b` asks for black point compensation.
      const flags = ['-n', '-c0', '-d1', `-t${i}`, ...(bpc ? ['-b'] : [])];
      const theirs = transicc([...flags, `-i${from}`, `-o${to}`], colors, source, destination);
      const transform = buildTransform(source, destination, { intent, bpc });
      const distances = colors.map((color, at) =>
        deltaE76(xyzToLab(look(transform.convert(color))), xyzToLab(look(theirs[at]))),
      );
      return { mean: distances.reduce((sum, each) => sum + each, 0) / COLORS, most: Math.max(...distances) };
    }),
  );
  const mean = Math.max(...results.map(each => each.mean));
  const most = Math.max(...results.map(each => each.most));
  // Written as a negation so that NaN, which is not below any limit, counts as too far.
  const isFar = !(mean < MEAN && most < MOST);
  if (isFar) failures++;
  const names = `${basename(from)} > ${basename(to)}`.padEnd(44);
  console.log(`${names} mean ${mean.toFixed(3)}  most ${most.toFixed(2)}${isFar ? '  TOO FAR' : ''}`);
}

function modelOf(path: string): ProfileModel {
  return path === LAB ? LAB_PROFILE_MODEL : buildProfileModel(readIccProfile(readFileSync(path)), path);
}

/** What it prints beside the colors is a warning about a profile, and fails the run. */
function transicc(
  args: string[],
  colors: number[][],
  source: ProfileModel,
  destination: ProfileModel,
): number[][] {
  const input = colors.map(color => scale(source, color, false).join(' ')).join('\n');
  const { stdout, stderr } = spawnSync('transicc', args, { input: `${input}\n`, encoding: 'utf8' });
  const warnings = stderr.split('\n').filter(line => line && !/^(?:LittleCMS|Copyright)/.test(line));
  if (warnings.length) throw new Error(`${args.join(' ')}: ${warnings.join(' ')}`);
  return stdout
    .trim()
    .split('\n')
    .map(line => scale(destination, line.trim().split(/\s+/).map(Number), true));
}

/** Between channels from 0 to 1 and the numbers that people know: Lab, percent of ink, 0 to 255. */
function scale({ colorSpace, channels }: ProfileModel, values: number[], back: boolean): number[] {
  // Half of a channel is 127.5 in RGB and 50 with four inks. In Lab it is 50 for the first channel
  // and 127.5 - 128 = -0.5 for the others.
  const size = (i: number) => (colorSpace === 'Lab ' ? (i ? 255 : 100) : channels === 4 ? 100 : 255);
  const shift = (i: number) => (colorSpace === 'Lab ' && i ? 128 : 0);
  return values.map((value, i) =>
    back ? Math.min(1, Math.max(0, (value + shift(i)) / size(i))) : value * size(i) - shift(i),
  );
}
