import { type Codestream, type CodingStyle, type ComponentStyle, JpxError, type Tile } from './codestream';

/** A rectangle. `right` and `bottom` are exclusive. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Data of a code block that are decoded together. */
export interface Piece {
  chunks: { start: number; end: number }[];
  passes: number;
  isClosed: boolean;
}

export interface CodeBlock extends Box {
  isIncluded: boolean;
  /** The number of empty bit planes, counted from the highest one. */
  emptyPlanes: number;
  lengthBits: number;
  passes: number;
  pieces: Piece[];
}

/** The code blocks of a band in a precinct. */
export interface PrecinctBand {
  band: Band;
  blocks: CodeBlock[];
  inclusion: JpxTagTree;
  emptyPlanes: JpxTagTree;
}

export interface Band extends Box {
  /** 0 is smooth horizontally, 1 only vertically, and 2 in neither direction. */
  kind: 0 | 1 | 2;
  /** Where it starts in the plane of the component. */
  x: number;
  y: number;
  /** The number of bit planes of the largest coefficients. */
  planes: number;
  /** The value by which coefficients are multiplied; 0 if they are integers. */
  step: number;
}

export interface Resolution extends Box {
  /** The exponents of the size of precincts, and their number in each direction. */
  ppx: number;
  ppy: number;
  across: number;
  down: number;
  precincts: PrecinctBand[][];
}

export interface TileComponent extends Box {
  style: ComponentStyle;
  shift: number;
  dx: number;
  dy: number;
  resolutions: Resolution[];
}

export interface TileLayout extends Box {
  style: CodingStyle;
  components: TileComponent[];
}

/** The maximum number of code blocks in a picture. Files with more are damaged. */
export const MOST_BLOCKS = 2 ** 21;

/**
 * Computes the position of everything in a tile. Returns null if the tile is outside the picture. All tiles
 * share `room`, the number of code blocks that are still allowed.
 */
export function layOutTile(
  { size, header }: Codestream,
  tile: Tile,
  room: { blocks: number },
): TileLayout | null {
  const across = Math.ceil((size.right - size.tileLeft) / size.tileWidth);
  const p = tile.index % across;
  const q = Math.floor(tile.index / across);
  const box = {
    left: Math.max(size.tileLeft + p * size.tileWidth, size.left),
    top: Math.max(size.tileTop + q * size.tileHeight, size.top),
    right: Math.min(size.tileLeft + (p + 1) * size.tileWidth, size.right),
    bottom: Math.min(size.tileTop + (q + 1) * size.tileHeight, size.bottom),
  };
  if (!(box.right > box.left && box.bottom > box.top)) return null;
  const style = tile.cod ?? header.cod;
  const components = size.components.map((component, c) => {
    const own = tile.coc.get(c) ?? (tile.cod ? undefined : header.coc.get(c)) ?? style;
    const quantization =
      tile.qcc.get(c) ?? (tile.qcd ? undefined : header.qcc.get(c)) ?? tile.qcd ?? header.qcd;
    const { dx, dy } = component;
    const area = {
      left: Math.ceil(box.left / dx),
      top: Math.ceil(box.top / dy),
      right: Math.ceil(box.right / dx),
      bottom: Math.ceil(box.bottom / dy),
    };
    const shift = tile.rgn.get(c) ?? header.rgn.get(c) ?? 0;
    const stepOf = (resolution: number, kind: 0 | 1 | 2) => {
      const { guard, style: manner, steps } = quantization;
      const index = resolution ? 3 * (resolution - 1) + [2, 1, 3][kind] : 0;
      const { exponent, mantissa } = steps[manner === 1 ? 0 : Math.min(index, steps.length - 1)] ?? NO_STEP;
      const derived = manner === 1 && resolution ? exponent + 1 - resolution : exponent;
      const gain = !resolution ? 0 : kind === 2 ? 2 : 1;
      const step = manner ? 2 ** (component.bits + gain - derived) * (1 + mantissa / 2048) : 1;
      return { planes: guard + derived - 1, step: own.isReversible ? 0 : step };
    };
    const resolutions = layOutResolutions(area, own, stepOf, room);
    return { ...area, style: own, shift, dx, dy, resolutions };
  });
  return { ...box, style, components };
}

const NO_STEP = { exponent: 0, mantissa: 0 };

type StepOf = (resolution: number, kind: 0 | 1 | 2) => Pick<Band, 'planes' | 'step'>;

function layOutResolutions(
  area: Box,
  { levels, precincts, xcb, ycb }: ComponentStyle,
  stepOf: StepOf,
  room: { blocks: number },
): Resolution[] {
  const resolutions: Resolution[] = [];
  for (let r = 0; r <= levels; r++) {
    const box = shrink(area, levels - r);
    const [ppx, ppy] = precincts[r];
    const { across, down, cells } = cellsOf(box, ppx, ppy, room);
    const bands = layOutBands(area, levels, r, stepOf);
    // Except in the lowest resolution, bands are half as large as their resolution.
    const [ex, ey] = r ? [ppx - 1, ppy - 1] : [ppx, ppy];
    if (cells.length && Math.min(ex, ey) < 0) throw new JpxError('Impossible precincts');
    const found = cells.map(cell =>
      bands.map(band => divide(band, partIn(band, cell, ex, ey), Math.min(xcb, ex), Math.min(ycb, ey), room)),
    );
    resolutions.push({ ...box, ppx, ppy, across, down, precincts: found });
  }
  return resolutions;
}

