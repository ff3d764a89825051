/*
 * Builds 3D models of all basic Latin letters in three fonts, to catch outlines that break the
 * geometry. Each glyph is converted to closed subpaths, united, and then modeled twice: extruded
 * with a round bevel, whose front must not cross itself, and inflated, where it must gain height.
 */
import { readFileSync } from 'node:fs';
import { parse } from 'opentype.js';
import { beforeAll, expect, test } from 'vitest';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometrySync } from '../../engines/geometry/run-geometry';
import { isSimpleShape } from './moving-rings';
import { threeDKindDefaults } from './threed-effect';
import { buildThreeDModel } from './threed-model';

// `letterOf` calls the geometry engine synchronously, so it must be loaded before the tests start.
beforeAll(loadEngineFromDisk);

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';

/** The outlines of a letter at 72 points. */
function letterOf(font: ReturnType<typeof parse>, letter: string): Subpath[] {
  const subpaths: Subpath[] = [];
  let anchors: Anchor[] = [];
  for (const command of font.getPath(letter, 0, 0, 72).commands) {
    const last = anchors.at(-1);
    // Subpaths are already marked as closed when they start, so this command adds nothing.
    if (command.type === 'Z') continue;
    const { x, y } = command;
    if (command.type === 'M') {
      anchors = [];
      // The subpath holds the same array that later commands push to, so it fills up without
      // another assignment.
      subpaths.push({ anchors, closed: true });
    } else if (last && command.type === 'Q') {
      const { x1, y1 } = command;
      // Raises a quadratic curve to a cubic one, whose handles lie two thirds of the way to the
      // single control point. From 0 to 6 with the control point at 3, they are at 2 and 4.
      Object.assign(last, { ox: last.x + (2 / 3) * (x1 - last.x), oy: last.y + (2 / 3) * (y1 - last.y) });
      anchors.push(makeAnchor(x, y, x + (2 / 3) * (x1 - x), y + (2 / 3) * (y1 - y)));
      continue;
    } else if (last && command.type === 'C') {
      Object.assign(last, { ox: command.x1, oy: command.y1 });
      anchors.push(makeAnchor(x, y, command.x2, command.y2));
      continue;
    }
    anchors.push(makeAnchor(x, y));
  }
  return runGeometrySync(GeomOp.UNITE, [{ subpaths, filled: true }]).flatMap(result => result.subpaths);
}

test.each(['inter/files/inter-latin-700', 'lora/files/lora-latin-400', 'inter/files/inter-latin-100'])(
  'letters of %s have whole fronts with a bevel, and height when they are inflated',
  name => {
    const file = readFileSync(
      new URL(`../../../node_modules/@fontsource/${name}-normal.woff`, import.meta.url),
    );
    // A Node buffer can be a view into a larger shared one, so only the bytes of this file are cut
    // out.
    const font = parse(file.buffer.slice(file.byteOffset, file.byteOffset + file.length));
    // Failures are collected, so that one run names every bad letter instead of stopping at the
    // first.
    const wrong: string[] = [];
    for (const letter of LETTERS) {
      const paint = { type: 'solid', color: '#000000' } as const;
      const item = {
        paint,
        color: '#000000',
        subpaths: letterOf(font, letter),
        isArea: true,
        opacity: 1,
        source: letter,
      };
      const bevel = buildThreeDModel([item], threeDKindDefaults('extrude', { bevel: 'round' }))!.entries[0]
        .mesh;
      for (const { rings, part } of bevel.faces) {
        // Only caps at the front count, which are told from those at the back by the z of their
        // first corner.
        if (part !== 'cap' || bevel.verts[rings[0][0]][2] < 0) continue;
        const front = rings.map(ring => ring.map(i => [bevel.verts[i][0], bevel.verts[i][1]] as const));
        if (!isSimpleShape(front)) wrong.push(`${letter} crosses itself`);
      }
      const cushion = buildThreeDModel([item], threeDKindDefaults('inflate', { detail: 'low' }))!.entries[0]
        .mesh;
      // Written as a negation so that NaN heights fail too.
      if (!(Math.max(...cushion.verts.map(([, , z]) => z)) > 0.3)) wrong.push(`${letter} is flat`);
    }
    expect(wrong).toEqual([]);
  },
);
