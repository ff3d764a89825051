import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { openApp } from '../../../../test/fixtures/open-app';
import { compress } from '../../../base/compression';
import { createGroup, createLayer } from '../../../core/document/create-node';
import type { Editor } from '../../../core/editor/editor';
import type { App } from '../../../shell/app/app';
import { installIO } from '../../install';
import { placeFile } from '../../place/place-file';
import { installReadableFormats } from '../../readable-formats';
import { svgDocument } from '../writer/svg-document';
import { openSVGFile } from './open-svg';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(opened => {
    installIO(opened);
    installReadableFormats(opened);
  });
  editor = app.newDocument({ width: 300, height: 200 });
});

afterEach(() => app.destroy());

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20">${content}</svg>`;
const place = (content: BlobPart, name = 'Sign.svg') =>
  placeFile(app, editor, new File([content], name), { point: { x: 100, y: 50 } });

test('a file is placed as one object with its middle on the point, packed or not', async () => {
  const text = svg('<rect width="10" height="10"/><rect x="30" width="10" height="10"/>');
  const packed = await compress(new TextEncoder().encode(text), 'gzip');
  for (const content of [text, packed]) {
    const id = await place(content);
    expect(editor.selectedNodes()).toMatchObject([{ id, type: 'group' }]);
    expect(editor.selectionBounds()).toMatchObject({ x: 80, y: 45, w: 40, h: 10 });
    editor.doc.undo();
    expect(editor.doc.leaves()).toEqual([]);
  }
});

test('what shows nothing or is no SVG leaves the document alone', async () => {
  const notify = vi.spyOn(app, 'notify');
  expect(await place(svg('<defs><rect/></defs>'))).toBe(null);
  expect(notify).toHaveBeenLastCalledWith('The SVG has no visible artwork.');
  expect(await place('Words')).toBe(null);
  expect(notify).toHaveBeenLastCalledWith('Sign.svg: This file is not a valid SVG image.', { error: true });
  expect(editor.doc.leaves()).toEqual([]);
});

test('a file opens as a document of its size, and says what is missing in it', async () => {
  const text = svg('<image href="photo.jpg" width="9" height="9"/><circle r="5" fill="red"/>');
  const doc = await openSVGFile(app, new TextEncoder().encode(text), 'Sign.svg');
  expect(doc.artboards).toMatchObject([{ x: 0, y: 0, w: 40, h: 20 }]);
  expect([doc.name, doc.root.units, doc.layers.length]).toEqual(['Sign', 'px', 1]);
  expect(doc.importWarnings).toEqual(['The linked image "photo.jpg" is not available and was skipped.']);
});

