import { escapeMarkup } from '../../../base/escape-markup';
import { clamp } from '../../../base/numbers';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect } from '../../../core/bounds/rects';
import type { Effect, Node } from '../../../core/document/node';
import type { Point } from '../../../core/geometry/types';
import { normalizeEffect } from '../../../core/live/effect-types';
import { blendOperation, isBlendMode } from '../../../core/render/blend-modes';
import { effectColor } from '../../../core/render/effect-table';
import { effectOpacity, numberOf } from '../../../core/render/raster-effects';
import type { Markup } from '../../export-hooks';
import { FEATHER_STEPS } from '../feather-steps';
import type { SvgFileWriter } from './svg-writer';

export interface WrittenFilter {
  id: string;
  /** Shadows or glows lie below the object, and no part of the filter depends on the object's opacity. */
  showsBeneath: boolean;
}

/** A shadow or glow that blends with the drawing below, and so must be a separate element. */
export interface BlendedShadow {
  /** The id of the filter that turns the object into its shadow. */
  filter: string;
  mode: string;
}

/** A shadow, or one of the two layers of a glow. */
interface Shadow {
  effect: Effect;
  deviation: number;
  offset: Point;
}

const BENEATH = new Set(['dropShadow', 'outerGlow']);
const WRITTEN = new Set([...BENEATH, 'blur', 'innerGlow', 'feather']);
const NOWHERE = { x: 0, y: 0, w: 0, h: 0 };

/** Returns whether a node has effects that are written as a filter, which applies to the node as a whole. */
export function hasDrawnEffects({ effects }: Node): boolean {
  return !!effects?.some(isWritten);
}

/** Returns whether a node has effects that change its artwork instead of being written as a filter. */
export function hasOtherEffects({ effects }: Node): boolean {
  return !!effects?.some(effect => !effect.hidden && !WRITTEN.has(effect.type));
}

/** Values that apply if a shadow doesn't state them. New shadows have other ones. */
const PLAIN_SHADOW = { x: 0, y: 0, blur: 0, mode: 'normal' };

/**
 * Returns an attribute with the original effects. The importer can't derive them from the filter, which is
 * for other programs.
 */
export function effectsAttr(writer: SvgFileWriter, { effects }: Node): Markup {
  const drawn = (effects?.filter(isWritten) ?? []).map(effect => {
    const said = effect.type === 'dropShadow' ? { ...PLAIN_SHADOW, ...effect } : effect;
    return normalizeEffect(said) ?? said;
  });
  return drawn.length && writer.hasNotes ? ` data-effects="${escapeMarkup(JSON.stringify(drawn))}"` : '';
}

/** Returns the filter for a node's shadows, glows and blurs; null if there are none. */
export function filterDef(writer: SvgFileWriter, node: Node): WrittenFilter | null {
  const effects = node.effects?.filter(isWritten) ?? [];
  return objectFilter(writer, node, effects, effects.flatMap(shadowsOf));
}

/** Returns whether a shadow or glow of a node blends with the drawing below. */
export function hasBlendedShadows(node: Node): boolean {
  return !!node.effects?.some(
    effect => isWritten(effect) && shadowsOf(effect).some(each => modeApart(each, node)),
  );
}

/**
 * Like `filterDef`, but returns shadows and glows that blend with the drawing separately, since a filter can't
 * read the drawing.
 */
export function splitFilterDef(
  writer: SvgFileWriter,
  node: Node,
): { filter: WrittenFilter | null; blended: readonly BlendedShadow[] } {
  const effects = node.effects?.filter(isWritten) ?? [];
  const shadows = effects.flatMap(shadowsOf);
  const modes = shadows.map(shadow => modeApart(shadow, node));
  // Everything below a separate shadow must be separate, too, so that a glow stays above the shadow that it
  // lights up.
  const apart = modes.findLastIndex(mode => mode) + 1;
  const blended = shadows.slice(0, apart).map((shadow, i) => ({
    filter: defineFilter(writer, node, effects, [shadow], false)!,
    mode: modes[i] ?? 'normal',
  }));
  return { filter: objectFilter(writer, node, effects, shadows.slice(apart)), blended };
}

