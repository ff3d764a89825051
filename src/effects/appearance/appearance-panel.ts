/*
 * Shows the appearance as a list of rows and turns clicks, keys, drags and menu items into edits.
 * update() derives the rows from the editor and hands them to reused views. Edits go through the
 * functions of appearance-actions, and those that can change the list return the id of the row to
 * select next. select() then highlights that row and points the editor's paint focus and
 * appearance target at it, so that later paint and effect commands reach the same fill or stroke.
 * Row ids contain stack positions, so expanded items are renumbered or folded when the stack
 * changes.
 */
import { sameItems } from '../../base/equal';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToSelection } from '../../editing/operations/apply-paint';
import { changeEach } from '../../editing/operations/change-each';
import { MIXED } from '../../engines/paint/paint';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { dragRows } from '../../shell/panels/drag-rows';
import { selectionKindLabel } from '../../shell/panels/node-kind-name';
import { NodeThumbnails } from '../../shell/panels/node-thumbnails';
import { openPaintPopover } from '../../shell/panels/paint-popover';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { isEditable } from '../../shell/ui/is-editable';
import { iconButton } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { openEffectDialog } from '../effect-commands';
import { redefineGraphicStyle } from '../styles/apply-graphic-style';
import { linkOfSelection, pickedGraphicStyles } from '../styles/edit-graphic-styles';
import type { GraphicStyle } from '../styles/graphic-styles';
import { effectMenuItems } from '../vector-effect-commands';
import {
  addPaint,
  clearAppearance,
  duplicateRow,
  moveRow,
  reduceToBasic,
  removeRow,
  toggleRow,
} from './appearance-actions';
import { type AppearanceAct, AppearanceRowView } from './appearance-row-view';
import { type AppearanceRow, appearanceRows } from './appearance-rows';
import { appearanceOwners, appearanceSelection, setAppearanceTarget, stackInfo } from './appearance-target';
import { hasHiddenAttributes, showAllHiddenAttributes } from './edit-appearance';
import { effectsAt, effectTargets } from './effect-places';
import { openItemOpacity } from './item-opacity-popover';
import './appearance-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether the Appearance panel shows a thumbnail of the selected object. */
    appearanceThumb: boolean;
  }
}
declarePreferences({ appearanceThumb: true });

const THUMBNAIL_SIZE = 32;
/**
 * Directions in the displayed list. The stack counts the other way, which moveBy() takes into
 * account.
 */
const STEPS = { ArrowUp: -1, ArrowDown: 1 };

/** Lists the fills, strokes and effects of the selected objects or of new artwork, from top to bottom. */
export class AppearancePanel extends Panel {
  private rows: readonly AppearanceRow[] = [];
  /**
   * The id is stored and not the row, because update() replaces the rows. It contains positions,
   * as in `item:2:effect:0`, so it can mean something else after a reorder.
   */
  private selectedRow: string | null = null;
  /** Indexes of the items whose effects are listed. */
  private readonly expanded = new Set<number>();
  /**
   * The owners at the last update, compared with the current ones to notice a new selection.
   */
  private owners: readonly string[] = [];
  /**
   * Views by kind and row id, kept between updates so that their elements survive.
   */
  private readonly views = new Map<string, AppearanceRowView>();
  /**
   * The callback redraws the head only while the panel is visible.
   */
  private readonly thumbnails = new NodeThumbnails(this.app, () => this.visible && this.showHead());

  private readonly thumbnail = buildElement('span.ap-thumbnail');
  private readonly kind = buildElement('strong.ap-kind');
  private readonly styleName = buildElement('span.ap-style');
  private readonly list = buildElement('div.ap-list', {
    role: 'list',
    'aria-label': 'Appearance attributes',
    // After a click on a row, keyboard input stays in the list, so that Delete doesn't delete the whole
    // object.
    'data-keeps-keys': '',
    onclick: event => this.onClick(event),
    onkeydown: event => this.onKeyDown(event),
  });
  private readonly duplicate = iconButton('copy', 'Duplicate Selected Item', () => this.duplicateItem());
  private readonly remove = iconButton('trash', 'Delete Selected Item', () => this.deleteItem());

