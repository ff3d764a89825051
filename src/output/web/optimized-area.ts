import { UserError } from '../../base/user-error';
import { renderRegion } from '../../raster/render-region';
import { type OptimizeSettings, settingsFor } from './optimize-settings';
import { optimizeSlice, type SliceResult, type SliceWorkshop, sliceGround } from './optimize-slice';
import { exportRows } from './slice-files';
import { sliceSelection } from './slices/slice-selection';
import type { ExportArea, SliceRow } from './slices/slice-table';

/** What the user has chosen for all slices of the dialog. */
export interface AreaChoices {
  defaults: Partial<OptimizeSettings>;
  percent: number;
  antialias: 'art' | 'none';
}

export interface AreaWatcher {
  /** What is going on, or an empty text. */
  onStatus(text: string): void;
  /** There is something new to see. */
  onPicture(): void;
}

/**
 * The slices of one export area while the user tries settings on them. The area is drawn once for each size, and only
 * slices whose settings have changed are encoded again. Nothing reaches the document.
 */
export class OptimizedArea {
  readonly workshop: SliceWorkshop;
  readonly choices: AreaChoices;
  /** What was changed here, by row. */
  readonly changes = new Map<string, Partial<OptimizeSettings>>();
  readonly results = new Map<string, SliceResult>();
  area!: ExportArea;
  rows: readonly SliceRow[] = [];
  /** The rows that changes are meant for; with none they are meant for all. */
  selected: ReadonlySet<string> = new Set();
  source: HTMLCanvasElement | null = null;
  private readonly watcher: AreaWatcher;
  /** The settings that each result was made with. */
  private readonly made = new Map<string, string>();
  private isDrawn = false;
  private onGround: { background: string; picture: HTMLCanvasElement } | null = null;
  /** Counts the passes: only the last one may go on. */
  private pass = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(workshop: SliceWorkshop, choices: AreaChoices, watcher: AreaWatcher) {
    this.workshop = workshop;
    this.choices = choices;
    this.watcher = watcher;
  }

  /** Goes on to an area, with those of its slices selected that are selected on the canvas. */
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

  /** The size of the whole picture in pixels. */
  get size(): { width: number; height: number } {
    const [width, height] = [this.area.w, this.area.h].map(length =>
      Math.max(1, Math.round(length * this.scale)),
    );
    return { width, height };
  }

  /** The rows that changes go to. */
  get targets(): readonly SliceRow[] {
    return this.selected.size ? this.rows.filter(({ id }) => this.selected.has(id)) : this.rows;
  }

  /** The settings that the controls show: those of the first row that changes go to. */
  get settings(): OptimizeSettings {
    return this.settingsOf(this.targets[0] ?? this.rows[0]);
  }

  settingsOf(row: SliceRow): OptimizeSettings {
    return settingsFor(row, this.choices.defaults, this.changes.get(row.id));
  }

  /** Whether the file of a row is there, and is what its settings ask for. */
  isMade(row: SliceRow): boolean {
    return this.made.get(row.id) === this.keyOf(row);
  }

  change(patch: Partial<OptimizeSettings>): void {
    for (const { id } of this.targets) this.changes.set(id, { ...this.changes.get(id), ...patch });
    if (!this.selected.size) Object.assign(this.choices.defaults, patch);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.show(), 150);
  }

  /** Draws the area anew, after a change of its size. */
  draw(): void {
    this.isDrawn = false;
    this.onGround = null;
    this.made.clear();
    this.show();
  }

  /** Ends whatever is under way. */
  stop(): void {
    clearTimeout(this.timer);
    this.pass++;
  }

  /** Makes what is missing of the picture and of the files. A later call takes over from an earlier one. */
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

  /** The whole area on a colour. Only the last is kept, since it is the same for nearly all slices. */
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

  /** The same for the dialog, which says what went wrong and stays. */
  private show(): void {
    const pass = this.pass + 1;
    this.update().catch((error: Partial<Error>) => {
      if (pass === this.pass) this.watcher.onStatus(error.message || 'Could not render the preview.');
    });
  }
}