function objectFilter(
  writer: SvgFileWriter,
  node: Node,
  effects: readonly Effect[],
  shadows: readonly Shadow[],
): WrittenFilter | null {
  const id = defineFilter(writer, node, effects, shadows, true);
  const readsOpacity = effects.some(({ type }) => type === 'innerGlow' || type === 'feather');
  return id === null ? null : { id, showsBeneath: shadows.length > 0 && !readsOpacity };
}

/**
 * Adds a filter that shows shadows of a node, with or without the node itself; null if it would have no
 * effect.
 */
function defineFilter(
  writer: SvgFileWriter,
  node: Node,
  effects: readonly Effect[],
  shadows: readonly Shadow[],
  showsObject: boolean,
): string | null {
  const chain = new FilterChain(writer);
  for (const effect of effects) chain.change(effect);
  for (const shadow of shadows) chain.layBeneath(shadow);
  const primitives = chain.finish(showsObject);
  if (!primitives) return null;
  const bounds = sharedBounds(writer.doc, node, 'painted');
  const area = writer.boxAttrs(inflateRect(bounds ?? NOWHERE, chain.margin + 2));
  return writer.def(
    'f',
    own =>
      `${writer.nl(2)}<filter id="${own}" filterUnits="userSpaceOnUse"${area} color-interpolation-filters="sRGB">` +
      `${primitives}${writer.nl(2)}</filter>`,
  );
}

function isWritten(effect: Effect): boolean {
  return !!effect && !effect.hidden && WRITTEN.has(effect.type);
}

function shadowsOf(effect: Effect): Shadow[] {
  if (effect.type === 'outerGlow') {
    const blur = Math.max(0, numberOf(effect, 'blur', 5));
    return [blur, blur / 2].map(deviation => ({ effect, deviation, offset: { x: 0, y: 0 } }));
  }
  if (effect.type !== 'dropShadow') return [];
  const offset = { x: numberOf(effect, 'x', 0), y: numberOf(effect, 'y', 0) };
  return [{ effect, deviation: Math.max(0, numberOf(effect, 'blur', 0)) / 2, offset }];
}

/**
 * Returns the blend mode of a shadow; null if it can be painted normally below the object within the same
 * filter.
 */
function modeApart({ effect }: Shadow, node: Node): string | null {
  const modeOfNode = blendOperation(node.blendMode);
  const own = blendOperation(effect.mode as string);
  const mode = own === 'source-over' ? modeOfNode : own;
  // If the object itself blends, its shadow shows through and must blend, too.
  if (modeOfNode !== 'source-over') return mode;
  // Multiplied black and screened white look the same as normal paint.
  const color = effect.shadowFrom === 'darkness' ? null : colorOf(effect);
  const isPlain =
    mode === 'source-over' ||
    (mode === 'multiply' && color === '#000000') ||
    (mode === 'screen' && color === '#ffffff');
  return isPlain ? null : mode;
}

const colorOf = (effect: Effect): string => effectColor(effect)!.toLowerCase();

/** Builds the primitives of a filter: first those that change the object, then those that lie below it. */
class FilterChain {
  /** How far the filter extends beyond the object. */
  margin = 0;
  private readonly writer: SvgFileWriter;
  private primitives: Markup = '';
  private input = 'SourceGraphic';
  private readonly beneath: string[] = [];
  private results = 0;

  constructor(writer: SvgFileWriter) {
    this.writer = writer;
  }

  change(effect: Effect): void {
    const radius = numberOf(effect, 'radius', 0);
    if (effect.type === 'blur' && radius > 0) {
      this.input = this.blur(this.input, radius);
      this.reach(3 * radius);
    } else if (effect.type === 'feather' && radius > 0) {
      const soft = this.blur(this.opacity(this.input, FEATHER_STEPS.shape), radius);
      const faded = this.opacity(soft, FEATHER_STEPS.fade);
      this.input = this.add(`<feComposite in="${this.input}" in2="${faded}" operator="in"`);
    } else if (effect.type === 'innerGlow') this.glowInside(effect);
  }

  layBeneath({ effect, deviation, offset }: Shadow): void {
    if (effect.shadowFrom === 'darkness') this.darkShadow(effect, deviation, offset);
    else this.shadow(effect, deviation, offset);
  }

