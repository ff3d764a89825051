import { sharedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import { asDrawn } from '../../core/document/edited-in-place';
import type { ImageNode, Node } from '../../core/document/node';
import { printedLayers } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { artworkKindOf, isLiveNode } from '../../core/live/live-kinds';
import { activeRasterEffects } from '../../core/render/raster-effects';
import { BoxGrid } from '../../engines/geometry/planar-map/box-grid';
import { type FlattenerPreset, normalizeFlattenerPreset } from './flattener-preset';
import { blendsAsWhole, hasTransparency, type OverprintMode } from './has-transparency';

/** Which objects of a document the flattening of its transparency changes, by their ids, and where it makes pictures. */
export interface FlattenAnalysis {
  /** All objects that were looked at, from bottom to top. */
  leaves: string[];
  /** What blends with the artwork beneath, by itself or with the group that it is in. */
  transparent: Set<string>;
  /** The transparent objects and what they lie over. */
  affected: Set<string>;
  links: Set<string>;
  patterns: Set<string>;
  /** Whose strokes become outlines. */
  strokes: Set<string>;
  /** Texts that become outlines. */
  text: Set<string>;
  /** Texts and strokes that become pictures. */
  rasterFill: Set<string>;
  complexRegions: Rect[];
  /** All places that become pictures. */
  rasterRegions: Rect[];
}

interface Leaf {
  node: Node;
  bounds: Rect;
  isTransparent: boolean;
}

export interface AnalysisOptions {
  overprint?: OverprintMode;
  /** Only looks at what lies in it. */
  region?: Rect | null;
}

/** Finds out what a flattener preset would do to the printed layers of a document. */
export function analyzeFlattening(
  source: DocumentView,
  preset: object,
  { overprint = 'preserve', region }: AnalysisOptions = {},
): FlattenAnalysis {
  const doc = asDrawn(source);
  const leaves = findLeaves(doc, overprint, region);
  const affected = findAffected(leaves);
  const analysis: FlattenAnalysis = {
    leaves: leaves.map(({ node }) => node.id),
    transparent: new Set(leaves.filter(leaf => leaf.isTransparent).map(({ node }) => node.id)),
    affected: new Set(affected.map(({ node }) => node.id)),
    ...{ links: new Set(), patterns: new Set(), strokes: new Set(), text: new Set(), rasterFill: new Set() },
    ...{ complexRegions: [], rasterRegions: [] },
  };
  const values = normalizeFlattenerPreset(preset);
  for (const leaf of affected) sortIn(analysis, doc, leaf, values);
  const alone = leaves.filter(({ node }) => activeRasterEffects(node) && !analysis.affected.has(node.id));
  analysis.rasterRegions = [...analysis.complexRegions, ...alone.map(({ bounds }) => bounds)];
  return analysis;
}

/** The objects that are flattened as a whole, in the order in which they are painted. */
function findLeaves(doc: DocumentView, overprint: OverprintMode, region?: Rect | null): Leaf[] {
  const leaves: Leaf[] = [];
  const visit = (node: Node, within: boolean): void => {
    if (node.hidden) return;
    if (!isLeaf(node)) {
      const blends = within || (node.type !== 'layer' && blendsAsWhole(node));
      for (const child of childRecords(doc, node)) visit(child, blends);
      return;
    }
    const bounds = sharedBounds(doc, node, 'visual');
    if (!bounds || (region && !commonRect(bounds, region))) return;
    leaves.push({ node, bounds, isTransparent: within || hasTransparency(doc, node, overprint) });
  };
  for (const id of printedLayers(doc)) visit(doc.get(id)!, false);
  return leaves;
}

function isLeaf(node: Node): boolean {
  if (node.type === 'layer') return false;
  if (node.type === 'group' && node.clip) return true;
  return node.type === 'compound' || !node.children?.length || artworkKindOf(node) !== null;
}

/**
 * The transparent objects and those that they lie over. A shadow or a glow that lies over nothing is a picture anyway,
 * so that its object isn't affected.
 */
function findAffected(leaves: readonly Leaf[]): Leaf[] {
  const grid = new BoxGrid(leaves.map(({ bounds }) => bounds));
  const overlapsOther = (place: number, counts: (other: Leaf, otherPlace: number) => boolean): boolean => {
    const { bounds } = leaves[place];
    const near = grid.near(bounds);
    for (let i = 0; i < near.length; i++)
      if (counts(leaves[near[i]], near[i]) && commonRect(leaves[near[i]].bounds, bounds)) return true;
    return false;
  };
  return leaves.filter((leaf, place) => {
    if (leaf.isTransparent && !isOnlyEffect(leaf.node)) return true;
    if (overlapsOther(place, (other, above) => other.isTransparent && above > place)) return true;
    return leaf.isTransparent && overlapsOther(place, (_, below) => below < place);
  });
}

/** Whether nothing but its effects makes an object transparent. */
function isOnlyEffect(node: Node): boolean {
  if (!activeRasterEffects(node)) return false;
  return !blendsAsWhole({ ...node, effects: [] });
}

/** Notes what becomes of an affected object. */
function sortIn(
  analysis: FlattenAnalysis,
  doc: DocumentView,
  { node, bounds, isTransparent }: Leaf,
  { balance, textToOutlines, strokesToOutlines }: FlattenerPreset,
): void {
  const { id, fill, stroke } = node;
  const isText = node.type === 'text';
  const isPainted = [fill, stroke].some(paint => paint && paint.type !== 'solid');
  if (node.type === 'image' && isLinkedFile(doc, node)) analysis.links.add(id);
  if (fill?.type === 'pattern' || stroke?.type === 'pattern') analysis.patterns.add(id);
  if (isText) (textToOutlines ? analysis.text : analysis.rasterFill).add(id);
  else if (stroke && node.strokeWidth) {
    if (stroke.type !== 'solid') analysis.rasterFill.add(id);
    else if (strokesToOutlines || isTransparent) analysis.strokes.add(id);
  }
  const isComplex =
    node.type === 'image' ||
    isPainted ||
    activeRasterEffects(node) !== null ||
    (isText && !textToOutlines) ||
    isLiveNode(node);
  if (isComplex || balance === 0) analysis.complexRegions.push(bounds);
}

function isLinkedFile(doc: DocumentView, { link, asset }: ImageNode): boolean {
  return !!link || !!doc.assets.get(asset)?.external;
}

export type HighlightMode =
  | 'none'
  | 'complex'
  | 'transparent'
  | 'affected'
  | 'links'
  | 'patterns'
  | 'strokes'
  | 'text'
  | 'rasterFill'
  | 'rasterized';

/** What a highlight marks: objects or places, of which one list is always empty. */
export function flattenerHighlight(
  analysis: FlattenAnalysis,
  mode: HighlightMode,
): { ids: ReadonlySet<string>; rects: readonly Rect[] } {
  const ids = new Set<string>();
  if (mode === 'none') return { ids, rects: [] };
  if (mode === 'complex') return { ids, rects: analysis.complexRegions };
  if (mode === 'rasterized') return { ids, rects: analysis.rasterRegions };
  return { ids: analysis[mode], rects: [] };
}
