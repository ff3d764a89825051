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

/**
 * Finds what is mixed as light, such as a glow, which no single ink can be: there each plate shows what all artwork up to
 * that object is converted to, and goes on from there. So what lies above keeps its inks, as in files for presses.
 */
export class MixedLight {
  private readonly doc: DocumentView;
  private readonly inInk: ArtworkInInk;
  /** The place of each node in the paint order. */
  private readonly order = new Map<string, number>();
  private readonly found = new Map<string, LightSource>();

  constructor(doc: DocumentView, inInk: ArtworkInInk) {
    this.doc = doc;
    this.inInk = inInk;
    for (const id of doc.root.children) this.look(id, null);
  }

  /** Whether an object is mixed as light with all that it holds. */
  isWhole({ id }: Node): boolean {
    return !!this.found.get(id)?.isWhole;
  }

  /** The effect by which such an object shows all artwork up to there; spot inks leave room for that. */
  shown(node: Node, plate: ProcessPlate | null): Effect {
    // Even the faintest part of an object counts; but at sharp edges, others would be converted along with it.
    const isFaint = letsThrough({ doc: this.doc, options: {} }, asShape(node));
    return this.converted(node, isFaint, plate);
  }

  /** The light that an object casts on what lies beneath it, as shadows that show the same. */
  castBy(node: Node, plate: ProcessPlate | null): Effect[] {
    if (!this.found.has(node.id)) return [];
    const filters = [this.converted(node, true, plate)];
    const cast = activeRasterEffects(node)?.filter(effect => liesBeneath(effect) && isLight(effect)) ?? [];
    return cast.map(effect => ({
      ...{ ...effect, type: 'dropShadow', mode: 'normal', shadowFrom: undefined, color: '#000000' },
      // The wider one of a glow's two shadows covers the other.
      ...(effect.type === 'outerGlow' && { x: 0, y: 0, blur: 2 * Number(effect.blur ?? 5) }),
      filters,
    }));
  }

  private converted(node: Node, isFaint: boolean, plate: ProcessPlate | null): Effect {
    const artworkFor = (drawn: RasterEffectContext['drawn']) => this.artworkFor(node, drawn);
    return convertedArtwork({ isFaint, plate, inInk: this.inInk, artworkFor });
  }

  /** What lies beneath light, and the light itself. Its object isn't part of it: plates show that above. */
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

  /** Looks at a node and all in it. `within` is composited by itself. */
  private look(id: string, within: Node | null): void {
    const node = read(this.doc, id);
    const place = this.order.size;
    this.order.set(id, place);
    if (!node || node.hidden) return;
    const isApart = isLaidApart(node);
    const clipping = clippingPathId(node);
    for (const child of (node.type !== 'compound' && node.children) || []) {
      if (child !== clipping) this.look(child, isApart ? node : within);
      // Of what clips a group only the line is seen, which lies over it as it is.
      else this.order.set(child, this.order.size);
    }
    if (needsPaper(node))
      this.found.set(id, { isWhole: isLightMode(node.blendMode), place, last: this.order.size - 1, within });
  }
}

interface LightSource {
  /** Whether it isn't only cast by the object. */
  isWhole: boolean;
  /** Its place in the paint order, and that of the last node in it. */
  place: number;
  last: number;
  /** The group of which alone something is mixed with it, since that is composited by itself. */
  within: Node | null;
}

/** An object by itself, however it is laid over others. */
export const asShape = (node: Node): Node =>
  ({
    ...node,
    opacity: 1,
    blendMode: 'normal',
    overprintFill: undefined,
    overprintStroke: undefined,
  }) as Node;

/** Artwork that can't be generated is left to whoever draws it. */
function read(doc: DocumentView, id: string): Node | undefined {
  try {
    return doc.get(id);
  } catch {
    return undefined;
  }
}
