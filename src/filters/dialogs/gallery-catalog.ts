/*
 * Presents the gallery filters as collapsible categories of thumbnail tiles with a search field.
 * Picking a tile, or pressing Enter in the search, passes the filter's id to the callback; the
 * highlight changes only when the owner calls show. Thumbnails are queued when a category first
 * opens, whether by the user, a search or show, which spares the work for categories that stay
 * closed.
 */
import { GALLERY_CATEGORIES } from '../../engines/filters/gallery/gallery-filters';
import { buildElement } from '../../shell/ui/build-element';
import { queueGalleryThumbnail, THUMBNAIL } from './gallery-thumbnails';

/** The list of all filters by category, with thumbnails. */
export class GalleryCatalog {
  readonly el: HTMLElement;
  readonly search: HTMLInputElement;
  private readonly groups: { label: string; el: HTMLDetailsElement; tiles: Map<string, HTMLElement> }[];

  constructor(choose: (filter: string) => void) {
    this.search = buildElement('input.gallery-search', {
      type: 'search',
      placeholder: 'Find a filter',
      'aria-label': 'Find a filter',
      autocomplete: 'off',
      spellcheck: 'false',
      oninput: () => this.find(),
      onkeydown: event => {
        // While an input method is composing text, Enter confirms the composition and must not
        // pick a filter.
        if (event.key !== 'Enter' || event.isComposing) return;
        // Otherwise Enter would also confirm the dialog.
        event.preventDefault();
        event.stopPropagation();
        // Takes the first tile the search has left visible, in catalog order. With an empty search
        // that is the very first filter.
        const first = this.groups.flatMap(({ tiles }) => [...tiles]).find(([, tile]) => !tile.hidden);
        if (first) choose(first[0]);
      },
    });
    this.groups = GALLERY_CATEGORIES.map(({ label, filters }) => {
      const tiles = new Map(
        Object.entries(filters).map(([id, filter]) => [id, tileOf(filter.label, () => choose(id))]),
      );
      // The toggle event also fires when code sets open, so show and find need not ask for
      // pictures themselves.
      const el: HTMLDetailsElement = buildElement(
        'details',
        { ontoggle: () => el.open && showPictures(tiles) },
        buildElement('summary', label),
        buildElement('div.gallery-tiles', [...tiles.values()]),
      );
      return { label, el, tiles };
    });
    this.el = buildElement(
      'section.gallery-catalog',
      { 'aria-label': 'Filters' },
      this.search,
      buildElement(
        'div.gallery-groups',
        this.groups.map(({ el }) => el),
      ),
    );
  }

  /** Highlights the current filter and scrolls to it. */
  show(chosen: string | undefined): void {
    for (const { el, tiles } of this.groups) {
      for (const [id, tile] of tiles) tile.ariaPressed = String(id === chosen);
      const tile = chosen && tiles.get(chosen);
      if (!tile) continue;
      // The group must open before scrolling, since tiles in a closed one have no layout to scroll
      // to.
      el.open = true;
      tile.scrollIntoView({ block: 'nearest' });
    }
  }

  private find(): void {
    const query = this.search.value.trim().toLowerCase();
    const holds = (label: string) => label.toLowerCase().includes(query);
    for (const { label, el, tiles } of this.groups) {
      // A match on the category label keeps all its tiles. The tile's text is just the filter
      // label, as its canvas has none. An empty query matches everything.
      for (const tile of tiles.values()) tile.hidden = !holds(label) && !holds(tile.textContent);
      el.hidden = [...tiles.values()].every(tile => tile.hidden);
      // Groups opened by a search stay open after the query is cleared.
      if (query && !el.hidden) el.open = true;
    }
  }
}

function tileOf(label: string, onclick: () => void): HTMLElement {
  const picture = buildElement('canvas', { width: THUMBNAIL.w, height: THUMBNAIL.h, 'aria-hidden': 'true' });
  return buildElement(
    'button.gallery-tile',
    { type: 'button', 'aria-pressed': 'false', onclick },
    picture,
    label,
  );
}

function showPictures(tiles: ReadonlyMap<string, HTMLElement>): void {
  for (const [id, tile] of tiles) {
    // Marked before queueing, so closing and reopening a group does not request the same
    // thumbnails again.
    if (tile.dataset.pictured) continue;
    tile.dataset.pictured = 'true';
    queueGalleryThumbnail(id, tile.querySelector('canvas')!);
  }
}
