import { describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { Effect } from '../document/node';
import {
  describeEffect,
  EFFECT_TYPES,
  makeEffect,
  normalizeEffect,
  registerEffectType,
} from './effect-types';
import { effectSubpaths } from './path-effects';
import { registerVectorEffect } from './vector-effect';

describe('effect records', () => {
  it('keeps exactly the parameters of the type, each of them sound', () => {
    const given = {
      type: 'dropShadow',
      opacity: 3,
      x: -5000,
      blur: '12',
      color: '#ABCDEF',
      mode: 'shiny',
      shadowFrom: 'outline',
      frame: { x: 0, y: 0, w: 1, h: 1 },
      id: 'e1',
      hidden: false,
    } as unknown as Effect;
    expect(normalizeEffect(given)).toEqual({
      type: 'dropShadow',
      mode: 'multiply',
      opacity: 1,
      x: -1000,
      y: 7,
      blur: 12,
      color: '#abcdef',
      shadowFrom: 'color',
      darkness: 1,
    });
    expect(
      normalizeEffect({ type: 'innerGlow', blur: 'soft', source: 'middle', hidden: true }),
    ).toMatchObject({
      blur: 5,
      source: 'edge',
      hidden: true,
    });
    expect(normalizeEffect({ type: 'constructor' })).toBeNull();
    expect(makeEffect('unheard')).toBeNull();
  });

  it('lists types in one order, whenever they are registered', () => {
    registerEffectType('zOfSomeFeature', { label: 'Z', command: 'z', defaults: {} });
    registerEffectType('warp', { label: 'Warp', command: 'w', defaults: {} });
    registerEffectType('trap', { label: 'Trap', command: 't', defaults: { list: [1] }, describe: () => '' });
    registerEffectType('blur', { ...EFFECT_TYPES.get('blur')! });
    const listed = ['blur', 'feather', 'roundCorners', 'trap', 'warp', 'zOfSomeFeature'];
    expect([...EFFECT_TYPES.keys()].filter(name => listed.includes(name))).toEqual(listed);
    expect(['blur', 'trap', 'foo'].map(type => describeEffect({ type }))).toEqual([
      'Gaussian Blur',
      'Trap',
      'foo',
    ]);
    const trap = makeEffect('trap', { type: 'blur' })!;
    expect(trap).toEqual({ type: 'trap', list: [1] });
    expect(trap.list).not.toBe(EFFECT_TYPES.get('trap')!.defaults.list);
  });

  it('hands sound parameters to the geometry of a type', () => {
    const seen: unknown[] = [];
    registerVectorEffect('watch', {
      label: 'Watch',
      command: 'watch',
      defaults: { size: 2 },
      ranges: { size: [0, 10] },
      apply: (subpaths, params) => {
        seen.push(params.size);
        return subpaths;
      },
    });
    const effects: Effect[] = [{ type: 'watch', size: 1e9 }, { type: 'watch' }];
    const doc = drawing(rectPath('a', 0, 0, 10, 10, { effects }));
    effectSubpaths(doc, doc.get('a')!);
    expect(seen).toEqual([10, 2]);
  });
});
