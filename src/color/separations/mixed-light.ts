import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import { isLight, isLightMode, liesBeneath } from '../../core/render/effect-table';
import { isLaidApart } from '../../core/render/laid-apart';
import { needsPaper } from '../../core/render/paper-matters';
import {
  activeRasterEffects,
  ONLY_BENEATH,
  type RasterEffectContext,
} from '../../core/render/raster-effects';
import { letsThrough } from '../../io/pdf/write/lets-through';
import type { Artwork, ArtworkInInk } from './artwork-in-ink';
import { convertedArtwork, type ProcessPlate } from './converted-artwork';
import { nodeIfMade } from './unmade-artwork';

/**
 * Finds artwork that blends in RGB, such as glows, which can't be applied to single inks. There, each plate
 * shows the converted result of all artwork up to that object. Artwork above it keeps its own inks, as in
 * print files.
 */
export class MixedLight {
  private readonly doc: DocumentView;
  private readonly inInk: ArtworkInInk;
  /** The position of each node in the paint order. */
  private readonly order = new Map<string, number>();
  private readonly found = new Map<string, MixedObject>();

  constructor(doc: DocumentView, inInk: ArtworkInInk) {
    this.doc = doc;
    this.inInk = inInk;
    for (const id of doc.root.children) this.look(id, null);
  }

  /** Whether an object with all its contents blends in RGB. */
  isWhole({ id }: Node): boolean {
    return !!this.found.get(id)?.isWhole;
  }

  /**
   * Returns the effect that replaces an object with all artwork up to it, converted to ink. On spot plates,
   * it leaves no ink.
   */
  shown(node: Node, plate: ProcessPlate | null): Effect {
    // Translucent objects are replaced even where they are faint. At sharp edges, that would also convert
    // neighboring pixels.
    const isFaint = letsThrough({ doc: this.doc, options: {} }, asShape(node));
    return this.converted(node, isFaint, plate);
  }

  /** Returns an object's outer glows as shadows that show converted artwork. */
  castBy(node: Node, plate: ProcessPlate | null): Effect[] {
    if (!this.found.has(node.id)) return [];
    const filters = [this.converted(node, true, plate)];
    const cast = activeRasterEffects(node)?.filter(effect => liesBeneath(effect) && isLight(effect)) ?? [];
    return cast.map(effect => ({
      ...effect,
      type: 'dropShadow',
      mode: 'normal',
      shadowFrom: undefined,
      color: '#000000',
      // An outer glow has two shadows. The wider one covers the other.
      ...(effect.type === 'outerGlow' && { x: 0, y: 0, blur: 2 * Number(effect.blur ?? 5) }),
      filters,
    }));
  }

  private converted(node: Node, isFaint: boolean, plate: ProcessPlate | null): Effect {
    const artworkFor = (drawn: RasterEffectContext['drawn']) => this.artworkFor(node, drawn);
    return convertedArtwork({ isFaint, plate, inInk: this.inInk, artworkFor });
  }

  /**
   * Returns the artwork below a glow, including the glow itself. The object is left out, since plates draw it
   * on top.
   */
  private artworkFor(node: Node, drawn: RasterEffectContext['drawn'] = {}): Artwork {
    const { doc, order } = this;
    const { place, last, within, isWhole } = this.found.get(node.id)!;
    const roots = drawn.roots ?? doc.root.children;
    const end = isWhole ? last + 1 : place;
    return {
      key: [node.id, ...roots].join(),
      doc,
      nodes: within
        ? [{ ...asShape(within), effects: undefined, opacityMask: undefined } as Node]
        : roots.map(id => doc.get(id)),
      leafFilter: each => (order.get(each) ?? 0) < end,
      top: isWhole ? null : ({ ...node, effects: [...node.effects!, { type: ONLY_BENEATH }] } as Node),
      isOnPaper: !within,
    };
  }

  /** Registers a node and its contents. `within` is the enclosing group that is composited separately. */
  private look(id: string, within: Node | null): void {
    const node = nodeIfMade(this.doc, id);
    const place = this.order.size;
    this.order.set(id, place);
    if (!node || node.hidden) return;
    const isApart = isLaidApart(node);
    const clipping = clippingPathId(node);
    for (const child of (node.type !== 'compound' && node.children) || []) {
      if (child !== clipping) this.look(child, isApart ? node : within);
      // Only the stroke of a clipping path is visible, and it is drawn on top unchanged.
      else this.order.set(child, this.order.size);
    }
    if (needsPaper(node))
      this.found.set(id, { isWhole: isLightMode(node.blendMode), place, last: this.order.size - 1, within });
  }
}

/** An object that blends in RGB, or whose glow does. */
interface MixedObject {
  /** Whether the object itself blends in RGB, and not only its glow. */
  isWhole: boolean;
  /** The position of the object in the paint order, and that of its last descendant. */
  place: number;
  last: number;
  /** The enclosing group that is composited separately. The object only blends with its contents. */
  within: Node | null;
}

/** Returns a node without the settings for blending with the artwork below. */
export const asShape = (node: Node): Node =>
  ({
    ...node,
    opacity: 1,
    blendMode: 'normal',
    overprintFill: undefined,
    overprintStroke: undefined,
  }) as Node;
