import { clippingPathId } from '../../core/document/clipping-path';
import { DerivedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Asset, Effect, Node, RootRecord, Swatch } from '../../core/document/node';
import type { ColorFields, GradientStop, Paint } from '../../core/document/paint-types';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import { drawNode } from '../../core/render/draw-node';
import { isOverprinted, partsByOverprint } from '../../core/render/overprint';
import { castsAsLight, isLightMode } from '../../core/render/paper-matters';
import {
  activeRasterEffects,
  type DrawRest,
  KNOCKOUT,
  liesBeneath,
  ONLY_BENEATH,
  RASTER_EFFECT_TYPES,
  registerRasterEffect,
} from '../../core/render/raster-effects';
import { type Press, showInk } from '../../engines/color/icc/press';
import { PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import { hexToRgb, rgbToHex } from '../../engines/paint/color';
import { gradientColorAt, isGradientPaint, sortStops } from '../../engines/paint/gradient';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { bakeDocument } from '../../io/baked-document';
import { overprintingArt } from '../../paint/patterns/pattern-copies';
import { mapNodePaints, paintsOf } from '../plain-paints';
import { isGrayPicture, PicturesInBlack } from './gray-pictures';
import {
  becomesPicture,
  blackShadowsIn,
  colorsOf,
  findOwnInks,
  invertsInks,
  type OwnInkPlate,
  type OwnInksOf,
  type OwnInkUse,
  ownInksIn,
  plainTile,
  THREE_INKS,
} from './own-inks';
import { spotInks } from './spot-inks';

const WHITE = '#ffffff';
const BLACK = '#000000';

/**
 * A document as one plate prints it: for a spot ink, the darker the more ink; for `process`, the artwork without what
 * the spot inks print and without what has ink values of its own, which is on the plates of `ownInkPlates`. Kept until
 * the document changes.
 */
export function plateDocument(doc: DocumentView, plate: string): DocumentView {
  const plates = platesOf(doc);
  let view = plates.byPlate.get(plate);
  if (!view) plates.byPlate.set(plate, (view = new PlateDocument(plates, plate)));
  return view;
}

/**
 * A document as a press prints one of the process inks: each colour by how much of the ink it has, the darker the more.
 * What blends and overprints does so on each plate by itself, as in the devices that read files.
 */
export function inkDocument(doc: DocumentView, ink: ProcessInk, press: Press): DocumentView {
  const plates = platesOf(doc);
  const views = plates.byPress.get(press) ?? new Map<ProcessInk, DocumentView>();
  plates.byPress.set(press, views);
  let view = views.get(ink);
  if (!view) views.set(ink, (view = new PlateDocument(plates, `own:${ink}`, press)));
  return view;
}

/** The plates of own ink values on which something is printed; what they show is added to the converted colours. */
export function ownInkPlates(doc: DocumentView): ReadonlySet<OwnInkPlate> {
  return platesOf(doc).own.plates;
}

/** Whether the inks of a document give other colours than its canvas shows. */
export function mixesOwnInks(doc: DocumentView): boolean {
  const { plates, mixes } = platesOf(doc).own;
  return mixes && plates.size > 0;
}

/**
 * Where something is mixed as light, such as a glow: the darker, the more of it shows. Inks can't be mixed so, which is why
 * the whole artwork is converted there. Null where nothing is.
 */
export function lightPlate(doc: DocumentView): DocumentView | null {
  return platesOf(doc).own.hasLight ? plateDocument(doc, LIGHT) : null;
}

/** The name of that plate. */
export const LIGHT = 'light';

/** The same for the screen. */
export const plateOnScreen = (doc: DocumentView, plate: string): DocumentView =>
  shownOnScreen(plateDocument(doc, plate));

/** A view in which artwork that can't be generated is left out instead of failing. */
export function shownOnScreen(view: DocumentView): DocumentView {
  let shown = onScreen.get(view);
  if (!shown) {
    const get = (id: string): Node | undefined => {
      try {
        return view.get(id);
      } catch {
        return undefined;
      }
    };
    onScreen.set(view, (shown = Object.create(view, { get: { value: get } }) as DocumentView));
  }
  return shown;
}

const onScreen = new WeakMap<DocumentView, DocumentView>();

interface Plates {
  version: number | undefined;
  root: RootRecord;
  baked: DocumentView;
  own: OwnInkUse;
  byPlate: Map<string, DocumentView>;
  byPress: WeakMap<Press, Map<ProcessInk, DocumentView>>;
}

let views = new WeakMap<DocumentView, Plates>();
// What came late, such as an answer of the geometry engine, changes artwork whose records stay.
onPathEffectCachesCleared(() => {
  views = new WeakMap();
});

function platesOf(doc: DocumentView): Plates {
  const { nodesVersion: version, root } = doc;
  let plates = views.get(doc);
  if (version === undefined || plates?.version !== version || plates.root !== root) {
    const baked = bakeDocument(doc, { drawn: true });
    const own = findOwnInks(baked);
    plates = { version, root, baked, own, byPlate: new Map(), byPress: new WeakMap() };
    views.set(doc, plates);
  }
  return plates;
}

/** The nodes of each plate. As long as the swatches are the same, what didn't change in the document is the same here. */
const mappedNodes = new WeakMap<readonly Swatch[], Map<string, WeakMap<Node, Node>>>();

class PlateDocument extends DerivedDocument {
  private readonly inPictures: ReadonlySet<string>;
  /** Converts what is a picture as a whole; null where that has a plate of its own. */
  private readonly toInk: Effect | null;
  private readonly plain: MappedNodes;
  private readonly pictured: MappedNodes;
  private readonly ownRoot: RootRecord;
  private readonly pictures: ReadonlyMap<string, Asset>;
  private readonly shapes = new WeakMap<Node, Node>();
  private readonly whole = new WeakMap<Node, Node>();

  constructor({ baked, own }: Plates, plate: string, press?: Press) {
    super(baked);
    this.inPictures = own.inPictures;
    this.toInk = press
      ? { type: IN_INK, press, ink: PROCESS_INKS.findIndex(ink => plate === `own:${ink}`) }
      : null;
    this.plain = press ? nodesInInk(baked, press, this.toInk!) : nodesOf(baked, plate, false);
    this.pictured = nodesOf(baked, press ? 'process' : plate, true);
    this.pictures = plate === 'own:k' ? new PicturesInBlack(baked) : baked.assets;
    const { root } = baked;
    const { patterns = [] } = root;
    // What only gives its shape is painted with the patterns as they are.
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
    // Views of a plate look here for its patterns.
    if (id === 'root') return this.ownRoot;
    if (id.endsWith(SHAPE)) return this.shapeOf(id.slice(0, -SHAPE.length));
    const source = this.base.get(id);
    if (!source) return undefined;
    const printed = this.printed(source);
    return printed.effects?.some(goesByShape) ? this.byItsWhole(source, printed) : printed;
  }

  private printed(source: Node): Node {
    const isPart = this.inPictures.has(source.id);
    if (isPart && this.toInk && !this.inPictures.has(source.parent!)) return this.converted(source);
    const { known, map } = isPart ? this.pictured : this.plain;
    let node = known.get(source);
    if (node) return node;
    node = map(source);
    // Which inks a picture takes is only known once it can be drawn.
    if (isGrayPicture(this.base, source) !== null) known.set(source, node);
    return node;
  }

  /** A picture, mixed as colours and then converted; its shadows are printed as those of others. */
  private converted(source: Node): Node {
    let node = this.whole.get(source);
    if (node) return node;
    const { effects: cast = [] } = this.plain.map(source);
    const colored = this.pictured.map(source);
    const effects = (colored.effects ?? []).filter(effect => !liesBeneath(effect));
    node = { ...colored, effects: [...effects, this.toInk!, ...cast.filter(liesBeneath)] } as Node;
    this.whole.set(source, node);
    return node;
  }

  /** What overprints leaves nothing on other plates. Yet an object casts its shadow, and fades, as a whole on each. */
  private byItsWhole(source: Node, printed: Node): Node {
    let node = this.whole.get(printed);
    if (!node) {
      node = this.isPartOf(source, printed) ? asPart(withShapes(source), printed) : printed;
      this.whole.set(printed, node);
    }
    return node;
  }

  /** Whether the plate shows less of a node than there is. */
  private isPartOf(source: Node, printed: Node): boolean {
    if (source.type !== 'group' && source.type !== 'layer')
      return paintsOf(printed).length < paintsOf(source).length;
    const clipping = clippingPathId(source);
    return source.children.some(id => {
      const child = this.base.get(id);
      return !!child && !child.hidden && id !== clipping && this.isPartOf(child, this.printed(child));
    });
  }

  /** A node as it is without any plate, for its shape. */
  private shapeOf(id: string): Node | undefined {
    const source = this.base.get(id);
    let shape = source && this.shapes.get(source);
    if (source && !shape) this.shapes.set(source, (shape = { ...withShapes(source), id: id + SHAPE }));
    return shape;
  }

  /** A pattern as the plate shows it in each use, made when something is first painted with it. */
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

  /** Where its object overprints, all in the tile does, and what has none of the plate's ink covers nothing. */
  private tileArt(pattern: PatternSwatch, use: TileUse): PatternSwatch['art'] {
    const art = plainTile(this.base, pattern);
    const tile = use.isOver ? overprintingArt(art) : art;
    const nodes: Node[] = [];
    const take = (ids: readonly string[] | undefined, inPicture: boolean): void => {
      for (const id of ids ?? []) {
        const node = tile.get(id);
        if (!node) continue;
        const isPart = inPicture || becomesPicture(node);
        if (isPart && !inPicture && this.toInk) nodes.push(this.converted(node));
        else nodes.push((isPart ? this.pictured : this.plain).map(node));
        take(node.children, isPart);
      }
    };
    take(tile.root.children, use.inPicture);
    return { roots: tile.root.children, nodes };
  }
}

/** Whether an effect depends on the outline of all that its object is painted with. */
const goesByShape = (effect: Effect): boolean =>
  !effect.hidden && (liesBeneath(effect) || effect.type === 'feather');

/** What is printed of an object, with the shadows and the soft edges of the whole. */
function asPart(whole: Node, printed: Node): Node {
  const [byShape, others] = [
    printed.effects!.filter(goesByShape),
    printed.effects!.filter(each => !goesByShape(each)),
  ];
  const fades = byShape.some(({ type }) => type === 'feather');
  const rest = { ...printed, opacity: 1, blendMode: 'normal', effects: others } as Node;
  const drawRest: DrawRest = ({ canvas }, scale, pool, { doc, transform: [a, b, c, d, e, f], x, y }) => {
    const layer = pool.acquire(canvas.width, canvas.height);
    const { context } = layer;
    context.setTransform(a, b, c, d, e - x, f - y);
    drawNode(context, doc, rest, { scale, hairline: 1 / scale });
    if (!fades) return layer;
    context.resetTransform();
    context.globalCompositeOperation = 'destination-in';
    context.drawImage(canvas, 0, 0);
    return layer;
  };
  // What multiplies shows its own shadow through, whether it overprints or not.
  const around = (printed.blendMode ?? 'normal') === 'normal';
  const effects = [...(fades ? [{ type: SOLID }] : []), ...byShape, { type: ONLY_BENEATH, around, drawRest }];
  return { ...whole, opacity: printed.opacity, blendMode: printed.blendMode, effects } as Node;
}

/** An effect that makes an object opaque wherever anything of it is seen. */
const SOLID = 'solidShape';

registerRasterEffect(SOLID, ({ canvas, context }) => {
  context.save();
  context.resetTransform();
  context.globalCompositeOperation = 'lighter';
  for (let i = 0; i < 5; i++) context.drawImage(canvas, 0, 0);
  context.restore();
  return null;
});

/** The ids of nodes that only lend their shape end so, by which a drag knows them as copies. */
const SHAPE = '~shape';

const withShapes = (node: Node): Node =>
  node.children ? ({ ...node, children: node.children.map(id => id + SHAPE) } as Node) : node;

/** What decides about the inks of a pattern beside its tile: the object that is painted with it. */
interface TileUse {
  inPicture: boolean;
  isOver: boolean;
}

const TILE_USES: readonly TileUse[] = [false, true].flatMap(inPicture =>
  [false, true].map(isOver => ({ inPicture, isOver })),
);

const tileId = (id: string, { inPicture, isOver }: TileUse): string => [id, inPicture, isOver].join('|');

interface MappedNodes {
  known: WeakMap<Node, Node>;
  map(node: Node): Node;
}

/** How a plate shows nodes. In pictures, ink values count for nothing: their colours are mixed, and then converted. */
function nodesOf(doc: DocumentView, plate: string, inPicture: boolean): MappedNodes {
  const { swatches = NO_SWATCHES, spotColors, colorMode } = doc.root;
  const byPlate = mappedNodes.get(swatches) ?? new Map<string, WeakMap<Node, Node>>();
  mappedNodes.set(swatches, byPlate);
  const key = [plate, inPicture, spotColors?.definition, colorMode].join();
  const known = byPlate.get(key) ?? new WeakMap<Node, Node>();
  byPlate.set(key, known);
  if (plate === LIGHT) return { known, map: withLightInBlack };
  const inksOf = inPicture ? () => null : ownInksIn(doc);
  if (plate === 'process') return { known, map: processPlate(doc, inksOf, inPicture) };
  const coverage = isOwn(plate) ? ownCoverage(doc, plate, inksOf) : spotInkCoverage(doc, plate);
  const isBlack = plate === 'own:k' && !inPicture;
  const onPlate = inkPlate(coverage, inPicture, {
    isPrinted: plate === 'own:k' ? blackShadowsIn(doc) : undefined,
    isShown: node => isBlack && !!isGrayPicture(doc, node),
  });
  if (isOwn(plate) && inPicture) return { known, map: pictureWithoutInk };
  const overprinted = plate === THREE_INKS ? mixing : replacing;
  return { known, map: node => overprinted(onPlate(node)) };
}

/** Less of an ink prints nothing, and would take the place of all that lies beneath what overprints. */
const TRACE = 0.005;
const NO_INK: readonly number[] = [0, 0, 0, 0];
const convertedBy = new WeakMap<Press, Map<string, ArrayLike<number>>>();

/** Tells the process inks of a colour; spot inks have none. */
function inksOn(doc: DocumentView, press: Press): (color: ColorFields) => ArrayLike<number> {
  const isSpot = isSpotIn(doc);
  const inksOf = ownInksIn(doc);
  const converted = convertedBy.get(press) ?? new Map<string, ArrayLike<number>>();
  convertedBy.set(press, converted);
  return color => {
    if (isSpot(color)) return NO_INK;
    const named = inksOf(color);
    if (named) return press.numbers?.convert(named) ?? named;
    let inks = converted.get(color.color);
    if (!inks) {
      const { r, g, b } = hexToRgb(color.color);
      converted.set(color.color, (inks = press.convert([r / 255, g / 255, b / 255])));
    }
    return inks;
  };
}

/** So many steps follow the way between two colours that are converted. */
const STEPS = 16;

/** Each colour by how much of an ink it has. Pictures are converted by `toInk`. */
function nodesInInk(doc: DocumentView, press: Press, toInk: Effect): MappedNodes {
  const ink = toInk.ink as number;
  const isNamed = ownInksIn(doc);
  const isSpot = isSpotIn(doc);
  const inksOf = inksOn(doc, press);
  const amountOf = (color: ColorFields) => {
    const amount = inksOf(color)[ink];
    return amount < TRACE ? 0 : amount;
  };
  const inGray = <C extends ColorFields>(color: C): C => plain(color, grayOf(1 - amountOf(color)));
  // What is converted is mixed before, as everywhere.
  const stopsOf = (stops: readonly GradientStop[]): GradientStop[] => {
    const isConverted = (stop: GradientStop) => !isSpot(stop) && !isNamed(stop);
    if (stops.some(isSpot)) return stops.map(inGray);
    return sortStops(stops).flatMap((stop, i, sorted): GradientStop[] => {
      const next = sorted[i + 1];
      if (!next || next.color === stop.color || !isConverted(stop) || !isConverted(next))
        return [inGray(stop)];
      return Array.from({ length: STEPS }, (_, step) => {
        const offset = stop.offset + ((next.offset - stop.offset) * step) / STEPS;
        return { offset, ...inGray(gradientColorAt([stop, next], offset)) };
      });
    });
  };
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture: false, isOver }) };
    if (isOver && colorsOf(paint).every(color => !amountOf(color))) return null;
    if (isGradientPaint(paint))
      return { ...paint, stops: isOver ? paint.stops.map(inGray) : stopsOf(paint.stops) };
    return paint.type === 'solid' ? inGray(paint) : paint;
  };
  const cast = (effect: Effect): Effect | [] => {
    const color = typeof effect.color === 'string' ? effect.color : COLORS[effect.type];
    if (!color) return effect;
    const amount = amountOf({ color });
    const isNothing = effect.mode === 'multiply' && !amount && effect.shadowFrom !== 'darkness';
    return isNothing || castsAsLight(effect) ? [] : { ...effect, color: grayOf(1 - amount) };
  };
  const isBlack = PROCESS_INKS[ink] === 'k';
  const isPicture = (node: Node) =>
    !PAINTED.has(node.type) || [node.fill, node.stroke].some(paint => paint?.type === 'freeform');
  const mapped = (node: Node): Node => {
    if (node.type === 'root') return node;
    if (invertsInks(node)) return { ...node, hidden: true } as Node;
    const effects = node.effects?.flatMap(cast);
    const shaded = replacing(effects ? ({ ...node, effects } as Node) : node);
    if (node.type === 'layer' || node.type === 'group') return shaded;
    if (isGrayPicture(doc, node)) return isBlack ? shaded : knockout(shaded, () => true);
    if (isPicture(node)) return { ...shaded, effects: [toInk, ...(effects ?? [])] } as Node;
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    const printed = { ...shaded, ...patch } as Node;
    // A shade within what overprints and has none of the ink darkens what lies beneath.
    const isShade = !paintsOf(printed).length && effects?.some(isShadeWithin);
    return isShade ? shadeOf(shaded) : printed;
  };
  return { known: new WeakMap(), map: mapped };
}

