import { svgLength } from './lengths';

/** The assumed window size in pixels. */
const WINDOW = new Map([
  ['width', 1280],
  ['height', 800],
]);

/** Returns whether a media query matches a typical screen. Unknown conditions count as met. */
export function holdsOnScreen(queries: string): boolean {
  return queries.split(',').some(query => {
    const [, not, conditions] = /^\s*(not\b)?(.*)$/is.exec(query)!;
    const isMet =
      !/\bprint\b/i.test(conditions) &&
      [...conditions.matchAll(/\(([^()]*)\)/g)].every(([, condition]) => holds(condition.toLowerCase()));
    return isMet !== !!not;
  });
}

function holds(condition: string): boolean {
  // Assumes a light color scheme and no special preferences.
  if (/^\s*(?:prefers-|orientation)/.test(condition))
    return /:\s*(?:light|no-preference|landscape)\b/.test(condition);
  const comparison = condition
    .replace(/^\s*min-([\w-]+)\s*:/, '$1>=')
    .replace(/^\s*max-([\w-]+)\s*:/, '$1<=');
  const parts = comparison.split(/([<>]=?)/).map(part => part.trim());
  const sizes = parts.map(part => WINDOW.get(part) ?? svgLength(part, { fallback: Number.NaN }));
  return parts.every((sign, i) => {
    if (sign.startsWith('<')) return !(sizes[i - 1] > sizes[i + 1]);
    return !sign.startsWith('>') || !(sizes[i - 1] < sizes[i + 1]);
  });
}
