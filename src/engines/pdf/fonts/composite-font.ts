import { once } from '../../../base/once';
import { PdfDict, PdfName, PdfStream, type PdfValue } from '../objects/values';
import { CMap } from './cmap';
import type { FontProgram } from './font-program';
import { glyphNameToUnicode } from './glyph-names';
import { type GlyphCommand, transformGlyph } from './glyph-pen';
import { isCMapLoaded, namedCMap } from './named-cmaps';
import { parseCMap } from './parse-cmap';
import { PdfFont, type PdfGlyph } from './pdf-font';
import { usualGlyphNames } from './truetype';

/** Metrics of a range of glyphs: the same for all, or a list with those of each glyph. */
interface Run {
  first: number;
  last: number;
  values: readonly number[];
  /** How many numbers of the list each glyph has; 0 if all glyphs have the same ones. */
  step: number;
}

/** Fonts whose glyph numbers tell their letters, even if the font itself is missing. */
const IN_USUAL_ORDER = /^(Arial|Courier ?New|Times ?New ?Roman|Verdana)/;

/** The names of their first glyphs. Two of the usual ones are only in fonts for Macintosh. */
const firstGlyphs = once(() =>
  usualGlyphNames().filter(name => name !== 'nonbreakingspace' && name !== 'apple'),
);

/** A font with codes of several bytes, which stand for glyph numbers (CIDs). */
export class CompositeFont extends PdfFont {
  override readonly vertical: boolean;
  protected readonly cmap: CMap;
  /** Maps glyph numbers to text, for fonts that use a standard character collection. */
  private readonly collection: CMap | null;
  private readonly defaultWidth: number;
  private readonly cidWidths: readonly Run[];
  private readonly verticalRuns: readonly Run[];
  private readonly verticalDefaults: readonly number[];
  private readonly cidToGid: Uint8Array | null;
  private readonly glyphs = new Map<number, PdfGlyph>();

  constructor(dict: PdfDict) {
    const descendant = descendantOf(dict);
    super(dict, descendant?.dict('FontDescriptor') ?? null);
    this.cmap = encodingCMap(dict.get('Encoding'));
    this.vertical = this.cmap.vertical;
    const name = collectionOf(descendant);
    this.collection = name ? namedCMap(name) : null;
    this.defaultWidth = descendant?.num('DW', 1000) ?? 1000;
    this.cidWidths = readRuns(descendant, 'W', 1);
    this.verticalRuns = this.vertical ? readRuns(descendant, 'W2', 3) : [];
    this.verticalDefaults = descendant?.numbers('DW2', 2) ?? [880, -1000];
    const map = descendant?.get('CIDToGIDMap');
    this.cidToGid = map instanceof PdfStream ? readMap(map) : null;
  }

  decode(text: string): PdfGlyph[] {
    return this.cmap.codes(text).map(({ code, bytes }) => this.glyph(code, bytes));
  }

  private glyph(code: number, bytes: number): PdfGlyph {
    // Codes of different lengths may have the same value.
    const key = code * 4 + bytes - 1;
    let glyph = this.glyphs.get(key);
    if (!glyph) {
      const found = this.cmap.lookup(code);
      const cid = typeof found === 'number' ? found : code;
      const [width = this.defaultWidth] = valuesAt(this.cidWidths, cid);
      const space = bytes === 1 && code === 32;
      glyph = { code, cid, unicode: this.textOf(code, cid), width: width / 1000, space };
      if (this.vertical) {
        const [y, way] = this.verticalDefaults;
        const [advance = way, vx = width / 2, vy = y] = valuesAt(this.verticalRuns, cid);
        Object.assign(glyph, { vx: -vx / 1000, vy: -vy / 1000, advance: advance / 1000 });
      }
      this.glyphs.set(key, glyph);
    }
    return glyph;
  }

  private textOf(code: number, cid: number): string {
    const told = this.toUnicode?.lookup(code);
    if (typeof told === 'string') return told;
    if (this.toUnicodeIdentity) return String.fromCharCode(code);
    const known = this.collection?.lookup(cid);
    if (typeof known === 'string') return known;
    const isKnown = IN_USUAL_ORDER.test(this.baseFont) && !this.hasOutlines;
    return isKnown ? glyphNameToUnicode(firstGlyphs()[cid] ?? '') : '';
  }

