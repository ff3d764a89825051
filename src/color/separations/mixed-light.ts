import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { isLaidApart } from '../../core/render/laid-apart';
import { castsAsLight, isLightMode, needsPaper } from '../../core/render/paper-matters';
import {
  activeRasterEffects,
  ONLY_BENEATH,
  type RasterEffectContext,
} from '../../core/render/raster-effects';
import { holdsOverprints, letsThrough } from '../../io/pdf/write/lets-through';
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
  /** What lies above light and would be printed twice, were it converted along with that. */
  private readonly veils: { place: number; rect: Rect }[] = [];
  private knownBare: ReadonlySet<string> | null = null;
  private withoutBare: DocumentView | null = null;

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
    return (activeRasterEffects(node) ?? []).filter(castsAsLight).map(effect => ({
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

  /** Most light can show the same artwork, which is converted only once. */
  private artworkFor(node: Node, drawn: RasterEffectContext['drawn'] = {}): Artwork {
    const light = this.found.get(node.id)!;
    const { last, within, isWhole } = light;
    const isPlain = isWhole || (!this.isVeil(node) && (!!drawn.upTo || this.bare.has(node.id)));
    const isShared = !within && drawn.upTo !== node.id && isPlain;
    const own = isWhole ? this.doc : withShadowsOf(this.doc, new Set([node.id]));
    const doc = isShared ? this.shared : own;
    const end = isShared
      ? Math.min((light.veil ??= this.firstVeilAbove(node, last)), this.endOf(drawn.upTo))
      : last + 1;
    const roots = drawn.roots ?? this.doc.root.children;
    const nodes = within
      ? [{ ...asShape(within), effects: undefined, opacityMask: undefined } as Node]
      : roots.map(id => doc.get(id));
    return {
      key: [isShared ? '' : node.id, end, ...roots].join(),
      ...{ doc, nodes, isShared, isOnPaper: !within },
      leafFilter: each => (this.order.get(each) ?? 0) < end,
    };
  }

  private get shared(): DocumentView {
    return (this.withoutBare ??= withShadowsOf(this.doc, this.bare));
  }

  /**
   * The objects that cast light themselves and lie under no other. Their plates show them above it, and along their edges
   * nothing of them should be converted.
   */
  private get bare(): ReadonlySet<string> {
    if (this.knownBare) return this.knownBare;
    const lights = Array.from(this.found, ([id, { last, isWhole }]) => {
      const node = this.doc.get(id)!;
      const rect = sharedBounds(this.doc, node, 'painted');
      const body = isWhole
        ? null
        : sharedBounds(this.doc, { ...node, effects: undefined } as Node, 'painted');
      return { id, last, rect, body };
    });
    const isCovered = ({ last, body }: (typeof lights)[0]) =>
      lights.some(other => other.last > last && other.rect && rectsIntersect(other.rect, body!));
    const bare = lights.filter(light => light.body && !isCovered(light));
    return (this.knownBare = new Set(bare.map(({ id }) => id)));
  }

  /** The place after a node and all in it. */
  private endOf(id: string | undefined): number {
    const node = id && this.doc.get(id);
    if (!node) return Number.POSITIVE_INFINITY;
    const last = node.children?.at(-1);
    return last && this.order.has(last) ? this.endOf(last) : this.order.get(id)! + 1;
  }

  private firstVeilAbove(node: Node, last: number): number {
    const bounds = sharedBounds(this.doc, node, 'painted');
    const veil = this.veils.find(
      ({ place, rect }) => place > last && !!bounds && rectsIntersect(rect, bounds),
    );
    return veil?.place ?? Number.POSITIVE_INFINITY;
  }

  /** Looks at a node and all in it. `within` is composited by itself. */
  private look(id: string, within: Node | null): void {
    const node = read(this.doc, id);
    const place = this.order.size;
    this.order.set(id, place);
    if (!node || node.hidden) return;
    const isApart = isLaidApart(node);
    if (!within && (isApart || node.type === 'compound' || !node.children) && this.isVeil(node)) {
      const rect = sharedBounds(this.doc, node, 'painted');
      if (rect) this.veils.push({ place, rect });
    }
    const clipping = clippingPathId(node);
    for (const child of (node.type !== 'compound' && node.children) || []) {
      if (child !== clipping) this.look(child, isApart ? node : within);
      // Of what clips a group only the line is seen, which lies over it as it is.
      else this.order.set(child, this.order.size);
    }
    if (needsPaper(node))
      this.found.set(id, { isWhole: isLightMode(node.blendMode), last: this.order.size - 1, within });
  }

  /** Whether something beneath an object can be seen through it on some plate, apart from light that it casts. */
  private isVeil(node: Node): boolean {
    if (isLightMode(node.blendMode)) return false;
    const effects = node.effects?.filter(effect => !castsAsLight(effect));
    const isOpen = letsThrough({ doc: this.doc, options: {} }, { ...node, effects } as Node);
    return isOpen || holdsOverprints(this.doc, node);
  }
}

interface LightSource {
  /** Whether it isn't only cast by the object. */
  isWhole: boolean;
  /** The place of the last node in the object. */
  last: number;
  /** The group of which alone something is mixed with it, since that is composited by itself. */
  within: Node | null;
  /** The place of the first veil above it, once somebody has asked. */
  veil?: number;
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

/** A document with nothing of some objects but what they cast. */
function withShadowsOf(doc: DocumentView, ids: ReadonlySet<string>): DocumentView {
  const bare = new Map<string, Node>();
  const get = (id: string): Node | undefined => {
    const node = doc.get(id);
    if (!node || !ids.has(id)) return node;
    const known = bare.get(id);
    if (known) return known;
    const effects = [...(node.effects ?? []), { type: ONLY_BENEATH }];
    bare.set(id, { ...node, effects } as Node);
    return bare.get(id);
  };
  return Object.create(doc, { get: { value: get } }) as DocumentView;
}
