/*
 * Lets the user pick, write or import an SVG filter and turns the choice into an effect. In the
 * dialog, `current` is the filter that the list, the code field and the preview have in common. A
 * choice in the list arrives through `take` and typed markup through `read`; both replace
 * `current`, rebuild the list and refresh the preview. The preview and the OK button then get
 * their effect from `effect`. Importing from outside the dialog adds the filters to the document
 * first and opens the dialog only if something is selected.
 */
import type { Effect } from '../../core/document/node';
import { type EffectDialogOptions, makeEffect, normalizeEffect } from '../../core/live/effect-types';
import { chooseEffect, type EffectChoice } from '../../effects/apply-effect';
import { BUILTIN_SVG_FILTERS } from '../../engines/filters/svg/builtin-filters';
import {
  extractSvgFilters,
  parseSvgFilter,
  type SvgFilterEntry,
} from '../../engines/filters/svg/parse-svg-filter';
import { pickTextFile } from '../../files/libraries/library-files';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { icon } from '../../shell/ui/icons';
import { addDocumentSvgFilters, documentSvgFilters, newSvgFilters } from '../document-svg-filters';
import { EffectPreview } from './effect-preview';
import { SvgFilterList } from './svg-filter-list';
import './svg-filter-dialog.css';

export interface SvgFilterDialogOptions extends EffectDialogOptions {
  /** Id of the filter to select initially. */
  select?: string;
}

const FILES = '.svg,image/svg+xml';

/**
 * Opens the SVG filter dialog for the selected objects, or for an existing effect. Returns whether a filter
 * was applied.
 */
export function openSvgFilterDialog(app: App, options: SvgFilterDialogOptions = {}): Promise<boolean> {
  return chooseEffect(app, 'svgFilter', options, async choice => {
    // The answer is undefined after Cancel, and also after OK if the current markup isn't a usable
    // filter. Both are passed on as null.
    const chosen = await new SvgFilterDialog(app, choice, options).ask();
    return chosen ? makeEffect('svgFilter', chosen) : null;
  });
}

/** Imports the filters of a file into the document. If objects are selected, offers to apply one of them. */
export async function importSvgFilters(app: App): Promise<boolean> {
  // Without an open document no file is asked for. A file that can't be read counts as no choice.
  const file = app.editor && (await pickTextFile(FILES).catch(() => null));
  return file ? importSvgFiltersFromText(app, file.text) : false;
}

/**
 * Needs an open editor. Returns whether filters were added, not whether one was applied, as the
 * dialog opened below isn't waited for.
 */
export function importSvgFiltersFromText(app: App, text: string): boolean {
  const { doc, selection } = app.editor!;
  const added = doc.transact('Import SVG Filters', () => addDocumentSvgFilters(doc, text));
  if (!added.length) {
    // Nothing is added either if all filters are known or if the text has none, so the text is
    // searched again to tell the user which it was.
    const isKnown = extractSvgFilters(text).length > 0;
    app.notify(
      isKnown
        ? 'Those filters are already in this document.'
        : 'No <filter> definitions were found in that file.',
    );
    return false;
  }
  app.notify(`Imported ${added.length} SVG filter${added.length > 1 ? 's' : ''}.`, { polite: true });
  if (selection.size) void openSvgFilterDialog(app, { select: added[0].id });
  return true;
}

class SvgFilterDialog {
  private readonly app: App;
  private readonly choice: EffectChoice;
  /** The document's filters including unsaved changes, which are stored when the dialog is confirmed. */
  private own: readonly SvgFilterEntry[];
  /** A filter that was written in the dialog, or comes from an effect but isn't in any list. */
  private custom: SvgFilterEntry | null = null;
  /**
   * After the constructor, only `take` and `read` replace it.
   */
  private current: SvgFilterEntry;
  /** The effect that is being edited, or that was last applied. */
  private readonly start: Effect | undefined;

  private readonly preview: EffectPreview;
  private readonly list = new SvgFilterList(entry => this.take(entry));
  private readonly remove = buildElement(
    'button.btn.small',
    { type: 'button', onclick: () => this.removeCurrent() },
    'Delete',
  );
  private readonly code = buildElement('textarea', {
    id: 'svg-filter-code',
    rows: 7,
    spellcheck: 'false',
    autocomplete: 'off',
    oninput: () => this.read(),
  });

  constructor(app: App, choice: EffectChoice, { params, select }: SvgFilterDialogOptions) {
    this.app = app;
    this.choice = choice;
    this.own = documentSvgFilters(choice.editor.doc);
    const last = app.lastEffects?.get('svgFilter');
    // The edited effect comes first, then given parameters, then the effect that was last applied.
    this.start = choice.edited ?? (params ? makeEffect('svgFilter', params)! : last);
    // `firstEntry` reads `own` and `start`, so both must be set before this. The preview's
    // callback in turn needs `current`.
    this.current = this.firstEntry(select);
    this.code.value = this.current.markup;
    this.preview = new EffectPreview(app, choice, 'Filter preview', () => this.effect());
  }

