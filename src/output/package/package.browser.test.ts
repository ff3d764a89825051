/*
 * Runs the packaging in a real app and checks the file names, the report and the list of missing
 * files. The first test mixes copied and uncopied images and fonts in one drawing, and reads the
 * packaged document back. The second packages an empty document under a chosen folder name.
 */
import { expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { openApp } from '../../../test/fixtures/open-app';
import { createImage, createText } from '../../core/document/create-node';
import type { ImageNode, TextNode } from '../../core/document/node';
import { parseDocument } from '../../files/format/read-document';
import { packageDocument } from './package-document';

const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/**
 * Makes an image with a link, which the packaged copy of the document must no longer have.
 */
function linked(asset: string, name: string): ImageNode {
  const link = { source: 'cirrane' as const, path: `/ann/${name}`, name, size: 1, modified: 1 };
  return { ...createImage(asset, 1, 1), link } as ImageNode;
}

function text(content: string, fontFamily: string): TextNode {
  const node = createText(content, 0, 0);
  return { ...node, char: { ...node.char, fontFamily } };
}

it('holds all that a colleague needs, and names what it lacks', async () => {
  const app = await openApp(() => {});
  const doc = drawing(
    linked('a', 'logo.png'),
    linked('b', 'Logo.jpg'),
    createImage('web', 9, 9),
    text('Привет', 'Inter'),
    text('Ζωή', 'Lobster'),
    text('Hello', 'Grotesk Nova'),
  );
  // Both ids share the same data, yet two files are expected. Logo.jpg holds a PNG and differs
  // from logo.png just in case, so it becomes Logo-2.png.
  for (const id of ['a', 'b']) doc.assets.set(id, { data: PNG });
  doc.assets.set('web', { data: 'https://example.org/a.png', external: true, name: 'a.png' });
  const editor = app.addDocument(doc);
  // The leading parent folders must not reach the entry names, which are expected to start with
  // Plan.
  editor.file = { kind: 'import', name: '../../Plan.tessary' };
  const { entries, report, missing } = await packageDocument(app, editor);
  // Checks the order too. The Greek file comes after Lobster's because it is added for the Lobster
  // text, and Inter's license isn't repeated.
  expect(entries.map(({ name }) => name)).toEqual([
    'Plan/Plan.tessary',
    'Plan/Links/logo.png',
    'Plan/Links/Logo-2.png',
    'Plan/Fonts/Inter-LICENSE.txt',
    'Plan/Fonts/Inter-400.woff',
    'Plan/Fonts/Inter-400-cyrillic.woff',
    'Plan/Fonts/Lobster-LICENSE.txt',
    'Plan/Fonts/Lobster-400.woff',
    'Plan/Fonts/Inter-400-greek.woff',
    'Plan/Report.txt',
  ]);
  // The image appears under its asset name without the extension, and the font with its weight.
  expect(missing).toEqual(['a', 'Grotesk Nova 400']);
  expect(report).toContain('Images (3):\n  logo.png  (70 B, linked from /ann/logo.png)\n');
  expect(report).toContain("  a  (not copied: the document doesn't hold it from https://example.org/a.png)");
  expect(report).toContain('  Grotesk Nova 400  (1 use): not available, substituted when shown');
  const copy = (await parseDocument(entries[0].data as Uint8Array)).doc;
  expect(copy.leaves().filter(node => 'link' in node)).toEqual([]);
});

it('says that there is nothing to copy', async () => {
  const app = await openApp(() => {});
  const editor = app.newDocument({ name: 'Plan' });
  const { entries, report } = await packageDocument(app, editor, { folder: 'For Ann' });
  // The folder option renames the folder but not the document in it.
  expect(entries.map(({ name }) => name)).toEqual(['For Ann/Plan.tessary', 'For Ann/Report.txt']);
  expect(report).toMatch(/\n\nImages \(0\):\n {2}None\n\nFonts \(0\):\n {2}None\n$/);
});
