/*
 * Shows and edits the settings of the selected traces, or those kept for the next trace if none is
 * selected. A control calls `apply` with its change, which goes through `choose` into the document
 * and the preferences, and `update` then reads the settings back into the controls. `state` holds
 * what the controls show and is replaced on each update. Progress events take a shorter path and
 * refresh the status part alone. Comparing with the source image is kept in the panel and never
 * written to the document.
 */
import type { Document } from '../../core/document/document';
import { normalizeTraceOptions, TRACE_RANGES, type TraceOptions } from '../../engines/tracing/trace-options';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow, selectField, smallButton } from '../../shell/ui/small-controls';
import { compareTraces } from './compared-traces';
import { traceSelectedImages } from './trace-actions';
import { traceCheckbox, traceSlider, traceStat } from './trace-controls';
import { updateTraceLive } from './trace-edits';
import {
  isTraceStale,
  selectedImages,
  selectedTraceObjects,
  TRACE_VIEWS,
  type TraceNode,
  type TraceView,
  traceSourceImage,
} from './trace-object';
import { tracePresetField } from './trace-preset-field';
import {
  deleteTracePreset,
  exportTracePresets,
  importTracePresets,
  renameTracePreset,
  saveTracePreset,
} from './trace-preset-menu';
import {
  DEFAULT_TRACE_PRESET,
  matchTracePreset,
  presetSettings,
  savedTraceSettings,
  saveTraceSettings,
  TRACE_PRESETS,
  type TraceSettings,
  userTracePresets,
} from './trace-presets';
import './trace-panel.css';

/**
 * Options with a number. Each has its limits in `TRACE_RANGES`.
 */
type SliderKey = 'colors' | 'grays' | 'threshold' | 'paths' | 'corners' | 'noise' | 'strokeWidth';
type FlagKey = 'fills' | 'strokes' | 'snapLines' | 'ignoreWhite';

const MODES = [
  { value: 'color', label: 'Color' },
  { value: 'gray', label: 'Grayscale' },
  { value: 'bw', label: 'Black and White' },
];
const PALETTES = [
  { value: 'auto', label: 'Automatic' },
  { value: 'limited', label: 'Limited' },
  { value: 'fullTone', label: 'Full Tone' },
  { value: 'swatches', label: 'Document Swatches' },
];

/** The panel that edits the trace options of the selected images, or of the next one. */
export class ImageTracePanel extends Panel {
  /**
   * The settings on show: those of the first selected trace, or the saved ones. The fields here
   * are set up in the order of declaration, after the `Panel` constructor, so a row such as
   * `viewRow` or `info` has to come after the controls it contains.
   */
  private state: TraceSettings = savedTraceSettings(this.app.prefs);
  /**
   * The traces being compared and their document, or null. Ids are enough, since nodes may be
   * replaced by edits in the meantime.
   */
  private comparing: { doc: Document; ids: Set<string> } | null = null;

