/*
 * Translates the objects of a running program to the value classes of the PDF engine.
 * `psToPdfObject` walks through arrays and dictionaries and hands each `ColorSpace` entry to
 * `colorSpaceValue`. Where a color space contains a procedure, the interpreter runs it: at once to
 * fill a lookup table, or through a `ComputedFunction` for tints.
 */
import { parseColorSpace } from '../../engines/pdf/objects/color-spaces';
import { ComputedFunction } from '../../engines/pdf/objects/functions';
import { PdfDict, PdfName, PdfStream, type PdfValue } from '../../engines/pdf/objects/values';
import { dataSource } from './filters';
import type { PostScriptInterpreter } from './interpreter';
import { PsArray, PsDict, PsFile, PsName, type PsObject, PsString } from './objects';

/**
 * Arrays and dictionaries can contain themselves, so recursion needs a limit. Depths 0 to 12 are
 * converted; below that, the value becomes null or DeviceGray.
 */
const DEEPEST = 12;

/** Converts PostScript objects to PDF values. Both describe shadings and functions in the same way. */
export function psToPdfObject(ps: PostScriptInterpreter, object: PsObject, depth = 0): PdfValue {
  if (depth > DEEPEST) return null;
  if (typeof object !== 'object' || object === null) return object;
  if (object instanceof PsName) return PdfName.get(object.name);
  if (object instanceof PsString) return object.text();
  if (object instanceof PsArray) {
    // Reports the size before the copy is made: 100 elements count as 1600.
    ps.allocate(16 * object.len);
    return object.list().map(each => psToPdfObject(ps, each, depth + 1));
  }
  if (!(object instanceof PsDict)) return null;
  const dict = new PdfDict();
  for (const [key, value] of object.map) {
    // `DataSource` is left out because it becomes the content of the stream below, not an entry.
    if (typeof key !== 'string' || key === 'DataSource') continue;
    const isSpace = key === 'ColorSpace';
    dict.set(key, isSpace ? colorSpaceValue(ps, value) : psToPdfObject(ps, value, depth + 1));
  }
  const data = object.get('DataSource');
  // The copy keeps the stream unchanged if the program writes to its string later.
  if (data instanceof PsString) return new PdfStream(dict, data.data().slice());
  if (!(data instanceof PsFile)) return dict;
  const source = dataSource(ps, data);
  const { pos, end } = source;
  // Moves the source to its end, since the stream takes all the remaining bytes.
  source.pos = end;
  return new PdfStream(dict, source.bytes.slice(pos, end));
}

/** Replacements for color spaces that only PostScript has. */
const DEVICES: Readonly<Record<string, string>> = {
  CIEBasedA: 'DeviceGray',
  CIEBasedABC: 'DeviceRGB',
  CIEBasedDEF: 'DeviceRGB',
  CIEBasedDEFG: 'DeviceCMYK',
};

/** Converts a color space to a PDF value. Procedures become functions that run them. */
export function colorSpaceValue(ps: PostScriptInterpreter, object: PsObject, depth = 0): PdfValue {
  // A bare name is treated like an array with one element.
  const items = object instanceof PsArray ? object.list() : [object];
  const family = items[0] instanceof PsName ? items[0].name : '';
  const device = DEVICES[family];
  if (device || depth > DEEPEST) return PdfName.get(device ?? 'DeviceGray');
  const inner = (value: PsObject | undefined) => colorSpaceValue(ps, value ?? null, depth + 1);
  switch (family) {
    case 'Indexed': {
      // Limits the highest index to 0 to 255: 300 becomes 255, 3.7 becomes 3, and anything that
      // isn't a number becomes 0.
      const last = Math.max(0, Math.min(255, Math.trunc(Number(items[2])) || 0));
      return [PdfName.get(family), inner(items[1]), last, lookupTable(ps, items[3], last)];
    }
    case 'Separation':
    case 'DeviceN': {
      const names = items[1] instanceof PsArray ? items[1].list().map(nameOf) : nameOf(items[1]);
      const alternate = inner(items[2]);
      // The alternate space has to be converted first, as its number of components decides how
      // many results of the tint procedure are kept.
      const { n } = parseColorSpace(null, alternate);
      return [PdfName.get(family), names, alternate, tintFunction(ps, items[3], n)];
    }
    case 'Pattern':
      return items.length > 1 ? [PdfName.get(family), inner(items[1])] : PdfName.get(family);
  }
  return PdfName.get(family || 'DeviceGray');
}

const nameOf = (object: PsObject | undefined): PdfValue =>
  PdfName.get(object instanceof PsName ? object.name : object instanceof PsString ? object.text() : 'Spot');

function lookupTable(ps: PostScriptInterpreter, table: PsObject | undefined, last: number): string {
  if (table instanceof PsString) return table.text();
  if (!(table instanceof PsArray)) return '';
  // Runs the procedure once for each index, so a `last` of 3 means four runs.
  const values = Array.from({ length: last + 1 }, (_, i) => ps.compute(table, i));
  // Results from 0 to 1 become one byte each, with index 0 first: 0.5 becomes 128, and 1.2 is cut
  // to 255.
  return values
    .flat()
    .map(value => String.fromCharCode(Math.max(0, Math.min(255, Math.round(255 * Number(value))))))
    .join('');
}

/**
 * Converts the procedure that returns the alternate color of an ink. It may leave other values on the stack
 * below the result.
 */
function tintFunction(
  ps: PostScriptInterpreter,
  procedure: PsObject | undefined,
  components: number,
): PdfValue {
  if (!(procedure instanceof PsArray))
    return procedure instanceof PsDict ? psToPdfObject(ps, procedure) : null;
  // With four components, the results 9 0 0 0 1 are reduced to 0 0 0 1.
  return new ComputedFunction(inputs =>
    ps
      .compute(procedure, ...inputs)
      .filter(value => typeof value === 'number')
      .slice(-components),
  );
}
