import { joinBytes } from '../../../base/bytes';
import type { Rect } from '../../../core/geometry/types';
import { PdfDict, type PdfResolver, PdfStream, type PdfValue } from './values';

/** The boxes of a page, by which it is shown, cut and placed. */
export type PageBox = 'media' | 'crop' | 'bleed' | 'trim' | 'art';

const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'];
/** The maximum length of a page's content, which may include the same part thousands of times. */
const MOST_CONTENT = 2 ** 27;
const US_LETTER: Rect = { x: 0, y: 0, w: 612, h: 792 };

/** A page of a file. Its boxes are in PDF units; `x` and `y` are the lower left corner. */
export class PdfPage {
  readonly doc: PdfResolver;
  readonly dict: PdfDict;
  readonly index: number;
  readonly resources: PdfDict;
  readonly boxes: Readonly<Record<PageBox, Rect>>;
  /** Clockwise, in degrees. */
  readonly rotate: 0 | 90 | 180 | 270;
  /** The length of a page unit in points. */
  readonly userUnit: number;

  constructor(doc: PdfResolver, dict: PdfDict, index: number, inherited: ReadonlyMap<string, PdfValue>) {
    this.doc = doc;
    this.dict = dict;
    this.index = index;
    const resources = inherited.get('Resources');
    this.resources = resources instanceof PdfDict ? resources : new PdfDict(doc);
    const own = (key: string) => boxOf(doc, dict.get(key));
    const stated = boxOf(doc, inherited.get('MediaBox'));
    const media = stated?.w && stated.h ? stated : US_LETTER;
    const crop = within(media, boxOf(doc, inherited.get('CropBox')));
    const [bleed, trim, art] = ['BleedBox', 'TrimBox', 'ArtBox'].map(key => within(crop, own(key)));
    this.boxes = { media, crop, bleed, trim, art };
    const turn = inherited.get('Rotate');
    const quarters = typeof turn === 'number' ? Math.round(turn / 90) : 0;
    this.rotate = ((((quarters % 4) + 4) % 4) * 90) as PdfPage['rotate'];
    const unit = dict.num('UserUnit', 1);
    this.userUnit = unit > 0 ? unit : 1;
  }

  /** Returns a box by its name; the crop box for unknown names. */
  box(name: string): Rect {
    return Object.hasOwn(this.boxes, name) ? this.boxes[name as PageBox] : this.boxes.crop;
  }

  /** Returns the size of a box in points, as the page is shown. */
  size(name = 'crop'): { w: number; h: number } {
    const { w, h } = this.box(name);
    const [across, down] = this.rotate % 180 ? [h, w] : [w, h];
    return { w: across * this.userUnit, h: down * this.userUnit };
  }

  /**
   * Returns all content of the page. Leaves out unreadable parts, and calls `cutOff` if there is too much.
   */
  contents(cutOff?: () => void): Uint8Array {
    const contents = this.dict.get('Contents');
    const parts: Uint8Array[] = [];
    let left = MOST_CONTENT;
    for (const each of Array.isArray(contents) ? contents : [contents]) {
      try {
        const stream = this.doc.fetch(each);
        if (!(stream instanceof PdfStream)) continue;
        const part = stream.decodedUpTo(MOST_CONTENT + 1);
        left -= part.length;
        if (left < 0) {
          cutOff?.();
          break;
        }
        parts.push(part, Uint8Array.of(10));
      } catch {
        // Continue with the other parts.
      }
    }
    return joinBytes(parts);
  }
}

/** Returns the pages below one or several nodes of the page tree, in order. */
export function collectPages(doc: PdfResolver, root: PdfValue | undefined): PdfPage[] {
  const pages: PdfPage[] = [];
  const seen = new Set<PdfDict>();
  const roots = Array.isArray(root) ? root.toReversed() : [root];
  const open = roots.map((each): [PdfValue | undefined, ReadonlyMap<string, PdfValue>] => [each, new Map()]);
  for (let entry = open.pop(); entry; entry = open.pop()) {
    const node = doc.fetch(entry[0]);
    if (!(node instanceof PdfDict) || seen.has(node)) continue;
    seen.add(node);
    const inherited = new Map(entry[1]);
    for (const key of INHERITED) {
      const value = node.get(key);
      if (value !== undefined && value !== null) inherited.set(key, value);
    }
    const kids = node.get('Kids');
    if (Array.isArray(kids) && node.name('Type') !== 'Page')
      for (const kid of kids.toReversed()) open.push([kid, inherited]);
    else pages.push(new PdfPage(doc, node, pages.length, inherited));
  }
  return pages;
}

function boxOf(doc: PdfResolver, value: PdfValue | undefined): Rect | null {
  if (!Array.isArray(value)) return null;
  const numbers = value.map(each => doc.fetch(each));
  if (numbers.length < 4 || !numbers.every(Number.isFinite)) return null;
  const [x0, y0, x1, y1] = numbers as number[];
  return { x: Math.min(x0, x1), y: Math.min(y0, y1), w: Math.abs(x1 - x0), h: Math.abs(y1 - y0) };
}

/** Returns the part of a box that is inside the outer one. If there is none, returns the outer box. */
function within(outer: Rect, box: Rect | null): Rect {
  if (!box) return outer;
  const [x, y] = [Math.max(outer.x, box.x), Math.max(outer.y, box.y)];
  const w = Math.min(outer.x + outer.w, box.x + box.w) - x;
  const h = Math.min(outer.y + outer.h, box.y + box.h) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : outer;
}
