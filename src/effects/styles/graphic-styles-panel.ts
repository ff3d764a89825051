/*
 * Shows a document's graphic styles as a list and turns clicks, keys, buttons and menu entries
 * into edits of that document. The picked styles live on the editor rather than in the panel:
 * pick() writes them there and calls update(), which shows the list and marks them again.
 * Creating, merging, renaming and deleting wait for a dialog and then compare the editor with the
 * one they started from, so an answer does not land in another document the user has switched to
 * meanwhile.
 */
import { pluralCount } from '../../base/plural-count';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { pathEffectState } from '../../core/live/path-effects';
import { artworkSettled } from '../../core/live/settled-artwork';
import { downloadLibraryFile } from '../../files/libraries/library-files';
import { packItems } from '../../files/libraries/library-needs';
import { saveUserLibrary } from '../../files/libraries/user-libraries';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { addGraphicStyle, applyGraphicStyle, redefineGraphicStyle } from './apply-graphic-style';
import {
  breakStyleLinks,
  changeStyles,
  createGraphicStyle,
  deleteGraphicStyles,
  duplicateGraphicStyles,
  linkOfSelection,
  mergeIntoGraphicStyle,
  pickedGraphicStyles,
  renameGraphicStyle,
} from './edit-graphic-styles';
import { type GraphicStyle, graphicStylesOf, sortStylesByName } from './graphic-styles';
import { unusedGraphicStyles } from './match-graphic-style';
import { type GraphicStyleLibrary, graphicStyleLibraryMenu } from './style-library-menu';
import { openStyleLibrary } from './style-library-popover';
import { GRAPHIC_STYLE_VIEWS, type GraphicStyleView, StyleList } from './style-list';
import './graphic-styles-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    graphicStylesView: string;
  }
}
declarePreferences({ graphicStylesView: 'thumbnail' });

/** Lists the document's graphic styles. A click applies one to the selected objects. */
export class GraphicStylesPanel extends Panel {
  private readonly list = new StyleList({
    press: (style, event) => this.press(style, event),
    rename: style => this.rename(style),
    remove: () => this.deleteSelected(),
  });
  /**
   * The callback reads this.libraries only when clicked, by which time the field holds the button
   * that the menu opens next to.
   */
  private readonly libraries = iconButton('library', 'Graphic Style Libraries Menu', () =>
    this.app.showMenuAt(this.libraries, this.libraryMenu(), 'Graphic style libraries'),
  );
  private readonly unlink = iconButton('unlink', 'Break Link to Graphic Style', () => this.breakLink());
  private readonly remove = iconButton('trash', 'Delete Graphic Style', () => this.deleteSelected());

  override build(): void {
    this.el.append(
      this.list.el,
      buildElement(
        'div.styles-foot',
        this.libraries,
        buildElement('span.spacer'),
        this.unlink,
        iconButton('plus', 'New Graphic Style', () => this.newStyle()),
        this.remove,
      ),
    );
  }

  override update(): void {
    const { editor } = this;
    this.el.inert = !this.canEdit;
    if (!editor) return;
    const drawn = this.showStyles(editor);
    // A selection with differing links counts too: linkOfSelection() then returns 'mixed', which
    // enables the button, while null disables it.
    this.unlink.disabled = !linkOfSelection(editor);
    this.remove.disabled = !this.picked.length;
    // Runs only if the list was drawn, and is not awaited, so update() stays synchronous for
    // callers such as pick().
    if (drawn) void this.finishPreviews(editor);
  }

