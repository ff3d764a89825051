import { UserError } from '../../base/user-error';
import { atRest } from '../../core/document/documents-at-rest';
import type { Editor } from '../../core/editor/editor';
import { artworkSettled } from '../../core/live/settled-artwork';
import type { PrintPage } from '../../io/print/print-pages';
import { reportWarnings } from '../../io/report-warnings';
import { preloadImages } from '../../raster/preload-images';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { settingsTabs } from '../../shell/ui/settings-tabs';
import { iconButton, smallButton } from '../../shell/ui/small-controls';
import { cutOffTexts } from '../cut-off-texts';
import { confirmPreset, PresetNameField, savePresetAs } from '../presets/name-preset';
import type { PresetToEdit } from '../presets/preset-registry';
import { presetSelect } from '../presets/preset-select';
import { SettingsForm, settingsGroup, settingsSummary, settingsWarnings } from '../settings/settings-form';
import { buildPrintRoot } from './build-print-root';
import { printPageList } from './print-page-list';
import { type PrintPlate, type PrintSheet, printPlates, printSheets } from './print-plates';
import { PrintPreview } from './print-preview';
import './print-presets';
import { normalizePrintSettings, type PrintSettings } from '../../io/print/print-settings';
import { printSettingsPages } from './print-settings-pages';
import { printJobSummary, printWarnings, summaryLine } from './print-summary';
import { sendToPrinter } from './send-to-printer';
import './print-dialog.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The last print settings. */
    printSettings?: PrintSettings;
  }
}

type EditedPreset = { name: string; values: PrintSettings };

/** Opens the Print dialog and prints. Returns null if nothing is printed. */
export async function printDialog(app: App): Promise<true | null> {
  const { editor } = app;
  if (!editor) return null;
  const dialog = new PrintDialog(app, normalizePrintSettings(app.prefs.get('printSettings')));
  const answer = await app.dialogs.open({
    title: 'Print',
    className: 'print-dialog',
    body: dialog.el,
    fields: fieldsLike(dialog.settings),
    buttons: [
      { label: 'Cancel' },
      { label: 'Print', primary: true, value: () => dialog.settings, validate: () => dialog.canPrint() },
    ],
  });
  if (!answer) return null;
  if (answer !== dialog.settings) dialog.use(answer as PrintSettings);
  const { settings, pages } = dialog;
  app.prefs.set('printSettings', normalizePrintSettings(settings));
  await printPagesOf(app, editor, pages, settings);
  return true;
}

/** Opens the same dialog to edit the name and settings of a preset. */
export async function printPresetDialog(
  app: App,
  preset: PresetToEdit<PrintSettings>,
): Promise<EditedPreset | undefined> {
  const name = new PresetNameField(preset);
  const dialog = new PrintDialog(app, preset.values, name);
  const title = preset.title || 'Print Preset Options';
  const form = { el: dialog.el, error: dialog.error, values: () => dialog.settings };
  const answer = await confirmPreset(app, name, form, { title, className: 'print-dialog' });
  return answer && { ...answer, values: normalizePrintSettings(answer.values) };
}

async function printPagesOf(
  app: App,
  { doc }: Editor,
  pages: readonly PrintPage[],
  settings: PrintSettings,
): Promise<void> {
  const job = await runWithProgress(app, 'Preparing pages', (onProgress, signal) =>
    atRest(doc, still => buildPrintRoot(app, still, pages, settings, { onProgress, signal }), signal),
  );
  if (!job) return;
  const cutOff = cutOffTexts(doc);
  reportWarnings(app, [...job.warnings, ...(cutOff ? [cutOff] : [])]);
  await sendToPrinter(job);
}

/** Edits print settings and previews their effect on the active document. */
class PrintDialog {
  readonly el: HTMLElement;
  pages: PrintPage[] = [];
  private readonly app: App;
  private readonly editor: Editor | null;
  private readonly form: SettingsForm<PrintSettings>;
  private readonly preview: PrintPreview;
  private plates: PrintPlate[] = [];
  private sheets: PrintSheet[] = [];
  private shown = 0;
  /** The reason why nothing can be printed. */
  private problem = '';
  private readonly sheetLabel = buildElement('output.print-sheet');
  private readonly line = buildElement('p.print-line', { 'aria-live': 'polite' });
  private readonly summary = buildElement('div.settings-page');
  readonly error = buildElement('p.form-error', { role: 'alert' });
  private readonly turn = {
    back: iconButton('chevron-left', 'Previous page', () => this.turnTo(this.shown - 1)),
    on: iconButton('chevron-right', 'Next page', () => this.turnTo(this.shown + 1)),
  };

