/*
 * Sends documents through `serializeDocument` and `parseDocument` and checks what comes back.
 * `drawing` builds a sound document through the editing calls, while `file` writes JSON by hand so
 * that single records can be broken. Refusals are compared by code and message, repairs by their
 * count and by the data that survives. The tests at the end cover thumbnails, canceling and file
 * names. No document is shared between tests, so they can run in any order.
 */
import { gzipSync } from 'node:zlib';
import { describe, expect, it } from 'vitest';
import { formatBytes } from '../../base/format-bytes';
import { isCanceled } from '../../base/long-work';
import { createGroup, createPath } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import {
  documentFileName,
  fileExtension,
  nextUntitledName,
  sanitizeFileName,
  withExtension,
} from './file-names';
import { decodeBytes, isGzip, parseDocument, readThumbnail } from './read-document';
import { serializeDocument } from './write-document';

const anchor = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });

function drawing(): Document {
  const doc = Document.create({ name: 'Plan' });
  doc.transact('Draw', () => {
    // 10 / 3 has no finite decimal form, so a writer that rounds more than `toJSON` does would
    // fail the comparison after reading.
    const path = createPath([anchor(0, 0), anchor(10 / 3, 5)], false, { arrowEnd: { shape: 'triangle' } });
    // The path exists before its group does, so its parent is set here, in the copy that is
    // inserted along with the group.
    doc.insert(createGroup([path.id], { id: 'g1' }), doc.layers[0].id, 0, [{ ...path, parent: 'g1' }]);
  });
  return doc;
}

/** A file's JSON with some nodes replaced or added. */
function file(nodes: Record<string, unknown>, more: Record<string, unknown> = {}): string {
  // The given nodes are spread last, so a test can replace `root` or `l`. Added nodes belong to no
  // parent unless the test lists them as children.
  const root = { type: 'root', children: ['l'] };
  const layer = { type: 'layer', children: [] };
  return JSON.stringify({ format: 'tessary', version: 1, nodes: { root, l: layer, ...nodes }, ...more });
}

/**
 * Turns both outcomes into text. An input that opens by mistake then shows up as 'opened' in the
 * failed comparison.
 */
const refusal = (input: string | Uint8Array) =>
  parseDocument(input).then(
    () => 'opened',
    error => `${error.code}: ${error.message}`,
  );

describe('a saved document', () => {
  it('reads back as it was, with the assets that its nodes mention', async () => {
    const doc = drawing();
    // Two of these four assets are mentioned by the root below and must survive; the other two
    // must not be written. The profile is mentioned as `icc:` plus its id, although its asset key
    // has a hyphen there.
    doc.assets.set('img1', { data: 'data:image/png;base64,AA==', mime: 'image/png' });
    doc.assets.set('unused', { data: 'data:image/png;base64,AA==' });
    doc.assets.set('icc-0123456789abcdef', { data: 'data:,', mime: 'application/vnd.iccprofile' });
    doc.assets.set('icc-ffffffffffffffff', { data: 'data:,', mime: 'application/vnd.iccprofile' });
    doc.comments = { threads: {} };
    doc.transact('Use', () =>
      doc.updateRoot({ colorProfile: 'icc:0123456789abcdef', background: 'img1' } as never),
    );
    for (const compress of [true, false]) {
      const bytes = await serializeDocument(doc, { compress, thumbnail: 'data:image/png;base64,BB==' });
      const read = await parseDocument(bytes);
      expect(read).toMatchObject({ migrated: false, repaired: 0 });
      expect(isGzip(bytes)).toBe(compress);
      // The trip through JSON drops fields that are undefined, since a file can't hold them and
      // the comparison would fail on them.
      expect(read.doc.toJSON().nodes).toMatchObject(JSON.parse(JSON.stringify(doc.toJSON().nodes)));
      // Compares the order too: assets come back in the order in which they were set.
      expect([...read.doc.assets.keys()]).toEqual(['img1', 'icc-0123456789abcdef']);
      expect(read.doc.comments).toEqual({ threads: {} });
      expect(read.doc.dirty).toBe(false);
      expect(await readThumbnail(bytes)).toBe('data:image/png;base64,BB==');
    }
  });

  // The transaction is never finished, and the name changes again between the start of the write
  // and its end. Neither 'Half way' nor 'Later' may reach the file.
  it('holds the records as they were before a drag that is still going on', async () => {
    const doc = drawing();
    const before = doc.root.name;
    doc.begin('Rename');
    doc.updateRoot({ name: 'Half way' });
    const written = serializeDocument(doc);
    doc.updateRoot({ name: 'Later' });
    expect((await parseDocument(await written)).doc.name).toBe(before);
  });
});