  override build(): void {
    const addEffect = iconButton('fx', 'Add New Effect', () => this.app.showEffectMenu?.(addEffect));
    this.el.append(
      buildElement('div.ap-head', this.thumbnail, this.kind, this.styleName),
      this.list,
      buildElement(
        'div.ap-foot',
        iconButton('add-stroke', 'Add New Stroke', () => this.addPaint('stroke')),
        iconButton('add-fill', 'Add New Fill', () => this.addPaint('fill')),
        addEffect,
        buildElement('span.spacer'),
        iconButton('ban', 'Clear Appearance', () => this.clearAppearance()),
        iconButton('reduce-basic', 'Reduce to Basic Appearance', () => this.reduceBasic()),
        this.duplicate,
        this.remove,
      ),
    );
    dragRows(this.list, {
      idsFor: id => [id],
      // Rows can only be dropped within their own list. drop() relies on this when it reads the
      // item or effect index of both rows.
      canStandBy: ([id], target) => {
        const [moving, beside] = [this.rowOf(id), this.rowOf(target)];
        return !!moving && !!beside && isSameList(moving, beside);
      },
      drop: ([id], target, position) => this.drop(this.rowOf(id)!, this.rowOf(target)!, position === 'below'),
    });
  }

  override update(): void {
    const { editor } = this;
    this.el.inert = !this.canEdit;
    if (!editor) {
      this.list.replaceChildren();
      this.views.clear();
      return;
    }
    const owners = appearanceSelection(editor);
    // For other objects, the same item index means another fill or stroke, so unfolded items and a
    // selected item are forgotten. A selected effect of the whole object, such as `effect:0`,
    // stays selected if the new rows include it.
    if (!sameItems(owners, this.owners)) {
      this.expanded.clear();
      if (!this.selectedRow?.startsWith('effect:')) this.selectedRow = null;
    }
    this.owners = owners;
    this.rows = appearanceRows(editor, item => this.expanded.has(item));
    // This looks up the id in the rows, so it has to come after they are rebuilt. It drops a
    // selection whose row is gone.
    if (!this.selected) this.selectedRow = null;
    this.showRows();
    this.showHead();
    this.duplicate.disabled = !this.canDuplicate;
    this.remove.disabled = !this.canRemove;
  }

  override menu(): MenuSpec[] {
    const { editor, app } = this;
    const open = !!editor;
    const { prefs } = app;
    const basic = prefs.get('newArtBasic');
    const thumbnail = prefs.get('appearanceThumb');
    // The label and the action use the same style, found when the menu is built.
    const style = editor && styleToRedefine(editor);
    const hasHidden = open && appearanceOwners(editor).some(hasHiddenAttributes);
    return [
      { label: 'Add New Fill', enabled: open, run: () => this.addPaint('fill') },
      { label: 'Add New Stroke', enabled: open, run: () => this.addPaint('stroke') },
      { label: 'Add New Effect', submenu: effectMenuItems() },
      '-',
      { label: 'Duplicate Item', enabled: this.canDuplicate, run: () => this.duplicateItem() },
      { label: 'Remove Item', enabled: this.canRemove, run: () => this.deleteItem() },
      { label: 'Clear Appearance', enabled: open, run: () => this.clearAppearance() },
      { label: 'Reduce to Basic Appearance', enabled: open, run: () => this.reduceBasic() },
      '-',
      { label: 'New Art Has Basic Appearance', checked: basic, run: () => prefs.set('newArtBasic', !basic) },
      {
        label: 'Show All Hidden Attributes',
        enabled: hasHidden,
        run: () => editor && showAllHiddenAttributes(editor),
      },
      {
        label: thumbnail ? 'Hide Thumbnail' : 'Show Thumbnail',
        run: () => {
          prefs.set('appearanceThumb', !thumbnail);
          // The thumbnail is part of the head, so the list needn't be rebuilt.
          this.showHead();
        },
      },
      '-',
      {
        label: style ? `Redefine Graphic Style "${style.name}"` : 'Redefine Graphic Style',
        enabled: !!style && editor.hasSelection(),
        run: () => style && redefineGraphicStyle(app, style.id),
      },
    ];
  }

  private get selected(): AppearanceRow | undefined {
    return this.selectedRow === null ? undefined : this.rowOf(this.selectedRow);
  }

  /**
   * Among removable rows, effects qualify, and so do others whose visibility can be toggled. The
   * remaining ones can be deleted but not duplicated.
   */
  private get canDuplicate(): boolean {
    const row = this.selected;
    return this.canRemove && !!row && (row.effect !== null || row.hidden !== null);
  }

  private get canRemove(): boolean {
    return !!this.selected?.removable;
  }

  private rowOf(id: string): AppearanceRow | undefined {
    return this.rows.find(row => row.id === id);
  }

