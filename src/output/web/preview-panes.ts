/*
 * Shows what an OptimizedArea has rendered and encoded; nothing is encoded here. `refresh` writes
 * the captions and paints the visible canvases at the full pixel size of the export, and `fit`
 * then changes only their displayed width, so zooming needs no repainting. Clicks are mapped back
 * from displayed to image pixels, stored as the area's selection and reported through `onSelect`.
 * The owner must call `end` to stop watching for size changes.
 */
import { pointInRect } from '../../core/bounds/rects';
import type { Rect } from '../../core/geometry/types';
import { buildElement } from '../../shell/ui/build-element';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { selectField } from '../../shell/ui/small-controls';
import { formatInfo } from './optimize-settings';
import { sliceBackground, sliceBox } from './optimize-slice';
import type { OptimizedArea } from './optimized-area';
import { DEFAULT_SLICE_LINE_COLOR, SLICE_LABEL_FONT } from './slices/slice-overlay';
import type { SliceRow } from './slices/slice-table';
import { sliceNumber } from './slices/slices';

type Mode = 'original' | 'optimized' | '2up';

const ZOOMS = [
  { value: 'fit', label: 'Fit' },
  { value: 0.5, label: '50%' },
  { value: 1, label: '100%' },
  { value: 2, label: '200%' },
];
/** The gap between panes, the margin around them and the gap above captions. Must match the style sheet. */
const [GAP, MARGIN, CAPTION_GAP] = [12, 24, 6];
/** Speed of a slow connection in bits per second, for estimated download times. */
const SPEED = 2_000_000;

/** Shows the original and the optimized image of an area, side by side or one at a time. */
export class PreviewPanes {
  readonly el: HTMLElement;
  private readonly area: OptimizedArea;
  private readonly region: HTMLElement;
  private readonly original = pane();
  private readonly optimized = pane();
  private readonly status = buildElement('p.web-status', { role: 'status' });
  private readonly onSelect: () => void;
  private readonly resizing = new ResizeObserver(() => this.fit());
  private mode: Mode = 'optimized';
  private zoom = 'fit';

  constructor(area: OptimizedArea, onSelect: () => void) {
    this.area = area;
    this.onSelect = onSelect;
    const tabs = segmentedControl<Mode>(
      'Preview',
      [
        { value: 'original', label: 'Original' },
        { value: 'optimized', label: 'Optimized' },
        { value: '2up', label: '2-Up' },
      ],
      this.mode,
      mode => {
        this.mode = mode;
        tabs.set(mode);
        this.refresh();
      },
    );
    const zoom = selectField('Preview zoom', ZOOMS, this.zoom, value => {
      this.zoom = value;
      this.fit();
    });
    this.region = buildElement(
      'div.web-region',
      { tabindex: 0, role: 'region', 'aria-label': 'Preview (click a slice to select it)' },
      this.original.el,
      this.optimized.el,
    );
    this.region.addEventListener('click', event => this.select(event));
    this.el = buildElement(
      'div.web-preview',
      buildElement('div.web-preview-bar', tabs.el, zoom.el),
      this.region,
      this.status,
    );
    // The observer also reports once right after it starts, when no export area may have been
    // chosen yet. `fit` returns early in that case.
    this.resizing.observe(this.region);
  }

  end(): void {
    this.resizing.disconnect();
  }

  say(text: string): void {
    this.status.textContent = text;
  }

