import type { Node } from '../core/document/node';
import type { Mixed } from '../core/document/paint-types';
import type { Editor } from '../core/editor/editor';
import { changeAppearanceItem } from '../effects/appearance/edit-appearance';
import {
  isUniformProfile,
  normalizeWidthProfile,
  sameWidthProfile,
  type WidthProfile,
} from '../engines/brushes/width-profile';
import { brushTargets, commonOfStrokes, targetedStrokeItem } from './brush-targets';

export function hasStroke({ stroke, strokeWidth }: Pick<Node, 'stroke' | 'strokeWidth'>): boolean {
  return !!stroke && strokeWidth! > 0;
}

/** The width profile that the strokes have in common, null for evenly wide ones; undefined without strokes. */
export function currentWidthProfile(editor: Editor | null): WidthProfile | Mixed | null | undefined {
  return commonOfStrokes(editor, 'widthProfile', ({ widthProfile }) => storedProfile(widthProfile) ?? null, {
    isSame: sameWidthProfile,
    counts: hasStroke,
  });
}

/** Gives the selected strokes a width profile, null for an even width, or what a function makes of the one they have. */
export function applyWidthProfile(
  editor: Editor,
  next: WidthProfile | null | ((profile: WidthProfile) => WidthProfile),
  label = 'Stroke Profile',
): boolean {
  const changed = (profile: WidthProfile | undefined): WidthProfile | undefined => {
    if (typeof next !== 'function') return storedProfile(next);
    const old = storedProfile(profile);
    return old && storedProfile(next(old));
  };
  const targeted = targetedStrokeItem(editor);
  if (targeted) {
    changeAppearanceItem(editor, targeted.index, { widthProfile: changed }, label);
    return true;
  }
  const strokes = brushTargets(editor).filter(hasStroke);
  if (!strokes.length) return false;
  editor.doc.transact(label, () => {
    for (const { id, widthProfile } of strokes)
      editor.doc.update(id, { widthProfile: changed(widthProfile) });
  });
  return true;
}

/** A profile as strokes keep it: nothing for an even width. */
export function storedProfile(profile: WidthProfile | null | undefined): WidthProfile | undefined {
  return isUniformProfile(profile) ? undefined : normalizeWidthProfile(profile);
}
