import type { Matrix } from '../../../core/geometry/types';
import type { PdfParser } from '../../../engines/pdf/objects/parser';
import { PdfDict, PdfName, type PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import type { BuilderLayer } from '../../import-tree/import-tree-builder';
import type { PdfContentInterpreter } from './content-interpreter';
import type { PdfGraphicsState } from './graphics-state';
import type { NotedText } from './noted-texts';

/** Long work in steps. Yielded promises are awaited; yielding undefined only lets the page run. */
export type Work<T = void> = Generator<Promise<unknown> | undefined, T, void>;

/** Settings of a content stream. */
export interface RunContext {
  /** The space to which the matrices of patterns are relative. */
  base: Matrix;
  /** True in forms, glyphs, patterns and masks, whose content can't be on layers of its own. */
  inForm?: boolean;
  /** True if color operators are ignored, since the caller's color applies. */
  uncolored?: boolean;
  /** True in a knockout group, where opacity has to be on whole objects. */
  knockout?: boolean;
}

/** A section of marked content that isn't closed yet. */
export interface MarkedContent {
  /** The previous layer, if the section has switched layers. */
  before?: BuilderLayer | null;
  /** Whether the section has opened a group to hide its content. */
  isGroup?: boolean;
  /** The text object that the section contains. */
  text?: NotedText;
  /** Whether the section is the white backdrop, which isn't artwork. */
  isPaper?: boolean;
  /** Whether the section is a copy of artwork from a neighboring tile. */
  isRepeat?: boolean;
}

/** The state of a content stream while it is executed. */
export interface ContentRun {
  readonly it: PdfContentInterpreter;
  readonly resources: PdfDict;
  readonly context: RunContext;
  readonly parser: PdfParser;
  gs: PdfGraphicsState;
  readonly saved: PdfGraphicsState[];
  /** The fill rule of a clip that starts after the next painting operator. */
  pendingClip: 'nonzero' | 'evenodd' | null;
  readonly marks: MarkedContent[];
}

/** Executes an operator, at once or in steps. */
export type Operator =
  | ((run: ContentRun, args: readonly PdfValue[]) => void)
  | ((run: ContentRun, args: readonly PdfValue[]) => Work | undefined);
export type OperatorTable = Readonly<Record<string, Operator>>;

/** Returns operand `i`, or 0 if it isn't a number. */
export function num(args: readonly PdfValue[], i: number): number {
  const value = args[i];
  return typeof value === 'number' ? value : 0;
}

/** Returns the operands that are numbers. */
export const numbersOf = (args: readonly PdfValue[]): number[] =>
  args.filter(each => typeof each === 'number');

export const matrixOf = (args: readonly PdfValue[]): Matrix =>
  [0, 1, 2, 3, 4, 5].map(i => num(args, i)) as Matrix;

/** Returns the matrix of a form or pattern; the identity if it has none. */
export const ownMatrix = (dict: PdfDict): Matrix => {
  const given = dict.numbers('Matrix', 6);
  return given ? matrixOf(given) : [1, 0, 0, 1, 0, 0];
};

/** Looks up a resource by its name. */
export function resource(resources: PdfDict, kind: string, name: PdfValue | undefined): PdfValue | undefined {
  return name instanceof PdfName ? resources.dict(kind)?.get(name.name) : undefined;
}

/** Returns the resources of a stream, or `missing` if it has none. */
export function ownResources({ dict }: PdfStream, missing: PdfDict): PdfDict {
  const own = dict.get('Resources');
  return own instanceof PdfDict ? own : missing;
}
