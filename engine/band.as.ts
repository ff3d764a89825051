import { Floats } from './growable.as';
import { FILLED, addLine, addShape } from './segments.as';

/**
 * The combined shape of a stroke's parts. All parts have the same orientation, so the shape covers everything
 * that any part covers. The lines across the stroke, where two parts meet, cancel out.
 */

/** The maximum number of parts in a shape. In larger ones, scribbles would cross themselves too often. */
const MOST_PARTS = 1000;
/** The maximum number of lines between two that cancel out. */
const MOST_BETWEEN = 8;

/** The shape to which the parts add their borders. */
export let band: i32 = -1;
let parts: i32 = 0;
/** Four coordinates per line. */
const lines = new Floats(256);

/** The last tip: its apex, its end, and on which side of the path it lies. */
let tipX: f64 = 0;
let tipY: f64 = 0;
let tipEndX: f64 = 0;
let tipEndY: f64 = 0;
let tipIsLeft: bool = false;
let hasTip: bool = false;

/**
 * Adds the lines of a tip at a tight bend. If a path bends more tightly than the pen, the pen's inner end
 * runs backward there, and the area that it passes beyond the center of the bend is counted once too little.
 * So the tip between that center and the pen's end is added twice, with the normal orientation. The caller
 * must add the tip's curve in the opposite direction from usual.
 */
export function addTip(x: f64, y: f64, fromX: f64, fromY: f64, toX: f64, toY: f64, isLeft: bool): void {
  // Successive tips share a line, on which both of their apexes lie.
  if (hasTip && isLeft == tipIsLeft && fromX == tipEndX && fromY == tipEndY) addTwice(x, y, tipX, tipY);
  else {
    endTip();
    tipIsLeft = isLeft;
    addTwice(x, y, fromX, fromY);
  }
  hasTip = true;
  tipX = x;
  tipY = y;
  tipEndX = toX;
  tipEndY = toY;
}

function endTip(): void {
  if (hasTip) addTwice(tipEndX, tipEndY, tipX, tipY);
  hasTip = false;
}

function addTwice(x0: f64, y0: f64, x3: f64, y3: f64): void {
  for (let i = 0; i < 2; i++) {
    if (tipIsLeft) addLine(band, x0, y0, x3, y3);
    else addLine(band, x3, y3, x0, y0);
  }
}

export function startBand(): void {
  band = addShape(FILLED, -1);
  parts = 0;
  lines.n = 0;
}

/** Call before each part. A long stroke continues in another shape. */
export function startPart(): void {
  if (parts++ < MOST_PARTS) return;
  endBand();
  startBand();
  parts = 1;
}

/** Adds a line across the stroke, or removes the one in the opposite direction if it exists. */
export function addAcross(x0: f64, y0: f64, x3: f64, y3: f64): void {
  const l = lines.a;
  const n = lines.n;
  for (let i = n - 4; i >= 0; i -= 4) {
    // Skips the middle of the list: besides the last lines, only the first ones can match, at the end of a
    // closed path.
    if (i < n - MOST_BETWEEN * 4 && i >= MOST_BETWEEN * 4) i = MOST_BETWEEN * 4 - 4;
    if (unchecked(l[i]) != x3 || unchecked(l[i + 1]) != y3) continue;
    if (unchecked(l[i + 2]) != x0 || unchecked(l[i + 3]) != y0) continue;
    if (i == n - 4) lines.n = i;
    else {
      // A line without length has no effect.
      unchecked((l[i] = x0));
      unchecked((l[i + 1] = y0));
    }
    return;
  }
  lines.push(x0);
  lines.push(y0);
  lines.push(x3);
  lines.push(y3);
}

export function endBand(): void {
  endTip();
  const l = lines.a;
  for (let i = 0; i < lines.n; i += 4) addLine(band, l[i], l[i + 1], l[i + 2], l[i + 3]);
}
