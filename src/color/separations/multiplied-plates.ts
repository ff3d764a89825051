import { MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { KNOCKOUT, liesBeneath } from '../../core/render/raster-effects';
import { paintsOf } from '../plain-paints';
import { castsMultiplied, colorsOf, type OwnInkPlate } from './own-inks';
import { multipliesOwnInks, ownInkPlates, plateDocument, withShadows } from './plate-document';

const WHITE = '#ffffff';
const BLACK = '#000000';

/**
 * Converted colours that multiply, such as those of a coloured shadow. They are on another plate than the ink values over
 * which they lie; these views tell `multiplyInks` how much of both would be printed twice.
 */
export interface MultipliedPlates {
  /** They alone, on white. */
  colors: DocumentView;
  /** How much they cover, in black. */
  cover: DocumentView;
  /** The plates of own ink values without what lies beneath them. */
  bare(plate: OwnInkPlate): DocumentView;
}

const known = new WeakMap<DocumentView, MultipliedPlates>();

/** Null for a document in which nothing multiplies so. */
export function multipliedPlates(doc: DocumentView): MultipliedPlates | null {
  if (!multipliesOwnInks(doc)) return null;
  const process = plateDocument(doc, 'process');
  let plates = known.get(process);
  if (!plates) known.set(process, (plates = platesOver(doc, process)));
  return plates;
}

function platesOver(doc: DocumentView, process: DocumentView): MultipliedPlates {
  const bare = new Map<OwnInkPlate, DocumentView>();
  return {
    colors: colorsAlone(process),
    cover: new MappedDocument(process, node => {
      if (node.type === 'root') return node;
      const effects = (node.effects ?? []).map(effect =>
        liesBeneath(effect)
          ? flat(effect, multiplies(node) || castsMultiplied(effect) ? BLACK : WHITE)
          : effect,
      );
      return covering({ ...node, effects } as Node, multiplies(node) ? BLACK : WHITE);
    }),
    bare(plate) {
      let view = bare.get(plate);
      if (!view) bare.set(plate, (view = withoutBeneath(plateDocument(doc, plate), process)));
      return view;
    },
  };
}

/**
 * The converted colours with white where black shadows lie on them, which tells `multiplyShadows` how much black would be
 * printed twice. Null for a document that lacks the ones or the others.
 */
export function shadowedColors(doc: DocumentView): DocumentView | null {
  if (!ownInkPlates(doc).has('own:k')) return null;
  const process = plateDocument(doc, 'process');
  let view = shadowed.get(process);
  if (view === undefined)
    shadowed.set(process, (view = withoutShadowed(process, plateDocument(doc, 'own:k'))));
  return view;
}

const shadowed = new WeakMap<DocumentView, DocumentView | null>();

function withoutShadowed(process: DocumentView, black: DocumentView): DocumentView | null {
  // In artwork that becomes a picture, shadows are converted with it.
  const castBy = (node: Node): Effect[] =>
    (black.get(node.id)?.effects ?? []).filter(
      effect => castsMultiplied(effect) && !node.effects?.includes(effect),
    );
  let hasColors = false;
  let hasShadows = false;
  process.walk(node => {
    hasColors ||= isColored(node);
    hasShadows ||= castBy(node).length > 0;
    return !(hasColors && hasShadows);
  });
  if (!hasColors || !hasShadows) return null;
  return new MappedDocument(process, node => {
    const cast = node.type === 'root' ? [] : castBy(node).map(effect => flat(effect, WHITE));
    if (!cast.length) return node;
    return withShadows(black.get(node.id)!, { ...node, effects: [...(node.effects ?? []), ...cast] } as Node);
  });
}

/** Whether the plate of converted colours may show more of a node than white. */
function isColored(node: Node): boolean {
  if (node.effects?.some(({ type }) => type === KNOCKOUT)) return false;
  const isPlain = (paint: Paint) =>
    paint.type !== 'pattern' && colorsOf(paint).every(({ color }) => color === WHITE);
  return node.type === 'image' || !paintsOf(node).every(isPlain);
}

const multiplies = ({ blendMode }: Node): boolean => blendMode === 'multiply';

/** A shadow or glow that covers what it lies on. */
const flat = (effect: Effect, color: string): Effect => ({
  ...effect,
  ...{ color, mode: 'normal', shadowFrom: undefined },
});

/** A node in one colour. Groups that don't multiply as a whole leave that to what they hold. */
function covering(node: Node, color: string): Node {
  const isHolder = !multiplies(node) && (node.type === 'layer' || node.type === 'group');
  const effects = isHolder ? node.effects : [...(node.effects ?? []), { type: KNOCKOUT, color }];
  return { ...node, blendMode: 'normal', effects } as Node;
}

function colorsAlone(process: DocumentView): DocumentView {
  const kept = new Set<string>();
  process.walk(node => {
    if (!multiplies(node)) return true;
    process.walk(part => void kept.add(part.id), node.id);
    return false;
  });
  return new MappedDocument(process, node => {
    if (node.type === 'root' || kept.has(node.id)) return node;
    const effects = node.effects?.map(effect =>
      liesBeneath(effect) && !castsMultiplied(effect) ? flat(effect, WHITE) : effect,
    );
    return covering({ ...node, effects } as Node, WHITE);
  });
}

/** Their plate alone has the shadows of converted colours, and the shapes of those that overprint. */
function withoutBeneath(own: DocumentView, process: DocumentView): DocumentView {
  return new MappedDocument(own, node => {
    const converted = node.type === 'root' ? undefined : process.get(node.id);
    if (!converted) return node;
    const cast = (converted.effects ?? [])
      .filter(effect => liesBeneath(effect) && (multiplies(node) || castsMultiplied(effect)))
      .map(effect => flat(effect, WHITE));
    const effects = [...(node.effects ?? []), ...cast];
    if (multiplies(node)) return covering({ ...converted, effects } as Node, WHITE);
    return cast.length ? ({ ...node, effects } as Node) : node;
  });
}
