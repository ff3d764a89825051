import type { Matrix } from '../../core/geometry/types';
import { CompositeFont } from '../../engines/pdf/fonts/composite-font';
import { PdfDict, PdfName, type PdfValue } from '../../engines/pdf/objects/values';

/** The codes of half-width Latin letters in each collection, as pairs of first and last. */
const HALF_WIDE: Readonly<Record<string, readonly number[]>> = {
  Japan1: [1, 632],
  GB1: [1, 95, 814, 939],
  CNS1: [1, 98, 13_648, 13_742],
  Korea1: [1, 100, 8094, 8190],
};

/** The names of encodings, by the character collection that they belong to. */
const ORDERS: readonly [collection: string, names: RegExp][] = [
  ['Japan1', /^(?:(?:78|83pv|90msp?|90pv|Add|Ext)-(?:(?:RKSJ|EUC)-)?|RKSJ-|EUC-|UniJIS[\w-]*-)?[HV]$/],
  ['GB1', /^(?:Uni)?GB[\w-]*-[HV]$/],
  ['CNS1', /^(?:B5|ET|HK|CNS|UniCNS)[\w-]*-[HV]$/],
  ['Korea1', /^(?:KSC|UniKS)[\w-]*-[HV]$/],
];

/**
 * Returns the PDF description of a Chinese, Japanese or Korean font that a program refers to by its name and
 * encoding, such as "Ryumin-Light-90ms-RKSJ-H". Null for all other names.
 */
export function collectionFont(name: string): PdfDict | null {
  const parts = name.split(/-+/);
  for (let i = 1; i < parts.length; i++) {
    const order = parts.slice(i).join('-');
    const [collection] = ORDERS.find(([, names]) => names.test(order)) ?? [];
    if (collection) return description(parts.slice(0, i).join('-'), order, collection);
  }
  return null;
}

/** Creates a dictionary as in PDF files. */
export function pdfDict(entries: Record<string, PdfValue>): PdfDict {
  const dict = new PdfDict();
  for (const [key, value] of Object.entries(entries)) dict.set(key, value);
  return dict;
}

function description(font: string, order: string, collection: string): PdfDict {
  const ranges = HALF_WIDE[collection];
  const widths = ranges.flatMap((cid, i) => (i % 2 ? [cid, 500] : [cid]));
  const info = pdfDict({ Registry: 'Adobe', Ordering: collection, Supplement: 0 });
  return pdfDict({
    Subtype: PdfName.get('Type0'),
    BaseFont: PdfName.get(font),
    Encoding: PdfName.get(order),
    DescendantFonts: [pdfDict({ BaseFont: PdfName.get(font), CIDSystemInfo: info, W: widths })],
  });
}

/** A font from such a description. Its character maps have to be loaded first. */
export class CollectionFont extends CompositeFont {
  readonly own: Matrix = [0.001, 0, 0, 0.001, 0, 0];
  readonly isDrawn = false;
  readonly isReplaceable = true;
  readonly drawnWidths: ReadonlyMap<number, readonly [x: number, y: number]> = new Map();

  /** Splits a string into the bytes of each glyph. */
  letters(text: string): string[] {
    let at = 0;
    return this.cmap.codes(text).map(({ bytes }) => text.slice(at, (at += bytes)));
  }
}
