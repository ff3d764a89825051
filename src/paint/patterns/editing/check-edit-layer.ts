import { deepEqual } from '../../../base/equal';
import { PATTERN_DEFAULTS } from '../../../engines/paint/pattern-definitions';
import { isRecord, isText, type Raw, soundLike } from '../../../files/format/check-values';
import { PATTERN_EDIT_DEFAULTS } from './edit-layer';

const MODEL = { ...PATTERN_DEFAULTS, ...PATTERN_EDIT_DEFAULTS, isNew: false, cx: 0, cy: 0 };
const NOWHERE = { x: 0, y: 0 };

/**
 * Validates the pattern editing state of a layer from a file. Without a valid pattern id it becomes an
 * ordinary layer.
 */
export function withSoundEditState(layer: Raw): Raw {
  const { pattern, ...plain } = layer;
  if (pattern === undefined) return layer;
  if (!isRecord(pattern) || !isText(pattern.id) || !pattern.id) return plain;
  const sound = {
    ...MODEL,
    ...soundLike(pattern, MODEL),
    swatchId: isText(pattern.swatchId) ? pattern.swatchId : null,
    offset: { ...NOWHERE, ...soundLike(pattern.offset, NOWHERE) },
  };
  // Return the same record if nothing changed: callers report any other as damage.
  return deepEqual(sound, pattern) ? layer : { ...plain, pattern: sound };
}
