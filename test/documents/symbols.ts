/*
 * Builds one page of symbols: a container with three definitions first, then the instances that
 * refer to them by id. The instances differ in matrix, tint, overrides, style, opacity and
 * effects, and two stand in a symbol set. Definitions, groups and the set share the nested form in
 * which the first entry is the parent of the rest.
 */
import { createGroup } from '../../src/core/document/create-node';
import {
  makeInstance,
  makeSymbolSet,
  SYMBOLS_NODE_ID,
  type SymbolsNode,
} from '../../src/core/document/symbol-records';
import { multiplyMatrix, rotateMatrix, scaleMatrix, translateMatrix } from '../../src/core/geometry/matrix';
import { lineAnchors, starAnchors } from '../../src/core/geometry/shapes';
import type { Matrix, Rect } from '../../src/core/geometry/types';
import type { NestedNodes } from '../fixtures/drawing';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, gradient, group, RED, shape, solid, words, YELLOW } from './parts';

/** The container of a document's symbols, which the gallery takes out of the layer. */
const symbols = (...definitions: NestedNodes[]): NestedNodes => {
  // The id is a fixed constant, so a document should get this container only once.
  const store: SymbolsNode = { id: SYMBOLS_NODE_ID, type: 'symbols', name: '', children: [], editing: [] };
  return [store, ...definitions];
};

/**
 * The id also serves as the name, and `makeInstance` has to be given exactly this text. Nodes
 * inside the art need ids of their own only where an instance overrides them, as with 'plate' and
 * 'star'.
 */
const define = (id: string, art: NestedNodes, slice9: Rect | null = null): NestedNodes => {
  const symbolDef = { kind: 'dynamic' as const, reg: { x: 0, y: 0 }, slice9, pixelAlign: false };
  return [createGroup([], { id, name: id, symbolDef }), ...art];
};

/**
 * Multiplies from left to right with the move in front, so turning and scaling happen before the
 * symbol is moved. With no further matrices `reduce` returns the move itself; the list is never
 * empty, so it needs no start value.
 */
const at = (x: number, y: number, ...matrices: Matrix[]) =>
  [translateMatrix(x, y), ...matrices].reduce((all, each) => multiplyMatrix(all, each));

export const documents: Gallery = {
  // 'post' holds an instance of 'sign', so a change to the sign shows in both. The frame is 30 by
  // 30 and its slice rectangle covers 10 to 20 both ways: the red squares, 3 to 9 and 21 to 27,
  // lie wholly in corner cells, and the letter starts in the middle one.
  symbols: () => [
    symbols(
      define('sign', [
        box(0, 0, 24, 16, { id: 'plate', fill: gradient('linear'), stroke: BLACK, strokeWidth: 2 }),
        shape(starAnchors(12, 8, 6, 3), { id: 'star', fill: YELLOW }),
      ]),
      define('post', [
        shape(lineAnchors(4, 12, 4, 30), { stroke: BLACK, strokeWidth: 2, dash: [4, 2] }, false),
        makeInstance('sign', scaleMatrix(0.6)),
        group({ opacity: 0.6 }, disc(16, 24, 6, { fill: GREEN }), disc(20, 24, 6, { fill: RED })),
      ]),
      define(
        'frame',
        [
          box(0, 0, 30, 30, { fill: null, stroke: BLUE, strokeWidth: 2 }),
          box(3, 3, 6, 6, { fill: RED }),
          box(21, 21, 6, 6, { fill: RED }),
          words('A', 12, 19, {}, { fontSize: 10 }),
        ],
        { x: 10, y: 10, w: 10, h: 10 },
      ),
    ),
    makeInstance('sign', at(5, 5)),
    makeInstance('sign', at(55, 8, rotateMatrix(30), scaleMatrix(1, -1.2))),
    makeInstance('sign', at(85, 5), { tint: { color: '#1c7ed6', amount: 0.8 } }),
    makeInstance('sign', at(120, 5), {
      overrides: { star: { fill: BLUE, opacity: 0.5 }, plate: { strokeWidth: 4 } },
    }),
    makeInstance('sign', at(150, 5), { style: { fill: solid('#ffffff'), strokeWidth: 1 }, opacity: 0.5 }),
    [
      makeSymbolSet(),
      makeInstance('post', at(5, 45)),
      makeInstance('post', at(35, 45, rotateMatrix(-15), scaleMatrix(1.5))),
    ],
    makeInstance('frame', at(90, 45, scaleMatrix(2, 1.2))),
    makeInstance('frame', at(10, 95, scaleMatrix(1, 0.5))),
    makeInstance('sign', at(60, 95), {
      effects: [
        { type: 'twist', angle: 40 },
        { type: 'dropShadow', dx: 2, dy: 2, blur: 1 },
      ],
    }),
  ],
};
