/*
 * Checks that a patch holds just the settings that differ from the document. Each case lays one
 * change over `same`, which repeats the document's own values, so anything extra in the result is
 * a false difference.
 */
import { expect, it } from 'vitest';
import { Document } from '../../core/document/document';
import { type DocumentSetup, documentSetupPatch } from './document-setup-patch';
import { transparencyGridOf } from './transparency-grid';

const { root } = Document.create({ width: 100, height: 50, artboards: 2, bleed: 9 });
const sides = { top: 9, bottom: 9, left: 9, right: 9 };
/**
 * Equal to the document although not identical: the width is off by 0.0000001, less than the
 * tolerance of 0.000001, and `typeOptions` names only one option, with its usual value.
 */
const same: DocumentSetup = {
  units: 'pt',
  bleed: sides,
  artboard: 1,
  width: 100.0000001,
  height: 50,
  showImagesInOutline: false,
  transparencyGrid: transparencyGridOf(root),
  typeOptions: { smallCaps: 70 },
};

it.each<[string, DocumentSetup, object]>([
  ['nothing', {}, {}],
  ['the unit', { units: 'mm' }, { units: 'mm' }],
  ['one side of the bleed', { bleed: { ...sides, left: 0 } }, { bleed: { ...sides, left: 0 } }],
  [
    'the width of one artboard',
    { width: 300 },
    { artboards: [root.artboards[0], { ...root.artboards[1], w: 300 }] },
  ],
  ['an artboard that is gone', { artboard: -1, width: 300 }, {}],
  ['images in outlines', { showImagesInOutline: true }, { showImagesInOutline: true }],
  [
    'the grid',
    { transparencyGrid: { size: 16 } },
    {
      transparencyGrid: {
        size: 16,
        preset: 'medium',
        color1: '#ffffff',
        color2: '#d9d9d9',
        simulatePaper: false,
      },
    },
  ],
  ['quotes', { typeOptions: { double: '»«' } }, { typeOptions: { ...usualType(), double: '»«' } }],
])('changes %s and nothing else', (_, change, patch) => {
  expect(documentSetupPatch(root, { ...same, ...change })).toEqual(patch);
});

/**
 * The options a new document has. A patch carries the complete set even when one option changes,
 * so the expected result needs them all.
 */
function usualType() {
  return {
    language: 'en',
    double: '“”',
    single: '‘’',
    quotes: true,
    superSize: 58.3,
    superPos: 33.3,
    subSize: 58.3,
    subPos: 33.3,
    smallCaps: 70,
  };
}
