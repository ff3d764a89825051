import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';

/** Installs the panel of what changes from one version of the artwork to the next. */
export function installVariables(app: App): void {
  app.registerPanel(
    lazyPanel(
      { id: 'variables', title: 'Variables', icon: 'panel-variables' },
      async () => (await import('./variables-panel')).VariablesPanel,
    ),
  );
}