  private showRows(): void {
    const unit = this.app.prefs.get('strokeUnits');
    const shown = this.rows.map(row => {
      // The kind is part of the key because a view sets it only once. If a fill and a stroke swap
      // places, `item:1` needs another view than before.
      const key = `${row.kind} ${row.id}`;
      const view: AppearanceRowView =
        this.views.get(key) ??
        new AppearanceRowView(row, {
          // The callbacks read `view.row` when they run, since a reused view may show a newer row
          // by then.
          onCommit: (strokeWidth, { live }) =>
            this.weigh(view.row.item!, editor =>
              applyStyleToSelection(editor, { strokeWidth }, 'Stroke Weight', live ? 'ap-weight' : null),
            ),
          // A step is relative, so strokes of different weights keep their difference.
          onStep: by =>
            this.weigh(view.row.item!, editor => changeEach(editor, 'strokeWeight', { by }, 'Stroke Weight')),
        });
      this.views.set(key, view);
      view.show(row, row.id === this.selectedRow, unit);
      return view.el;
    });
    // Leftover elements have to go before the order is compared, or they would shift the positions
    // in the list.
    for (const [key, { el }] of this.views) {
      if (shown.includes(el)) continue;
      el.remove();
      this.views.delete(key);
    }
    // Rows that keep their position also keep the focus.
    shown.forEach((el, i) => {
      // Moving an element in the DOM takes away its focus, so matching ones aren't touched. From
      // A, B, C to B, A, C, only B is inserted again. Past the end, null makes insertBefore()
      // append.
      const there = this.list.children[i] ?? null;
      if (there !== el) this.list.insertBefore(el, there);
    });
    // Tab reaches a single row, the selected one or else the first. Arrow keys lead to the others.
    const current = shown.find(el => el.dataset.id === this.selectedRow);
    setTabStop(shown, current ?? shown[0]);
  }

  private showHead(): void {
    const { editor, owners, thumbnail } = this;
    if (!editor) return;
    // Several owners have no common thumbnail, so the image is removed for them.
    const only = owners.length === 1 ? editor.doc.get(owners[0]) : undefined;
    this.kind.textContent = only?.type === 'layer' ? 'Layer' : selectionKindLabel(editor);
    this.styleName.textContent = linkedStyleOf(editor)?.name ?? '';
    thumbnail.hidden = !this.app.prefs.get('appearanceThumb');
    if (thumbnail.hidden) return;
    this.thumbnails.begin(editor.doc);
    const url = only ? this.thumbnails.request(editor.doc, only, THUMBNAIL_SIZE) : null;
    // While the result is undefined, the present image stays. Null removes it.
    if (url === undefined) return;
    const image = thumbnail.querySelector('img');
    if (!url) image?.remove();
    else if (image) image.src = url;
    else thumbnail.append(buildElement('img', { src: url, alt: '', draggable: 'false' }));
  }

  private onClick(event: MouseEvent): void {
    const target = event.target as HTMLElement;
    // A click beside the rows gives an empty id, which matches no row.
    const row = this.rowOf(target.closest<HTMLElement>('[data-id]')?.dataset.id ?? '');
    const { editor } = this;
    if (!row || !editor || row.kind === 'note') return;
    const button = target.closest<HTMLElement>('[data-act]');
    switch (button?.dataset.act as AppearanceAct | undefined) {
      case 'hide':
        toggleRow(editor, row);
        break;
      case 'fold':
        this.fold(row, !row.open);
        break;
      case 'remove':
        // deleteItem() works on the selected row, which may be another one than that of the
        // clicked button.
        this.selectedRow = row.id;
        this.deleteItem();
        break;
      case 'paint':
        // Picking comes first, so that the popover's colors go to this item. The button stays
        // usable as an anchor, because the update reuses its row.
        this.pick(row);
        openPaintPopover(this.app, button!, row.kind as 'fill' | 'stroke');
        break;
      case 'open':
        this.open(row, button!);
        break;
      default:
        this.pick(row);
    }
  }

