/*
 * Compares the right edge of a slanted letter as it is actually drawn with the edges that two
 * kinds of bounds give for it. It needs a browser, since the letter has to be rendered with a real
 * font.
 */
import { expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { loadStyleFace } from '../../engines/type/fonts/load-fonts';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { createGroup, createText } from '../document/create-node';
import { CHAR_DEFAULTS } from '../document/node-defaults';
import { inkBounds } from '../render/ink-bounds';
import { visualBounds, wholeBounds } from './node-bounds';

it('files that end where the artwork does hold whole letters, also slanted ones that reach beyond their line', async () => {
  TextEngineHooks.ensureFont = loadStyleFace;
  const char = { ...CHAR_DEFAULTS, fontSize: 100, fontStyle: 'italic' as const };
  const measure = () => {
    const doc = drawing([createGroup([], { id: 'logo' }), createText('f', 100, 200, { char })]);
    // NaN fails every comparison, so missing bounds can't pass for a match.
    const right = (box: { x: number; w: number } | null) => (box ? box.x + box.w : Number.NaN);
    const ink = right(inkBounds(doc, [doc.get('logo')!], 4));
    return {
      beyond: ink - right(visualBounds(doc, doc.get('logo'))),
      cut: ink - right(wholeBounds(doc, ['logo'])),
    };
  };
  // The font loads asynchronously, so the drawing is measured again until the letter reaches
  // clearly beyond its visual bounds.
  await expect.poll(() => measure().beyond).toBeGreaterThan(2);
  // Fonts and their rasterizing differ by a fraction of a point between machines.
  expect(Math.abs(measure().cut)).toBeLessThan(1);
});
