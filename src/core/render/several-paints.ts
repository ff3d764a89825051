import type { Node } from '../document/node';
import { hasPathEffects } from '../live/path-effects';
import { isBlended } from './blend-modes';

/**
 * Whether a transparent or blended path or text is painted more than once, for example with a fill and a
 * stroke. Its paints must be composited first, since it is one object.
 */
export function blendsSeveralPaints(node: Node): boolean {
  return isBlended(node) && hasSeveralPaints(node);
}

/** Whether a text only has strokes. These overlap between letters but count as one ink. */
export function isLinesOfLetters(node: Node): boolean {
  if (node.type !== 'text') return false;
  const styles = [node, ...(node.runs ?? [])];
  return styles.some(({ stroke }) => stroke) && !styles.some(({ fill }) => fill);
}

function hasSeveralPaints(node: Node): boolean {
  if (node.type === 'text')
    return [node, node.char, ...(node.runs ?? [])].some(
      ({ stroke, underline, strike }: Partial<typeof node & typeof node.char>) =>
        !!stroke || underline || strike,
    );
  if (node.type !== 'path' && node.type !== 'compound') return false;
  const isStroked = !!node.stroke && node.strokeWidth > 0;
  return (isStroked && !!(node.fill || node.arrowStart || node.arrowEnd)) || hasPathEffects(node);
}
