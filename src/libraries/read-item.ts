/*
 * Turns the raw `data` of a library item into typed content for a document, or into null if
 * nothing usable is left. `contentOf` is the entry point and keeps one result per item. On the
 * first request, `readContent` collects the needs of the data and then picks a reader by the kind
 * of item. The needs travel with the content, and they are also what links in paints, character
 * styles and artwork are checked against.
 */
import { getOrMake } from '../base/get-or-make';
import type { Needs } from '../core/document/definitions';
import type { Subtree } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import type { ParaAttrs, RunOverrides } from '../core/document/text-types';
import type { Rect } from '../core/geometry/types';
import type { GraphicStyleFields } from '../effects/styles/graphic-styles';
import { readStyles } from '../effects/styles/open-style-library';
import { PARA_KEYS, RUN_KEYS } from '../engines/type/layout/styled-ranges';
import { checkRecords } from '../files/format/check-records';
import { soundTextStyle } from '../files/format/check-text';
import { isNumberList, isRecord, isText, type Raw } from '../files/format/check-values';
import { readNeeds, withoutForeignLinks } from '../files/libraries/library-needs';
import { readPaint } from '../paint/libraries/read-library-swatch';
import type { LibraryItem } from './library';

/** The content of an item, and the resources that it needs in a document. */
export type LibraryContent = { needs: Needs } & (
  | { type: 'paint'; paint: Paint }
  | { type: 'style'; style: GraphicStyleFields }
  | { type: 'char'; char: RunOverrides }
  | { type: 'para'; para: Partial<ParaAttrs> }
  | { type: 'text'; text: string }
  | { type: 'graphic'; items: Subtree[]; bounds: Rect | null; colorProfiles?: { rgb: string; cmyk: string } }
);

/**
 * Keyed by the item object, not by its id. An edited item is a new object and so is read again,
 * and an entry can be collected together with its item.
 */
const contents = new WeakMap<LibraryItem, LibraryContent | null>();

/** Returns the validated content of an item. Returns null if nothing in it is usable. */
export function contentOf(item: LibraryItem): LibraryContent | null {
  return getOrMake(contents, item, () => readContent(item));
}

function readContent({ kind, name, data }: LibraryItem): LibraryContent | null {
  // A graphic has its needs directly in `data`, beside `items` and `bounds`, so it is wrapped to
  // get the same shape as the other kinds, whose `data` has a `needs` field.
  const needs = readNeeds(kind === 'graphic' ? [{ needs: data }] : [data]);
  const linked = <T>(value: T) => withoutForeignLinks([value], needs)[0];
  switch (kind) {
    case 'color':
    case 'gradient': {
      const paint = readPaint(data.paint);
      return paint && { type: 'paint', needs, paint: linked(paint) };
    }
    case 'graphicStyle': {
      // The item's name comes after the spread so that it wins over any name inside the data.
      const [style] = readStyles([{ ...data, name }]).styles;
      return style && { type: 'style', needs, style: style.style };
    }
    case 'characterStyle':
      return isRecord(data.char)
        ? { type: 'char', needs, char: linked(attributes(data.char, RUN_KEYS)) }
        : null;
    case 'paragraphStyle':
      return isRecord(data.para) ? { type: 'para', needs, para: attributes(data.para, PARA_KEYS) } : null;
    case 'text':
      return isText(data.text) && data.text ? { type: 'text', needs, text: data.text } : null;
    case 'graphic':
      return readGraphic(data, needs);
  }
}

function attributes<T extends object>(given: Raw, keys: readonly (keyof T)[]): Partial<T> {
  // Only keys present in the given record are kept, so a value that the check fills in doesn't
  // turn into an override. With keys a and b and a record that has a and c, the result has only a,
  // with its checked value.
  const { attrs } = soundTextStyle({ attrs: given }) as { attrs: Partial<T> };
  return Object.fromEntries(keys.flatMap(key => (key in given ? [[key, attrs[key]]] : []))) as Partial<T>;
}

function readGraphic(data: Raw, needs: Needs): LibraryContent | null {
  const { items: given, bounds, colorProfiles: profiles } = data;
  const items = (Array.isArray(given) ? given : []).flatMap(each => readSubtree(each) ?? []);
  if (!items.length) return null;
  return {
    type: 'graphic',
    needs,
    items: withoutForeignLinks(items, needs),
    bounds:
      isRecord(bounds) && isNumberList([bounds.x, bounds.y, bounds.w, bounds.h]) ? toRect(bounds) : null,
    ...(isRecord(profiles) &&
      isText(profiles.rgb) &&
      isText(profiles.cmyk) && { colorProfiles: { rgb: profiles.rgb, cmyk: profiles.cmyk } }),
  };
}

/**
 * The cast is sound only after the number check in `readGraphic`. Copying the four fields drops
 * any others.
 */
const toRect = ({ x, y, w, h }: Raw) => ({ x, y, w, h }) as unknown as Rect;

/** Reads artwork with the same checks as a file, which remove cycles and duplicates. */
function readSubtree(value: unknown): Subtree | null {
  if (!isRecord(value) || !isText(value.root) || !Array.isArray(value.nodes)) return null;
  const records = value.nodes.filter(isRecord).filter(({ id }) => isText(id) && id !== 'root');
  const { nodes } = checkRecords(records.map(record => [record.id as string, record]));
  const kept: Subtree['nodes'] = [];
  // Walks depth first from the root, so unreachable nodes are left out and ids without a node are
  // skipped. Children are pushed in reverse because the last one pushed is taken first: a root
  // with children a and b, where a contains c, gives root, a, c, b. The loop ends only because
  // `checkRecords` has removed cycles.
  for (const open = [value.root]; open.length; ) {
    const node = nodes.get(open.pop()!);
    if (!node) continue;
    kept.push(node);
    open.push(...[...(node.children ?? [])].reverse());
  }
  return kept.length ? { root: value.root, nodes: kept } : null;
}