const PAINTED = new Set<string>(['path', 'compound', 'text']);
/** The colours of shadows and glows that name none. */
const COLORS: Readonly<Record<string, string>> = {
  dropShadow: BLACK,
  outerGlow: '#ffff00',
  innerGlow: WHITE,
};

/** An effect that shows how much of one ink the pixels of an object have. */
const IN_INK = 'inInk';

registerRasterEffect(IN_INK, ({ canvas, context }, effect) => {
  const { press, ink } = effect as unknown as { press: Press; ink: number };
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
  showInk(pixels.data, press, ink);
  context.putImageData(pixels, 0, 0);
  return null;
});

const isOwn = (plate: string): plate is OwnInkPlate => plate.startsWith('own:');

/** More or less of an ink takes the place of the same ink beneath; only the plates of others are left as they are. */
function replacing(node: Node): Node {
  if (!node.overprintFill && !node.overprintStroke) return node;
  return { ...node, overprintFill: undefined, overprintStroke: undefined } as Node;
}

/** In a picture of three inks, one is added to the others, whether overprinting is shown on the canvas or not. */
function mixing(node: Node): Node {
  const isPlain = (node.blendMode ?? 'normal') === 'normal' && !partsByOverprint(node);
  return isPlain && isOverprinted(node) ? ({ ...replacing(node), blendMode: 'multiply' } as Node) : node;
}

