import { getOrMake } from '../../base/get-or-make';
import { clippingPathId } from '../../core/document/clipping-path';
import { DerivedDocument, MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Asset, Effect, Node, RootRecord } from '../../core/document/node';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import { isLight, liesBeneath } from '../../core/render/effect-table';
import { isLaidApart } from '../../core/render/laid-apart';
import type { Press } from '../../engines/color/icc/press';
import type { ProcessInk } from '../../engines/color/icc/press-models';
import { printsPlainBlack } from '../../engines/paint/named-inks';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';
import { bakeDocument, unbaked } from '../../io/baked-document';
import { isIsolated } from '../../io/pdf/write/way-of';
import { overprintingArt } from '../../paint/patterns/pattern-copies';
import { isThreaded } from '../../type/stories/story-frames';
import { paintsOf } from '../plain-paints';
import { ArtworkInInk } from './artwork-in-ink';
import type { ProcessPlate } from './converted-artwork';
import { PicturesInBlack } from './gray-pictures';
import { withLightWithin } from './light-within';
import { asShape, MixedLight } from './mixed-light';
import { BLACK_PLATE, OnPlate, type PlateInk } from './on-plate';
import { becomesPicture, findOwnInks, type OwnInkUse, plainTile } from './own-inks';
import { leavesInk, type NodeOnPlate, TILE_USES, type TileUse, tileId, type Way } from './plate-paints';
import { processInk } from './process-plate';
import { convertedNodes, remembering } from './remembered-nodes';
import { spotInk } from './spot-plate';
import { asPartOf, goesByShape } from './whole-shape';

/**
 * Returns a document as one process plate prints it: the more ink, the darker. Blending and overprinting
 * happen on each plate separately, as in print devices. Cached until the document changes.
 */
export const inkDocument = (doc: DocumentView, ink: ProcessInk, press: Press): DocumentView =>
  platesOf(doc).view(press, ink, baked => processInk(baked, press, ink));

/** Like `inkDocument`, for a spot ink. `id` is that of its swatch. */
export const spotDocument = (doc: DocumentView, id: string): DocumentView =>
  platesOf(doc).view(SPOTS, id, baked => spotInk(baked, id));

/** Whether any artwork defines its own inks. A conversion of the canvas colors would ignore them. */
export const namesInks = (doc: DocumentView): boolean => platesOf(doc).own.namesInks;

/** Whether blending inks gives other colors than the canvas shows. */
export function mixesInks(doc: DocumentView): boolean {
  const { own } = platesOf(doc);
  return own.mixes && own.namesInks;
}

type EachWay<T> = Readonly<Record<Way, T>>;

const eachWay = <T>(make: (way: Way) => T): EachWay<T> => ({
  plain: make('plain'),
  pictured: make('pictured'),
  converted: make('converted'),
});

/** The cache key for plates that don't depend on a press. */
const SPOTS = {};

/** The plates of one version of a document. */
class Plates {
  readonly version: number | undefined;
  readonly root: RootRecord;
  readonly baked: DocumentView;
  readonly own: OwnInkUse;
  readonly inInk = new ArtworkInInk();
  readonly light: MixedLight | null;
  private readonly views = new WeakMap<object, Map<string, DocumentView>>();

  constructor(doc: DocumentView) {
    this.version = doc.nodesVersion;
    this.root = doc.root;
    this.baked = bakeDocument(doc, { drawn: true });
    this.own = findOwnInks(this.baked);
    this.light = this.own.hasLight ? new MixedLight(this.baked, this.inInk) : null;
  }

  /** `press` is `SPOTS` for spot inks. */
  view(press: object, plate: string, inkOf: (baked: DocumentView) => PlateInk): DocumentView {
    const views = getOrMake(this.views, press, () => new Map());
    let view = views.get(plate);
    if (!view) {
      const ink = inkOf(this.baked);
      const on = new OnPlate(this.baked, ink);
      const remembered = eachWay(way =>
        remembering(this.baked, node => on[way](node), convertedNodes(this.baked, press, `${plate},${way}`)),
      );
      views.set(plate, (view = new PlateDocument(this, ink.plate, remembered)));
    }
    return view;
  }
}

