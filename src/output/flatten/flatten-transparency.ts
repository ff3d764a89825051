import { clamp } from '../../base/numbers';
import { inflateRect } from '../../core/bounds/rects';
import { MappedDocument } from '../../core/document/derived-document';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { seenTogether } from '../../core/document/layer-look';
import type { Node, PathNode, TextNode } from '../../core/document/node';
import type { Paint, SolidPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { subpathsBounds } from '../../core/geometry/curves';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect, Subpath } from '../../core/geometry/types';
import type { PathItem } from '../../editing/operations/engine-shapes';
import {
  applyToUnchanged,
  type BuiltItem,
  groupItems,
  lookOf,
  nodesFromSubpaths,
  snapshotRecords,
} from '../../editing/operations/results';
import {
  type ArtworkPicture,
  artworkComplete,
  createPicture,
  renderArtwork,
  replaceArtwork,
  shownBounds,
} from '../../effects/raster/render-artwork';
import { inWholePixels } from '../../effects/raster/whole-pixels';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { colorKey } from '../../engines/paint/chosen-color';
import { rgbToHex } from '../../engines/paint/color';
import type { Rgb } from '../../engines/paint/composite-color';
import type { TextOutlines } from '../../io/text-outlines';
import { buildBlendTree, type FlatShape, regionColor, regionInks, visibleCover } from './blend-tree';
import { strokeAreas, strokedPaths } from './flat-strokes';
import { hasTransparency } from './has-transparency';
import { strokesKeptAsVector, textsKept, wrapsKept } from './kept-artwork';
import { type PicturedPlaces, picturedPlaces } from './pictured-places';

export interface FlattenOptions {
  /** From 0 (one raster image) to 100 (as many vector shapes as possible). Defaults to 75. */
  balance?: number;
  /** Resolution of the raster image in pixels per inch. Defaults to 300. */
  resolution?: number;
  /** Resolution if only gradients are rasterized. */
  gradientResolution?: number;
  antialias?: boolean;
  /** If false, uncovered strokes stay strokes. Defaults to true. */
  strokesToOutlines?: boolean;
  /** If false, clips the raster image to boxes instead of outlines. Defaults to true. */
  clipComplex?: boolean;
  /** Without this, texts stay texts only if nothing lies above them. Others are rasterized. */
  textOutlines?: TextOutlines;
}

export type FlattenResult =
  | { error: string }
  | {
      error?: undefined;
      id: string;
      /** The number of vector shapes. */
      vector: number;
      /** Whether a raster image was added. */
      raster: boolean;
    };

/**
 * Replaces the selected artwork with opaque shapes that look the same on white, and a raster image where
 * needed. If that isn't possible, returns an error message and leaves the document unchanged.
 */
export async function flattenTransparency(
  editor: Pick<Editor, 'doc' | 'topSelection' | 'select' | 'selectionChanges'>,
  options: FlattenOptions = {},
  { render = renderArtwork } = {},
): Promise<FlattenResult> {
  const { doc, selectionChanges } = editor;
  const ids = doc.sortByPaintOrder(editor.topSelection().filter(id => doc.get(id)?.type !== 'layer'));
  const nodes = ids.flatMap(id => doc.get(id) ?? []);
  if (!nodes.length) return { error: 'Select the artwork to flatten.' };
  const snapshot = snapshotRecords(doc, nodes);
  const flat = await seenTogether(doc, ids, (seen, seenIds) => flatArtwork(seen, seenIds, options, render));
  if (typeof flat === 'string') return { error: flat };
  const flattened = applyToUnchanged(doc, snapshot, 'Flatten Transparency', () => {
    const hasGoneOn = editor.selectionChanges !== selectionChanges;
    const id = replaceArtwork(doc, nodes, groupItems(flat.items(doc)));
    if (!hasGoneOn) editor.select([id]);
    return { id, vector: flat.vector, raster: flat.raster };
  });
  return (await flattened) ?? { error: 'Flatten Transparency was canceled because the artwork changed.' };
}

interface FlatArtwork {
  /** Builds the replacement artwork and adds its raster image to the given document. */
  items(doc: Document): BuiltItem[];
  vector: number;
  raster: boolean;
}