const NO_SWATCHES: readonly Swatch[] = [];

const overprints = (node: Node, which: 'fill' | 'stroke'): boolean =>
  !!(which === 'fill' ? node.overprintFill : node.overprintStroke);

/** Whether a colour is printed with a spot ink's own plate. */
function isSpotIn(doc: DocumentView): (color: ColorFields) => boolean {
  const spots = new Set(spotInks(doc).map(({ id }) => id));
  return ({ swatchId }) => !!swatchId && spots.has(swatchId);
}

function processPlate(doc: DocumentView, inksOf: OwnInksOf, inPicture: boolean): (node: Node) => Node {
  const isSpot = isSpotIn(doc);
  const isApart = (color: ColorFields) => isSpot(color) || !!inksOf(color);
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture, isOver }) };
    if (paint.type === 'solid') {
      if (!isApart(paint)) return paint;
      return isOver ? null : plain(paint, WHITE);
    }
    if (!isGradientPaint(paint) || !paint.stops.some(isApart)) return paint;
    if (isOver && paint.stops.every(isApart)) return null;
    return { ...paint, stops: paint.stops.map(stop => (isApart(stop) ? plain(stop, WHITE) : stop)) };
  };
  const isBlackShadow = inPicture ? () => false : blackShadowsIn(doc);
  return node => {
    if (!inPicture && isGrayPicture(doc, node)) return knockout(node, effect => !isBlackShadow(effect));
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    const printed = patch ? onPaper({ ...node, ...patch } as Node) : node;
    return withEffects(
      inWhite(printed, isBlackShadow),
      effect => castsOver(effect) || !isBlackShadow(effect),
    );
  };
}

