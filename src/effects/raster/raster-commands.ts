import { loadOnce } from '../../base/load-once';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects } from '../../shell/commands/conditions';

const dialogs = loadOnce(() => import('./raster-dialogs'));

/** The commands for rasterizing and for the document's raster settings. */
export const RASTER_COMMANDS: readonly Command[] = [
  {
    id: 'effect.rasterSettings',
    label: 'Document Raster Effects Settings...',
    enabled: hasEditor,
    run: async app => (await dialogs()).openDocumentRasterSettings(app),
  },
  {
    id: 'object.rasterize',
    label: 'Rasterize...',
    enabled: hasSelectedObjects,
    run: async app => (await dialogs()).rasterizeObjectCommand(app),
  },
];
