/*
 * Shows the artboards of the document as a list and turns clicks, keys and dragged rows into
 * changes to them. `update` carries state from the editor to the rows, while the handlers act on
 * the editor or run commands and leave the rows' selection and contents to `update`. Rows belong
 * to positions, not to artboards, so a row's index is also the index of the artboard it shows.
 * Which artboards are active and picked is read from the editor at each update.
 */
import type { Artboard } from '../../core/document/node';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { dragRows } from '../../shell/panels/drag-rows';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { renameInPlace } from '../../shell/ui/rename-in-place';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { deleteActiveArtboard, moveActiveArtboard, placeArtboards, renameArtboard } from './artboard-actions';
import { pickArtboard, pickedArtboardIds } from './picked-artboards';
import './artboards-panel.css';

/** Lists the artboards. */
export class ArtboardsPanel extends Panel {
  /**
   * Grows and shrinks only at its end, so that the place of a row in it equals the row's own
   * `index`.
   */
  private readonly rows: ArtboardRow[] = [];
  /** The artboard that the list last scrolled to. */
  private shownActive: string | null = null;
  private readonly empty = emptyNote('No document open.');
  private readonly list = buildElement('div.artboard-list', {
    role: 'listbox',
    tabindex: '0',
    // After a click in the list, keys apply to it.
    'data-keeps-keys': '',
    'aria-label': 'Artboards',
    'aria-multiselectable': 'true',
    'aria-description':
      'Enter fits the artboard in the window, F2 renames, Alt+Enter opens Artboard Options, ' +
      'Alt+Up and Alt+Down reorder, Delete deletes',
    onclick: event => this.onClick(event),
    ondblclick: event => this.onDoubleClick(event),
    onkeydown: event => this.onKeyDown(event),
  });
  private readonly up = iconButton('chevron-up', 'Move Up', () => this.move(-1));
  private readonly down = iconButton('chevron-down', 'Move Down', () => this.move(1));
  private readonly remove = iconButton('trash', 'Delete Artboard', () => this.deleteActive());
  private readonly foot = buildElement(
    'footer.artboards-foot',
    iconButton('layout-grid', 'Rearrange All Artboards', () => this.app.commands.run('artboards.rearrange')),
    buildElement('span.spacer'),
    this.up,
    this.down,
    iconButton('file-plus', 'New Artboard', () => this.app.commands.run('artboards.new')),
    this.remove,
  );

  override build(): void {
    const { list } = this;
    this.el.append(this.empty, list, this.foot);
    dragRows(list, {
      // A picked row takes all picked ones along, while any other row is dragged alone: with a and
      // c picked, dragging a moves both and dragging b moves just b.
      idsFor: id => {
        const picked = this.editor ? pickedArtboardIds(this.editor) : new Set<string>();
        return picked.has(id) ? [...picked] : [id];
      },
      drop: (ids, rowId, position) => {
        const { editor } = this;
        // The target is a gap in the present order, with the dragged rows still counted: below row
        // 2 means 3, above it means 2. If the row's artboard is gone, nothing is dropped.
        const index = editor?.doc.artboards.findIndex(board => board.id === rowId) ?? -1;
        if (editor && index >= 0) placeArtboards(editor, ids, index + (position === 'below' ? 1 : 0));
      },
    });
  }

  override menu(): MenuSpec[] {
    return [
      'artboards.new',
      'artboards.duplicate',
      'artboards.delete',
      'artboards.deleteEmpty',
      '-',
      'artboards.convert',
      'artboards.options',
      'artboards.rearrange',
      '-',
      'artboards.moveUp',
      'artboards.moveDown',
      '-',
      'artboards.fitArtwork',
      'artboards.fitSelection',
      'artboards.switchOrientation',
      '-',
      'artboards.resetNames',
    ];
  }

  /**
   * Needs an active index that lies within the artboards, since the row at that index is read
   * without a check.
   */
  override update(): void {
    const { editor, empty, list, foot, rows } = this;
    empty.hidden = !!editor;
    list.hidden = foot.hidden = !editor;
    if (!editor) return;
    const { artboards } = editor.doc;
    const active = editor.activeArtboard;
    const picked = pickedArtboardIds(editor);
    while (rows.length < artboards.length) {
      const row = new ArtboardRow(rows.length);
      rows.push(row);
      list.append(row.el);
    }
    // Cuts off surplus rows at the end: with 5 rows and 3 artboards, rows 3 and 4 go and the
    // others keep their indexes.
    for (const row of rows.splice(artboards.length)) row.el.remove();
    for (const [i, row] of rows.entries()) row.show(artboards[i], i === active, picked.has(artboards[i].id));
    this.up.disabled = active === 0;
    this.down.disabled = active === artboards.length - 1;
    this.remove.disabled = artboards.length < 2;
    // Focus stays on the list itself, so this tells assistive technology which row is the current
    // one.
    list.setAttribute('aria-activedescendant', rows[active].el.id);
    const { id } = artboards[active];
    // Scrolls only when another artboard became active. Otherwise each update would pull the list
    // back from where the user scrolled it.
    if (id !== this.shownActive) rows[active].el.scrollIntoView({ block: 'nearest' });
    this.shownActive = id;
  }

