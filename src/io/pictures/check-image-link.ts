import { isFiniteNumber } from '../../base/numbers';
import { isRecord, isText, mended, type Raw } from '../../files/format/check-values';

/** Removes an invalid link or frame. An image without a link counts as embedded. */
export function withSoundLink(image: Raw): Raw {
  return mended(image, [
    ['link', isImageLink, undefined],
    ['frame', isFrame, undefined],
  ]);
}

const isNumberIfAny = (value: unknown) => value === undefined || isFiniteNumber(value);

const isImageLink = (value: unknown) =>
  isRecord(value) &&
  isText(value.name) &&
  isText(value.source === 'cirrane' ? value.path : value.source === 'url' && value.url) &&
  [value.size, value.modified].every(isNumberIfAny);

const isFrame = (value: unknown) =>
  isRecord(value) &&
  [value.x, value.y, value.w, value.h].every(isFiniteNumber) &&
  Number(value.w) > 0 &&
  Number(value.h) > 0;
