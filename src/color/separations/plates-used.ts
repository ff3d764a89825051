import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { actOf, effectColor } from '../../core/render/effect-table';
import { needsPaper } from '../../core/render/paper-matters';
import { activeRasterEffects } from '../../core/render/raster-effects';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { LEAST_INK, PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import { colorTransform } from '../../engines/color/profiles/profile-transforms';
import { hexToRgb } from '../../engines/paint/color';
import { colorsOf } from '../../engines/paint/gradient';
import { bakeDocument } from '../../io/baked-document';
import { paintsOf } from '../plain-paints';
import { isGrayPicture } from './gray-pictures';
import { blackShadowsIn, ownInksIn, walkPrinted } from './own-inks';
import { spotInks } from './spot-inks';

/** The plates that a document uses. */
export interface PlateUsage {
  process: Set<ProcessInk>;
  /** Swatch ids. */
  spots: Set<string>;
}

const known = new WeakMap<DocumentView, { key: string; usage: PlateUsage }>();

/**
 * Returns the plates used by visible artwork. Cached by document version. Throws if artwork can't be
 * generated.
 */
export function platesUsed(doc: DocumentView, cmykProfile: string, rgbProfile = 'srgb'): PlateUsage {
  const key = `${doc.nodesVersion}|${cmykProfile}|${rgbProfile}`;
  const before = known.get(doc);
  if (before?.key === key) return before.usage;
  const usage = findPlates(doc, cmykProfile, rgbProfile);
  if (doc.nodesVersion !== undefined) known.set(doc, { key, usage });
  return usage;
}

function findPlates(doc: DocumentView, cmykProfile: string, rgbProfile: string): PlateUsage {
  const plates = new Set(spotInks(doc).map(({ id }) => id));
  const spots = new Set<string>();
  const colors = new Set<string>();
  const ownInksOf = ownInksIn(doc);
  const isBlackShadow = blackShadowsIn(doc);
  let own = 0;
  let usesAll = false;
  let mixes = false;
  const take = (color: ColorFields, inPicture: boolean) => {
    const { swatchId } = color;
    const inks = inPicture ? null : ownInksOf(color);
    if (swatchId && plates.has(swatchId)) spots.add(swatchId);
    else if (inks) own |= bitsOf(inks);
    else colors.add(color.color);
  };
  walkPrinted(bakeDocument(doc, { drawn: true }), (node, inPicture) => {
    const isGray = !inPicture && isGrayPicture(doc, node);
    if (isGray) own |= BLACK;
    usesAll ||= (node.type === 'image' && !isGray) || (node.type as string) === 'mesh' || hasPoints(node);
    usesAll ||= needsPaper(node);
    mixes ||= (node.opacity ?? 1) < 1 || (node.blendMode ?? 'normal') !== 'normal' || !!node.opacityMask;
    for (const effect of activeRasterEffects(node) ?? []) {
      mixes = true;
      if (!inPicture && isBlackShadow(effect)) own |= BLACK;
      else if (effectColor(effect)) colors.add(effectColor(effect)!);
      else usesAll ||= actOf(effect) === 'repaints';
    }
    for (const paint of paintsOf(node)) {
      const named = colorsOf(paint);
      mixes ||= [paint, ...named].some(each => 'opacity' in each && each.opacity! < 1);
      for (const color of named) take(color, inPicture);
      usesAll ||= paint.type === 'freeform' && !named.some(({ swatchId }) => plates.has(swatchId!));
    }
  });
  const converted = usesAll ? ALL_INKS : inksOf(colors, cmykProfile, rgbProfile);
  // Translucent artwork is blended in RGB and then converted, so it can need any ink.
  const inks = own | (mixes && converted ? ALL_INKS : converted);
  return { process: new Set(PROCESS_INKS.filter((_, i) => inks & (1 << i))), spots };
}

/** Returns a bit for each visible ink. */
const bitsOf = (values: ArrayLike<number>): number =>
  PROCESS_INKS.reduce((bits, _, i) => bits | (values[i] > LEAST_INK ? 1 << i : 0), 0);

const hasPoints = (node: Node): boolean => Array.isArray((node as { points?: unknown }).points);

/** Caches the process inks of each color as bits. */
const inksOfColors = new WeakMap<ColorTransform, Map<string, number>>();
const ALL_INKS = 15;
const BLACK = 1 << PROCESS_INKS.indexOf('k');
/** With this many new colors, building the lookup table of the transform pays off. */
const MANY = 200;

function inksOf(colors: ReadonlySet<string>, cmykProfile: string, rgbProfile: string): number {
  const options = { intent: 'relative', bpc: true };
  const transform =
    colorTransform(rgbProfile, cmykProfile, options) ?? colorTransform('srgb', 'coatedWeb', options)!;
  const converted = getOrMake(inksOfColors, transform, () => new Map());
  let used = 0;
  let fresh = 0;
  for (const color of colors) {
    let inks = converted.get(color);
    if (inks === undefined) {
      const { r, g, b } = hexToRgb(color);
      const convert = ++fresh > MANY ? transform.fast : transform.convert;
      const values = convert([r / 255, g / 255, b / 255]);
      inks = bitsOf(values);
      converted.set(color, inks);
    }
    used |= inks;
    if (used === ALL_INKS) break;
  }
  return used;
}
