/*
 * Registers the character and paragraph panels with the app and adds matching sections to the
 * Properties panel. The code that builds them is imported inside functions, so loading this module
 * does not load it. The sections apply only while there is text to act on.
 */
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { Editor } from '../../core/editor/editor';
import { fontEvents } from '../../engines/type/fonts/load-fonts';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { extraSections, lateSection, type PropertiesSection } from '../../shell/panels/properties-section';
import { selectedTextNodes } from '../../type/attributes/type-targets';

const PANELS = [
  lazyPanel(
    { id: 'character', title: 'Character', icon: 'type', shortcut: 'Mod+T' },
    async () => (await import('./type-panel')).CharacterPanel,
  ),
  lazyPanel(
    { id: 'paragraph', title: 'Paragraph', icon: 'pilcrow', shortcut: 'Alt+Mod+T' },
    async () => (await import('./type-panel')).ParagraphPanel,
  ),
];

/**
 * Shared by both sections, so they use one import.
 */
const sections = loadOnce(() => import('./type-sections'));

/**
 * True during text editing, even without a selected text node.
 */
const hasText = (editor: Editor) => !!editor.textEdit || selectedTextNodes(editor).length > 0;

/** Sections for the Properties panel. */
const SECTIONS: readonly PropertiesSection[] = [
  {
    id: 'character',
    title: 'Character',
    when: hasText,
    build: lateSection(async () => (await sections()).characterSection),
  },
  {
    id: 'paragraph',
    title: 'Paragraph',
    when: hasText,
    build: lateSection(async () => (await sections()).paragraphSection),
  },
];

/** Installs the Character and Paragraph panels and their sections in the Properties panel. */
export function installTypePanels(app: App): void {
  for (const panel of PANELS) app.registerPanel(panel);
  // The app takes ownership of what `plug` and the listener below return.
  for (const section of SECTIONS) app.own(plug(extraSections, section));
  // Local fonts can arrive after the panels were drawn, so the dock is updated then. It may not
  // exist yet at that time.
  app.own(fontEvents.on('local', () => app.dock?.update()));
}
