/*
 * Shows the brushes of the document or of one library and turns clicks, drags, buttons and menu
 * items into brush edits. `source` says which list is shown, `selected` holds ids within that
 * list, and `update` redraws the panel from these two, the preferences and the editor. Handlers
 * change that state and then call `update`, which also drops stale ids and enables the buttons.
 * Several handlers use `editor!` without a check and rely on being disabled while there is nothing
 * to work on.
 */
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { Brush, BrushType } from '../../engines/brushes/brush';
import { BRUSH_TYPES } from '../../engines/brushes/brush-types';
import { MIXED } from '../../engines/paint/paint';
import { packItems } from '../../files/libraries/library-needs';
import { saveUserLibrary } from '../../files/libraries/user-libraries';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { dragRows } from '../../shell/panels/drag-rows';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton, optionElements } from '../../shell/ui/small-controls';
import { applyBrush, applyOrAddBrush, removeBrush } from '../apply-brush';
import { type BrushLibrary, brushLibraries } from '../brush-catalog';
import { brushLibrariesMenu } from '../brush-library-menu';
import { brushState, setCurrentBrush } from '../brush-state';
import { currentBrushIdOf } from '../brush-targets';
import { deleteBrushFlow } from '../dialogs/delete-brushes';
import { brushOptionsFlow, strokeOptionsFlow } from '../dialogs/edit-brush';
import { newBrushFlow } from '../dialogs/new-brush';
import { documentBrushes, findBrush, setDocumentBrushes, unusedBrushIds } from '../document-brushes';
import { duplicateBrushes, moveBrush } from '../edit-brushes';
import { BRUSH_TYPE_ORDER, BrushList, type BrushView, NO_DOCUMENT } from './brush-list';
import { elementTextColor } from './brush-preview';
import { savedLibraries } from './saved-libraries';
import './brushes-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    brushesView: BrushView;
    /**
     * Holds the hidden types instead of the shown ones, so an empty list shows everything and a
     * brush type that is added later starts out visible.
     */
    brushesHiddenTypes: readonly BrushType[];
  }
}
declarePreferences({ brushesView: 'thumbnail', brushesHiddenTypes: [] });

/** The source that shows the document's brushes. */
const DOCUMENT = 'document';

/** Lists the brushes of the document or of a library. A click applies a brush to the selected strokes. */
export class BrushesPanel extends Panel {
  /** `DOCUMENT` or the id of a library. */
  source = DOCUMENT;
  /**
   * Ids within the current source. The set is replaced, not changed in place, and `update` removes
   * ids whose brush is gone.
   */
  private selected: ReadonlySet<string> = new Set();
  private readonly list = new BrushList({
    press: (...press) => this.press(...press),
    // Library brushes have no options to edit here, so opening one does nothing.
    open: brush => this.isDocument && brushOptionsFlow(this.app, brush.id),
    // Removing a brush of the selection removes the whole selection, since `undefined` triggers
    // the default of `deleteSelected`. With a and b selected, removing a takes both, while
    // removing c takes c alone.
    remove: ({ id }) => this.deleteSelected(this.selected.has(id) ? undefined : [id]),
  });
  private readonly sources: HTMLSelectElement = buildElement('select.select', {
    'aria-label': 'Brushes shown',
    onchange: () => this.showSource(this.sources.value),
  });
  /**
   * The saved libraries that the options were last built from, compared by identity. Null makes
   * the first `listSources` build them.
   */
  private listed: readonly BrushLibrary[] | null = null;
  /** The stroke color of previews. Cached until the theme changes, since reading it forces a style update. */
  private color: string | null = null;
  private readonly status = buildElement('p.brushes-status', { role: 'status' });
  /**
   * The keys are the values of `BrushView`, so `update` can compare them with the current view to
   * find the pressed button.
   */
  private readonly views = {
    thumbnail: iconButton('grid-view', 'Thumbnail View', () => this.setView('thumbnail')),
    list: iconButton('list-view', 'List View', () => this.setView('list')),
  };
  private readonly libraries = iconButton('library', 'Brush Libraries Menu', () =>
    this.app.showMenuAt(this.libraries, this.libraryMenu(), 'Brush libraries'),
  );
  private readonly unbrush = iconButton('brush-remove', 'Remove Brush Stroke', () =>
    removeBrush(this.editor!),
  );
  private readonly options = iconButton('brush-stroke-options', 'Options of Selected Object', () =>
    strokeOptionsFlow(this.app),
  );
  /**
   * One button with two jobs. `update` changes its label and enabled state to match the source.
   */
  private readonly add = iconButton('plus', 'New Brush', () =>
    this.isDocument ? newBrushFlow(this.app) : this.addSelectedLibraryBrushes(),
  );
  private readonly remove = iconButton('trash', 'Delete Brush', () => this.deleteSelected());