test('what screen readers say, and links, are still there when a file is opened and exported again', async () => {
  const text = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20" role="img" aria-label="All rooms">
    <title>Ground floor</title><desc>Rooms &amp; doors</desc>
    <g id="Rooms" data-name="Rooms" aria-label="Rooms"><desc>Four of them</desc>
      <a href="#hall"><rect id="Hall" role="button" aria-labelledby="t1" width="9" height="9"><title id="t1">The hall</title></rect></a>
      <circle r="3" aria-hidden="true"/><text y="9">½</text></g></svg>`;
  const doc = await openSVGFile(app, new TextEncoder().encode(text), 'Plan.svg');
  expect(doc.leaves().map(({ url }) => url)).toEqual(['#hall', undefined, undefined]);
  const written = svgDocument(doc, { rect: { x: 0, y: 0, w: 40, h: 20 }, title: 'Artboard 1' });
  for (const piece of [
    'viewBox="0 0 40 20" role="img" aria-label="All rooms">',
    '<title>Ground floor</title>\n  <desc>Rooms &amp; doors</desc>',
    '<g id="Rooms" data-name="Rooms" aria-label="Rooms">\n    <desc>Four of them</desc>',
    'id="Hall" fill="#000000" role="button">\n      <title>The hall</title></rect>',
    'aria-hidden="true"',
  ])
    expect(written).toContain(piece);
});

test('whose drawing it is, what it is about and who may use it stays in the file', async () => {
  const vocabularies = `xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"
    xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:cc="http://creativecommons.org/ns#"`;
  const record = `<metadata ${vocabularies}><rdf:RDF><cc:Work><dc:title>Harbour</dc:title>
    <dc:creator><cc:Agent><dc:title>Ann Lee</dc:title></cc:Agent></dc:creator><dc:creator>Bob</dc:creator>
    <dc:subject><rdf:Bag><rdf:li>port</rdf:li><rdf:li>ships</rdf:li></rdf:Bag></dc:subject>
    <dc:rights><cc:Agent><dc:title>© Ann
      Lee</dc:title></cc:Agent></dc:rights>
    <dc:source>https://example.org/harbour.jpg</dc:source><cc:license rdf:resource="https://example.org/by/4.0/"/></cc:Work></rdf:RDF></metadata><circle r="3"/>`;
  const opened = async (text: string, name = 'Map.svg') =>
    await openSVGFile(app, new TextEncoder().encode(text), name);
  const doc = await opened(svg(record));
  const info = {
    title: 'Harbour',
    author: ['Ann Lee', 'Bob'],
    keywords: ['port', 'ships'],
    copyright: '© Ann Lee',
    copyrightUrl: 'https://example.org/by/4.0/',
  };
  expect(doc.root.info).toEqual(info);
  const written = svgDocument(doc, { rect: { x: 0, y: 0, w: 40, h: 20 } });
  expect((await opened(written)).root.info).toEqual(info);
  // Nobody has given a file its title that is named by its own name, or by an artboard without one.
  doc.nodes.set('root', { ...doc.root, info: { author: ['Bob'] } });
  const untitled = svgDocument(doc, { rect: { x: 0, y: 0, w: 40, h: 20 }, title: 'Artboard 1' });
  expect((await opened(untitled)).root.info).toEqual({ author: ['Bob'] });
  expect((await opened(svg('<title>Map</title><circle r="3"/>'))).root.info).toBeUndefined();
});

test('a sheet of Inkscape keeps its size and its layers, however often it is written', async () => {
  const sheet = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape"
    width="210mm" height="297mm" viewBox="0 0 210 297">
    <g inkscape:groupmode="layer" inkscape:label="Cut lines"><text x="20" y="30">A</text></g></svg>`;
  const written = async (text: string) => {
    const doc = await openSVGFile(app, new TextEncoder().encode(text), 'Sheet.svg');
    return svgDocument(doc, { rect: doc.artboards[0], unit: 'mm', isFile: true });
  };
  const first = await written(sheet);
  expect(first).toContain('data-name="Cut lines">');
  expect(await written(first)).toBe(first);
});

test('layers come back from a file of this program with those within them, also beside something new', async () => {
  const named = (name: string) => rectPath(name, 0, 0, 9, 9, { name });
  const doc = drawing(
    [createLayer('Streets'), named('road'), [createLayer('Old Town'), named('lane')]],
    [createGroup([], { name: 'House 1' }), named('roof')],
  );
  const text = svgDocument(doc, { rect: { x: 0, y: 0, w: 40, h: 20 } });
  const changed = text.replace('</svg>', '<circle r="3"/></svg>');
  const opened = await openSVGFile(app, new TextEncoder().encode(changed), 'Map.svg');
  const kinds = (id: string): unknown[] =>
    opened.children(id).map(({ id, type, name }) => [`${type} ${name}`.trim(), ...kinds(id)]);
  expect(kinds('root')).toEqual([
    [
      'layer Layer 1',
      ['layer Streets', ['path road'], ['layer Old Town', ['path lane']]],
      ['group House 1', ['path roof']],
    ],
    ['layer Layer 2', ['path']],
  ]);
  const id = (await place(text))!;
  expect(editor.doc.descendants(id).some(({ type }) => type === 'layer')).toBe(false);
});
