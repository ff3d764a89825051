/*
 * Turns a document's export assets into a listbox of tiles and holds the set of selected ids.
 * `show` compares its input with what it drew last, then either passes the document on to the
 * thumbnails or builds all tiles anew. Clicks, Enter and Space lead through `choose` to `select`,
 * which updates the tiles before it calls the owner; deletion is only requested from the owner.
 * Tiles and assets are paired by index, so both arrays are replaced together.
 */
import type { Document } from '../../core/document/document';
import { buildElement } from '../../shell/ui/build-element';
import { renameInPlace } from '../../shell/ui/rename-in-place';
import { itemsPerLine, setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { AssetThumbnails } from './asset-thumbnails';
import { assetNodeIds, type ExportAsset, exportAssetsOf, updateExportAssets } from './assets';

interface GridEvents {
  /** Called when the user selects other assets. */
  onSelect(): void;
  /**
   * Receives the id of the tile that had the key press, which need not be selected.
   */
  onDelete(id: string): void;
}

/** Shows the assets of a document as tiles with multiple selection. */
export class AssetGrid {
  readonly el: HTMLElement;
  readonly selected = new Set<string>();
  private readonly events: GridEvents;
  private readonly thumbnails = new AssetThumbnails();
  private doc: Document | null = null;
  private assets: readonly ExportAsset[] = [];
  private tiles: HTMLElement[] = [];
  /**
   * One boolean per asset, as in `false,true`. Deleting artwork can change this while the asset
   * list stays the same array.
   */
  private missing = '';

  constructor(events: GridEvents) {
    this.events = events;
    this.el = buildElement('div.asset-grid', {
      role: 'listbox',
      'aria-label': 'Export assets',
      'aria-multiselectable': 'true',
      'data-keeps-keys': '',
      onkeydown: event => this.moveFocus(event),
    });
  }

  /** Shows the current assets of a document. */
  show(doc: Document): void {
    const assets = exportAssetsOf(doc);
    const isMissing = assets.map(asset => !assetNodeIds(doc, asset).length);
    const missing = isMissing.join();
    // Identity is enough for the assets, as updates store a new array and documents without assets
    // share one empty array. Leaving early keeps the focused tile in place, but artwork may have
    // changed, so the thumbnails still need `follow`.
    if (doc === this.doc && assets === this.assets && missing === this.missing) {
      this.thumbnails.follow(doc);
      return;
    }
    if (doc !== this.doc) this.selected.clear();
    const ids = new Set(assets.map(({ id }) => id));
    // Deselects assets that are no longer in the list, without a call of `onSelect`. A JavaScript
    // set may lose entries while it is iterated.
    for (const id of this.selected) if (!ids.has(id)) this.selected.delete(id);
    this.doc = doc;
    this.assets = assets;
    this.missing = missing;
    const pictures = assets.map(() => buildElement('img', { alt: '', draggable: false }));
    this.tiles = assets.map((asset, i) => this.tile(asset, pictures[i], isMissing[i]));
    this.el.replaceChildren(...this.tiles);
    this.thumbnails.showIn(
      doc,
      pictures.map((picture, i) => [picture, assets[i]] as const),
    );
    this.showSelection();
    setTabStop(this.tiles, this.tiles[0]);
  }

  /** Drops all references to a closed document. */
  leave(doc: Document): void {
    if (doc !== this.doc) return;
    this.selected.clear();
    // Makes the next `show` rebuild even for the same document, so `missing` needs no reset.
    this.doc = null;
    this.assets = [];
    this.tiles = [];
    this.el.replaceChildren();
    this.thumbnails.leave();
  }

  select(ids: Iterable<string>): void {
    // Copied first because `ids` may be `selected` itself, which the next line empties.
    const chosen = [...ids];
    this.selected.clear();
    for (const id of chosen) this.selected.add(id);
    this.showSelection();
    this.events.onSelect();
  }

  private tile(asset: ExportAsset, picture: HTMLElement, isMissing: boolean): HTMLElement {
    const tile: HTMLElement = buildElement(
      'div.asset-tile',
      {
        class: isMissing ? 'asset-tile missing' : 'asset-tile',
        role: 'option',
        'aria-label': isMissing ? `${asset.name} (artwork deleted)` : asset.name,
        'data-tip': asset.name,
        onclick: event => this.choose(asset, event),
        ondblclick: () => this.rename(asset, tile),
        onkeydown: event => this.pressKey(event, asset, tile),
      },
      picture,
      buildElement('span.asset-name', asset.name),
    );
    return tile;
  }

  private choose({ id }: ExportAsset, event: MouseEvent | KeyboardEvent): void {
    const ids = new Set(this.selected);
    // With `a` and `b` selected, a plain click on `a` leaves just `a`, and a second one clears the
    // selection.
    const isOnly = ids.size === 1 && ids.has(id);
    if (event.ctrlKey || event.metaKey || event.shiftKey) {
      // `delete` returns false for an id that was not in the set, which makes this a toggle.
      if (!ids.delete(id)) ids.add(id);
      this.select(ids);
    } else this.select(isOnly ? [] : [id]);
  }

  private pressKey(event: KeyboardEvent, asset: ExportAsset, tile: HTMLElement): void {
    if (event.key === 'Enter' || event.key === ' ') this.choose(asset, event);
    else if (event.key === 'F2') this.rename(asset, tile);
    else if (event.key === 'Delete' || event.key === 'Backspace') this.events.onDelete(asset.id);
    else return;
    // Reached by handled keys only. Others, such as the arrows, must bubble up to `moveFocus` on
    // the root element.
    event.preventDefault();
    event.stopPropagation();
  }

  private moveFocus(event: KeyboardEvent): void {
    const perRow = itemsPerLine(this.tiles);
    stepFocus(event, this.tiles, {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -perRow,
      ArrowDown: perRow,
      Home: -Infinity,
      End: Infinity,
    });
  }

  private rename({ id, name }: ExportAsset, tile: HTMLElement): void {
    // Kept for the callback, so a name confirmed after the grid has moved on still goes to the
    // asset's own document.
    const { doc } = this;
    const shown = tile.querySelector<HTMLElement>('.asset-name');
    // A name of nothing but spaces trims to an empty string and makes no undo step.
    if (doc && shown)
      renameInPlace(shown, 'Asset name', name, typed => typed.trim() && renameAsset(doc, id, typed.trim()));
  }

  private showSelection(): void {
    this.tiles.forEach((tile, i) => {
      tile.ariaSelected = String(this.selected.has(this.assets[i].id));
    });
  }
}

export function renameAsset(doc: Document, id: string, name: string): void {
  updateExportAssets(doc, 'Rename Asset', assets =>
    assets.map(asset => (asset.id === id ? { ...asset, name } : asset)),
  );
}
