/*
 * Checks how PDF values are put into text, how a file lays out its objects, and how encryption and
 * metadata are written. The syntax and metadata tests compare finished strings. The file test
 * instead follows the offsets of the built file back to its objects, and the encryption test
 * decrypts with Web Crypto what was encrypted, since that output differs from call to call.
 */
import { expect, test } from 'vitest';
import {
  encryptData,
  encryptStrings,
  objectKey,
  permissionFlags,
  rc4Crypt,
  standardSecurity,
} from './encryption';
import { PdfFile } from './pdf-file';
import { PdfResources } from './pdf-resources';
import { formatPdfNumber, pdfAddress, pdfName, pdfTextString, pdfWinAnsiString, toHex } from './pdf-syntax';
import { xmpPacket } from './xmp';

const ascii = (text: string) => new TextEncoder().encode(text);
/**
 * Gives one character per byte, so positions in the string are also byte offsets in the file.
 */
const latin1 = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes);

// Rounding comes before the sign is chosen: -0.00004 rounds to no digits and loses its minus,
// while -0.00006 rounds to one ten-thousandth and keeps it. 0.99999 carries over into the whole
// part.
test.each([
  [1.5, '1.5'],
  [2, '2'],
  [0.00004, '0'],
  [-0.00004, '0'],
  [-0.00006, '-0.0001'],
  [12.3, '12.3'],
  [-1234.05678, '-1234.0568'],
  [0.99999, '1'],
  [Number.NaN, '0'],
  [Number.POSITIVE_INFINITY, '0'],
  [1e21, '1000000000000000000000'],
])('the number %d is written as %s', (value, text) => {
  expect(formatPdfNumber(value)).toBe(text);
});

test('texts keep what a string can hold', () => {
  expect(pdfTextString('a (b) \\')).toBe('(a \\(b\\) \\\\)');
  expect(pdfTextString('é')).toBe('<FEFF00E9>');
  // The euro sign is code 128, octal 200. The Cyrillic letter has no code and becomes a question
  // mark, and the tab becomes a space.
  expect(pdfWinAnsiString('€ (ж)\té’')).toBe('(\\200 \\(?\\) \\351\\222)');
  expect(pdfName('Warm Red', 'Spot')).toBe('/Warm#20Red');
  expect([pdfName('', 'Spot'), pdfName('é', 'Spot')]).toEqual(['/Spot', '/#c3#a9']);
  // The percent sign is plain ASCII, so the existing %20 is not encoded a second time.
  expect(pdfAddress('https://a.example/ü?q=1%20(2)')).toBe('(https://a.example/%C3%BC?q=1%20\\(2\\))');
});

test('resources have one name each in a content stream', () => {
  const resources = new PdfResources({ DefaultRGB: 3 });
  const { xobject } = resources;
  const names = [
    resources.name(xobject, 'Im', 7),
    resources.name(xobject, 'Fm', 8),
    resources.name(xobject, 'Im', 7),
  ];
  // The number comes from the size of the map, which both prefixes share, so the form is Fm2 and
  // not Fm1. Asking again for object 7 returns its first name.
  expect(names).toEqual(['Im1', 'Fm2', 'Im1']);
  expect(resources.dict()).toBe(
    '<< /ProcSet [/PDF /Text /ImageB /ImageC /ImageI] /XObject << /Im1 7 0 R /Fm2 8 0 R >> /ColorSpace << /DefaultRGB 3 0 R >> >>',
  );
});

