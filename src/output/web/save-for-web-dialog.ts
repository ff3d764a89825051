/*
 * Lets the user set how each slice is optimized, shows the results and exports them. The choices
 * live in one OptimizedArea: the controls write patches into it, it calls back when its status or
 * a picture changes, and the controls are then filled again from it. Choosing an area rebuilds the
 * slice list, then shows the selection, then redraws. Document and preferences stay untouched
 * until the dialog closes with an answer; the choices are then stored first, and files are made
 * after that.
 */
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';
import { optionElements } from '../../shell/ui/small-controls';
import { baseExportName, deliverExport, saveToChoice } from '../export/deliver-export';
import { type IndexedEncoder, indexedEncoder } from './encode-beside-page';
import { imageSizeControls } from './image-size-controls';
import { DEFAULT_SETTINGS, lastChoices } from './optimize-settings';
import { OptimizedArea } from './optimized-area';
import { PreviewPanes } from './preview-panes';
import { group, settingsControls } from './settings-controls';
import { type FinishedSlices, previewInBrowser, sliceFiles } from './slice-files';
import { sliceSelection } from './slices/slice-selection';
import type { SliceRow } from './slices/slice-table';
import { sliceDefaultName, sliceNumber, slicesClipToArtboards, updateSlices } from './slices/slices';
import './save-for-web.css';

type Answer = 'preview' | 'done' | 'save' | undefined;

/** Opens the Save for Web dialog, which optimizes slices and saves them with an HTML page. */
export async function saveForWebDialog(app: App, editor: Editor): Promise<void> {
  // run() is awaited up to the end of the export, because finish() may still need the encoder for
  // a last update. The finally block ends it after a cancel or an error too.
  const encoder = indexedEncoder();
  try {
    await new SaveForWeb(app, editor, encoder).run();
  } finally {
    encoder.end();
  }
}

class SaveForWeb {
  private readonly app: App;
  private readonly editor: Editor;
  private readonly area: OptimizedArea;
  private readonly panes: PreviewPanes;
  /**
   * Field initializers run before the constructor body, so this.area isn't set yet here. The
   * callback reads it only when it is called.
   */
  private readonly settings = settingsControls(patch => {
    this.area.change(patch);
  });
  private readonly imageSize;
  private readonly colorTable = buildElement('div.web-colors', { role: 'img', 'aria-label': 'Color table' });
  private readonly colorGroup = group('Color Table', [this.colorTable]);
  private readonly artboard = buildElement('select');
  private readonly slice = buildElement('select');
  private readonly rows;
  private readonly dest;
  /**
   * A working copy of the document's setting. Only keepChoices() writes it back.
   */
  private clips: boolean;
  private artboardIndex: number;

  constructor(app: App, editor: Editor, encoder: IndexedEncoder) {
    this.app = app;
    this.editor = editor;
    const { settings, percent, antialias, export: rows, dest } = lastChoices(app.prefs);
    this.clips = slicesClipToArtboards(editor.doc);
    this.artboardIndex = editor.activeArtboard;
    // The panes need the area, and the area's callbacks need the panes. So the area comes first,
    // and its callbacks look up this.panes when they run; none may fire before the panes are
    // assigned.
    this.area = new OptimizedArea(
      { app, editor, encoder },
      { defaults: { ...DEFAULT_SETTINGS, ...settings }, percent, antialias },
      { onStatus: text => this.panes.say(text), onPicture: () => this.refresh() },
    );
    this.panes = new PreviewPanes(this.area, () => this.showSelection());
    this.imageSize = imageSizeControls(this.area, this.clips, clips => {
      this.clips = clips;
      this.chooseArea();
    });
    this.rows = formKit.select(
      [
        { value: 'all', label: 'All slices' },
        { value: 'selected', label: 'Selected slices' },
        { value: 'user', label: 'User slices' },
      ],
      rows,
    );
    this.dest = saveToChoice(app, formKit, dest);
    const { artboards } = editor.doc;
    this.artboard.append(
      ...optionElements(
        artboards.map(({ name }, i) => ({ value: i, label: `${i + 1}. ${name || `Artboard ${i + 1}`}` })),
      ),
    );
    this.artboard.addEventListener('change', () => {
      // The options are in the order of the document's artboards, so the position in the list is
      // the artboard's index.
      this.artboardIndex = this.artboard.selectedIndex;
      this.chooseArea();
    });
    this.slice.addEventListener('change', () => {
      // An empty set stands for all slices.
      this.area.selected = new Set(this.slice.value === 'all' ? [] : [this.slice.value]);
      this.showSelection();
    });
  }

  async run(): Promise<void> {
    const { app, area, panes, settings, imageSize } = this;
    this.chooseArea();
    const controls = buildElement(
      'div.web-controls.form-rows',
      settings.groups,
      imageSize.el,
      this.colorGroup,
      group('Export', [
        formKit.row('Artboard', this.artboard),
        formKit.row('Slice', this.slice),
        formKit.row('Save', this.rows),
        this.dest?.el,
      ]),
    );
    const answer = (await app.dialogs.open({
      title: 'Save for Web',
      className: 'save-for-web',
      body: buildElement('div.web-columns', panes.el, controls),
      initialFocus: () => settings.firstField,
      buttons: [
        { label: 'Preview in Browser', value: 'preview', left: true },
        { label: 'Cancel' },
        { label: 'Done', value: 'done' },
        { label: 'Save', value: 'save', primary: true },
      ],
    })) as Answer;
    // Both end whatever the answer is. finish() calls area.update() after this, so stop() must
    // leave the area able to update once more.
    panes.end();
    area.stop();
    // Cancel has no value. Returning here drops all changes, since none has left the area yet.
    if (!answer) return;
    this.keepChoices();
    if (answer !== 'done') await this.finish(answer);
  }

