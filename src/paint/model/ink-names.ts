import type { DocumentView } from '../../core/document/document-view';
import type { Swatch } from '../../core/document/node';

/** These are plates already, or say on which plates something prints. */
const RESERVED: ReadonlySet<string> = new Set(['all', 'none', 'cyan', 'magenta', 'yellow', 'black']);

/** Whether a press takes the name for something else than an ink of one's own. */
export function isReservedInkName(name: string): boolean {
  return RESERVED.has(name.trim().toLowerCase());
}

/** What is wrong with the name of a spot ink, as a sentence: a press knows inks by nothing else. */
export function inkNameProblem({ root }: DocumentView, name: string, exceptId?: string): string | null {
  if (isReservedInkName(name)) return `“${name.trim()}” can’t name a spot ink, since presses use it already.`;
  const isTaken = root.swatches.some(
    ({ id, spot, name: other }) => spot && id !== exceptId && other.trim() === name.trim(),
  );
  return isTaken ? `Another spot ink is named “${name.trim()}” already.` : null;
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