  /**
   * Presets with an icon get a button of their own. All others are reached through the preset
   * list.
   */
  private readonly quick = TRACE_PRESETS.filter(({ icon }) => icon).map(({ id, label, icon }) => ({
    id,
    el: iconButton(icon!, label, () => this.choosePreset(id), { pressed: false, size: 18 }),
  }));
  private readonly preset = tracePresetField(this.app.prefs, 'Preset', settings => this.choose(settings));
  private readonly view = selectField('View', TRACE_VIEWS, 'result', value =>
    this.setView(value as TraceView),
  );
  private readonly compare = iconButton(
    'trace-compare',
    'Compare with source image',
    () => this.toggleCompare(),
    { pressed: false },
  );
  private readonly viewRow = propertyRow('View', buildElement('div.trace-row', this.view.el, this.compare));
  private readonly mode = selectField('Mode', MODES, 'color', mode =>
    this.apply({ mode } as Partial<TraceOptions>),
  );
  private readonly palette = selectField('Palette', PALETTES, 'auto', palette =>
    this.apply({ palette } as Partial<TraceOptions>),
  );
  /**
   * The option that the `amount` slider edits at the moment. One slider serves three modes, and
   * `showOptions` switches this key along with the label, the range and the value.
   */
  private amountKey: SliderKey = 'colors';
  private readonly amount = traceSlider({
    label: 'Colors',
    min: 2,
    max: 30,
    // Reads the key when a value is committed, not when the slider is created, so it follows the
    // mode.
    onCommit: value => this.apply({ [this.amountKey]: value }),
  });
  private readonly sliders = {
    paths: this.slider('paths', 'Paths', '%'),
    corners: this.slider('corners', 'Corners', '%'),
    noise: this.slider('noise', 'Noise', 'px'),
    strokeWidth: this.slider('strokeWidth', 'Max stroke', 'px'),
  };
  private readonly detail = segmentedControl<number>(
    'Detail',
    [
      { value: 1, label: 'Trace a smaller copy of the image', text: 'Fast' },
      { value: 2, label: 'Balanced' },
      { value: 3, label: 'Trace at the highest working resolution', text: 'Fine' },
    ],
    2,
    detail => this.apply({ detail }),
  );
  private readonly method = segmentedControl<TraceOptions['method']>(
    'Method',
    [
      { value: 'abutting', label: 'Shapes meet edge to edge', text: 'Abutting' },
      {
        value: 'overlapping',
        label: 'Shapes stack; enclosed areas are filled underneath',
        text: 'Overlapping',
      },
    ],
    'abutting',
    method => this.apply({ method }),
  );
  private readonly flags = {
    fills: this.flag('fills', 'Fills'),
    strokes: this.flag('strokes', 'Strokes'),
    snapLines: this.flag('snapLines', 'Snap curves to lines'),
    ignoreWhite: this.flag('ignoreWhite', 'Ignore white'),
  };
  private readonly stats = {
    paths: traceStat('trace-paths', 'Paths'),
    anchors: traceStat('trace-anchors', 'Anchors'),
    colors: traceStat('trace-colors', 'Colors'),
  };
  private readonly info = propertyRow(
    'Info',
    buildElement(
      'div.trace-row',
      Object.values(this.stats).map(({ el }) => el),
    ),
  );
  private readonly bar = buildElement('progress.trace-progress', { max: 1, 'aria-label': 'Tracing' });
  private readonly status = buildElement('span', { role: 'status' });
  private readonly cancelButton = smallButton('Cancel', () => this.eachJob('cancel'));
  private readonly updateButton = smallButton('Update', () => this.eachJob('schedule'));
  private readonly hint = buildElement('p.panel-note');
  /**
   * Reads `state` at the time of the click, so the trace starts with the settings on show.
   */
  private readonly traceButton = buildElement(
    'button.btn.primary',
    { type: 'button', onclick: () => traceSelectedImages(this.app, { settings: this.state }) },
    'Trace',
  );
  private readonly expandButton = this.command('trace.expand', 'Expand');
  private readonly releaseButton = this.command('trace.release', 'Release');

  override build(): void {
    const { app, sliders, flags } = this;
    // The button is also the anchor of its menu. The items are built at each click, so they
    // reflect the current preset and the saved list.
    const options = iconButton('ellipsis', 'Preset options', () =>
      app.showMenuAt(options, this.presetItems(), 'Preset options'),
    );
    const quick = this.quick.map(({ el }) => el);
    const advanced: HTMLDetailsElement = buildElement(
      'details.panel-section',
      {
        open: app.prefs.get('traceAdvancedOpen'),
        // Remembers in the preferences whether the section is open, for the next time the panel is
        // built.
        ontoggle: () => app.prefs.set('traceAdvancedOpen', advanced.open),
      },
      buildElement('summary.section-title', 'Advanced'),
      buildElement(
        'div.trace-advanced',
        sliders.paths.el,
        sliders.corners.el,
        sliders.noise.el,
        propertyRow('Detail', this.detail.el),
        propertyRow('Method', this.method.el),
        propertyRow('Create', buildElement('div.trace-row', flags.fills.el, flags.strokes.el)),
        sliders.strokeWidth.el,
        propertyRow('Options', buildElement('div', flags.snapLines.el, flags.ignoreWhite.el)),
      ),
    );
    this.el.append(
      buildElement(
        'section.panel-section',
        buildElement('div.trace-quick', { role: 'group', 'aria-label': 'Quick presets' }, quick),
        propertyRow('Preset', buildElement('div.trace-row', this.preset.el, options)),
        this.viewRow,
        propertyRow('Mode', this.mode.el),
        propertyRow('Palette', this.palette.el),
        this.amount.el,
      ),
      advanced,
      buildElement(
        'section.panel-section',
        this.info,
        this.bar,
        buildElement('div.trace-row', this.status, this.cancelButton, this.updateButton),
        this.hint,
        buildElement('div.trace-row', this.traceButton, this.expandButton, this.releaseButton),
      ),
    );
    app.own(
      app.on('trace-progress', ({ doc, id }) => {
        // Events for other documents or for traces that aren't selected are skipped. For the rest,
        // only the status is refreshed, which leaves the option controls alone while a job reports
        // its progress.
        if (this.visible && doc === this.editor?.doc && this.traces().some(trace => trace.id === id))
          this.updateStatus();
      }),
    );
  }