/** What a colour leaves on a plate; null for one that isn't printed with it. */
type Coverage = (color: ColorFields, tint?: number) => string | null;

function spotInkCoverage(doc: DocumentView, id: string): Coverage {
  const ink = spotInks(doc).find(each => each.id === id);
  return ({ color, swatchId }, tint) =>
    ink && swatchId === id ? grayOf(1 - spotCoverage(color, ink.color, tint)) : null;
}

function ownCoverage(doc: DocumentView, plate: OwnInkPlate, inksOf: OwnInksOf): Coverage {
  const isSpot = isSpotIn(doc);
  const ink = PROCESS_INKS.findIndex(each => plate === `own:${each}`);
  const channels = ink < 0 ? [0, 1, 2] : [ink, ink, ink];
  return color => {
    const inks = isSpot(color) ? null : inksOf(color);
    if (!inks) return null;
    const [r, g, b] = channels.map(ink => 255 * (1 - inks[ink]));
    return r + g + b < 3 * 255 ? rgbToHex({ r, g, b }) : null;
  };
}

/** What becomes a picture as a whole needs its parts only for its shape. */
function pictureWithoutInk(node: Node): Node {
  if (invertsInks(node)) return { ...node, hidden: true } as Node;
  return becomesPicture(node) ? knockout(node) : node;
}