  override build(): void {
    // Clears the color even while the panel is hidden, so that the next `update` reads it under
    // the new theme. Only a visible panel redraws at once.
    const followTheme = (): void => {
      this.color = null;
      if (this.visible) this.update();
    };
    // The listener sits on the window, which outlives the panel, so the signal has to remove it
    // when the app ends.
    window.addEventListener('themechange', followTheme, { signal: this.app.ended });
    this.el.append(
      buildElement('div.brushes-head', this.sources, this.views.thumbnail, this.views.list),
      this.list.el,
      this.status,
      buildElement(
        'div.brushes-foot',
        this.libraries,
        buildElement('span.spacer'),
        this.unbrush,
        this.options,
        this.add,
        this.remove,
      ),
    );
    // A drag carries one brush, even if several are selected, which is why `drop` reads just the
    // first id.
    dragRows(this.list.el, {
      idsFor: id => [id],
      drop: ([id], target) => this.moveTo(id, target),
    });
  }

  /**
   * Redraws the panel from its state. The selection has to be pruned before the list is marked and
   * the buttons are set, since both depend on it.
   */
  override update(): void {
    const { app, editor, view, isDocument } = this;
    this.el.inert = !this.canEdit;
    this.listSources();
    const brushes = this.brushes();
    // A deleted brush leaves its id behind, which would keep Delete enabled for nothing. With a
    // and b selected and only b left in the list, the selection becomes b.
    if ([...this.selected].some(id => !brushes.some(brush => brush.id === id)))
      this.selected = new Set(brushes.flatMap(({ id }) => (this.selected.has(id) ? id : [])));
    const used = currentBrushIdOf(editor);
    this.color ??= elementTextColor(this.list.el);
    this.list.show({
      brushes,
      view,
      hiddenTypes: app.prefs.get('brushesHiddenTypes'),
      color: this.color,
      movable: isDocument,
    });
    // Marks the selected rows, the brush that the selected strokes use and the current brush
    // separately. Mixed, missing and undefined use become null, so no row is marked as used.
    this.list.mark(this.selected, used === MIXED ? null : (used ?? null), brushState(app).currentId);
    for (const [id, button] of Object.entries(this.views)) button.ariaPressed = String(id === view);
    this.status.textContent = this.statusText(used);
    this.unbrush.disabled = !used;
    // Several brushes have no single set of options, so a mixed selection disables this button
    // too.
    this.options.disabled = !used || used === MIXED;
    // Creating a brush needs just a document. Adding from a library also needs selected brushes.
    this.add.disabled = !editor || !(isDocument || this.selected.size);
    this.add.ariaLabel = this.add.dataset.tip = isDocument ? 'New Brush' : 'Add to Document Brushes';
    this.remove.disabled = !isDocument || !this.selected.size;
  }

