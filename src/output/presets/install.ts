/*
 * Registers an icon, a panel and three commands for output presets. The panel and the preset
 * modules sit behind dynamic imports, so installing only puts the entries in place and loading
 * waits for first use. All three commands share one dialog and differ in the preset kind they pass
 * to it, after awaiting the module of that kind.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';

const manager = loadOnce(() => import('./preset-manager'));
const flattenerPresets = loadOnce(() => import('../flatten/flattener-presets'));
const printPresets = loadOnce(() => import('../print/print-presets'));
const pdfPresets = loadOnce(() => import('../pdf/pdf-presets'));

/** Installs the preset managers for output and the Flattener Preview panel. */
export function installOutputPresets(app: App): void {
  addIcons({
    'panel-flattener': [
      ['path', { d: 'm12 3 9 5-9 5-9-5z' }],
      ['path', { d: 'm3 12 9 5 9-5', 'stroke-dasharray': '2 2.5' }],
      ['path', { d: 'm3 16 9 5 9-5' }],
    ],
  });
  app.registerPanel(
    lazyPanel(
      { id: 'flattenerPreview', title: 'Flattener Preview', icon: 'panel-flattener' },
      async () => (await import('../flatten/flattener-preview-panel')).FlattenerPreviewPanel,
    ),
  );
  app.commands.register([
    {
      id: 'edit.flattenerPresets',
      label: 'Transparency Flattener Presets...',
      run: async app => {
        // Kinds enter the registry when their module is imported, and `presetKind` throws for an
        // unknown id. This await therefore has to come before the dialog opens.
        await flattenerPresets();
        return (await manager()).presetManagerDialog(app, 'flattener');
      },
    },
    {
      id: 'edit.printPresets',
      label: 'Print Presets...',
      run: async app => {
        await printPresets();
        return (await manager()).presetManagerDialog(app, 'print');
      },
    },
    {
      id: 'edit.pdfPresets',
      label: 'PDF Presets...',
      run: async app => {
        await pdfPresets();
        return (await manager()).presetManagerDialog(app, 'pdf');
      },
    },
  ]);
}