/** `isPrinted` tells the shadows that the plate prints, and `isShown` the pictures. */
function inkPlate(
  coverage: Coverage,
  inPicture: boolean,
  {
    isPrinted = () => false,
    isShown,
  }: { isPrinted?: (effect: Effect) => boolean; isShown: (node: Node) => boolean },
): (node: Node) => Node {
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture, isOver }) };
    if (isOver && colorsOf(paint).every(color => coverage(color) === null)) return null;
    if (isGradientPaint(paint))
      return { ...paint, stops: paint.stops.map(stop => plain(stop, coverage(stop) ?? WHITE)) };
    return paint.type === 'solid'
      ? plain(paint, coverage(paint, paint.tint) ?? WHITE)
      : { type: 'solid', color: WHITE };
  };
  // Other shadows and glows are printed with the process inks; what fades or is blurred is so on every plate.
  const isKept = (effect: Effect) =>
    [
      effect.type === 'feather' || effect.type === 'blur',
      !RASTER_EFFECT_TYPES.has(effect.type),
      isPrinted(effect),
      lightens(effect),
      castsOver(effect),
    ].some(Boolean);
  const shaped = (node: Node) =>
    withEffects(
      withGlows(
        inWhite(node, each => !isPrinted(each)),
        { color: WHITE, mode: 'normal' },
      ),
      isKept,
    );
  return node => {
    if (node.type === 'root') return node;
    if (invertsInks(node)) return { ...node, hidden: true } as Node;
    if (node.type === 'layer' || node.type === 'group' || isShown(node)) return shaped(node);
    if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text')
      return knockout(node, isPrinted);
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    const printed = { ...node, ...patch } as Node;
    // A shade within what overprints and has none of the ink darkens what lies beneath.
    const isShade =
      !paintsOf(printed).length && node.effects?.some(each => isShadeWithin(each) && isPrinted(each));
    return shaped(isShade ? shadeOf(node) : printed);
  };
}

