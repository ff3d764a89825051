import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { generateLive } from '../../core/live/generate-live';
import { installThreeD } from './install';
import { isThreeDDraft } from './threed-drafts';
import type { ThreeDEffect } from './threed-effect';

let hand: Hand;
afterEach(() => hand.close());

test('a slider of the panel changes a solid in one step, with a draft until it is let go', async () => {
  const fill = { type: 'solid' as const, color: '#ff0000' };
  hand = await startHand(
    drawing(rectPath('a', 0, 0, 40, 40, { fill }), rectPath('b', 90, 0, 40, 40)),
    installThreeD,
  );
  const { app, editor } = hand;
  const node = () => editor.doc.get('a')!;
  const effect = () => node().effects![0] as ThreeDEffect;
  editor.select(['a']);
  await app.commands.run('effect.3d.extrude');
  expect(effect()).toMatchObject({ type: 'threeD', kind: 'extrude', depth: 50 });
  expect(generateLive(editor.doc, node()).items.length).toBeGreaterThan(2);

  const slider = await vi.waitFor(() => {
    const found = document.querySelector<HTMLInputElement>('.panel-3d [aria-label="Depth"]');
    if (!found) throw new Error('No slider');
    return found;
  });
  slider.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  for (const depth of [60, 80, 120]) {
    slider.value = String(depth);
    slider.dispatchEvent(new Event('input', { bubbles: true }));
  }
  expect(isThreeDDraft(node())).toBe(true);
  window.dispatchEvent(new PointerEvent('pointerup'));
  expect(isThreeDDraft(node())).toBe(false);
  expect(effect().depth).toBe(120);
  expect(hand.steps()).toEqual(['3D Extrude', '3D Options']);
  editor.doc.undo();
  expect(effect().depth).toBe(50);
});
