import { svgLength } from './lengths';

/** The window that drawings are taken to be looked at in, in pixels. */
const WINDOW = new Map([
  ['width', 1280],
  ['height', 800],
]);

/** Whether what a style sheet says for some devices holds on a common screen; conditions that nobody can tell count as met. */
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
  // Dark windows, stronger contrast and the like are what some people ask for.
  if (/^\s*(?:prefers-|orientation)/.test(condition))
    return /:\s*(?:light|no-preference|landscape)\b/.test(condition);
  const comparison = condition
    .replace(/^\s*min-([\w-]+)\s*:/, '$1>=')
    .replace(/^\s*max-([\w-]+)\s*:/, '$1<=');
  const parts = comparison.split(/([<>]=?)/).map(part => part.trim());
  const sizes = parts.map(
    part => WINDOW.get(part) ?? svgLength(part, { fontSize: 16, fallback: Number.NaN }),
  );
  return parts.every((sign, i) => {
    if (sign.startsWith('<')) return !(sizes[i - 1] > sizes[i + 1]);
    return !sign.startsWith('>') || !(sizes[i - 1] < sizes[i + 1]);
  });
}
