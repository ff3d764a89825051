/*
 * Lays one side artwork repeatedly along every outline and bends each copy to the path, leaving
 * room for separate corner and end artwork. The path is first divided into slots, which are plain
 * distances along it, and only then is artwork mapped into them. All slots of an outline share one
 * layout holding the path, widths, colors and scale. Side tiles come first in the result, so end
 * and corner tiles are painted over them.
 */
import { clamp } from '../../base/numbers';
import { seededRandom } from '../../base/random';
import { transformAnchors } from '../../core/geometry/curves';
import type { Matrix } from '../../core/geometry/types';
import { type Bend, mapAnchorsThrough } from './bend-anchors';
import { type BesidePath, besidePath } from './beside-path';
import type { BrushArt, PatternBrush, StyledItem } from './brush';
import { type ArtColors, anchorCount, isPlainArt, joinCopies, mapBrushArt } from './brush-art';
import { asBrushArt } from './brush-types';
import { evalVariation, strokeInput } from './brush-values';
import { strokeKeyColor } from './colorize';
import type { BrushStrokeOptions, GenerateStroke } from './generate-stroke';
import type { Spine, SpineCorner } from './spine';
import { strokeSpines, strokeWeight } from './stroke-attributes';
import { profileStops } from './variable-width';
import { type WidthEvaluator, widthProfileAt, widthProfileMaxFactor } from './width-profile';

/** A corner of the path that interrupts the side tiles. */
interface TiledCorner {
  corner: SpineCorner;
  /**
   * Null if the corner has no artwork. It still interrupts the side tiles, but nothing is drawn
   * there.
   */
  tile: BrushArt | null;
  /** The length of the path on each side that belongs to the corner. */
  reach: number;
}

/** The start and end of a tile along the path. */
type Slot = readonly [from: number, to: number];

/**
 * How far side tiles extend beneath corner and end tiles, as a share of their thickness. Prevents light lines
 * between adjacent edges.
 */
const LAP = 0.01;

/** The maximum number of side tiles along an outline. */
const MOST_TILES = 4000;

/** Repeats tiles along each outline, with separate ones for corners and ends. */
export const patternBrushStroke: GenerateStroke<PatternBrush> = (subpaths, attributes, brush, options) => {
  const side = asBrushArt(brush.tiles.side);
  // Without a side tile nothing is drawn, even if there are corner or end tiles.
  if (!side) return [];
  const draw = seededRandom(options.seed ?? 1)();
  const input = strokeInput(brush, options.pressure)(0.5, draw);
  // One scale applies to the whole stroke, evaluated once with the input at the middle of the
  // path. It is at least 1 % of the stroke weight.
  const scale = (Math.max(1, evalVariation(brush.scale, input)) / 100) * strokeWeight(attributes);
  const colors = { colorize: brush.colorize, strokeColor: strokeKeyColor(attributes.stroke) };
  const { widthProfile } = attributes;
  return strokeSpines(subpaths).flatMap(({ spine }) => {
    const tiling = tilePath(spine, brush, side, scale, options.drawn ? LAP : 0);
    const thickness = side.bounds.h * scale * widthProfileMaxFactor(widthProfile);
    // Corners without a tile of their own are left to the side tiles, which bend around them. The
    // comparison by identity works because `tilePath` keeps the corner objects of the spine.
    const smooth = spine.corners.filter(corner => !tiling.corners.some(tiled => tiled.corner === corner));
    const layout: TileLayout = {
      path: besidePath(spine, thickness / 2, smooth),
      widthsAt: widthProfileAt(widthProfile),
      stops: profileStops(widthProfile, spine.length),
      tolerance: clamp(thickness / 500, 0.002, 0.02),
      scale,
      colors,
      brush,
      options,
    };
    options.claim?.(tiling.sides.length * anchorCount(side));
    const sides = tiling.sides.map(slot => bentTile(side, slot, layout));
    // Tiles with a fixed size can overlap, so they aren't joined.
    const joined = options.drawn && brush.fit !== 'approximate' && isPlainArt(side);
    return [
      ...(joined ? joinCopies(sides) : sides.flat()),
      ...tiling.ends.flatMap(([tile, slot]) => bentTile(tile, slot, layout)),
      ...tiling.corners.flatMap(corner => cornerTile(corner, layout)),
    ];
  });
};

