import type { DocumentView } from '../../core/document/document-view';
import type { Swatch } from '../../core/document/node';

/** Names with a fixed meaning in print files: process inks, "all", and "none". */
const RESERVED: ReadonlySet<string> = new Set(['all', 'none', 'cyan', 'magenta', 'yellow', 'black']);

/** Whether a name has a fixed meaning and can't be used for a spot ink. */
export function isReservedInkName(name: string): boolean {
  return RESERVED.has(name.trim().toLowerCase());
}

/**
 * Compares the names of inks without case and outer spaces. “red ink” and “Red Ink” would otherwise be
 * separate plates.
 */
export function isSameInkName(name: string, other: string): boolean {
  return name.trim().toLowerCase() === other.trim().toLowerCase();
}

/**
 * Returns an error message if a spot ink can't have this name, since presses identify inks only by name. The
 * ink `exceptId` may keep its name from a file, even if that differs from another one only by case.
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

/** Returns a valid name for an imported ink. */
export function printableInkName({ name }: Pick<Swatch, 'name'>): string {
  return isReservedInkName(name) ? `${name.trim()} Ink` : name.trim() || 'Spot';
}

/** Returns the name, with a number if it is taken. */
export function freeInkName(doc: DocumentView, name: string): string {
  const stem = printableInkName({ name });
  let free = stem;
  for (let number = 2; inkNameProblem(doc, free); number++) free = `${stem} ${number}`;
  return free;
}
