import { randomToken } from '../base/random';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import { extractSvgFilters, type SvgFilterEntry } from '../engines/filters/svg/parse-svg-filter';

declare module '../core/document/node' {
  interface RootRecord {
    /** Filters that were imported. Effects hold copies, and never point here. */
    svgFilters?: readonly SvgFilterEntry[];
  }
}

export function documentSvgFilters({ root }: DocumentView): readonly SvgFilterEntry[] {
  return root.svgFilters ?? [];
}

/** The usable ones of what a file says; a check of files, which may run without a page. */
export function soundSvgFilters(value: unknown): SvgFilterEntry[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const isText = (text: unknown) => typeof text === 'string';
  return value
    .filter(entry => isText(entry?.id) && isText(entry.name) && isText(entry.markup))
    .map(({ id, name, markup }) => ({ id, name, markup }));
}

/** The filters of an SVG file that aren't among the given ones, under names of their own. */
export function newSvgFilters(text: string, known: readonly SvgFilterEntry[]): SvgFilterEntry[] {
  const found: SvgFilterEntry[] = [];
  const all = () => [...known, ...found];
  for (const { name, markup } of extractSvgFilters(text)) {
    if (all().some(entry => entry.markup === markup)) continue;
    const isTaken = (wanted: string) => all().some(entry => entry.name === wanted);
    let free = name;
    for (let n = 2; isTaken(free); n++) free = `${name} ${n}`;
    found.push({ id: `doc:${Date.now().toString(36)}${found.length}${randomToken()}`, name: free, markup });
  }
  return found;
}

/** Adds the filters of an SVG file, inside a transaction, and answers those that are new. */
export function addDocumentSvgFilters(doc: Document, text: string): SvgFilterEntry[] {
  const known = documentSvgFilters(doc);
  const added = newSvgFilters(text, known);
  if (added.length) doc.updateRoot({ svgFilters: [...known, ...added] });
  return added;
}
