import type { Node, NodePatch } from './node';
import type { ParagraphOverrides, TextRun } from './text-types';

/** The content of a text: its characters and their formats. They only fit together. */
export interface TextContent {
  text: string;
  runs?: TextRun[];
  paras?: ParagraphOverrides;
  /** The data set that has filled the text. Words of different data sets are never merged. */
  dataSet?: string;
}

export const TEXT_CONTENT = ['text', 'runs', 'paras', 'dataSet'] as const;

export function contentOf(node: NodePatch): TextContent {
  const { text = '', runs, paras, dataSet } = node;
  return { text, ...(runs && { runs }), ...(paras && { paras }), ...(dataSet && { dataSet }) };
}

/** Whether a data set can fill the text. It is then kept even while it is empty. */
export const isBoundText = (node: Node | undefined): boolean =>
  node?.type === 'text' && !!node.bindings?.text;