/** Builds the opaque artwork, or returns an error message. */
async function flatArtwork(
  doc: Document,
  ids: readonly string[],
  options: FlattenOptions,
  render: typeof renderArtwork,
): Promise<FlatArtwork | string> {
  await artworkComplete(doc, ids);
  if (!ids.some(id => hasTransparency(doc, doc.get(id)!)))
    return 'The selection has no transparency to flatten.';

  const shown = shownBounds(doc, ids);
  const places: PicturedPlaces = shown ? await picturedPlaces(doc, ids, shown) : new Map();
  const strokes = strokedPaths(doc, ids);
  const kept =
    options.strokesToOutlines === false ? strokesKeptAsVector(doc, ids, strokes, places) : new Set();
  const outlined = strokes.filter(({ id }) => !kept.has(id));
  const { above, beneath } = options.textOutlines ? { above: [], beneath: [] } : textsKept(doc, ids, places);
  const texts = [...beneath, ...above];
  const wraps = wrapsKept(doc, ids, texts);
  const areas = await strokeAreas(doc, outlined);
  const shapes =
    shown &&
    buildBlendTree(doc, ids, {
      strokes: areas,
      textOutlines: options.textOutlines,
      kept: new Set(texts.map(({ id }) => id)),
      shown,
      places,
    });
  if (!shapes?.length) return 'Nothing in the selection can be flattened.';

  const pieces = await piecesOf(shapes, options);
  const rect = pieces.picture.length ? inWholePixels(inflateRect(shown!, 1), pieces.ppi) : null;
  const picture =
    rect &&
    (await render(withoutNodes(doc, above), ids, rect, {
      ppi: pieces.ppi,
      background: 'white',
      antialias: options.antialias !== false,
    }));
  const order = doc.sortByPaintOrder([...above.map(({ id }) => id), ...wraps.keys()]);
  return {
    items: into => [
      ...[...pieces.colors].flatMap(([key, subpaths]) => plainShape(subpaths, pieces.fills.get(key)!) ?? []),
      ...beneath.map(copyOfText),
      ...(picture ? [clippedPicture(into, picture, rect, pieces.picture)] : []),
      ...strokes.filter(({ id }) => kept.has(id)).map(plainStroke),
      // Texts keep their position relative to the objects they wrap around.
      ...order.map(id => wraps.get(id) ?? copyOfText(above.find(text => text.id === id)!)),
    ],
    vector: pieces.colors.size + kept.size + texts.length,
    raster: !!picture,
  };
}

/** The flattened areas. */
interface Pieces {
  /** The area of each paint, by its key. */
  colors: ReadonlyMap<string, readonly Subpath[]>;
  fills: ReadonlyMap<string, Paint>;
  /** The area to rasterize, and its resolution. */
  picture: readonly Subpath[];
  ppi: number;
}

async function piecesOf(
  shapes: readonly FlatShape[],
  { balance = 75, resolution = 300, gradientResolution, clipComplex }: FlattenOptions,
): Promise<Pieces> {
  const faces = balance > 0 ? await runGeometry(GeomOp.DIVIDE, shapes) : [];
  const seen = new Map(faces.map(face => [face, visibleCover(shapes, face.cover)]));
  /** Returns the original paint of a piece that no transparency touches. */
  const ownPaint = (face: (typeof faces)[number]): Paint | undefined => {
    const [top, ...others] = seen.get(face)!;
    return others.length ? undefined : shapes[top]?.opaque;
  };
  const paints = faces.map(
    face => new Set(ownPaint(face) ? [] : seen.get(face)!.map(index => kindOf(shapes[index]))),
  );
  const complex = faces.filter((_, i) => paints[i].has('gradient') || paints[i].has('other'));
  const simple = faces.filter(face => !complex.includes(face));
  if (balance <= 0 || simple.length > flattenPieceLimit(balance)) {
    const [all] = await runGeometry(GeomOp.UNITE, shapes);
    return { colors: new Map(), fills: new Map(), picture: all?.subpaths ?? [], ppi: resolution };
  }

  const groups = new Map<string, Subpath[][]>();
  const addTo = (group: string, subpaths: Subpath[]): void => {
    const pieces = groups.get(group);
    if (pieces) pieces.push(subpaths);
    else groups.set(group, [subpaths]);
  };
  const fills = new Map<string, Paint>();
  for (const face of simple) {
    const cover = seen.get(face)!;
    const fill = ownPaint(face) ?? mixedPaint(shapes, cover);
    const key = fill.type === 'solid' && !fill.swatchId ? colorKey(fill) : JSON.stringify(fill);
    fills.set(key, fill);
    addTo(key, face.subpaths);
  }
  for (const { subpaths } of complex) addTo(PICTURE, subpaths);
  const areas = await uniteEach(groups);
  const outline = areas.get(PICTURE) ?? [];
  areas.delete(PICTURE);
  const needsGradientsOnly = !paints.some(kinds => kinds.has('other'));
  return {
    colors: areas,
    fills,
    picture: clipComplex === false ? complex.map(({ subpaths }) => boxAround(subpaths)) : outline,
    ppi: (needsGradientsOnly && gradientResolution) || resolution,
  };
}

