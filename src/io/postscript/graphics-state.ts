import { makeAnchor } from '../../core/geometry/curves';
import type { Matrix, Point, Rect, Subpath } from '../../core/geometry/types';
import type { PdfValue } from '../../engines/pdf/objects/values';
import type { WrapEntry } from '../import-tree/wrap-entries';
import { CurrentPath } from '../pdf/read/current-path';
import { PdfGraphicsState } from '../pdf/read/graphics-state';
import type { PsDict, PsObject } from './objects';

/** Text that was added to the path as outlines. It becomes editable text when the path is painted. */
export interface PathText {
  text: string;
  font: PsDict;
  /** Where it starts, in document points. */
  at: Point;
  /** Its subpaths: the outlines of its letters, or a box if the font has none. */
  parts: readonly Subpath[];
  hasOutlines: boolean;
}

/** The estimated memory of an anchor, in bytes. */
export const ANCHOR = 300;

export const NO_OUTLINES =
  'Text converted to paths in the file (charpath) could not be imported as outlines; it was kept as type.';

/**
 * The current path of a program, including the pen position. Clones share their points until one of them
 * changes.
 */
export class PsPath extends CurrentPath {
  texts: PathText[] = [];
  private isShared = false;
  /** Called with the number of anchors before they are copied. */
  private readonly copying: (anchors: number) => void;

  constructor(copying: (anchors: number) => void = () => {}) {
    super();
    this.copying = copying;
  }

  /** The pen position in document points; null for an empty path. */
  get point(): Point | null {
    const last = this.subpaths.at(-1);
    return last ? last.anchors[last.closed ? 0 : last.anchors.length - 1] : null;
  }

  override moveTo(ctm: Matrix, x: number, y: number): void {
    this.own();
    const last = this.subpaths.at(-1);
    if (last && !last.closed && last.anchors.length === 1) this.subpaths.pop();
    super.moveTo(ctm, x, y);
  }

  override lineTo(ctm: Matrix, x: number, y: number): void {
    this.own();
    super.lineTo(ctm, x, y);
  }

  override curveTo(...given: Parameters<CurrentPath['curveTo']>): void {
    this.own();
    super.curveTo(...given);
  }

  override close(): void {
    this.own();
    super.close();
  }

  /** Moves the pen to a point in the document. */
  jumpTo({ x, y }: Point): void {
    this.moveTo([1, 0, 0, 1, 0, 0], x, y);
  }

  addText(text: PathText): void {
    this.own();
    this.subpaths.push(...text.parts);
    this.texts = [...this.texts, text];
  }

  override take(): Subpath[] {
    this.texts = [];
    this.isShared = false;
    return super.take();
  }

  clone(): PsPath {
    const path = new PsPath(this.copying);
    path.subpaths = this.subpaths;
    path.texts = this.texts;
    path.isShared = this.isShared = true;
    return path;
  }

  private own(): void {
    if (!this.isShared) return;
    this.isShared = false;
    const before = this.subpaths;
    this.copying(before.reduce((sum, { anchors }) => sum + anchors.length, 0));
    this.subpaths = copySubpaths(before);
    const copyOf = (part: Subpath) => this.subpaths[before.indexOf(part)];
    this.texts = this.texts.map(text => ({ ...text, parts: text.parts.map(copyOf) }));
  }
}

export const copySubpaths = (subpaths: readonly Subpath[]): Subpath[] =>
  subpaths.map(({ anchors, closed }) => ({ anchors: anchors.map(anchor => ({ ...anchor })), closed }));

/** The state that `gsave` saves and `grestore` restores. Its lists are replaced, never changed. */
export class PsGraphicsState extends PdfGraphicsState {
  path = new PsPath();
  fontDict: PsDict | null = null;
  /** The outline of the latest clip. */
  clipPath: readonly Subpath[] | null = null;
  /** The clips that `clipsave` has saved. */
  savedClips: readonly Pick<PsGraphicsState, 'wraps' | 'clipPath'>[] = [];
  /** The color space as a PDF value for pictures, and as the program's own object. */
  spaceValue: PdfValue = null;
  spaceObject: PsObject = null;

  override clone(): PsGraphicsState {
    const copy = Object.assign(new PsGraphicsState(this.ctm), this);
    copy.path = this.path.clone();
    return copy;
  }

  /** Returns a copy without the path, to draw something else with. */
  elsewhere(ctm: Matrix): PdfGraphicsState {
    return Object.assign(new PdfGraphicsState(ctm), this, { ctm });
  }

  clipBy(subpaths: readonly Subpath[], evenOdd: boolean): void {
    const outlines = copySubpaths(subpaths.filter(({ anchors }) => anchors.length > 1));
    for (const outline of outlines) outline.closed = true;
    const entry: WrapEntry = { type: 'clip', subpaths: outlines, evenOdd };
    this.wraps = [...this.wraps, entry];
    this.clipPath = outlines;
  }
}

/** Returns a closed subpath through these corners. */
export const quadrangle = (corners: readonly Point[]): Subpath => ({
  anchors: corners.map(({ x, y }) => makeAnchor(x, y)),
  closed: true,
});

export const rectangle = ({ x, y, w, h }: Rect): Subpath =>
  quadrangle([
    { x, y },
    { x: x + w, y },
    { x: x + w, y: y + h },
    { x, y: y + h },
  ]);
