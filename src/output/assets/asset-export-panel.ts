/*
 * Shows the export assets of the open document as tiles and exports them in the listed scales and
 * formats. The assets and scales are stored in the document, the zip choice in the preferences and
 * the chosen tiles in the grid; update reads these and sets the controls to match. Buttons and the
 * panel menu lead to the same private methods. An export takes the chosen assets, or the whole
 * list if none is chosen, and a second one can't start while it runs.
 */
import { canSaveToCirrane } from '../../files/deliver-files';
import { safeFileName, stripKnownExtension } from '../../files/format/file-names';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { deliverExport } from '../export/deliver-export';
import { allFormats } from '../export/formats';
import { renderScales } from '../export/render-scales';
import { ScaleList } from '../export/scale-list';
import { DEVICE_SCALES, type ExportScale, SCALES } from '../export/scales';
import { AssetGrid, renameAsset } from './asset-grid';
import {
  assetBounds,
  assetExportSettingsOf,
  assetNodeIds,
  DEFAULT_ASSET_EXPORT_SETTINGS,
  type ExportAsset,
  exportAssetsOf,
  updateExportAssets,
} from './assets';
import './asset-export-panel.css';

/** The formats that assets can be exported in. */
const FORMATS = [
  { value: 'png', label: 'PNG' },
  { value: 'jpeg', label: 'JPEG' },
  { value: 'webp', label: 'WebP' },
  { value: 'svg', label: 'SVG' },
  { value: 'pdf', label: 'PDF' },
];

/** Lists export assets and writes each of them in every listed scale and format. */
export class AssetExportPanel extends Panel {
  private readonly grid = new AssetGrid({
    onSelect: () => this.update(),
    // The deleted tile becomes the sole selection first, so other chosen tiles stay: with two
    // chosen, this removes one.
    onDelete: id => {
      this.grid.select([id]);
      this.removeChosen();
    },
  });
  /**
   * Filled by build and read by update, so build has to run first.
   */
  private controls!: Controls;
  /**
   * Blocks a second export while one is under way, and disables the button and the menu entry
   * meanwhile.
   */
  private isExporting = false;

  override build(): void {
    this.controls = this.buildControls();
    this.el.append(this.controls.closed, this.controls.open);
    // Runs even while the panel is hidden.
    this.app.on('closed', ({ doc }) => this.grid.leave(doc));
  }

  override update(): void {
    const { editor, controls } = this;
    controls.closed.hidden = !!editor;
    controls.open.hidden = !editor;
    if (!editor) return;
    const { doc } = editor;
    // The grid is switched to this document before its selection is counted below.
    this.grid.show(doc);
    controls.settings.show(assetExportSettingsOf(doc));
    const count = exportAssetsOf(doc).length;
    const chosen = this.grid.selected.size;
    controls.hint.hidden = count > 0;
    controls.collect.forEach(button => {
      button.disabled = !editor.hasSelection();
    });
    controls.selectArtwork.disabled = controls.remove.disabled = !chosen;
    controls.zip.checked = this.app.prefs.get('assetExportZip');
    controls.run.textContent = chosen ? `Export ${chosen} Selected...` : 'Export All...';
    controls.run.disabled = !count || this.isExporting;
  }

