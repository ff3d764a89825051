import { clamp } from '../../base/numbers';
import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { actOf, effectColor, liesBeneath } from '../../core/render/effect-table';
import { isRepainted, needsPaper } from '../../core/render/paper-matters';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import { colorsOf, isGradientPaint } from '../../engines/paint/gradient';
import { namedInks, printsPlainBlack } from '../../engines/paint/named-inks';
import { type PatternSwatch, patternOfPaint, patternsOf } from '../../engines/paint/pattern-definitions';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { bakeDocument } from '../../io/baked-document';
import { patternArtDocument } from '../../paint/patterns/pattern-art';
import { mapNodePaints, paintsOf } from '../plain-paints';
import { isSpotIn, overprints } from './plate-paints';
import { spotCmykDefinitions } from './spot-inks';

/**
 * Finds the process inks that a colour names itself, or that stand in for its spot ink: 0 to 1 in the order of
 * `PROCESS_INKS`, and null for a colour that has to be converted.
 */
export type OwnInksOf = (color: ColorFields) => readonly number[] | null;

export function ownInksIn(doc: DocumentView): OwnInksOf {
  const definitions = spotCmykDefinitions(doc);
  const plainBlack = printsPlainBlack(doc);
  return color => {
    const { swatchId, tint } = color;
    const definition = swatchId ? definitions.get(swatchId) : undefined;
    const values = definition ?? namedInks(color, plainBlack);
    if (!values) return null;
    const coverage = definition ? spotCoverage(color.color, definition.color, tint) : 1;
    return PROCESS_INKS.map(ink => clamp((values[ink] / 100) * coverage, 0, 1));
  };
}

/** Whether a node is painted with nothing but colours that pass a test, all of which overprint. */
export function overprintsIn(node: Node, test: (color: ColorFields) => boolean): boolean {
  let isPainted = false;
  let isOver = true;
  mapNodePaints(node, (paint, which) => {
    const colors = colorsOf(paint);
    isPainted = true;
    isOver &&= overprints(node, which);
    isOver &&= colors.length > 0 && colors.every(test);
    return paint;
  });
  return isPainted && isOver;
}

/** Whether the colours of a node and all in it are mixed to a picture first, which then is converted to ink. */
export const becomesPicture = (node: Node): boolean => isRepainted(node) || invertsInks(node);

/**
 * Tells the shadows and glows that are black ink alone where plain black is: a press mixes them with what lies beneath as
 * it does with black artwork.
 */
export function blackShadowsIn(doc: DocumentView): (effect: Effect) => boolean {
  if (!printsPlainBlack(doc)) return () => false;
  return effect => {
    const { mode, shadowFrom, hidden } = effect;
    const isInk = mode === 'multiply' || (mode === 'normal' && liesBeneath(effect));
    const isShade = liesBeneath(effect) || actOf(effect) === 'lights';
    return isShade && effectColor(effect) === '#000000' && isInk && shadowFrom !== 'darkness' && !hidden;
  };
}

/** These blend modes take white, which is no ink, for the opposite of what lies beneath. */
function invertsInks({ blendMode }: Node): boolean {
  return blendMode === 'difference' || blendMode === 'exclusion';
}

/** The artwork of a pattern's tile without anything generated; patterns in it stay paints. */
export function plainTile(host: DocumentView, pattern: PatternSwatch): DocumentView {
  return bakeDocument(patternArtDocument(host, pattern), { drawn: true, native: ['pattern'] });
}

/**
 * Visits all nodes that are shown, in the tiles of patterns, too, and tells of each whether it becomes a picture, whether it
 * lies in a tile, where ids mean something else, and whether it is only a part of a picture. Members of a compound path have
 * paints of their own, which nobody sees.
 */
export function walkPrinted(
  doc: DocumentView,
  visit: (node: Node, inPicture: boolean, inTile: boolean, isPart: boolean) => void,
  { get = (home: DocumentView, id: string) => home.get(id), isPicture = becomesPicture } = {},
): void {
  const hasPatterns = patternsOf(doc).length > 0;
  const seen = new Set<string>();
  const enter = (home: DocumentView, container: Node, inPicture: boolean): void => {
    if (container.type === 'compound') return;
    const clipping = clippingPathId(container);
    for (const id of container.children ?? []) {
      const found = get(home, id);
      if (!found || found.hidden) continue;
      const node = id === clipping ? asClipping(found) : found;
      const isPictured = inPicture || isPicture(node);
      visit(node, isPictured, home !== doc, inPicture);
      if (hasPatterns) for (const paint of paintsOf(node)) enterTile(paint, isPictured);
      enter(home, node, isPictured);
    }
  };
  const enterTile = (paint: Paint, inPicture: boolean): void => {
    const pattern = patternOfPaint(doc, paint);
    const key = `${pattern?.id}|${inPicture}`;
    if (!pattern || seen.has(key)) return;
    seen.add(key);
    const tile = plainTile(doc, pattern);
    enter(tile, tile.root, inPicture);
  };
  enter(doc, doc.root, false);
}

/** Of what clips a group, only the line is painted, and that only of paths. */
function asClipping(node: Node): Node {
  const isPath = node.type === 'path' || node.type === 'compound';
  return {
    ...node,
    fill: null,
    ...(!isPath && { stroke: null, runs: undefined, children: undefined }),
  } as Node;
}

/** Where a document has ink values of its own. */
export interface OwnInkUse {
  /** Whether anything is printed with some. */
  namesInks: boolean;
  /** Ids of the nodes whose colours are converted all the same, each with whether it is only a part of what is. */
  inPictures: ReadonlyMap<string, boolean>;
  /** Whether anything is mixed as light, which no single ink can be. */
  hasLight: boolean;
  /** Whether anything is mixed with these inks, which gives other colours in ink than on the canvas. */
  mixes: boolean;
}

/** Whether a node lets others through, runs from one colour to another, or is a picture, which may be gray. */
function mixesColors(node: Node): boolean {
  return (
    (node.opacity ?? 1) < 1 ||
    (node.blendMode ?? 'normal') !== 'normal' ||
    !!(node.opacityMask || node.effects?.length) ||
    node.type === 'image' ||
    paintsOf(node).some(paint => isGradientPaint(paint) || ('opacity' in paint && paint.opacity! < 1))
  );
}

/** Looks at all that is shown. Artwork that can't be generated is left to whoever draws it. */
export function findOwnInks(doc: DocumentView): OwnInkUse {
  const inksOf = ownInksIn(doc);
  const isSpot = isSpotIn(doc);
  const isBlackShadow = blackShadowsIn(doc);
  const inPictures = new Map<string, boolean>();
  const get = (home: DocumentView, id: string): Node | undefined => {
    try {
      return home.get(id);
    } catch {
      return undefined;
    }
  };
  const isNamed = (color: ColorFields): boolean =>
    !isSpot(color) && !!inksOf(color)?.some(amount => amount > 0);
  let namesInks = false;
  let hasLight = false;
  let mixes = false;
  const visit = (node: Node, inPicture: boolean, inTile: boolean, isPart: boolean): void => {
    hasLight ||= !inTile && needsPaper(node);
    mixes ||= mixesColors(node);
    if (inPicture) {
      if (!inTile) inPictures.set(node.id, isPart);
      return;
    }
    // Gray pictures are printed in black; which these are may only be known later.
    namesInks ||= node.type === 'image' || !!node.effects?.some(isBlackShadow);
    namesInks ||= paintsOf(node).flatMap(colorsOf).some(isNamed);
  };
  walkPrinted(doc, visit, { get });
  return { namesInks, inPictures, hasLight, mixes };
}
