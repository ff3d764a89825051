/*
 * Writes small drawings with the PDF writer and checks which sentences the PDF/X preflight returns
 * for them. Two sets of options that satisfy PDF/X-4 and PDF/X-1a are the starting point; a test
 * then spoils one option or edits the finished bytes as text. An empty list therefore means that
 * the file passes, and any sentence can be traced to the one change made. Withdrawing the claim to
 * a standard is tested on the same files.
 */
import { expect, test } from 'vitest';
import { box, solid } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { createText } from '../../../core/document/create-node';
import type { PdfWriterOptions } from '../write/pdf-writer-options';
import { writePdfDocument } from '../write/write-pdf-document';
import { preflightPdfx } from './preflight-pdfx';
import { withdrawPdfxClaim } from './withdraw-claim';

const PAGE = { x: 0, y: 0, w: 200, h: 100 };

/**
 * Zero bytes will do as a profile, since the preflight reads the number of components from the
 * profile's dictionary and not from its data.
 */
const INTENT = { name: 'Press', bytes: new Uint8Array(200) };
const SQUARE = box(10, 10, 20, 20, { fill: solid('#0000ff') });

const X4: PdfWriterOptions = {
  pdfx: 'x4',
  version: '1.6',
  outputIntent: INTENT,
  iccRGB: { bytes: new Uint8Array(200) },
};
const X1A: PdfWriterOptions = { pdfx: 'x1a', version: '1.3', colorSpace: 'cmyk', outputIntent: INTENT };

/**
 * Writes the nodes, lets `change` edit the file and returns the broken rules. One character stands
 * for one byte, so binary streams survive the way to text and back.
 */
async function problems(options: PdfWriterOptions, nodes = [SQUARE], change = (text: string) => text) {
  const { bytes } = await writePdfDocument(drawing(...nodes), [PAGE], options);
  const text = change(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));
  const changed = Uint8Array.from(text, letter => letter.charCodeAt(0));
  return preflightPdfx(changed, options.pdfx!);
}

test('what the writer makes for a standard keeps its rules', async () => {
  const marks = { trim: true, registration: true, colorBars: true };
  expect(await problems({ ...X4, marks })).toEqual([]);
  expect(await problems({ ...X1A, marks })).toEqual([]);
});

test.each([X4, X1A])('what breaks them does not call itself by their name', async options => {
  const { bytes } = await writePdfDocument(drawing(SQUARE), [PAGE], options);
  const { length } = bytes;
  // Works on the array in place, which is why the bytes are read again afterwards.
  withdrawPdfxClaim(bytes);
  const text = Array.from(bytes, byte => String.fromCharCode(byte)).join('');
  // Names such as GTS_PDFXVersion would match as well, so the single result shows that only the
  // subtype of the output intent is left.
  expect(text.match(/GTS_PDFX\w*/g)).toEqual(['GTS_PDFX']);
  // The length must stay the same, as the cross-references of a PDF file are byte offsets.
  expect([bytes.length, text]).toEqual([length, expect.stringContaining('/S /GTS_PDFX /')]);
});

test('texts in a standard font are told', async () => {
  // The cast lets a text stand where the default value of the parameter has fixed the type to that
  // of the square.
  const text = [createText('Hello', 20, 40)] as never;
  expect(await problems(X4, text)).toEqual(['Some fonts are not embedded.']);
});

test.each<[string, PdfWriterOptions, string]>([
  ['1.7', { ...X1A, version: '1.7' }, 'PDF/X-1a files are PDF 1.3 or 1.4 (this one is 1.7).'],
  ['no profile', { ...X4, iccRGB: null }, 'RGB colors are used without a profile describing them.'],
  ['no intent', { ...X4, outputIntent: null }, 'There is no PDF/X output intent.'],
  [
    'a wrong intent',
    { ...X4, outputIntent: { ...INTENT, n: 3 } },
    'The output intent profile is not a CMYK profile.',
  ],
  ['a password', { ...X4, security: { userPassword: 'a' } }, 'PDF/X-4 files cannot be encrypted.'],
  [
    'RGB in the oldest standard',
    { ...X1A, colorSpace: 'rgb' },
    'RGB colors are used; PDF/X-1a allows only CMYK, gray and spot colors.',
  ],
])('%s breaks a rule', async (_, options, sentence) => {
  // Only containment is asked for, since an option may break further rules too.
  expect(await problems(options)).toContain(sentence);
});

test.each([
  ['/ca 1 /CA 1', []],
  ['/BM /Normal', []],
  ['/BM /Multiply', ['Blending modes are used.']],
  ['/CA .5', ['Transparent opacity is used.']],
])('a graphics state with %s', async (entry, sentences) => {
  // The catalog is no usual place for these entries, but the rules search the dictionaries of all
  // objects together, so it works as well as a graphics state.
  const add = (text: string) => text.replace('/Type /Catalog', `/Type /Catalog ${entry}`);
  expect(await problems(X1A, [SQUARE], add)).toEqual(sentences);
});

test('metadata must be readable and agree with the document information', async () => {
  const change = (from: string | RegExp, to: string) => (text: string) => text.replace(from, to);
  // The replacement ends in a space to be as long as /Metadata, so no later byte moves.
  expect(await problems(X4, [SQUARE], change('/Metadata', '/Nothing '))).toEqual([
    'The document has no readable XMP metadata.',
  ]);
  // There is only one group, so $11999 means $1 followed by 1999. The year changes in the XMP
  // metadata alone, and the two dates no longer agree.
  expect(await problems(X4, [SQUARE], change(/(CreateDate>)\d{4}/, '$11999'))).toEqual([
    'The creation date differs between the XMP metadata and the document information.',
  ]);
});