/** A node as the plate of light shows it: in black what is mixed so, in white what covers that. */
function withLightInBlack(node: Node): Node {
  if (node.type === 'root') return node;
  const isLight = isLightMode(node.blendMode);
  // A glow within an object is printed with its inks.
  const shaping = (node.effects ?? []).filter(effect => !liesBeneath(effect) && effect.type !== 'innerGlow');
  const cast = (activeRasterEffects(node) ?? [])
    .filter(effect => liesBeneath(effect) && (isLight || castsAsLight(effect)))
    .map(effect => ({ ...effect, color: BLACK, mode: 'normal', shadowFrom: undefined }));
  const effects = [...shaping, ...cast];
  if (isLight)
    return { ...node, blendMode: 'normal', effects: [...effects, { type: KNOCKOUT, color: BLACK }] } as Node;
  // Groups hold what covers it.
  if (node.type === 'layer' || node.type === 'group') return { ...node, effects } as Node;
  return { ...node, effects: [...effects, { type: KNOCKOUT }] } as Node;
}

/** Whether a glow within an object takes away of its inks. */
const lightens = ({ type, mode }: Effect): boolean => type === 'innerGlow' && mode !== 'multiply';

const isShadeWithin = ({ type, mode }: Effect): boolean => type === 'innerGlow' && mode === 'multiply';

