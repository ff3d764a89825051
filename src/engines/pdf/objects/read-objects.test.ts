/*
 * Checks the reading side, from single tokens up to whole files, with much input that breaks the
 * format. The first tests feed short texts to the lexer and parser. The later ones build small
 * files in memory, many from the shared `PAGES`, and open them as documents to see which pages and
 * objects are found, whether the file had to be repaired, and with which error hopeless files end.
 */
import { expect, test } from 'vitest';
import { PdfLexer, textBytes } from './lexer';
import { PdfParser } from './parser';
import { PdfDocument } from './pdf-document';
import { decodeTextString, isPdfBytes } from './text-strings';
import {
  EOF,
  PdfCommand,
  type PdfDict,
  PdfName,
  PdfReadError,
  PdfRef,
  type PdfStream,
  type PdfValue,
} from './values';

const parserOf = (text: string) => new PdfParser(new PdfLexer(textBytes(text)));

function parse(text: string): PdfValue[] {
  const parser = parserOf(text);
  const values: PdfValue[] = [];
  // `EOF` is a value of its own, so a null in the text does not end the loop.
  for (let value = parser.getObj(); value !== EOF; value = parser.getObj()) values.push(value);
  return values;
}

const name = (text: string) => PdfName.get(text);
const command = (text: string) => PdfCommand.get(text);

// Some results are less obvious. A negative number can't begin a reference, so `-1 0 R` stays
// three values. In strings, an octal code has at most three digits, so `\0053` is character 5 and
// a 3. In `<41 4G>` the G is ignored and the lone 4 is filled up to 40, an at sign. A `>>` ends a
// list that is still open.
test.each<[string, PdfValue[]]>([
  ['12 0 R 12 0 obj -1 0 R', [new PdfRef(12, 0), 12, 0, command('obj'), -1, 0, command('R')]],
  ['--3 +-3 -.5 5. 1e3 1e - 0.1', [3, -3, -0.5, 5, 1000, 1, command('e'), 0, 0.1]],
  ['.notdef -foo true null', [command('.notdef'), command('-foo'), true, null]],
  ['(a\\\nb(c)\\101\\0053\\8\r\nd)', ['ab(c)A\x0538\nd']],
  ['<41 4G> <> (', ['A@', '', '']],
  ['/a#20b /c#4G / /d%x\n/e', ['a b', 'c#4G', '', 'd', 'e'].map(name)],
  ['[1 [2 (x)] >> 3 ) }', [[1, [2, 'x']], 3, command(')'), command('}')]],
])('%j is read like any other program does', (text, values) => {
  expect(parse(text)).toEqual(values);
});

test('dictionaries survive what does not belong in them', () => {
  const [whole, cut] = ['<< /A 1 7 /B [1 2 R 3] /C /D /E >>', '<< /A 1 /B'].map(
    text => parse(text)[0] as PdfDict,
  );
  // The stray 7 is skipped because a key must be a name. `/E` has no value before the end of the
  // dictionary and becomes null.
  expect([...whole.map]).toEqual([
    ['A', 1],
    ['B', [new PdfRef(1, 2), 3]],
    ['C', name('D')],
    ['E', null],
  ]);
  // Here the data end right after the key, and the key is dropped.
  expect(cut.keys()).toEqual(['A']);
});

test('a stream ends where it ends, whatever its length says', () => {
  const data = (length: string, body = 'stream\r\ndata\r\nendstream endobj') =>
    (parse(`<< /Length ${length} >> ${body}`)[0] as PdfStream).decoded;
  // The lengths are right, too long, too short, null, negative, and a reference that no document
  // is there to resolve. The line break before `endstream` is not part of the data.
  for (const length of ['4', '99', '2', 'null', '-4', '3 0 R'])
    expect(data(length)).toEqual(textBytes('data'));
  // Without `endstream`, the data go on to the end of the input.
  expect(data('99', 'stream\ndata')).toEqual(textBytes('data'));
});

// A byte order mark decides first. Without one, bytes that are valid UTF-8 are read as such, and
// others, such as a lone FC, as single characters. The odd last byte in the first case is dropped,
// and a value that is no string gives an empty text.
test.each([
  ['\xfe\xff\0A\0B\0', 'AB'],
  ['\xef\xbb\xbfGr\xc3\xbcn', 'Grün'],
  ['Gr\xc3\xbcn', 'Grün'],
  ['Gr\xfcn', 'Grün'],
  ['\x95', '\x95'],
  [7, ''],
])('the text string %j is %j', (value, text) => {
  expect(decodeTextString(value)).toBe(text);
});

