import type { Matrix } from '../../../core/geometry/types';
import type { PdfParser } from '../../../engines/pdf/objects/parser';
import { PdfDict, PdfName, type PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import type { BuilderLayer } from '../../import-tree/import-tree-builder';
import type { PdfContentInterpreter } from './content-interpreter';
import type { PdfGraphicsState } from './graphics-state';
import type { NotedText } from './noted-texts';

/** Long work in steps. What is yielded is awaited; nothing only lets the page run. */
export type Work<T = void> = Generator<Promise<unknown> | undefined, T, void>;

/** What holds for a whole content stream. */
export interface RunContext {
  /** What the matrices of patterns are relative to. */
  base: Matrix;
  /** Inside forms, glyphs, patterns and masks, whose parts can't be on layers of their own. */
  inForm?: boolean;
  /** Colours are ignored, since those of the caller hold. */
  uncolored?: boolean;
  /** Inside a group whose members cut each other out, which takes the opacity of the objects themselves. */
  knockout?: boolean;
}

/** Marked content that has begun. */
export interface MarkedContent {
  /** The layer before, if it has switched layers. */
  before?: BuilderLayer | null;
  /** Whether it has opened a group to hide what it holds. */
  isGroup?: boolean;
  /** The text that it is. */
  text?: NotedText;
  /** Whether it is the paper, and no artwork. */
  isPaper?: boolean;
  /** Whether it is a copy in a tile that comes of the tile beside it. */
  isRepeat?: boolean;
}

/** One content stream while it is carried out. */
export interface ContentRun {
  readonly it: PdfContentInterpreter;
  readonly resources: PdfDict;
  readonly context: RunContext;
  readonly parser: PdfParser;
  gs: PdfGraphicsState;
  readonly saved: PdfGraphicsState[];
  /** The rule of a clip that the next painted path becomes. */
  pendingClip: 'nonzero' | 'evenodd' | null;
  readonly marks: MarkedContent[];
}

/** Carries out an operator, at once or in steps. */
export type Operator =
  | ((run: ContentRun, args: readonly PdfValue[]) => void)
  | ((run: ContentRun, args: readonly PdfValue[]) => Work | undefined);
export type OperatorTable = Readonly<Record<string, Operator>>;

/** An operand that has to be a number; 0 for any other. */
export function num(args: readonly PdfValue[], i: number): number {
  const value = args[i];
  return typeof value === 'number' ? value : 0;
}

/** The operands that are numbers. */
export const numbersOf = (args: readonly PdfValue[]): number[] =>
  args.filter(each => typeof each === 'number');

export const matrixOf = (args: readonly PdfValue[]): Matrix =>
  [0, 1, 2, 3, 4, 5].map(i => num(args, i)) as Matrix;

/** The matrix of a form or pattern; the identity when it has none. */
export const ownMatrix = (dict: PdfDict): Matrix => {
  const given = dict.numbers('Matrix', 6);
  return given ? matrixOf(given) : [1, 0, 0, 1, 0, 0];
};

/** What a name in the content stands for. */
export function resource(resources: PdfDict, kind: string, name: PdfValue | undefined): PdfValue | undefined {
  return name instanceof PdfName ? resources.dict(kind)?.get(name.name) : undefined;
}

/** The dictionary of resources that a stream brings, or that of its caller. */
export function ownResources({ dict }: PdfStream, missing: PdfDict): PdfDict {
  const own = dict.get('Resources');
  return own instanceof PdfDict ? own : missing;
}