test('a file has its objects where the table says', async () => {
  const file = new PdfFile({ version: '1.4' });
  const root = file.alloc();
  const reserved = file.alloc();
  // 64 and 65 bytes lie on either side of the length from which data are compressed.
  const short = file.addStream('', 'a'.repeat(64));
  const long = file.addStream('/N 3', 'a'.repeat(65));
  const photo = file.addStream('/Width 1', 'a'.repeat(99), { filter: '/DCTDecode' });
  file.set(root, '<< /Type /Catalog >>');
  const text = latin1(await file.build({ root }));
  expect(text.startsWith('%PDF-1.4\n%\xe2\xe3\xcf\xd3\n')).toBe(true);
  const start = Number(/startxref\n(\d+)/.exec(text)![1]);
  const table = text.slice(start).split('\n');
  // Row 0 is the free object, so the row of object n is at index 2 + n.
  expect(table.slice(0, 3)).toEqual(['xref', '0 6', '0000000000 65535 f ']);
  const objects = [root, reserved, short, long, photo].map(number => {
    const at = Number(table[2 + number].slice(0, 10));
    // Objects without a stream run on into the next ones here, which is why the first two are
    // checked with `toContain`.
    return text.slice(at, text.indexOf('stream', at) + 6);
  });
  expect(objects[0]).toContain('1 0 obj\n<< /Type /Catalog >>\nendobj');
  // A number that was allocated but never set still needs an object, which is null.
  expect(objects[1]).toContain('2 0 obj\nnull\nendobj');
  expect(objects[2]).toBe('3 0 obj\n<< /Length 64 >>\nstream');
  expect(objects[3]).toMatch(/^4 0 obj\n<< \/N 3 \/Filter \/FlateDecode \/Length \d+ >>\nstream$/);
  expect(objects[4]).toBe('5 0 obj\n<< /Width 1 /Filter /DCTDecode /Length 99 >>\nstream');
  expect(text).toContain('trailer\n<< /Size 6 /Root 1 0 R >>');
});

test('the cipher is that of the standard', () => {
  expect(toHex(rc4Crypt(ascii('Key'), ascii('Plaintext')))).toBe('bbf316e8d940af0ad3');
});

test('permissions and keys protect a file', async () => {
  const nothing = { printing: 'none', changes: 'none', copy: false, accessibility: false } as const;
  // Both are signed 32-bit numbers. -4 has all bits set but the lowest two; -3904 is -4096 + 192,
  // which leaves bits 7 and 8 and those from 13 on.
  expect([permissionFlags(), permissionFlags(nothing)]).toEqual([-4, -3904]);
  const id = new Uint8Array(16).fill(7);
  const { key, dict } = standardSecurity({ userPassword: 'open', id });
  // Without an owner password, the user password takes its place.
  expect(dict).toBe(standardSecurity({ userPassword: 'open', ownerPassword: 'open', id }).dict);
  expect(dict).toContain('/CFM /AESV2');
  const data = ascii('Some words');
  const [first, second] = await Promise.all([1, 2].map(() => encryptData(key, 5, data)));
  // Equal data under the same key must differ, because each result begins with its own 16-byte
  // initialization vector.
  expect(first).not.toEqual(second);
  const aes = await crypto.subtle.importKey('raw', objectKey(key, 5, 0, true), 'AES-CBC', false, ['decrypt']);
  const plain = await crypto.subtle.decrypt(
    { name: 'AES-CBC', iv: first.slice(0, 16) },
    aes,
    first.slice(16),
  );
  expect(new Uint8Array(plain)).toEqual(data);

  const body = await encryptStrings(key, 5, '<< /Title (a \\(b\\)) /Name <FEFF> /Kids << >> >>');
  // Literal and hexadecimal strings both come back as lowercase hexadecimal. The pattern passes
  // over `<<`, as a digit must follow the bracket.
  const [title, name] = [...body.matchAll(/ <([\da-f]+)>/g)].map(([, hex]) =>
    Uint8Array.from(hex.match(/../g)!, pair => Number.parseInt(pair, 16)),
  );
  const decrypt = async (bytes: Uint8Array<ArrayBuffer>) =>
    latin1(
      new Uint8Array(
        await crypto.subtle.decrypt({ name: 'AES-CBC', iv: bytes.slice(0, 16) }, aes, bytes.slice(16)),
      ),
    );
  // The escapes are resolved before encryption, so the backslashes are gone, and <FEFF> stands for
  // two bytes, not four letters.
  expect([await decrypt(title), await decrypt(name)]).toEqual(['a (b)', '\xfe\xff']);
  expect(body).toMatch(/\/Kids << >> >>$/);
});

test('metadata escape the title', () => {
  const id = new Uint8Array(16).fill(0xab);
  const info = {
    title: 'A & <B>',
    version: 'PDF/X-4',
    date: '2026-01-31T09:05:00Z',
    documentId: id,
    instanceId: id,
  };
  const text = new TextDecoder().decode(xmpPacket(info));
  expect(text).toContain('>A &amp; &lt;B&gt;<');
  expect(text).toContain('uuid:abababab-abab-abab-abab-abababababab');
});
