import { keepLatest } from '../../base/keep-latest';
import { roundTo } from '../../base/numbers';
import { encodeSrgb } from '../../base/srgb-curve';
import { unit } from '../../engines/color/icc/color-math';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { tagOf } from '../../engines/color/icc/icc-profile';
import { invert3, type Matrix3, multiply3 } from '../../engines/color/icc/matrix3';
import { profileModelOf, resolveProfileId } from '../../engines/color/profiles/profile-registry';
import { proofTransform } from '../../engines/color/profiles/profile-transforms';
import type { App } from '../../shell/app/app';
import { type ColorFilter, fitColorFilter, sampleCurve } from './fit-color-filter';
import { isPrepared } from './prepared-transforms';
import { proofSetupTransform } from './proof-setups';

/** Markup of SVG filter primitives. */
export type FilterBody = string;

/**
 * Returns the filter for a proof setup. Returns null if the setup has no conversion or it isn't ready yet.
 */
export function proofFilterBody(app: App, setup: string): FilterBody | null {
  const proof = proofSetupTransform(app, app.editor?.doc ?? null, setup);
  if (!proof) return null;
  if (proof.rgb) return monitorProfileFilter(proof.rgb);
  if (proof.transform && !isPrepared(proof.transform)) return null;
  return proofFilterFromTransform(proof.key, proof.transform);
}

const MOST_FITTED = 25;
const fitted = new Map<string, ColorFilter>();

/** Returns the filter that approximates a conversion. Cached by key. */
export function proofFilterFromTransform(key: string, transform: ColorTransform | null): FilterBody {
  if (!transform) return IDENTITY;
  const filter = fitted.get(key) ?? keepLatest(fitted, key, fitColorFilter(transform.convert), MOST_FITTED);
  return svgColorMatrix(filter.matrix, filter.offset) + svgComponentTransfer(filter.tables);
}

/** Returns a filter that interprets color values in another RGB profile. */
export function monitorProfileFilter(profile: string): FilterBody {
  // The monitor shows these values unchanged.
  if (profile === 'srgb' || profile === 'monitor') return IDENTITY;
  const id = resolveProfileId(profile, 'RGB');
  const model = profileModelOf(id);
  const screen = profileModelOf('srgb')?.matrix;
  if (model?.profile && model.matrix && !model.lutBased && screen) {
    const { profile: parsed, matrix } = model;
    const curves = ['rTRC', 'gTRC', 'bTRC'].map(
      signature => (value: number) => tagOf(parsed, signature, 'curve')!.curve.eval(value),
    );
    return throughLight(curves, matrix, screen);
  }
  return proofFilterFromTransform(`rgb:${id}`, proofTransform('srgb', id, { preserve: true }));
}

function throughLight(
  curves: readonly ((value: number) => number)[],
  toXyz: Matrix3,
  screen: Matrix3,
): FilterBody {
  const encoded = sampleCurve(value => encodeSrgb(unit(value)), 65);
  return (
    svgComponentTransfer(curves.map(curve => sampleCurve(curve))) +
    svgColorMatrix(multiply3(invert3(screen)!, toXyz)) +
    svgComponentTransfer([encoded, encoded, encoded])
  );
}

const text = (values: readonly number[]): string => values.map(value => roundTo(value, 5)).join(' ');

/** Expects one table each for red, green and blue. */
function svgComponentTransfer(tables: readonly (readonly number[])[]): FilterBody {
  const functions = tables.map(
    (table, i) => `<feFunc${'RGB'[i]} type="table" tableValues="${text(table.map(unit))}"/>`,
  );
  return `<feComponentTransfer>${functions.join('')}</feComponentTransfer>`;
}

function svgColorMatrix(m: Matrix3, offset: readonly number[] = [0, 0, 0]): FilterBody {
  const rows = [0, 1, 2].map(row => [...m.slice(3 * row, 3 * row + 3), 0, offset[row]]);
  return `<feColorMatrix type="matrix" values="${text([...rows.flat(), 0, 0, 0, 1, 0])}"/>`;
}

const IDENTITY = svgColorMatrix([1, 0, 0, 0, 1, 0, 0, 0, 1]);
