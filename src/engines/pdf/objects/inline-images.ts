import { byteText } from './lexer';
import { fullFilterName } from './stream-filters';
import { PdfDict, PdfName, type PdfStream, type PdfValue } from './values';

/** The full names of the short keys in inline images. */
const INLINE_IMAGE_KEYS: Readonly<Record<string, string>> = {
  W: 'Width',
  H: 'Height',
  BPC: 'BitsPerComponent',
  CS: 'ColorSpace',
  D: 'Decode',
  IM: 'ImageMask',
  F: 'Filter',
  DP: 'DecodeParms',
  I: 'Interpolate',
};

const SPACES: Readonly<Record<string, string>> = {
  G: 'DeviceGray',
  RGB: 'DeviceRGB',
  CMYK: 'DeviceCMYK',
  I: 'Indexed',
};

/** Returns the dictionary with full names. */
export function expandInlineImageDict(dict: PdfDict): PdfDict {
  const full = new PdfDict(dict.xref);
  for (const [key, value] of dict.map) {
    const name = Object.hasOwn(INLINE_IMAGE_KEYS, key) ? INLINE_IMAGE_KEYS[key] : key;
    if (name === 'ColorSpace') full.set(name, Array.isArray(value) ? value.map(fullSpace) : fullSpace(value));
    else if (name === 'Filter' && value instanceof PdfName)
      full.set(name, PdfName.get(fullFilterName(value.name)));
    else full.set(name, value);
  }
  return full;
}

function fullSpace(value: PdfValue): PdfValue {
  return value instanceof PdfName && Object.hasOwn(SPACES, value.name)
    ? PdfName.get(SPACES[value.name])
    : value;
}

/** Larger pictures aren't cached. */
const LARGEST_KEY = 4096;

/**
 * Returns a cache key for a small picture; undefined for a large one. Old programs draw letters as pictures,
 * and repeat the data with each use.
 */
export function inlineImageKey({ dict, raw }: PdfStream): string | undefined {
  return raw.length > LARGEST_KEY ? undefined : `${textOf(dict)}|${byteText(raw)}`;
}

function textOf(value: PdfValue): string {
  if (Array.isArray(value)) return `[${value.map(textOf).join(' ')}]`;
  if (value instanceof PdfDict)
    return Array.from(value.map, ([key, each]) => `/${key} ${textOf(each)}`).join(' ');
  return String(value);
}