  /** Switches to the chosen artboard, or to all artwork. */
  private chooseArea(): void {
    const { area, clips, artboard, imageSize } = this;
    // Without clipping the area is chosen with index 0, but artboardIndex keeps its value, so
    // turning clipping on again returns to the same artboard.
    area.choose(clips ? this.artboardIndex : 0, clips);
    artboard.disabled = !clips || artboard.options.length < 2;
    // With clipping, the list shows the artboard that the area really took, not the one asked for.
    artboard.selectedIndex = clips ? area.area.artboard : this.artboardIndex;
    // The rows differ from area to area, so the list is rebuilt. This must come before
    // showSelection(), which can only select an option that exists.
    this.slice.replaceChildren(
      ...optionElements([
        { value: 'all', label: 'All slices' },
        ...area.rows.map(row => ({ value: row.id, label: `${sliceNumber(row.number)} ${this.nameOf(row)}` })),
      ]),
    );
    imageSize.refresh();
    this.showSelection();
  }

  private nameOf({ id, slice, number }: SliceRow): string {
    if (!slice) return id === 'whole' ? 'Whole artboard' : 'Auto slice';
    return slice.name || sliceDefaultName(this.editor.name, number);
  }

  /** Updates the controls to the selected slices. */
  private showSelection(): void {
    const { area, slice, settings } = this;
    const [id, ...others] = area.selected;
    // The list can show one slice or all of them. With several selected it shows "all", though
    // area.selected still holds just those.
    slice.value = id && !others.length ? id : 'all';
    settings.show(area.settings);
    this.refresh();
  }

  private refresh(): void {
    const { area, panes, colorTable, colorGroup } = this;
    panes.refresh();
    // With several targets, the table shows the palette of the first. No target, no result yet or
    // a format without a palette all give undefined, which hides the group and empties it.
    const palette = area.results.get(area.targets[0]?.id)?.palette;
    colorGroup.hidden = !palette;
    colorTable.replaceChildren(
      ...(palette ?? []).map(([r, g, b]) =>
        buildElement('span', { style: { backgroundColor: `rgb(${r}, ${g}, ${b})` } }),
      ),
    );
  }

  /** Stores the general settings in the preferences and those of slices in the document. */
  private keepChoices(): void {
    const { app, editor, area, clips, rows, dest } = this;
    const { doc } = editor;
    const { defaults, percent, antialias } = area.choices;
    app.prefs.set('saveForWeb', {
      settings: defaults,
      percent,
      antialias,
      export: rows.value as 'all' | 'selected' | 'user',
      dest: dest?.get() ?? 'device',
    });
    // Changes are keyed by slice id. Only slices stored in the document can keep them, so ids of
    // other rows are passed over.
    const changed = (doc.root.slices ?? []).filter(({ id }) => area.changes.has(id));
    const clipChanges = clips !== slicesClipToArtboards(doc);
    // Returning early avoids a transaction that changes nothing.
    if (!changed.length && !clipChanges) return;
    // The new values win over the stored ones and the rest stays: { format: 'gif', colors: 32 }
    // changed by { format: 'jpeg' } becomes { format: 'jpeg', colors: 32 }.
    const patches = new Map(
      changed.map(slice => [slice.id, { export: { ...slice.export, ...area.changes.get(slice.id) } }]),
    );
    // The document can be read-only. The files are saved anyway.
    void app.commands.attempt(() =>
      doc.transact(clipChanges ? 'Clip Slices to Artboard' : 'Save for Web Settings', () => {
        // Both changes share one transaction, so they are undone together. If both occur, the step
        // is named after the clipping.
        if (clipChanges) doc.updateRoot({ sliceClip: clips });
        if (changed.length) updateSlices(doc, patches);
      }),
    );
  }

  private async finish(answer: 'preview' | 'save'): Promise<void> {
    const { app, editor, area, dest } = this;
    const rows = this.wantedRows();
    // The choices are already stored at this point, so they are kept even if there is nothing to
    // save.
    if (!rows.length) {
      app.notify('No slices to save: select slices or choose All slices.', { error: true });
      return;
    }
    const base = baseExportName(editor);
    // A function rather than a value, so that deliverExport() decides when the slices are encoded.
    const finished = async (): Promise<FinishedSlices> => {
      await area.update();
      // Read only after the update, so that the files get the finished results and the scale that
      // belongs to them.
      const { results, scale } = area;
      return { doc: editor.doc, area: area.area, rows, results, scale, base };
    };
    if (answer === 'preview') previewInBrowser(await finished());
    else
      await deliverExport(app, editor, async () => sliceFiles(await finished()), {
        dest: dest?.get(),
        zip: true,
        zipName: `${base}.zip`,
      });
  }

  private wantedRows(): readonly SliceRow[] {
    const { area, editor, rows } = this;
    if (rows.value === 'all') return area.rows;
    // The row "whole" counts as a user slice even if its kind is "auto". Otherwise a drawing
    // without slices would save nothing.
    if (rows.value === 'user') return area.rows.filter(({ id, kind }) => kind !== 'auto' || id === 'whole');
    const selected = sliceSelection(editor);
    // A slice counts if it is selected in the dialog or in the editor. If neither has a selection,
    // the result is empty and finish() reports it.
    return area.rows.filter(({ id }) => area.selected.has(id) || selected.has(id));
  }
}
