import { escapeMarkup } from '../../../base/escape-markup';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { formatLength } from '../../../core/document/units';
import { shownLayers } from '../../../core/editor/export-region';
import { type BakeOptions, bakeDocument } from '../../baked-document';
import { type Markup, svgPaintWriters, svgWriterHooks } from '../../export-hooks';
import { spokenAttributes } from '../spoken-texts';
import { CONTENTS } from './group-contents';
import { svgMetadata } from './svg-metadata';
import { SvgFileWriter, type SvgWriterOptions } from './svg-writer';
import { hasOtherEffects } from './write-filters';
import { isSymbolUse } from './write-instances';

export interface SvgDocumentOptions extends SvgWriterOptions {
  /** Exports only these nodes, in this order. */
  ids?: readonly string[];
  /** Omits width and height, so that the image fills its container. */
  responsive?: boolean;
  /** The scale of the stated size; absent means 1. */
  zoom?: number;
  /**
   * The unit of the width and height, from which cutters and other programs take the real size; absent means
   * pixels.
   */
  unit?: string;
  /** Writes unmodified instances as `use` elements. */
  symbols?: boolean;
  /** A comment at the start of the file. */
  comment?: string;
  /** The title if the document has none, or if the export has several files. */
  title?: string;
  hasSiblings?: boolean;
  background?: string;
  /** Only a part of the artwork, without the metadata of the document. */
  isPart?: boolean;
}

const SVG = 'http://www.w3.org/2000/svg';
const XLINK = 'http://www.w3.org/1999/xlink';

/** Returns a document, or some of its nodes, as a complete SVG file. */
export function svgDocument(source: DocumentView, options: SvgDocumentOptions): string {
  const writer = writerFor(source, options);
  // Written first, since it determines which definitions are needed.
  return complete(writer, writer.children(options.ids ?? shownLayers(writer.doc), 1), options);
}

/** Like `svgDocument`, but calls `pause` between nodes, so that the page stays responsive. */
export async function svgDocumentInSlices(
  source: DocumentView,
  options: SvgDocumentOptions,
  pause: () => Promise<void> | undefined,
): Promise<string> {
  const writer = writerFor(source, options);
  const body = await childrenInSlices(writer, options.ids ?? shownLayers(writer.doc), 1, pause);
  return complete(writer, body, options);
}

/**
 * Writes nodes one by one. Also splits up groups, since most drawings have nearly everything in one layer.
 */
async function childrenInSlices(
  writer: SvgFileWriter,
  ids: readonly string[],
  depth: number,
  pause: () => Promise<void> | undefined,
): Promise<Markup> {
  let markup = '';
  for (const id of ids) {
    await pause();
    const node = writer.doc.get(id);
    if (!node || !holdsPlainly(node)) {
      markup += writer.node(node, depth);
      continue;
    }
    const open = { node, depth };
    writer.writing.push(open);
    writer.openGroup = open;
    const element = writer.node(node, depth);
    writer.openGroup = null;
    const [start, end] = element.split(CONTENTS);
    if (end === undefined) markup += element;
    else {
      const contents = await childrenInSlices(writer, node.children!, open.depth, pause);
      if (contents) markup += start + contents + end;
    }
    writer.writing.pop();
  }
  return markup;
}

/** Returns whether a group's element only contains its children, without any effect on them. */
function holdsPlainly(node: Node): boolean {
  const { type, opacity = 1, blendMode = 'normal', effects, opacityMask, knockout, isolate } = node;
  const isGroup = type === 'layer' || (type === 'group' && !node.clip);
  return (
    isGroup &&
    opacity === 1 &&
    blendMode === 'normal' &&
    !effects?.length &&
    !opacityMask &&
    !knockout &&
    !isolate
  );
}

function writerFor(source: DocumentView, options: SvgDocumentOptions): SvgFileWriter {
  const bake = (doc: DocumentView) => bakeForSvg(doc, options);
  return new SvgFileWriter(bake(source), options, bake);
}

/** Adds the file header and all definitions before the body. */
function complete(writer: SvgFileWriter, body: Markup, options: SvgDocumentOptions): string {
  const { minify = false, rect, responsive, zoom = 1, unit, comment } = options;
  const withPictures = writer.pictures.define(writer);
  const defs = writer.defs.length
    ? `${writer.nl(1)}<defs>${withPictures(writer.defs.join(''))}${writer.nl(1)}</defs>`
    : '';
  const line = minify ? '' : '\n';
  const [width, height] = [writer.n(rect.w), writer.n(rect.h)];
  const xlink = writer.needsXlink ? ` xmlns:xlink="${XLINK}"` : '';
  const side = (points: number) =>
    unit && unit !== 'px'
      ? formatLength(points * zoom, unit, { suffix: false }) + unit
      : writer.n(points * zoom);
  const spoken = options.isPart ? '' : spokenAttributes(writer.doc.root.spoken);
  const size = responsive ? '' : ` width="${side(rect.w)}" height="${side(rect.h)}"`;
  return [
    minify ? '' : '<?xml version="1.0" encoding="UTF-8"?>\n',
    comment ? `<!--${commentText(comment)}-->${line}` : '',
    `<svg xmlns="${SVG}"${xlink} version="1.1"${size} viewBox="0 0 ${width} ${height}"${spoken}>`,
    documentHead(writer, options),
    defs,
    paper(writer, options),
    withPictures(body),
    `${line}</svg>${line}`,
  ].join('');
}

/** Returns the title, the description and the elements that features add to the head. */
function documentHead(writer: SvgFileWriter, options: SvgDocumentOptions): Markup {
  if (options.isPart) return '';
  const { info } = writer.doc.root;
  const line = writer.nl(1);
  const title = (options.hasSiblings && options.title) || info?.title || options.title;
  let head = title ? `${line}<title>${escapeMarkup(title)}</title>` : '';
  if (info && !writer.minify) head += svgMetadata(info, title, line);
  for (const hook of svgWriterHooks.head) {
    const markup = hook(writer.doc, writer);
    if (markup) head += line + markup;
  }
  return head;
}

function paper(writer: SvgFileWriter, { background }: SvgDocumentOptions): Markup {
  // Many programs don't know `transparent` and would fill with black.
  if (!background || background === 'transparent') return '';
  return `${writer.nl(1)}<rect width="100%" height="100%" fill="${writer.color(background)}"/>`;
}

/**
 * Returns the document as the SVG writer reads it. The writer handles some paints, and optionally symbols,
 * itself.
 */
export function bakeForSvg(
  doc: DocumentView,
  { symbols, areas }: { symbols?: boolean } & Pick<BakeOptions, 'areas'> = {},
): DocumentView {
  const keep = symbols ? (node: Node) => isPlainInstance(doc, node) : undefined;
  return bakeDocument(doc, { keep, areas, native: Object.keys(svgPaintWriters) });
}

/** Returns whether an instance shows its symbol unmodified, so that a `use` element is enough. */
function isPlainInstance(doc: DocumentView, node: Node): boolean {
  if (!isSymbolUse(node)) return false;
  const { overrides, tint, style } = node as { overrides?: unknown; tint?: unknown; style?: unknown };
  if (overrides || tint || style || hasOtherEffects(node)) return false;
  const definition = doc.get(node.symbol) as { symbolDef?: { slice9?: unknown } } | undefined;
  return !!definition?.symbolDef && !definition.symbolDef.slice9;
}

/** Removes double hyphens and a hyphen at the end, which aren't allowed in XML comments. */
function commentText(text: string): string {
  return text.replace(/-+/g, '-').replace(/-$/, '- ');
}
