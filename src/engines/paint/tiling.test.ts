/*
 * Checks how copies of a pattern tile are placed, ordered and limited, and how patterns are kept
 * in a document. The first group feeds small layouts to the lattice functions and compares plain
 * numbers. The second builds one document whose steps depend on each other: its last assertions
 * need the pattern that was put a second time.
 */
import { describe, expect, it } from 'vitest';
import { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { patternArtBounds } from '../../paint/patterns/pattern-art';
import {
  PATTERN_DEFAULTS,
  type PatternOptions,
  patternOfPaint,
  patternPaint,
  patternsOf,
  putPattern,
  updatePattern,
} from './pattern-definitions';
import {
  isTilingRefused,
  parseBrickOffset,
  tileLattice,
  tileOffsetsCovering,
  tileOverlapOrder,
  tilePreviewOffsets,
} from './tiling';

const layout = (options: Partial<PatternOptions> = {}) => ({
  ...PATTERN_DEFAULTS,
  width: 20,
  height: 20,
  ...options,
});
const TILE = { x: 0, y: 0, w: 20, h: 20 };

describe('the lattice of a pattern', () => {
  // A fraction counts only if 0 < p < q, so '4/4', '0/3' and '1/0' give one half, just like text
  // that is no fraction.
  it.each([
    ['2/3', 2 / 3],
    [' 3 / 4 ', 0.75],
    ['4/4', 0.5],
    ['0/3', 0.5],
    ['1/0', 0.5],
    ['half', 0.5],
    [undefined, 0.5],
  ])('reads the brick offset %s', (text, value) => {
    expect(parseBrickOffset(text).v).toBe(value);
  });

  it.each([
    ['grid', [20, 0], [0, 20], [20, 20]],
    ['brickRow', [20, 0], [5, 20], [20, 80]],
    ['brickColumn', [20, 5], [0, 20], [80, 20]],
    ['hexColumn', [15, 10], [0, 20], [30, 20]],
    ['hexRow', [20, 0], [10, 15], [20, 30]],
  ] as const)('repeats the same picture in each cell of %s', (tileType, a, b, size) => {
    // With an offset of 1/4, four brick rows shift by 4 x 5 = 20, a whole tile, so the cell is 20
    // x 80.
    const tiles = layout({ tileType, brickOffset: '1/4' });
    const { cell, ...vectors } = tileLattice(tiles);
    expect([vectors.a.x, vectors.a.y, vectors.b.x, vectors.b.y, cell.w, cell.h]).toEqual([
      ...a,
      ...b,
      ...size,
    ]);
    // Lists copies relative to the corner of a cell moved to x, y. Fixed decimals hide rounding
    // errors, and sorting makes the paint order irrelevant.
    const places = (x: number, y: number) =>
      tileOffsetsCovering(tiles, { ...cell, x, y }, TILE)
        .map(({ dx, dy }) => `${(dx - x).toFixed(6)} ${(dy - y).toFixed(6)}`)
        .sort();
    expect(places(cell.w, 0)).toEqual(places(0, 0));
    expect(places(3 * cell.w, -2 * cell.h)).toEqual(places(0, 0));
  });

  it('paints the top row and the left copy last unless told otherwise', () => {
    const offsets = [
      [0, 0],
      [10, 0],
      [0, 10],
    ].map(([dx, dy]) => ({ dx, dy }));
    const order = (options: Partial<PatternOptions>) =>
      [...offsets].sort(tileOverlapOrder(layout(options))).map(({ dx, dy }) => `${dx},${dy}`);
    // The back comes first: the row at dy 10, then the right copy, and 0,0 ends up in front.
    expect(order({})).toEqual(['0,10', '10,0', '0,0']);
    expect(order({ overlapV: 'bottom', overlapH: 'right' })).toEqual(['0,0', '10,0', '0,10']);
  });

  it('lists the copies that show in a rectangle, and tells when there are too many', () => {
    // Neighbors that merely touch the edge of the rectangle do not count.
    expect(tileOffsetsCovering(layout(), { x: 20, y: 0, w: 20, h: 20 }, TILE)).toEqual([
      { dx: 20, dy: 0, i: 1, j: 0 },
    ]);
    const tiny = layout({ width: 1, height: 1 });
    const dot = { x: 0, y: 0, w: 1, h: 1 };
    const many = { x: 0, y: 0, w: 200, h: 200 };
    // The estimate is 204 x 204 = 41616 steps, below 4 x 20000, so listing starts and stops one
    // above the cap.
    expect(tileOffsetsCovering(tiny, many, dot)).toHaveLength(20001);
    expect(isTilingRefused(tiny, many, dot)).toBe(false);
    const tooMany = { x: 0, y: 0, w: 400, h: 400 };
    // Here the estimate is 404 x 404 = 163216, above 80000, so nothing is listed.
    expect(tileOffsetsCovering(tiny, tooMany, dot)).toEqual([]);
    expect(isTilingRefused(tiny, tooMany, dot)).toBe(true);
    expect(tileOffsetsCovering(layout({ width: 0, height: -4 }), TILE, null)).toEqual([]);
  });

  it.each(['grid', 'brickRow', 'brickColumn', 'hexColumn', 'hexRow'] as const)(
    'shows an upright block of %s around its middle tile',
    tileType => {
      const tiles = layout({ tileType });
      const block = tilePreviewOffsets(tiles, 'what');
      expect(block).toHaveLength(25);
      expect(block.filter(({ center }) => center)).toMatchObject([{ dx: 0, dy: 0 }]);
      // Two steps of 20 plus half a tile make 50. Without wrapping, the second row of hexRow would
      // reach 60.
      for (const { dx, dy } of block) expect(Math.max(Math.abs(dx), Math.abs(dy))).toBeLessThanOrEqual(50);
      expect(tilePreviewOffsets(tiles, '1x3')).toHaveLength(3);
    },
  );
});

describe('the patterns of a document', () => {
  it('are stored, changed in their place and found by paints', () => {
    const doc = Document.create();
    const dot = { id: 'dot', type: 'path', closed: true, parent: null } as unknown as Node;
    const anchors = [
      [0, 0],
      [6, 0],
      [6, 4],
    ].map(([x, y]) => ({ x, y, ix: x, iy: y, ox: x, oy: y }));
    const art = { roots: ['dot', 'lost'], nodes: [{ ...dot, anchors } as Node] };
    doc.transact('Patterns', () => {
      putPattern(doc, { id: 'a', art, name: 'Dots' });
      const { id } = putPattern(doc, { art });
      updatePattern(doc, 'a', { width: 30 });
      expect(patternsOf(doc).map(pattern => pattern.id)).toEqual(['a', id]);
      // Putting an existing id replaces the pattern and moves it to the end, unlike the update
      // above. Its name and width are the defaults again, not 'Dots' and 30.
      putPattern(doc, { id: 'a', art });
      expect(patternsOf(doc).map(pattern => pattern.id)).toEqual([id, 'a']);
    });
    const found = patternOfPaint(doc, patternPaint('a'))!;
    expect(found).toMatchObject({ name: 'New Pattern', width: 72 });
    expect(patternArtBounds(found, doc)).toEqual({ x: 0, y: 0, w: 6, h: 4 });
    expect(patternArtBounds({ ...found, art: { roots: [], nodes: [] } })).toBeNull();
  });
});
