import { isPrepared, proofEvents } from '../../color/proof/prepared-transforms';
import { shownOnScreen } from '../../color/separations/unmade-artwork';
import { inflateRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import { asDrawn } from '../../core/document/edited-in-place';
import type { Rect } from '../../core/geometry/types';
import { drawLayers } from '../../core/render/draw-node';
import { THINNEST_LINE } from '../../core/render/draw-options';
import type { PrintSettings } from '../../io/print/print-settings';
import type { PrinterMark } from '../../io/print/printer-marks';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import {
  isProcessPlate,
  type PrintSheet,
  plateTransform,
  plateView,
  pressProof,
  proofPixels,
  showsOverprints,
} from './print-plates';
import { patchColor } from './printed-marks';

const SIZE = { w: 260, h: 300 };
const ROOM = { w: 236, h: 276 };
/** The maximum side length of a cached image, in pixels. */
const LARGEST_PICTURE = 4096;

/** Movements up to this many pixels count as a click. */
const LEAST_MOVE = 4;

export interface PreviewedJob {
  doc: DocumentView;
  settings: PrintSettings;
  sheet: PrintSheet;
}

/** Previews one printed sheet. The artwork can be dragged to another position. */
export class PrintPreview {
  readonly canvas = buildElement('canvas', { role: 'img', 'aria-label': 'Page preview' });
  readonly el = buildElement('div.print-preview', this.canvas);
  private readonly app: App;
  private job: PreviewedJob | null = null;
  /** Cached images of the artwork during a drag, since redrawing it for each move can be slow. */
  private dragged: Map<DocumentView, OffscreenCanvas> | null = null;
  private readonly redraw = oncePerFrame(() => this.draw());

  /** `move` is called with the new offsets of the artwork, in points. */
  constructor(app: App, move: (offsets: { offsetX: number; offsetY: number }) => void) {
    this.app = app;
    this.canvas.addEventListener('pointerdown', press => {
      const { job } = this;
      if (!job || press.button !== 0 || !isMovable(job.settings)) return;
      const { offsetX, offsetY, emulsion } = job.settings;
      const scale = scaleOf(job.sheet);
      const way = emulsion === 'down' ? -1 : 1;
      followPointer(
        this.canvas,
        press,
        at => {
          const [dx, dy] = [at.clientX - press.clientX, at.clientY - press.clientY];
          if (!this.dragged && Math.hypot(dx, dy) < LEAST_MOVE) return;
          this.dragged ??= new Map();
          move({ offsetX: offsetX + (way * dx) / scale, offsetY: offsetY + dy / scale });
        },
        () => {
          this.dragged = null;
          this.redraw();
        },
      );
    });
  }

  show(job: PreviewedJob | null): void {
    this.job = job;
    this.redraw();
  }

  private draw(): void {
    const { canvas, job } = this;
    const ratio = window.devicePixelRatio || 1;
    Object.assign(canvas, { width: Math.round(SIZE.w * ratio), height: Math.round(SIZE.h * ratio) });
    canvas.classList.toggle('movable', !!job && isMovable(job.settings));
    this.filterColors();
    // The pixels of separations and proofs are read back.
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context || !job) return;
    const { page } = job.sheet;
    const scale = scaleOf(job.sheet);
    const [x, y] = [(SIZE.w - page.w * scale) / 2, (SIZE.h - page.h * scale) / 2];
    context.setTransform(ratio * scale, 0, 0, ratio * scale, x * ratio, y * ratio);
    context.save();
    Object.assign(context, {
      shadowColor: 'rgb(0 0 0 / 25%)',
      shadowOffsetX: 2 * ratio,
      shadowOffsetY: 3 * ratio,
    });
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, page.w, page.h);
    context.restore();

    context.save();
    context.beginPath();
    context.rect(0, 0, page.w, page.h);
    context.clip();
    const { settings, doc, sheet } = job;
    this.drawTiles(context, job, shownOnScreen(plateView(this.app, asDrawn(doc), settings, sheet.plate)));
    this.showPrinted(context, job);
    const transform = isProcessPlate(sheet.plate) ? plateTransform(this.app, doc, settings) : null;
    for (const mark of page.marks)
      drawMark(context, mark, {
        lineWidth: Math.max(0.5, settings.markWeight * scale) / scale,
        colorOf: color => patchColor(color, sheet.plate, transform),
      });
    context.restore();
    context.strokeStyle = 'rgb(0 0 0 / 35%)';
    context.lineWidth = 1 / scale;
    context.strokeRect(0, 0, page.w, page.h);
  }

  private drawTiles(context: CanvasRenderingContext2D, job: PreviewedJob, view: DocumentView): void {
    const { dragged } = this;
    for (const { rect, x, y, s } of job.sheet.page.tiles) {
      context.save();
      context.translate(x, y);
      context.scale(s, s);
      const { a: scale } = context.getTransform();
      const [width, height] = [rect.w, rect.h].map(length => Math.ceil(length * scale));
      if (dragged && Math.max(width, height) <= LARGEST_PICTURE) {
        const picture = dragged.get(view) ?? pictureOf(rect, job, view, { scale, width, height });
        dragged.set(view, picture);
        context.drawImage(picture, 0, 0, width / scale, height / scale);
      } else drawArtwork(context, rect, job, view);
      context.restore();
    }
  }

  /** Converts the preview to the colors of the simulated press. */
  private showPrinted(context: CanvasRenderingContext2D, { doc, settings, sheet }: PreviewedJob): void {
    const proof = pressProof(this.app, doc, settings);
    if (!proof) return;
    if (!isPrepared(proof)) {
      const stop = proofEvents.on('ready', () => {
        stop();
        this.redraw();
      });
      return;
    }
    const { a, d, e, f } = context.getTransform();
    const [left, top] = [Math.floor(e), Math.floor(f)];
    const [width, height] = [Math.ceil(a * sheet.page.w) + 1, Math.ceil(d * sheet.page.h) + 1];
    const pixels = context.getImageData(left, top, width, height);
    proofPixels(pixels.data, proof);
    const ink = new OffscreenCanvas(pixels.width, pixels.height);
    ink.getContext('2d')!.putImageData(pixels, 0, 0);
    // `putImageData` would ignore the clipping to the sheet.
    context.save();
    context.resetTransform();
    context.drawImage(ink, left, top);
    context.restore();
  }

  private filterColors(): void {
    const { canvas, job } = this;
    const filters: string[] = [];
    const { mode, color, image, emulsion } = job?.settings ?? {};
    if (mode === 'composite' && color === 'gray') filters.push('grayscale(1)');
    if (image === 'negative') filters.push('invert(1)');
    canvas.style.filter = filters.join(' ');
    canvas.style.transform = emulsion === 'down' ? 'scaleX(-1)' : '';
  }
}

