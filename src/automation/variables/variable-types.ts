import type { Node } from '../../core/document/node';
import type { TextContent } from '../../core/document/text-content';
import type { DecimalSign } from '../../live/graph/read-numbers';

/** The types of variables and their labels. */
export const VARIABLE_TYPE_LABELS = {
  text: 'Text',
  visibility: 'Visibility',
  image: 'Linked File',
  graph: 'Graph Data',
} as const;

/** Also the name of the slot that variables of this type fill. */
export type VariableType = keyof typeof VARIABLE_TYPE_LABELS;

export const VARIABLE_TYPES = Object.keys(VARIABLE_TYPE_LABELS) as VariableType[];

export interface Variable {
  id: string;
  name: string;
  type: VariableType;
}

export type VariableValue = string | boolean;

/** One version of the artwork: the values of variables, by id. Objects without a value don't change. */
export interface DataSet {
  id: string;
  name: string;
  values: Readonly<Record<string, VariableValue>>;
  /** Pictures to show instead of the linked files, by variable, because they were embedded or edited. */
  pictures?: Readonly<Record<string, ShownPicture>>;
  /** The decimal sign for ambiguous numbers in graph tables. If missing, the graph's own is used. */
  decimal?: DecimalSign;
}

/** The picture of an image. Files keep the asset id, and editing the picture doesn't change the path. */
export interface ShownPicture {
  asset: string;
  /** Empty for an embedded picture. */
  path: string;
  /** When the picture was loaded from its file. If only the asset differs, it was edited here. */
  modified?: number;
}

export type Bindings = { readonly [slot in VariableType]?: string };

/** What a data set has filled in an object: its variables, by slot. */
export interface Filled extends Bindings {
  /** The picture that an image showed right after. */
  picture?: ShownPicture;
  /**
   * What an image shows if the data set has no picture for it: that of the design, or nothing, since it would
   * be another data set's.
   */
  instead?: 'design' | 'nothing';
}

declare module '../../core/document/node' {
  interface RootRecord {
    variables?: readonly Variable[];
    dataSets?: readonly DataSet[];
    /**
     * What the current data set has filled in, by object id. If such an object shows another value now, it
     * was changed by hand, and the data set takes that value over. Objects that were bound or pasted later
     * aren't included.
     */
    filled?: Readonly<Record<string, Filled>>;
  }
  interface NodeBase {
    /** The ids of the variables that fill the object, by slot. */
    bindings?: Bindings;
  }
}

declare module '../../core/document/text-types' {
  interface TextNodeFields {
    /**
     * The original text and formatting of a bound text, and those that were changed for single data sets, by
     * their ids. All other data sets are based on the design.
     */
    looks?: { readonly design: TextContent; readonly [dataSet: string]: TextContent };
  }
}

/** A slot of an object that is bound to a variable. */
export interface Binding {
  node: Node;
  slot: VariableType;
}