let known = new WeakMap<DocumentView, Plates>();
// Late results, for example of the geometry engine, change artwork without changing its nodes.
onPathEffectCachesCleared(() => {
  known = new WeakMap();
});

function platesOf(doc: DocumentView): Plates {
  let plates = known.get(doc);
  if (plates?.version === undefined || plates.version !== doc.nodesVersion || plates.root !== doc.root)
    known.set(doc, (plates = new Plates(doc)));
  return plates;
}

class PlateDocument extends DerivedDocument {
  private readonly plates: Plates;
  /** Null for spot inks. */
  private readonly plate: ProcessPlate | null;
  private readonly ways: EachWay<NodeOnPlate>;
  private readonly ownRoot: RootRecord;
  private readonly pictures: ReadonlyMap<string, Asset>;
  /** Returns a node as this plate shows it. */
  private readonly shown: NodeOnPlate;
  private readonly shapes = new WeakMap<Node, Node>();
  private readonly isolated = new WeakMap<Node, boolean>();
  /** The documents in which threaded text frames find their story. */
  private readonly stories: EachWay<DocumentView>;

  constructor(plates: Plates, plate: ProcessPlate | null, ways: EachWay<NodeOnPlate>) {
    const { baked } = plates;
    super(baked);
    this.plates = plates;
    this.plate = plate;
    this.ways = ways;
    this.pictures = plate?.ink === BLACK_PLATE ? new PicturesInBlack(baked) : baked.assets;
    this.shown = remembering(baked, source => this.show(source));
    // Baking turns frames with several fills or strokes into groups of texts.
    this.stories = eachWay(way => new MappedDocument(baked, frame => ways[way](unbaked(frame))));
    const { root } = baked;
    const { patterns = [] } = root;
    // The original patterns are kept for nodes that only provide a shape.
    const tiles = patterns.flatMap(pattern => [pattern, ...this.tilesOf(pattern)]);
    this.ownRoot = tiles.length ? { ...root, patterns: tiles } : root;
  }

  override get root(): RootRecord {
    return this.ownRoot;
  }

  override get assets(): ReadonlyMap<string, Asset> {
    return this.pictures;
  }

  override has(id: string): boolean {
    return this.base.has(id.endsWith(SHAPE) ? id.slice(0, -SHAPE.length) : id);
  }

  get(id: string): Node | undefined {
    // Views of the plate get their patterns from the root.
    if (id === 'root') return this.ownRoot;
    if (id.endsWith(SHAPE)) return this.shapeOf(id.slice(0, -SHAPE.length));
    const source = this.base.get(id);
    return source && this.shown(source);
  }

  /**
   * An object that blends in RGB becomes a picture with everything beneath it. All others are converted by
   * themselves, and their shadows and feathers follow the shape of the whole object, although paints that
   * overprint are missing on other plates.
   */
  private show(source: Node): Node {
    const { plate, plates } = this;
    // Parts of a converted image are blended in color anyway.
    const light = plates.own.ways.get(source.id) === 'pictured' ? null : plates.light;
    if (light?.isWhole(source)) return asPicture(source, light.shown(source, plate));
    const own = this.printed(source);
    const cast = light?.castBy(source, plate) ?? [];
    const printed = cast.length ? ({ ...own, effects: [...(own.effects ?? []), ...cast] } as Node) : own;
    const goesByWhole = printed.effects?.some(goesByShape) && this.isPartOf(source, own);
    return goesByWhole ? asPartOf(withShapes(source), printed) : printed;
  }

  private printed(source: Node): Node {
    const way = this.plates.own.ways.get(source.id) ?? 'plain';
    let printed = this.onPlate(source, way, this.base);
    // Shadows without this ink only matter within isolated groups, where they cover other artwork.
    if (printed.effects?.some(leavesInk) && !this.isWithinIsolated(source))
      printed = { ...printed, effects: printed.effects.filter(effect => !leavesInk(effect)) } as Node;
    // The story is stored in the first frame of a thread, which can have other effects.
    return isThreaded(printed) ? { ...printed, threadIn: this.stories[way] } : printed;
  }

