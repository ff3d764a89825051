import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import type { PdfSecurity } from '../../../engines/pdf/objects/encryption';
import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import { PdfReadError } from '../../../engines/pdf/objects/values';
import { writePdfDocument } from '../write/write-pdf-document';
import { importPdfPages } from './import-pages';

async function protectedFile(security: PdfSecurity): Promise<Uint8Array> {
  const doc = drawing(rectPath('r', 10, 10, 50, 50));
  return (await writePdfDocument(doc, [{ x: 0, y: 0, w: 100, h: 100 }], { security, title: 'Secret' })).bytes;
}

test.each([
  ['of 128 bits', 'open'],
  ['of 256 bits', 'Żółw'],
])('a file with a key %s opens for its readers and its owner', async (_, userPassword) => {
  const bytes = await protectedFile({ userPassword, ownerPassword: 'owner' });
  for (const password of [userPassword, 'owner']) {
    const doc = new PdfDocument(bytes, { password });
    expect(doc.title).toBe('Secret');
    expect((await importPdfPages(doc)).nodes.size).toBeGreaterThan(2);
  }
  const opened = (password: string) => () => new PdfDocument(bytes, { password });
  expect(opened('')).toThrow(new PdfReadError('This PDF needs a password to open.', 'password'));
  expect(opened('wrong')).toThrow(new PdfReadError('The password is not correct.', 'password'));
});

test('letters that have a plainer form open a file', async () => {
  const password = '№ ﬁ Ż';
  const bytes = await protectedFile({ userPassword: password });
  expect(new PdfDocument(bytes, { password }).title).toBe('Secret');
});

test('a file that everybody may open opens without a word, also a damaged one', async () => {
  const bytes = await protectedFile({ ownerPassword: 'owner' });
  expect(new PdfDocument(bytes).title).toBe('Secret');
  const damaged = new TextDecoder('latin1').decode(bytes).replace(/startxref\s+\d+/, 'startxref 7');
  const doc = new PdfDocument(Uint8Array.from(damaged, character => character.charCodeAt(0)));
  expect([doc.repaired, doc.title]).toEqual([true, 'Secret']);
});