  /** Handles keys if a row itself has the focus. */
  private onKeyDown(event: KeyboardEvent): void {
    const { editor } = this;
    const focused = event.target as HTMLElement;
    // Only an element with a row id of its own counts, so keys pressed in a field inside the row
    // aren't taken as shortcuts.
    const row = this.rowOf(focused.dataset.id ?? '');
    if (!row || !editor) return;
    const steps = STEPS[event.key as keyof typeof STEPS];
    // With Alt, the arrow keys move the row itself. Without it, they only move the focus.
    if (steps && event.altKey) this.moveBy(row, steps);
    else if (steps) {
      stepFocus(event, [...this.list.children] as HTMLElement[], STEPS);
      return;
    } else if (event.key === 'ArrowRight' || event.key === 'ArrowLeft')
      this.fold(row, event.key === 'ArrowRight');
    else if (event.key === 'Enter') this.open(row, focused);
    else if (event.key === ' ' && row.hidden !== null) toggleRow(editor, row);
    else if (event.key === 'Delete' || event.key === 'Backspace') {
      this.selectedRow = row.id;
      this.deleteItem();
    } else return;
    // Handled keys stop here, so that Delete doesn't also reach handlers further up. Other keys
    // have returned before and pass on.
    event.preventDefault();
    event.stopPropagation();
  }

  /** Selects a row. New effects and the paint controls then apply to its fill or stroke. */
  private pick(row: AppearanceRow): void {
    const { activeElement } = document;
    // Read before select(), whose updates can change the focus. Someone typing in a field of the
    // list keeps the focus there. Otherwise the row gets it, ready for shortcuts.
    const isTyping = this.list.contains(activeElement) && isEditable(activeElement as HTMLElement);
    this.select(row.id);
    if (!isTyping) this.focusRow(row.id);
  }

  /** Performs the default action of a row. */
  private open(row: AppearanceRow, anchor: HTMLElement): void {
    const { app } = this;
    const editor = this.editor!;
    this.pick(row);
    if (row.effect !== null) void this.editEffect(row, row.effect);
    else if (row.kind === 'contents') selectContents(editor);
    else if (row.kind === 'opacity' && row.item === null)
      app.openPanel(app.dock.panels.has('transparency') ? 'transparency' : 'properties');
    else if (row.kind === 'opacity') openItemOpacity(editor, row.item!, row.paints!, anchor);
    else if (anchor.dataset.act) app.openPanel(row.kind === 'fill' ? 'color' : 'stroke');
  }

  /**
   * Edits the effect of a single object. For several objects, adds a new effect that starts with the same
   * values.
   */
  private editEffect({ item }: AppearanceRow, index: number): Promise<boolean> {
    const editor = this.editor!;
    const nodes = item === null ? effectTargets(editor) : appearanceOwners(editor);
    // Without objects, the effect comes from the style of new artwork. Its values then only
    // prefill the dialog, as with several objects.
    const effect = nodes.length ? effectsAt(nodes[0], item)[index] : editor.style.effects[index];
    const options = nodes.length === 1 ? { edit: { id: nodes[0].id, index, item } } : { params: effect };
    return openEffectDialog(this.app, effect.type, options);
  }

  private fold(row: AppearanceRow, open: boolean): void {
    // Rows that can't be unfolded have null here, so the arrow keys have no effect on them.
    if (row.open === null) return;
    if (open) this.expanded.add(row.item!);
    else this.expanded.delete(row.item!);
    this.update();
  }

  /** Changes a stroke of the stack as if it were selected, so that recorded actions include it. */
  private weigh(item: number, change: (editor: Editor) => void): void {
    const editor = this.editor!;
    const chosen = editor.appearanceTarget;
    // The weight field may belong to a row that isn't highlighted, so the target is switched only
    // for this change. The `finally` block restores it even if the change throws. New artwork has
    // no stack to point into, hence null.
    editor.appearanceTarget = this.hasOwners ? { index: item, ids: appearanceSelection(editor) } : null;
    try {
      change(editor);
    } finally {
      editor.appearanceTarget = chosen;
    }
  }

  private addPaint(type: 'fill' | 'stroke'): void {
    // The new item goes above the selected one. A selected effect or opacity inside an item counts
    // as that item, and without a selection null puts the new one on top.
    if (this.editor) this.change(() => addPaint(this.editor!, type, this.selected?.item ?? null));
  }

  private clearAppearance(): void {
    if (this.editor) clearAppearance(this.editor);
  }

  private reduceBasic(): void {
    if (this.editor) reduceToBasic(this.editor);
  }

  private duplicateItem(): void {
    if (this.canDuplicate) this.change(() => duplicateRow(this.editor!, this.selected!));
  }

  private deleteItem(): void {
    // The check is needed besides the disabled button, since the Delete key and the row's own
    // button also lead here.
    if (this.canRemove) this.change(() => removeRow(this.editor!, this.selected!));
  }

