import type { TransformOptions } from '../../core/bounds/transform-options';
import type { Editor } from '../../core/editor/editor';

/**
 * Returns what a transform of these objects changes besides their positions, as the user's preferences say. A
 * text that is transformed alone changes its frame, not its letters.
 */
export function preferredTransform({ doc, prefs }: Editor, ids: readonly string[]): TransformOptions {
  const isTextAlone = ids.length === 1 && doc.get(ids[0])?.type === 'text';
  return {
    scaleStrokes: prefs.get('scaleStrokes'),
    scaleCorners: prefs.get('scaleCorners'),
    scaleText: !isTextAlone,
    transformPatterns: prefs.get('transformPatterns'),
  };
}

/** Transforms the patterns within objects, which stay where they are. */
export const PATTERNS_ONLY: TransformOptions = { transformObjects: false, transformPatterns: true };