describe('refusals', () => {
  const packed = gzipSync(file({}));
  // Broken JSON is reported differently by container: as plain text the file is no Tessary
  // document, but inside gzip it is a damaged one. The last input unpacks to 128 × 1024 × 1024 + 1
  // bytes, one more than allowed, yet is tiny when packed.
  it.each([
    ['empty: The file is empty.', ''],
    ['svg: This is an SVG or XML file, not a Tessary document.', '\ufeff  <svg/>'],
    ['format: This is a PDF file, not a Tessary document.', '%PDF-1.7'],
    ['damaged: This file is not a Tessary document.', '{"nodes":'],
    ['invalid: This file is not a Tessary document.', '[1]'],
    ['format: This file is a "other" file, not a Tessary document.', '{"format":"other"}'],
    ['version: The document version is not valid.', '{"version":"1"}'],
    ['version: The document version is not valid.', '{"version":1.5}'],
    ['damaged: The document has no artwork data. The file may be damaged.', '{"nodes":[]}'],
    ['damaged: The document is missing its root. The file may be damaged.', '{"nodes":{"l":{}}}'],
    ['damaged: The file is damaged: its contents are not valid.', gzipSync('{')],
    ['damaged: The file is damaged: it could not be decompressed.', packed.subarray(0, 60)],
    ['too-large: Document exceeds 128 MiB', gzipSync(new Uint8Array(134_217_729))],
  ])('%s', async (message, input) => {
    expect(await refusal(input)).toBe(message);
  });

  it('names the version of a newer file', async () => {
    expect(await refusal('{"version":2}')).toMatch(/^newer: .*\(format 2\)/);
  });

  it('refuses what would exhaust the memory before it is parsed', async () => {
    const damaged = 'damaged: The file is damaged: its contents are not valid.';
    // This is valid JSON, so the refusal comes from its 2000 levels of nesting alone.
    expect(await refusal(gzipSync(`${'['.repeat(2000)}${']'.repeat(2000)}`))).toBe(damaged);
    // About 27 million characters stay well below the size limit, so what is refused here is the
    // number of values.
    expect(await refusal(gzipSync(`[${'[],'.repeat(9_000_000)}0]`))).toBe(damaged);
    // Brackets within a text don't count as nesting. The quotes and backslashes among them are
    // escaped in the JSON, so a scan that mistakes where the text ends would refuse this file.
    expect((await parseDocument(file({}, { comments: { text: '[{"\\'.repeat(2000) } }))).repaired).toBe(0);
  });

  // Nodes refer to their children by id, so the JSON itself stays flat and the limit on brackets
  // doesn't catch this. The depth appears only when the tree is followed.
  it('refuses artwork that is nested too deep instead of running out of stack', async () => {
    const nodes: Record<string, unknown> = { l: { type: 'layer', children: ['g0'] } };
    for (let i = 0; i < 1200; i++) nodes[`g${i}`] = { type: 'group', children: [`g${i + 1}`] };
    expect(await refusal(file(nodes))).toMatch(/^damaged: The document could not be read: .*levels deep/);
  });
});

