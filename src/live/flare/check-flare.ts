import { isFiniteNumber } from '../../base/numbers';
import { isColor, isPaint } from '../../files/format/check-paints';
import { isRecord, type Raw, soundLike } from '../../files/format/check-values';
import { FLARE_DEFAULTS } from './flare-record';

/**
 * Validates an imported flare. Returns null without a valid position, and resets other invalid fields to
 * their defaults.
 */
export function checkFlare(node: Raw): Raw | null {
  if (!['cx', 'cy', 'ex', 'ey'].every(key => isFiniteNumber(node[key]))) return null;
  const { center, halo, rays, rings } = FLARE_DEFAULTS;
  const sound: Raw = {};
  for (const [key, model] of Object.entries({ center, halo, rays, rings }))
    if (node[key] !== undefined) sound[key] = soundLike(node[key] as object, model);
  if (!isFiniteNumber(node.seed)) sound.seed = 1;
  if (!isColor(node.color)) sound.color = FLARE_DEFAULTS.color;
  const { colorFields } = node;
  if (colorFields !== undefined && !(isRecord(colorFields) && isPaint({ ...colorFields, type: 'solid' })))
    sound.colorFields = undefined;
  return Object.keys(sound).some(key => sound[key] !== node[key]) ? { ...node, ...sound } : node;
}
