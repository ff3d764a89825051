/*
 * Builds the tile that stands for one library item in the panel. `libraryTile` turns clicks, keys
 * and the context menu into calls of the given `TileEvents` and changes nothing itself, while a
 * drag carries only ids. `preview` chooses the picture: a thumbnail, an icon, a paint swatch or
 * sample letters, depending on the kind and on what can be read from the item.
 */
import { loadStyleFace } from '../engines/type/fonts/load-fonts';
import { rememberPatterns } from '../paint/patterns/pattern-paint';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { paintSwatch } from '../shell/ui/paint-swatch';
import { ownFace } from '../typography/fonts/own-face';
import { LIBRARY_ITEM_MIME } from './canvas-drop';
import { LIBRARY_KIND_LABELS, type LibraryItem, type LibraryItemKind } from './library';
import { contentOf } from './read-item';

export const ACTIONS: Readonly<Record<LibraryItemKind, 'Place' | 'Insert' | 'Apply'>> = {
  color: 'Apply',
  gradient: 'Apply',
  graphic: 'Place',
  characterStyle: 'Apply',
  paragraphStyle: 'Apply',
  graphicStyle: 'Apply',
  text: 'Insert',
};

export interface TileEvents {
  use(): unknown;
  remove(): unknown;
  rename(): unknown;
  /**
   * `x` and `y` are relative to the viewport, like a pointer event's client position.
   */
  menu(x: number, y: number): unknown;
}

/** Returns an item's tile for the panel. Clicking it uses the item; graphics can be dragged to the canvas. */
export function libraryTile(libraryId: string, item: LibraryItem, events: TileEvents): HTMLElement {
  const { id, kind, name } = item;
  const kindLabel = LIBRARY_KIND_LABELS[kind];
  // An item without a name is shown and announced by its kind.
  const label = name || kindLabel;
  const action = ACTIONS[kind];
  const keys: Readonly<Record<string, () => unknown>> = {
    Enter: events.use,
    ' ': events.use,
    Delete: events.remove,
    Backspace: events.remove,
    F2: events.rename,
  };
  const tile = buildElement(
    'div.libraries-tile',
    {
      role: 'button',
      tabindex: '-1',
      draggable: String(kind === 'graphic'),
      'data-tip': `${action} ${label}`,
      'aria-label': `${label}, ${kindLabel}. Enter to ${action.toLowerCase()}, Delete to remove, F2 to rename.`,
      onclick: events.use,
      onkeydown: event => {
        // Combinations with Ctrl, Meta or Alt are left to other handlers. `hasOwn` keeps inherited
        // property names from counting as keys.
        if (event.ctrlKey || event.metaKey || event.altKey || !Object.hasOwn(keys, event.key)) return;
        event.preventDefault();
        // Keeps handlers further up from also acting on the key, such as a Delete meant for this
        // tile.
        event.stopPropagation();
        keys[event.key]();
      },
      oncontextmenu: event => {
        event.preventDefault();
        const { left, right, top, bottom } = tile.getBoundingClientRect();
        const { clientX: x, clientY: y } = event;
        // A right click inside the tile opens the menu at the pointer. For a tile from 10 to 90 in
        // both directions, an event at 0, 0 is outside, so the menu opens at the lower left
        // corner, 10, 90.
        const isInside = x > left && x < right && y > top && y < bottom;
        // The menu key has no pointer position.
        if (isInside && event.button === 2) events.menu(x, y);
        else events.menu(left, bottom);
      },
      ondragstart: event => {
        // The drop has to look the item up by these two ids, as its data isn't included.
        event.dataTransfer?.setData(LIBRARY_ITEM_MIME, JSON.stringify({ lib: libraryId, item: id }));
        if (event.dataTransfer) event.dataTransfer.effectAllowed = 'copy';
      },
    },
    buildElement('span.libraries-preview', { 'aria-hidden': 'true' }, preview(item)),
    buildElement('span.libraries-name', label),
  );
  return tile;
}

function preview(item: LibraryItem): Element {
  const { kind, thumb } = item;
  // Browsers let images be dragged by default. Turning that off makes the drag start from the
  // tile, with the item's ids.
  if (kind === 'graphic' && thumb) return buildElement('img', { src: thumb, alt: '', draggable: 'false' });
  if (kind === 'graphic') return icon('component', 24);
  if (kind === 'paragraphStyle') return icon('pilcrow', 24);
  if (kind === 'graphicStyle') return icon('sparkles', 24);
  if (kind === 'text') return icon('type', 24);
  const content = contentOf(item);
  if (content?.type === 'paint') {
    // The patterns that the paint needs are registered before the swatch is drawn from it.
    rememberPatterns(content.needs.patterns ?? []);
    return paintSwatch(content.paint);
  }
  // Content that is missing or of another type leaves an empty style, so the letters appear with
  // the default weight and style.
  const char = content?.type === 'char' ? content.char : {};
  const { fontFamily = '', fontWeight = 400, fontStyle = 'normal' } = char;
  // Not awaited, so the tile appears at once and doesn't depend on the font having loaded.
  if (fontFamily) void loadStyleFace({ fontFamily, fontWeight, fontStyle });
  const style = { fontFamily: ownFace(fontFamily), fontWeight, fontStyle };
  return buildElement('span.libraries-letters', { style }, 'Aa');
}
