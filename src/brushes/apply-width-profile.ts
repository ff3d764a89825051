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

/**
 * Returns the common width profile of the selected strokes, null for a uniform width, or undefined without
 * strokes.
 */
export function currentWidthProfile(editor: Editor | null): WidthProfile | Mixed | null | undefined {
  return commonOfStrokes(editor, 'widthProfile', ({ widthProfile }) => storedProfile(widthProfile) ?? null, {
    isSame: sameWidthProfile,
    counts: hasStroke,
  });
}

/**
 * Changes the width profile of the selected strokes. Accepts a profile, null for a uniform width, or a
 * function of the current profile.
 */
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

/** Returns a profile as stored in strokes: undefined for a uniform width. */
export function storedProfile(profile: WidthProfile | null | undefined): WidthProfile | undefined {
  return isUniformProfile(profile) ? undefined : normalizeWidthProfile(profile);
}