/** The column and row of a cell in a grid. */
type Cell = readonly [column: number, row: number];

/**
 * Returns the cells that a box meets, row by row, in a grid whose cells have sides of 2 ** `ex` and 2 ** `ey`.
 * Throws if there is no room for them.
 */
function cellsOf(
  box: Box,
  ex: number,
  ey: number,
  room: { blocks: number },
): { across: number; down: number; cells: Cell[] } {
  const isEmpty = box.right <= box.left || box.bottom <= box.top;
  const column = Math.floor(box.left / 2 ** ex);
  const row = Math.floor(box.top / 2 ** ey);
  const across = isEmpty ? 0 : Math.ceil(box.right / 2 ** ex) - column;
  const down = isEmpty ? 0 : Math.ceil(box.bottom / 2 ** ey) - row;
  if ((room.blocks -= across * down) < 0) throw new JpxError('Too many code blocks');
  const cells = Array.from({ length: across * down }, (_, i): Cell => {
    return [column + (i % across), row + Math.floor(i / across)];
  });
  return { across, down, cells };
}

/** Returns the part of a box inside a cell. */
const partIn = (box: Box, [column, row]: Cell, ex: number, ey: number): Box => ({
  left: Math.max(box.left, column * 2 ** ex),
  top: Math.max(box.top, row * 2 ** ey),
  right: Math.min(box.right, (column + 1) * 2 ** ex),
  bottom: Math.min(box.bottom, (row + 1) * 2 ** ey),
});

const shrink = (box: Box, levels: number): Box => ({
  left: Math.ceil(box.left / 2 ** levels),
  top: Math.ceil(box.top / 2 ** levels),
  right: Math.ceil(box.right / 2 ** levels),
  bottom: Math.ceil(box.bottom / 2 ** levels),
});

function layOutBands(area: Box, levels: number, r: number, stepOf: StepOf): Band[] {
  if (!r) return [{ ...shrink(area, levels), kind: 0, x: 0, y: 0, ...stepOf(0, 0) }];
  const level = levels - r + 1;
  const lower = shrink(area, level);
  const [x, y] = [lower.right - lower.left, lower.bottom - lower.top];
  const band = (right: 0 | 1, below: 0 | 1, kind: 0 | 1 | 2): Band => {
    const place = (value: number, isOdd: number) => Math.ceil(value / 2 ** level - isOdd / 2);
    return {
      left: place(area.left, right),
      top: place(area.top, below),
      right: place(area.right, right),
      bottom: place(area.bottom, below),
      kind,
      x: right * x,
      y: below * y,
      ...stepOf(r, kind),
    };
  };
  return [band(1, 0, 1), band(0, 1, 0), band(1, 1, 2)];
}

/** Returns the code blocks of a band in a precinct. */
function divide(band: Band, part: Box, xcb: number, ycb: number, room: { blocks: number }): PrecinctBand {
  const { across, down, cells } = cellsOf(part, xcb, ycb, room);
  const blocks = cells.map(
    (cell): CodeBlock => ({
      ...partIn(part, cell, xcb, ycb),
      isIncluded: false,
      emptyPlanes: 0,
      lengthBits: 3,
      passes: 0,
      pieces: [],
    }),
  );
  return { band, blocks, inclusion: new JpxTagTree(across, down), emptyPlanes: new JpxTagTree(across, down) };
}

/**
 * A grid of numbers that are encoded bit by bit: first the minimum of large areas, then that of each place.
 */
class JpxTagTree {
  private readonly levels: { across: number; least: Int32Array; isKnown: Uint8Array }[] = [];

  constructor(across: number, down: number) {
    for (let [w, h] = [across, down]; w * h > 0; [w, h] = [Math.ceil(w / 2), Math.ceil(h / 2)]) {
      this.levels.push({ across: w, least: new Int32Array(w * h), isKnown: new Uint8Array(w * h) });
      if (w * h === 1) break;
    }
  }

  /** Returns the number at an index if it is below the limit, otherwise the limit. */
  read(index: number, limit: number, bit: () => number): number {
    const x = index % this.levels[0].across;
    const y = Math.floor(index / this.levels[0].across);
    let least = 0;
    for (let k = this.levels.length - 1; k >= 0; k--) {
      const level = this.levels[k];
      const at = (y >> k) * level.across + (x >> k);
      least = Math.max(least, level.least[at]);
      while (!level.isKnown[at] && least < limit) {
        if (bit()) level.isKnown[at] = 1;
        else least++;
      }
      level.least[at] = least;
    }
    return Math.min(least, limit);
  }
}
