/*
 * Lists the Help menu commands; the news and system info modules are imported through loaders kept
 * at module level, so building the menu does not need either dialog's code.
 */
import { loadOnce } from '../../base/load-once';
import type { Command } from '../commands/command';

const news = loadOnce(() => import('./news'));
const systemInfo = loadOnce(() => import('./system-info'));

/** The additional commands of the Help menu. */
export const HELP_COMMANDS: readonly Command[] = [
  { id: 'help.welcome', label: 'Welcome Screen', run: app => app.showHome() },
  {
    id: 'help.whatsNew',
    label: "What's New...",
    run: async app => (await news()).showNews(app),
  },
  {
    id: 'help.systemInfo',
    label: 'System Info...',
    run: async app => (await systemInfo()).openSystemInfo(app),
  },
];
