import { isCanceled } from '../../../base/long-work';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { containsRect, rectsIntersect } from '../../../core/bounds/rects';
import { createText } from '../../../core/document/create-node';
import { printedLayers } from '../../../core/editor/export-region';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { needsPaper } from '../../../core/render/paper-matters';
import { textOutlineItems } from '../../../core/text/text-outlines';
import type { PdfResources } from '../../../engines/pdf/objects/pdf-resources';
import {
  formatPdfNumber as f,
  pdfAddress,
  pdfTextString,
  pdfWinAnsiString,
} from '../../../engines/pdf/objects/pdf-syntax';
import { normalizeBleed } from '../../../files/format/bleed';
import { drawRegion } from '../../../raster/render-region';
import { printPages } from '../../print/print-pages';
import { markFlags } from '../../print/print-settings';
import type { PrinterMark } from '../../print/printer-marks';
import { PAPER_TAG } from '../text-marks';
import { letsThrough } from './lets-through';
import type { PaintContext } from './paint-context';
import { matrixOps, pathOps, rectOps, streamText } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { standardFont } from './write-standard-text';

/** The length of the handles of a quarter circle with a radius of 1. */
const ARC = 0.5523;
const THUMBNAIL_SIDE = 106;
/** The maximum side of a page, in its own units. */
const MOST_UNITS = 14_400;
/** The inks for the swatches of a color bar, independent of the profile. */
const MARK_SWATCH_CMYK: Readonly<Record<string, string>> = {
  '#00ffff': '1 0 0 0',
  '#ff00ff': '0 1 0 0',
  '#ffff00': '0 0 1 0',
  '#000000': '0 0 0 1',
  '#ff0000': '0 1 1 0',
  '#00ff00': '1 0 1 0',
  '#0000ff': '1 1 0 0',
  '#808080': '0 0 0 .5',
  '#c0c0c0': '0 0 0 .25',
  '#404040': '0 0 0 .75',
};

const LINK = /^(?:https?|mailto):/i;

/** A link on a part of a page. */
interface PageLink {
  bounds: Rect;
  url: string;
}

/** Writes pages and the objects that they share. */
export class PdfPages {
  /** The objects of layers that viewers can show and hide, by layer id. */
  readonly ocgs = new Map<string, number>();
  private readonly painter: PdfFilePainter;
  private readonly parent: number;

  /** `parent` is the object of the page tree. */
  constructor(painter: PdfFilePainter, parent: number) {
    this.painter = painter;
    this.parent = parent;
  }

  /**
   * Writes a rectangle of the document as a page, with bleed and printer's marks. Returns the page's object.
   */
  async write(page: Rect): Promise<number> {
    const { painter } = this;
    const { w, options } = painter;
    const isPdfX = !!options.pdfx;
    const marks = markFlags(options.marks);
    const [sheet] = printPages(
      page,
      {
        media: 'artboard',
        bleed: normalizeBleed(options.bleed),
        marks,
        ...(options.markType ? { markType: options.markType } : {}),
        ...(options.markWeight === undefined ? {} : { markWeight: options.markWeight }),
        ...(options.markOffset === undefined ? {} : { markOffset: options.markOffset }),
      },
      options.pageInfo?.(page) ?? '',
    );
    const [{ rect: bleed, x, y }] = sheet.tiles;
    const unit = this.unitOf(sheet);
    const base = [1 / unit, 0, 0, -1 / unit, 0, sheet.h / unit] as const;
    const place = multiplyMatrix(base, [1, 0, 0, 1, x - bleed.x, y - bleed.y]);
    const { ops, res } = await this.artwork(bleed, place, sheet.marks.length > 0);
    if (sheet.marks.length) ops.push(await this.marksOps(res, sheet.marks, base));
    const content = w.addStream('', streamText(ops));
    const resources = w.add(res.dict());

    const box = (rect: Rect) => {
      const left = x + rect.x - bleed.x;
      const bottom = sheet.h - (y + rect.y - bleed.y) - rect.h;
      return `[${[left, bottom, left + rect.w, bottom + rect.h].map(value => f(value / unit)).join(' ')}]`;
    };
    const hasBleed = bleed.w !== page.w || bleed.h !== page.h;
    const boxes =
      hasBleed || sheet.marks.length || isPdfX ? ` /TrimBox ${box(page)} /BleedBox ${box(bleed)}` : '';
    const annotations = isPdfX ? [] : this.links(bleed).map(link => this.link(link, box(link.bounds)));
    const thumbnail = options.thumbnails && !isPdfX ? await this.thumbnail(bleed) : null;
    return w.add(
      `<< /Type /Page /Parent ${this.parent} 0 R /MediaBox [0 0 ${f(sheet.w / unit)} ${f(sheet.h / unit)}]${unit > 1 ? ` /UserUnit ${f(unit)}` : ''}${boxes}${this.group()}` +
        ` /Resources ${resources} 0 R /Contents ${content} 0 R` +
        `${annotations.length ? ` /Annots [${annotations.join(' ')}]` : ''}` +
        `${thumbnail ? ` /Thumb ${thumbnail} 0 R` : ''} >>`,
    );
  }

