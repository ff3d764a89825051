import { shortened } from '../../base/shortened';

const LONGEST_PROMPT = 600;

/** Normalizes a prompt for sending: one line, with limited length. */
export function cleanPrompt(text: unknown): string {
  return String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, LONGEST_PROMPT);
}

/** Returns a name for the result of a prompt. */
export function promptTitle(prompt: unknown, max = 48): string {
  const text = cleanPrompt(prompt);
  if (!text) return 'Untitled';
  const short = shortened(text, max);
  const [first = ''] = short;
  return first.toUpperCase() + short.slice(first.length);
}

/** Returns the option with an id, or else the first one. */
export function optionById<T extends { id: string }>(options: readonly T[], id: unknown): T {
  return options.find(option => option.id === id) ?? options[0];
}

export interface Proportion {
  w: number;
  h: number;
}

const ASPECT_RATIOS: readonly Proportion[] = [
  { w: 1, h: 1 },
  { w: 4, h: 3 },
  { w: 3, h: 4 },
  { w: 3, h: 2 },
  { w: 2, h: 3 },
  { w: 16, h: 9 },
  { w: 9, h: 16 },
];

/** Returns the supported aspect ratio that is closest to that of a rectangle. */
export function nearestAspectRatio(w: number, h: number): Proportion {
  const target = w > 0 && h > 0 ? w / h : 1;
  const distance = (ratio: Proportion) => Math.abs(Math.log(ratio.w / ratio.h / target));
  return ASPECT_RATIOS.reduce((best, ratio) => (distance(ratio) < distance(best) ? ratio : best));
}
