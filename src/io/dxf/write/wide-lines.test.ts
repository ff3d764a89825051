/*
 * Checks when wide lines need more than a plain DXF line. The first test asks isDrawnOtherwise
 * directly, the second writes files without areas and reads width and vertex count back, and the
 * third looks for a notice among the warnings of writeDxf. The geometry engine is loaded once,
 * before any of them runs.
 */
import { beforeAll, expect, test } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../../test/fixtures/geometry-engine';
import { createCompound, createGroup, createPath, createText } from '../../../core/document/create-node';
import type { AppearanceItem, Node, StyleFields } from '../../../core/document/node';
import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import type { Anchor } from '../../../core/geometry/types';
import { parseDxf } from '../read/parse-dxf';
import { dxfNumber } from '../read/records';
import { dxfClippedView } from './clipped-view';
import type { JoinedLetters } from './join-letters';
import { isDrawnOtherwise } from './wide-lines';
import { type DxfWriting, writeDxf } from './write-dxf';

beforeAll(loadEngineFromDisk);

test('wide lines are areas where other programs would draw them otherwise', () => {
  // The turn at (90, 0) sets the tip: for x = 90 it is 90 degrees and reaches 1.41 half widths,
  // for x = 0 about 167 degrees and 9.2 half widths.
  const corner = (x: number) => [makeAnchor(0, 0), makeAnchor(90, 0), makeAnchor(x, 20)];
  const look = (anchors: Anchor[], pen: Partial<StyleFields>) =>
    isDrawnOtherwise({ strokeWidth: 10, ...pen }, [{ anchors, closed: anchors.length > 3 }]);
  const round = { strokeCap: 'round' } as const;
  const oval = ellipseAnchors(0, 0, 30, 2);
  // The tip of 9.2 stays below the default miter limit of 10, so nothing is cut; a closed oval has
  // no ends on which a round cap could show.
  expect([look(corner(90), {}), look(corner(0), {}), look(oval, round)]).toEqual([false, false, false]);
  // In turn: a cap on an open path, a round join at a tip just above the allowed 1.4, a limit of 4
  // below 9.2, dashes on a line beyond all lineweights, round dashes on one within them, and a
  // line beside its path.
  expect([
    look(corner(90), round),
    look(corner(90), { strokeJoin: 'round' }),
    look(corner(0), { miterLimit: 4 }),
    look(oval, { dash: [9, 9] }),
    look(oval, { ...round, strokeWidth: 5, dash: [9, 9] }),
    look(oval, { strokeWidth: 2, strokeAlign: 'inside' }),
  ]).toEqual([true, true, true, true, true, true]);
});

test('lines of files without areas have no tips that the canvas cuts, and stay as wide as they are', async () => {
  const needle = [makeAnchor(0, 0), makeAnchor(90, 0), makeAnchor(0, 40)];
  const rect = { x: 0, y: 0, w: 99, h: 99 };
  // The needle turns by 156 degrees, with a tip of 4.8 half widths. Points as unit keep the width
  // of 20 unscaled; code 43 holds that width and 90 the number of vertices.
  const cornersOf = async (pen: Partial<StyleFields>) => {
    const stroke = { type: 'solid', color: '#ff0000' } as const;
    const line = createPath(needle, false, { fill: null, stroke, strokeWidth: 20, ...pen });
    const { text } = await writeDxf(drawing(line), { rect, unit: 'pt', fills: false });
    const [entity] = parseDxf(text).entities;
    return [dxfNumber(entity, 43), dxfNumber(entity, 90)];
  };
  expect(await cornersOf({})).toEqual([20, 3]);
  // A cut tip is replaced by steps of at most 45 degrees: 156 / 45 rounds up to 4, which adds
  // three points to the three of the path.
  expect(await cornersOf({ strokeJoin: 'round' })).toEqual([20, 6]);
  expect(await cornersOf({ miterLimit: 2 })).toEqual([20, 6]);
});