/** The node in white that takes nothing away, on which only the shade within it shows. */
function shadeOf(node: Node): Node {
  const white = mapNodePaints(node, () => ({ type: 'solid', color: WHITE }));
  return { ...node, ...white, blendMode: 'multiply' } as Node;
}

/** The node with such glows changed, itself where it has none. */
function withGlows(node: Node, change: Partial<Effect>): Node {
  if (!node.effects?.some(lightens)) return node;
  return {
    ...node,
    effects: node.effects.map(effect => (lightens(effect) ? { ...effect, ...change } : effect)),
  };
}

/** Whether a shadow or glow takes the place of what lies beneath it. */
const castsOver = (effect: Effect): boolean => liesBeneath(effect) && effect.mode === 'normal';

/** The node with such shadows in white, as on the plates that have none of their ink. */
function inWhite(node: Node, isElsewhere: (effect: Effect) => boolean): Node {
  const isWhite = (effect: Effect) => castsOver(effect) && isElsewhere(effect);
  if (!node.effects?.some(isWhite)) return node;
  const effects = node.effects.map(each => (isWhite(each) ? { ...each, color: WHITE } : each));
  return { ...node, effects } as Node;
}

/** What is white here as other plates print it: as light, a glow within it would not show on that. */
const onPaper = (node: Node): Node => withGlows(node, { mode: 'normal' });

/** The node with some of its effects, itself where that is all. */
function withEffects(node: Node, isKept: (effect: Effect) => boolean): Node {
  const effects = node.effects?.filter(isKept);
  return effects?.length === node.effects?.length ? node : ({ ...node, effects } as Node);
}

/** A colour that no swatch and no ink values speak for any more. */
function plain<C extends ColorFields>(
  { swatchId: _, tint: __, cmyk: ___, mode: ____, ...rest }: C,
  color: string,
): C {
  return { ...rest, color } as unknown as C;
}

function grayOf(level: number): string {
  const value = level * 255;
  return rgbToHex({ r: value, g: value, b: value });
}

/** A node that prints none of a plate's inks, and leaves no room for them where it isn't transparent. */
function knockout(node: Node, isPrinted: (effect: Effect) => boolean = () => false): Node {
  const shaping = (node.effects ?? []).filter(effect => !liesBeneath(effect) || isPrinted(effect));
  return { ...node, effects: [...shaping, { type: KNOCKOUT }] } as Node;
}

registerRasterEffect(KNOCKOUT, ({ canvas, context }, { color }) => {
  context.save();
  context.resetTransform();
  context.globalAlpha = 1;
  context.globalCompositeOperation = 'source-atop';
  context.fillStyle = typeof color === 'string' ? color : WHITE;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.restore();
  return null;
});
