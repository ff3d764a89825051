/*
 * Shows in a panel which artwork of the active document a flattener preset would change. `refresh`
 * runs the analysis and remembers the document and version it belongs to, `draw` turns the stored
 * analysis into a highlighted picture, and `showStatus` puts the result into words. Edits to the
 * document don't repeat the analysis: the picture is redrawn after a pause and the status asks for
 * a refresh. A change of preset, values or overprint mode analyzes again at once, while another
 * highlight just redraws.
 */
import { pluralCount } from '../../base/plural-count';
import type { DocumentView } from '../../core/document/document-view';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import {
  emptyNote,
  iconButton,
  optionElements,
  propertyRow,
  selectField,
} from '../../shell/ui/small-controls';
import { savePresetAs } from '../presets/name-preset';
import { listPresets, storePreset } from '../presets/preset-registry';
import { type FlattenerControls, flattenerControls } from './flattener-controls';
import { FlattenerPicture } from './flattener-picture';
import type { FlattenerPreset } from './flattener-preset';
import { FLATTENER_PRESETS, USUAL_FLATTENER } from './flattener-presets';
import {
  analyzeFlattening,
  type FlattenAnalysis,
  flattenerHighlight,
  type HighlightMode,
} from './flattening-analysis';
import type { OverprintMode } from './has-transparency';
import './flattener-preview.css';

const FLATTENER_HIGHLIGHTS: readonly { value: HighlightMode; label: string }[] = [
  { value: 'none', label: 'None (Color Preview)' },
  { value: 'complex', label: 'Rasterized Complex Regions' },
  { value: 'transparent', label: 'Transparent Objects' },
  { value: 'affected', label: 'All Affected Objects' },
  { value: 'links', label: 'Affected Linked Files' },
  { value: 'patterns', label: 'Expanded Patterns' },
  { value: 'strokes', label: 'Outlined Strokes' },
  { value: 'text', label: 'Outlined Text' },
  { value: 'rasterFill', label: 'Raster-fill Text and Strokes' },
  { value: 'rasterized', label: 'All Rasterized Regions' },
];

const OVERPRINTS: readonly { value: OverprintMode; label: string }[] = [
  { value: 'preserve', label: 'Preserve Overprint' },
  { value: 'simulate', label: 'Simulate Overprint' },
  { value: 'discard', label: 'Discard Overprint' },
];

/** Delay after the last change before the preview is updated, in milliseconds. Avoids slowing down drags. */
const REST = 150;

/** Previews the effect of a flattener preset on the active document. */
export class FlattenerPreviewPanel extends Panel {
  private mode: HighlightMode = 'complex';
  private overprint: OverprintMode = 'preserve';
  /** Empty for custom values. */
  private presetName = USUAL_FLATTENER;
  /**
   * Replaced as a whole and not changed in place, because it can be the object of a built-in
   * preset.
   */
  private values: FlattenerPreset = FLATTENER_PRESETS[USUAL_FLATTENER];
  private analysis: FlattenAnalysis | null = null;
  /**
   * What `analysis` was made from. Comparing it with the current state tells whether another
   * document is active or the same one was edited.
   */
  private analyzed: { doc: DocumentView; version: number | undefined } | null = null;
  private showsOptions = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly picture = new FlattenerPicture();
  private readonly note = emptyNote('Open a document to preview flattening.');
  private readonly status = buildElement('p.flattener-status', { role: 'status' });
  private readonly presets = selectField('Flattener preset', [], null, name => this.choosePreset(name));
  private readonly optionsButton = buildElement('button.btn.small', {
    type: 'button',
    onclick: () => this.toggleOptions(),
  });
  private readonly content = buildElement('div.flattener-preview');
  /**
   * Assigned in `build`, which has to run before anything that sets or hides the controls.
   */
  private controls!: FlattenerControls;

  override build(): void {
    const { picture } = this;
    // Runs on user input. Edited values no longer belong to a named preset, so the name is cleared
    // before `fillPresets` selects 'Custom'.
    this.controls = flattenerControls(this.values, values => {
      this.values = values;
      this.presetName = '';
      this.fillPresets();
      this.refresh();
    });
    // Every highlight is derived from the same analysis, so a redraw is enough.
    const highlight = selectField('Highlight', FLATTENER_HIGHLIGHTS, this.mode, mode => {
      this.mode = mode as HighlightMode;
      this.draw();
    });
    // The overprint mode is an input of the analysis, which therefore has to run again.
    const overprint = selectField('Overprint', OVERPRINTS, this.overprint, mode => {
      this.overprint = mode as OverprintMode;
      this.refresh();
    });
    const refresh = buildElement(
      'button.btn.small',
      { type: 'button', onclick: () => this.refresh() },
      icon('refresh-cw', 14),
      'Refresh',
    );
    this.content.append(
      propertyRow('Highlight', highlight.el),
      propertyRow('Overprint', overprint.el),
      propertyRow('Preset', this.presets.el),
      buildElement('div.flattener-buttons', refresh, this.optionsButton),
      this.controls.el,
      picture.canvas,
      buildElement(
        'div.flattener-buttons',
        iconButton('zoom-out', 'Zoom out', picture.zoomOut),
        iconButton('maximize', 'Fit artboard', () => picture.fit()),
        iconButton('zoom-in', 'Zoom in', picture.zoomIn),
      ),
      this.status,
    );
    this.el.append(this.note, this.content);
    // Passing false explicitly gives the button its first label and `ariaExpanded` state, besides
    // hiding the controls.
    this.toggleOptions(false);
    this.fillPresets();
    this.app.own(
      this.app.prefs.on('change', ({ key }) => {
        // Keeps the menu current when presets are stored or deleted elsewhere.
        if (key === 'flattenerPresets') this.fillPresets();
      }),
    );
  }

