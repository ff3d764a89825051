import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { typeTargets } from '../../type/attributes/type-targets';

const dialogs = loadOnce(() => import('./type-dialogs'));

const COMMANDS: readonly Command[] = [
  {
    id: 'type.hyphenation',
    label: 'Hyphenation...',
    enabled: hasEditor,
    run: async app => (await dialogs()).openHyphenationDialog(app),
  },
  {
    id: 'type.justification',
    label: 'Justification...',
    enabled: hasEditor,
    run: async app => (await dialogs()).openJustificationDialog(app),
  },
  {
    id: 'type.areaOptions',
    label: 'Area Type Options...',
    enabled: app => typeTargets(app).some(({ kind }) => kind === 'area'),
    run: async app => (await dialogs()).openAreaTypeOptions(app),
  },
  {
    id: 'type.underlineOptions',
    label: 'Underline Options...',
    enabled: hasEditor,
    run: async app => (await dialogs()).openDecorationOptions(app, 'underline'),
  },
  {
    id: 'type.strikeOptions',
    label: 'Strikethrough Options...',
    enabled: hasEditor,
    run: async app => (await dialogs()).openDecorationOptions(app, 'strike'),
  },
];

/** Installs the dialogs for type settings, all with a preview. */
export function installTypeDialogs(app: App): void {
  app.commands.register(COMMANDS);
}
