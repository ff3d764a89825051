/*
 * Lets the user build a stack of gallery filters and returns it as one effect. The dialog's state
 * is the stack and the index of the selected entry; catalog, filter menu, controls and layer list
 * are views of it. Structural edits go through change, which rebuilds these views and refreshes
 * the preview, while parameter edits and visibility toggles update less. The stack array is
 * replaced and not mutated. On OK, the resulting effect and the stack are remembered for later
 * use.
 */
import type { Effect } from '../../core/document/node';
import { type EffectDialogOptions, makeEffect, normalizeEffect } from '../../core/live/effect-types';
import { chooseEffect, type EffectChoice } from '../../effects/apply-effect';
import { fxSelect } from '../../effects/dialogs/fx-controls';
import { GALLERY_CATEGORIES } from '../../engines/filters/gallery/gallery-filters';
import {
  type GalleryEntry,
  galleryEntryParams,
  makeGalleryEntry,
} from '../../engines/filters/gallery/gallery-stack';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { emptyNote } from '../../shell/ui/small-controls';
import { EffectPreview } from './effect-preview';
import { filterControls } from './filter-controls';
import { GalleryCatalog } from './gallery-catalog';
import { GalleryLayers } from './gallery-layers';
import { galleryLastParams, initialGalleryStack, lastEntryOf, rememberGalleryParams } from './gallery-memory';
import './gallery-dialog.css';

export interface GalleryDialogOptions extends EffectDialogOptions {
  /** The filter to select initially. */
  focus?: string;
}

/**
 * Opens the effect gallery for the selected objects, or for an existing effect. Returns whether filters were
 * applied.
 */
export function openEffectGallery(app: App, options: GalleryDialogOptions = {}): Promise<boolean> {
  return chooseEffect(app, 'gallery', options, async choice => {
    const dialog = new GalleryDialog(app, choice, options);
    const chosen = (await dialog.ask()) as Partial<Effect> | undefined;
    // The dialog's answer is laid over the starting effect, which supplies what the answer lacks,
    // such as the seed and scale.
    const effect = chosen && normalizeEffect({ ...dialog.start, ...chosen });
    // Cancelling and confirming an empty stack both end as null, so no effect without filters is
    // handed on.
    return (effect?.stack as GalleryEntry[] | undefined)?.length ? effect : null;
  });
}

class GalleryDialog {
  /** The initial effect. */
  readonly start: Effect;
  private readonly app: App;
  private readonly choice: EffectChoice;
  private readonly isFocused: boolean;
  private stack: readonly GalleryEntry[];
  private selected: number;

  private readonly preview: EffectPreview;
  /**
   * This initializer runs before the constructor body, which is fine because the callback reads
   * the stack only when a tile is picked.
   */
  private readonly catalog = new GalleryCatalog(filter => this.setFilter(filter));
  private readonly layers: GalleryLayers;
  private readonly filter = fxSelect({
    label: 'Filter',
    value: '',
    options: GALLERY_CATEGORIES.flatMap(({ label: group, filters }) =>
      Object.entries(filters).map(([value, { label }]) => ({ value, label, group })),
    ),
    onChange: filter => this.setFilter(filter),
  });
  private readonly controls = buildElement('div.form-rows');

  constructor(app: App, choice: EffectChoice, { params, focus }: GalleryDialogOptions) {
    this.app = app;
    this.choice = choice;
    this.isFocused = !!focus;
    const { edited } = choice;
    // An edited effect takes precedence over passed parameters. Using ?? rather than || lets a
    // seed of 0 from the edited effect count.
    const seed = edited?.seed ?? params?.seed ?? 0;
    this.start = makeEffect('gallery', { seed, scale: edited?.scale ?? params?.scale ?? 1 })!;
    this.stack = initialGalleryStack(app, focus, [
      edited?.stack,
      params?.stack,
      app.lastEffects?.get('gallery')?.stack,
    ]);
    // The last entry starts out selected; for an empty stack this is -1, which matches no entry.
    this.selected = this.stack.length - 1;
    this.preview = new EffectPreview(app, choice, 'Effect preview', () => this.effect());
    this.layers = new GalleryLayers({
      select: index => this.change(this.stack, index),
      add: () => this.add(),
      move: (from, to) => this.move(from, to),
      remove: () => this.remove(),
      toggle: index => this.toggle(index),
    });
  }