/** Returns the visible color of an overlap. Spot inks are kept even if they print slightly differently. */
function mixedPaint(shapes: readonly FlatShape[], cover: readonly number[]): SolidPaint {
  const inks = regionInks(shapes, cover);
  return inks?.swatchId ? inks : { type: 'solid', ...inks, color: hexOf(regionColor(shapes, cover)) };
}

/** The group of pieces to rasterize. All other groups are named by color. */
const PICTURE = 'picture';

/** Unites the pieces of each group into one area. */
export async function uniteEach(
  groups: ReadonlyMap<string, readonly Subpath[][]>,
): Promise<Map<string, Subpath[]>> {
  const areas = new Map([...groups].map(([group, pieces]) => [group, pieces.flat()]));
  const names = [...groups.keys()].filter(group => groups.get(group)!.length > 1);
  if (!names.length) return areas;
  const pieces = names.flatMap((name, key): GeomShape[] =>
    groups.get(name)!.map(subpaths => ({ subpaths, filled: true, key })),
  );
  for (const { owner, subpaths } of await runGeometry(GeomOp.UNITE_GROUPS, pieces))
    areas.set(names[pieces[owner].key!], subpaths);
  return areas;
}

/** The maximum number of vector pieces at the lowest balance. Each of eight equal steps doubles it. */
const FEWEST_PIECES = 20;
const STEP = 100 / 8;

/** Returns the maximum number of vector pieces. Above it, everything is rasterized. */
export function flattenPieceLimit(balance: number): number {
  if (balance >= 100) return Number.POSITIVE_INFINITY;
  return balance <= 0 ? 0 : Math.round(FEWEST_PIECES * 2 ** (balance / STEP));
}

function kindOf({ paint }: FlatShape): 'solid' | 'gradient' | 'other' {
  return typeof paint === 'string' ? paint : 'solid';
}

function hexOf(rgb: Rgb): string {
  const [r, g, b] = rgb.map(value => Math.round(clamp(value, 0, 1) * 255));
  return rgbToHex({ r, g, b });
}

function boxAround(subpaths: readonly Subpath[]): Subpath {
  const { x, y, w, h } = subpathsBounds(subpaths)!;
  return { anchors: roundedRectAnchors(x, y, w, h), closed: true };
}

function plainShape(subpaths: readonly Subpath[], fill: Paint): BuiltItem | null {
  return nodesFromSubpaths(subpaths, { fill, stroke: null, strokeWidth: 0 });
}

function clippedPicture(
  doc: Document,
  picture: ArtworkPicture,
  rect: Rect,
  outline: readonly Subpath[],
): BuiltItem {
  const image = createPicture(doc, picture, rect, 'Flattened artwork');
  const clip = nodesFromSubpaths(outline, { fill: null, stroke: null })!;
  return groupItems([{ node: image, descendants: [] }, clip], { clip: true });
}

/** Hides nodes that are drawn above the raster image. Drawing them twice would make them look bolder. */
function withoutNodes(doc: Document, nodes: readonly Node[]): DocumentView {
  const left = new Set(nodes.map(({ id }) => id));
  return left.size
    ? new MappedDocument(doc, node => (left.has(node.id) ? { ...node, hidden: true } : node))
    : doc;
}

function copyOfText(text: TextNode): BuiltItem {
  return { node: { ...text, id: newId() }, descendants: [] };
}

function plainStroke(node: PathItem): BuiltItem {
  return nodesFromSubpaths([node as PathNode], {}, { ...lookOf(node), fill: null })!;
}