interface Tiling {
  sides: Slot[];
  ends: [tile: BrushArt, slot: Slot][];
  corners: TiledCorner[];
}

function tilePath(spine: Spine, brush: PatternBrush, side: BrushArt, scale: number, lap: number): Tiling {
  const { length, closed } = spine;
  const { tiles, flipAlong, flipAcross } = brush;
  const corners = spine.corners.flatMap((corner): TiledCorner[] => {
    // Flipping across swaps the two sides of the path, so a corner that would get the outer tile
    // gets the inner one, and vice versa.
    const field = corner.turn > 0 === !!flipAcross ? tiles.inner : tiles.outer;
    if (field === 'auto') return [];
    const tile = asBrushArt(field);
    // The reach depends on the thickness of the side tile, not on the size of the corner tile.
    return [{ corner, tile, reach: tile ? (side.bounds.h * scale) / 2 : 0 }];
  });
  const [first, last] = (flipAlong ? [tiles.end, tiles.start] : [tiles.start, tiles.end]).map(tile =>
    closed ? null : asBrushArt(tile),
  );
  const [firstLength, lastLength] = [first, last].map(tile => (tile ? tile.bounds.w * scale : 0));
  const stops = corners.map(({ corner, reach }) => ({ s: corner.s, reach }));
  if (!closed) stops.splice(0, 0, { s: 0, reach: firstLength });
  // Side tiles fill the room between neighboring stops. On a closed path the first corner is
  // repeated one length later: with corners at 30 and 70 on a length of 100, the stops are 30, 70
  // and 130, so slots can lie beyond the length.
  stops.push(
    closed
      ? { s: (stops[0]?.s ?? 0) + length, reach: stops[0]?.reach ?? 0 }
      : { s: length, reach: lastLength },
  );
  if (closed && !corners.length) stops.unshift({ s: 0, reach: 0 });
  const sides: Slot[] = [];
  // Without a reach there is no tile to hide the lap, so the result never goes below 0.
  const besides = (reach: number) => Math.max(0, reach - lap * side.bounds.h * scale);
  for (let i = 1; i < stops.length; i++) {
    const [from, to] = [stops[i - 1].s + besides(stops[i - 1].reach), stops[i].s - besides(stops[i].reach)];
    // The maximum is shared by all parts of the outline. `sideSlots` returns nothing if the tiles
    // are used up or if corner and end tiles leave no room.
    sides.push(...sideSlots(from, to, side.bounds.w * scale, brush, MOST_TILES - sides.length));
  }
  const ends: Tiling['ends'] = [];
  if (first) ends.push([first, [0, firstLength]]);
  if (last) ends.push([last, [length - lastLength, length]]);
  return { sides, ends, corners };
}

/** Distributes tiles along a part of the path. Artwork without length can't be repeated. */
function sideSlots(
  from: number,
  to: number,
  width: number,
  { spacing, fit }: PatternBrush,
  most: number,
): Slot[] {
  const room = to - from;
  const gap = (width * Math.max(0, spacing)) / 100;
  const pitch = width + gap;
  if (room <= 1e-6 || pitch < 1e-6 || most < 1) return [];
  // The last tile needs no gap after it, so one gap is added to the room. With a room of 110, a
  // width of 20 and a spacing of 25 %, this is (110 + 5) / 25 = 4.6, which gives 4 tiles for
  // `space` and 5 otherwise.
  const fitting = (room + gap) / pitch;
  const count = Math.min(
    most,
    Math.max(1, fit === 'space' ? Math.floor(fitting + 1e-9) : Math.round(fitting)),
  );
  const slot = room / count;
  // In the same example, `space` centers tiles of 20 in slots of 27.5, and `approximate` centers
  // them in slots of 22. Otherwise tile and gap shrink together, to 17.6 and 4.4.
  let tile = width;
  if (fit === 'space') tile = Math.min(width, slot);
  else if (fit !== 'approximate') tile = (slot * width) / pitch;
  return Array.from({ length: count }, (_, i): Slot => {
    const start = from + i * slot + (slot - tile) / 2;
    return [start, start + tile];
  });
}

