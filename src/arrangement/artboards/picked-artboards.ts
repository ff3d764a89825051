import type { Editor } from '../../core/editor/editor';

const picks = new WeakMap<Editor, Set<string>>();

/**
 * The ids of the artboards that are picked together in the Artboards panel. The active one is always among them: when
 * another one becomes active elsewhere, it is the only one.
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

/** The indexes of the artboards that commands for several of them act on. */
export function pickedArtboards(editor: Editor): number[] {
  const picked = pickedArtboardIds(editor);
  return editor.doc.artboards.flatMap(({ id }, i) => (picked.has(id) ? i : []));
}

/** Picks one artboard as a click in the panel does: with Mod one more or less, with Shift all up to it. */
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
