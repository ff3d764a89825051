import type { Node } from '../../core/document/node';
import type { TextContent } from '../../core/document/text-content';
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

declare module '../../core/document/text-types' {
  interface TextNodeFields {
    /** How a text was designed that data sets fill: all of these go by it. */
    design?: TextContent & {
      /** The looks of data sets, by their ids, in which somebody has styled it by itself. */
      own?: Readonly<Record<string, TextContent>>;
    };
  }
}

/** A slot of an object that a variable fills. */
export interface Binding {
  node: Node;
  slot: VariableType;
}
