import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, GradientStop, Paint } from '../../core/document/paint-types';
import { actOf, effectColor, isLight, liesBeneath } from '../../core/render/effect-table';
import { showInk } from '../../engines/color/icc/press';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import {
  colorsOf,
  gradientColorAt,
  isGradientPaint,
  sortedStops,
  withColors,
} from '../../engines/paint/gradient';
import { mapNodePaints, paintsOf } from '../plain-paints';
import type { ProcessPlate } from './converted-artwork';
import { isGrayPicture } from './gray-pictures';
import { overprintsIn, ownInksIn } from './own-inks';
import {
  grayOf,
  isSpotIn,
  isStandInIn,
  knockout,
  leavesInk,
  overprints,
  plain,
  tileId,
  type Way,
  WHITE,
  withEffects,
  withoutOverprint,
} from './plate-paints';

/** The ink of a plate, which is all that plates differ in. */
export interface PlateInk {
  /** Null for spot inks. */
  plate: ProcessPlate | null;
  /** Returns how much of the ink a color has, from 0 to 1. */
  amountOf(color: ColorFields): number;
  /** Returns a color as pictures show it before they are converted: white if it has no part in this ink. */
  inPicture(color: ColorFields): string;
  /** Returns the effect that converts the picture of an object to the ink. */
  toInk(object: Node): Effect;
}

export const BLACK_PLATE = PROCESS_INKS.indexOf('k');
const GROUPS = new Set<string>(['root', 'layer', 'group']);
/** The nodes with paints that can be converted separately. All others are images. */
const PAINTED = new Set<string>(['path', 'compound', 'text']);
/** The number of steps that approximate the transition between two converted colors. */
const STEPS = 16;

/**
 * Converts nodes for a plate, in each of the three ways. The results only depend on the node's own record and
 * on the inks of the document.
 */
export class OnPlate implements Record<Way, (node: Node) => Node> {
  private readonly doc: DocumentView;
  private readonly ink: PlateInk;
  private readonly isNamed: (color: ColorFields) => unknown;
  private readonly isSpot: (color: ColorFields) => boolean;
  private readonly isStandIn: (color: ColorFields) => boolean;

  constructor(doc: DocumentView, ink: PlateInk) {
    this.doc = doc;
    this.ink = ink;
    this.isNamed = ownInksIn(doc);
    this.isSpot = isSpotIn(doc);
    this.isStandIn = isStandInIn(doc);
  }

  plain(node: Node): Node {
    const shown = this.withEffects(node);
    if (GROUPS.has(node.type)) return shown;
    if (!PAINTED.has(node.type)) return this.image(node, shown);
    const patch = mapNodePaints(node, (paint, which) => this.inGray(paint, overprints(node, which)));
    // Process inks that replace a varnish are added to the inks below, like the varnish.
    const isOnTop = (node.blendMode ?? 'normal') === 'normal' && overprintsIn(node, this.isStandIn);
    const printed = { ...shown, ...patch, ...(isOnTop && { blendMode: 'multiply' }) } as Node;
    // An inner shadow also darkens the artwork below if the object overprints and has none of this ink.
    const isShade = !paintsOf(printed).length && shown.effects?.some(isShadeWithin);
    return isShade ? shadeOf(shown) : printed;
  }

  pictured(node: Node): Node {
    const patch = mapNodePaints(node, (paint, which) => this.inColor(paint, overprints(node, which)));
    const { plate } = this.ink;
    if (plate && !patch) return node;
    // A glow with an RGB blend mode would be invisible on white.
    const effects = node.effects?.map(each =>
      isLight(each) && !liesBeneath(each) ? { ...each, mode: 'normal' } : each,
    );
    const lit = { ...node, ...(effects && { effects }) } as Node;
    // Images, shadows and glows contain no spot ink.
    const shown = { ...(plate ? lit : this.withEffects(lit)), ...patch } as Node;
    return plate || GROUPS.has(node.type) || PAINTED.has(node.type) ? shown : knockout(shown);
  }

