import { createCompound, createPath } from '../../../core/document/create-node';
import type { StyleFields } from '../../../core/document/node';
import type { PatternPaint } from '../../../core/document/paint-types';
import { flattenSubpath, makeAnchor } from '../../../core/geometry/curves';
import {
  applyMatrix,
  IDENTITY_MATRIX,
  invertMatrix,
  matrixScaleFactor,
  multiplyMatrix,
} from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import {
  newPatternId,
  PATTERN_DEFAULTS,
  type PatternSwatch,
  patternPaint,
} from '../../../engines/paint/pattern-definitions';
import { DxfPathBuilder, type DxfPoint } from '../curves/path-builder';
import { readHatchBoundaries } from '../hatch/boundaries';
import { readHatchGradient } from '../hatch/gradient';
import { type HatchPattern, readHatchPattern } from '../hatch/pattern';
import { clipLineToPolygons, type HatchSegment, hatchSegments } from '../hatch/segments';
import { drawnFrames, hatchTile } from '../hatch/tile';
import { type DxfRecord, dxfNumber } from '../read/records';
import type { DxfContext, DxfEntityConverter } from './entity-converter';
import { outlineOf } from './path-nodes';

const FILLED_SOLID =
  'Some hatch patterns could not be repeated as pattern fills and were imported as solid fills.';
/** Maximum number of dashes for a hatch that is drawn line by line, and for all such hatches. */
const [MOST_DASHES, MOST_DASHES_OF_ALL] = [5000, 100_000];
/** Maximum deviation of a flattened hatch outline, in document points. */
const FLATNESS = 0.03;

/** The pattern for a hatch, with the rotation of its grid in degrees. */
interface HatchTilePattern {
  pattern: PatternSwatch;
  angle: number;
}

/** Converts the hatches of one drawing. Those with the same pattern and color share a tile. */
export class HatchConverter {
  readonly patterns: PatternSwatch[] = [];
  private readonly patternCache = new Map<string, HatchTilePattern | null>();
  private readonly converter: DxfEntityConverter;
  private dashes = 0;

  constructor(converter: DxfEntityConverter) {
    this.converter = converter;
  }

  /**
   * Fills the outlines of a hatch with a color or pattern. If no tile repeats the pattern, draws its lines
   * one by one.
   */
  hatch(entity: DxfRecord, matrix: Matrix, context: DxfContext): void {
    const { converter } = this;
    const { paths, next } = readHatchBoundaries(entity);
    const pattern = dxfNumber(entity, 70) === 1 ? null : readHatchPattern(entity, next);
    if (!pattern || !paths.length) {
      converter.emitPaths(paths, entity, matrix, context, { filled: true, paint: readHatchGradient(entity) });
      return;
    }
    const style = { ...converter.strokeStyle(entity, matrix, context), ...UNBROKEN };
    const paint = this.hatchPaint(pattern, matrix, style, paths[0].items[0].p);
    const lines = paint ? null : this.linesWithin(pattern, paths, matrix);
    if (lines) {
      converter.emitPaths(lines.map(lineOf), entity, matrix, context, { style, fillRule: 'nonzero' });
      return;
    }
    if (!paint) converter.warnings.add(FILLED_SOLID);
    converter.emitPaths(paths, entity, matrix, context, { filled: true, paint });
  }

  /**
   * Returns a pattern paint whose tile lies near a point of the drawing; null if no tile repeats the pattern.
   */
  private hatchPaint(
    { name, lines }: HatchPattern,
    matrix: Matrix,
    style: Partial<StyleFields>,
    near: DxfPoint,
  ): PatternPaint | null {
    // Tiles have the same size as on the page, which makes them easier to edit.
    const scale = matrixScaleFactor(matrix) || 1;
    const key = JSON.stringify([lines, style.stroke, style.strokeWidth, scale.toPrecision(9)]);
    let tile = this.patternCache.get(key);
    if (tile === undefined) {
      const made = this.converter.spend(100 * lines.length ** 2) ? hatchTile(lines) : null;
      tile = null;
      if (made?.segments.length) {
        const [width, height] = [made.w * scale, made.h * scale];
        const art = tileArt(made.segments, scale, style);
        const pattern = {
          ...PATTERN_DEFAULTS,
          id: newPatternId(),
          name: this.nameFor(name),
          width,
          height,
          art,
        };
        this.patterns.push(pattern);
        tile = { pattern, angle: made.angle };
      }
      this.patternCache.set(key, tile);
    }
    if (!tile) return null;
    const { width, height, id } = tile.pattern;
    const turn = (tile.angle * Math.PI) / 180;
    const [cos, sin] = [Math.cos(turn) / scale, Math.sin(turn) / scale];
    const grid = multiplyMatrix(matrix, [cos, sin, -sin, cos, 0, 0]);
    // Far from the origin, as on maps, a grid that starts there would be imprecise.
    const place = applyMatrix(matrix, near[0], near[1]);
    const { x, y } = applyMatrix(invertMatrix(grid), place.x, place.y);
    const steps = [Math.floor(x / width) * width, Math.floor(y / height) * height] as const;
    return patternPaint(id, multiplyMatrix(grid, [1, 0, 0, 1, ...steps]));
  }

  private nameFor(name: string): string {
    const number = this.patterns.length + 1;
    if (!name || name.toUpperCase() === 'SOLID') return `Hatch ${number}`;
    return this.patterns.some(pattern => pattern.name === name) ? `${name} ${number}` : name;
  }

  /** Returns the dashes of a pattern inside the outlines; null if there are too many. */
  private linesWithin(
    { lines }: HatchPattern,
    paths: readonly DxfPathBuilder[],
    matrix: Matrix,
  ): HatchSegment[] | null {
    const flatness = FLATNESS / (matrixScaleFactor(matrix) || 1);
    const polygons = paths
      .map(path => flattenSubpath(outlineOf(path, IDENTITY_MATRIX as Matrix).anchors, true, flatness))
      .map(points => points.map(({ x, y }): DxfPoint => [x, y]))
      .filter(({ length }) => length > 2);
    const corners = polygons.flat();
    if (!corners.length) return null;
    const within = (origin: DxfPoint, direction: DxfPoint) =>
      this.converter.spend(corners.length) ? clipLineToPolygons(origin, direction, polygons) : [];
    const most = Math.min(MOST_DASHES, MOST_DASHES_OF_ALL - this.dashes);
    const dashes = hatchSegments(drawnFrames(lines), corners, within, most);
    this.dashes += dashes?.length ?? 0;
    return dashes?.length ? dashes : null;
  }
}

const UNBROKEN = { dash: [], strokeCap: 'butt', strokeJoin: 'miter' } satisfies Partial<StyleFields>;

const lineOf = ([x0, y0, x1, y1]: HatchSegment) => new DxfPathBuilder(x0, y0).line(x1, y1);

function tileArt(
  segments: readonly HatchSegment[],
  scale: number,
  style: Partial<StyleFields>,
): PatternSwatch['art'] {
  const hasDots = segments.some(([x0, y0, x1, y1]) => x0 === x1 && y0 === y1);
  const lines = segments.map(([x0, y0, x1, y1]) =>
    createPath([makeAnchor(x0 * scale, y0 * scale), makeAnchor(x1 * scale, y1 * scale)], false, {
      fill: null,
      stroke: null,
    }),
  );
  const whole = createCompound(
    lines.map(({ id }) => id),
    { ...style, strokeCap: hasDots ? 'round' : 'butt' },
  );
  return { roots: [whole.id], nodes: [whole, ...lines.map(line => ({ ...line, parent: whole.id }))] };
}
