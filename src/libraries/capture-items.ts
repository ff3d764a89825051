/*
 * Turns the current selection into plain records that a library can store. A table maps each
 * capture kind to a function that returns one record, or null if the selection has nothing to
 * offer, and a separate check gives menus an answer without building a record. Artwork is copied
 * as objects with a PNG thumbnail. Paints and graphic styles come from the first selected object,
 * text and type attributes from the type targets, and styles and paints are packed with the
 * definitions they refer to. The records are only returned; storing them is up to the caller.
 */
import { roundTo } from '../base/numbers';
import { pluralCount } from '../base/plural-count';
import { createGroup } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import type { Node } from '../core/document/node';
import { VirtualDocument } from '../core/live/virtual-document';
import { copyObjects } from '../editing/operations/copy-selection';
import { graphicStyleOf } from '../effects/styles/read-graphic-style';
import { fittingPaint } from '../engines/paint/fitting-paint';
import { MIXED } from '../engines/type/layout/styled-ranges';
import type { Raw } from '../files/format/check-values';
import { packItems } from '../files/libraries/library-needs';
import type { App } from '../shell/app/app';
import { drawNodeThumbnail } from '../shell/panels/paint-thumbnail';
import { getCharAttrs, getParaAttrs } from '../type/attributes/type-attributes';
import { hasTypeTarget, typeTargets } from '../type/attributes/type-targets';
import type { NewLibraryItem } from './library';

/**
 * These kinds say where to read from, so they differ from the kinds that are stored: 'fill' and
 * 'stroke' both produce a 'color' or a 'gradient' item.
 */
export type CaptureKind =
  'graphic' | 'fill' | 'stroke' | 'graphicStyle' | 'characterStyle' | 'paragraphStyle' | 'text';

type Captured = NewLibraryItem | null;

/** Creates library items of the given kinds from the selection. Skips kinds that the selection lacks. */
export function captureLibraryItems(app: App, kinds: readonly CaptureKind[]): NewLibraryItem[] {
  // A capture that returns null becomes an empty array, which flatMap drops. The result keeps the
  // order of the kinds but can be shorter.
  return kinds.flatMap(kind => CAPTURES[kind](app) ?? []);
}

/** Whether the selection can provide an item of this kind. */
export function canCapture(app: App, kind: CaptureKind): boolean {
  const { editor } = app;
  if (!editor) return false;
  if (kind === 'graphic') return editor.hasSelection();
  if (kind === 'characterStyle' || kind === 'paragraphStyle' || kind === 'text') return hasTypeTarget(app);
  const node = firstSelected(app);
  // For 'fill' and 'stroke' the kind is also the property name on the node, so the lookup reads
  // the paint itself.
  return kind === 'graphicStyle' ? !!node && node.type !== 'group' : !!node?.[kind];
}

const CAPTURES: Readonly<Record<CaptureKind, (app: App) => Captured>> = {
  graphic: captureGraphic,
  fill: app => capturePaint(app, 'fill'),
  stroke: app => capturePaint(app, 'stroke'),
  graphicStyle(app) {
    const node = firstSelected(app);
    if (!node || node.type === 'group') return null;
    const { doc } = app.editor!;
    return item('graphicStyle', 'Graphic Style', withNeeds(doc, { style: graphicStyleOf(doc, node) }));
  },
  characterStyle(app) {
    if (!hasTypeTarget(app)) return null;
    const char = definedValues(getCharAttrs(app));
    // Mixed values are already removed here, so a selection with several fonts falls back to
    // 'Text' and one with several sizes gets no size. Times at 12 is named "Times 12 pt"; mixed
    // fonts at 12 give "Text 12 pt".
    const { fontFamily = 'Text', fontSize } = char;
    const size = typeof fontSize === 'number' ? ` ${roundTo(fontSize, 1)} pt` : '';
    return item('characterStyle', `${fontFamily}${size}`.trim(), withNeeds(app.editor!.doc, { char }));
  },
  paragraphStyle(app) {
    if (!hasTypeTarget(app)) return null;
    const para = definedValues(getParaAttrs(app));
    return item('paragraphStyle', 'Paragraph Style', withNeeds(app.editor!.doc, { para }));
  },
  text(app) {
    const text = typeTargets(app)[0]?.text;
    // The name is the first line, cut to 40 characters, while the data keeps the whole text:
    // "Hello", a line break and "World" is named "Hello". Text that starts with a line break gets
    // an empty name, and empty text gives no item.
    return text ? item('text', text.split(/[\n\r\u2028\u2029]/)[0].slice(0, 40), { text }) : null;
  },
};

function captureGraphic({ editor }: App): Captured {
  const ids = editor?.topSelection() ?? [];
  if (!editor || !ids.length) return null;
  const { doc } = editor;
  // Source, stamp and artboard are left out of the stored data. Placing the item later supplies a
  // fresh stamp and a null artboard.
  const { source: _, stamp: __, artboard: ___, ...data } = copyObjects(editor, ids);
  const name = ids.length === 1 ? doc.get(ids[0])!.name || 'Artwork' : pluralCount(ids.length, 'object');
  const thumb = libraryThumbnail(doc, ids);
  return { ...item('graphic', name, data as unknown as Raw), ...(thumb && { thumb }) };
}

function capturePaint(app: App, which: 'fill' | 'stroke'): Captured {
  const paint = fittingPaint(firstSelected(app)?.[which]);
  if (!paint) return null;
  const data = withNeeds(app.editor!.doc, { paint });
  // A solid paint is named by its color in capitals, so '#cc0033' becomes '#CC0033'.
  return paint.type === 'solid'
    ? item('color', paint.color.toUpperCase(), data)
    : item('gradient', 'Gradient', data);
}

/** Draws some objects of a document as a data URL. Returns null if that fails. */
function libraryThumbnail(doc: DocumentView, ids: readonly string[]): string | null {
  const size = 96;
  try {
    // The group exists only in the virtual document laid over the real one. The objects can be
    // drawn as one node without inserting anything.
    const group = createGroup([...ids], { id: '__thumb' });
    const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
    const view = new VirtualDocument(doc, new Map([[group.id, group]]));
    drawNodeThumbnail(canvas.getContext('2d')!, view, group, size, 6);
    return canvas.toDataURL('image/png');
  } catch (error) {
    // A failed drawing costs only the thumbnail; the caller still returns the item, without a
    // thumb field.
    console.warn('No picture of a library item', error);
    return null;
  }
}

const item = (kind: NewLibraryItem['kind'], name: string, data: Raw): NewLibraryItem => ({
  kind,
  name,
  data,
});

/** Adds the inks, patterns, brushes and styles that the data refers to. */
function withNeeds(doc: Document, data: Raw): Raw {
  // packItems works on a list, so the single record is wrapped and unwrapped again.
  const [{ needs = {}, ...own }] = packItems(doc, [data]) as [Raw & { needs?: Raw }];
  // Drops empty categories: { a: {}, b: { x: 1 } } becomes { b: { x: 1 } }. If nothing is left,
  // the record gets no needs field at all.
  const used = Object.entries(needs).filter(([, part]) => Object.keys(part as object).length > 0);
  return used.length ? { ...own, needs: Object.fromEntries(used) } : own;
}

const firstSelected = ({ editor }: App): Node | undefined => editor?.selectedNodes()[0];

/** Removes values that differ within the selection. */
function definedValues(record: object | null): Raw {
  return Object.fromEntries(
    Object.entries(record ?? {}).filter(([, value]) => value !== MIXED && value !== undefined),
  );
}
