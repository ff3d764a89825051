import { escapeMarkup } from '../../../base/escape-markup';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { effectMargin } from '../../../core/bounds/outsets';
import { inflateRect, rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import { isVirtualId } from '../../../core/document/ids';
import { lastingFields } from '../../../core/document/in-place-of';
import type { Node } from '../../../core/document/node';
import { multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Point, Rect, Subpath } from '../../../core/geometry/types';
import { NumberFormat } from '../../../engines/svg/number-format';
import { PathDataWriter } from '../../../engines/svg/write-path-data';
import {
  type Markup,
  nodeTypeWriters,
  type SvgSpace,
  type SvgWriter,
  svgPostProcessors,
  svgWriterHooks,
} from '../../export-hooks';
import type { TextOutlines } from '../../text-outlines';
import { looksMadeUp } from '../reader/element-names';
import { withSpokenTexts } from '../spoken-texts';
import { appearanceSvgAttrs } from './appearance-attributes';
import { SharedPictures } from './shared-pictures';
import { compositingAttrs } from './write-compositing';
import { writeGroup } from './write-groups';
import { writeImage } from './write-images';
import { type WrittenSymbol, writeInstance } from './write-instances';
import { writePath } from './write-paths';
import { writeText } from './write-text';

export interface SvgWriterOptions {
  /** The exported area. Its top left corner becomes 0, 0. */
  rect: Rect;
  /** Decimals of coordinates. */
  precision?: number;
  /** Prefers a small file to a readable one. */
  minify?: boolean;
  /** The result is a file of its own, so it may contain the document's scripts. */
  isFile?: boolean;
  /** Added before every id, so that several files can be used on one page. */
  idPrefix?: string;
  /** Added before generated ids and classes; absent means `idPrefix`. */
  madeIdPrefix?: string;
  /** Uses object names as ids; absent means true. */
  writeIds?: boolean;
  /** Leaves out objects outside of `rect`; absent means true. */
  cull?: boolean;
  textMode?: 'text' | 'outlines';
  /** Outlines of texts by their ids. */
  outlines?: TextOutlines | null;
  /** Called with sentences that the user should know about the file. */
  onWarning?(sentence: string): void;
}

/**
 * Placeholder for a definition's id until it is clear that the definition is new. Markup never contains this
 * character.
 */
const ID = '\u0000';

/** Objects that reach less far into the exported area only touch it, in points. */
const TOUCH = 0.001;

const WRITERS: { [T in Node['type']]?: (writer: SvgFileWriter, node: never, depth: number) => Markup } = {
  path: writePath,
  compound: writePath,
  text: writeText,
  image: writeImage,
  group: writeGroup,
  layer: writeGroup,
};

/** Turns nodes into SVG elements and collects the definitions that they need. Use one writer per export. */
export class SvgFileWriter implements SvgWriter {
  doc: DocumentView;
  ox: number;
  oy: number;
  readonly options: SvgWriterOptions;
  readonly minify: boolean;
  readonly isFile: boolean;
  /** Shared definitions in the order of their first use. */
  readonly defs: Markup[] = [];
  needsXlink = false;
  readonly pictures = new SharedPictures();
  /** The clip paths of groups whose members are clipped one by one, outermost first. */
  readonly memberClips = new Map<Node, readonly string[]>();
  /**
   * The clip paths of objects whose shadows blend with the drawing. The shadows and the object are then
   * clipped separately.
   */
  readonly partClips = new Map<Node, readonly string[]>();
  /** The group of which only the element is written, and the depth of its contents. */
  openGroup: { node: Node; depth: number } | null = null;
  readonly writing: { readonly node: Node }[] = [];
  /** Written symbols by their nodes. */
  readonly symbols = new Map<Node, WrittenSymbol>();
  /** Class names by their font feature rules. */
  readonly featureClasses = new Map<string, string>();
  private readonly format: NumberFormat;
  private readonly pathData: PathDataWriter;
  private readonly idsByText = new Map<Markup, string>();
  private readonly colors = new Map<string, Markup>();
  private readonly lines: Markup[] = [];
  private readonly usedIds = new Set<string>();
  /** How often each name was used, to make ids unique. */
  private readonly repeats = new Map<string, number>();
  private readonly bake: (doc: DocumentView) => DocumentView;
  private cullRect: Rect | null;
  private names: boolean;
  private counter = 0;

  /** `bake` prepares nested documents, such as the artwork of patterns. */
  constructor(doc: DocumentView, options: SvgWriterOptions, bake = (inner: DocumentView) => inner) {
    this.doc = doc;
    this.options = options;
    this.bake = bake;
    this.ox = options.rect.x;
    this.oy = options.rect.y;
    this.minify = options.minify ?? false;
    this.isFile = options.isFile ?? false;
    this.format = new NumberFormat(options.precision, this.minify);
    this.pathData = new PathDataWriter(options);
    this.cullRect = options.cull === false ? null : inflateRect(options.rect, -TOUCH);
    this.names = options.writeIds ?? true;
  }

  /** The prefix of generated ids and classes. */
  get madeIdPrefix(): string {
    return this.options.madeIdPrefix ?? this.options.idPrefix ?? '';
  }

  /**
   * Whether to write notes that let this program restore editable objects. Minified markup that isn't a file
   * is never reopened.
   */
  get hasNotes(): boolean {
    return this.isFile || !this.minify;
  }

  n(value: number): string {
    return this.format.format(value);
  }

  /** Formats an opacity or another ratio, whose decimals don't depend on the precision of coordinates. */
  share(value: number, decimals = 3): string {
    return SHARES[this.minify ? 1 : 0][decimals - 3].format(value);
  }

  color(text: string | null | undefined): Markup {
    const given = text || '#000000';
    let color = this.colors.get(given);
    if (color === undefined) {
      const plain = escapeMarkup(given.toLowerCase());
      color = this.minify ? plain.replace(/^#(.)\1(.)\2(.)\3$/, '#$1$2$3') : plain;
      this.colors.set(given, color);
    }
    return color;
  }

  nl(depth: number): Markup {
    if (this.minify) return '';
    this.lines[depth] ??= `\n${'  '.repeat(depth)}`;
    return this.lines[depth];
  }

  map(x: number, y: number): Point {
    return { x: x - this.ox, y: y - this.oy };
  }

  /** Returns the position and size of a rectangle as attributes. */
  boxAttrs({ x, y, w, h }: Rect): Markup {
    const place = ` x="${this.n(x - this.ox)}" y="${this.n(y - this.oy)}"`;
    return `${place} width="${this.n(w)}" height="${this.n(h)}"`;
  }

  d(subpaths: readonly Subpath[], mapped = true): string {
    return this.pathData.write(subpaths, mapped ? { x: this.ox, y: this.oy } : undefined);
  }

  newId(prefix: string): string {
    let id: string;
    do id = `${this.madeIdPrefix}${prefix}${++this.counter}`;
    while (this.usedIds.has(id));
    this.usedIds.add(id);
    return id;
  }

  def(prefix: string, build: (id: string) => Markup): string {
    const text = build(ID);
    let id = this.idsByText.get(text);
    if (id === undefined) {
      id = this.newId(prefix);
      this.idsByText.set(text, id);
      this.defs.push(text.replaceAll(ID, id));
    }
    return id;
  }

  private nameId(name: string): Markup {
    const plain = this.names && name ? xmlId(name) : '';
    if (!plain) return '';
    return ` id="${escapeMarkup(this.freeId((this.options.idPrefix ?? '') + plain))}"`;
  }

  /** Returns an id for a named definition. It has the prefix of generated ids. */
  definitionId(name: string, prefix: string): string {
    const plain = this.names && name ? xmlId(name) : '';
    return plain ? this.freeId(this.madeIdPrefix + plain) : this.newId(prefix);
  }

  private freeId(first: string): string {
    let count = this.repeats.get(first) ?? 1;
    let id = count > 1 ? `${first}_${count}` : first;
    while (this.usedIds.has(id)) id = `${first}_${++count}`;
    this.repeats.set(first, count + 1);
    this.usedIds.add(id);
    return id;
  }

  /**
   * Returns the id of an object, and a `data-name` attribute if the id doesn't contain the exact name. Layers
   * always have `data-name`, by which the importer recognizes them; sublayers also have `data-type`, since
   * groups may have names, too. Minified files only have ids.
   */
  nameOf(node: Node): Markup {
    const isLayer = node.type === 'layer';
    const name = node.name || (isLayer ? 'Layer' : '');
    const id = this.nameId(name);
    const isSaid = !isLayer && id === ` id="${name}"` && !looksMadeUp(name);
    if (!this.names || this.minify || !name || isSaid) return id;
    const isSublayer = isLayer && this.doc.get(node.parent ?? '')?.type === 'layer';
    return `${id} data-name="${escapeMarkup(name)}"${isSublayer ? ' data-type="layer"' : ''}`;
  }

  matrixAttr(matrix: Readonly<Matrix>): Markup {
    return this.transformAttr(multiplyMatrix(translateMatrix(-this.ox, -this.oy), matrix));
  }

  /** Returns the `transform` attribute for a matrix that already leads to the coordinates of the file. */
  transformAttr([a, b, c, d, e, f]: Readonly<Matrix>): Markup {
    const isNear = (value: number, wanted: number) => Math.abs(value - wanted) <= 1e-12;
    const [x, y] = [this.n(e), this.n(f)];
    if (isNear(a, 1) && isNear(b, 0) && isNear(c, 0) && isNear(d, 1))
      return x === '0' && y === '0' ? '' : ` transform="translate(${x} ${y})"`;
    const linear = [a, b, c, d].map(value => LINEAR.format(value));
    return ` transform="matrix(${[...linear, x, y].join(' ')})"`;
  }

  warn(sentence: string): void {
    this.options.onWarning?.(sentence);
  }

  href(target: string): Markup {
    this.needsXlink = true;
    return ` xlink:href="${escapeMarkup(target)}"`;
  }

  commonAttrs(node: Node): Markup {
    return compositingAttrs(this, node) + this.hookAttrs(node);
  }

  /** Returns attributes for an element that don't affect how it looks. */
  hookAttrs(node: Node): Markup {
    let attributes = appearanceSvgAttrs(this, node);
    for (const hook of svgWriterHooks.attrs) attributes += hook(node, this) ?? '';
    return attributes;
  }

  /** Returns whether a node shows anything in the exported area. */
  isVisible(node: Node | null | undefined): node is Node {
    if (!node || node.hidden) return false;
    if (!this.cullRect) return true;
    const bounds = sharedBounds(this.doc, node, 'whole');
    return !!bounds && rectsIntersect(bounds, this.cullRect);
  }

  node(node: Node | null | undefined, depth: number): Markup {
    if (!this.isVisible(node)) return '';
    const { cullRect } = this;
    // The shadow of a group, for example, also shows members that lie outside themselves.
    if (cullRect && node.effects?.length)
      this.cullRect = inflateRect(cullRect, effectMargin(node, sharedBounds(this.doc, node, 'geometric')));
    this.writing.push({ node });
    let markup = this.hooked(node, depth) ?? this.element(node, depth);
    this.writing.pop();
    this.cullRect = cullRect;
    const own = this.withoutRepeats(node);
    if (markup && own.spoken) markup = withSpokenTexts(markup, own.spoken, this.nl(depth + 1));
    if (!markup || !svgPostProcessors.length) return markup;
    const layout = { nl: this.nl(depth), depth, minify: this.minify };
    for (const process of svgPostProcessors) markup = process(own, markup, layout) ?? markup;
    return markup;
  }

  /**
   * Removes title, notes and link from a node if an outer element already has them. Objects that are written
   * in parts consist of copies of one record.
   */
  withoutRepeats(node: Node): Node {
    if (node.source === undefined && !isVirtualId(node.id)) return node;
    const around = this.writing.filter(outer => outer.node !== node);
    const isSaid = (name: keyof Node) => around.some(outer => outer.node[name] === node[name]);
    const repeated = [...lastingFields].filter(name => node[name] !== undefined && isSaid(name));
    if (!repeated.length) return node;
    return { ...node, ...Object.fromEntries(repeated.map(name => [name, undefined])) };
  }

  element(node: Node, depth: number): Markup {
    const own = WRITERS[node.type];
    if (own) return own(this, node as never, depth);
    const further = nodeTypeWriters.svg[node.type] as ((...args: unknown[]) => Markup) | undefined;
    return further?.(this, node, depth) ?? writeInstance(this, node, depth);
  }

  /** Returns the markup of several nodes. */
  children(ids: readonly string[], depth: number): Markup {
    let markup = '';
    for (const id of ids) markup += this.node(this.doc.get(id), depth);
    return markup;
  }

  within({ doc, origin, cull, names }: SvgSpace, write: () => Markup): Markup {
    const outer = { doc: this.doc, ox: this.ox, oy: this.oy, cullRect: this.cullRect, names: this.names };
    if (doc) this.doc = this.bake(doc);
    if (origin) [this.ox, this.oy] = [origin.x, origin.y];
    if (cull === false) this.cullRect = null;
    if (names === false) this.names = false;
    try {
      return write();
    } finally {
      Object.assign(this, outer);
    }
  }

  private hooked(node: Node, depth: number): Markup | null {
    for (const hook of svgWriterHooks.element) {
      const markup = hook(node, this, depth);
      if (typeof markup === 'string') return markup;
    }
    return null;
  }
}

const SHARES = [false, true].map(minify => [3, 4].map(decimals => new NumberFormat(decimals, minify)));

/**
 * Scale and rotation need more decimals than coordinates, since they are multiplied by the size of the
 * object.
 */
const LINEAR = new NumberFormat(6);

/** Removes the characters of a name that ids can't contain. */
function xmlId(name: string): string {
  const id = name
    .trim()
    .replace(/\s+/g, '_')
    .replace(/[^\w.-]/g, '');
  return /^[A-Za-z_]/.test(id) || !id ? id : `_${id}`;
}