  async ask(): Promise<unknown> {
    // The catalog highlight, controls and layer list are filled here, so this has to come before
    // the dialog shows them.
    this.build();
    try {
      return await showDialog({
        title: 'Effect Gallery',
        className: 'fx-dialog gallery-dialog',
        body: buildElement(
          'div.gallery',
          buildElement('section', { 'aria-label': 'Preview' }, this.preview.el),
          this.catalog.el,
          buildElement(
            'section.gallery-settings.dialog-form',
            { 'aria-label': 'Filter settings' },
            this.filter.el,
            this.controls,
            this.layers.el,
          ),
        ),
        buttons: [
          { label: 'Cancel' },
          { label: 'OK', primary: true, value: () => this.effect() ?? undefined },
        ],
        fields: [{ key: 'stack', label: 'Applied Filters', value: this.stack, accepts: Array.isArray }],
        // When a particular filter was asked for, typing should go to its settings: the first
        // control that is not a range slider, or else the filter menu. Otherwise the search field
        // is ready for picking one.
        initialFocus: () =>
          this.isFocused
            ? (this.controls.querySelector<HTMLElement>('input:not([type=range]), select') ??
              this.filter.field)
            : this.catalog.search,
        preview: this.preview.toggle,
        // Fitting measures the stage, which has no size until the dialog is on the page.
        onOpen: () => this.preview.start(),
        onClose: effect => {
          // A cancelled dialog has no effect to pass, so neither the choice nor the gallery
          // parameters are remembered.
          if (!effect) return;
          this.choice.remember(effect as Effect);
          rememberGalleryParams(this.app, this.stack);
        },
      });
    } finally {
      // Also runs if the dialog fails, so the preview's observer and picture hook do not stay
      // behind.
      this.preview.dispose();
    }
  }

  private effect(): Effect | null {
    // An empty stack gives null rather than an effect that does nothing. Both the preview and the
    // OK button get their effect here.
    return this.stack.length ? normalizeEffect({ ...this.start, stack: this.stack }) : null;
  }

  private change(stack: readonly GalleryEntry[], selected: number): void {
    this.stack = stack;
    this.selected = selected;
    this.build();
    this.preview.refresh();
  }

  /** Updates the dialog for the selected filter. */
  private build(): void {
    // The index may match nothing when the stack is empty. The filter menu is then disabled and a
    // note takes the place of the controls.
    const entry = this.stack[this.selected] as GalleryEntry | undefined;
    this.catalog.show(entry?.filter);
    (this.filter.field as HTMLSelectElement).disabled = !entry;
    if (entry) this.filter.set(entry.filter);
    const { root } = this.choice.editor.doc;
    const lengths = { unit: root.units ?? 'pt', scale: Number(this.start.scale) };
    this.controls.replaceChildren(
      ...(entry
        ? filterControls(entry, lengths, (key, value) => this.setValue(key, value))
        : [emptyNote('No filters. Pick one from the list to add it.')]),
    );
    this.layers.show(this.stack, this.selected);
  }

  private setFilter(filter: string): void {
    this.app.pxfxLastFilter = filter;
    // Hiding belongs to the layer rather than the filter, so a hidden layer stays hidden when its
    // filter is replaced.
    const { hidden } = this.stack[this.selected] ?? {};
    const entry = { ...lastEntryOf(this.app, filter), ...(hidden ? { hidden } : {}) };
    // Picking a filter replaces the selected layer and does not add one. The length test matters
    // because with throws a RangeError for an index outside the array.
    if (this.stack.length) this.change(this.stack.with(this.selected, entry), this.selected);
    else this.change([entry], 0);
  }

  private setValue(key: string, value: unknown): void {
    const old = this.stack[this.selected];
    const entry = makeGalleryEntry(old.filter, { ...old, [key]: value })!;
    // Stored right away and not at OK, so the values are there when this filter is picked again in
    // the same dialog, and they survive a cancel.
    galleryLastParams(this.app)[entry.filter] = galleryEntryParams(entry);
    this.stack = this.stack.with(this.selected, entry);
    // There is no rebuild here: replacing the controls would take away the very slider or field
    // the user is working with.
    this.preview.refresh();
  }

  private add(): void {
    // A new layer starts as a copy of the selected one, but visible even if that one is hidden.
    // With [A, B] and A selected, the result is [A, A, B] with the second A selected.
    const { hidden: _, ...copy } = this.stack[this.selected] ?? lastEntryOf(this.app, 'watercolor');
    const at = this.selected + 1;
    this.change(this.stack.toSpliced(at, 0, copy as GalleryEntry), at);
  }

  private move(from: number, to: number): void {
    // The target index counts after the removal. Moving from 0 to 2 in [A, B, C] first leaves [B,
    // C], then gives [B, C, A], and the moved layer is selected.
    if (from !== to) this.change(this.stack.toSpliced(from, 1).toSpliced(to, 0, this.stack[from]), to);
  }

  private remove(): void {
    const stack = this.stack.toSpliced(this.selected, 1);
    // The selection keeps its index and so falls on the layer that moves up. After removing the
    // last of three, min(2, 1) selects the new last one.
    this.change(stack, Math.max(0, Math.min(this.selected, stack.length - 1)));
  }

  private toggle(index: number): void {
    // A visible entry has no hidden key at all, rather than one set to false. The toggled layer
    // need not be the selected one, and the selection does not change.
    const { hidden, ...shown } = this.stack[index];
    const entry = (hidden ? shown : { ...shown, hidden: true }) as GalleryEntry;
    this.stack = this.stack.with(index, entry);
    this.layers.show(this.stack, this.selected);
    this.preview.refresh();
  }
}