  converted(node: Node): Node {
    const picture = this.pictured(node);
    const filters = picture.effects?.filter(effect => !liesBeneath(effect)) ?? [];
    const shadows = this.plain(node).effects?.filter(liesBeneath) ?? [];
    return { ...picture, effects: [...filters, this.ink.toInk(picture), ...shadows] } as Node;
  }

  /** `shown` has the effects of the plate. */
  private image(node: Node, shown: Node): Node {
    const { plate, toInk } = this.ink;
    // Grayscale images print with black ink only.
    const isGray = isGrayPicture(this.doc, node);
    if (isGray && plate?.ink === BLACK_PLATE) return shown;
    if (isGray || !plate) return knockout(shown);
    return { ...shown, effects: [toInk(node), ...(shown.effects ?? [])] } as Node;
  }

  /** Returns a paint as dark as it has of the ink, or null if it leaves the ink below. */
  private inGray(paint: Paint, isOver: boolean): Paint | null {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture: false, isOver }) };
    const { plate, amountOf } = this.ink;
    const colors = colorsOf(paint);
    const isMixed = plate && !colors.some(this.isSpot);
    // Freeform gradients are interpolated before conversion. Other paints of the object keep their inks.
    if (paint.type === 'freeform' && isMixed)
      return { ...paint, onPlate: pixels => showInk(pixels, plate.press, plate.ink) };
    if (isOver && colors.every(color => !amountOf(color))) return null;
    // Gradients with spot inks, and those that overprint, are interpolated as inks, as in PDF files.
    if (isGradientPaint(paint) && isMixed && !isOver) return { ...paint, stops: this.stops(paint.stops) };
    return withColors(paint, this.gray);
  }

  private readonly gray = <C extends ColorFields>(color: C): C =>
    plain(color, grayOf(1 - this.ink.amountOf(color)));

  /** Colors without inks of their own are interpolated before they are converted. */
  private stops(stops: readonly GradientStop[]): GradientStop[] {
    const isConverted = (stop: GradientStop) => !this.isNamed(stop);
    return sortedStops(stops).flatMap((stop, i, sorted): GradientStop[] => {
      const next = sorted[i + 1];
      if (!next || next.color === stop.color || !isConverted(stop) || !isConverted(next))
        return [this.gray(stop)];
      return Array.from({ length: STEPS }, (_, step) => {
        const offset = stop.offset + ((next.offset - stop.offset) * step) / STEPS;
        return { offset, ...this.gray(gradientColorAt([stop, next], offset)) };
      });
    });
  }

  /** Returns a paint for a picture that is converted later, or null if it leaves the ink below. */
  private inColor(paint: Paint, isOver: boolean): Paint | null {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture: true, isOver }) };
    const { inPicture } = this.ink;
    const colors = colorsOf(paint);
    if (isOver && colors.every(color => inPicture(color) === WHITE)) return null;
    if (colors.every(color => inPicture(color) === color.color)) return paint;
    return withColors(paint, color => plain(color, inPicture(color)));
  }

  private withEffects(node: Node): Node {
    const { effects } = node;
    return withoutOverprint(effects ? withEffects(node, effects.flatMap(this.effect)) : node);
  }

  private readonly effect = (effect: Effect): Effect | [] => {
    const gray = (color: string) => this.gray({ color }).color;
    // Glows are applied to the artwork below or to the object itself, and converted there.
    if (isLight(effect)) return liesBeneath(effect) ? [] : effect;
    if (effect.shadowFrom === 'darkness') return { ...effect, black: gray('#000000') };
    const color = effectColor(effect);
    if (!color) return effect;
    const shade = { ...effect, color: gray(color) };
    return !liesBeneath(effect) && leavesInk(shade) ? [] : shade;
  };
}

/** Whether an inner effect prints this ink. */
const isShadeWithin = (effect: Effect): boolean =>
  actOf(effect) === 'lights' && !isLight(effect) && (effect.mode === 'multiply' || effect.color !== WHITE);

/** Returns a transparent version of a node that shows only its inner shadows. */
function shadeOf(node: Node): Node {
  const white = mapNodePaints(node, () => ({ type: 'solid', color: WHITE }));
  return { ...node, ...white, blendMode: 'multiply' } as Node;
}