  /**
   * Returns the length of a page unit in points, since a page may have at most `MOST_UNITS`. Some programs
   * ignore the unit. Powers of 10 make their pages so small that the error is noticed before printing.
   */
  private unitOf({ w, h }: Pick<Rect, 'w' | 'h'>): number {
    const side = Math.max(w, h);
    if (side <= MOST_UNITS) return 1;
    if (this.painter.w.version >= '1.6') return 10 ** Math.ceil(Math.log10(side / MOST_UNITS));
    this.painter.warnings.add(
      'Pages longer than 200 inches need PDF 1.6 or later. Other programs may cut them off.',
    );
    return 1;
  }

  /** Writes the artwork of a page. `base` maps the document to the page. */
  private async artwork(bleed: Rect, base: Matrix, clips: boolean): Promise<PaintContext> {
    const { painter } = this;
    const { doc, options, scenes, colors } = painter;
    const cull = { x: bleed.x - 1, y: bleed.y - 1, w: bleed.w + 2, h: bleed.h + 2 };
    const context = painter.context({ cull }, base);
    const { ops, res } = context;
    ops.push(`q\n${matrixOps(base)}`);
    if (clips) ops.push(rectOps(bleed), 'W n\n');
    if (options.background) ops.push(colors.colorOps(res, options.background), rectOps(bleed), 'f\n');
    // Modes that blend as light need the white paper that they have on the canvas.
    else if ((!colors.isCmyk || painter.isFlat) && this.blendsWithPaper())
      ops.push(`/${PAPER_TAG} BMC\n1 1 1 rg\n`, rectOps(bleed), 'f\nEMC\n');
    scenes?.begin(cull);
    if (scenes?.flattensPages) {
      await scenes.rasterArea(context, bleed).catch(error => {
        if (isCanceled(error)) throw error;
        console.warn(error);
        painter.warnings.add('The page could not be rasterized for flattening.');
      });
    } else if (options.ids) await painter.nodes(context, options.ids);
    else if (!options.layers || options.pdfx === 'x1a') await painter.nodes(context, printedLayers(doc));
    else {
      for (const id of printedLayers(doc)) {
        const group = this.layerGroup(id);
        ops.push(`/OC /${res.name(res.properties, 'OC', group)} BDC\n`);
        await painter.nodes(context, [id]);
        ops.push('EMC\n');
      }
    }
    ops.push('Q\n');
    return context;
  }

  private get shown(): readonly string[] {
    const { doc, options } = this.painter;
    return options.ids ?? printedLayers(doc);
  }

  private blendsWithPaper(): boolean {
    const { doc, options } = this.painter;
    let blends = false;
    if (options.pdfx !== 'x1a')
      for (const id of this.shown)
        doc.walk(node => {
          blends ||= !node.hidden && needsPaper(node);
          return !blends && !node.hidden;
        }, id);
    return blends;
  }

  /** Returns the entry with the color space in which a page blends. Without it, viewers choose one. */
  private group(): string {
    const { painter } = this;
    const { doc, colors } = painter;
    if (painter.isFlat) return '';
    const isTransparent = this.shown.some(id => {
      const node = doc.get(id);
      return node && letsThrough(painter, node);
    });
    return isTransparent ? ` /Group << /S /Transparency /CS ${colors.spaceRef} >>` : '';
  }

  private layerGroup(id: string): number {
    let group = this.ocgs.get(id);
    if (group === undefined) {
      const name = this.painter.doc.get(id)?.name || 'Layer';
      group = this.painter.w.add(`<< /Type /OCG /Name ${pdfTextString(name)} >>`);
      this.ocgs.set(id, group);
    }
    return group;
  }

  private links(area: Rect): PageLink[] {
    const { doc } = this.painter;
    const links: PageLink[] = [];
    for (const id of this.shown)
      doc.walk(node => {
        if (node.hidden) return false;
        const { url } = node as { url?: unknown };
        const bounds = typeof url === 'string' && LINK.test(url) && sharedBounds(doc, node, 'geometric');
        // Parts of an object, such as its fills, have the same link.
        const isKnown = bounds && links.some(link => link.url === url && containsRect(link.bounds, bounds));
        if (bounds && !isKnown && rectsIntersect(bounds, area)) links.push({ bounds, url });
        return true;
      }, id);
    return links;
  }

