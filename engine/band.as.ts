import { Floats } from './growable.as';
import { FILLED, addLine, addShape } from './segments.as';

/**
 * The shape that the parts of a stroke make together. Each part is bordered the same way round, so that the shape
 * covers whatever one of them covers, and the lines across the stroke, along which two parts meet, cancel out.
 */

/** The parts of one shape: with more of them, a scribble would cross itself too often to be solved at once. */
const MOST_PARTS = 1000;
/** How many lines may lie between two that cancel out. */
const MOST_BETWEEN = 8;

/** The shape to which the parts add their borders. */
export let band: i32 = -1;
let parts: i32 = 0;
/** Four numbers a line. */
const lines = new Floats(256);

/** The last tip: its apex, its end, and on which side of the path it lies. */
let tipX: f64 = 0;
let tipY: f64 = 0;
let tipEndX: f64 = 0;
let tipEndY: f64 = 0;
let tipIsLeft: bool = false;
let hasTip: bool = false;

/**
 * Where a path bends more tightly than the pen, the ends of the pen run backwards on the inner side, and what they pass
 * beyond the middle of the bend counts once too little. So the tip between that middle and the ends of the pen is
 * bordered twice the right way round. Its curve has to be added the other way round than usual; this adds the lines.
 */
export function addTip(x: f64, y: f64, fromX: f64, fromY: f64, toX: f64, toY: f64, isLeft: bool): void {
  // Tips that follow each other have one line in common, on which both of their apexes lie.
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

/** To be called before each part; a long stroke goes on in another shape. */
export function startPart(): void {
  if (parts++ < MOST_PARTS) return;
  endBand();
  startBand();
  parts = 1;
}

/** Adds a line across the stroke, or takes away the one that runs back along it. */
export function addAcross(x0: f64, y0: f64, x3: f64, y3: f64): void {
  const l = lines.a;
  const n = lines.n;
  for (let i = n - 4; i >= 0; i -= 4) {
    // A closed path ends where it began.
    if (i < n - MOST_BETWEEN * 4 && i >= MOST_BETWEEN * 4) i = MOST_BETWEEN * 4 - 4;
    if (unchecked(l[i]) != x3 || unchecked(l[i + 1]) != y3) continue;
    if (unchecked(l[i + 2]) != x0 || unchecked(l[i + 3]) != y0) continue;
    if (i == n - 4) lines.n = i;
    else {
      // Without any length it comes to nothing.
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