  /**
   * Without an analysis `draw` and `showStatus` do nothing, and the next `update` with a document
   * starts afresh.
   */
  override forget(): void {
    this.analysis = this.analyzed = null;
    this.picture.forgetView();
  }

  override update(): void {
    const doc = this.editor?.doc;
    this.note.hidden = !!doc;
    this.content.hidden = !doc;
    if (!doc) return;
    // Another document is analyzed right away and fitted anew, since the old zoom and position
    // mean nothing for it. For the same document the old analysis stays.
    if (this.analyzed?.doc !== doc) {
      this.picture.forgetView();
      this.refresh();
      return;
    }
    this.showStatus();
    // Each update restarts the wait, so a drag with updates closer than 150 ms leads to one redraw
    // at its end. The status above is not delayed.
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.draw(), REST);
  }

  override menu(): MenuSpec[] {
    const enabled = !!this.editor;
    const isOwn = !!this.presetName && !Object.hasOwn(FLATTENER_PRESETS, this.presetName);
    return [
      { label: 'Refresh', enabled, run: () => this.refresh() },
      { label: this.showsOptions ? 'Hide Options' : 'Show Options', run: () => this.toggleOptions() },
      { label: 'Zoom to Fit', enabled, run: () => this.picture.fit() },
      '-',
      { label: 'Save Flattener Preset...', run: () => this.savePreset() },
      {
        label: 'Redefine Preset',
        enabled: isOwn,
        run: () => storePreset(this.app, 'flattener', this.presetName, this.values),
      },
    ];
  }

  private refresh(): void {
    const doc = this.editor?.doc;
    if (!doc) return;
    // Stored before drawing, even if the panel is hidden, so a later `draw` finds a result that
    // matches `analyzed`.
    this.analysis = analyzeFlattening(doc, this.values, { overprint: this.overprint });
    this.analyzed = { doc, version: doc.nodesVersion };
    this.draw();
  }

  private draw(): void {
    const { editor, analysis, mode, overprint } = this;
    // A hidden panel skips the drawing work.
    if (!editor || !analysis || !this.visible) return;
    this.showStatus();
    const highlight = mode === 'none' ? null : flattenerHighlight(analysis, mode);
    const area = editor.artboard() ?? { x: 0, y: 0, w: 612, h: 792 };
    // The picture gets the live document but highlights from the last analysis, so after an edit
    // the two can differ until the next refresh. Overprinting is shown just for 'simulate'.
    this.picture.show(
      { doc: editor.doc, area, highlight, overprint: overprint === 'simulate' },
      this.el.clientWidth,
    );
  }

  private showStatus(): void {
    const { analysis, analyzed, mode } = this;
    if (!analysis || !analyzed) return;
    let text: string;
    if (mode === 'none') text = `${pluralCount(analysis.affected.size, 'object')} affected by transparency.`;
    else {
      const { ids, rects } = flattenerHighlight(analysis, mode);
      const { label } = FLATTENER_HIGHLIGHTS.find(({ value }) => value === mode)!;
      // These two modes mark areas and are counted by rectangles, the others by object ids. The
      // text reads, for example, 'Rasterized Complex Regions: 0 regions.' or 'All Affected
      // Objects: 2 objects.'
      const showsPlaces = mode === 'complex' || mode === 'rasterized';
      text = `${label}: ${showsPlaces ? pluralCount(rects.length, 'region') : pluralCount(ids.size, 'object')}.`;
    }
    // The version was copied at analysis time, while `doc` is the live document, so any later
    // change of its nodes shows up as a difference.
    if (analyzed.doc.nodesVersion !== analyzed.version) text += ' The document changed: Refresh to update.';
    // Setting the same text again would make screen readers repeat it.
    if (this.status.textContent !== text) this.status.textContent = text;
  }

  private choosePreset(name: string): void {
    const preset = listPresets(this.app, 'flattener').find(each => each.name === name);
    if (preset) {
      this.presetName = name;
      this.values = preset.values;
      // Relies on `set` not calling `onChange`, which would clear the name just chosen.
      this.controls.set(preset.values);
    }
    this.refresh();
  }

  private fillPresets(): void {
    const names = listPresets(this.app, 'flattener').map(({ name }) => name);
    // If the named preset is gone, its values stay in use as custom ones.
    if (!names.includes(this.presetName)) this.presetName = '';
    const options = names.map(name => ({ value: name, label: name }));
    this.presets.el.replaceChildren(...optionElements([...options, { value: '', label: 'Custom' }]));
    // Replacing the options loses the selection, so it has to be set again afterwards.
    this.presets.set(this.presetName);
  }

  private toggleOptions(shows = !this.showsOptions): void {
    this.showsOptions = shows;
    this.controls.el.hidden = !shows;
    this.optionsButton.textContent = shows ? 'Hide Options' : 'Show Options';
    this.optionsButton.ariaExpanded = String(shows);
  }

  private async savePreset(): Promise<void> {
    const name = await savePresetAs(this.app, 'flattener', this.values);
    // Without a name nothing was saved, and the current selection stays.
    if (!name) return;
    // Set before filling the menu, because `fillPresets` selects whatever name is stored here.
    this.presetName = name;
    this.fillPresets();
  }
}
