import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The color model of the Color panel. */
    colorPanelMode: string;
  }
}
declarePreferences({ colorPanelMode: 'rgb' });

/** Switches the Color panel to CMYK for CMYK documents and back to RGB for others. */
export function syncColorPanelMode({ editor, prefs }: App): void {
  const printed = editor?.doc.root.colorMode === 'CMYK';
  if (!editor || printed === (prefs.get('colorPanelMode') === 'cmyk')) return;
  prefs.set('colorPanelMode', printed ? 'cmyk' : 'rgb');
}

/** Sets the color mode of a document. Existing colors don't change. */
function setDocumentColorMode(app: App, { doc }: Editor, colorMode: 'RGB' | 'CMYK'): void {
  if (doc.root.colorMode !== colorMode)
    doc.transact('Document Color Mode', () => doc.updateRoot({ colorMode }));
  syncColorPanelMode(app);
}

const command = (id: string, label: string, mode: 'RGB' | 'CMYK'): Command => ({
  id: `file.colorMode.${id}`,
  label,
  choice: true,
  enabled: hasEditor,
  checked: ({ editor }) => !!editor && (editor.doc.root.colorMode === 'CMYK') === (mode === 'CMYK'),
  run: app => app.editor && setDocumentColorMode(app, app.editor, mode),
});

export const COLOR_MODE_COMMANDS: readonly Command[] = [
  command('cmyk', 'CMYK Color', 'CMYK'),
  command('rgb', 'RGB Color', 'RGB'),
];
