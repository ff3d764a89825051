import type { Editor } from '../../core/editor/editor';

const picks = new WeakMap<Editor, Set<string>>();

/**
 * Returns the ids of the artboards picked in the Artboards panel. If the active one isn't among them, it
 * becomes the only one.
 */
export function pickedArtboardIds(editor: Editor): Set<string> {
  const { artboards } = editor.doc;
  const existing = new Set(artboards.map(({ id }) => id));
  const picked = new Set([...(picks.get(editor) ?? [])].filter(id => existing.has(id)));
  const active = editor.artboard()?.id;
  const sound = !active || picked.has(active) ? picked : new Set([active]);
  picks.set(editor, sound);
  return sound;
}

/** Returns the indexes of the artboards that commands apply to. */
export function pickedArtboards(editor: Editor): number[] {
  const picked = pickedArtboardIds(editor);
  return editor.doc.artboards.flatMap(({ id }, i) => (picked.has(id) ? i : []));
}

/** Picks an artboard like a click in the panel: Mod adds or removes it, Shift picks a range. */
export function pickArtboard(
  editor: Editor,
  index: number,
  { mod = false, shift = false }: { mod?: boolean; shift?: boolean } = {},
): void {
  const { artboards } = editor.doc;
  const picked = pickedArtboardIds(editor);
  const { id } = artboards[index];
  let active = index;
  if (mod && picked.has(id) && picked.size > 1) {
    picked.delete(id);
    active = artboards.findIndex(board => picked.has(board.id));
  } else if (mod) picked.add(id);
  else if (shift) {
    const from = editor.activeArtboard;
    for (const board of artboards.slice(Math.min(from, index), Math.max(from, index) + 1))
      picked.add(board.id);
  } else {
    picked.clear();
    picked.add(id);
  }
  editor.setActiveArtboard(active);
}