test('a notice says where wide lines of files without areas look otherwise than on the page', async () => {
  const rect = { x: 0, y: 0, w: 200, h: 200 };
  const stroke = { type: 'solid', color: '#ff0000' } as const;
  const pen = (strokeWidth: number, opacity = 1) => {
    return { fill: null, stroke: { ...stroke, opacity }, strokeWidth };
  };
  // Options replace the default as a whole, so a row that gives just a version leaves fills unset.
  const isTold = async (nodes: (Node | NestedNodes)[], options: Partial<DxfWriting> = { fills: false }) => {
    const doc = drawing(...nodes);
    const { view, clipped } = await dxfClippedView(doc);
    const outlines = new Map<string, JoinedLetters[]>();
    // Gives each text below a node a round outline in place of its letters, so that the result
    // doesn't depend on a font.
    const spell = (id: string) => {
      const node = view.get(id)!;
      node.children?.forEach(spell);
      const { fill = null, stroke = null, strokeWidth = 0 } = node;
      const subpaths = [{ anchors: ellipseAnchors(50, 50, 20, 20), closed: true }];
      if (node.type === 'text') outlines.set(id, [{ subpaths, fill, stroke, strokeWidth }]);
    };
    spell('layer');
    const { warnings } = await writeDxf(doc, { rect, view, clipped, outlines, ...options });
    // Transparency may be reported too, as Release 12 can't keep it; any other warning would mean
    // that a row tests something unintended.
    expect(warnings.filter(sentence => !/wide lines|transparency/.test(sentence))).toEqual([]);
    return warnings.some(sentence => sentence.includes('wide lines'));
  };
  // Appearance items run from the lowest to the uppermost, so the band is hidden behind the
  // letters unless isAbove is set.
  const word = (strokeWidth: number, isAbove = false): Node[] => {
    const band: AppearanceItem = { type: 'stroke', stroke, strokeWidth };
    const letters: AppearanceItem = { type: 'contents' };
    return [{ ...createText('o', 0, 50), appearance: isAbove ? [letters, band] : [band, letters] }];
  };
  // The same wide line lies above the letters, too.
  const [between] = word(10);
  const framed = [{ ...between, appearance: [...between.appearance!, between.appearance![0]] }];
  // With a slope of 100 the line meets the upright mask edges at a slant, where a polyline would
  // end square to its own direction.
  const masked = (strokeWidth: number, slope = 0): NestedNodes[] => {
    const line = createPath([makeAnchor(0, 50), makeAnchor(200, 50 + slope)], false, pen(strokeWidth));
    return [[createGroup([], { clip: true }), line, rectPath('mask', 50, 0, 100, 200)]];
  };
  // The mask leaves 1 point around the square: a width of 10 reaches out by 5 and is trimmed
  // lengthwise, a width of 1 by 0.5 and fits.
  const along = (strokeWidth: number): NestedNodes[] => {
    const edge = rectPath('edge', 50, 50, 50, 50, pen(strokeWidth));
    return [[createGroup([], { clip: true }), edge, rectPath('mask', 49, 49, 52, 52)]];
  };
  // Boxes 30 apart overlap, and as separate half transparent lines they would darken where they
  // cross; 90 apart they don't touch.
  const crossing = (strokeWidth: number, opacity: number, apart = 30): NestedNodes[] => {
    const [a, b] = [0, apart].map(x => rectPath(`box-${x}`, x, x, 50, 50));
    return [[createCompound([], pen(strokeWidth, opacity)), a, b]];
  };
  const r12 = { version: 'R12' } as const;
  // Nodes and options are compared along with the answer so that a failure shows its row.
  for (const [nodes, options, told] of [
    [word(10), undefined, true],
    [word(10), r12, true],
    [word(10), { fills: true }, false],
    [word(10, true), undefined, false],
    [word(1), undefined, false],
    [framed, undefined, false],
    // Release 12 files have hairlines in place of these.
    [word(4), undefined, true],
    [word(4), r12, false],
    [masked(10, 100), undefined, true],
    [masked(10, 100), r12, true],
    [masked(10, 100), { fills: true }, false],
    [masked(1, 100), undefined, false],
    // A mask cuts straight across.
    [masked(10), undefined, false],
    [along(10), undefined, true],
    [along(1), undefined, false],
    [crossing(10, 0.5), undefined, true],
    [crossing(10, 0.5), r12, false],
    [crossing(10, 0.5), { fills: true }, false],
    [crossing(10, 1), undefined, false],
    [crossing(1, 0.5), undefined, false],
    [crossing(10, 0.5, 90), undefined, false],
  ] as const)
    expect([nodes, options, await isTold([...nodes], options)]).toEqual([nodes, options, told]);
});
