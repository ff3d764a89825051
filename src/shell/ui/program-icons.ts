import type { IconDrawing } from './icons';

/** Draws path data as a shape filled with the text colour. */
export function filledPathElement(d: string): IconDrawing[number] {
  return ['path', { d, fill: 'currentColor', stroke: 'none' }];
}

/** The program's own drawings: tools, paint kinds, draw modes and the settings that no general set pictures. */
export const PROGRAM_ICONS: Readonly<Record<string, IconDrawing>> = {};