  override menu(): MenuSpec[] {
    const { app, editor, view, isDocument } = this;
    const used = currentBrushIdOf(editor);
    // `own` enables the commands on the document's brush list, and `picked` those that also need a
    // selection. Their handlers use `editor!`, so these flags are what keeps them from running
    // without an editor.
    const own = !!editor && isDocument;
    const picked = own && this.selected.size > 0;
    const hidden = app.prefs.get('brushesHiddenTypes');
    const viewItem = (label: string, id: BrushView) => ({
      label,
      checked: view === id,
      run: () => this.setView(id),
    });
    return [
      { label: 'New Brush...', enabled: own, run: () => newBrushFlow(app) },
      { label: 'Duplicate Brush', enabled: picked, run: () => this.duplicateSelected() },
      { label: 'Delete Brush', enabled: picked, run: () => this.deleteSelected() },
      '-',
      { label: 'Remove Brush Stroke', enabled: !!used, run: () => removeBrush(editor!) },
      '-',
      { label: 'Sort by Name', enabled: own, run: () => sortByName(editor!) },
      { label: 'Select All Unused', enabled: own, run: () => this.selectUnused() },
      '-',
      ...BRUSH_TYPE_ORDER.map(type => ({
        label: `Show ${BRUSH_TYPES.find(({ id }) => id === type)!.shortLabel} Brushes`,
        checked: !hidden.includes(type),
        run: () => this.toggleType(type),
      })),
      '-',
      viewItem('Thumbnail View', 'thumbnail'),
      viewItem('List View', 'list'),
      '-',
      {
        label: 'Options of Selected Object...',
        enabled: !!used && used !== MIXED,
        run: () => strokeOptionsFlow(app),
      },
      {
        label: 'Brush Options...',
        enabled: picked && this.selected.size === 1,
        // The item is enabled for exactly one selected brush, so the first id is the only one.
        run: () => brushOptionsFlow(app, [...this.selected][0]),
      },
      '-',
      { label: 'Open Brush Library', submenu: this.libraryMenu() },
      {
        label: 'Save Brush Library...',
        enabled: !!editor && this.brushes().length > 0,
        // Also works while a library is shown, but still needs an editor, because packing the
        // items reads its document.
        run: () => this.saveLibrary(),
      },
      { label: 'Show Document Brushes', enabled: !isDocument, run: () => this.showSource(DOCUMENT) },
    ];
  }

  /** Shows a library, or the document's brushes if the library doesn't exist. */
  showSource(id: string): void {
    this.source = this.shownLibraries().some(library => library.id === id) ? id : DOCUMENT;
    // Ids belong to one source, so the selection doesn't carry over.
    this.selected = new Set();
    this.update();
    // Has to follow `update`, which may have rebuilt the options. A select turns blank when it is
    // given a value that has no option yet, as for a library that was saved just before.
    this.sources.value = this.source;
  }

  private get isDocument(): boolean {
    return this.source === DOCUMENT;
  }

  /**
   * Any stored value other than "list" counts as thumbnails, so an unknown value still gives a
   * valid view.
   */
  private get view(): BrushView {
    return this.app.prefs.get('brushesView') === 'list' ? 'list' : 'thumbnail';
  }

  private setView(view: BrushView): void {
    this.app.prefs.set('brushesView', view);
    this.update();
  }

  private toggleType(type: BrushType): void {
    const hidden = this.app.prefs.get('brushesHiddenTypes');
    // Makes a new array, as the stored one is read-only. With "bristle" hidden, toggling it stores
    // an empty list, and toggling it again stores "bristle".
    const next = hidden.includes(type) ? hidden.filter(each => each !== type) : [...hidden, type];
    this.app.prefs.set('brushesHiddenTypes', next);
    this.update();
  }

  /** Returns the displayed brushes. */
  private brushes(): readonly Brush[] {
    const { editor } = this;
    if (this.isDocument) return editor ? documentBrushes(editor.doc) : NO_DOCUMENT;
    // If the library is no longer there, the list is empty.
    return this.library()?.brushes ?? [];
  }

  private library(): BrushLibrary | undefined {
    return this.shownLibraries().find(({ id }) => id === this.source);
  }

  private shownLibraries(): readonly BrushLibrary[] {
    return [...brushLibraries(), ...savedLibraries(this.app)];
  }

  /** Updates the list of libraries. */
  private listSources(): void {
    const saved = savedLibraries(this.app);
    // `savedLibraries` returns the same array until the preference changes, so identity is enough
    // to skip the rebuild. A change of the built-in libraries alone would not be noticed here.
    if (saved === this.listed) return;
    this.listed = saved;
    const listed = (group: string, libraries: readonly BrushLibrary[]) =>
      libraries.map(({ id, name }) => ({ value: id, label: name, group }));
    const options = [
      { value: DOCUMENT, label: 'Document Brushes' },
      ...listed('Libraries', brushLibraries()),
      ...listed('User Defined', saved),
    ];
    this.sources.replaceChildren(...optionElements(options));
    // Replacing the options loses the choice of the select, so it is set again.
    this.sources.value = this.source;
  }

