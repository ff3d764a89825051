/*
 * Writes the page that puts exported slices back together, as text built line by line. The
 * container has the scaled size of the area, and each row becomes one absolutely positioned cell
 * inside it, so a cell's place does not depend on the cells before it. A cell shows an image if
 * the images map has an address for its row, and text if not. Titles, texts and links pass through
 * escapeMarkup before they enter the markup.
 */
import { escapeMarkup } from '../../base/escape-markup';
import type { DocumentView } from '../../core/document/document-view';
import type { Rect } from '../../core/geometry/types';
import { baseLanguage } from '../../engines/type/hyphenation/languages';
import { documentLanguage } from '../../io/document-language';
import { sliceBackground, sliceBox } from './optimize-slice';
import type { SliceRow } from './slices/slice-table';

export interface SlicePage {
  doc: DocumentView;
  title: string;
  area: Rect;
  rows: readonly SliceRow[];
  scale: number;
  /** Image URLs by row id. */
  images: ReadonlyMap<string, string>;
  /** The content security policy, for a page with the program's own origin. */
  policy?: string;
}

/**
 * Returns an HTML page that reassembles the images of slices. Its language is that of the document's texts.
 */
export function slicesHtml({ doc, title, area, rows, scale, images, policy }: SlicePage): string {
  // Sizes are whole pixels: an area 101 points wide at scale 1.5 gives 151.5, which becomes 152.
  const [w, h] = [area.w, area.h].map(length => Math.round(length * scale));
  return [
    '<!doctype html>',
    `<html lang="${escapeMarkup(baseLanguage(documentLanguage(doc) || 'en'))}">`,
    '<head>',
    '<meta charset="utf-8">',
    ...(policy ? [`<meta http-equiv="Content-Security-Policy" content="${escapeMarkup(policy)}">`] : []),
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    `<title>${escapeMarkup(title)}</title>`,
    '<style>',
    `.slices { position: relative; width: ${w}px; height: ${h}px; margin: 0 auto; }`,
    '.slices .cell { position: absolute; display: block; overflow: hidden; }',
    '.slices img { display: block; border: 0; }',
    '</style>',
    '</head>',
    '<body>',
    '<div class="slices">',
    ...rows.map(row => cell(doc, row, sliceBox(area, row.rect, scale), images.get(row.id))),
    '</div>',
    '</body>',
    '</html>',
    '',
  ].join('\n');
}

function cell(doc: DocumentView, { slice }: SliceRow, box: Rect, address: string | undefined): string {
  const { url, target, message, alt = '', align = 'left', valign = 'top' } = slice ?? {};
  const background = sliceBackground(slice);
  const place = `left:${box.x}px;top:${box.y}px;width:${box.w}px;height:${box.h}px`;
  const style = background ? `${place};background:${background}` : place;
  if (!address) {
    const flex = `display:flex;justify-content:${FLEX[align]};align-items:${FLEX[valign]}`;
    return `<div class="cell" style="${style};${flex}">${escapeMarkup(cellText(doc, slice))}</div>`;
  }
  const image =
    `<img src="${escapeMarkup(address)}" width="${box.w}" height="${box.h}" alt="${escapeMarkup(alt)}"` +
    `${attribute('title', message)}>`;
  // A refused link costs only the link: the image is still shown, in a div.
  if (!isSafeLink(url)) return `<div class="cell" style="${style}">${image}</div>`;
  return `<a class="cell" href="${escapeMarkup(url)}"${attribute('target', target)} style="${style}">${image}</a>`;
}

function attribute(name: string, value: string | undefined): string {
  return value ? ` ${name}="${escapeMarkup(value)}"` : '';
}

/**
 * One table serves both directions, as the words for align and valign do not overlap.
 */
const FLEX = {
  left: 'flex-start',
  center: 'center',
  right: 'flex-end',
  top: 'flex-start',
  middle: 'center',
  bottom: 'flex-end',
};

/** Returns the text of a slice, or that of its linked text object. */
function cellText(doc: DocumentView, slice: SliceRow['slice']): string {
  // The slice's own text wins. Only a slice of type html that is tied to an object goes on to read
  // the node; a missing node or one that is not text gives an empty string.
  if (slice?.html || slice?.type !== 'html' || slice.kind !== 'object') return slice?.html ?? '';
  const node = doc.get(slice.node);
  return node?.type === 'text' ? node.text : '';
}

/** Whether a link is safe. Documents may come from others, and `javascript:` links would run scripts. */
export function isSafeLink(url: string | undefined): url is string {
  if (!url) return false;
  try {
    // The parsed scheme is tested, not the raw text, because the parser ignores line breaks and
    // leading spaces. Thanks to the base, relative addresses such as page.html count as https.
    return /^(?:https?|mailto|tel):$/.test(new URL(url, 'https://page.invalid/').protocol);
  } catch {
    // The URL constructor throws on addresses it cannot parse, such as an https address without a
    // host.
    return false;
  }
}