/** Returns a file with these objects, with or without a cross-reference table. */
function file(
  objects: Record<number, string>,
  trailer: string,
  { hasTable = true, before = '' } = {},
): Uint8Array {
  let text = '%PDF-1.7\n';
  const rows: string[] = [];
  for (const [num, body] of Object.entries(objects)) {
    // Each object gets a section of its own, so the numbers may have gaps. The offset is taken
    // before the object is appended, and it does not count the bytes in `before`.
    rows.push(`${num} 1\n${String(text.length).padStart(10, '0')} 00000 n \n`);
    text += `${num} 0 obj\n${body}\nendobj\n`;
  }
  // Without a table, this position leads to the trailer instead, which makes the reader search for
  // the objects.
  const start = text.length;
  text += `${hasTable ? `xref\n${rows.join('')}` : ''}trailer\n<< ${trailer} >>\nstartxref\n${start}\n%%EOF`;
  return textBytes(before + text);
}

/**
 * Node 2 lists itself among its kids, and its media box has its corners swapped. The crop box of
 * page 3 lies outside the page, one of its contents has an unknown filter, and the length of
 * stream 5 refers to the stream itself. Page 4 has no type and an empty media box.
 */
const PAGES = {
  1: '<< /Type /Catalog /Pages 2 0 R >>',
  2: '<< /Kids [3 0 R 2 0 R 4 0 R] /Rotate -90 /MediaBox [600 0 0 800] >>',
  3: '<< /Type /Page /CropBox [9000 0 9100 10] /TrimBox [-10 10 300 900] /Contents [5 0 R 6 0 R 5 0 R] >>',
  4: '<< /MediaBox [0 0 0 0] /Rotate 450 /UserUnit 10 >>',
  5: '<< /Length 5 0 R >> stream\nq\nendstream',
  6: '<< /Filter /Unknown >> stream\nq\nendstream',
};

test.each([
  ['as it should be', file(PAGES, '/Root 1 0 R')],
  ['after other bytes', file(PAGES, '/Root 1 0 R', { before: 'mail\n' })],
  ['without its table', file(PAGES, '/Root 1 0 R', { hasTable: false })],
  ['without its table and its trailer', file(PAGES, '', { hasTable: false })],
])('a file %s has pages with what they inherit', (what, bytes) => {
  const doc = new PdfDocument(bytes);
  expect(doc.repaired).toBe(what.startsWith('without'));
  const [first, second] = doc.pages;
  expect(doc.pages.length).toBe(2);
  const media = { x: 0, y: 0, w: 600, h: 800 };
  // Three quarters clockwise equal the inherited -90. The crop box falls back to the media box,
  // and the trim box is cut to it: from 10 up to 800 leaves a height of 790.
  expect(first).toMatchObject({
    rotate: 270,
    boxes: { media, crop: media, trim: { x: 0, y: 10, w: 300, h: 790 } },
  });
  expect(first.size()).toEqual({ w: 800, h: 600 });
  // Stream 5 appears twice, each time followed by a line break; the unreadable part between is
  // left out.
  expect(first.contents()).toEqual(textBytes('q\nq\n'));
  // The empty media box is replaced with 612 by 792. 450 degrees equal 90, which swaps the sides,
  // and the user unit multiplies them by 10.
  expect(second.size()).toEqual({ w: 7920, h: 6120 });
});

test('a repaired file has the newest version of each object, also of those that lie in streams', () => {
  // `/First 4` fits a number with one digit: the header, such as `7 0 ` with its space, is 4 bytes
  // long.
  const table = (num: number, title: string) =>
    `<< /Type /ObjStm /N 1 /First 4 >> stream\n${num} 0 (${title})\nendstream`;
  const bytes = file(
    { ...PAGES, 7: '(old)', 10: table(7, 'newer'), 11: table(7, 'newest'), 12: table(8, 'old'), 13: '(x)' },
    '/Root 1 0 R',
    { hasTable: false },
  );
  const later = textBytes('\n8 0 obj (later) endobj');
  const doc = new PdfDocument(Uint8Array.from([...bytes, ...later]));
  // The later position in the file wins, whether an object is in a stream or not. Object 8 even
  // comes after the end mark.
  expect([7, 8].map(num => doc.fetch(new PdfRef(num, 0)))).toEqual(['newest', 'later']);
});

test('a table that counts from 1 still begins with the free object 0', () => {
  const text = '%PDF-1.3\n1 0 obj (scan) endobj\n2 0 obj << /Kids [<< /Type /Page >>] >> endobj\n';
  // The offsets belong to objects 1 and 2: the header takes 9 bytes and object 1 another 22.
  // Counted from 1, as the section claims, each row would belong to the next number.
  const rows = ['0000000000 65535 f', '0000000009 00000 n', '0000000031 00000 n'].join(' \n');
  const trailer = `trailer << /Root << /Pages 2 0 R >> >>\nstartxref\n${text.length}\n%%EOF`;
  const doc = new PdfDocument(textBytes(`${text}xref\n1 3\n${rows} \n${trailer}`));
  expect([doc.repaired, doc.fetch(new PdfRef(1, 0))]).toEqual([false, 'scan']);
});

