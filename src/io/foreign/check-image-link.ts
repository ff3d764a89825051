import { isFiniteNumber } from '../../base/numbers';
import { isRecord, isText, mended, type Raw } from '../../files/format/check-values';

/** An image whose link doesn't say which file it came from is an embedded one. */
export function withSoundLink(image: Raw): Raw {
  return mended(image, [['link', isImageLink, undefined]]);
}

const isImageLink = (value: unknown) =>
  isRecord(value) &&
  value.source === 'cirrane' &&
  [value.path, value.name].every(isText) &&
  [value.size, value.modified].every(isFiniteNumber);
