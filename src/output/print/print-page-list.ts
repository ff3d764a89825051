import { parseRange } from '../../base/page-range';
import { UserError } from '../../base/user-error';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Artboard } from '../../core/document/node';
import { artworkBounds, shownLayers } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { normalizeBleed } from '../../files/format/bleed';
import { MOST_SHEETS, type PrintPage, printPages, TOO_MANY_SHEETS } from '../../io/print/print-pages';
import type { PrintSettings } from '../../io/print/print-settings';
import { printLayersView } from './document-views';

/** Returns the pages of a print job. Throws a `UserError` if there are too many. */
export function printPageList(
  doc: DocumentView,
  settings: PrintSettings,
  { activeArtboard = 0, fileName = '' }: { activeArtboard?: number; fileName?: string } = {},
): PrintPage[] {
  const view = printLayersView(doc, settings.layers);
  const time = new Date().toLocaleString();
  const setup = { ...settings };
  if (settings.useDocBleed) setup.bleed = normalizeBleed(doc.root.bleed);
  const pages: PrintPage[] = [];
  const add = (rect: Rect, ...label: string[]): void => {
    pages.push(...printPages(rect, setup, [fileName, ...label, time].join('  ')));
    if (pages.length > MOST_SHEETS) throw new UserError(TOO_MANY_SHEETS);
  };
  if (settings.ignoreArtboards) {
    const bounds = artworkBounds(view);
    if (bounds) add(bounds);
    return pages;
  }
  for (const index of artboardsToPrint(doc.artboards.length, settings, activeArtboard)) {
    const artboard = doc.artboards[index];
    if (!artboard || (settings.skipBlank && isBlankArtboard(view, artboard))) continue;
    const { x, y, w, h, name } = artboard;
    add({ x, y, w, h }, name || `Artboard ${index + 1}`);
  }
  return pages;
}

function artboardsToPrint(
  count: number,
  { which, range = '' }: Pick<PrintSettings, 'which' | 'range'>,
  active: number,
): number[] {
  if (which === 'current') return [active];
  if (which === 'range') return parseRange(range, count) ?? [];
  return Array.from({ length: count }, (_, index) => index);
}

/** Whether no visible object intersects an artboard. */
function isBlankArtboard(view: DocumentView, artboard: Artboard): boolean {
  let isBlank = true;
  for (const layer of shownLayers(view))
    view.walk(node => {
      if (!isBlank || node.hidden) return false;
      if (node.type === 'layer') return true;
      const bounds = sharedBounds(view, node, 'visual');
      isBlank = !bounds || !rectsIntersect(bounds, artboard);
      return false;
    }, layer);
  return isBlank;
}