  /**
   * Needs a chosen export area, because `area.size` reads it. Before the first rendering is
   * finished, only the captions are updated and the canvases stay as they are.
   */
  refresh(): void {
    const { area, original, optimized, mode } = this;
    original.el.hidden = mode === 'optimized';
    optimized.el.hidden = mode === 'original';
    const { source } = area;
    const { width, height } = area.size;
    const size = `${width} × ${height} px`;
    // Counts four bytes per pixel: 300 × 200 pixels are 240,000 bytes, shown as 234 KB.
    original.caption.textContent = told('Original', size, `${exactSize(4 * width * height)} uncompressed`);
    optimized.caption.textContent = this.describeFiles(size);
    // Hidden canvases are skipped, so a change of mode must call `refresh` to paint them. The
    // source is stretched to the current size because it can still be an earlier rendering while a
    // new one is made.
    if (source && !original.el.hidden)
      this.draw(original.canvas, context => context.drawImage(source, 0, 0, width, height));
    if (source && !optimized.el.hidden)
      this.draw(optimized.canvas, context => {
        for (const row of area.rows) drawResult(context, area, source, row);
      });
    // Comes last, since it measures a caption whose text and visibility were set above.
    this.fit();
  }

  private describeFiles(size: string): string {
    const { settings, targets, results, rows, selected } = this.area;
    // Sizes and times appear only when no target is outdated. Otherwise the sum would mix old and
    // new files.
    const isReady = targets.every(row => this.area.isMade(row));
    // Slices without an image have no blob and count as 0 bytes.
    const bytes = targets.reduce((sum, { id }) => sum + (results.get(id)?.blob?.size ?? 0), 0);
    // Only the first target's palette is described, like the settings shown by the controls.
    const palette = results.get(targets[0]?.id)?.palette;
    // 1,000,000 bytes are 8,000,000 bits, or 4 seconds. Anything shorter is shown as 1 second.
    const seconds = Math.max(1, Math.ceil((8 * bytes) / SPEED));
    return told(
      formatInfo(settings.format).label,
      isReady && exactSize(bytes),
      isReady && palette && `${palette.length} colors`,
      selected.size ? `${selected.size} of ${rows.length} slices` : size,
      isReady && `about ${seconds} s at 2 Mbps`,
    );
  }

  private draw(canvas: HTMLCanvasElement, paint: (context: CanvasRenderingContext2D) => void): void {
    const { area } = this;
    // Setting the size also clears the canvas.
    Object.assign(canvas, area.size);
    const context = canvas.getContext('2d')!;
    paint(context);
    if (area.rows.length > 1) drawSliceGrid(context, area);
  }

  /** Scales the images according to the zoom level. */
  private fit(): void {
    const { region, area } = this;
    if (!area.area) return;
    const { width, height } = area.size;
    const [panes, gaps] = this.mode === '2up' ? [2, GAP] : [1, 0];
    // A hidden caption has no height, so a visible one must be measured.
    const { caption } = this.mode === 'original' ? this.original : this.optimized;
    const room = region.clientHeight - MARGIN - CAPTION_GAP - caption.offsetHeight;
    // Fitting never enlarges the image. In a region 1024 wide, two panes of 800 pixels get (1024 -
    // 24 - 12) / 1600 = 0.6175. The `|| 1` replaces a result of 0 or NaN, and the minimum width
    // below covers negative ones.
    const scale =
      this.zoom === 'fit'
        ? Math.min(1, (region.clientWidth - MARGIN - gaps) / (panes * width) || 1, room / height || 1)
        : Number(this.zoom);
    for (const { canvas } of [this.original, this.optimized])
      canvas.style.width = `${Math.max(1, width * scale)}px`;
  }

  /**
   * Selects the clicked slice. Shift-click toggles it, and a click outside the image clears the selection.
   */
  private select(event: MouseEvent): void {
    const { area } = this;
    const hit = event.target instanceof HTMLCanvasElement ? rowAt(area, event.target, event) : null;
    // Builds a new set instead of changing the area's. A plain click starts empty and so adds the
    // clicked row. With Shift, `delete` returns true for a row that was selected, which leaves it
    // removed. An empty result makes the controls apply to all rows again.
    const selected = new Set(event.shiftKey && hit ? area.selected : []);
    if (hit && !selected.delete(hit.id)) selected.add(hit.id);
    area.selected = selected;
    this.onSelect();
  }
}

