import { runAtOnce } from '../../../base/time-slices';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { unionRect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { IDENTITY_MATRIX } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import type { PatternSwatch } from '../../../engines/paint/pattern-definitions';
import type { BuilderLayer } from '../../import-tree/import-tree-builder';
import type { DxfDrawing } from '../read/parse-dxf';
import { DXF_INSUNITS } from '../units';
import { DxfEntityConverter, type UsedLayer } from './entity-converter';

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
  yield* converter.convert(drawing.entities, [size, 0, 0, -size, 0, 0], {});
  const { layers, nodes } = yield* converter.out.finishInSteps();
  const order = new Map([...drawing.layers.keys()].map((name, i) => [`dxf:${name}`, i]));
  layers.sort((a, b) => (order.get(a.key) ?? -1) - (order.get(b.key) ?? -1));
  const heights = new Map([...converter.layers.values()].map(layer => [layer.target, heightOf(layer)]));
  layers.sort((a, b) => heights.get(a)! - heights.get(b)!);
  const bounds = yield* boundsOf(
    converter.out.view,
    layers.flatMap(({ ids }) => ids),
  );
  // Only after measuring, since hidden dimensions and blocks must not enlarge the page.
  for (const node of nodes.values()) if (converter.hiddenWithGroup.has(node.id)) node.hidden = false;
  const skipped = [...converter.skipped].slice(0, MOST_TYPES_NAMED).join(', ');
  return {
    layers,
    nodes,
    unitPt: size,
    patterns: converter.hatches.patterns,
    warnings: [...converter.warnings, ...(skipped ? [`Unsupported entities were skipped: ${skipped}.`] : [])],
    bounds,
  };
}

/**
 * Returns a number by which layers are sorted from bottom to top. CAD programs draw objects in any order across
 * layers, so layers with filled areas are put below those without, which they would otherwise hide. Among
 * themselves, they are sorted by the average drawing order of their objects.
 */
function heightOf({ hasAreas, drawnAt, count }: UsedLayer): number {
  return hasAreas ? drawnAt / count : Number.MAX_VALUE;
}

/**
 * Measures nodes in steps, since each text needs a layout for that. Naming a space keeps their bounds out of the
 * cache: they are moved afterwards.
 */
function* boundsOf(view: DocumentView, ids: readonly string[]): Generator<void, Rect | null> {
  let bounds: Rect | null = null;
  for (let i = 0; i < ids.length; i += MEASURED_A_STEP) {
    for (const id of ids.slice(i, i + MEASURED_A_STEP))
      bounds = unionRect(bounds, sharedBounds(view, view.get(id), 'geometric', IDENTITY_MATRIX));
    yield;
  }
  return bounds;
}

/** Returns the size of a drawing unit in points, as far as the file states it. */
function unitSize({ units, metric }: DxfDrawing): number {
  return DXF_INSUNITS[units].pt || (metric ? 72 / 25.4 : 72);
}
