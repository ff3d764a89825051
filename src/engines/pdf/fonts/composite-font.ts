import { PdfDict, PdfName, PdfStream, type PdfValue } from '../objects/values';
import { CMap } from './cmap';
import type { FontProgram } from './font-program';
import { type GlyphCommand, transformGlyph } from './glyph-pen';
import { isCMapLoaded, namedCMap } from './named-cmaps';
import { parseCMap } from './parse-cmap';
import { PdfFont, type PdfGlyph } from './pdf-font';

/** Numbers that a run of glyphs has in common, or one list for each. */
interface Run {
  first: number;
  last: number;
  values: readonly number[];
  /** Of how many numbers each glyph has its own; 0 where all have the same. */
  step: number;
}

/** A font with codes of several bytes, which stand for the numbers of glyphs (CIDs). */
export class CompositeFont extends PdfFont {
  override readonly vertical: boolean;
  protected readonly cmap: CMap;
  /** From the numbers of glyphs to text, for fonts that use the characters of one of the great collections. */
  private readonly collection: CMap | null;
  private readonly defaultWidth: number;
  private readonly widths: readonly Run[];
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
    this.widths = readRuns(descendant, 'W', 1);
    this.verticalRuns = this.vertical ? readRuns(descendant, 'W2', 3) : [];
    this.verticalDefaults = descendant?.numbers('DW2', 2) ?? [880, -1000];
    const map = descendant?.get('CIDToGIDMap');
    this.cidToGid = map instanceof PdfStream ? readMap(map) : null;
  }

  decode(text: string): PdfGlyph[] {
    return this.cmap.codes(text).map(({ code, bytes }) => this.glyph(code, bytes));
  }

  private glyph(code: number, bytes: number): PdfGlyph {
    // Codes of different lengths may be the same number.
    const key = code * 4 + bytes - 1;
    let glyph = this.glyphs.get(key);
    if (!glyph) {
      const found = this.cmap.lookup(code);
      const cid = typeof found === 'number' ? found : code;
      const [width = this.defaultWidth] = valuesAt(this.widths, cid);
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
    return typeof known === 'string' ? known : '';
  }

  protected outlineOf({ cid = 0 }: PdfGlyph, program: FontProgram): GlyphCommand[] | null {
    // Its glyphs have names only, which no code leads to.
    if (program.kind === 'type1') return null;
    if (program.kind === 'sfnt') {
      const scale = 1 / program.font.unitsPerEm;
      return transformGlyph(program.font.glyphPath(this.mapped(cid) ?? cid), [scale, 0, 0, scale, 0, 0]);
    }
    const { font } = program;
    const gid = font.isCID ? (font.cidToGid.get(cid) ?? this.mapped(cid)) : (this.mapped(cid) ?? cid);
    return gid === undefined ? null : transformGlyph(font.glyphPath(gid), font.matrix);
  }

  private mapped(cid: number): number | undefined {
    const map = this.cidToGid;
    return map && 2 * cid + 1 < map.length ? map[2 * cid] * 256 + map[2 * cid + 1] : undefined;
  }
}

function descendantOf(dict: PdfDict): PdfDict | null {
  const [descendant] = dict.array('DescendantFonts') ?? [];
  return descendant instanceof PdfDict ? descendant : null;
}

/** The CMaps that have to be loaded before a font can be read. */
export function cmapsNeeded(font: PdfValue | undefined): string[] {
  if (!(font instanceof PdfDict) || font.name('Subtype') !== 'Type0') return [];
  const encoding = font.get('Encoding');
  const used = encoding instanceof PdfStream ? encoding.dict.name('UseCMap') : font.name('Encoding');
  const collection = font.has('ToUnicode') ? null : collectionOf(descendantOf(font));
  return [used, collection].filter(name => name !== null).filter(name => !isCMapLoaded(name));
}

/** The CMap from the characters of a collection to text. */
function collectionOf(descendant: PdfDict | null): string | null {
  const system = descendant?.dict('CIDSystemInfo');
  const name = `${system?.get('Registry')}-${system?.get('Ordering')}`;
  return /^Adobe-(GB1|CNS1|Japan1|Korea1)$/.test(name) ? `${name}-UCS2` : null;
}

/** How strings are divided into codes. What can't be read counts as two bytes a glyph. */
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

/** Reads "first [numbers of each]" and "first last numbers", where each glyph has so many numbers. */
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

/** The numbers of a glyph; none where it has the usual ones. */
function valuesAt(runs: readonly Run[], cid: number): readonly number[] {
  const run = runs.findLast(({ first, last }) => cid >= first && cid <= last);
  if (!run) return [];
  return run.step
    ? run.values.slice((cid - run.first) * run.step, (cid - run.first + 1) * run.step)
    : run.values;
}
