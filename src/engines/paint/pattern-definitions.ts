import { deepEqual } from '../../base/equal';
import { defineKind, freeName, isNamesake } from '../../core/document/definitions';
import { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import type { Paint, PatternPaint } from '../../core/document/paint-types';
import type { Matrix } from '../../core/geometry/types';
import type { TileLayout } from './tiling';

/** A pattern definition, to which pattern paints refer by id. Changes create a new record. */
export interface PatternSwatch extends TileLayout {
  id: string;
  name: string;
  /** Spacing that is added to the artwork's size while `sizeToArt` is on. */
  hSpacing: number;
  vSpacing: number;
  /** While the pattern is edited, the tile takes the size of its artwork. */
  sizeToArt: boolean;
  /** While the pattern is edited, the tile moves with its artwork. */
  moveWithArt: boolean;
  /** Artwork in tile coordinates, with `roots` from bottom to top. Its ids are only valid in here. */
  art: { roots: string[]; nodes: Node[] };
  /** View options from the last time the pattern was edited. */
  preview?: Readonly<Record<string, unknown>>;
}

declare module '../../core/document/node' {
  interface RootRecord {
    patterns?: PatternSwatch[];
  }
}

declare module '../../core/document/definitions' {
  interface Needs {
    patterns?: readonly PatternSwatch[];
  }
}

/** The options of a pattern without its artwork. */
export type PatternOptions = Omit<PatternSwatch, 'id' | 'art' | 'preview'>;

export const PATTERN_DEFAULTS: Readonly<PatternOptions> = Object.freeze({
  name: 'New Pattern',
  tileType: 'grid',
  brickOffset: '1/2',
  width: 72,
  height: 72,
  hSpacing: 0,
  vSpacing: 0,
  sizeToArt: false,
  moveWithArt: true,
  overlapH: 'left',
  overlapV: 'top',
});

export const PATTERN_KEYS = Object.keys(PATTERN_DEFAULTS) as readonly (keyof PatternOptions)[];

export function patternsOf(doc: DocumentView): readonly PatternSwatch[] {
  return doc.root.patterns ?? [];
}

export function findPattern(doc: DocumentView, id: string): PatternSwatch | undefined {
  return patternsOf(doc).find(pattern => pattern.id === id);
}

/** Returns the definition of a pattern paint, or undefined if there is none. */
export function patternOfPaint(
  doc: DocumentView,
  paint: Paint | null | undefined,
): PatternSwatch | undefined {
  return paint?.type === 'pattern' ? findPattern(doc, paint.id) : undefined;
}

/** Creates a pattern paint. The tile is at the document's origin unless `transform` moves it. */
export function patternPaint(id: string, transform?: Matrix): PatternPaint {
  return transform ? { type: 'pattern', id, transform } : { type: 'pattern', id };
}

export const newPatternId = (): string => newId('pat');

// The functions below change a document and must run inside a transaction.

/** Adds a definition, or replaces the one with the same id. */
export function putPattern(
  doc: Document,
  pattern: Partial<PatternSwatch> & Pick<PatternSwatch, 'art'>,
): PatternSwatch {
  const stored = { ...PATTERN_DEFAULTS, ...pattern, id: pattern.id ?? newPatternId() };
  doc.updateRoot({ patterns: [...patternsOf(doc).filter(({ id }) => id !== stored.id), stored] });
  return stored;
}

/** Changes a definition. Has no effect for an unknown id. */
export function updatePattern(doc: Document, id: string, patch: Partial<PatternSwatch>): void {
  if (!findPattern(doc, id)) return;
  doc.updateRoot({
    patterns: patternsOf(doc).map(pattern => (pattern.id === id ? { ...pattern, ...patch } : pattern)),
  });
}

export function removePattern(doc: Document, id: string): void {
  if (findPattern(doc, id))
    doc.updateRoot({ patterns: patternsOf(doc).filter(pattern => pattern.id !== id) });
}

/** Copies patterns to another document with the artwork that uses them, and lists them in its swatches. */
export const PATTERN_KIND = defineKind<PatternSwatch>({
  key: 'patterns',
  list: patternsOf,
  isSame: (own, given) => isNamesake(own, given) && deepEqual(lookOf(own), lookOf(given)),
  add: addListedPattern,
});

/** Adds a pattern under a free name and lists it in the swatches. Returns its id. */
export function addListedPattern(doc: Document, given: PatternSwatch): string {
  const name = freeName(given.name, patternsOf(doc));
  putPattern(doc, { ...given, name });
  const swatch = { id: newId('sw'), name, paint: patternPaint(given.id) };
  doc.updateRoot({ swatches: [...doc.root.swatches, swatch] });
  return given.id;
}

const lookOf = ({ id: _, name: __, preview: ___, ...look }: PatternSwatch) => look;

/** Changes the artwork of all patterns. */
export function editTiles(doc: Document, change: (tile: Document) => void): void {
  const patterns = patternsOf(doc).map(pattern => {
    const art = editedArt(doc, pattern.art, change);
    return art === pattern.art ? pattern : { ...pattern, art };
  });
  if (patterns.some((pattern, i) => pattern !== patternsOf(doc)[i])) doc.updateRoot({ patterns });
}

/** Changes artwork that is stored outside the layers. Returns the same object if nothing changes. */
export function editedArt(
  { root }: Document,
  art: PatternSwatch['art'],
  change: (piece: Document) => void,
): PatternSwatch['art'] {
  const piece = new Document();
  piece.nodes.set('root', { ...root, children: art.roots });
  for (const node of art.nodes) piece.nodes.set(node.id, node);
  piece.transact('', () => change(piece));
  return hasChanged(piece, art) ? artOf(piece) : art;
}

function hasChanged({ nodes, root }: Document, art: PatternSwatch['art']): boolean {
  return (
    nodes.size !== art.nodes.length + 1 ||
    root.children !== art.roots ||
    art.nodes.some(node => nodes.get(node.id) !== node)
  );
}

function artOf({ nodes, root }: Document): PatternSwatch['art'] {
  return { roots: root.children, nodes: [...nodes.values()].filter(({ type }) => type !== 'root') };
}
