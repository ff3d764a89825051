/*
 * Measures the script time of a frame while artwork with live effects is dragged by a simulated
 * hand. The first test moves a whole ring once for each vector effect. The second loads the
 * geometry engine and drags a single anchor of the ring, whose outline then changes with each
 * move. Each case starts its own hand, warms up with a few moves, takes the time and closes the
 * hand before the next case begins.
 */
import { it } from 'vitest';
import { makeAnchor } from '../src/core/geometry/curves';
import type { Anchor } from '../src/core/geometry/types';
import { EFFECT_TYPES, makeEffect } from '../src/core/live/effect-types';
import { installVectorEffects } from '../src/effects/install';
import { loadGeometryEngine } from '../src/engines/geometry/run-geometry';
import { installGeometryFeatures } from '../src/geometry/install';
import type { App } from '../src/shell/app/app';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, type Ratio, report } from './measure';
import { scriptTime } from './script-time';

/** A wavy ring, 400 points across. */
function wavyRing(count: number): Anchor[] {
  return Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI;
    // The radius swings between 188 and 212 in 40 waves, so 500 anchors give 12.5 to a wave.
    const radius = 200 + 12 * Math.sin(angle * 40);
    const [x, y] = [300 + radius * Math.cos(angle), 300 + radius * Math.sin(angle)];
    // A third of the arc between two neighbors, the usual length of a handle on a flat arc. With
    // 500 anchors and a radius of 200, that is about 0.84.
    const reach = (2 * Math.PI * radius) / count / 3;
    // The handles follow the tangent of a plain circle and leave the waves out of account.
    const [dx, dy] = [-Math.sin(angle) * reach, Math.cos(angle) * reach];
    return makeAnchor(x, y, x - dx, y - dy, x + dx, y + dy);
  });
}

it('effects', async () => {
  const rows: Ratio[] = [];
  const copies = { copies: 10, moveH: 8, angle: 5 };
  for (const type of ['roughen', 'warp', 'transform', 'twist', 'zigzag', 'tweak', 'scribble']) {
    // Only the transform effect gets the settings for copies. The others get just the fixed seed,
    // which keeps random effects the same in every run.
    const effects = [makeEffect(type, { seed: 1, ...(type === 'transform' && copies) })!];
    const ring = rectPath('ring', 0, 0, 1, 1, { anchors: wavyRing(500), effects });
    const hand = await startHand(drawing(ring), installVectorEffects);
    hand.editor.select(['ring']);
    hand.press([300, 300]);
    // 50 and 31 have no common factor, so the same position returns only after 1,550 moves. No
    // move within a round repeats an earlier one.
    const move = (n: number) => hand.move([310 + (n % 50), 300 + (n % 31)]);
    // The result is dropped: these moves only let first-time work happen before the timing.
    await scriptTime(10, move);
    rows.push({
      name: `scripts of a frame while 500 anchors with ${EFFECT_TYPES.get(type)!.label} are dragged, against 16 ms`,
      ms: await scriptTime(100, move),
      baseline: onThisMachine(16),
      bound: 1,
    });
    hand.release([300, 300]);
    hand.close();
  }
  report('Effects', rows);
});

it('effects of the geometry engine, while an anchor is dragged', async () => {
  // Must finish before the first drag, or loading would fall into the measured frames.
  await loadGeometryEngine();
  const rows: Ratio[] = [];
  const install = (app: App) => {
    installVectorEffects(app);
    installGeometryFeatures(app);
  };
  for (const [type, count] of [
    ['offsetPath', 500],
    ['offsetPath', 5000],
    ['outlineStroke', 500],
  ] as const) {
    const anchors = wavyRing(count);
    const look = { type: 'solid', color: '#000000' } as const;
    const hand = await startHand(
      drawing(rectPath('ring', 0, 0, 1, 1, { anchors, stroke: look, effects: [makeEffect(type)!] })),
      install,
    );
    hand.app.setTool('direct-selection');
    // The first anchor lies at angle 0, where the wave is zero, so this is the point 500, 300.
    const { x, y } = anchors[0];
    hand.click([x, y]);
    hand.press([x, y]);
    const move = (n: number) => hand.move([x + 10 + (n % 50), y + (n % 31)]);
    await scriptTime(10, move);
    rows.push({
      name: `scripts of a frame while one of ${count} anchors with ${EFFECT_TYPES.get(type)!.label} is dragged, against 16 ms`,
      ms: await scriptTime(100, move),
      baseline: onThisMachine(16),
      bound: 1,
    });
    hand.release([x, y]);
    hand.close();
  }
  report('Effects of the geometry engine', rows);
});