function pane() {
  const canvas = buildElement('canvas', { width: 1, height: 1 });
  const caption = buildElement('figcaption');
  return { el: buildElement('figure', canvas, caption), canvas, caption };
}

const told = (...parts: (string | false | null | undefined)[]): string => parts.filter(Boolean).join('  ·  ');

/**
 * Uses the same rounding as the export, so outlines, clicks and encoded images agree on the pixels
 * of a slice.
 */
const boxOf = ({ area, scale }: OptimizedArea, { rect }: SliceRow): Rect => sliceBox(area, rect, scale);

function rowAt(
  area: OptimizedArea,
  canvas: HTMLCanvasElement,
  { clientX, clientY }: MouseEvent,
): SliceRow | undefined {
  // The canvas can be displayed at another size than it has: if 800 pixels are shown 400 wide, a
  // click 100 from the left edge is at x = 200.
  const shown = canvas.getBoundingClientRect();
  const x = ((clientX - shown.left) / shown.width) * canvas.width;
  const y = ((clientY - shown.top) / shown.height) * canvas.height;
  return area.rows.find(row => pointInRect({ x, y }, boxOf(area, row)));
}

function drawResult(
  context: CanvasRenderingContext2D,
  area: OptimizedArea,
  source: HTMLCanvasElement,
  row: SliceRow,
): void {
  const { x, y, w, h } = boxOf(area, row);
  // A result without a preview belongs to a slice that has no image, which shows its background or
  // stays empty. After a change of size, an earlier result is stretched into the new box until its
  // replacement is ready.
  const result = area.results.get(row.id);
  if (result?.preview) context.drawImage(result.preview, x, y, w, h);
  else if (result) {
    const background = sliceBackground(row.slice);
    if (!background) return;
    context.fillStyle = background;
    context.fillRect(x, y, w, h);
  } // Slices look unchanged until they are encoded.
  else context.drawImage(source, x, y, w, h, x, y, w, h);
}

function drawSliceGrid(context: CanvasRenderingContext2D, area: OptimizedArea): void {
  const { rows, selected } = area;
  context.font = SLICE_LABEL_FONT;
  context.textBaseline = 'middle';
  for (const row of rows) {
    const { x, y, w, h } = boxOf(area, row);
    const isAuto = row.kind === 'auto';
    // Dims the other slices only if some are selected. With no selection the controls affect all
    // of them, so none is dimmed.
    if (selected.size && !selected.has(row.id)) {
      context.fillStyle = 'rgba(0,0,0,0.25)';
      context.fillRect(x, y, w, h);
    }
    context.strokeStyle = isAuto ? 'rgba(120,120,120,0.8)' : DEFAULT_SLICE_LINE_COLOR;
    context.lineWidth = selected.has(row.id) ? 2 : 1;
    context.setLineDash(isAuto ? [3, 3] : []);
    // Strokes are centered on their path. The half-pixel inset puts a line of width 1 on whole
    // pixels, where it stays sharp and inside the slice.
    context.strokeRect(x + 0.5, y + 0.5, w - 1, h - 1);
    context.fillStyle = isAuto ? 'rgba(120,120,120,0.9)' : DEFAULT_SLICE_LINE_COLOR;
    context.fillRect(x + 1, y + 1, 22, 13);
    context.fillStyle = '#ffffff';
    context.fillText(sliceNumber(row.number), x + 5, y + 8);
  }
}

/** Formats a file size precisely enough for checking size limits. */
export function exactSize(count: number): string {
  // Units are multiples of 1024, and one decimal is kept below 10 KB: 1536 gives 1.5 KB, 20,480
  // gives 20 KB and 1,572,864 gives 1.50 MB.
  if (count < 1024) return `${count} bytes`;
  if (count < 1_048_576) return `${(count / 1024).toFixed(count < 10_240 ? 1 : 0)} KB`;
  return `${(count / 1_048_576).toFixed(2)} MB`;
}
