/** Formats numbers, names and text for PDF files. All results are ASCII. */

/** Formats a number without an exponent and unnecessary zeros. Infinity and NaN become 0. */
export function formatPdfNumber(value: number, decimals = 4): string {
  if (!Number.isFinite(value)) return '0';
  // For most coordinates, which have few decimals, this is several times as fast as `toFixed`.
  const factor = 10 ** decimals;
  const scaled = value * factor;
  const size = Math.abs(scaled);
  if (size >= 1e15) return String(BigInt(Math.round(value)));
  const digits = Math.round(size);
  if (digits === 0) return '0';
  const whole = Math.floor(digits / factor);
  let rest = digits - whole * factor;
  const sign = scaled < 0 ? '-' : '';
  if (rest === 0) return `${sign}${whole}`;
  let places = decimals;
  while (rest % 10 === 0) {
    rest /= 10;
    places--;
  }
  return `${sign}${whole}.${String(rest).padStart(places, '0')}`;
}

/** Returns a text string, such as a title or the name of a layer or ink. */
export function pdfTextString(text: string): string {
  if (/^[\x20-\x7e]*$/.test(text)) return literal(text);
  let hex = 'FEFF';
  for (let i = 0; i < text.length; i++) hex += text.charCodeAt(i).toString(16).toUpperCase().padStart(4, '0');
  return `<${hex}>`;
}

/** Returns a URL. Characters other than plain ASCII are percent-encoded. */
export function pdfAddress(address: string): string {
  return literal(address.replace(/[^\x21-\x7e]+/g, encodeWellFormed));
}

function encodeWellFormed(text: string): string {
  try {
    return encodeURIComponent(text);
  } catch {
    // Half of a surrogate pair can't be encoded.
    return '';
  }
}

/** The characters of Windows-1252 from 128 on. Unused codes are spaces. */
const FROM_128 = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ';

/** Returns a string for a standard font, which only has the letters of Western Europe. */
export function pdfWinAnsiString(text: string): string {
  let string = '';
  for (const character of text) {
    const code = winAnsiCode(character);
    const plain = String.fromCharCode(code);
    if (code > 126) string += `\\${code.toString(8)}`;
    else string += '()\\'.includes(plain) ? `\\${plain}` : plain;
  }
  return `(${string})`;
}

/** Whether `pdfWinAnsiString` can show all characters of a text. */
export function isWinAnsi(text: string): boolean {
  return Array.from(text).every(character => character === '?' || winAnsiCode(character) !== 63);
}

function winAnsiCode(character: string): number {
  const point = character.codePointAt(0)!;
  if (point < 32) return 32;
  if (point < 127 || (point >= 160 && point <= 255)) return point;
  const index = FROM_128.indexOf(character);
  return index < 0 ? 63 : 128 + index;
}

/** Returns a name from any text, such as that of an ink. `missing` replaces an empty one. */
export function pdfName(text: string, missing: string): string {
  const bytes = new TextEncoder().encode(text || missing);
  let name = '/';
  for (const byte of bytes) {
    const character = String.fromCharCode(byte);
    name += /[A-Za-z0-9._-]/.test(character) ? character : `#${byte.toString(16).padStart(2, '0')}`;
  }
  return name;
}

export function hexString(bytes: Uint8Array): string {
  return `<${toHex(bytes)}>`;
}

export function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');
}

function literal(text: string): string {
  return `(${text.replace(/[\\()]/g, '\\$&')})`;
}