  override menu(): MenuSpec[] {
    const { editor, grid } = this;
    const assets = editor ? exportAssetsOf(editor.doc) : [];
    const chosen = this.chosen();
    const some = chosen.length > 0;
    // An asset counts as missing when none of its objects is left in the document; one with some
    // objects left doesn't.
    const isMissing = (asset: ExportAsset) => !!editor && !assetNodeIds(editor.doc, asset).length;
    const zips = this.app.prefs.get('assetExportZip');
    // Builds an entry that replaces the whole list of scales rather than adding to it.
    const settings = (label: string, scales: readonly ExportScale[]): MenuSpec => ({
      label,
      enabled: !!editor,
      run: () => this.changeSettings(scales),
    });
    return [
      { id: 'assetExport.single', label: 'Add Selection as Single Asset' },
      { id: 'assetExport.multiple', label: 'Add Selection as Multiple Assets' },
      '-',
      { label: 'Select All', enabled: assets.length > 0, run: () => grid.select(assets.map(({ id }) => id)) },
      { label: 'Deselect All', enabled: some, run: () => grid.select([]) },
      { label: 'Select Artwork', enabled: some, run: () => this.selectArtwork() },
      { label: 'Rename...', enabled: chosen.length === 1, run: () => this.askName(chosen[0]) },
      {
        label: chosen.length > 1 ? 'Remove Selected Assets' : 'Remove Selected Asset',
        enabled: some,
        run: () => this.removeChosen(),
      },
      {
        label: 'Remove Assets with Deleted Artwork',
        enabled: assets.some(isMissing),
        run: () => this.remove(isMissing),
      },
      '-',
      {
        label: some ? 'Export Selected Assets...' : 'Export All Assets...',
        enabled: assets.length > 0 && !this.isExporting,
        run: () => this.export(),
      },
      {
        label: 'Export Settings',
        submenu: [
          settings('iOS Scales', DEVICE_SCALES.ios),
          settings('Android Scales', DEVICE_SCALES.android),
          settings('Reset to 1x PNG', DEFAULT_ASSET_EXPORT_SETTINGS),
        ],
      },
      { label: 'Zip Several Files', checked: zips, run: () => this.setZip(!zips) },
      '-',
      { label: 'Sort by Name', enabled: assets.length > 1, run: () => this.sort() },
    ];
  }

