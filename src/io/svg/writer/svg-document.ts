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
  /** Nothing but these nodes, in this order. */
  ids?: readonly string[];
  /** Leaves out width and height, so that the picture fills whatever it is put into. */
  responsive?: boolean;
  /** How many times as large as the artwork the picture says it is; absent means 1. */
  zoom?: number;
  /** The unit of the page's size, by which cutters and other programs know how large it is; absent means pixels. */
  unit?: string;
  /** Writes plain instances as references to their symbols. */
  symbols?: boolean;
  /** Stands at the start of the file. */
  comment?: string;
  /** The title of a document has precedence, unless it would stand in several files. */
  title?: string;
  hasSiblings?: boolean;
  background?: string;
  /** A piece of artwork by itself, without what belongs to the whole document. */
  isPart?: boolean;
}

const SVG = 'http://www.w3.org/2000/svg';
const XLINK = 'http://www.w3.org/1999/xlink';

/** A document, or some of its nodes, as a complete SVG file. */
export function svgDocument(source: DocumentView, options: SvgDocumentOptions): string {
  const writer = writerFor(source, options);
  // The body comes first, since it tells what has to be defined.
  return complete(writer, writer.children(options.ids ?? shownLayers(writer.doc), 1), options);
}

/** The same while the page goes on working, which `pause` lets it do between the nodes. */
export async function svgDocumentInSlices(
  source: DocumentView,
  options: SvgDocumentOptions,
  pause: () => Promise<void> | undefined,
): Promise<string> {
  const writer = writerFor(source, options);
  const body = await childrenInSlices(writer, options.ids ?? shownLayers(writer.doc), 1, pause);
  return complete(writer, body, options);
}

/** Most drawings have one layer that holds nearly everything, so that groups are entered, too. */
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

/** Whether a group's element stands around what it holds, and does nothing else with it. */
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

/** Puts a head with all definitions before what was written. */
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

/** Title, description and what features add for the whole document. */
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
  // Many programs don't know this color and would fill with black.
  if (!background || background === 'transparent') return '';
  return `${writer.nl(1)}<rect width="100%" height="100%" fill="${writer.color(background)}"/>`;
}

/** The document as the SVG writer reads it: it writes some paints and, if asked to, symbols by itself. */
export function bakeForSvg(
  doc: DocumentView,
  { symbols, areas }: { symbols?: boolean } & Pick<BakeOptions, 'areas'> = {},
): DocumentView {
  const keep = symbols ? (node: Node) => isPlainInstance(doc, node) : undefined;
  return bakeDocument(doc, { keep, areas, native: Object.keys(svgPaintWriters) });
}

/** Whether an instance shows its symbol as it is, which a reference can say. */
function isPlainInstance(doc: DocumentView, node: Node): boolean {
  if (!isSymbolUse(node)) return false;
  const { overrides, tint, style } = node as { overrides?: unknown; tint?: unknown; style?: unknown };
  if (overrides || tint || style || hasOtherEffects(node)) return false;
  const definition = doc.get(node.symbol) as { symbolDef?: { slice9?: unknown } } | undefined;
  return !!definition?.symbolDef && !definition.symbolDef.slice9;
}

/** Two hyphens in a row, or one at the end, would end the comment. */
function commentText(text: string): string {
  return text.replace(/-+/g, '-').replace(/-$/, '- ');
}
