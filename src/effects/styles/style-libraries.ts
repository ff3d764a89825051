/*
 * Holds the styles of the built-in libraries as a constant table, built once when the module
 * loads. The style helpers turn short descriptions into complete entries, grouped by the id of
 * their library. The two imports without names are there for what they run on loading, and they
 * stand first so that this happens before the table calls effectList. The library menu loads this
 * module on demand and looks up one list by its id, so nothing here depends on a document or an
 * editor.
 */
import '../../geometry/effects/geometry-effects';
import '../distort-effects';
import { effectList, graphicStyleEntry as entry, gradient, line, ROUND, solid } from './default-styles';
import type { GraphicStyle } from './graphic-styles';
import type { BuiltInLibrary } from './style-library-menu';

/** A fixed seed for random effects, so that a style is identical in all documents and only added once. */
const SEED = 20;

/**
 * The Record type requires a list for each id of the built-in menu and rejects other keys, so a
 * new library has to be added in both places. The ids of the styles are fixed strings and differ
 * across all four lists, so a new style needs an id that none of them has. Roughen, tweak and
 * scribble are given SEED. The result of line is spread next to a fill or effects, or is the whole
 * style. In "Dotted", dashes of length 0 with round caps become dots as wide as the line: 2 wide,
 * one every 5, with gaps of 3.
 */
export const LIBRARY_STYLES: Readonly<Record<BuiltInLibrary, readonly GraphicStyle[]>> = {
  'shadows-glows': [
    entry('sg-lift', 'Lifted Card', {
      fill: solid('#ffffff'),
      effects: effectList(['dropShadow', { x: 0, y: 4, blur: 10, opacity: 0.25 }]),
    }),
    entry('sg-hard', 'Hard Offset Shadow', {
      fill: solid('#ffd84d'),
      ...line('#1d1d1f', 2),
      effects: effectList([
        'dropShadow',
        { x: 6, y: 6, blur: 0, opacity: 1, mode: 'normal', color: '#1d1d1f' },
      ]),
    }),
    entry('sg-ember', 'Ember Glow', {
      fill: solid('#ff7a2f'),
      effects: effectList(
        ['outerGlow', { color: '#ffb057', blur: 10, opacity: 0.9 }],
        ['innerGlow', { color: '#fff1c2', blur: 6, opacity: 0.6, source: 'center' }],
      ),
    }),
    entry('sg-ice', 'Ice Glow', {
      fill: solid('#d9f4ff'),
      ...line('#7fd3ff', 1),
      effects: effectList(['outerGlow', { color: '#7fd3ff', blur: 8, opacity: 0.8 }]),
    }),
    entry('sg-inset', 'Inset Panel', {
      fill: solid('#e9ecf1'),
      effects: effectList(['innerGlow', { color: '#9aa3b2', blur: 6, opacity: 0.7, mode: 'multiply' }]),
    }),
    entry('sg-halo', 'Soft Halo', {
      fill: solid('#fff6d6'),
      effects: effectList(
        ['feather', { radius: 6 }],
        ['outerGlow', { color: '#ffe38a', blur: 14, opacity: 0.7 }],
      ),
    }),
  ],
  buttons: [
    entry('bt-pill-blue', 'Pill Blue', {
      fill: gradient('linear', 90, '#5aa2ff', '#2463d6'),
      effects: effectList(
        ['roundCorners', { radius: 40 }],
        ['dropShadow', { x: 0, y: 2, blur: 3, opacity: 0.35 }],
      ),
    }),
    entry('bt-mint', 'Mint Rounded', {
      fill: solid('#3ecf9a'),
      effects: effectList(
        ['roundCorners', { radius: 8 }],
        ['innerGlow', { color: '#ffffff', blur: 4, opacity: 0.4 }],
      ),
    }),
    entry('bt-ghost', 'Ghost Outline', {
      ...line('#3b4252', 2),
      effects: effectList(['roundCorners', { radius: 6 }]),
    }),
    entry('bt-gel', 'Glossy Gel', {
      fill: gradient('radial', 0, ['#ffb3d1', 0], ['#ff4f9a', 0.6], ['#b8125c', 1]),
      effects: effectList(
        ['roundCorners', { radius: 14 }],
        ['dropShadow', { x: 0, y: 3, blur: 5, opacity: 0.4 }],
      ),
    }),
    entry('bt-slate', 'Slate Raised', {
      fill: gradient('linear', 90, '#5b6577', '#353c48'),
      ...line('#262b33', 1),
      effects: effectList(
        ['roundCorners', { radius: 4 }],
        ['dropShadow', { x: 0, y: 2, blur: 2, opacity: 0.5 }],
      ),
    }),
  ],
  sketchy: [
    entry('hd-pencil', 'Pencil Line', {
      ...line('#3a3a3a', 1.5, ROUND),
      effects: effectList(['roughen', { size: 2, relative: false, detail: 12, smooth: true, seed: SEED }]),
    }),
    entry('hd-marker', 'Marker Fill', {
      fill: solid('#ffd166'),
      ...line('#222222', 2.5, ROUND),
      effects: effectList(['tweak', { h: 0.02, v: 0.02, seed: SEED }]),
    }),
    entry('hd-zig', 'Zigzag Edge', {
      fill: solid('#9bdeac'),
      ...line('#2e7d4f', 1),
      effects: effectList(['zigzag', { size: 3, ridges: 6, smooth: true }]),
    }),
    entry('hd-scribble', 'Scribble Fill', {
      fill: solid('#ef476f'),
      effects: effectList(['scribble', { seed: SEED }]),
    }),
    entry('hd-wobble', 'Wobbly Outline', {
      ...line('#118ab2', 3, ROUND),
      effects: effectList(['roughen', { size: 4, relative: false, detail: 4, smooth: true, seed: SEED }]),
    }),
  ],
  outlines: [
    entry('ol-double', 'Double Outline', {
      fill: solid('#ffffff'),
      ...line('#1f2937', 1),
      effects: effectList(['offsetPath', { offset: 4, joins: 'round' }]),
    }),
    entry(
      'ol-dash',
      'Stitched',
      line('#8d5a2b', 1.5, { dash: [4, 3], dashAlign: 'corners', strokeCap: 'round' }),
    ),
    entry('ol-dotted', 'Dotted', line('#334155', 2, { dash: [0, 5], strokeCap: 'round' })),
    entry('ol-neon-pink', 'Neon Pink', {
      ...line('#ff4fd8', 3, ROUND),
      effects: effectList(['outerGlow', { color: '#ff4fd8', blur: 8, opacity: 0.9, mode: 'normal' }]),
    }),
    entry('ol-heavy', 'Heavy Rule', line('#111111', 6, { strokeJoin: 'round' })),
  ],
};
