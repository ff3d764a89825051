import { runAtOnce } from '../../../base/time-slices';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { colorConverter } from '../../../engines/paint/color';
import { type FontCache, pdfFontFor } from '../../../engines/pdf/fonts/font-cache';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import { byteText, PdfLexer } from '../../../engines/pdf/objects/lexer';
import { PdfParser } from '../../../engines/pdf/objects/parser';
import type { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import {
  dictOf,
  EOF,
  PdfCommand,
  PdfDict,
  PdfName,
  PdfStream,
  type PdfValue,
} from '../../../engines/pdf/objects/values';
import { matrixOf, num, numbersOf, ownMatrix, ownResources, resource } from '../../pdf/read/operators';
import { REPEAT_TAG, TEXT_TAG } from '../../pdf/text-marks';
import { colorSpaceToPs, pdfObjectToPs } from './pdf-object-to-ps';
import { matrixLine, psMatrix, psNameLiteral, psNumber, psStringLiteral } from './ps-syntax';
import { type PsFontString, PsFonts } from './write-fonts';
import { imageLines } from './write-images';
import { bands, shadingColor } from './write-shadings';

export interface PostScriptTarget {
  level?: number;
  colorMode?: string;
}

/** A color, or a pattern relative to the space of the page or form that uses it. */
interface Paint {
  text: string;
  /** A shading to draw within the clipped shape, for devices that don't support shadings as patterns. */
  shading?: { dict: PdfDict; place: string };
  /** The process inks of a solid color, from 0 to 1. */
  inks?: readonly number[];
  /** The operator that turns overprinting on or off. `text` includes it. */
  over?: string;
}

/**
 * The graphics state. Colors and patterns are set for each object, since PostScript has only one for fills
 * and strokes.
 */
interface State {
  fill: Paint;
  stroke: Paint;
  fillSpace: PdfValue | undefined;
  strokeSpace: PdfValue | undefined;
  /** Whether fills and strokes overprint. */
  fillOver: boolean;
  strokeOver: boolean;
  font: PdfFont | null;
  size: number;
  tc: number;
  tw: number;
  th: number;
  rise: number;
  tr: number;
}

/** A content stream during its conversion. */
interface Content {
  resources: PdfDict;
  /** Whether each open section of marked content was written. */
  marks: boolean[];
  state: State;
  saved: State[];
  clip: '' | 'clip' | 'eoclip';
  /** The name of the matrix to which patterns are relative. */
  base: string;
  tm: Matrix;
  line: Matrix;
}

const NO_TRANSPARENCY = 'PostScript has no transparency: opacity and blending modes were not kept.';
const ONE_COLOR = 'Level 2 PostScript has no gradients on type: it was drawn in one color.';
const BLACK: Paint = { text: '0 gr' };
const DEEPEST = 20;
/** The maximum length of a procedure, which may have little more than 60,000 elements. */
const LONGEST_PROCEDURE = 50_000;

/** A path that is only filled, like the shape of a letter. */
const FILLED_PATH = /^[\s\d.mlch-]*f\s*$/;

const asNumbers = (args: readonly PdfValue[]) =>
  numbersOf(args)
    .map(value => psNumber(value))
    .join(' ');

/** Translates the content of a PDF page into PostScript, operator by operator. */
export class PdfToPostScript {
  readonly pdf: PdfDocument;
  readonly level: number;
  readonly cmyk: boolean;
  /** The program that draws the page, line by line. */
  out: string[] = [];
  /**
   * The pictures of the page, which are converted later since they take long. `at` is the number of program
   * lines before each.
   */
  readonly pictures: { at: number; stream: PdfStream; fill: string }[] = [];
  /** Definitions that have to precede the program. */
  readonly definitions: string[] = [];
  readonly warnings = new Set<string>();
  /** Whether the content is drawn repeatedly, and can't read data from the file. */
  isRepeated = false;
  private depth = 0;
  private bases = 0;
  private readonly named = new Map<string, string>();
  private readonly tiles = new Map<PdfStream, string>();
  private readonly fontCache: FontCache = new Map();
  private readonly fonts = new PsFonts(this);

  constructor(pdf: PdfDocument, { level = 3, colorMode }: PostScriptTarget = {}) {
    this.pdf = pdf;
    this.level = level === 2 ? 2 : 3;
    this.cmyk = colorMode === 'cmyk';
  }

  emit(line: string): void {
    this.out.push(line);
  }

  /** Defines a value and returns its name. Equal values share a name. */
  define(text: string): string {
    let name = this.named.get(text);
    if (!name) {
      name = `TQ${this.named.size}`;
      this.named.set(text, name);
      this.definitions.push(`/${name} ${text} def`);
    }
    return name;
  }

  /** Converts a content stream. Leaves out everything after damaged content. */
  run(bytes: Uint8Array, resources: PdfDict, options?: { state?: State; base?: string }): void {
    runAtOnce(this.steps(bytes, resources, options));
  }

  /** Converts a content stream, one operator at a time. */
  *steps(
    bytes: Uint8Array,
    resources: PdfDict,
    { state = newState(), base = 'TQpage' } = {},
  ): Generator<void, void> {
    if (this.depth >= DEEPEST) return;
    this.depth++;
    const parser = new PdfParser(new PdfLexer(bytes), this.pdf, { allowStreams: false, allowRefs: false });
    const start: Matrix = [1, 0, 0, 1, 0, 0];
    const content: Content = {
      resources,
      state: { ...state },
      saved: [],
      marks: [],
      clip: '',
      base,
      tm: start,
      line: start,
    };
    let args: PdfValue[] = [];
    try {
      for (let value = parser.getObj(); value !== EOF; value = parser.getObj())
        if (value instanceof PdfCommand) {
          this.operate(content, value.cmd, args);
          args = [];
          yield;
        } else args.push(value);
    } finally {
      this.depth--;
    }
  }

  private operate(content: Content, operator: string, args: readonly PdfValue[]): void {
    const { state, resources } = content;
    switch (operator) {
      case 'q':
        content.saved.push({ ...state });
        this.emit('q');
        break;
      case 'Q':
        content.state = content.saved.pop() ?? state;
        this.emit('Q');
        break;
      case 'cm':
        this.emit(matrixLine(matrixOf(args)));
        break;
      case 'h':
        this.emit('h');
        break;
      case 'd': {
        const lengths = Array.isArray(args[0]) ? asNumbers(args[0]) : '';
        this.emit(`[${lengths}] ${psNumber(num(args, 1))} d`);
        break;
      }
      case 'W':
      case 'W*':
        content.clip = operator === 'W' ? 'clip' : 'eoclip';
        break;
      case 'gs':
        this.graphicsState(state, resource(resources, 'ExtGState', args[0]));
        break;
      case 'sh': {
        const shading = resource(resources, 'Shading', args[0]);
        if (dictOf(shading)) this.emit(`${overprinting(state, state.fillOver)}${this.shading(shading)}`);
        break;
      }
      case 'BDC':
      case 'BMC':
        content.marks.push(this.beginMarked(args));
        break;
      case 'EMC':
        if (content.marks.pop()) this.emit('[/EMC pdfmark');
        break;
      case 'Do':
        this.draw(content, resource(resources, 'XObject', args[0]));
        break;
      default:
        if (PATHS.has(operator)) this.emit(`${asNumbers(args)} ${operator}`);
        else if (PAINTINGS[operator]) this.paint(content, PAINTINGS[operator]);
        else if (COLORS.has(operator)) this.chooseColor(content, operator, args);
        else this.text(content, operator, args);
    }
  }

  /**
   * Writes marks that the importer needs: notes about texts, and copies from neighboring tiles. Returns
   * whether it has written one.
   */
  private beginMarked([tag, list]: readonly PdfValue[]): boolean {
    if (tag instanceof PdfName && tag.name === REPEAT_TAG) {
      this.emit(`[/${REPEAT_TAG} /BMC pdfmark`);
      return true;
    }
    const note =
      tag instanceof PdfName && tag.name === TEXT_TAG && list instanceof PdfDict && list.get('Note');
    if (typeof note !== 'string' || this.isRepeated) return false;
    // Lines may have at most 255 characters, and can only break inside the string.
    const letters = psStringLiteral(note).slice(1, -1);
    const text = letters.replace(/(?:\\.|[^\\]){200}/g, '$&\\\n');
    this.emit(`[/${TEXT_TAG} << /Note\n(${text}) >> /BDC pdfmark`);
    return true;
  }

  private graphicsState(state: State, value: PdfValue | undefined): void {
    if (!(value instanceof PdfDict)) return;
    const mode = value.name('BM', 'Normal');
    const isMasked = value.has('SMask') && value.get('SMask') instanceof PdfDict;
    if (value.num('ca', 1) < 1 || value.num('CA', 1) < 1 || mode !== 'Normal' || isMasked)
      this.warnings.add(NO_TRANSPARENCY);
    if (value.has('LW')) this.emit(`${psNumber(value.num('LW'))} w`);
    if (!value.has('OP') && !value.has('op')) return;
    if (value.has('OP')) state.strokeOver = value.get('OP') === true;
    state.fillOver = value.has('op') ? value.get('op') === true : state.strokeOver;
    this.emit(`${state.fillOver || state.strokeOver} setoverprint`);
  }

  // Colors

  /** Returns operators that set a device color, with channels from 0 to 1. */
  color(channels: readonly number[]): string {
    const text = (values: readonly number[]) => values.map(value => psNumber(value)).join(' ');
    const [r, g = r, b = r, k] = channels;
    if (k !== undefined) return `${text(channels)} cmyk`;
    if (this.cmyk && channels.length === 1) return `0 0 0 ${psNumber(1 - r)} cmyk`;
    if (this.cmyk) {
      const inks = colorConverter.toCmyk({ r: 255 * r, g: 255 * g, b: 255 * b });
      return `${text([inks.c / 100, inks.m / 100, inks.y / 100, inks.k / 100])} cmyk`;
    }
    const isGray = Math.max(r, g, b) - Math.min(r, g, b) < 1e-6;
    return isGray ? `${psNumber(r)} gr` : `${text([r, g, b])} rgb`;
  }

  /** Returns a solid color with its inks, which overprinting needs. */
  private plainPaint(channels: readonly number[]): Paint {
    const isGray = this.cmyk && channels.length === 1;
    const inks = isGray ? [0, 0, 0, 1 - channels[0]] : channels.length === 4 ? channels : undefined;
    return { text: this.color(channels), inks };
  }

  /**
   * Returns the current fill or stroke. An overprinting color includes only the inks that it uses, since it
   * would knock out the others.
   */
  private chosen(state: State, which: 'fill' | 'stroke'): Paint {
    const { fill, stroke, fillOver, strokeOver } = state;
    const [paint, isOver] = which === 'fill' ? [fill, fillOver] : [stroke, strokeOver];
    const alone = isOver && paint.inks && inksAlone(paint.inks, this.level);
    const text = alone ? `${alone.tints} ${this.define(alone.space)} sc` : paint.text;
    const over = overprinting(state, isOver);
    return { ...paint, text: over + text, over };
  }

  private chooseColor(content: Content, operator: string, args: readonly PdfValue[]): void {
    const { state, resources } = content;
    const strokes = operator === operator.toUpperCase();
    const set = (paint: Paint) => void (state[strokes ? 'stroke' : 'fill'] = paint);
    const [name] = args;
    const lower = operator.toLowerCase();
    if (lower === 'cs') {
      const known = resource(resources, 'ColorSpace', name) ?? name;
      state[strokes ? 'strokeSpace' : 'fillSpace'] = known;
    } else if (lower.startsWith('sc')) {
      const last = args.at(-1);
      if (last instanceof PdfName) set(this.pattern(resource(resources, 'Pattern', last), content.base));
      else {
        const space = colorSpaceToPs(state[strokes ? 'strokeSpace' : 'fillSpace'], this.pdf);
        const values = numbersOf(args);
        const isDevice = space.startsWith('/');
        set(isDevice ? this.plainPaint(values) : { text: `${asNumbers(args)} ${this.define(space)} sc` });
      }
    } else set(this.plainPaint(numbersOf(args)));
  }

  private pattern(value: PdfValue | undefined, base: string): Paint {
    const dict = dictOf(value);
    if (!dict) return { text: '0.5 gr' };
    const matrix = psMatrix(ownMatrix(dict));
    if (value instanceof PdfStream) return { text: `${base} ${this.tile(value)} [${matrix}] pat` };
    const shading = dictOf(dict.get('Shading')) ?? new PdfDict();
    if (this.level < 3) {
      // Text and stencils use the color from the middle.
      const text = shadingColor(this, shading)(0.5);
      return { text, shading: { dict: shading, place: `${base} setmatrix ${matrix} cm` } };
    }
    const named = this.define(
      `<< /PatternType 2 /Shading ${pdfObjectToPs(dict.get('Shading'), this.pdf)} >>`,
    );
    return { text: `${base} ${named} [${matrix}] pat` };
  }

  /** Returns the name of a pattern tile. Each tile is converted only once. */
  private tile(stream: PdfStream): string {
    let name = this.tiles.get(stream);
    if (name) return name;
    const { out, isRepeated } = this;
    Object.assign(this, { out: [], isRepeated: true });
    const base = this.newBase();
    this.emit(`/${base} matrix currentmatrix def`);
    this.run(stream.decoded, ownResources(stream, new PdfDict(this.pdf)), { base });
    const steps = procedures(this.out).map(text => this.define(text));
    Object.assign(this, { out, isRepeated });
    const { dict } = stream;
    const entry = (key: string) => `/${key} ${pdfObjectToPs(dict.get(key), this.pdf)}`;
    name = this.define(
      `<< /PatternType 1 /PaintType 1 /TilingType 2 ${['BBox', 'XStep', 'YStep'].map(entry).join(' ')}` +
        `${dict.get(REPEAT_TAG) === true ? ` /${REPEAT_TAG} true` : ''}` +
        ` /PaintProc {pop TQdict begin ${steps.join(' ')} end} >>`,
    );
    this.tiles.set(stream, name);
    return name;
  }

  private newBase(): string {
    return `TQpage${++this.bases}`;
  }

  /** Returns operators that fill the clipped area with a shading. */
  shading(shading: PdfValue | undefined): string {
    return this.level < 3 ? bands(this, dictOf(shading)!) : `${pdfObjectToPs(shading, this.pdf)} shfill`;
  }

  // Paths

  private paint(content: Content, { fills, strokes, evenOdd, closes }: Painting): void {
    const { state, clip } = content;
    const parts: string[] = [];
    if (fills) parts.push(this.fillText(this.chosen(state, 'fill'), !!evenOdd));
    if (strokes) parts.push(this.strokeText(this.chosen(state, 'stroke')));
    const body = parts.length > 1 ? `gsave ${parts[0]} grestore ${parts[1]}` : (parts[0] ?? '');
    if (closes) this.emit('h');
    if (clip) this.emit(`${body ? `gsave ${body} grestore ` : ''}${clip} newpath`);
    else this.emit(body || 'newpath');
    content.clip = '';
  }

  /** Returns operators for text, which can't be clipped to a shading and uses a single color instead. */
  private plainText({ text, shading }: Paint): string {
    if (shading) this.warnings.add(ONE_COLOR);
    return text;
  }

  private fillText({ text, shading, over }: Paint, evenOdd: boolean): string {
    if (!shading) return `${text} ${evenOdd ? 'eofill' : 'fill'}`;
    return this.shadedText(shading, evenOdd ? 'eoclip' : 'clip', over);
  }

  private strokeText({ text, shading, over }: Paint): string {
    return shading ? this.shadedText(shading, 'strokepath clip', over) : `${text} stroke`;
  }

  private shadedText({ dict, place }: NonNullable<Paint['shading']>, clip: string, over = ''): string {
    return `gsave ${clip} newpath ${over}${place}\n${this.shading(dict)}\ngrestore newpath`;
  }

  // Forms and pictures

  private draw(content: Content, value: PdfValue | undefined): void {
    if (!(value instanceof PdfStream)) return;
    const { dict } = value;
    if (dict.name('Subtype') === 'Image') {
      const fill = this.chosen(content.state, 'fill').text;
      if (this.isRepeated) this.out.push(...runAtOnce(imageLines(this, value, fill)));
      else this.pictures.push({ at: this.out.length, stream: value, fill });
    }
    if (dict.name('Subtype') !== 'Form') return;
    const matrix = matrixLine(ownMatrix(dict));
    const text = value.decoded.length < LONGEST_PROCEDURE ? byteText(value.decoded) : '';
    if (FILLED_PATH.test(text) && !content.state.fill.shading) {
      // Define the shapes of letters, since they are used repeatedly.
      const outline = this.define(`{${text.trim().slice(0, -1).trim()}}`);
      this.emit(`q ${matrix} ${outline} ${this.chosen(content.state, 'fill').text} fill Q`);
      return;
    }
    const box = dict.numbers('BBox', 4);
    const [x0, y0, x1, y1] = box ?? [];
    const frame = box && [x0, y0, x1 - x0, y1 - y0].map(side => psNumber(side)).join(' ');
    this.emit(`q ${matrix}${frame ? ` ${frame} re W` : ''}`);
    const resources = ownResources(value, content.resources);
    let { base } = content;
    if (resources.has('Pattern')) {
      base = this.newBase();
      this.emit(`/${base} matrix currentmatrix def`);
    }
    this.run(value.decoded, resources, { state: content.state, base });
    this.emit('Q');
  }

  // Text

  private text(content: Content, operator: string, args: readonly PdfValue[]): void {
    const { state, resources } = content;
    const [value] = args;
    const moveLine = (x: number, y: number) => {
      content.line = multiplyMatrix(content.line, [1, 0, 0, 1, x, y]);
      content.tm = content.line;
    };
    if (operator === 'BT') content.tm = content.line = [1, 0, 0, 1, 0, 0];
    else if (operator === 'Tf') {
      const font = resources.dict('Font')?.getRaw(value instanceof PdfName ? value.name : '');
      state.font = pdfFontFor(this.pdf, font, this.fontCache);
      state.size = num(args, 1);
    } else if (operator === 'Tm') content.tm = content.line = matrixOf(args);
    else if (operator === 'Td') moveLine(num(args, 0), num(args, 1));
    else if (operator === 'Tc' || operator === 'Tw' || operator === 'Tr')
      state[operator.toLowerCase() as 'tc' | 'tw' | 'tr'] = num(args, 0);
    else if (operator === 'Tz') state.th = num(args, 0) / 100;
    else if (operator === 'Ts') state.rise = num(args, 0);
    else if (operator === 'Tj' || operator === 'TJ')
      this.show(content, Array.isArray(value) ? value : [value ?? '']);
  }

  private show(content: Content, items: readonly PdfValue[]): void {
    const { state, tm } = content;
    const { font, size, tc, tw, th, rise, tr } = state;
    if (!font) return;
    let along = 0;
    const parts: (number | PsFontString)[] = [];
    for (const item of items) {
      if (typeof item === 'number') {
        const step = (-item / 1000) * size;
        along += step;
        parts.push(step);
      } else if (typeof item === 'string' && item) {
        for (const { width, space } of font.decode(item)) along += width * size + tc + (space ? tw : 0);
        parts.push(...this.fonts.strings(font, item));
      }
    }
    content.tm = multiplyMatrix(tm, [1, 0, 0, 1, along * th, 0]);
    // Leave out invisible text, which is only there to be found and copied.
    if (tr === 3 || tr === 7) return;
    const place = `${matrixLine(multiplyMatrix(tm, [th, 0, 0, 1, 0, rise]))} 0 0 m`;
    const strokes = () => `${this.plainText(this.chosen(state, 'stroke'))} stroke`;
    const outlines = () => shownParts(parts, size, text => `${text} false charpath`);
    if (tr % 4 === 1) {
      this.emit(`q ${place} ${outlines()} ${strokes()} Q`);
      return;
    }
    const spacing = `${psNumber(tw)} 0 32 ${psNumber(tc)} 0`;
    const letters = shownParts(parts, size, text =>
      tc || tw ? `${spacing} ${text} awidthshow` : `${text} show`,
    );
    this.emit(`q ${place} ${this.plainText(this.chosen(state, 'fill'))} ${letters} Q`);
    if (tr % 4 === 2) this.emit(`q ${place} ${outlines()} ${strokes()} Q`);
  }
}

/** Returns operators that show each string in its font, and move the pen between them. */
function shownParts(
  parts: readonly (number | PsFontString)[],
  size: number,
  show: (text: string) => string,
): string {
  let chosen = '';
  const lines = parts.map(part => {
    if (typeof part === 'number') return `${psNumber(part)} 0 rmoveto`;
    const { font, text } = part;
    const choice = font === chosen ? '' : `${font} ${psNumber(size)} selectfont `;
    chosen = font;
    return `${choice}${show(psStringLiteral(text))}`;
  });
  return lines.join(' ');
}

const newState = (): State => ({
  fill: BLACK,
  stroke: BLACK,
  fillSpace: undefined,
  strokeSpace: undefined,
  fillOver: false,
  strokeOver: false,
  font: null,
  size: 12,
  tc: 0,
  tw: 0,
  th: 1,
  rise: 0,
  tr: 0,
});

const PROCESS_INKS = ['Cyan', 'Magenta', 'Yellow', 'Black'];

/**
 * Returns a color space with only the process inks that a color uses, and its tints in that space. In
 * PostScript, an overprinting color prints all inks of its space, even those at 0. Returns null if the color
 * uses all inks, or if old devices don't support the space.
 */
function inksAlone(inks: readonly number[], level: number): { tints: string; space: string } | null {
  const used = PROCESS_INKS.filter((_, i) => inks[i] > 0);
  if (!used.length) return { tints: '0', space: '[/Separation /None /DeviceCMYK {pop 0 0 0 0}]' };
  if (used.length === 4 || (used.length > 1 && level < 3)) return null;
  const tints = inks.filter(ink => ink > 0).map(ink => psNumber(ink));
  const names = used.map(name => psNameLiteral(name)).join(' ');
  const family = used.length > 1 ? `/DeviceN [${names}]` : `/Separation ${names}`;
  // Move each tint up from below those already in place, and push a zero for each missing ink.
  let depth = used.length;
  const steps = inks.map(ink => {
    if (ink > 0) return `${depth} -1 roll`;
    depth++;
    return '0';
  });
  return { tints: tints.join(' '), space: `[${family} /DeviceCMYK {${steps.join(' ')}}]` };
}

/**
 * Returns the operator that sets overprinting for fills or strokes if they differ, since PostScript has one
 * setting for both.
 */
const overprinting = ({ fillOver, strokeOver }: State, isOver: boolean): string =>
  fillOver === strokeOver ? '' : `${isOver} setoverprint `;

/** Combines lines into procedures that are short enough for any device. */
function procedures(lines: readonly string[]): string[] {
  const parts: string[] = [];
  let part: string[] = [];
  let length = 0;
  const end = () => {
    if (part.length) parts.push(`{${part.join('\n')}}`);
    part = [];
    length = 0;
  };
  for (const line of lines) {
    if (length + line.length > LONGEST_PROCEDURE) end();
    part.push(line);
    length += line.length;
  }
  end();
  return parts;
}

interface Painting {
  fills?: boolean;
  strokes?: boolean;
  evenOdd?: boolean;
  closes?: boolean;
}

const PATHS: ReadonlySet<string> = new Set(['w', 'J', 'j', 'M', 'm', 'l', 'c', 'v', 'y', 're']);
const COLORS: ReadonlySet<string> = new Set(
  ['g', 'rg', 'k', 'cs', 'sc', 'scn'].flatMap(name => [name, name.toUpperCase()]),
);
const PAINTINGS: Readonly<Record<string, Painting | undefined>> = {
  n: {},
  f: { fills: true },
  F: { fills: true },
  'f*': { fills: true, evenOdd: true },
  S: { strokes: true },
  s: { strokes: true, closes: true },
  B: { fills: true, strokes: true },
  'B*': { fills: true, strokes: true, evenOdd: true },
  b: { fills: true, strokes: true, closes: true },
  'b*': { fills: true, strokes: true, evenOdd: true, closes: true },
};
