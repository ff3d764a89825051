import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { beforeAll, describe, expect, it } from 'vitest';
import type { Gallery } from '../test/documents/gallery';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { createGroup } from './core/document/create-node';
import type { Node } from './core/document/node';
import { makeInstance } from './core/document/symbol-records';
import { checkRecord, checkRecords } from './files/format/check-records';
import { registerRootCheck } from './files/format/node-checks';
import { registerRecordChecks } from './record-checks';
import './effects/raster/rasterize-effect';
import './effects/video/video-effects';
import './filters/gallery-effect';
import './filters/svg-filter-effect';

/** Documents that cover everything the program can draw. */
const modules = import.meta.glob<{ documents?: Gallery }>(
  ['../test/documents/*.ts', '!../test/documents/*gallery.ts'],
  { eager: true },
);
const gallery = Object.values(modules).flatMap(({ documents = {} }) => Object.entries(documents));
const PIECES = 'test/journeys/pieces';

type Records = Record<string, unknown>;

beforeAll(registerRecordChecks);

describe('what the program writes is left alone:', () => {
  /** Returns the ids of all records that the checks change. */
  const changed = (records: Records) => {
    const { nodes } = checkRecords(Object.entries(records));
    return Object.keys(records).filter(id => nodes.get(id) !== records[id]);
  };

  it.each(gallery)('%s', (_, nodes) => {
    const records = JSON.parse(JSON.stringify(drawing(...nodes()).toJSON().nodes));
    // Symbols aren't on layers.
    const isSymbols = (id: string) => records[id].type === 'symbols';
    for (const id of Object.keys(records).filter(isSymbols)) records[id].parent = null;
    records.layer.children = records.layer.children.filter((id: string) => !isSymbols(id));
    expect(changed(records)).toEqual([]);
  });

  it.each(readdirSync(PIECES).filter(name => name.endsWith('.tessary')))('%s', name => {
    expect(changed(JSON.parse(gunzipSync(readFileSync(join(PIECES, name))).toString()).nodes)).toEqual([]);
  });
});

describe('what others bring', () => {
  it('is mended or refused, each record as in a file', () => {
    const path = rectPath('p', 0, 0, 10, 10);
    const { root } = drawing();
    expect(checkRecord('p', path)).toBe(path);
    expect(checkRecord('root', root)).toBe(root);
    const bad: [string, unknown][] = [
      ...[5, null, [], { ...path, anchors: 5 }, { ...path, type: 3 }, root].map(
        each => ['p', each] as [string, unknown],
      ),
      ['root', 'text'],
    ];
    for (const [id, record] of bad) expect(checkRecord(id, record), JSON.stringify(record)).toBeNull();
    const emptied = checkRecord('root', { ...root, type: 'path', artboards: undefined, guides: 5 });
    expect(emptied).toMatchObject({ type: 'root', artboards: [{ name: 'Artboard 1' }], guides: [] });
    const group = { ...createGroup([], { id: 'g' }), live: { kind: 'repeat', count: 'many' } };
    expect(checkRecord('g', group)).toMatchObject({ live: undefined });
    const nowhere = { ...makeInstance('sign'), transform: undefined };
    expect(checkRecord('i', nowhere)).toMatchObject({ transform: [1, 0, 0, 1, 0, 0] });
  });

  it('makes a tree that ends', () => {
    const inside = { ...createGroup(['g', 'h'], { id: 'g' }), parent: 'g' };
    const doubled = createGroup(['g', 'g', 'nowhere'], { id: 'h' });
    const { nodes, repaired } = checkRecords([
      ['g', inside],
      ['h', doubled as Node],
    ]);
    const depth = (id: string): number => 1 + Math.max(0, ...nodes.get(id)!.children!.map(depth));
    expect([depth('g'), depth('h'), repaired]).toEqual([2, 1, 4]);
  });

  it('is looked at by the features whose fields of the root it has', () => {
    registerRootCheck('petals', value => (Number(value) > 0 ? Number(value) : undefined));
    const { root } = drawing();
    const flower = { ...root, petals: 5 };
    expect(checkRecord('root', flower)).toBe(flower);
    expect(checkRecord('root', { ...root, petals: '7' })).toEqual({ ...root, petals: 7 });
    expect(checkRecord('root', { ...root, petals: 'none' })).toEqual(root);
  });
});

it('the host can run the checks, since none of their modules needs a page', () => {
  const found = new Set<string>();
  const visit = (file: string) => {
    if (found.has(file)) return;
    found.add(file);
    const text = readFileSync(file, 'utf8');
    for (const [, path] of text.matchAll(/^(?:import|export) (?!type)[^;]*?'(\.[^']+)'/gm))
      visit(join(dirname(file), path.endsWith('.css') ? path : `${path}.ts`));
  };
  visit('src/record-checks.ts');
  visit('src/files/format/check-records.ts');
  expect(
    [...found].filter(file => /src\/(?:shell|tools|core\/editor)\/|install\.ts|\.css$/.test(file)),
  ).toEqual([]);
  expect(found.size).toBeGreaterThan(20);
});
