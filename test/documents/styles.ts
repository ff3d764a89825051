/*
 * Builds pages that show the styles of the program on small squares, one square for each style.
 * Two further cases are written by hand: clipping groups whose last child has a stack of
 * appearance items, and a group with a stroke of its own around its contents.
 */
import type { AppearanceItem } from '../../src/core/document/node';
import { makeEffect } from '../../src/core/live/effect-types';
import { defaultGraphicStyles } from '../../src/effects/styles/default-styles';
import type { GraphicStyle } from '../../src/effects/styles/graphic-styles';
import { LIBRARY_STYLES } from '../../src/effects/styles/style-libraries';
import type { Gallery } from './gallery';
import { BLUE, box, disc, GREEN, group, HEIGHT, WIDTH, YELLOW } from './parts';

/**
 * Fills rows of four from the left. Style 5 lands at (55, 55), since 5 % 4 and 5 / 4 rounded down
 * are both 1. The fourth column ends at 145 + 28 = 173, still within the width of 180.
 */
const samples = (styles: readonly GraphicStyle[]) =>
  styles.map(({ style }, i) => box(10 + (i % 4) * 45, 10 + Math.floor(i / 4) * 45, 28, 28, style));

/**
 * A group's stroke that passes through the pathfinder effect. The two boxes it is used on overlap
 * between x = 115 and 125. The exclamation mark relies on 'pathfinder' being a known effect.
 */
const united = (): AppearanceItem => {
  return { type: 'stroke', stroke: BLUE, strokeWidth: 4, effects: [makeEffect('pathfinder')!] };
};

/** Objects in every graphic style that comes with the program. */
export const documents: Gallery = {
  'standard-styles': () => samples(defaultGraphicStyles()),
  'shadows-and-buttons': () => [
    // Glows blend with what lies beneath them, which in a file is only what is drawn there.
    box(0, 0, WIDTH, HEIGHT, { fill: YELLOW }),
    ...samples([...LIBRARY_STYLES['shadows-glows'], ...LIBRARY_STYLES.buttons]),
  ],
  'clipped-by-stacks': () => {
    // Both discs share this stack, whose items name no paint. The first disc has neither fill nor
    // stroke, the second a blue stroke, so the same items meet different bases.
    const stack: AppearanceItem[] = [
      { type: 'fill', base: true, opacity: 0.5 },
      { type: 'stroke', base: true },
    ];
    return [
      group(
        { clip: true },
        box(5, 5, 80, 80, { fill: YELLOW }),
        disc(45, 45, 30, { fill: null, appearance: stack }),
      ),
      group(
        { clip: true },
        box(95, 5, 80, 80, { fill: GREEN }),
        disc(135, 45, 30, { fill: null, stroke: BLUE, strokeWidth: 4, appearance: stack }),
      ),
    ];
  },
  'hand-drawn-styles': () => [
    ...samples([...LIBRARY_STYLES.sketchy, ...LIBRARY_STYLES.outlines]),
    group(
      { appearance: [{ type: 'contents' }, united()] },
      box(100, 100, 25, 15, { fill: YELLOW }),
      box(115, 105, 25, 12, { fill: GREEN }),
    ),
  ],
};