  /**
   * Brings the whole panel in line with the selection. It runs after each change made here and
   * must not write options itself, since `choose` calls it.
   */
  override update(): void {
    const { editor, comparing, app } = this;
    const traces = this.traces();
    const images = selectedImages(editor);
    // Comparing goes on while at least one compared trace is still selected in the same document.
    // With a and b compared, selecting b and c keeps it, and selecting c alone ends it.
    if (comparing && (comparing.doc !== editor?.doc || !traces.some(({ id }) => comparing.ids.has(id))))
      this.endCompare();
    // With several traces selected, the controls show the first one.
    const live = traces[0]?.live;
    // Options stored in a document are normalized before they reach the controls.
    this.state = live
      ? { preset: live.preset ?? null, options: normalizeTraceOptions(live.options) }
      : savedTraceSettings(app.prefs);
    this.showPreset();
    this.showOptions();
    this.viewRow.hidden = this.info.hidden = !live;
    this.view.set(live?.view ?? 'result');
    this.traceButton.hidden = !images.length;
    this.traceButton.textContent = images.length > 1 ? `Trace ${images.length} Images` : 'Trace';
    this.expandButton.hidden = this.releaseButton.hidden = !live;
    // The command decides whether expanding is possible, so the button and the menu item follow
    // the same condition.
    this.expandButton.disabled = !app.commands.isEnabled('trace.expand');
    this.hint.textContent = editor
      ? 'Select a placed image to trace it. These settings are used for the next trace.'
      : 'Open a document to trace images.';
    // The note stays visible if there is no document, or if neither a trace nor an untraced image
    // is selected.
    this.hint.hidden = !!editor && (!!live || images.length > 0);
    this.updateStatus();
  }

  override menu(): MenuSpec[] {
    return [...this.presetItems(), '-', 'trace.make', 'trace.makeExpand', 'trace.expand', 'trace.release'];
  }

  override hidden(): void {
    // A hidden panel has no button to end the comparison with, so it ends here and the editors
    // show the stored view again.
    this.endCompare();
    super.hidden();
  }

  private traces(): TraceNode[] {
    return selectedTraceObjects(this.editor);
  }

  /**
   * Merges a change into the settings on show. The result names a preset if the new options match
   * one, and null ("Custom") otherwise, so moving a slider away and back can select the preset
   * again. As the full set of options is passed on, all selected traces end up with the same
   * options, not just the changed one.
   */
  private apply(patch: Partial<TraceOptions>): void {
    const options = normalizeTraceOptions({ ...this.state.options, ...patch });
    this.choose({ preset: matchTracePreset(options, userTracePresets(this.app.prefs))?.id ?? null, options });
  }

  /**
   * Applies settings to the selected traces and keeps them for the next trace. Saving has to come
   * before `update`, which reads the saved settings back if no trace is selected. In the other
   * order the controls would return to the old values.
   */
  private choose(settings: TraceSettings): void {
    this.changeTraces('Trace Options', settings, 'trace-options');
    saveTraceSettings(this.app.prefs, settings);
    this.update();
  }

