import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';
import { addOpeningSnapshot } from './snapshots';

/** Installs what brings earlier states of a document back: its history and its snapshots. */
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
  eachDocument(app, doc => {
    // Whoever opens a document may still have something to add to it.
    queueMicrotask(() => {
      const editor = app.editors.find(each => each.doc === doc);
      if (editor) addOpeningSnapshot(editor, app.prefs);
    });
    return doc.on('history', () => app.editor?.doc === doc && app.dock.update());
  });
}