function pictureOf(
  rect: Rect,
  job: PreviewedJob,
  view: DocumentView,
  { scale, width, height }: { scale: number; width: number; height: number },
): OffscreenCanvas {
  const picture = new OffscreenCanvas(width, height);
  // The drawing code is typed for on-screen contexts only. Both kinds behave the same.
  const context = picture.getContext('2d') as unknown as CanvasRenderingContext2D;
  context.scale(scale, scale);
  drawArtwork(context, rect, job, view);
  return picture;
}

/** Draws a region as a plate prints it, with its corner at the origin. */
function drawArtwork(
  context: CanvasRenderingContext2D,
  rect: Rect,
  { settings }: PreviewedJob,
  view: DocumentView,
): void {
  context.translate(-rect.x, -rect.y);
  context.beginPath();
  context.rect(rect.x, rect.y, rect.w, rect.h);
  context.clip();
  const scale = context.getTransform().a;
  drawLayers(context, view, {
    scale,
    hairline: 1 / scale,
    thinnest: THINNEST_LINE,
    overprint: showsOverprints(settings),
    viewRect: inflateRect(rect, 2 / scale),
    layerFilter: layer => !layer.template,
  });
}

const isMovable = ({ scaling }: PrintSettings): boolean => scaling !== 'fit' && scaling !== 'tile';

function scaleOf({ page }: PrintSheet): number {
  return Math.min(ROOM.w / page.w, ROOM.h / page.h);
}

/** Draws a printer's mark. Page information is skipped, since it would be too small to read. */
function drawMark(
  context: CanvasRenderingContext2D,
  mark: PrinterMark,
  { lineWidth, colorOf }: { lineWidth: number; colorOf(color: string): string },
): void {
  context.strokeStyle = '#000000';
  context.lineWidth = lineWidth;
  context.beginPath();
  if (mark.kind === 'line') {
    context.moveTo(mark.x1, mark.y1);
    context.lineTo(mark.x2, mark.y2);
    context.stroke();
  } else if (mark.kind === 'registration') {
    context.arc(mark.x, mark.y, mark.r, 0, 2 * Math.PI);
    context.stroke();
  } else if (mark.kind === 'swatch') {
    context.fillStyle = colorOf(mark.color);
    context.fillRect(mark.x, mark.y, mark.w, mark.h);
  }
}
