import { runAtOnce } from '../../../base/time-slices';
import { idsBounds } from '../../../core/bounds/node-bounds';
import { unionRect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import type { PatternSwatch } from '../../../engines/paint/pattern-definitions';
import type { BuilderLayer } from '../../import-tree/import-tree-builder';
import type { DxfDrawing } from '../read/parse-dxf';
import { dxfNumber } from '../read/records';
import { DXF_INSUNITS } from '../units';
import { DxfEntityConverter } from './entity-converter';

export interface ConvertedDxf {
  layers: BuilderLayer[];
  nodes: Map<string, Node>;
  /** In document points; null for an empty drawing. */
  bounds: Rect | null;
  warnings: string[];
  unitPt: number;
  patterns: PatternSwatch[];
}

export interface DxfConversion {
  /** The size of a drawing unit in points; absent means the one in the file. */
  unitPt?: number;
  /** The available font families. */
  families?: readonly string[];
}

const MOST_TYPES_NAMED = 8;
const MEASURED_A_STEP = 200;

/** Converts a drawing to nodes. The caller must move them to their place in the document. */
export function convertDxf(drawing: DxfDrawing, options: DxfConversion = {}): ConvertedDxf {
  return runAtOnce(convertDxfInSteps(drawing, options));
}

/** Like `convertDxf`, but in steps, so that the page can stay responsive. */
export function* convertDxfInSteps(
  drawing: DxfDrawing,
  { unitPt, families = [] }: DxfConversion,
): Generator<void, ConvertedDxf> {
  const size = unitPt || unitSize(drawing);
  const converter = new DxfEntityConverter(drawing, families);
  const shown = drawing.entities.filter(entity => dxfNumber(entity, 67) !== 1);
  yield* converter.convert(shown, [size, 0, 0, -size, 0, 0], {});
  const { layers: used, nodes } = converter.out.finish();
  yield;
  const order = new Map([...drawing.layers.keys()].map((name, i) => [`dxf:${name}`, i]));
  used.sort((a, b) => (order.get(a.key) ?? -1) - (order.get(b.key) ?? -1));
  const layers = withAreasBelow(used, converter.out.nodes);
  const skipped = [...converter.skipped].slice(0, MOST_TYPES_NAMED).join(', ');
  return {
    layers,
    nodes,
    unitPt: size,
    patterns: converter.hatches.patterns,
    warnings: [...converter.warnings, ...(skipped ? [`Unsupported entities were skipped: ${skipped}.`] : [])],
    bounds: yield* boundsOf(
      converter.out.view,
      layers.flatMap(({ ids }) => ids),
    ),
  };
}

/**
 * Sorts layers from bottom to top. CAD programs draw objects in any order across layers, so layers with
 * filled areas are put below those without, which they would otherwise hide. Within both groups, layers are
 * sorted by the average drawing order of their objects.
 */
function withAreasBelow(layers: readonly BuilderLayer[], nodes: ReadonlyMap<string, Node>): BuilderLayer[] {
  const drawnAt = new Map([...nodes.keys()].map((id, i) => [id, i]));
  const isArea = (id: string): boolean => {
    const { fill, children, type } = nodes.get(id)!;
    const isFilled = !!fill && fill.type !== 'pattern' && (type === 'path' || type === 'compound');
    return isFilled || !!children?.some(isArea);
  };
  const heightOf = ({ ids }: BuilderLayer) =>
    ids.some(isArea) ? ids.reduce((sum, id) => sum + drawnAt.get(id)!, 0) / ids.length : Number.MAX_VALUE;
  const heights = new Map(layers.map(layer => [layer, heightOf(layer)]));
  return layers.toSorted((a, b) => heights.get(a)! - heights.get(b)!);
}

/** Measures nodes in steps, since each text needs a layout for that. */
function* boundsOf(view: DocumentView, ids: readonly string[]): Generator<void, Rect | null> {
  let bounds: Rect | null = null;
  for (let i = 0; i < ids.length; i += MEASURED_A_STEP) {
    bounds = unionRect(bounds, idsBounds(view, ids.slice(i, i + MEASURED_A_STEP)));
    yield;
  }
  return bounds;
}

/** Returns the size of a drawing unit in points, as far as the file states it. */
function unitSize({ units, metric }: DxfDrawing): number {
  return DXF_INSUNITS[units].pt || (metric ? 72 / 25.4 : 72);
}