test('pages that no list names any more are still there', () => {
  const lost = { ...PAGES, 4: '<< /Type /Page /Rotate 90 >>' };
  const doc = new PdfDocument(file({ ...lost, 2: '<< /Kids [9 0 R] >>' }, '/Root 1 0 R'));
  // The list names an object that doesn't exist, so the pages are found by their type. Page 3 has
  // no rotation, as this node has none to pass on.
  expect([doc.repaired, doc.pages.map(({ rotate }) => rotate)]).toEqual([true, [0, 90]]);
});

test('what lies among damaged objects is lost, but nothing else', () => {
  const lost = '<< /Type /ObjStm /N 1 /First 4 /Filter /Unknown >> stream\n5 0 <<>>\nendstream';
  const objects = { 1: PAGES[1], 2: '<< /Kids [5 0 R 3 0 R] >>', 3: '<< /Type /Page >>', 4: lost };
  let text = '%PDF-1.5\n';
  let entries = '\0\0\0\0';
  for (const [num, body] of Object.entries(objects)) {
    // An entry has a type, two bytes for the offset and one for the generation. Offset 300 would
    // be 1 and 44.
    entries += String.fromCharCode(1, text.length >> 8, text.length & 255, 0);
    text += `${num} 0 obj ${body} endobj\n`;
  }
  // The last entry has type 2: object 5 is the first one in object stream 4, which can't be
  // decoded. Page 3 is still found.
  const xref = `<< /Type /XRef /W [1 2 1] /Size 6 /Root 1 0 R >> stream\n${entries}\x02\0\x04\0\nendstream`;
  const doc = new PdfDocument(textBytes(`${text}9 0 obj ${xref} endobj startxref ${text.length}`));
  expect([doc.pages.length, doc.repaired]).toEqual([1, true]);
});

test('files that hold themselves or nothing end with a sentence', () => {
  const opened = (bytes: Uint8Array) => () => new PdfDocument(bytes);
  expect(opened(textBytes('%!PS'))).toThrow(new PdfReadError('This is not a PDF file.'));
  expect(opened(textBytes('%PDF-1.4 nothing more'))).toThrow('The PDF is damaged and could not be read.');
  expect(opened(file({ 1: PAGES[1], 2: '<< /Kids [2 0 R] >>' }, '/Root 1 0 R'))).toThrow(
    'The PDF has no pages.',
  );
  // A hundred thousand nested lists must not exhaust the call stack.
  const deep = new PdfDocument(file({ ...PAGES, 9: '['.repeat(1e5) }, '/Root 1 0 R'));
  expect(deep.fetch(new PdfRef(9, 0))).toBeInstanceOf(Array);
  // A header that begins only after 1024 other bytes doesn't count.
  expect(isPdfBytes(textBytes(`${' '.repeat(1024)}%PDF-1.4 `))).toBe(false);
  // A cross-reference stream whose entries have no bytes, and an object stream that contains itself.
  const entries = '<< /Type /XRef /W [0 0 0] /Size 1000000000 /Root 1 0 R >> stream\n\nendstream';
  // Entries without bytes put no limit on the stated billion of objects, so the reader can't rely
  // on the data running out.
  const text = `%PDF-1.5\n9 0 obj ${entries} endobj\n1 0 obj ${PAGES[1]} endobj startxref 9`;
  expect(opened(textBytes(text))).toThrow('The PDF has no pages.');
  // Objects 1 and 2 both have type 2 and lie in stream 2, so stream 2 would have to be read from
  // itself.
  const stream =
    '<< /Type /XRef /W [1 1 1] /Size 3 /Root 1 0 R >> stream\n\0\0\0\x02\x02\0\x02\x02\0\nendstream';
  expect(opened(textBytes(`%PDF-1.5\n9 0 obj ${stream} endobj startxref 9`))).toThrow(PdfReadError);
});

test('a list that was never closed takes no memory without end, and the next one is read', () => {
  const open = parserOf('[1 '.padEnd(5_000_000, '[')).getObj();
  expect(JSON.stringify(open).split('[').length).toBeLessThan(2_000_010);
  const items = parserOf(`[${'1 '.repeat(2_100_000)}`);
  // Items beyond two million are read but not kept. The end of the input follows, not the
  // remaining numbers.
  expect((items.getObj() as PdfValue[]).length).toBe(2_000_000);
  expect(items.getObj()).toBe(EOF);
  // Together these lists exceed the limit, but both are complete, so what the first one took does
  // not count against the second.
  const closed = parserOf(`${`[${'1 '.repeat(1_100_000)}]`.repeat(2)} 7`);
  expect([closed.getObj(), closed.getObj()].map(each => (each as PdfValue[]).length)).toEqual([1.1e6, 1.1e6]);
  expect(closed.getObj()).toBe(7);
});
