/*
 * Shows a text report on the active document or its selection, and saves or copies it. `update` is
 * the one place that redraws: the category list, the checkbox and the menu change their setting
 * first and then call it. It skips the work if nothing the report depends on has changed, and
 * postpones it if the last report was slow. Saving and copying build their sections afresh, so
 * they don't depend on what is currently displayed.
 */
import { UserError } from '../../base/user-error';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { downloadBlob } from '../../files/deliver-files';
import { safeFileName, stripKnownExtension } from '../../files/format/file-names';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { copyText } from '../../shell/ui/copy-text';
import { factSheet } from '../../shell/ui/fact-sheet';
import { choices, emptyNote, iconButton, selectField } from '../../shell/ui/small-controls';
import { documentInfoReport, type ReportSection, reportText } from './document-info-report';
import './document-info-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    docInfoCategory: string;
  }
}
declarePreferences({ docInfoCategory: 'all' });

/**
 * Reports that take longer than `SLOW` are delayed until the document was idle for `REST`, both in
 * milliseconds.
 */
const SLOW = 30;
const REST = 500;

/** Every category except `all` is a section of the report. */
const CATEGORIES: Readonly<Record<string, string>> = {
  all: 'All',
  document: 'Document',
  objects: 'Objects',
  styles: 'Graphic Styles',
  brushes: 'Brushes',
  globalColors: 'Global Color Objects',
  spotColors: 'Spot Color Objects',
  patterns: 'Pattern Objects',
  gradients: 'Gradient Objects',
  swatches: 'Swatches',
  fonts: 'Fonts',
  fontDetails: 'Font Details',
  linked: 'Linked Images',
  embedded: 'Embedded Images',
};

/** Lists the contents of the active document or selection, for example for a printer's quote. */
export class DocumentInfoPanel extends Panel {
  private selectionOnly = false;
  /**
   * Document, node version, editor name, category and selection of the displayed report, in this
   * order. `update` relies on the positions 0 and 3.
   */
  private shownKey: readonly unknown[] = [];
  /** Duration of the last report, in milliseconds. */
  private effort = 0;
  private pause: ReturnType<typeof setTimeout> | undefined;
  private readonly empty = emptyNote('No document open.');
  private readonly categories = selectField('Show', choices(CATEGORIES), null, id => this.choose(id));
  private readonly scope: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => this.limit(this.scope.checked),
  });
  private readonly report = buildElement('div.document-info-report');
  private readonly content = buildElement(
    'div.document-info',
    buildElement(
      'div.document-info-head',
      this.categories.el,
      iconButton('download', 'Save Report as Text', () => this.save()),
    ),
    buildElement('label.check-row', this.scope, 'Selection Only'),
    this.report,
  );

  override build(): void {
    this.el.append(this.empty, this.content);
  }

  override forget({ doc }: Editor): void {
    // The key holds references to the document and perhaps its selection, so it has to be emptied
    // for them to be released.
    if (!this.shownKey.includes(doc)) return;
    this.shownKey = [];
    this.report.replaceChildren();
  }

  /**
   * `isRested` is set by the timer alone and lets a slow report through.
   */
  override update(isRested = false): void {
    const { editor, category, selectionOnly } = this;
    this.empty.hidden = !!editor;
    this.content.hidden = !editor;
    // Intermediate states of a drag are not reported.
    if (!editor || (editor.doc.tx && this.shownKey.includes(editor.doc))) return;
    const { doc } = editor;
    // Stays false for a report on the whole document, so that selecting other objects doesn't
    // redraw it.
    const selection = selectionOnly && editor.topSelection();
    const key = [doc, doc.nodes.version, editor.name, category, selection];
    if (key.every((part, i) => part === this.shownKey[i])) return;
    // Each further change restarts the wait, so a slow report appears `REST` after the last one.
    clearTimeout(this.pause);
    // In large documents, the report must not delay the next stroke.
    if (this.effort > SLOW && this.shownKey[0] === doc && this.shownKey[3] === category && !isRested) {
      // After a report of 40 ms, an edit waits here, but another document or category is shown at
      // once. The panel may be hidden by the time the timer fires.
      this.pause = setTimeout(() => this.visible && this.update(true), REST);
      return;
    }
    const start = performance.now();
    this.shownKey = key;
    // The menu can change both settings too, so the controls are brought in line here.
    this.categories.set(category);
    this.scope.checked = selectionOnly;
    this.report.replaceChildren(factSheet('Document report', this.sections(editor)));
    // Measured anew for each report, so updates become immediate again once a report takes `SLOW`
    // or less.
    this.effort = performance.now() - start;
  }

  override menu(): MenuSpec[] {
    const { editor, selectionOnly } = this;
    const isOpen = !!editor;
    return [
      {
        label: 'Selection Only',
        checked: selectionOnly,
        enabled: isOpen,
        run: () => this.limit(!selectionOnly),
      },
      '-',
      ...Object.entries(CATEGORIES).map(
        ([id, label]): MenuSpec => ({ label, checked: id === this.category, run: () => this.choose(id) }),
      ),
      '-',
      { label: 'Save...', enabled: isOpen, run: () => this.save() },
      { label: 'Copy to Clipboard', enabled: isOpen, run: () => this.copy() },
    ];
  }

  private get category(): string {
    const id = this.app.prefs.get('docInfoCategory');
    // A stored id that is not a category falls back to the full report. `Object.hasOwn` also
    // rejects inherited names such as `toString`.
    return Object.hasOwn(CATEGORIES, id) ? id : 'all';
  }

  private sections(editor: Editor): ReportSection[] {
    // With nothing selected, the report covers the whole document even if the box is checked.
    const selectionOnly = this.selectionOnly && editor.hasSelection();
    // The full report is built before it is filtered, so a single category does not make it
    // faster.
    const all = documentInfoReport(editor, { selectionOnly });
    return this.category === 'all' ? all : all.filter(({ id }) => id === this.category);
  }

  private choose(category: string): void {
    // Must come before `update`, which reads the category back from the preferences.
    this.app.prefs.set('docInfoCategory', category);
    this.update();
  }

  private limit(selectionOnly: boolean): void {
    this.selectionOnly = selectionOnly;
    this.update();
  }

  private async save(): Promise<void> {
    const { editor } = this;
    if (!editor) return;
    // Built from the current state, so the file is up to date even while the displayed report
    // waits for its timer.
    const text = new Blob([`${reportText(this.sections(editor))}\n`], { type: 'text/plain' });
    await downloadBlob(text, `${safeFileName(stripKnownExtension(editor.name))} Info.txt`);
  }

  private async copy(): Promise<void> {
    if (!this.editor) return;
    try {
      await copyText(`${reportText(this.sections(this.editor))}\n`);
    } catch {
      throw new UserError('The browser did not let the report onto the clipboard.');
    }
  }
}
