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
import { isSpotIn, overprints, type Way } from './plate-paints';
import { spotCmykDefinitions } from './spot-inks';
import { nodeIfMade } from './unmade-artwork';

/**
 * Returns the process inks that a color defines itself or that replace its spot ink, from 0 to 1 in the order
 * of `PROCESS_INKS`. Returns null for colors that must be converted.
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

/** Whether a node has only overprinting paints whose colors pass a test. */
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

/** Whether a node and its contents are combined in color first and then converted to inks. */
export const becomesPicture = (node: Node): boolean => isRepainted(node) || invertsInks(node);

/**
 * Returns a test for black shadows and glows that print with black ink only. Like plain black artwork, they
 * are blended on the black plate.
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

/** These blend modes invert the colors below white, but white has no ink. */
function invertsInks({ blendMode }: Node): boolean {
  return blendMode === 'difference' || blendMode === 'exclusion';
}

/** Returns the artwork of a pattern tile with live objects expanded. Patterns within it stay paints. */
export function plainTile(host: DocumentView, pattern: PatternSwatch): DocumentView {
  return bakeDocument(patternArtDocument(host, pattern), { drawn: true, native: ['pattern'] });
}

/**
 * Visits all visible nodes, including those in pattern tiles, but not the members of compound paths.
 *
 * The callback learns whether a node is rasterized before conversion (`inPicture`), whether it is in a tile,
 * where ids have another meaning (`inTile`), and whether it is only a part of a rasterized object (`isPart`).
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

/** Only the stroke of a clipping path is painted. Other clipping objects paint nothing. */
function asClipping(node: Node): Node {
  const isPath = node.type === 'path' || node.type === 'compound';
  return {
    ...node,
    fill: null,
    ...(!isPath && { stroke: null, runs: undefined, children: undefined }),
  } as Node;
}

/** How a document uses its own ink values. */
export interface OwnInkUse {
  /** Whether any artwork defines its inks. */
  namesInks: boolean;
  /** How plates show nodes that aren't `plain`, by id. */
  ways: ReadonlyMap<string, Way>;
  /** Whether any artwork blends in RGB, which can't be done with single inks. */
  hasLight: boolean;
  /** Whether such inks are blended, which looks different from blending colors on the canvas. */
  mixes: boolean;
}

/** Whether a node is translucent, has a gradient or is an image, which may be grayscale. */
function mixesColors(node: Node): boolean {
  return (
    (node.opacity ?? 1) < 1 ||
    (node.blendMode ?? 'normal') !== 'normal' ||
    !!(node.opacityMask || node.effects?.length) ||
    node.type === 'image' ||
    paintsOf(node).some(paint => isGradientPaint(paint) || ('opacity' in paint && paint.opacity! < 1))
  );
}

/** Analyzes all visible artwork. Artwork that can't be generated is skipped. */
export function findOwnInks(doc: DocumentView): OwnInkUse {
  const inksOf = ownInksIn(doc);
  const isSpot = isSpotIn(doc);
  const isBlackShadow = blackShadowsIn(doc);
  const ways = new Map<string, Way>();
  const isNamed = (color: ColorFields): boolean =>
    !isSpot(color) && !!inksOf(color)?.some(amount => amount > 0);
  let namesInks = false;
  let hasLight = false;
  let mixes = false;
  const visit = (node: Node, inPicture: boolean, inTile: boolean, isPart: boolean): void => {
    hasLight ||= !inTile && needsPaper(node);
    mixes ||= mixesColors(node);
    if (inPicture) {
      if (!inTile) ways.set(node.id, isPart ? 'pictured' : 'converted');
      return;
    }
    // Grayscale images use black ink only. Until they are decoded, all images count as such.
    namesInks ||= node.type === 'image' || !!node.effects?.some(isBlackShadow);
    namesInks ||= paintsOf(node).flatMap(colorsOf).some(isNamed);
  };
  walkPrinted(doc, visit, { get: nodeIfMade });
  return { namesInks, ways, hasLight, mixes };
}