  protected outlineOf({ cid = 0 }: PdfGlyph, program: FontProgram): GlyphCommand[] | null {
    // These font programs only have glyph names, which codes of several bytes don't provide.
    if (program.kind === 'type1') return null;
    const { font } = program;
    const isCID = 'isCID' in font && font.isCID;
    const gid = isCID
      ? (font.cidToGid.get(cid) ?? this.cidToGidMapped(cid))
      : (this.cidToGidMapped(cid) ?? cid);
    return gid === undefined ? null : transformGlyph(font.glyphPath(gid), font.matrix);
  }

  private cidToGidMapped(cid: number): number | undefined {
    const map = this.cidToGid;
    return map && 2 * cid + 1 < map.length ? map[2 * cid] * 256 + map[2 * cid + 1] : undefined;
  }
}

function descendantOf(dict: PdfDict): PdfDict | null {
  const [descendant] = dict.array('DescendantFonts') ?? [];
  return descendant instanceof PdfDict ? descendant : null;
}

/** Returns the names of the CMaps that have to be loaded before a font can be read. */
export function cmapsNeeded(font: PdfValue | undefined): string[] {
  if (!(font instanceof PdfDict) || font.name('Subtype') !== 'Type0') return [];
  const encoding = font.get('Encoding');
  const used = encoding instanceof PdfStream ? encoding.dict.name('UseCMap') : font.name('Encoding');
  const collection = font.has('ToUnicode') ? null : collectionOf(descendantOf(font));
  return [used, collection].filter(name => name !== null).filter(name => !isCMapLoaded(name));
}

/** Returns the name of the CMap from a character collection to text. */
function collectionOf(descendant: PdfDict | null): string | null {
  const system = descendant?.dict('CIDSystemInfo');
  const name = `${system?.get('Registry')}-${system?.get('Ordering')}`;
  return /^Adobe-(GB1|CNS1|Japan1|Korea1)$/.test(name) ? `${name}-UCS2` : null;
}

/** Returns the CMap that splits strings into codes. If it can't be read, each glyph has two bytes. */
function encodingCMap(encoding: PdfValue | undefined): CMap {
  if (encoding instanceof PdfName)
    return namedCMap(encoding.name) ?? CMap.identity(encoding.name.endsWith('-V'));
  if (!(encoding instanceof PdfStream)) return CMap.identity();
  try {
    const cmap = parseCMap(encoding.decoded, { resolveUse: namedCMap });
    const used = encoding.dict.name('UseCMap');
    if (used && !cmap.map.size && !cmap.ranges.length) cmap.add(namedCMap(used) ?? CMap.identity());
    if (!cmap.codespace.length) cmap.codespace.push({ bytes: 2, lo: 0, hi: 0xffff });
    return cmap;
  } catch {
    return CMap.identity();
  }
}

function readMap(stream: PdfStream): Uint8Array | null {
  try {
    return stream.decoded;
  } catch {
    return null;
  }
}

/**
 * Reads metrics in the forms "first [numbers of each]" and "first last numbers". Each glyph has `step`
 * numbers.
 */
function readRuns(dict: PdfDict | null, key: string, step: number): Run[] {
  const runs: Run[] = [];
  const list = dict?.array(key) ?? [];
  for (let at = 0; at + 1 < list.length; ) {
    const [first, second] = [list[at], list[at + 1]];
    const isList = Array.isArray(second);
    const all = isList
      ? second.map(each => dict?.xref?.fetch(each) ?? each)
      : list.slice(at + 2, at + 2 + step);
    const values = all.map(each => (typeof each === 'number' ? each : 0));
    const last = isList ? Number(first) + Math.floor(values.length / step) - 1 : Number(second);
    if (typeof first === 'number' && values.length >= step)
      runs.push({ first, last, values, step: isList ? step : 0 });
    at += isList ? 2 : 2 + step;
  }
  return runs;
}

/** Returns the numbers of a glyph; none if it has the default ones. */
function valuesAt(runs: readonly Run[], cid: number): readonly number[] {
  const run = runs.findLast(({ first, last }) => cid >= first && cid <= last);
  if (!run) return [];
  return run.step
    ? run.values.slice((cid - run.first) * run.step, (cid - run.first + 1) * run.step)
    : run.values;
}
