/*
 * Registers the Asset Export panel, its icons and two commands that collect the selected objects.
 * The panel and the asset functions are imported dynamically, so installing needs neither of them.
 * Both commands share `collect`, which adds the assets, opens the panel and reports how many were
 * added.
 */
import { loadOnce } from '../../base/load-once';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import { hasSelectedObjects } from '../../shell/commands/conditions';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';
import { ASSET_ICONS } from './asset-icons';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether several exported assets are packed into one zip file. */
    assetExportZip: boolean;
  }
}
declarePreferences({ assetExportZip: true });

const assets = loadOnce(() => import('./assets'));

/** Installs the Asset Export panel and its commands. */
export function installAssetExport(app: App): void {
  const collect = (single: boolean) => async () => {
    const { collectAssets } = await assets();
    // Read after the import, since the active editor or its selection may have changed in the
    // meantime; hence also the check below.
    const { editor } = app;
    if (!editor?.hasSelection()) return;
    // With three top-level objects selected, `length` is 1 if `single` is set and 3 otherwise.
    const { length } = collectAssets(editor.doc, editor.topSelection(), { single });
    app.openPanel('assetExport');
    app.notify(`Added ${length} ${length === 1 ? 'asset' : 'assets'} to Asset Export.`, { polite: true });
  };
  addIcons(ASSET_ICONS);
  app.registerPanel(
    lazyPanel(
      { id: 'assetExport', title: 'Asset Export', icon: 'panel-asset-export' },
      async () => (await import('./asset-export-panel')).AssetExportPanel,
    ),
  );
  app.commands.register([
    {
      id: 'assetExport.single',
      label: 'As Single Asset',
      enabled: hasSelectedObjects,
      run: collect(true),
    },
    {
      id: 'assetExport.multiple',
      label: 'As Multiple Assets',
      enabled: hasSelectedObjects,
      run: collect(false),
    },
  ]);
}