describe('repairs', () => {
  const path = (more = {}) => ({
    type: 'path',
    anchors: [anchor(0, 0), anchor(1, 1)],
    closed: false,
    ...more,
  });

  const star = { kind: 'star', cx: 0, cy: 0, r1: 9, r2: 5 };
  // The given stop is spread last, so it can replace the valid color or add an opacity.
  const gradient = (stop: object) => ({ type: 'linear', stops: [{ offset: 0, color: '#fff', ...stop }] });

  // The input has no version, layer or artboard. Filling these in counts as migration, so
  // `repaired` stays 0.
  it('upgrades a bare file and gives it what every document has', async () => {
    const { doc, migrated, repaired } = await parseDocument('{"format":"","nodes":{"root":{"type":7}}}');
    expect({ migrated, repaired }).toEqual({ migrated: true, repaired: 0 });
    expect(doc.root).toMatchObject({ name: 'Untitled', units: 'pt', children: ['l-recovered'] });
    expect(doc.artboards).toMatchObject([{ id: 'a-recovered', w: 612, h: 792 }]);
  });

  // The count is per node, not per flaw: the path with two bad anchors still counts as 1.
  // '__proto__' must fail as a figure style because looking it up in a plain object would find
  // something.
  it.each([
    ['a missing child', { l: { type: 'layer', children: ['gone'] } }, 1],
    ['a child that is no id', { l: { type: 'layer', children: [7] } }, 1],
    ['a layer in itself', { l: { type: 'layer', children: ['l'] } }, 1],
    ['the root as a child', { l: { type: 'layer', children: ['root'] } }, 1],
    ['a node listed twice', { l: { type: 'layer', children: ['p', 'p'] }, p: path() }, 1],
    ['a record without a type', { x: { anchors: [] } }, 1],
    ['a path without anchors', { x: { type: 'path' } }, 1],
    ['a group without children', { x: { type: 'group' } }, 1],
    ['an anchor without a place', { x: path({ anchors: [anchor(0, 0), { x: 'a' }, null] }) }, 1],
    ['a fill that is no paint', { x: path({ fill: { type: 'linear' } }) }, 1],
    ['a color that asks a server', { x: path({ stroke: gradient({ color: 'url(//example.org)' }) }) }, 1],
    ['an opacity that does', { x: path({ fill: gradient({ opacity: '0),url(//example.org' }) }) }, 1],
    ['a text with bad attributes', { x: { type: 'text', text: 'a', char: { fontSize: '9' } } }, 1],
    ['figures that there are none of', { x: { type: 'text', text: 'a', char: { figures: '__proto__' } } }, 1],
    ['a text with bad options', { x: { type: 'text', text: 'a', areaOptions: { rows: '9' } } }, 1],
    ['a run whose color is none', { x: { type: 'text', text: 'a', runs: [{ len: 1, fill: 'url(x)' }] } }, 1],
    ['a brush whose size is no number', { x: path({ brush: { id: 'b', size: { value: '9' } } }) }, 1],
    ['widths that are none', { x: path({ widthProfile: [{ t: 0, l: 1 }] }) }, 1],
    ['a star with a billion points', { x: path({ shape: { ...star, points: 1e9 } }) }, 1],
    ['a mask whose art runs in circles', { x: path({ opacityMask: circularMask() }) }, 1],
  ])('%s', async (_, nodes, count) => {
    const { doc, repaired } = await parseDocument(file(nodes));
    expect(repaired).toBe(count);
    // Visits the whole tree, where a layer that still contained itself would show.
    doc.walk(() => {});
    // Repairs must be complete in one pass: saving the result and opening it again finds nothing
    // more to mend.
    expect((await parseDocument(await serializeDocument(doc))).repaired).toBe(0);
  });

  // The boards with a width of 1e20 and an x of -1e20 are dropped, so one of three remains. A
  // spacing of 1e-320 is above zero, but adding it to an ordinary coordinate changes nothing, so a
  // loop over grid lines would never end.
  it('gives everything its limits that something counts up to, and names that are texts', async () => {
    const board = { id: 'a', x: 0, y: 0, w: 100, h: 100 };
    const swatches = [{ id: 's', name: 7, paint: { type: 'solid', color: '#fff' } }];
    const artboards = [{ ...board, w: 1e20 }, { ...board, x: -1e20 }, board];
    const root = {
      type: 'root',
      children: ['l'],
      artboards,
      swatches,
      grid: { spacing: 1e-320, subdivisions: 8 },
    };
    expect((await parseDocument(file({ root }))).doc.root).toMatchObject({
      artboards: [{ ...board, name: '' }],
      swatches: [{ name: '' }],
      grid: { spacing: 72 },
    });
  });

  it('gives brushes all that they need', async () => {
    const art = { items: [{ subpaths: [{ anchors: [{ x: 'a' }], closed: true }] }], bounds: {} };
    const good = {
      id: 'n',
      type: 'calligraphic',
      name: 'Nib',
      size: { mode: 'random', value: 9, variation: 2 },
    };
    // The unknown type is dropped. The pattern brush stays but loses its side tile, whose anchor
    // is invalid, and the calligraphic one keeps its values and gains the missing angle.
    const brushes = [{ id: 'x', type: 'spray' }, { id: 's', type: 'pattern', tiles: { side: art } }, good];
    const { doc } = await parseDocument(file({ root: { type: 'root', children: ['l'], brushes } }));
    const auto = { side: null, outer: 'auto', inner: 'auto', start: null, end: null };
    expect(doc.root.brushes).toMatchObject([
      { name: '', spacing: 0, tiles: auto },
      { ...good, angle: { value: 0 } },
    ]);
  });

  // Must be a function declaration, since the table above calls it before this point is reached.
  function circularMask() {
    const nodes = [
      { id: 'a', type: 'group', children: ['b'] },
      { id: 'b', type: 'group', children: ['a'] },
    ];
    return { art: { root: 'a', nodes }, transform: [1, 0, 0, 1, 0, 0] };
  }

  // A web address is kept only when marked as external, so `c` is dropped although its data equals
  // that of `b`.
  it('keeps pictures that are data or marked as links', async () => {
    const assets = {
      a: { data: 'data:image/png,x' },
      b: { data: 'https://example.org/x.png', external: true },
      c: { data: 'https://example.org/x.png' },
      d: { data: 5 },
    };
    expect([...(await parseDocument(file({}, { assets }))).doc.assets.keys()]).toEqual(['a', 'b']);
  });

  it('takes ids that mean something to plain objects', async () => {
    // The key is renamed in the finished text because `__proto__: …` in an object literal would
    // set the prototype instead of adding a node.
    const text = file({ __proto__x: path() }).replace('__proto__x', '__proto__');
    expect((await parseDocument(text)).doc.get('__proto__')).toMatchObject({ type: 'path' });
    expect(await decodeBytes(new TextEncoder().encode('5'))).toBe(5);
  });
});

