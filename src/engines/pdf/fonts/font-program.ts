import { type PdfDict, PdfStream } from '../objects/values';
import { type CffFont, readCff } from './cff';
import { SfntFont } from './truetype';
import { readType1, type Type1Font } from './type1';

/** An embedded font file, which contains the outlines. */
export type FontProgram =
  | { kind: 'sfnt'; font: SfntFont }
  /** `sfnt` is the file that contained it. */
  | { kind: 'cff'; font: CffFont; sfnt?: SfntFont }
  | { kind: 'type1'; font: Type1Font };

/** Reads the font file of a descriptor; null if there is none or it is unusable. */
export function readFontProgram(descriptor: PdfDict | null): FontProgram | null {
  const [trueType, compact, type1] = ['FontFile2', 'FontFile3', 'FontFile'].map(key => {
    const value = descriptor?.get(key);
    return value instanceof PdfStream ? value : null;
  });
  try {
    const data = (trueType ?? compact ?? type1)?.decoded;
    if (!data) return null;
    // Detect the type from the data, since some files state a wrong one.
    const start = String.fromCharCode(...data.subarray(0, 4));
    const isSfnt = SFNT_STARTS.has(start);
    const isType1 = start.startsWith('%!') || start.startsWith('\x80\x01');
    if (isSfnt || (trueType && !isType1)) return fromSfnt(new SfntFont(data));
    if (compact && !isType1) return { kind: 'cff', font: readCff(data) };
    return { kind: 'type1', font: readType1(data, { length1: type1?.dict.num('Length1') }) };
  } catch {
    return null;
  }
}

const SFNT_STARTS = new Set(['\0\x01\0\0', 'true', 'OTTO', 'ttcf']);

const fromSfnt = (sfnt: SfntFont): FontProgram =>
  sfnt.cff ? { kind: 'cff', font: sfnt.cff, sfnt } : { kind: 'sfnt', font: sfnt };
