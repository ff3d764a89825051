/*
 * Supplies the Generate panel's texts for each mode and decides whether a mode can produce
 * something right now. The answer of `targetHint` depends on the open document and its selection,
 * so it holds only for the moment of the call; the panel asks again on each update and disables
 * its Generate button when `ok` is false.
 */
import type { Editor } from '../../core/editor/editor';
import type { SegmentedOption } from '../../shell/ui/segmented-control';
import { selectedClosedShape } from '../vectors/closed-shapes';
import { patternTargets } from '../vectors/generated-pattern';

/** The modes of the Generate panel. */
export type GenerateMode = 'vectors' | 'shapeFill' | 'pattern';

export const GENERATE_MODES: readonly SegmentedOption<GenerateMode>[] = [
  { value: 'vectors', label: 'Vectors', text: 'Vectors', icon: 'gen-vectors' },
  { value: 'shapeFill', label: 'Shape Fill', text: 'Shape Fill', icon: 'gen-shape-fill' },
  { value: 'pattern', label: 'Pattern', text: 'Pattern', icon: 'gen-pattern' },
];

/**
 * The `Record` type makes the compiler demand a text for each mode that is added.
 */
export const PLACEHOLDERS: Readonly<Record<GenerateMode, string>> = {
  vectors: 'Describe what to generate, like "a fox curled up asleep"',
  shapeFill: 'Describe what fills the shape, like "autumn leaves"',
  pattern: 'Describe the pattern, like "tiny strawberries and leaves"',
};

/** Describes where the next result goes, and whether that is possible. */
export function targetHint(editor: Editor | null, mode: GenerateMode): { text: string; ok: boolean } {
  if (!editor) return { text: 'Open a document to generate into it.', ok: false };
  if (mode === 'shapeFill') {
    const ok = !!selectedClosedShape(editor);
    return { text: ok ? 'Fills the selected shape.' : 'Select one closed shape to fill.', ok };
  }
  if (mode === 'pattern') {
    // A pattern needs no target, so `ok` stays true: 0 targets give only a swatch, 3 give "fills
    // the 3 selected objects".
    const count = patternTargets(editor).length;
    const objects = count === 1 ? 'the selected object' : `the ${count} selected objects`;
    return {
      text: count ? `Adds a pattern swatch and fills ${objects}.` : 'Adds a pattern swatch.',
      ok: true,
    };
  }
  // `||` also replaces an empty artboard name.
  const page = editor.artboard()?.name || 'the artboard';
  return { text: editor.selection.size ? 'Fits the selection.' : `Fits ${page}.`, ok: true };
}