it('has a thumbnail only when that is made of pixels, and tells it without parsing the artwork', async () => {
  const thumbnailIn = (thumbnail: unknown) => readThumbnail(file({}, { meta: { thumbnail } }));
  const picture = 'data:image/png;base64,AA==';
  expect(await thumbnailIn(picture)).toBe(picture);
  for (const other of ['https://example.org/x.png', 'data:image/svg+xml,<svg/>', 'thumb.png', 7])
    expect(await thumbnailIn(other)).toBe(null);
  const meta = `"meta":{"thumbnail":"${picture}"}}`;
  // The brackets are never closed, so parsing this text would fail. The thumbnail has to be found
  // by searching.
  expect(await readThumbnail(`{"nodes":${'['.repeat(3_000_000)},${meta}`)).toBe(picture);
  // Here 40 million characters come before the thumbnail, and the search is expected to give up
  // with null instead of unpacking that far.
  expect(await readThumbnail(gzipSync(`{"nodes":"${'x'.repeat(40_000_000)}",${meta}`))).toBe(null);
});

it('tells how far opening a file is, which can be canceled', async () => {
  const bytes = await serializeDocument(Document.create());
  const shares: number[] = [];
  const cancelling = new AbortController();
  const onProgress = (share: number) => {
    // `push` returns the new length, so the second report cancels. The exact list below also
    // proves that no report follows the cancellation.
    if (shares.push(share) === 2) cancelling.abort();
  };
  await expect(parseDocument(bytes, { onProgress, signal: cancelling.signal })).rejects.toSatisfy(isCanceled);
  expect(shares).toEqual([0.3, 0.7]);
});

it('makes file names that every system takes', () => {
  // The first name gives 3, the second doesn't match, and the third gives 7 because case is
  // ignored. The next number is therefore 8.
  expect(nextUntitledName(0, ['Untitled-3.TESSARY', 'Untitled-x', 'untitled-7'])).toEqual({
    name: 'Untitled-8',
    counter: 8,
  });
  expect(withExtension('Poster.SVG')).toBe('Poster.tessary');
  expect(withExtension('a/b.tessary')).toBe('a-b.tessary');
  expect(documentFileName('')).toBe('Untitled.tessary');
  // Leading dots and spaces go, the colon becomes a hyphen, and the trailing spaces are trimmed.
  expect(sanitizeFileName('..  a:b  ')).toBe('a-b');
  expect(sanitizeFileName('x'.repeat(200))).toHaveLength(120);
  // Each of these characters takes 3 bytes in UTF-8. 73 of them make 219 bytes, and one more would
  // pass the limit of 220, long before 120 characters are reached.
  expect(sanitizeFileName('漢'.repeat(200))).toHaveLength(73);
  expect(fileExtension('a.b/Plan.SVG')).toBe('.svg');
  // The dot in the folder name isn't taken for the start of an extension.
  expect(fileExtension('a.b/Plan')).toBe('');
  // 10,239 bytes are just under 10 KB and still get a decimal, while exactly 10 KB gets none.
  expect([812, 10_239, 10_240, 1_048_576, Number.NaN].map(formatBytes)).toEqual([
    '812 B',
    '10.0 KB',
    '10 KB',
    '1.0 MB',
    '',
  ]);
});
