/*
 * Registers the commands that open the preset manager for print and PDF presets. The dialog and
 * both preset modules are imported dynamically, when a command runs.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';

const manager = loadOnce(() => import('./preset-manager'));
const printPresets = loadOnce(() => import('../../output/print/print-presets'));
const pdfPresets = loadOnce(() => import('./pdf-presets'));

/** Registers the managers of the presets for output. */
export function installOutputPresets(app: App): void {
  app.commands.register([
    {
      id: 'edit.printPresets',
      label: 'Print Presets...',
      run: async app => {
        // The result is unused; the wait makes sure that the print preset module has run before
        // the dialog opens.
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
