/*
 * Handles the operators that draw external objects and inline images, and passes the drawing on as
 * work in steps. Pending text is flushed first, so that it stays below the picture in drawing
 * order. An inline image has no reliable end in the content, so its data is measured or scanned,
 * and the lexer is then moved past it by hand.
 */
import { parseColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { expandInlineImageDict, inlineImageKey } from '../../../engines/pdf/objects/inline-images';
import { EOF, isCommand, PdfDict, PdfName, PdfRef, PdfStream } from '../../../engines/pdf/objects/values';
import { drawImage } from './draw-images';
import { drawForm } from './forms';
import type { ContentRun, OperatorTable, Work } from './operators';
import { isHidden } from './optional-content';

/** Operators that draw pictures and forms. */
export const IMAGE_OPERATORS: OperatorTable = {
  // Nothing is drawn if the innermost marked section is a repeat of artwork from a neighboring
  // tile.
  Do: (run, [name]) => {
    run.it.flushText();
    return name instanceof PdfName && !run.marks.at(-1)?.isRepeat ? doXObject(run, name) : undefined;
  },
  BI: run => {
    run.it.flushText();
    const image = readInlineImage(run);
    return image ? drawImage(run, image, { key: inlineImageKey(image) }) : undefined;
  },
};

function* doXObject(run: ContentRun, { name }: PdfName): Work {
  const { it, gs, resources, context } = run;
  const objects = resources.dict('XObject');
  const stream = objects?.get(name);
  if (!(stream instanceof PdfStream)) return;
  const subtype = stream.dict.name('Subtype');
  const hidden = isHidden(it, stream.dict);
  if (subtype === 'Form') {
    yield* drawForm(it, stream, gs, resources, { context, hidden });
    return;
  }
  if (subtype !== 'Image') return;
  // The raw entry is needed because only a reference has an object number to use as the key.
  const ref = objects!.getRaw(name);
  yield* drawImage(run, stream, { hidden, ...(ref instanceof PdfRef && { key: String(ref.num) }) });
}

const isSpace = (code: number) =>
  code === 32 || code === 10 || code === 13 || code === 9 || code === 12 || code === 0;
const [LF, CR, E, I, Q] = [10, 13, 0x45, 0x49, 0x51];

/** Reads an inline image. Returns null if it has no end; the rest of the content is then skipped. */
function readInlineImage(run: ContentRun): PdfStream | null {
  const { parser, it } = run;
  const short = new PdfDict(it.doc);
  for (;;) {
    const key = parser.getObj();
    if (key === EOF) return null;
    if (isCommand(key, 'ID')) break;
    if (!(key instanceof PdfName)) continue;
    const value = parser.getObj();
    if (value === EOF) return null;
    short.set(key.name, value);
  }
  const dict = expandInlineImageDict(short);
  const { lexer } = parser;
  const { b, end } = lexer;
  let start = lexer.pos;
  // Before compressed data, CR LF is taken as one line end. A lone CR followed by data that starts with LF is
  // too unlikely.
  if (b[start] === CR && b[start + 1] === LF && dict.has('Filter')) start += 2;
  else if (isSpace(b[start])) start++;
  const length = expectedLength(run, dict);
  // `EI` has to stand alone, or these two letters within the data could end the image. A `Q`
  // directly after it is accepted too.
  const isEnd = (at: number) =>
    b[at] === E &&
    b[at + 1] === I &&
    (at === start || isSpace(b[at - 1])) &&
    (at + 2 >= end || isSpace(b[at + 2]) || b[at + 2] === Q);
  // The search starts after the expected data, so an `EI` inside uncompressed pixels is passed
  // over. Compressed data has no known length and is searched from its start.
  let at = Math.min(start + (length ?? 0), end);
  while (at < end && !isEnd(at)) at++;
  parser.restart();
  if (at >= end) {
    lexer.pos = end;
    return null;
  }
  lexer.pos = at + 2;
  // Without a known length, the byte before `EI` is taken as a separator and dropped. `Math.max`
  // covers an `EI` right at the start, where there is no such byte.
  const stop = length === null ? Math.max(start, at - 1) : Math.min(start + length, at);
  return new PdfStream(dict, b.subarray(start, stop));
}

/** Returns the length of the data in bytes; null if it is compressed. */
function expectedLength({ it, resources }: ContentRun, dict: PdfDict): number | null {
  if (dict.has('Filter')) return null;
  const stated = dict.num('Length', dict.num('L'));
  if (stated > 0) return stated;
  const isStencil = dict.get('ImageMask') === true;
  const space = dict.get('ColorSpace');
  const comps = isStencil || space === undefined ? 1 : parseColorSpace(it.doc, space, resources).n || 1;
  const bits = isStencil ? 1 : dict.num('BitsPerComponent', 8);
  // Each row is padded to whole bytes: a stencil 10 pixels wide and 3 high takes 3 * 2 = 6 bytes.
  return dict.num('Height') * Math.ceil((dict.num('Width') * comps * bits) / 8);
}