  /**
   * Patches all selected traces in one transaction, as `updateTraceLive` needs one, and so they
   * are undone together. Does nothing without a document or a trace, which lets `choose` call it
   * in any case.
   */
  private changeTraces(label: string, patch: Parameters<typeof updateTraceLive>[2], coalesce?: string): void {
    const traces = this.traces();
    const doc = this.editor?.doc;
    if (!doc || !traces.length) return;
    doc.transact(
      label,
      () => {
        for (const { id } of traces) updateTraceLive(doc, id, patch);
      },
      { coalesce },
    );
  }

  private choosePreset(id: string): void {
    const settings = presetSettings(this.app.prefs, id);
    // An id without settings is ignored.
    if (settings) this.choose(settings);
  }

  /**
   * Stores how the traces are shown. The view isn't part of the result key, so no trace becomes
   * stale. Comparing ends first, so that it doesn't stand in for the chosen view.
   */
  private setView(view: TraceView): void {
    this.endCompare();
    this.changeTraces('Trace View', { view });
  }

  private toggleCompare(): void {
    const traces = this.traces();
    if (this.comparing) this.endCompare();
    else if (traces.length) {
      // The ids are taken once. A trace that is selected later isn't added to the comparison.
      this.comparing = { doc: this.editor!.doc, ids: new Set(traces.map(({ id }) => id)) };
      this.showCompared();
    }
  }

  /**
   * Returns early if nothing is compared, so `update`, `hidden` and `setView` can call it freely
   * without redrawing the editors.
   */
  private endCompare(): void {
    if (!this.comparing) return;
    this.comparing = null;
    this.showCompared();
  }

  /**
   * Passes the current comparison, or null, to the drawing side and sets the button to match. No
   * node changes, so nothing else would prompt a redraw and each editor has to be told.
   */
  private showCompared(): void {
    compareTraces(this.comparing);
    this.compare.ariaPressed = String(!!this.comparing);
    for (const editor of this.app.editors) editor.emit('invalidate');
  }

  /**
   * Builds the items from the settings on show. Only saved presets are searched for the current
   * one, so Rename and Delete stay disabled for a built-in preset and for custom options.
   */
  private presetItems(): MenuSpec[] {
    const { app, state } = this;
    const saved = userTracePresets(app.prefs);
    const own = saved.find(({ id }) => id === state.preset);
    // Waits for an action to finish and then updates the panel, so that the list shows a new,
    // renamed or deleted preset.
    const then = (run: () => unknown) => async () => {
      await run();
      this.update();
    };
    return [
      { label: 'Save as New Preset...', run: () => this.savePreset() },
      {
        label: own ? `Rename "${own.label}"...` : 'Rename Preset...',
        enabled: !!own,
        run: then(() => renameTracePreset(app, own!)),
      },
      {
        label: own ? `Delete "${own.label}"` : 'Delete Preset',
        enabled: !!own,
        run: then(() => deleteTracePreset(app, own!.id)),
      },
      '-',
      { label: 'Import Presets...', run: then(() => importTracePresets(app)) },
      { label: 'Export Presets...', enabled: saved.length > 0, run: () => exportTracePresets(app) },
      '-',
      { label: 'Reset to Default', run: () => this.choosePreset(DEFAULT_TRACE_PRESET) },
    ];
  }

  private async savePreset(): Promise<void> {
    // Taken before the dialog opens, so the preset gets the options that were on show when the
    // command was chosen.
    const { options } = this.state;
    const preset = await saveTracePreset(this.app, options);
    if (!preset) return;
    saveTraceSettings(this.app.prefs, { preset: preset.id, options });
    // Patches the preset id alone. The options stay as they are and the key doesn't include the
    // preset, so nothing is traced again.
    this.changeTraces('Trace Options', { preset: preset.id });
    this.update();
  }

  private showPreset(): void {
    const known = this.preset.show(this.state.preset);
    // For custom settings `known` is null and no button is pressed. The same goes for a preset
    // without a button.
    for (const { id, el } of this.quick) el.ariaPressed = String(id === known?.id);
  }