  override menu(): MenuSpec[] {
    const { app, editor, picked, view } = this;
    const open = !!editor;
    const override = app.prefs.get('graphicStylesOverrideCharColor');
    // Redefining takes the look of one object for one style, so it needs exactly one of each.
    // Without an editor the optional call yields undefined, which is not 1.
    const canRedefine = picked.length === 1 && editor?.topSelection().length === 1;
    return [
      { label: 'New Graphic Style...', enabled: open, run: () => this.newStyle() },
      { label: 'Duplicate Graphic Style', enabled: picked.length > 0, run: () => this.duplicateSelected() },
      { label: 'Merge Graphic Styles', enabled: picked.length > 1, run: () => this.mergeSelected() },
      { label: 'Delete Graphic Style', enabled: picked.length > 0, run: () => this.deleteSelected() },
      '-',
      {
        label: 'Break Link to Graphic Style',
        enabled: open && !!linkOfSelection(editor),
        run: () => this.breakLink(),
      },
      {
        label: 'Redefine Graphic Style',
        enabled: canRedefine,
        run: () => redefineGraphicStyle(app, picked[0].id),
      },
      '-',
      {
        label: 'Override Character Color',
        checked: override,
        run: () => app.prefs.set('graphicStylesOverrideCharColor', !override),
      },
      '-',
      { label: 'Select All Unused', enabled: open, run: () => this.selectUnused() },
      {
        label: 'Sort by Name',
        enabled: open,
        // The order belongs to the document's list, not to the view. Digits compare by value and
        // case is ignored, so "Style 2" comes before "style 10".
        run: () => editor && changeStyles(editor, 'Sort Graphic Styles', sortStylesByName),
      },
      '-',
      ...GRAPHIC_STYLE_VIEWS.map(({ id, label }) => ({
        label,
        choice: true,
        checked: view.id === id,
        // Stores the choice first, because update() reads the view back from the preferences.
        run: () => {
          app.prefs.set('graphicStylesView', id);
          this.update();
        },
      })),
      '-',
      { label: 'Graphic Style Options...', enabled: picked.length === 1, run: () => this.rename(picked[0]) },
      '-',
      { label: 'Open Graphic Style Library', submenu: this.libraryMenu() },
      { label: 'Save Graphic Style Library...', enabled: open, run: () => this.saveLibrary() },
      { label: 'Export Graphic Style Library...', enabled: open, run: () => this.exportLibrary() },
    ];
  }

  /** Opens a library next to the panel. */
  openLibrary(library: GraphicStyleLibrary): void {
    if (this.editor) openStyleLibrary(this.app, this.editor, library, this.libraries);
  }

  private get picked(): readonly GraphicStyle[] {
    return this.editor ? pickedGraphicStyles(this.editor) : [];
  }

  /**
   * The preference is a plain string, so a stored id that matches none of the views falls back to
   * the first one.
   */
  private get view(): GraphicStyleView {
    const stored = this.app.prefs.get('graphicStylesView');
    return GRAPHIC_STYLE_VIEWS.find(({ id }) => id === stored) ?? GRAPHIC_STYLE_VIEWS[0];
  }

  private libraryMenu(): MenuSpec[] {
    return graphicStyleLibraryMenu(this.app, library => this.openLibrary(library));
  }

  /** Redraws previews that were drawn before all modules had loaded. */
  private async finishPreviews(editor: Editor): Promise<void> {
    // Taken before the wait. If the state is the same afterwards, no redraw is needed.
    const drawn = pathEffectState();
    await artworkSettled(editor.doc, []);
    // The panel may show another document by now, whose list must not be replaced with this one.
    // The result of showStyles() is ignored here, so the forced redraw does not start another
    // round.
    if (drawn !== pathEffectState() && editor === this.editor) this.showStyles(editor, true);
  }

  /**
   * Returns whether the list was drawn, which decides in update() if previews need finishing.
   * Marking comes second, so that it applies to the items just shown.
   */
  private showStyles({ doc }: Editor, anew = false): boolean {
    const drawn = this.list.show(doc, graphicStylesOf(doc), this.view, anew);
    this.list.mark(new Set(this.picked.map(({ id }) => id)));
    return drawn;
  }

