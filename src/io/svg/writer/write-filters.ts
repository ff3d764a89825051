import { clamp } from '../../../base/numbers';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect } from '../../../core/bounds/rects';
import type { Effect, Node } from '../../../core/document/node';
import { blendOperation, isBlendMode } from '../../../core/render/blend-modes';
import { numberOf } from '../../../core/render/raster-effects';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

export interface WrittenFilter {
  id: string;
  /** Shadows or glows lie beneath the object, and nothing in the filter depends on how opaque the object is. */
  showsBeneath: boolean;
}

const BENEATH = new Set(['dropShadow', 'outerGlow']);
const WRITTEN = new Set([...BENEATH, 'blur', 'innerGlow', 'feather']);
const NOWHERE = { x: 0, y: 0, w: 0, h: 0 };

/** Whether a node has effects that its filter draws, so that it is composited as a whole. */
export function hasDrawnEffects({ effects }: Node): boolean {
  return !!effects?.some(isWritten);
}

/** The filter that draws a node's shadows, glows and blurs; null without any. */
export function filterOf(writer: SvgFileWriter, node: Node): WrittenFilter | null {
  const effects = node.effects?.filter(isWritten);
  if (!effects?.length) return null;
  const chain = new FilterChain(writer);
  for (const effect of effects) chain.change(effect);
  for (const effect of effects) chain.layBeneath(effect);
  const primitives = chain.finish();
  if (!primitives) return null;
  const bounds = sharedBounds(writer.doc, node, 'painted');
  const area = writer.boxAttrs(inflateRect(bounds ?? NOWHERE, chain.margin + 2));
  const id = writer.def(
    'f',
    own =>
      `${writer.nl(2)}<filter id="${own}" filterUnits="userSpaceOnUse"${area} color-interpolation-filters="sRGB">` +
      `${primitives}${writer.nl(2)}</filter>`,
  );
  const showsBeneath =
    effects.some(({ type }) => BENEATH.has(type)) &&
    !effects.some(({ type }) => type === 'innerGlow' || type === 'feather');
  return { id, showsBeneath };
}

function isWritten(effect: Effect): boolean {
  return !!effect && !effect.hidden && WRITTEN.has(effect.type);
}

/** Builds the primitives of a filter: first what changes the object itself, then what lies beneath it. */
class FilterChain {
  /** How far the filter reaches beyond the object. */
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
      const soft = this.blur(this.input, radius);
      this.input = this.add(`<feComposite in="${this.input}" in2="${soft}" operator="in"`);
    } else if (effect.type === 'innerGlow') this.glowInside(effect);
  }

  layBeneath(effect: Effect): void {
    if (effect.type === 'outerGlow') {
      const blur = Math.max(0, numberOf(effect, 'blur', 5));
      this.shadow(effect, '#ffff00', blur);
      this.shadow(effect, '#ffff00', blur / 2);
    } else if (effect.type === 'dropShadow') {
      const offset = { x: numberOf(effect, 'x', 0), y: numberOf(effect, 'y', 0) };
      const deviation = Math.max(0, numberOf(effect, 'blur', 0)) / 2;
      if (effect.shadowFrom === 'darkness') this.darkShadow(effect, deviation, offset);
      else this.shadow(effect, '#000000', deviation, offset);
    }
  }

  /** All primitives; nothing when the object stays as it is. */
  finish(): Markup {
    if (this.beneath.length) {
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
    const colored = this.add(
      `<feComposite in="${this.flood(effect, '#ffffff')}" in2="${light}" operator="in"`,
    );
    const inside = this.add(`<feComposite in="${colored}" in2="${input}" operator="in"`);
    const mode =
      effect.mode === 'normal' ? 'normal' : isBlendMode(effect.mode) ? blendOperation(effect.mode) : 'screen';
    this.input = this.add(`<feBlend in="${inside}" in2="${input}" mode="${mode}"`);
    this.reach(3 * blur);
  }

  /** The silhouette of the object in one colour. */
  private shadow(effect: Effect, color: string, deviation: number, offset = { x: 0, y: 0 }): void {
    const silhouette = this.moved(this.blur(this.input, deviation), offset);
    const flood = this.flood(effect, color);
    this.beneath.push(this.add(`<feComposite in="${flood}" in2="${silhouette}" operator="in"`));
    this.reach(Math.hypot(offset.x, offset.y) + 3 * deviation);
  }

  /** A shadow in the object's own colours. */
  private darkShadow(effect: Effect, deviation: number, offset: { x: number; y: number }): void {
    const light = this.writer.share(1 - clamp(numberOf(effect, 'darkness', 1), 0, 1));
    const channels = ['R', 'G', 'B'].map(name => `<feFunc${name} type="linear" slope="${light}"/>`);
    const dark = this.add(
      `<feComponentTransfer in="${this.input}"`,
      `${channels.join('')}</feComponentTransfer>`,
    );
    const moved = this.moved(this.blur(dark, deviation), offset);
    const opacity = this.writer.share(clamp(numberOf(effect, 'opacity', 0.75), 0, 1));
    this.beneath.push(
      this.add(
        `<feComponentTransfer in="${moved}"`,
        `<feFuncA type="linear" slope="${opacity}"/></feComponentTransfer>`,
      ),
    );
    this.reach(Math.hypot(offset.x, offset.y) + 3 * deviation);
  }

  private blur(input: string, deviation: number): string {
    return this.add(`<feGaussianBlur in="${input}" stdDeviation="${this.writer.n(deviation)}"`);
  }

  private moved(input: string, { x, y }: { x: number; y: number }): string {
    const offset = x || y ? ` dx="${this.writer.n(x)}" dy="${this.writer.n(y)}"` : '';
    return this.add(`<feOffset in="${input}"${offset}`);
  }

  private flood(effect: Effect, missing: string): string {
    const color = this.writer.color(typeof effect.color === 'string' ? effect.color : missing);
    const opacity = this.writer.share(clamp(numberOf(effect, 'opacity', 0.75), 0, 1));
    return this.add(`<feFlood flood-color="${color}" flood-opacity="${opacity}"`);
  }

  /** Adds a primitive whose tag is still open, and names its result. */
  private add(tag: Markup, content?: Markup): string {
    const name = `r${++this.results}`;
    this.primitives += `${this.writer.nl(3)}${tag} result="${name}"${content ? `>${content}` : '/>'}`;
    return name;
  }

  private reach(margin: number): void {
    this.margin = Math.max(this.margin, margin);
  }
}