  private showOptions(): void {
    const { options } = this.state;
    const { mode, palette } = options;
    this.mode.set(mode);
    this.palette.set(palette);
    this.palette.el.disabled = mode !== 'color';
    // Has to be set before the range and the value below, which are both looked up with it. In
    // mode `gray`, for example, the slider takes the range and the value of `grays`.
    this.amountKey = mode === 'bw' ? 'threshold' : mode === 'gray' ? 'grays' : 'colors';
    const labels = { bw: 'Threshold', gray: 'Grays', color: palette === 'auto' ? 'Max colors' : 'Colors' };
    this.amount.setLabel(labels[mode]);
    this.amount.setRange(...TRACE_RANGES[this.amountKey]);
    this.amount.set(options[this.amountKey]);
    // The colors come from the document here, so there is no amount to choose.
    this.amount.el.hidden = mode === 'color' && palette === 'swatches';
    for (const key of Object.keys(this.sliders) as (keyof typeof this.sliders)[])
      this.sliders[key].set(options[key]);
    // A stroke width has no use while strokes are off.
    this.sliders.strokeWidth.el.hidden = !options.strokes;
    this.detail.set(options.detail);
    this.method.set(options.method);
    for (const key of Object.keys(this.flags) as FlagKey[]) this.flags[key].input.checked = options[key];
  }

  /**
   * Shows progress, whether the result is out of date, and the statistics. Called for each
   * progress event, so it touches no option controls.
   */
  private updateStatus(): void {
    const { editor, app } = this;
    const traces = this.traces();
    // Traces without a job are left out, while a job that has just begun counts with a share of 0.
    const shares = traces.flatMap(({ id }) => app.traceService?.progress(editor!.doc, id) ?? []);
    // The job that is furthest along is shown: shares of 0.2 and 0.75 give "Tracing... 75%".
    const share = shares.length ? Math.max(...shares) : null;
    // A trace that has no result yet isn't counted as old, since there is no earlier result to
    // show.
    const isOld = traces.some(
      trace => trace.live.result && traceSourceImage(editor!.doc, trace) && isTraceStale(editor!.doc, trace),
    );
    this.bar.hidden = this.cancelButton.hidden = share === null;
    this.bar.value = share ?? 0;
    // Offered only if no job is running, as a running one already brings the result up to date.
    this.updateButton.hidden = share !== null || !isOld;
    const text =
      share === null ? (isOld ? 'Showing an earlier result.' : '') : `Tracing... ${Math.round(share * 100)}%`;
    // The element has the role `status`, so screen readers may announce each write. Equal text is
    // therefore not written again.
    if (this.status.textContent !== text) this.status.textContent = text;
    const results = traces.flatMap(({ live }) => live.result?.stats ?? []);
    const total = (key: 'paths' | 'anchors') => results.reduce((sum, stats) => sum + stats[key], 0);
    this.stats.paths.set(results.length ? total('paths') : null);
    this.stats.anchors.set(results.length ? total('anchors') : null);
    // Paths and anchors are added up, but colors may be shared between traces, so the largest
    // count is shown. Traces with 3 and 5 colors give 5, not 8. Without results each figure is set
    // to null.
    this.stats.colors.set(results.length ? Math.max(...results.map(({ colors }) => colors)) : null);
  }

  /**
   * Cancels or schedules the job of each selected trace. Without a trace service, only the status
   * is refreshed.
   */
  private eachJob(action: 'cancel' | 'schedule'): void {
    for (const { id } of this.traces()) this.app.traceService?.[action](this.editor!.doc, id);
    this.updateStatus();
  }

  /**
   * Creates a slider for one fixed option, with limits from `TRACE_RANGES`. It is called while the
   * fields are set up, and `apply` runs later, when a value is committed.
   */
  private slider(key: SliderKey, label: string, suffix: string) {
    const [min, max] = TRACE_RANGES[key];
    return traceSlider({ label, min, max, suffix, onCommit: value => this.apply({ [key]: value }) });
  }

  private flag(key: FlagKey, label: string) {
    return traceCheckbox(label, checked => this.apply({ [key]: checked }));
  }

  private command(id: string, label: string): HTMLButtonElement {
    return buildElement('button.btn', { type: 'button', onclick: () => this.app.commands.run(id) }, label);
  }
}