  /**
   * The inferred return type defines Controls at the end, so a control returned here becomes
   * available to update without a separate declaration.
   */
  private buildControls() {
    const run = (id: string) => () => this.app.commands.run(id);
    const collect = [
      iconButton('asset-collect-one', 'Add Selection as One Asset', run('assetExport.single')),
      iconButton('asset-collect-each', 'Add Each Selected Object as an Asset', run('assetExport.multiple')),
    ];
    const selectArtwork = iconButton('target', 'Select Asset Artwork', () => this.selectArtwork());
    const remove = iconButton('trash', 'Remove Asset', () => this.removeChosen());
    const known = allFormats();
    const settings = new ScaleList({
      scales: DEFAULT_ASSET_EXPORT_SETTINGS,
      formats: FORMATS.filter(({ value }) => known.has(value)),
      // Takes the first entry of SCALES that is above 1 and not in use: with only 1 used, this is
      // 1.5. When none is left, it falls back to 1.
      nextScale: used => SCALES.find(scale => scale > 1 && !used.includes(scale)) ?? 1,
      removeLabel: 'Remove scale',
      noSuffix: 'None',
      onChange: scales => this.changeSettings(scales),
    });
    const zip: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      onchange: () => this.setZip(zip.checked),
    });
    const start = buildElement('button.btn.primary', { type: 'button', onclick: () => this.export() });
    const hint = emptyNote(
      'Select artwork and choose Add Selection, or Object > Collect For Export, to add assets.',
    );
    const open = buildElement(
      'div.asset-export',
      hint,
      this.grid.el,
      buildElement('div.asset-buttons', collect, buildElement('span.spacer'), selectArtwork, remove),
      buildElement('details', { open: true }, buildElement('summary', 'Export Settings'), settings.el),
      buildElement('div.asset-run', buildElement('label', zip, 'Zip several files'), start),
    );
    const closed = emptyNote('No document open.');
    return { closed, open, hint, collect, selectArtwork, remove, settings, zip, run: start };
  }

  /**
   * The grid's selection holds only ids. Filtering the document's list by them gives the assets in
   * list order and leaves out ids whose asset is gone.
   */
  private chosen(): ExportAsset[] {
    const { editor, grid } = this;
    return editor ? exportAssetsOf(editor.doc).filter(({ id }) => grid.selected.has(id)) : [];
  }

  private selectArtwork(): void {
    const { editor } = this;
    editor?.select(this.chosen().flatMap(asset => assetNodeIds(editor.doc, asset)));
  }

  /**
   * The editor is taken before the dialog opens, so the new name goes to the document that the
   * asset came from, even if another one is active by then. A canceled, blank or unchanged name
   * does nothing.
   */
  private async askName(asset: ExportAsset): Promise<void> {
    const { editor } = this;
    const answer = await this.app.dialogs.form<{ name: string }>({
      title: 'Rename Asset',
      fields: [{ key: 'name', label: 'Name', value: asset.name }],
    });
    const name = answer?.name.trim();
    if (editor && name && name !== asset.name) renameAsset(editor.doc, asset.id, name);
  }

  private removeChosen(): void {
    const { selected } = this.grid;
    this.remove(({ id }) => selected.has(id));
  }

  /**
   * Takes entries out of the asset list; the artwork itself stays in the document.
   */
  private remove(isUnwanted: (asset: ExportAsset) => boolean): void {
    const { editor } = this;
    if (editor)
      updateExportAssets(editor.doc, 'Remove Asset', assets => assets.filter(asset => !isUnwanted(asset)));
  }

  private sort(): void {
    const { editor } = this;
    // Numeric comparison puts Icon 2 before Icon 10, in the order of the default locale. compare
    // is bound to its collator, so it can be taken out and called alone.
    const { compare } = new Intl.Collator(undefined, { numeric: true });
    if (editor)
      updateExportAssets(editor.doc, 'Sort Assets', assets =>
        assets.toSorted((a, b) => compare(a.name, b.name)),
      );
  }

  /**
   * The scales are stored on the document's root, so each document has its own.
   */
  private changeSettings(assetExportSettings: readonly ExportScale[]): void {
    const doc = this.editor?.doc;
    doc?.transact('Export Settings', () => doc.updateRoot({ assetExportSettings }));
  }

  /**
   * The menu changes this too, so update brings the checkbox in line with the preference.
   */
  private setZip(zips: boolean): void {
    this.app.prefs.set('assetExportZip', zips);
    this.update();
  }

  /** Writes the selected assets in every scale and format, or all assets when none is selected. */
  private async export(): Promise<void> {
    const { app, editor } = this;
    if (!editor || this.isExporting) return;
    const { doc } = editor;
    const chosen = this.chosen();
    const wanted = chosen.length ? chosen : exportAssetsOf(doc);
    // The ids limit the region to the asset's own objects, so that neighbors within the rectangle
    // stay out. An asset without bounds gives no item.
    const items = wanted.flatMap(asset => {
      const rect = assetBounds(doc, asset);
      return rect ? [{ name: asset.name, region: { rect, ids: assetNodeIds(doc, asset) }, rect }] : [];
    });
    // Also reached when there are assets but none of those wanted has bounds.
    if (!items.length) {
      app.notify('Add artwork to Asset Export first.');
      return;
    }
    // Set before the export is awaited, so a second click finds it; update then disables the
    // button.
    this.isExporting = true;
    this.update();
    // For a document name that comes down to Poster, the zip is called Poster Assets.zip. 'Assets'
    // is passed as the fallback name.
    const name = safeFileName(stripKnownExtension(editor.name), 'Assets');
    const scales = assetExportSettingsOf(doc);
    // The callback renders from the document it is handed, not from doc, while the items and
    // scales were worked out from doc beforehand.
    await deliverExport(app, editor, (still, controls) => renderScales(app, still, items, scales, controls), {
      dest: canSaveToCirrane(app) ? 'cirrane' : 'device',
      zip: app.prefs.get('assetExportZip'),
      zipName: `${name} Assets.zip`,
    });
    this.isExporting = false;
    this.update();
  }
}

type Controls = ReturnType<AssetExportPanel['buildControls']>;