  private isWithinIsolated({ parent }: Node): boolean {
    const group = parent ? this.base.get(parent) : undefined;
    if (!group || group.type === 'root') return false;
    let isWithin = this.isolated.get(group);
    if (isWithin === undefined) {
      isWithin = isLaidApart(group) && isIsolated(this.base, group, printsPlainBlack(this.base));
      this.isolated.set(group, (isWithin ||= this.isWithinIsolated(group)));
    }
    return isWithin;
  }

  /** `key` identifies the document `home` of the node if it is a pattern tile. */
  private onPlate(source: Node, way: Way, home: DocumentView, key = ''): Node {
    const { plate, plates } = this;
    const printed = this.ways[way](source);
    // Pictures are lit in color before they are converted.
    if (way !== 'plain' || !printed.effects?.some(isLight)) return printed;
    return withLightWithin(source, printed, { home, key, plate, inInk: plates.inInk });
  }

  /** Whether the plate shows only some paints of a node. */
  private isPartOf(source: Node, printed: Node): boolean {
    if (source.type !== 'group' && source.type !== 'layer')
      return paintsOf(printed).length < paintsOf(source).length;
    const clipping = clippingPathId(source);
    return source.children.some(id => {
      const child = this.base.get(id);
      return !!child && !child.hidden && id !== clipping && this.isPartOf(child, this.printed(child));
    });
  }

  /** Returns the unconverted node, which is only used for its shape. */
  private shapeOf(id: string): Node | undefined {
    const source = this.base.get(id);
    let shape = source && this.shapes.get(source);
    if (source && !shape) this.shapes.set(source, (shape = { ...withShapes(source), id: id + SHAPE }));
    return shape;
  }

  /** Returns the versions of a pattern for each use. Their artwork is created on demand. */
  private tilesOf(pattern: PatternSwatch): PatternSwatch[] {
    return TILE_USES.map(use => {
      let art: PatternSwatch['art'] | undefined;
      const make = () => this.tileArt(pattern, use);
      return {
        ...pattern,
        id: tileId(pattern.id, use),
        get art() {
          return (art ??= make());
        },
      };
    });
  }

  /**
   * If the painted object overprints, so does the whole tile. Artwork without this ink then covers nothing.
   */
  private tileArt(pattern: PatternSwatch, use: TileUse): PatternSwatch['art'] {
    const art = plainTile(this.base, pattern);
    const tile = use.isOver ? overprintingArt(art) : art;
    const nodes: Node[] = [];
    const take = (ids: readonly string[] | undefined, inPicture: boolean): void => {
      for (const id of ids ?? []) {
        const node = tile.get(id);
        if (!node) continue;
        const way = inPicture ? 'pictured' : becomesPicture(node) ? 'converted' : 'plain';
        nodes.push(this.onPlate(node, way, art, pattern.id));
        take(node.children, way !== 'plain');
      }
    };
    take(tile.root.children, use.inPicture);
    return { roots: tile.root.children, nodes };
  }
}

/**
 * The id suffix of nodes that only provide a shape. Starts with `~`, so that drags recognize them as copies.
 */
const SHAPE = '~shape';

/** Returns an object in its original colors, with a plate effect applied to all of it. */
function asPicture(source: Node, effect: Effect): Node {
  const own = source.effects ?? [];
  if (!own.some(liesBeneath)) return { ...asShape(withShapes(source)), effects: [...own, effect] } as Node;
  const { id, parent, name, hidden, type } = source;
  const kind = type === 'layer' ? type : 'group';
  return {
    id,
    parent,
    name,
    hidden,
    type: kind,
    clip: false,
    children: [id + SHAPE],
    effects: [effect],
  } as Node;
}

const withShapes = (node: Node): Node =>
  node.children ? ({ ...node, children: node.children.map(id => id + SHAPE) } as Node) : node;
