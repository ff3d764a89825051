import { UserError } from '../../base/user-error';
import { renderRegion } from '../../raster/render-region';
import { type OptimizeSettings, settingsFor } from './optimize-settings';
import { optimizeSlice, type SliceResult, type SliceWorkshop, sliceGround } from './optimize-slice';
import { exportRows } from './slice-files';
import { sliceSelection } from './slices/slice-selection';
import type { ExportArea, SliceRow } from './slices/slice-table';

/** Settings that apply to all slices in the dialog. */
export interface AreaChoices {
  defaults: Partial<OptimizeSettings>;
  percent: number;
  antialias: 'art' | 'none';
}

export interface AreaWatcher {
  /** Called with the current status, or an empty string. */
  onStatus(text: string): void;
  /** Called when the preview must be redrawn. */
  onPicture(): void;
}

/**
 * Previews the slices of one export area while the user changes settings. The area is rendered once for each
 * size, and only slices with changed settings are encoded again. The document isn't changed.
 */
export class OptimizedArea {
  readonly workshop: SliceWorkshop;
  readonly choices: AreaChoices;
  /** Changed settings by row id. */
  readonly changes = new Map<string, Partial<OptimizeSettings>>();
  readonly results = new Map<string, SliceResult>();
  area!: ExportArea;
  rows: readonly SliceRow[] = [];
  /** The rows to change. If empty, all rows are changed. */
  selected: ReadonlySet<string> = new Set();
  source: HTMLCanvasElement | null = null;
  private readonly watcher: AreaWatcher;
  /** The settings of each result, for detecting changes. */
  private readonly made = new Map<string, string>();
  private isDrawn = false;
  private onGround: { background: string; picture: HTMLCanvasElement } | null = null;
  /** Identifies the current update. Earlier ones stop. */
  private pass = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(workshop: SliceWorkshop, choices: AreaChoices, watcher: AreaWatcher) {
    this.workshop = workshop;
    this.choices = choices;
    this.watcher = watcher;
  }

  /** Switches to an export area and selects the slices that are selected on the canvas. */
  choose(index: number, clips: boolean): void {
    const { editor } = this.workshop;
    const chosen = exportRows(editor.doc, index, clips) ?? exportRows(editor.doc, 0, clips);
    if (!chosen) throw new UserError('There is nothing to save: add artwork or an artboard first.');
    Object.assign(this, chosen);
    const selected = sliceSelection(editor);
    this.selected = new Set(this.rows.flatMap(({ id }) => (selected.has(id) ? id : [])));
    this.source = null;
    this.results.clear();
    this.draw();
  }

  get scale(): number {
    return this.choices.percent / 100;
  }

  /** The size of the whole image in pixels. */
  get size(): { width: number; height: number } {
    const [width, height] = [this.area.w, this.area.h].map(length =>
      Math.max(1, Math.round(length * this.scale)),
    );
    return { width, height };
  }

  /** The rows that are changed by the controls. */
  get targets(): readonly SliceRow[] {
    return this.selected.size ? this.rows.filter(({ id }) => this.selected.has(id)) : this.rows;
  }

  /** The settings shown by the controls: those of the first target row. */
  get settings(): OptimizeSettings {
    return this.settingsOf(this.targets[0] ?? this.rows[0]);
  }

  settingsOf(row: SliceRow): OptimizeSettings {
    return settingsFor(row, this.choices.defaults, this.changes.get(row.id));
  }

  /** Whether the file of a row is up to date. */
  isMade(row: SliceRow): boolean {
    return this.made.get(row.id) === this.keyOf(row);
  }

  change(patch: Partial<OptimizeSettings>): void {
    for (const { id } of this.targets) this.changes.set(id, { ...this.changes.get(id), ...patch });
    if (!this.selected.size) Object.assign(this.choices.defaults, patch);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.show(), 150);
  }

  /** Renders the area again, after its size has changed. */
  draw(): void {
    this.isDrawn = false;
    this.onGround = null;
    this.made.clear();
    this.show();
  }

  /** Stops any running update. */
  stop(): void {
    clearTimeout(this.timer);
    this.pass++;
  }

  /** Renders the area and encodes outdated slices. Cancels earlier calls. */
  async update(): Promise<void> {
    const { workshop, area, rows, scale, watcher } = this;
    clearTimeout(this.timer);
    const pass = ++this.pass;
    const isOver = () => pass !== this.pass;
    if (!this.isDrawn || !this.source) {
      watcher.onStatus('Rendering...');
      const source = await this.pictureOn(null);
      if (isOver()) return;
      this.source = source;
      this.isDrawn = true;
      watcher.onPicture();
    }
    watcher.onStatus('Optimizing...');
    for (const row of rows) {
      if (this.isMade(row)) continue;
      const settings = this.settingsOf(row);
      const key = this.keyOf(row);
      const ground = sliceGround(workshop.editor.doc, row, settings);
      const source = ground ? await this.pictureOn(ground) : this.source;
      const result = await optimizeSlice(workshop, source, area, row, settings, scale);
      if (isOver()) return;
      this.results.set(row.id, result);
      this.made.set(row.id, key);
    }
    watcher.onStatus('');
    watcher.onPicture();
  }

  /**
   * Renders the area on a background color. Caches only the last image, since nearly all slices use the same
   * background.
   */
  private async pictureOn(background: string | null): Promise<HTMLCanvasElement> {
    const { workshop, choices, area, scale, onGround } = this;
    const { doc } = workshop.editor;
    if (background && onGround?.background === background) return onGround.picture;
    const antialias = choices.antialias !== 'none';
    const picture = await renderRegion(doc, area, { scale, antialias, background });
    if (background) this.onGround = { background, picture };
    return picture;
  }

  private keyOf(row: SliceRow): string {
    return JSON.stringify(this.settingsOf(row));
  }

  /** Updates the preview and shows any error in the dialog. */
  private show(): void {
    const pass = this.pass + 1;
    this.update().catch((error: Partial<Error>) => {
      if (pass === this.pass) this.watcher.onStatus(error.message || 'Could not render the preview.');
    });
  }
}
