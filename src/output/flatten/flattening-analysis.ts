import { sharedBounds } from '../../core/bounds/node-bounds';
import { intersectRect } from '../../core/bounds/rects';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import { asDrawn } from '../../core/document/edited-in-place';
import type { ImageNode, Node } from '../../core/document/node';
import { printedLayers } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { artworkKindOf, isLiveNode } from '../../core/live/live-kinds';
import { activeRasterEffects } from '../../core/render/raster-effects';
import { BoxGrid } from '../../engines/geometry/planar-map/box-grid';
import type { FlattenerPreset } from './flattener-preset';
import { blendsAsWhole, hasTransparency, type OverprintMode } from './has-transparency';

/** Lists the objects that flattening changes, by id, and the areas it rasterizes. */
export interface FlattenAnalysis {
  /** All analyzed objects, from bottom to top. */
  leaves: string[];
  /** Objects that blend with the artwork below, by themselves or through their group. */
  transparent: Set<string>;
  /** The transparent objects and the objects below them. */
  affected: Set<string>;
  links: Set<string>;
  patterns: Set<string>;
  /** Objects whose strokes are converted to outlines. */
  strokes: Set<string>;
  /** Texts that are converted to outlines. */
  text: Set<string>;
  /** Texts and strokes that are rasterized. */
  rasterFill: Set<string>;
  complexRegions: Rect[];
  /** All areas that are rasterized. */
  rasterRegions: Rect[];
}

interface Leaf {
  node: Node;
  bounds: Rect;
  isTransparent: boolean;
}

export interface AnalysisOptions {
  overprint?: OverprintMode;
  /** Limits the analysis to this area. */
  region?: Rect | null;
}

/** Predicts how a flattener preset changes the printed layers of a document. */
export function analyzeFlattening(
  source: DocumentView,
  preset: FlattenerPreset,
  { overprint = 'preserve', region }: AnalysisOptions = {},
): FlattenAnalysis {
  const doc = asDrawn(source);
  const leaves = findLeaves(doc, overprint, region);
  const affected = findAffected(leaves);
  const analysis: FlattenAnalysis = {
    leaves: leaves.map(({ node }) => node.id),
    transparent: new Set(leaves.filter(leaf => leaf.isTransparent).map(({ node }) => node.id)),
    affected: new Set(affected.map(({ node }) => node.id)),
    links: new Set(),
    patterns: new Set(),
    strokes: new Set(),
    text: new Set(),
    rasterFill: new Set(),
    complexRegions: [],
    rasterRegions: [],
  };
  for (const leaf of affected) sortIn(analysis, doc, leaf, preset);
  const alone = leaves.filter(({ node }) => activeRasterEffects(node) && !analysis.affected.has(node.id));
  analysis.rasterRegions = [...analysis.complexRegions, ...alone.map(({ bounds }) => bounds)];
  return analysis;
}

/** Returns the objects that are flattened as a unit, in paint order. */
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
    if (!bounds || (region && !intersectRect(bounds, region))) return;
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
 * Returns the transparent objects and the objects below them. Shadows and glows over nothing are rasterized
 * anyway, so their objects don't count as affected.
 */
function findAffected(leaves: readonly Leaf[]): Leaf[] {
  const grid = new BoxGrid(leaves.map(({ bounds }) => bounds));
  const overlapsOther = (place: number, counts: (other: Leaf, otherPlace: number) => boolean): boolean => {
    const { bounds } = leaves[place];
    const near = grid.near(bounds);
    for (let i = 0; i < near.length; i++)
      if (counts(leaves[near[i]], near[i]) && intersectRect(leaves[near[i]].bounds, bounds)) return true;
    return false;
  };
  return leaves.filter((leaf, place) => {
    if (leaf.isTransparent && !isOnlyEffect(leaf.node)) return true;
    if (overlapsOther(place, (other, above) => other.isTransparent && above > place)) return true;
    return leaf.isTransparent && overlapsOther(place, (_, below) => below < place);
  });
}

/** Whether an object is transparent only because of its effects. */
function isOnlyEffect(node: Node): boolean {
  if (!activeRasterEffects(node)) return false;
  return !blendsAsWhole({ ...node, effects: [] });
}

/** Adds an affected object to the matching lists of the analysis. */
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

/** Returns the objects or areas that a highlight mode marks. One of the two lists is always empty. */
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