  /**
   * `used` has four cases: undefined gives no text, null means strokes without a brush, `MIXED`
   * means several brushes, and anything else is an id. `MIXED` has to be handled before the lookup
   * by id.
   */
  private statusText(used: ReturnType<typeof currentBrushIdOf>): string {
    if (!this.isDocument) return 'Click a brush to add it to the document and apply it.';
    if (used === undefined) return '';
    if (used === MIXED) return 'Selection uses several brushes';
    if (used === null) return 'Selection: no brush';
    return `Selection: ${findBrush(this.editor!.doc, used)?.name ?? 'unknown brush'}`;
  }

  private press(brush: Brush, adds: boolean): void {
    // A plain press starts from an empty set, so the brush ends up selected alone, even if it was
    // selected before. An adding press toggles it: with a and b selected, pressing a leaves b.
    // Only a plain press applies the brush.
    const selected = new Set(adds ? this.selected : []);
    if (!selected.delete(brush.id)) selected.add(brush.id);
    this.selected = selected;
    if (!adds) this.choose(brush);
    this.update();
  }

  /** Applies a brush to the selected strokes and makes it the brush for new ones. */
  private choose(brush: Brush): void {
    const { app, editor } = this;
    if (!editor) return;
    // A library brush may not be in the document yet, so it takes the path that can add it, along
    // with what its library needs.
    if (!this.isDocument) {
      applyOrAddBrush(app, brush, { needs: this.library()?.needs });
      return;
    }
    setCurrentBrush(app, brush.id);
    applyBrush(editor, brush.id, `Apply ${brush.name}`);
  }

  private addSelectedLibraryBrushes(): void {
    const { app, editor } = this;
    const added = this.picked;
    const needs = this.library()?.needs;
    // One transaction covers the whole batch. `apply: false` adds the brushes without touching the
    // selected strokes.
    editor?.doc.transact('Add Brush', () => {
      for (const brush of added) applyOrAddBrush(app, brush, { apply: false, needs });
    });
    const what = added.length === 1 ? 'the brush' : `${added.length} brushes`;
    app.notify(`Added ${what} to the document.`, { polite: true });
  }

  /**
   * The selected brushes in the order of the list, not of the clicks.
   */
  private get picked(): readonly Brush[] {
    return this.brushes().filter(({ id }) => this.selected.has(id));
  }

  private select(ids: Iterable<string>): void {
    this.selected = new Set(ids);
    this.update();
  }

  private deleteSelected(ids: readonly string[] = [...this.selected]): Promise<boolean> {
    return deleteBrushFlow(this.app, ids);
  }

  private duplicateSelected(): void {
    const ids = this.picked.map(({ id }) => id);
    // Selects the ids that the duplication returns, in place of the originals.
    this.select(duplicateBrushes(this.editor!.doc, ids));
  }

  private selectUnused(): void {
    const unused = unusedBrushIds(this.editor!.doc);
    // The empty result is still selected below, which clears the selection.
    if (!unused.length) this.app.notify('Every brush is in use.');
    this.select(unused);
  }

  /** Moves a dragged brush to the position of the one that it was dropped on. */
  private moveTo(id: string, target: string): void {
    // The target position is counted in the full document list, including hidden types and the
    // dragged brush itself. In a, b, c, dropping a on c gives 2.
    const { doc } = this.editor!;
    moveBrush(
      doc,
      id,
      documentBrushes(doc).findIndex(brush => brush.id === target),
    );
  }

  private libraryMenu(): MenuSpec[] {
    return brushLibrariesMenu(this.app, id => this.showSource(id));
  }

  private saveLibrary(): Promise<unknown> {
    // Saves the selected brushes, or the whole displayed list if none are selected.
    const { picked } = this;
    return saveUserLibrary(this.app, 'brushes', {
      title: 'Save Brush Library',
      items: packItems(this.editor!.doc, picked.length ? picked : this.brushes()),
      defaultName: 'My Brushes',
    });
  }
}

/**
 * Sorts by type in the order of the panel, then by name. Numeric comparison puts "Brush 2" before
 * "Brush 10", and case and accents make no difference. Sorting makes a copy, so the document's
 * list changes only in the transaction.
 */
function sortByName({ doc }: Editor): void {
  const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  const place = ({ type }: Brush) => BRUSH_TYPE_ORDER.indexOf(type);
  const sorted = documentBrushes(doc).toSorted(
    (a, b) => place(a) - place(b) || byName.compare(a.name, b.name),
  );
  doc.transact('Sort Brushes', () => setDocumentBrushes(doc, sorted));
}
