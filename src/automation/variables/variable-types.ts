import type { Node } from '../../core/document/node';
import type { TextNodeFields, TextPaints } from '../../core/document/text-types';
import type { DecimalSign } from '../../live/graph/read-numbers';

/** What a variable can be, with its name for people. */
export const VARIABLE_TYPE_LABELS = {
  text: 'Text',
  visibility: 'Visibility',
  image: 'Linked File',
  graph: 'Graph Data',
} as const;

/** Also the slot of a node that variables of this type fill. */
export type VariableType = keyof typeof VARIABLE_TYPE_LABELS;

export const VARIABLE_TYPES = Object.keys(VARIABLE_TYPE_LABELS) as VariableType[];

export interface Variable {
  id: string;
  name: string;
  type: VariableType;
}

export type VariableValue = string | boolean;

/** One version of the artwork: what its variables are, by their ids. Those without a value stay as they are. */
export interface DataSet {
  id: string;
  name: string;
  values: Readonly<Record<string, VariableValue>>;
  /** What images show in place of the file that is their value, by variable: pictures that no file holds as they are here. */
  pictures?: Readonly<Record<string, ShownPicture>>;
  /** The sign before decimals in tables of graphs whose numbers leave it in doubt; absent means that of the graph. */
  decimal?: DecimalSign;
}

/** What an image shows: files and packages keep the asset, while the path survives a retouched picture. */
export interface ShownPicture {
  asset: string;
  /** Empty for an embedded picture. */
  path: string;
  /** When it was last taken from its file: a picture that is another one by then was retouched. */
  modified?: number;
}

export type Bindings = { readonly [slot in VariableType]?: string };

/** The words of a text and all that can differ between its letters. */
export const TEXT_LOOKS = ['text', 'char', 'runs', 'paras', 'fill', 'stroke', 'strokeWidth'] as const;

export type TextDesign = Pick<TextNodeFields & TextPaints, (typeof TEXT_LOOKS)[number]>;

declare module '../../core/document/node' {
  interface RootRecord {
    variables?: readonly Variable[];
    dataSets?: readonly DataSet[];
    /** The id of the data set that was applied last. */
    dataSet?: string;
    /** What images show in place of the pictures that this data set lacks or that couldn't be had, by their variables. */
    unfilled?: Readonly<Record<string, ShownPicture>>;
    /** The ids of the images that are hidden as long as this data set is shown, since it has no picture for them. */
    blanks?: readonly string[];
    /**
     * What this data set has filled: the variables of each object, by its id. Whatever these show otherwise by now was
     * changed by hand. Drawings from before don't say: see `rememberFilled`.
     */
    filled?: Readonly<Record<string, Bindings>>;
    /** What images showed once they were filled, by their variables. */
    filledPictures?: Readonly<Record<string, ShownPicture>>;
  }
  interface NodeBase {
    /** The ids of the variables that say what the object shows. */
    bindings?: Bindings;
  }
}

export type CorrectedLooks = Pick<TextDesign, 'text' | 'runs' | 'paras'>;

declare module '../../core/document/text-types' {
  interface TextNodeFields {
    /** How a text with several looks was designed, and the words that a data set has filled it with: the next ones go by it. */
    design?: TextDesign & {
      filled: string;
      /** The texts that somebody has given other looks than the design would: they keep them, and those that are written alike follow. */
      corrected?: readonly CorrectedLooks[];
      /** A trace of the looks that it got then. Versions until December 2026 don't leave one: see `filledBefore`. */
      shown?: string;
    };
  }
}

/** A slot of an object that a variable fills. */
export interface Binding {
  node: Node;
  slot: VariableType;
}
