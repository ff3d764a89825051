/*
 * Connects snapshots, the History panel, saved versions and user templates to an app. Each
 * document gets its opening snapshot in a microtask, and its history events refresh the dock while
 * it is the active one. Versions and templates share one choice of storage backends, and their
 * stores are put on the app for other code. The panel and the version dialog are imported on
 * demand.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import { hasEditor } from '../../shell/commands/conditions';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';
import { lastingBackends } from '../lasting-backends';
import { saveAsTemplate, TemplateStore } from '../new-document/user-templates';
import { makeMemoryBackend } from '../store/storage-backend';
import { addOpeningSnapshot } from './snapshots';
import { VersionStore } from './version-store';

const versionDialog = loadOnce(() => import('./version-history-dialog'));

/** Installs the History panel, snapshots, and saved versions. */
export function installVersions(app: App): void {
  addIcons({
    'snapshot-state': [
      ['rect', { x: '4', y: '6', width: '16', height: '13', rx: '2' }],
      ['path', { d: 'M9 6l1.5-2h3L15 6' }],
      ['circle', { cx: '12', cy: '12.5', r: '3' }],
    ],
    'history-state': [
      ['rect', { x: '6', y: '3', width: '12', height: '18', rx: '1.5' }],
      ['path', { d: 'M9 8h6M9 12h6M9 16h4' }],
    ],
  });
  app.registerPanel(
    lazyPanel(
      { id: 'history', title: 'History', icon: 'panel-history' },
      async () => (await import('./history-panel')).HistoryPanel,
    ),
  );
  keepDocuments(app);
  eachDocument(app, doc => {
    // Delayed, since the code that opens a document may still change it.
    queueMicrotask(() => {
      // If no editor has the document by the time the microtask runs, no snapshot is taken.
      const editor = app.editors.find(each => each.doc === doc);
      if (editor) addOpeningSnapshot(editor, app.prefs);
    });
    // Changes to the snapshot list emit this event too. Those of an inactive document don't update
    // the dock.
    return doc.on('history', () => app.editor?.doc === doc && app.dock.update());
  });
}

/** Installs the storage of versions and user templates. */
function keepDocuments(app: App): void {
  // Created once here, not inside the function below, so that what is kept in memory is found
  // again by the next call.
  const memory = makeMemoryBackend();
  const backends = () => {
    const lasting = lastingBackends(app);
    return lasting.length ? lasting : [memory];
  };
  const templates = new TemplateStore(backends);
  const versions = new VersionStore(backends);
  app.userTemplates = templates;
  app.versions = versions;
  app.commands.register([
    {
      id: 'file.saveAsTemplate',
      label: 'Save as Template...',
      enabled: hasEditor,
      run: () => saveAsTemplate(app, templates),
    },
    {
      id: 'file.versionHistory',
      label: 'Version History',
      enabled: hasEditor,
      run: async () => (await versionDialog()).openVersionHistory(app, versions),
    },
  ]);
}