  async ask(): Promise<Effect | undefined> {
    this.build();
    const upload = buildElement(
      'button.btn.small',
      { type: 'button', onclick: () => this.importFile() },
      icon('upload', 16),
      'Import...',
    );
    try {
      return (await showDialog({
        title: 'Apply SVG Filter',
        className: 'fx-dialog svg-filter-dialog',
        body: buildElement(
          'div.svg-filter',
          buildElement(
            'div.svg-filter-side',
            this.list.el,
            buildElement('div.svg-filter-buttons', upload, this.remove),
          ),
          buildElement(
            'div.svg-filter-main',
            this.preview.el,
            buildElement(
              'details',
              buildElement('summary', 'SVG Code'),
              buildElement('label', { for: this.code.id }, 'Filter markup'),
              this.code,
              buildElement('p.form-help', 'Edit the code to make a custom filter. Lengths are in points.'),
            ),
          ),
        ),
        buttons: [
          { label: 'Cancel' },
          { label: 'OK', primary: true, value: () => this.effect() ?? undefined },
        ],
        fields: ['name', 'markup'].map(key => ({
          key,
          label: key,
          value: this.effect()?.[key] ?? '',
          // Only text is accepted for the name and the markup.
          accepts: value => typeof value === 'string',
        })),
        initialFocus: () => this.list.el,
        preview: this.preview.toggle,
        // `build` has already tried to scroll to the selected row, but that has no effect until
        // the list is in the page, so it is repeated here.
        onOpen: () => {
          this.preview.start();
          this.list.reveal();
        },
        // Cancel gives no effect, and then there is nothing to remember.
        onClose: effect => effect && this.choice.remember(effect as Effect),
      })) as Effect | undefined;
    } finally {
      // Runs after OK, Cancel and errors alike.
      this.preview.dispose();
    }
  }

  /**
   * Finds the filter to start with: the requested id, then the entry with the same markup as the
   * starting effect, then the first built-in one. Effects hold copies of the markup and no filter
   * id, so markup is what is compared. If no entry has that markup, it becomes the custom entry
   * and keeps the effect's name, so that opening an effect doesn't lose its filter.
   */
  private firstEntry(select: string | undefined): SvgFilterEntry {
    const listed = [...BUILTIN_SVG_FILTERS, ...this.own];
    const selected = listed.find(({ id }) => id === select);
    if (selected) return selected;
    const { name, markup } = (this.start ?? {}) as { name?: string; markup?: string };
    if (!markup) return BUILTIN_SVG_FILTERS[0];
    const known = listed.find(entry => entry.markup === markup);
    if (known) return known;
    this.custom = { id: 'custom', name: name || 'Custom', markup };
    return this.custom;
  }

  private effect(): Effect | null {
    const { name, markup } = this.current;
    // Markup that can't be parsed and a filter without steps both count as no effect.
    if (!parseSvgFilter(markup)?.steps.length) return null;
    // If the markup hasn't changed, keeps the coordinate system that it was written for.
    const { edited } = this.choice;
    const place =
      edited?.markup === markup ? { box: edited.box, scale: edited.scale, axes: edited.axes } : {};
    return normalizeEffect({ type: 'svgFilter', name, markup, ...place });
  }

  /** Changes the document's filters together with the effect. */
  private changeOwn(own: readonly SvgFilterEntry[]): void {
    // `own` can be the very array that the document's root holds, so callers pass a new array
    // instead of changing this one. It is set at once, and the list can show the change before it
    // is stored.
    this.own = own;
    this.choice.alongside(() => this.choice.editor.doc.updateRoot({ svgFilters: own }));
  }

  private build(): void {
    this.list.show(
      [
        { label: 'Built-in', entries: BUILTIN_SVG_FILTERS },
        { label: 'In this document', entries: this.own },
        { label: 'Custom', entries: this.custom ? [this.custom] : [] },
      ],
      this.current,
    );
    // Compares objects, not ids. Only entries of the document can be deleted, so the button is
    // disabled for built-in and custom ones.
    this.remove.disabled = !this.own.includes(this.current);
  }

  /**
   * Makes a listed filter the current one. Setting the field's value from a script fires no input
   * event, so `read` doesn't run and no custom entry is made.
   */
  private take(entry: SvgFilterEntry): void {
    this.current = entry;
    this.code.value = entry.markup;
    // Removes the mark that invalid typing may have left.
    this.code.ariaInvalid = null;
    this.build();
    this.preview.refresh();
  }

  /** Applies the markup as soon as it is a valid filter. */
  private read(): void {
    const markup = this.code.value.trim();
    const isFilter = !!parseSvgFilter(markup)?.steps.length;
    this.code.ariaInvalid = isFilter ? null : 'true';
    // While the typed text is invalid, `current` stays as it was, so the preview and OK go on
    // using the last valid filter.
    if (!isFilter || markup === this.current.markup) return;
    // There is one custom entry, and each valid edit replaces it. The entry that the edit began
    // with isn't changed and stays in the list.
    this.custom = this.current = { id: 'custom', name: 'Custom', markup };
    this.build();
    this.preview.refresh();
  }

  private async importFile(): Promise<void> {
    const file = await pickTextFile(FILES).catch(() => null);
    if (!file) return;
    // Compares with the built-in filters and with those imported since the dialog was opened.
    const added = newSvgFilters(file.text, [...BUILTIN_SVG_FILTERS, ...this.own]);
    if (!added.length) {
      this.app.notify('No new <filter> definitions were found in that file.');
      return;
    }
    // Must come before `take`, which rebuilds the list from `own`.
    this.changeOwn([...this.own, ...added]);
    this.take(added[0]);
  }

  private removeCurrent(): void {
    // Must come before `take`, as the entry to delete is still `current` here.
    this.changeOwn(this.own.filter(entry => entry !== this.current));
    this.take(BUILTIN_SVG_FILTERS[0]);
  }
}
