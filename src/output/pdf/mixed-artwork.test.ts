/*
 * Checks which effects keep spot colors from staying on their own plates. The first table covers
 * plain effects on an object or on its group, the second 3D effects and the inks they light.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import type { Swatch } from '../../core/document/node';
import { makeEffect } from '../../core/live/effect-types';
import '../../live/threed/threed-effect';
import { litSpotInks, mixesSpotInks } from './mixed-artwork';

const ORANGE = { type: 'solid', color: '#ff6600' } as const;
const INKS: Swatch[] = [{ id: 'ink', name: 'Orange', spot: true, global: true, paint: ORANGE }];

test.each([
  ['blur', true],
  ['feather', false],
  ['dropShadow', false],
])('spot colors under a %s become others in files without plates: %s', (type, isConverted) => {
  const effects = [{ type, radius: 2 }];
  // Builds a group around a box with a spot fill and asks whether inks mix. The first two
  // arguments add properties to the group and the box.
  const mixes = (outer: object, inner: object, isInked: boolean) => {
    const box = rectPath('box', 0, 0, 10, 10, { fill: { ...ORANGE, swatchId: 'ink' }, ...inner });
    const doc = drawing([createGroup([], { id: 'group', ...outer }), box]);
    doc.transact('Inks', () => doc.updateRoot({ swatches: INKS }));
    return mixesSpotInks(doc, isInked);
  };
  expect([mixes({}, { effects }, false), mixes({ effects }, {}, false)]).toEqual([isConverted, isConverted]);
  // If the file has plates, even the blur leaves the spot color as it is.
  expect(mixes({}, { effects }, true)).toBe(false);
});

test.each([
  [{ kind: 'extrude' }, ['Orange']],
  [{ kind: 'rotate' }, ['Orange']],
  [{ kind: 'extrude', material: 'unlit' }, []],
  [{ kind: 'extrude', color: '#ff0000' }, []],
])('a 3D object with %j takes these spot inks off their plates: %j', (values, expected) => {
  // The bare import of threed-effect above runs that module before makeEffect needs the type. The
  // unlit and recolored extrusions are expected to report no ink.
  const effects = [makeEffect('threeD', values)!];
  const doc = drawing(rectPath('box', 0, 0, 10, 10, { fill: { ...ORANGE, swatchId: 'ink' }, effects }));
  doc.transact('Inks', () => doc.updateRoot({ swatches: INKS }));
  expect(litSpotInks(doc)).toEqual(expected);
});