  /** Returns all primitives; empty if the object doesn't change. */
  finish(showsObject: boolean): Markup {
    if (this.beneath.length && showsObject) {
      const { writer } = this;
      const layers = [...this.beneath, this.input].map(name => `${writer.nl(4)}<feMergeNode in="${name}"/>`);
      this.primitives += `${writer.nl(3)}<feMerge>${layers.join('')}${writer.nl(3)}</feMerge>`;
    }
    return this.primitives;
  }

  private glowInside(effect: Effect): void {
    const { input } = this;
    const blur = Math.max(0, numberOf(effect, 'blur', 5));
    const source =
      effect.source === 'center'
        ? input
        : this.add(
            `<feComponentTransfer in="${input}"`,
            '<feFuncA type="table" tableValues="1 0"/></feComponentTransfer>',
          );
    const light = this.blur(source, blur);
    const colored = this.add(`<feComposite in="${this.flood(effect)}" in2="${light}" operator="in"`);
    const inside = this.add(`<feComposite in="${colored}" in2="${input}" operator="in"`);
    const mode =
      effect.mode === 'normal' ? 'normal' : isBlendMode(effect.mode) ? blendOperation(effect.mode) : 'screen';
    this.input = this.add(`<feBlend in="${inside}" in2="${input}" mode="${mode}"`);
    this.reach(3 * blur);
  }

  /** Adds the silhouette of the object in one color. */
  private shadow(effect: Effect, deviation: number, offset: Point): void {
    const silhouette = this.moved(this.blur(this.input, deviation), offset);
    const flood = this.flood(effect);
    this.beneath.push(this.add(`<feComposite in="${flood}" in2="${silhouette}" operator="in"`));
    this.reach(Math.hypot(offset.x, offset.y) + 3 * deviation);
  }

  /** Adds a shadow in the object's own colors. */
  private darkShadow(effect: Effect, deviation: number, offset: Point): void {
    const light = this.writer.share(1 - clamp(numberOf(effect, 'darkness', 1), 0, 1));
    const channels = ['R', 'G', 'B'].map(name => `<feFunc${name} type="linear" slope="${light}"/>`);
    const dark = this.add(
      `<feComponentTransfer in="${this.input}"`,
      `${channels.join('')}</feComponentTransfer>`,
    );
    const moved = this.moved(this.blur(dark, deviation), offset);
    const opacity = this.writer.share(effectOpacity(effect));
    this.beneath.push(
      this.add(
        `<feComponentTransfer in="${moved}"`,
        `<feFuncA type="linear" slope="${opacity}"/></feComponentTransfer>`,
      ),
    );
    this.reach(Math.hypot(offset.x, offset.y) + 3 * deviation);
  }

  private opacity(input: string, { slope, intercept }: { slope: number; intercept: number }): string {
    const own = `<feFuncA type="linear" slope="${slope}"${intercept ? ` intercept="${intercept}"` : ''}/>`;
    return this.add(`<feComponentTransfer in="${input}"`, `${own}</feComponentTransfer>`);
  }

  private blur(input: string, deviation: number): string {
    return this.add(`<feGaussianBlur in="${input}" stdDeviation="${this.writer.n(deviation)}"`);
  }

  private moved(input: string, { x, y }: Point): string {
    const offset = x || y ? ` dx="${this.writer.n(x)}" dy="${this.writer.n(y)}"` : '';
    return this.add(`<feOffset in="${input}"${offset}`);
  }

  private flood(effect: Effect): string {
    const color = this.writer.color(colorOf(effect));
    const opacity = this.writer.share(effectOpacity(effect));
    return this.add(`<feFlood flood-color="${color}" flood-opacity="${opacity}"`);
  }

  /** Adds a primitive, given as an unclosed tag, and returns the name of its result. */
  private add(tag: Markup, content?: Markup): string {
    const name = `r${++this.results}`;
    this.primitives += `${this.writer.nl(3)}${tag} result="${name}"${content ? `>${content}` : '/>'}`;
    return name;
  }

  private reach(margin: number): void {
    this.margin = Math.max(this.margin, margin);
  }
}
