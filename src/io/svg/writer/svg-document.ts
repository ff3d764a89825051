import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { bakeDocument } from '../../baked-document';
import { svgPaintWriters, svgWriterHooks } from '../../export-hooks';
import { escapeMarkup } from './markup';
import { type DocumentInfo, svgMetadata } from './svg-metadata';
import { SvgFileWriter, type SvgWriterOptions } from './svg-writer';
import { isSymbolUse } from './write-instances';

export interface SvgDocumentOptions extends SvgWriterOptions {
  /** Nothing but these nodes, in this order. */
  ids?: readonly string[];
  /** Leaves out width and height, so that the picture fills whatever it is put into. */
  responsive?: boolean;
  /** Writes plain instances as references to their symbols. */
  symbols?: boolean;
  /** Stands at the start of the file. */
  comment?: string;
  /** For a document that has no title itself. */
  title?: string;
  background?: string;
}

const SVG = 'http://www.w3.org/2000/svg';
const XLINK = 'http://www.w3.org/1999/xlink';

/** A document, or some of its nodes, as a complete SVG file. */
export function svgDocument(source: DocumentView, options: SvgDocumentOptions): string {
  const { minify = false, rect, ids, responsive, comment, background } = options;
  const bake = (doc: DocumentView) => bakeForSvg(doc, options);
  const doc = bake(source);
  const writer = new SvgFileWriter(doc, { writeIds: true, ...options }, bake);
  // The body comes first, since it tells what the head has to define.
  const body = ids ? writer.children(ids, 1) : writer.children(doc.root.children.filter(isPrinted(doc)), 1);

  const line = minify ? '' : '\n';
  const [width, height] = [writer.n(rect.w), writer.n(rect.h)];
  const size = responsive ? '' : ` width="${width}" height="${height}"`;
  const { info } = doc.root as { info?: DocumentInfo };
  const title = info?.title || options.title;
  const head = [
    ...(title ? [`${writer.nl(1)}<title>${escapeMarkup(title)}</title>`] : []),
    ...(info && !minify ? [svgMetadata(info, title, writer.nl(1))] : []),
    ...svgWriterHooks.head.flatMap(hook => {
      const markup = hook(doc);
      return markup ? writer.nl(1) + markup : [];
    }),
  ];
  const defs = writer.defs.length ? `${writer.nl(1)}<defs>${writer.defs.join('')}${writer.nl(1)}</defs>` : '';
  const paper = background
    ? `${writer.nl(1)}<rect width="100%" height="100%" fill="${writer.color(background)}"/>`
    : '';
  const xlink = writer.needsXlink ? ` xmlns:xlink="${XLINK}"` : '';
  return [
    minify ? '' : `<?xml version="1.0" encoding="UTF-8"?>\n`,
    comment ? `<!--${commentText(comment)}-->${line}` : '',
    `<svg xmlns="${SVG}"${xlink} version="1.1"${size} viewBox="0 0 ${width} ${height}">`,
    ...head,
    defs,
    paper,
    body,
    `${line}</svg>${line}`,
  ].join('');
}

/** The document as the SVG writer reads it: it writes some paints and, if asked to, symbols by itself. */
export function bakeForSvg(doc: DocumentView, { symbols }: { symbols?: boolean } = {}): DocumentView {
  const keep = symbols ? (node: Node) => isPlainInstance(doc, node) : undefined;
  return bakeDocument(doc, { keep, native: Object.keys(svgPaintWriters) });
}

/** Whether an instance shows its symbol as it is, which a reference can say. */
function isPlainInstance(doc: DocumentView, node: Node): boolean {
  if (!isSymbolUse(node)) return false;
  const { overrides, tint, style } = node as { overrides?: unknown; tint?: unknown; style?: unknown };
  if (overrides || tint || style) return false;
  const definition = doc.get(node.symbol) as { symbolDef?: { slice9?: unknown } } | undefined;
  return !!definition?.symbolDef && !definition.symbolDef.slice9;
}

function isPrinted(doc: DocumentView) {
  return (id: string) => {
    const layer = doc.get(id);
    return !(layer?.type === 'layer' && layer.template);
  };
}

/** Two hyphens in a row, or one at the end, would end the comment. */
function commentText(text: string): string {
  return text.replace(/-+/g, '-').replace(/-$/, '- ');
}