  /** If `name` is given, the dialog edits a preset. */
  constructor(app: App, values: object, name?: PresetNameField) {
    this.app = app;
    this.editor = app.editor;
    const doc = this.editor?.doc ?? null;
    const count = doc?.artboards.length;
    const start = {
      ...normalizePrintSettings(values),
      which: 'all',
      range: count ? `1-${count}` : '',
    } as const;
    const unit = doc?.root.units ?? 'pt';
    this.form = new SettingsForm<PrintSettings>(start, { unit, onChange: () => this.refresh() });
    this.preview = new PrintPreview(app, offsets => this.form.change(offsets));
    const presets = presetSelect(app, 'print', {
      values,
      label: 'Print preset',
      onPick: picked => {
        const { which, range } = this.settings;
        this.form.change({ ...picked, which, range });
      },
    });
    const save = async () => {
      if (await savePresetAs(app, 'print', this.settings)) presets.sync(this.settings);
    };
    const pages = [...printSettingsPages(app, doc, this.form), { title: 'Summary', content: [this.summary] }];
    this.form.follow(settings => presets.sync(settings));
    this.el = buildElement(
      'div.print-form',
      buildElement(
        'div.print-top',
        name && ['Name', name.input],
        name ? 'Based on' : 'Preset',
        presets.el,
        !name && smallButton('Save Preset…', save),
      ),
      buildElement(
        'div.print-side',
        this.preview.el,
        buildElement('div.print-turn', this.turn.back, this.sheetLabel, this.turn.on),
        this.line,
      ),
      settingsTabs('Print settings', pages).el,
      this.error,
    );
    this.form.refresh();
    this.refresh();
    // Redraws the preview once images, fonts and generated artwork are loaded.
    if (doc)
      void preloadImages(doc)
        .then(() => artworkSettled(doc))
        .then(
          () => this.showSheet(),
          () => {},
        );
  }

  get settings(): PrintSettings {
    return this.form.values;
  }

  /** Applies settings from an action or script. Throws if they leave nothing to print. */
  use(settings: PrintSettings): void {
    const { which, range } = settings;
    this.form.change({ ...normalizePrintSettings(settings), which, range });
    if (!this.canPrint())
      throw new UserError(this.error.textContent || 'Nothing to print with these settings.');
  }

  canPrint(): boolean {
    let { problem } = this;
    try {
      printSheets(this.pages, this.plates, this.settings);
    } catch (error) {
      problem = (error as Error).message;
    }
    this.error.textContent = problem;
    return !problem && this.sheets.length > 0;
  }

  /** Recalculates the pages and updates the preview and the summary. */
  private refresh(): void {
    this.error.textContent = '';
    this.plan();
    this.turnTo(this.shown);
    const { app, editor, settings, pages, plates } = this;
    const job = { settings, pages, plates };
    this.line.textContent = pages.length ? summaryLine(job, this.form.unit) : this.problem;
    if (editor)
      this.summary.replaceChildren(
        settingsGroup('Options', settingsSummary(printJobSummary(app, editor.doc, job))),
        settingsGroup('Warnings', settingsWarnings(printWarnings(app, editor.doc, job))),
      );
    else this.summary.textContent = 'Open a document to see a summary.';
  }

  private plan(): void {
    const { app, editor, settings } = this;
    this.pages = [];
    this.plates = [];
    this.sheets = [];
    this.problem = 'Open a document to preview pages.';
    if (!editor) return;
    this.problem = 'Nothing to print with these settings.';
    const { doc } = editor;
    try {
      const activeArtboard = editor.activeArtboard;
      this.pages = printPageList(doc, settings, { activeArtboard, fileName: editor.name });
      this.plates = printPlates(app, doc, settings);
      this.sheets = printSheets(this.pages, this.plates, { ...settings, copies: 1 });
      if (this.sheets.length) this.problem = '';
    } catch (error) {
      this.pages = [];
      this.problem = (error as Error).message;
    }
  }

  private turnTo(index: number): void {
    const { sheets, turn } = this;
    this.shown = Math.max(0, Math.min(index, sheets.length - 1));
    turn.back.disabled = this.shown === 0;
    turn.on.disabled = this.shown >= sheets.length - 1;
    const name = sheets[this.shown]?.plate.name;
    this.sheetLabel.textContent = sheets.length
      ? `${this.shown + 1} of ${sheets.length}${name ? ` · ${name}` : ''}`
      : 'No pages';
    this.showSheet();
  }

  private showSheet(): void {
    const { editor, settings, sheets } = this;
    const sheet = sheets[this.shown];
    this.preview.show(editor && sheet ? { doc: editor.doc, settings, sheet } : null);
  }
}
