import { withBleed } from '../../bounds/bleed';
import { rectsIntersect } from '../../bounds/rects';
import type { Editor } from '../../editor/editor';
import type { View } from '../../editor/view';
import type { Point, Rect } from '../../geometry/types';
import type { ThemeColors } from '../canvas-hooks';

declare module '../../document/node' {
  interface Guide {
    selected?: boolean;
  }
}

/** The font of the interface, with the name from the page's style sheet. Put a size in front of it. */
export const CANVAS_FONT = '"Tessary Interface", Inter, system-ui, sans-serif';
const LABEL_HEIGHT = 16;
const LABEL_GAP = 6;
const MOST_LABELS = 500;
/**
 * Artboards lower than this on screen, in pixels, would be covered too much by the label of the artboard
 * below.
 */
const SMALL = 160;

/** Draws the ruler guides across the view. */
export function drawGuides(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void {
  const { view, doc, viewOptions } = editor;
  const guides = doc.root.guides ?? [];
  if (!viewOptions.guides || !guides.length) return;
  const seen = view.visibleRect(2);
  context.save();
  context.lineWidth = 1;
  context.setLineDash(colors.guideDots ? [1, 3] : []);
  for (const { axis, pos, selected } of guides) {
    const upright = axis === 'x';
    const start = upright ? view.toScreen(pos, seen.y) : view.toScreen(seen.x, pos);
    const end = upright ? view.toScreen(pos, seen.y + seen.h) : view.toScreen(seen.x + seen.w, pos);
    context.strokeStyle = selected ? colors.selection : colors.guide;
    context.beginPath();
    context.moveTo(start.x, start.y);
    context.lineTo(end.x, end.y);
    context.stroke();
  }
  context.restore();
}

/**
 * Draws number and name above each visible artboard and its bleed, shortened to the available space. Leaves
 * out labels that would cover much of a small artboard.
 */
export function drawArtboardLabels(
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  const { view, doc, viewOptions, prefs } = editor;
  if (!viewOptions.artboards || view.rotation || !prefs.get('showArtboardNames')) return;
  const corners = doc.artboards.map(board => view.toScreen(board.x, (withBleed(doc.root, board) ?? board).y));
  const seen = corners.filter(({ x, y }) => x <= view.width && y >= 0 && y <= view.height + 20);
  const small = doc.artboards.filter(({ h }) => h * view.zoom < SMALL).map(board => boxOnScreen(view, board));
  doc.artboards.forEach((artboard, i) => {
    if (!seen.includes(corners[i])) return;
    const [x, y] = [Math.round(corners[i].x), Math.round(corners[i].y - 19)];
    if (small.some(box => rectsIntersect(box, { x, y: y + 4, w: LABEL_HEIGHT, h: LABEL_HEIGHT - 4 }))) return;
    const weight = i === editor.activeArtboard ? 600 : 400;
    const label = labelWithin(roomForLabel(corners[i], seen), i + 1, artboard.name, text =>
      artboardLabelImage(text, weight, colors.artboardLabel, view.dpr),
    );
    if (!label) return;
    const { image, width } = label;
    context.drawImage(image, 0, 0, width * view.dpr, image.height, x, y, width, LABEL_HEIGHT);
  });
}

function boxOnScreen(view: View, { x, y, w, h }: Rect): Rect {
  return { ...view.toScreen(x, y), w: w * view.zoom, h: h * view.zoom };
}

/** Returns the label that fits the space: number and name, their beginning, or the number alone. */
function labelWithin(room: number, number: number, name: string, labelOf: (text: string) => Label) {
  const short = String(number).padStart(2, '0');
  const text = `${short} - ${name}`;
  const whole = labelOf(text);
  if (whole.width <= room) return whole;
  const kept = Math.floor((text.length * room) / whole.width) - 2;
  const begun = kept > short.length + 5 ? labelOf(`${text.slice(0, kept).trimEnd()}…`) : null;
  return [begun, labelOf(short)].find(label => label && label.width <= room);
}

/** Returns the space in pixels up to the label of the next artboard. */
function roomForLabel({ x, y }: Point, corners: readonly Point[]): number {
  let next = Number.POSITIVE_INFINITY;
  for (const other of corners)
    if (other.x > x && other.x < next && Math.abs(other.y - y) < LABEL_HEIGHT) next = other.x;
  return next - x - LABEL_GAP;
}

/** Draws the lines and measurements that show how a dragged object aligns. */
export function drawAlignmentGuides(
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  const guides = editor.alignmentGuides;
  if (!guides) return;
  const { view } = editor;
  context.strokeStyle = colors.alignment;
  context.lineWidth = 1;
  context.setLineDash([]);
  context.beginPath();
  for (const { x1, y1, x2, y2 } of guides.lines) {
    const start = view.toScreen(x1, y1);
    const end = view.toScreen(x2, y2);
    context.moveTo(start.x, start.y);
    context.lineTo(end.x, end.y);
  }
  context.stroke();
  if (!editor.prefs.get('alignmentGuideLabels')) return;
  context.font = `10px ${CANVAS_FONT}`;
  context.textBaseline = 'alphabetic';
  for (const { x, y, text } of guides.labels) {
    const at = view.toScreen(x, y);
    context.fillStyle = colors.alignment;
    context.fillRect(at.x + 6, at.y + 6, context.measureText(text).width + 8, 16);
    context.fillStyle = '#ffffff';
    context.fillText(text, at.x + 10, at.y + 18);
  }
}

/** Draws the measurements beside the pointer, within the view. */
export function drawFeedback(context: CanvasRenderingContext2D, { feedback, view }: Editor): void {
  if (!feedback?.text) return;
  const lines = feedback.text.split('\n');
  context.font = `11px ${CANVAS_FONT}`;
  const width = Math.max(...lines.map(line => context.measureText(line).width)) + 12;
  const height = lines.length * 14 + 8;
  const x = Math.min(feedback.sx + 14, view.width - width - 4);
  const y = Math.min(feedback.sy + 14, view.height - height - 4);
  context.fillStyle = 'rgba(40, 40, 40, 0.92)';
  context.fillRect(x, y, width, height);
  context.fillStyle = '#ffffff';
  context.textBaseline = 'top';
  lines.forEach((line, i) => {
    context.fillText(line, x + 6, y + 5 + 14 * i);
  });
}

interface Label {
  image: HTMLCanvasElement;
  /** Screen pixels. */
  width: number;
}

const labels = new Map<string, Label>();

/** Must be called when fonts have loaded, since labels then look different. */
export function forgetArtboardLabels(): void {
  labels.clear();
}

/** Returns a label as a cached bitmap, since drawing text is too slow for each move of the pointer. */
function artboardLabelImage(text: string, weight: number, color: string, ratio: number): Label {
  const key = `${weight} ${color} ${ratio} ${text}`;
  const known = labels.get(key);
  if (known) return known;
  if (labels.size > MOST_LABELS) labels.clear();
  const image = document.createElement('canvas');
  const context = image.getContext('2d')!;
  const font = `${weight} 11px ${CANVAS_FONT}`;
  context.font = font;
  const width = Math.ceil(context.measureText(text).width) + 2;
  image.width = Math.max(1, Math.ceil(width * ratio));
  image.height = Math.ceil(LABEL_HEIGHT * ratio);
  context.scale(ratio, ratio);
  context.font = font;
  context.fillStyle = color;
  context.textBaseline = 'bottom';
  context.fillText(text, 0, 15);
  const label = { image, width };
  labels.set(key, label);
  return label;
}
