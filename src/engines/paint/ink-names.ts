import type { DocumentView } from '../../core/document/document-view';
import type { Swatch } from '../../core/document/node';

/** These are plates already, or say on which plates something prints. */
const RESERVED: ReadonlySet<string> = new Set(['all', 'none', 'cyan', 'magenta', 'yellow', 'black']);

/** Whether a press takes the name for something else than an ink of one's own. */
export function isReservedInkName(name: string): boolean {
  return RESERVED.has(name.trim().toLowerCase());
}

/** Whether two names that people typed mean one ink: “red ink” beside “Red Ink” would print on a second plate. */
export function isSameInkName(name: string, other: string): boolean {
  return name.trim().toLowerCase() === other.trim().toLowerCase();
}

/**
 * What is wrong with the name of a spot ink, as a sentence: a press knows inks by nothing else. A name that a file gave the
 * ink `exceptId` may go on differing from another one by its case alone.
 */
export function inkNameProblem({ root }: DocumentView, name: string, exceptId?: string): string | null {
  if (isReservedInkName(name)) return `“${name.trim()}” can’t name a spot ink, since presses use it already.`;
  const inks = root.swatches.filter(({ spot }) => spot);
  const isKept = inks.some(({ id, name: own }) => id === exceptId && own.trim() === name.trim());
  const taken = inks.find(
    ({ id, name: other }) =>
      id !== exceptId && (isKept ? other.trim() === name.trim() : isSameInkName(other, name)),
  );
  return taken ? `Another spot ink is named “${taken.name.trim()}” already.` : null;
}

/** The name under which a press can print an ink that comes from elsewhere. */
export function printableInkName({ name }: Pick<Swatch, 'name'>): string {
  return isReservedInkName(name) ? `${name.trim()} Ink` : name.trim() || 'Spot';
}

/** The name, or the first free one like it. */
export function freeInkName(doc: DocumentView, name: string, exceptId?: string): string {
  const stem = printableInkName({ name });
  let free = stem;
  for (let number = 2; inkNameProblem(doc, free, exceptId); number++) free = `${stem} ${number}`;
  return free;
}
