import { printableInkName } from '../../../engines/paint/ink-names';
import type { PdfSpotInk } from './pdf-writer-options';

/**
 * Gives each ink a unique name without a special meaning to a press, since plates are only identified by
 * their names. Calls `warn` for names that had to change.
 */
export function withPlatesOfTheirOwn(
  inks: ReadonlyMap<string, PdfSpotInk>,
  warn: (sentence: string) => void,
): Map<string, PdfSpotInk> {
  const named = new Map<string, PdfSpotInk>();
  const taken = new Set<string>();
  for (const [id, ink] of inks) {
    const stem = printableInkName(ink);
    let name = stem;
    for (let number = 2; taken.has(name); number++) name = `${stem} ${number}`;
    taken.add(name);
    named.set(id, { ...ink, name });
    if (name !== ink.name.trim())
      warn(`The ink “${ink.name}” was written as “${name}”, so that it has a plate of its own.`);
  }
  return named;
}