  /** Runs an edit that can add or remove an item, and keeps the items above it expanded. */
  private change(edit: () => string | null): void {
    const count = () => stackInfo(this.editor!)?.items.length ?? 0;
    // Both values must be read before the edit changes the stack. Infinity stands for no selected
    // item, so that no index is shifted.
    const [before, at] = [count(), this.selected?.item ?? Number.POSITIVE_INFINITY];
    const selected = edit();
    const shift = count() - before;
    // If the stack shrank, the selected item is gone and must not pass its unfolded state to the
    // one that takes its index.
    const open = [...this.expanded].filter(item => shift >= 0 || item !== at);
    this.expanded.clear();
    // Adding above item 1 turns the unfolded items 0 and 2 into 0 and 3. Deleting item 1 turns 1
    // and 2 into just 1, the former 2.
    for (const item of open) this.expanded.add(item > at ? item + shift : item);
    this.select(selected);
  }

  /**
   * One line up is -1: item 0 moves to 1, but effect 1 moves to 0. The opacity row of an item
   * stays where it is.
   */
  private moveBy(row: AppearanceRow, lines: number): void {
    // Items are listed from top to bottom, effects in the order they are applied.
    if (row.effect !== null) this.move(row, row.effect + lines);
    else if (row.kind !== 'opacity' && row.item !== null) this.move(row, row.item - lines);
  }

  private drop(row: AppearanceRow, beside: AppearanceRow, below: boolean): void {
    if (row.effect !== null) {
      // A gap is a position between effects before the dragged one is taken out. Its removal moves
      // later gaps down by one: effect 0 dropped below effect 2 has gap 3 and ends at 2.
      const gap = beside.effect! + (below ? 1 : 0);
      this.move(row, gap > row.effect ? gap - 1 : gap);
    } else {
      // Items are listed in reverse, so "below" means the lower index. Item 0 dropped below item 2
      // has gap 2 and ends at 1.
      const gap = beside.item! + (below ? 0 : 1);
      this.move(row, gap > row.item! ? gap - 1 : gap);
    }
  }

  private move(row: AppearanceRow, to: number): void {
    // New artwork has no stack to reorder, only effects.
    const moved = this.hasOwners || row.effect !== null ? moveRow(this.editor!, row, to) : null;
    if (!moved) return;
    // The indexes would now unfold other items, so all are folded.
    if (row.effect === null) this.expanded.clear();
    this.select(moved);
    this.focusRow(moved);
  }

  private focusRow(id: string): void {
    this.list.querySelector<HTMLElement>(`[data-id="${id}"]`)?.focus();
  }

  /** Colors and new effects apply to the highlighted row. */
  private select(id: string | null): void {
    this.selectedRow = id;
    // Right after an edit the rows are outdated, and `selected` would be looked up among the old
    // ones.
    this.update();
    const { editor, selected } = this;
    if (!editor || !selected) return;
    if (selected.paints) editor.focusPaint = selected.paints;
    // Rows without a paint, such as effects of the whole object, clear the target, so new effects
    // go to the object itself.
    setAppearanceTarget(editor, selected.paints && this.hasOwners ? selected.item : null);
    // Refreshes once more, now that the paint focus and target are set.
    this.update();
  }

  private get hasOwners(): boolean {
    return appearanceOwners(this.editor!).length > 0;
  }
}

function linkedStyleOf(editor: Editor): GraphicStyle | null {
  const link = linkOfSelection(editor);
  return link && link !== MIXED ? (link as GraphicStyle) : null;
}

function styleToRedefine(editor: Editor): GraphicStyle | null {
  const picked = pickedGraphicStyles(editor);
  // The linked style wins. Styles picked in their own panel count only if there is exactly one.
  return linkedStyleOf(editor) ?? (picked.length === 1 ? picked[0] : null);
}

/** Whether two rows can be reordered relative to each other. */
function isSameList(a: AppearanceRow, b: AppearanceRow): boolean {
  // Effects can only change places within the same item, where null on both sides means the whole
  // object.
  if (a.effect !== null || b.effect !== null)
    return a.effect !== null && b.effect !== null && a.item === b.item;
  return a.kind !== 'opacity' && b.kind !== 'opacity' && a.item !== null && b.item !== null;
}

/** Selects the contents of a single group or layer. */
function selectContents(editor: Editor): void {
  const [owner, other] = appearanceOwners(editor);
  // A second owner makes the choice ambiguous, so nothing is selected then.
  if (other || (owner?.type !== 'group' && owner?.type !== 'layer')) return;
  editor.select(
    owner.children.filter(id => {
      const child = editor.doc.get(id);
      // Hidden and locked children are left out, as are ids without a node.
      return child && !child.hidden && !child.locked;
    }),
  );
}
