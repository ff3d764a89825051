import type { Command } from '../commands/command';

/** The commands of the Help menu that are not the window's own. */
export const HELP_COMMANDS: readonly Command[] = [
  { id: 'help.welcome', label: 'Welcome Screen', run: app => app.showHome() },
  {
    id: 'help.whatsNew',
    label: "What's New...",
    run: async app => (await import('./help-news')).showNews(app),
  },
  {
    id: 'help.systemInfo',
    label: 'System Info...',
    run: async app => (await import('./help-system-info')).openSystemInfo(app),
  },
];
