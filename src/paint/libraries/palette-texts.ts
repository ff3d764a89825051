import { hexToRgb, isHexColor, normalizeHex, rgbToHex } from '../../engines/paint/color';
import { rgbSwatchName } from '../../engines/paint/swatches';
import { isRecord, isText } from '../../files/format/check-values';
import { paintToCss } from '../../shell/ui/paint-swatch';
import type { LibrarySwatch } from './library-swatch';
import { readLibrarySwatches } from './read-library-swatch';
import { isSwatchExchange, readSwatchExchange } from './swatch-exchange';

/** The swatches and name read from a file. */
export interface SwatchFile {
  name: string;
  swatches: LibrarySwatch[];
}

/** Writes the solid colors as a GIMP palette, one per line. */
export function writeGpl(name: string, swatches: readonly LibrarySwatch[]): string {
  const colors = swatches.flatMap(swatch => {
    if (swatch.paint.type !== 'solid') return [];
    const { r, g, b } = hexToRgb(swatch.paint.color);
    const channels = [r, g, b].map(channel => String(channel).padStart(3)).join(' ');
    return `${channels}\t${oneLine(swatch.name)}`;
  });
  return ['GIMP Palette', `Name: ${oneLine(name)}`, '#', ...colors, ''].join('\n');
}

/** Writes a style sheet with a custom property for each paint that CSS can express. */
export function writeSwatchCss(name: string, swatches: readonly LibrarySwatch[]): string {
  const lines = [`/* ${cssComment(name)} */`, ':root {'];
  const used = new Set<string>();
  let current: string | undefined;
  for (const { name, paint, group } of swatches) {
    const value = paint.type === 'pattern' ? null : paintToCss(paint);
    if (!value) continue;
    if (group !== current && group) lines.push(`  /* ${cssComment(group)} */`);
    current = group;
    lines.push(`  ${cssCustomPropertyName(name, used)}: ${value};`);
  }
  return [...lines, '}', ''].join('\n');
}

/** Returns a unique custom property name for a swatch and adds it to `used`. */
export function cssCustomPropertyName(name: string, used: Set<string>): string {
  const plain = name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  const slug = plain || 'swatch';
  const base = /^\d/.test(slug) ? `--c-${slug}` : `--${slug}`;
  let candidate = base;
  for (let k = 2; used.has(candidate); k++) candidate = `${base}-${k}`;
  used.add(candidate);
  return candidate;
}

/**
 * Reads swatches from a file of any supported format, which is detected from its content. Returns null if it
 * has none.
 */
export function parseSwatchFile(bytes: Uint8Array, fileName = 'Library'): SwatchFile | null {
  if (!isSwatchExchange(bytes)) return parseSwatchText(new TextDecoder().decode(bytes), fileName);
  try {
    const { swatches } = readSwatchExchange(bytes);
    return swatches.length ? { name: withoutExtension(fileName), swatches } : null;
  } catch {
    // The reason doesn't matter: the user can only choose another file.
    return null;
  }
}

/** Reads a JSON library, a GIMP palette or a list of colors. */
export function parseSwatchText(text: string, fileName = 'Library'): SwatchFile | null {
  const trimmed = text.trim();
  const name = withoutExtension(fileName);
  return trimmed.startsWith('{') ? parseLibrary(trimmed, name) : parseLines(trimmed, name);
}

function parseLibrary(text: string, fileName: string): SwatchFile | null {
  let content: unknown;
  try {
    content = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isRecord(content)) return null;
  const entries = [content.swatches, content.items].find(Array.isArray) ?? [];
  const swatches = readLibrarySwatches(entries);
  return swatches.length ? { name: isText(content.name) ? content.name : fileName, swatches } : null;
}

function parseLines(text: string, fileName: string): SwatchFile | null {
  let name = fileName;
  const swatches: LibrarySwatch[] = [];
  const add = (color: string, called = '') => {
    const named = called && called !== 'Untitled' ? called : rgbSwatchName(color);
    swatches.push({ name: named, paint: { type: 'solid', color } });
  };
  for (const each of text.split(/\r?\n/)) {
    const line = each.trim();
    const [first = '', ...rest] = line.split(/\s+/);
    const isColor = isHexColor(first);
    if (!line || (line.startsWith('#') && !isColor) || /^(gimp palette|columns:)/i.test(line)) continue;
    const title = /^name:(.*)$/i.exec(line);
    const numbers = /^(\d{1,3})\s+(\d{1,3})\s+(\d{1,3})(?:\s+(.*))?$/.exec(line);
    if (title) name = title[1].trim() || fileName;
    else if (numbers) {
      const [r, g, b] = numbers.slice(1, 4).map(channel => Math.min(255, Number(channel)));
      add(rgbToHex({ r, g, b }), numbers[4]);
    } else if (isColor) add(normalizeHex(first), rest.join(' '));
  }
  return swatches.length ? { name, swatches } : null;
}

/** Removes everything that would end a CSS comment. */
function cssComment(text: string): string {
  // Removing one end marker can join the characters around it into another, so repeat until nothing changes.
  for (let before = ''; before !== text; ) {
    before = text;
    text = text.replaceAll('*/', '');
  }
  return text;
}

const oneLine = (text: string) => text.replace(/\s+/g, ' ');

const withoutExtension = (fileName: string) => fileName.replace(/\.[^.]*$/, '');