  private link({ url }: PageLink, box: string): string {
    const action = `<< /S /URI /URI ${pdfAddress(url)} >>`;
    const object = this.painter.w.add(
      `<< /Type /Annot /Subtype /Link /Rect ${box} /Border [0 0 0] /A ${action} >>`,
    );
    return `${object} 0 R`;
  }

  /** Returns operators for printer's marks. In sheet space, y runs down. */
  private async marksOps(
    res: PdfResources,
    marks: readonly PrinterMark[],
    base: Readonly<Matrix>,
  ): Promise<string> {
    const { colors } = this.painter;
    const lines = colors.registrationOps(res, true);
    const line = (x1: number, y1: number, x2: number, y2: number) =>
      `${f(x1)} ${f(y1)} m ${f(x2)} ${f(y2)} l S\n`;
    let ops = `q\n${matrixOps(base)}`;
    for (const mark of marks) {
      const { x, y } = mark.kind === 'line' ? { x: 0, y: 0 } : mark;
      if (mark.kind === 'line') ops += `${lines}${f(mark.w)} w\n${line(mark.x1, mark.y1, mark.x2, mark.y2)}`;
      else if (mark.kind === 'registration') {
        const reach = 1.5 * mark.r;
        ops += `${lines}${f(mark.w)} w\n${circle(x, y, mark.r)}${circle(x, y, mark.r / 2)}S\n`;
        ops += line(x - reach, y, x + reach, y) + line(x, y - reach, x, y + reach);
      } else if (mark.kind === 'swatch') {
        const inks = colors.isCmyk && MARK_SWATCH_CMYK[mark.color];
        ops += `${inks ? `${inks} k\n` : colors.colorOps(res, mark.color)}${rectOps(mark)}f\n`;
      } else ops += await this.label(res, mark);
    }
    return `${ops}Q\n`;
  }

  /**
   * Returns operators for the page information. Files for printers need embedded fonts, so there it is
   * written as outlines.
   */
  private async label(
    res: PdfResources,
    { x, y, text, size }: Extract<PrinterMark, { kind: 'text' }>,
  ): Promise<string> {
    const { painter } = this;
    const color = painter.colors.registrationOps(res);
    if (painter.options.pdfx || painter.options.outputIntent) {
      const outlines = pathOps(await outlinesOf(text, x, y, size));
      return outlines && `${color}${outlines}f\n`;
    }
    const font = res.name(res.font, 'F', standardFont(painter));
    const place = `1 0 0 -1 ${f(x)} ${f(y)}`;
    return `${color}BT /${font} ${f(size)} Tf ${place} Tm ${pdfWinAnsiString(text)} Tj ET\n`;
  }

  private async thumbnail(area: Rect): Promise<number | null> {
    const { w, doc, options } = this.painter;
    const scale = Math.min(1, THUMBNAIL_SIDE / Math.max(area.w, area.h));
    try {
      const ids = options.ids ?? printedLayers(doc);
      const canvas = await drawRegion(doc, area, { scale, background: '#ffffff', ids, isPreview: true });
      const { width, height } = canvas;
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
      const rgb = new Uint8Array(3 * width * height);
      for (let i = 0; i < rgb.length; i++) rgb[i] = data[4 * Math.floor(i / 3) + (i % 3)];
      const entries = `/Width ${width} /Height ${height} /ColorSpace /DeviceRGB /BitsPerComponent 8`;
      return w.addStream(entries, rgb, { compress: true });
    } catch (error) {
      console.warn(error);
      return null;
    }
  }
}

function circle(x: number, y: number, r: number): string {
  const k = ARC * r;
  const arc = (...numbers: number[]) => `${numbers.map(value => f(value)).join(' ')} c\n`;
  return (
    `${f(x + r)} ${f(y)} m\n` +
    arc(x + r, y + k, x + k, y + r, x, y + r) +
    arc(x - k, y + r, x - r, y + k, x - r, y) +
    arc(x - r, y - k, x - k, y - r, x, y - r) +
    arc(x + k, y - r, x + r, y - k, x + r, y)
  );
}

/** Returns the outlines of a line of text in the program's own font; none if the font isn't available. */
async function outlinesOf(text: string, x: number, y: number, size: number): Promise<Subpath[]> {
  const node = createText(text, x, y);
  const label = { ...node, char: { ...node.char, fontFamily: 'Inter', fontSize: size } };
  const items = await textOutlineItems(label).catch(() => []);
  return items.flatMap(({ contours }) => contours);
}