  private move(by: number): void {
    if (this.editor) moveActiveArtboard(this.editor, by);
  }

  private deleteActive(): void {
    if (this.editor) deleteActiveArtboard(this.editor, this.app);
  }

  /**
   * Gives undefined for events in the list's blank space, outside any row.
   */
  private rowAt({ target }: Event): ArtboardRow | undefined {
    const row = (target as Element).closest('.artboard-row');
    return this.rows.find(({ el }) => el === row);
  }

  private onClick(event: MouseEvent): void {
    const { editor } = this;
    const row = this.rowAt(event);
    if (!editor || !row) return;
    const isOptions = !!(event.target as Element).closest('button');
    const { shiftKey: shift, metaKey, ctrlKey } = event;
    // The options command takes no row, so the artboard is picked first. Modifier keys are ignored
    // on the button, as they would extend or toggle the picked set instead.
    pickArtboard(editor, row.index, isOptions ? {} : { shift, mod: metaKey || ctrlKey });
    if (isOptions) void this.app.commands.run('artboards.options');
  }

  private onDoubleClick(event: MouseEvent): void {
    const target = event.target as Element;
    const row = this.rowAt(event);
    if (!row || target.closest('button')) return;
    if (target.closest('.artboard-name')) this.rename(row);
    else this.editor?.fitArtboard(row.index);
  }

  private onKeyDown(event: KeyboardEvent): void {
    const { editor } = this;
    // Keys pressed in an element within a row bubble up to here as well, and the check of the
    // target leaves them to that element.
    if (!editor || event.target !== this.list || event.ctrlKey || event.metaKey) return;
    const active = editor.activeArtboard;
    const last = editor.doc.artboards.length - 1;
    // Targets are clamped to the list: Up on the first artboard and Down on the last one stay
    // where they are.
    const steps: Record<string, number> = {
      ArrowUp: Math.max(0, active - 1),
      ArrowDown: Math.min(last, active + 1),
      Home: 0,
      End: last,
    };
    const { key, altKey } = event;
    // The order of the cases matters: Alt with an arrow must come before the plain arrows, and
    // Alt+Enter before Enter, or the plain case would take them.
    if (altKey && (key === 'ArrowUp' || key === 'ArrowDown')) this.move(key === 'ArrowUp' ? -1 : 1);
    else if (key in steps) editor.setActiveArtboard(steps[key]);
    else if (altKey && key === 'Enter') void this.app.commands.run('artboards.options');
    else if (key === 'Enter' || key === ' ') editor.fitArtboard(active);
    else if (key === 'F2') this.rename(this.rows[active]);
    else if (key === 'Delete' || key === 'Backspace') this.deleteActive();
    else return;
    // Reached only by handled keys. Stopping them here keeps Delete, for one, from also acting in
    // a handler further up the page.
    event.preventDefault();
    event.stopPropagation();
  }

  /**
   * The id is read when renaming starts, so the name goes to that artboard even if the row shows
   * another one by the time it is entered.
   */
  private rename({ id, name }: ArtboardRow): void {
    const { editor } = this;
    if (editor)
      renameInPlace(name, 'Artboard name', name.textContent, typed => renameArtboard(editor, id, typed));
  }
}

/** A row of the list. It is reused for any artboard in this position. */
class ArtboardRow {
  readonly index: number;
  readonly name = buildElement('span.artboard-name');
  private readonly size = buildElement('span.artboard-size', { 'aria-hidden': 'true' });
  readonly el: HTMLElement;
  /**
   * The artboard object shown last, compared by identity to skip needless text changes.
   */
  private shown: Artboard | null = null;

  constructor(index: number) {
    this.index = index;
    // The button has no handler of its own: its click bubbles to the list, which knows the row. It
    // is left out of the tab order, as Alt+Enter does the same from the keyboard.
    const options = iconButton('sliders-horizontal', 'Artboard Options', null, { size: 14 });
    options.tabIndex = -1;
    this.el = buildElement(
      `div#artboard-row-${index}.artboard-row`,
      { role: 'option', draggable: 'true' },
      buildElement('span.artboard-number', index + 1),
      this.name,
      this.size,
      options,
    );
  }

  /**
   * Set by `show`, so it must not be read before the first call of that.
   */
  get id(): string {
    return this.el.dataset.id!;
  }

  show(board: Artboard, isActive: boolean, isPicked: boolean): void {
    const { el } = this;
    el.setAttribute('aria-selected', String(isPicked));
    if (isActive) el.setAttribute('aria-current', 'true');
    else el.removeAttribute('aria-current');
    // The attributes above come before this exit because picking or activating leaves the artboard
    // object as it is. The check relies on a changed artboard being a new object.
    if (board === this.shown) return;
    this.shown = board;
    el.dataset.id = board.id;
    this.name.textContent = board.name;
    this.size.textContent = `${Math.round(board.w)} x ${Math.round(board.h)}`;
  }
}
