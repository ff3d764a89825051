import type { Document } from '../../core/document/document';
import type { Asset, Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { type ShownArtwork, shownArtwork } from '../../engines/paint/shown-artwork';
import { linkedSwatchIds } from '../../engines/paint/swatch-uses';
import { styledRanges } from '../../engines/type/layout/styled-ranges';

const NOTHING = {
  layer: 0,
  path: 0,
  compound: 0,
  group: 0,
  clip: 0,
  text: 0,
  image: 0,
  hidden: 0,
  locked: 0,
  pointText: 0,
  areaText: 0,
  pathText: 0,
  live: 0,
  effects: 0,
};

/** Statistics about a document or a part of it. */
export interface DocumentStats {
  /** Objects by kind and state. `clip` counts clipping groups, which `group` leaves out. */
  counts: typeof NOTHING;
  anchors: number;
  /** Font names such as "Inter 700 Italic", sorted. */
  fonts: string[];
  /** The number of embedded images and their approximate size in bytes. */
  images: number;
  imageBytes: number;
  swatches: number;
  /** The artwork that is visible. */
  shown: ShownArtwork;
  /** All visible colors in lower case, including those in symbols, patterns, and masks. */
  colors: Set<string>;
  /** The swatches that these colors are linked to. */
  swatchRefs: Set<string>;
}

/** Collects statistics about a document, or about the given nodes and their contents. */
export function documentStats(doc: Document, ids?: Iterable<string>): DocumentStats {
  const counts = { ...NOTHING };
  const fonts = new Set<string>();
  const nodes: Node[] = [];
  const assets = new Set<string>();
  let anchors = 0;

  const seen = new Set<string>();
  const visit = (node: Node): boolean => {
    if (seen.has(node.id)) return false;
    seen.add(node.id);
    nodes.push(node);
    count(counts, node);
    if (node.type === 'path') anchors += node.anchors.length;
    if (node.type === 'image') assets.add(node.asset);
    if (node.type === 'text') {
      for (const { style } of styledRanges(node)) {
        const { fontFamily, fontWeight, fontStyle } = style;
        fonts.add(`${fontFamily} ${fontWeight}${fontStyle === 'italic' ? ' Italic' : ''}`);
      }
    }
    return true;
  };
  for (const id of ids ?? ['root']) doc.walk(visit, id);

  const shown = shownArtwork(doc, nodes);
  const paints = shown.paints.flat();

  // Assets may include images that are no longer used.
  const pictures = [...doc.assets].filter(([id, asset]) => isEmbedded(asset) && (!ids || assets.has(id)));
  return {
    counts,
    anchors,
    shown,
    fonts: [...fonts].sort(),
    colors: new Set(paints.flatMap(paintColors).map(color => color.toLowerCase())),
    swatchRefs: new Set(paints.flatMap(linkedSwatchIds)),
    images: pictures.length,
    // Base64 takes four characters for three bytes.
    imageBytes: pictures.reduce((sum, [, { data }]) => sum + Math.round(data.length * 0.75), 0),
    swatches: doc.root.swatches.length,
  };
}

function count(counts: DocumentStats['counts'], node: Node): void {
  const kind = node.type === 'group' && node.clip ? 'clip' : node.type;
  if (kind in counts) counts[kind as keyof typeof counts]++;
  if (node.type === 'text')
    counts[node.kind === 'area' ? 'areaText' : node.kind === 'path' ? 'pathText' : 'pointText']++;
  if (node.live || 'blend' in node) counts.live++;
  if (node.effects?.some(effect => !effect.hidden)) counts.effects++;
  if (node.hidden) counts.hidden++;
  if (node.locked) counts.locked++;
}

function paintColors(paint: Paint): string[] {
  if (paint.type === 'solid') return [paint.color];
  return 'stops' in paint ? paint.stops.map(({ color }) => color) : [];
}

const isEmbedded = ({ data }: Asset) => data.startsWith('data:');
