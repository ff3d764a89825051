import type { Document } from '../../core/document/document';
import type { Asset, Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { type ShownArtwork, shownArtwork } from '../../engines/paint/shown-artwork';
import { linkedSwatchIds } from '../../engines/paint/swatch-uses';
import { styledRanges } from '../../engines/type/layout/styled-ranges';

const NOTHING = {
  ...{ layer: 0, path: 0, compound: 0, group: 0, clip: 0, text: 0, image: 0, hidden: 0, locked: 0 },
  ...{ pointText: 0, areaText: 0, pathText: 0, live: 0, effects: 0 },
};

/** What a document, or a part of it, consists of. */
export interface DocumentStats {
  /** Objects by kind and state; `clip` counts the groups that clip, which aren't among the groups. */
  counts: typeof NOTHING;
  anchors: number;
  /** "Inter 700 Italic", sorted. */
  fonts: string[];
  /** Embedded pictures, and about how many bytes they have. */
  images: number;
  imageBytes: number;
  swatches: number;
  /** All that gets onto the page. */
  shown: ShownArtwork;
  /** Every colour that is shown, in lower case, also in symbols, patterns and masks. */
  colors: Set<string>;
  /** The swatches that these follow. */
  swatchRefs: Set<string>;
}

/** Counts what is in a document, or what the given nodes hold, themselves included. */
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

  // A picture may be kept that nothing shows any more.
  const pictures = [...doc.assets].filter(([id, asset]) => isEmbedded(asset) && (!ids || assets.has(id)));
  return {
    ...{ counts, anchors, shown, fonts: [...fonts].sort() },
    colors: new Set(paints.flatMap(paintColors).map(color => color.toLowerCase())),
    swatchRefs: new Set(paints.flatMap(linkedSwatchIds)),
    images: pictures.length,
    // Four letters of the text stand for three bytes.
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
