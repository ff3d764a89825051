import { listDifference } from '../../base/list-difference';

/** Lines that take the place of those between `from` and `to`. */
interface Correction {
  from: number;
  to: number;
  lines: readonly string[];
}

/**
 * What a text says after it was corrected in several copies, as on both sides of a tent card: each line as the first copy has it
 * that says it otherwise. Within a line nothing is mixed, or two prices would become a third one.
 */
export function mergeCorrections(was: string, copies: readonly string[]): string {
  const lines = was.split('\n');
  const taken: Correction[] = [];
  for (const copy of copies)
    taken.push(...correctionsOf(lines, copy.split('\n')).filter(own => !taken.some(each => meet(each, own))));
  // From the end, so that the places before it stay.
  for (const { from, to, lines: now } of taken.sort((a, b) => b.from - a.from || b.to - a.to))
    lines.splice(from, to - from, ...now);
  return lines.join('\n');
}

const meet = (a: Correction, b: Correction): boolean =>
  (a.from < b.to && b.from < a.to) || (a.from === b.from && a.to === b.to);

function correctionsOf(was: readonly string[], now: readonly string[]): Correction[] {
  const edits = listDifference(was, now);
  if (!edits) return [{ from: 0, to: was.length, lines: now }];
  const corrections: Correction[] = [];
  let at = 0;
  let [gone, added]: string[][] = [[], []];
  const finish = () => {
    const from = at - gone.length;
    if (gone.length === added.length)
      corrections.push(...added.map((line, i) => ({ from: from + i, to: from + i + 1, lines: [line] })));
    else corrections.push({ from, to: at, lines: added });
    [gone, added] = [[], []];
  };
  for (const [type, line] of edits) {
    if (type === 'same') finish();
    else (type === 'del' ? gone : added).push(line);
    if (type !== 'ins') at++;
  }
  finish();
  return corrections;
}
