import type { NodePatch } from './node';
import type { ParaAttrs, TextRun } from './text-types';

/** The content of a text: its characters and their formats. They only fit together. */
export interface TextContent {
  text: string;
  runs?: TextRun[];
  paras?: (Partial<ParaAttrs> | null)[];
}

export const TEXT_CONTENT = ['text', 'runs', 'paras'] as const;

export function contentOf(node: NodePatch): TextContent {
  const { text = '', runs, paras } = node;
  return { text, ...(runs && { runs }), ...(paras && { paras }) };
}
