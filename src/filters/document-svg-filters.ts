import { randomToken } from '../base/random';
import { freeName } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import { extractSvgFilters, type SvgFilterEntry } from '../engines/filters/svg/parse-svg-filter';

declare module '../core/document/node' {
  interface RootRecord {
    /** Imported filters. Effects store copies of them, not references. */
    svgFilters?: readonly SvgFilterEntry[];
  }
}

export function documentSvgFilters({ root }: DocumentView): readonly SvgFilterEntry[] {
  return root.svgFilters ?? [];
}

/** Returns the valid filters of a stored value. Also runs in workers without a DOM. */
export function soundSvgFilters(value: unknown): SvgFilterEntry[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const isText = (text: unknown) => typeof text === 'string';
  return value
    .filter(entry => isText(entry?.id) && isText(entry.name) && isText(entry.markup))
    .map(({ id, name, markup }) => ({ id, name, markup }));
}

/** Returns the filters of an SVG file that aren't in `known`, with unique names. */
export function newSvgFilters(text: string, known: readonly SvgFilterEntry[]): SvgFilterEntry[] {
  const found: SvgFilterEntry[] = [];
  for (const { name, markup } of extractSvgFilters(text)) {
    const all = [...known, ...found];
    if (all.some(entry => entry.markup === markup)) continue;
    const id = `doc:${Date.now().toString(36)}${found.length}${randomToken()}`;
    found.push({ id, name: freeName(name, all), markup });
  }
  return found;
}

/**
 * Adds the filters of an SVG file to the document and returns the new ones. Must run inside a transaction.
 */
export function addDocumentSvgFilters(doc: Document, text: string): SvgFilterEntry[] {
  const known = documentSvgFilters(doc);
  const added = newSvgFilters(text, known);
  if (added.length) doc.updateRoot({ svgFilters: [...known, ...added] });
  return added;
}
