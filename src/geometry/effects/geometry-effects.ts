/*
 * Registers vector effects as a side effect of being loaded; it exports nothing. In each
 * registration, `apply` receives the outlines of one path, and `combine`, where present, receives
 * the items of a group. Calls that need the engine go through `now(geometry)?.`, so they end at
 * once with no result, rather than wait, while that module isn't available.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { registerVectorEffect } from '../../core/live/vector-effect';
import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';
import type { OffsetPath } from './path-effects';
import { PATHFINDER_EFFECT_KINDS } from './pathfinder-effect-kinds';
import { TRAP_DEFAULTS, type TrapOptions } from './trap-options';

/** Registers the effects whose outlines are computed by the geometry engine. */

/** Loaded before the first document with effects. Without it, outlines are drawn unchanged. */
const geometry = artworkModule(() => import('./effect-geometry'));

registerVectorEffect<OffsetPath>('offsetPath', {
  label: 'Offset Path',
  command: 'effect.offsetPath',
  defaults: { offset: 10, joins: 'miter', miterLimit: 4 },
  ranges: { offset: [-10_000, 10_000], miterLimit: [1, 500] },
  enums: { joins: ['miter', 'round', 'bevel'] },
  lengths: ['offset'],
  joint: true,
  apply: (subpaths, params, context) => now(geometry)?.offsetPathEffect(subpaths, params, context),
});

registerVectorEffect('outlineStroke', {
  label: 'Outline Stroke',
  command: 'effect.outlineStroke',
  defaults: {},
  noDialog: true,
  apply: (subpaths, _, context) => now(geometry)?.outlineStrokeEffect(subpaths, context),
});

registerVectorEffect<{ kind: PathfinderKind }>('pathfinder', {
  label: 'Pathfinder',
  command: 'effect.pathfinder.unite',
  defaults: { kind: 'unite' },
  enums: { kind: PATHFINDER_EFFECT_KINDS.map(({ kind }) => kind) },
  noDialog: true,
  describe: ({ kind }) => {
    // A kind that isn't in the list falls back to the first entry, so the label is never
    // undefined. For example, `minusFront` gives "Pathfinder: Subtract", and an unknown kind gives
    // "Pathfinder: Add".
    const { label } =
      PATHFINDER_EFFECT_KINDS.find(entry => entry.kind === kind) ?? PATHFINDER_EFFECT_KINDS[0];
    return `Pathfinder: ${label}`;
  },
  apply: (subpaths, { kind }, context) => now(geometry)?.pathfinderPathEffect(subpaths, kind, context),
  // `?? null` turns the undefined of an unloaded module into null, which `pathfinderGroupEffect`
  // also returns while it has no result.
  combine: (items, { kind }, { node }) => now(geometry)?.pathfinderGroupEffect(items, kind, node) ?? null,
});

/** Mixes and traps apply to the shapes of a group and don't change a single path. */
registerVectorEffect('hardMix', {
  label: 'Hard Mix',
  command: 'effect.pathfinder.hardMix',
  defaults: {},
  noDialog: true,
  describe: () => 'Pathfinder: Hard Mix',
  apply: subpaths => subpaths,
  combine: (items, _, { node }) => now(geometry)?.hardMixItems(items, node) ?? null,
});

registerVectorEffect('softMix', {
  label: 'Soft Mix',
  command: 'effect.pathfinder.softMix',
  defaults: { rate: 0.5 },
  ranges: { rate: [0, 1] },
  // The rate is a fraction: 0.5 is shown as "50%".
  describe: ({ rate }) => `Pathfinder: Soft Mix ${Math.round(Number(rate) * 100)}%`,
  apply: subpaths => subpaths,
  combine: (items, { rate }, { node }) => now(geometry)?.softMixItems(items, rate, node) ?? null,
});

registerVectorEffect<TrapOptions>('trap', {
  label: 'Trap',
  command: 'effect.pathfinder.trap',
  defaults: TRAP_DEFAULTS,
  ranges: { thickness: [0.01, 5000], tint: [0, 1] },
  // The unary plus turns the fixed text back into a number to drop trailing zeros: 0.25 becomes
  // "0.250", then 0.25.
  describe: ({ thickness }) => `Pathfinder: Trap ${+Number(thickness).toFixed(3)} pt`,
  lengths: ['thickness'],
  apply: subpaths => subpaths,
  combine: (items, options, { node }) => now(geometry)?.addTraps(items, options, node) ?? null,
});
