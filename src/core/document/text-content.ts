import type { NodePatch } from './node';
import type { ParaAttrs, TextRun } from './text-types';

/** What is written in a text, with the formats that lie on its letters: neither fits without the others. */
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