interface TileLayout {
  path: BesidePath;
  widthsAt: WidthEvaluator;
  /** Positions where the width can change abruptly. */
  stops: readonly number[];
  tolerance: number;
  scale: number;
  colors: ArtColors;
  brush: PatternBrush;
  options: BrushStrokeOptions;
}

function bentTile(tile: BrushArt, [from, to]: Slot, layout: TileLayout): StyledItem[] {
  const { path, widthsAt, stops, tolerance, scale, colors, brush } = layout;
  const { x: left, y: top, w, h } = tile.bounds;
  const width = Math.max(w, 1e-6);
  const along = (x: number) => {
    const u = (x - left) / width;
    return from + (brush.flipAlong ? 1 - u : u) * (to - from);
  };
  // Only called for positions strictly between `from` and `to`, so an empty slot never causes a
  // division by zero.
  const inverse = (s: number) => {
    const u = (s - from) / (to - from);
    return left + (brush.flipAlong ? 1 - u : u) * width;
  };
  // Slots of a closed path can continue past its end, where the same breaks and stops occur again
  // one length later.
  const places = [...path.breaks, ...stops].flatMap(s => [s, s + path.length]);
  const bend: Bend = {
    place(x, y) {
      const s = along(x);
      const height = (top + h / 2 - y) * (brush.flipAcross ? -1 : 1);
      // Wraps the position into the path, since `%` keeps the sign of negative numbers. On a
      // closed path with a length of 100, 130 becomes 0.3 and -3 becomes 0.97.
      const { l, r } = widthsAt((((s % path.length) + path.length) % path.length) / path.length);
      return path.place(s, path.withoutFold(s, height * scale * (height >= 0 ? l : r)));
    },
    turned: x => path.turned(along(x)),
    breaks: places.filter(s => s > from && s < to).map(inverse),
    tolerance,
  };
  return mapBrushArt(tile, (anchors, closed) => mapAnchorsThrough(anchors, closed, bend), colors, scale);
}

/** Corner tiles aren't bent, but rotated to the middle of both directions. */
function cornerTile({ corner, tile }: TiledCorner, { scale, colors, brush }: TileLayout): StyledItem[] {
  if (!tile) return [];
  const { x, y, turn, tin } = corner;
  // A tile is drawn for a right angle, so a turn of 90° along the x axis leaves it unrotated (45°
  // - 45°), while a turn of 60° rotates it by -15°.
  const angle = Math.atan2(tin.y, tin.x) + turn / 2 - (Math.sign(turn) * Math.PI) / 4;
  const [cos, sin] = [Math.cos(angle) * scale, Math.sin(angle) * scale];
  const [along, across] = [brush.flipAlong ? -1 : 1, brush.flipAcross ? -1 : 1];
  const [cx, cy] = [tile.bounds.x + tile.bounds.w / 2, tile.bounds.y + tile.bounds.h / 2];
  const [a, b, c, d] = [cos * along, sin * along, -sin * across, cos * across];
  // Moves the center of the tile onto the corner. Variable widths don't affect corner tiles.
  const matrix: Matrix = [a, b, c, d, x - a * cx - c * cy, y - b * cx - d * cy];
  return mapBrushArt(tile, anchors => transformAnchors(anchors, matrix), colors, scale);
}
