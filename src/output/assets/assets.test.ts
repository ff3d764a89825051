/*
 * Checks how collected assets are named, measured and undone, and how a file's asset data is
 * cleaned up on reading. The first test builds up one document step by step, so its later
 * expectations depend on the earlier calls.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { validateData } from '../../files/format/validate-data';
import { assetBounds, collectAssets, exportAssetsOf, updateExportAssets } from './assets';

const rect = { kind: 'rect', cx: 5, cy: 5, w: 10, h: 10 } as const;

test('assets are named after what they hold, each differently', () => {
  const doc = drawing(
    rectPath('a', 0, 0, 10, 10, { shape: rect }),
    rectPath('b', 20, 0, 10, 10, { name: 'Icon' }),
  );
  const names = (ids: string[], single = false) =>
    collectAssets(doc, ids, { single }).map(({ name }) => name);
  expect(names(['a', 'b'])).toEqual(['Rectangle', 'Icon']);
  // Two assets exist already, and a group has no node to be named after, so it counts as the
  // third.
  expect(names(['a', 'b'], true)).toEqual(['Asset 3']);
  expect(names(['a'])).toEqual(['Rectangle 2']);
  expect(assetBounds(doc, exportAssetsOf(doc)[2])).toEqual({ x: 0, y: 0, w: 30, h: 10 });
  doc.transact('Delete', () => doc.remove('a'));
  // The lists held a, b, a with b, and a again; without `a`, only the second and third have
  // bounds.
  expect(exportAssetsOf(doc).map(asset => assetBounds(doc, asset)?.x)).toEqual([
    undefined,
    20,
    20,
    undefined,
  ]);
  // The first undo restores `a`, the second takes back the fourth asset.
  doc.undo();
  doc.undo();
  expect(exportAssetsOf(doc)).toHaveLength(3);
  updateExportAssets(doc, 'Remove Asset', () => []);
  expect(exportAssetsOf(doc)).toEqual([]);
});

test('a file brings only assets and scales that can be used', () => {
  const asset = { id: 'x', name: 'Icon', ids: ['a'] };
  const scale = { scale: 2, suffix: '', format: 'png' };
  const root = {
    children: [],
    exportAssets: [asset, { id: 'y', ids: [3] }, null, { ...asset, name: 7 }],
    assetExportSettings: [{ ...scale, scale: -1 }, scale, { scale: 1 }],
  };
  // A numeric node id costs `y` its place, while a numeric name is merely emptied.
  const found = validateData({ nodes: { root } }).data.nodes.get('root');
  expect(found).toMatchObject({
    exportAssets: [asset, { ...asset, name: '' }],
    assetExportSettings: [scale],
  });
});
