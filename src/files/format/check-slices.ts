/*
 * Filters a raw slice list, then repairs what is left. A slice without a text id or usable
 * placement is dropped whole, while a bad optional field is only replaced or removed.
 */
import { type Field, isNumberList, isRecord, isText, mended, type Raw, soundList } from './check-values';

const oneOf =
  (...choices: string[]) =>
  (value: unknown) =>
    choices.includes(value as string);

const FIELDS: readonly Field[] = [
  ['name', isText, ''],
  ['type', oneOf('image', 'noImage', 'html'), 'image'],
  ...['url', 'target', 'message', 'alt', 'html'].map((key): Field => [key, isText, undefined]),
  ['align', oneOf('left', 'center', 'right'), undefined],
  ['valign', oneOf('top', 'middle', 'bottom'), undefined],
  ['bg', value => value === null || isText(value), undefined],
  ['export', isRecord, undefined],
];

/** Returns the valid slices. Their image and page options are checked when they are used. */
export function soundSlices(value: unknown): Raw[] {
  // Defaults are spread first because `mended` skips missing fields. A slice without a type
  // becomes an 'image' here; one with type 5 is reset by `FIELDS`.
  return (soundList(value, isSlice) ?? []).map(slice =>
    mended({ name: '', type: 'image', ...slice }, FIELDS),
  );
}

function isSlice(value: unknown): value is Raw {
  if (!isRecord(value) || !isText(value.id)) return false;
  const { kind, node, x, y, w, h } = value;
  if (kind === 'object') return isText(node);
  // NaN and infinity already fail in `isNumberList`, so the range test sees finite numbers. A
  // width of 0 or 2e9 rejects the slice.
  return (
    kind === 'user' &&
    isNumberList([x, y, w, h]) &&
    [x, y, w, h].every(each => Math.abs(Number(each)) <= 1e9) &&
    Math.min(Number(w), Number(h)) > 0
  );
}