  /**
   * Decides between picking and applying. With Shift, Ctrl or Meta a click only changes which
   * styles are picked. Otherwise it picks this one style and, unless the current tool uses graphic
   * styles itself, also gives it to the selected objects.
   */
  private press(
    style: GraphicStyle,
    event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean; altKey: boolean },
  ): void {
    const editor = this.editor!;
    const picked = new Set(this.picked.map(({ id }) => id));
    const adds = event.shiftKey || event.ctrlKey || event.metaKey;
    // Shift adds the range up to this style and removes nothing; without an anchor it toggles like
    // Ctrl. In a toggle, delete() returns false for a style that was not picked, and only then is
    // it added.
    if (event.shiftKey && this.list.anchor) for (const { id } of this.list.range(style)) picked.add(id);
    else if (adds && !picked.delete(style.id)) picked.add(style.id);
    if (adds) {
      this.pick(picked, style.id);
      return;
    }
    if (this.app.tool?.usesGraphicStyle) {
      this.pick([style.id], style.id);
      return;
    }
    // Adding passes no style id, because the combined look is no longer that of this style.
    // Applying passes it, so that the objects get linked.
    if (event.altKey) addGraphicStyle(editor, style.style);
    else applyGraphicStyle(editor, style.style, style.id);
    this.pick([style.id], style.id);
  }

  /** Selects styles in the list. */
  private pick(ids: Iterable<string>, anchor: string | null = null): void {
    // Callers create or copy styles before they come here. update() then lists them, and only
    // after that is the anchor set, from which a later Shift click extends.
    const editor = this.editor!;
    editor.pickedGraphicStyles = new Set(ids);
    this.update();
    this.list.startAt(anchor);
  }

  private async newStyle(): Promise<void> {
    const { editor } = this;
    if (!editor) return;
    // Numbers by count alone, so eight styles suggest "Graphic Style 9". Clearing the field gives
    // this suggestion too, while null means that the user cancelled.
    const name = await this.askName(`Graphic Style ${graphicStylesOf(editor.doc).length + 1}`);
    if (name === null || editor !== this.editor) return;
    const id = createGraphicStyle(editor, name);
    this.pick([id], id);
  }

  private duplicateSelected(): void {
    const copies = duplicateGraphicStyles(this.editor!, new Set(this.picked.map(({ id }) => id)));
    this.pick(copies, copies[0]);
  }

  private async mergeSelected(): Promise<void> {
    // Both are read before the dialog opens, so the merge uses the styles that its suggested name
    // lists, even if the picks change meanwhile.
    const { editor, picked } = this;
    const joined = picked.map(({ name }) => name).join(' + ');
    // Joined names are cut at 60 characters. Neon Glow and Haze suggest "Neon Glow + Haze", but a
    // blank answer gives "Merged Style" and not the joined name.
    const name = await this.askName(joined.slice(0, 60), 'Merged Style');
    if (name === null || !editor || editor !== this.editor) return;
    const id = mergeIntoGraphicStyle(editor, picked, name);
    this.pick([id], id);
  }

  private async deleteSelected(): Promise<void> {
    const { editor, picked } = this;
    // The list's own remove callback also ends up here, so the disabled button alone does not rule
    // out an empty pick.
    if (!editor || !picked.length) return;
    const what = picked.length === 1 ? 'the graphic style selection' : `${picked.length} graphic styles`;
    const sure = await this.app.dialogs.confirm({
      title: 'Delete Graphic Style',
      message: `Delete ${what}?`,
      okLabel: 'Delete',
      danger: true,
    });
    if (sure !== true || editor !== this.editor) return;
    deleteGraphicStyles(editor, new Set(picked.map(({ id }) => id)));
    this.pick([]);
  }

  private async rename(style: GraphicStyle): Promise<void> {
    const { editor } = this;
    const name = await this.askName(style.name);
    // Skips null from a cancelled dialog, and also an empty result, which askName() can return
    // only if the style had no name before and none was typed.
    if (name && editor && editor === this.editor) renameGraphicStyle(editor, style.id, name);
  }

  /** Asks for a name. Returns `instead` for an empty one, or null if the user cancels. */
  private async askName(value: string, instead = value): Promise<string | null> {
    const answer = await this.app.dialogs.form<{ name: string }>({
      title: 'Graphic Style Options',
      fields: [{ key: 'name', label: 'Style Name', type: 'text', value }],
    });
    // Trims before testing, so a name made of spaces counts as empty.
    return answer ? answer.name.trim() || instead : null;
  }

  private breakLink(): void {
    if (this.editor) breakStyleLinks(this.editor);
  }

  private selectUnused(): void {
    const unused = unusedGraphicStyles(this.editor!.doc);
    // If no style is unused, this clears the picks. unused[0] is then undefined, which the default
    // parameter of pick() turns into null.
    this.pick(unused, unused[0]);
    const count = unused.length;
    this.app.notify(
      count ? `Selected ${pluralCount(count, 'unused graphic style')}.` : 'Every graphic style is in use.',
      { polite: count > 0 },
    );
  }

  /** Returns the contents of a new library: the selected styles, or all of them. */
  private libraryItems(): Omit<GraphicStyle, 'id'>[] {
    // Nothing picked means the whole list. Only name and look are passed on, without the id.
    const styles = this.picked.length ? this.picked : graphicStylesOf(this.editor!.doc);
    return packItems(
      this.editor!.doc,
      styles.map(({ name, style }) => ({ name, style })),
    );
  }

  private saveLibrary(): Promise<unknown> {
    return saveUserLibrary(this.app, 'graphicStyles', {
      title: 'Save Graphic Style Library',
      items: this.libraryItems(),
      defaultName: 'My Graphic Styles',
    });
  }

  private exportLibrary(): Promise<void> {
    return downloadLibraryFile('tessary-graphic-styles', 'Graphic Styles', this.libraryItems(), 'styles');
  }
}
