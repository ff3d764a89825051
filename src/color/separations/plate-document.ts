import { MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode, Node, PathNode, RootRecord, Swatch } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { applyMatrix } from '../../core/geometry/matrix';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import { RASTER_EFFECT_TYPES } from '../../core/render/raster-effects';
import { bakeDocument } from '../../io/baked-document';
import { rgbToHex } from '../../paint/model/color';
import { isGradientPaint } from '../../paint/model/gradient';
import { mapNodePaints } from '../node-paints';
import { spotCoverage } from '../spot-coverage';
import { spotInks } from './spot-inks';

const WHITE = '#ffffff';

/**
 * A document as one plate prints it: for a spot ink, the darker the more ink; for `process`, the artwork without what
 * the spot inks print. Kept until the document changes.
 */
export function plateDocument(doc: DocumentView, plate: string): DocumentView {
  const { nodesVersion, root } = doc;
  let plates = views.get(doc);
  if (nodesVersion === undefined || plates?.version !== nodesVersion || plates.root !== root) {
    plates = { version: nodesVersion, root, baked: bakeDocument(doc), byPlate: new Map() };
    views.set(doc, plates);
  }
  let view = plates.byPlate.get(plate);
  if (!view) plates.byPlate.set(plate, (view = plateView(plates.baked, plate)));
  return view;
}

/** The same for the screen, where artwork that can't be generated is left out instead of failing. */
export function plateOnScreen(doc: DocumentView, plate: string): DocumentView {
  const view = plateDocument(doc, plate);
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
  byPlate: Map<string, DocumentView>;
}

let views = new WeakMap<DocumentView, Plates>();
// What came late, such as an answer of the geometry engine, changes artwork whose records stay.
onPathEffectCachesCleared(() => {
  views = new WeakMap();
});

/** The nodes of each plate. As long as the swatches are the same, what didn't change in the document is the same here. */
const mappedNodes = new WeakMap<readonly Swatch[], Map<string, WeakMap<Node, Node>>>();

function plateView(base: DocumentView, plate: string): DocumentView {
  const { swatches } = base.root;
  const byPlate = mappedNodes.get(swatches) ?? new Map<string, WeakMap<Node, Node>>();
  mappedNodes.set(swatches, byPlate);
  const mapped = byPlate.get(plate) ?? new WeakMap();
  byPlate.set(plate, mapped);
  return new MappedDocument(base, plate === 'process' ? processPlate(base) : spotPlate(base, plate), mapped);
}

const overprints = (node: Node, which: 'fill' | 'stroke'): boolean =>
  !!(which === 'fill' ? node.overprintFill : node.overprintStroke);

function processPlate(doc: DocumentView): (node: Node) => Node {
  const spots = new Set(spotInks(doc).map(({ id }) => id));
  const isSpot = ({ swatchId }: ColorFields) => !!swatchId && spots.has(swatchId);
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'solid') {
      if (!isSpot(paint)) return paint;
      return isOver ? null : plain(paint, WHITE);
    }
    if (!isGradientPaint(paint) || !paint.stops.some(isSpot)) return paint;
    return { ...paint, stops: paint.stops.map(stop => (isSpot(stop) ? plain(stop, WHITE) : stop)) };
  };
  return node => {
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    return patch ? ({ ...node, ...patch } as Node) : node;
  };
}

function spotPlate(doc: DocumentView, id: string): (node: Node) => Node {
  const ink = spotInks(doc).find(each => each.id === id);
  const coverage = ({ color, swatchId }: ColorFields, tint?: number): string =>
    ink && swatchId === id ? grayOf(1 - spotCoverage(color, ink.color, tint)) : WHITE;
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    const colors = isGradientPaint(paint) ? paint.stops : paint.type === 'solid' ? [paint] : [];
    if (isOver && !colors.some(({ swatchId }) => swatchId === id)) return null;
    if (isGradientPaint(paint))
      return { ...paint, stops: paint.stops.map(stop => plain(stop, coverage(stop))) };
    return paint.type === 'solid'
      ? plain(paint, coverage(paint, paint.tint))
      : { type: 'solid', color: WHITE };
  };
  return node => {
    if (node.type === 'root' || node.type === 'layer' || node.type === 'group') return node;
    if (node.type === 'image') return knockout(node);
    if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text')
      return { ...(node as Node), hidden: true } as Node;
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    const effects = node.effects?.filter(({ type }) => !RASTER_EFFECT_TYPES.has(type));
    return { ...node, ...patch, ...(effects && { effects }) } as Node;
  };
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

/** Pictures are printed with the process inks, and leave no room for others below. */
function knockout({ id, name, parent, hidden, opacity, width, height, transform }: ImageNode): PathNode {
  const corners = [
    { x: 0, y: 0 },
    { x: width, y: 0 },
    { x: width, y: height },
    { x: 0, y: height },
  ];
  const anchors = corners.map(corner => {
    const { x, y } = applyMatrix(transform, corner.x, corner.y);
    return { x, y, ix: x, iy: y, ox: x, oy: y };
  });
  return {
    ...DEFAULT_STYLE,
    ...{ id, type: 'path', name, parent, hidden, anchors, closed: true },
    ...{ fill: { type: 'solid', color: WHITE }, stroke: null, strokeWidth: 0 },
    ...{ opacity: opacity ?? 1, blendMode: 'normal' },
  } as PathNode;
}
