/*
 * Applies the Paint Regions commands to the current selection. Making, merging and clearing finish
 * synchronously in a transaction opened here. Releasing and expanding pass `dissolveGroups` a
 * callback that returns the ids of what replaces each group, and first drop the region selection,
 * whose group is about to disappear.
 */
import type { Editor } from '../../core/editor/editor';
import { expandLiveNode } from '../../core/live/expand-live';
import { artworkSettled } from '../../core/live/settled-artwork';
import { selectedObjects } from '../../editing/operations/selected-objects';
import type { App } from '../../shell/app/app';
import { dissolveGroups } from '../dissolve-groups';
import { selectedLiveGroups } from '../selected-live-groups';
import {
  makePaintRegions,
  mergeIntoPaintRegions,
  releasePaintRegions,
  setEdgePaint,
  setFacePaint,
} from './region-edits';
import { isPaintRegions, regionGapDefaults } from './region-records';
import { resolveRegionSelection, setRegionSelection } from './region-selection';

/** The Paint Regions commands. Each one is a single undo step. */

function selectedRegionGroups(editor: Editor | null): string[] {
  return selectedLiveGroups(editor, isPaintRegions).map(({ id }) => id);
}

export function makeSelectionPaintable(app: App): void {
  const editor = app.editor!;
  editor.doc.transact('Make Paint Regions', () => {
    // Null if no selected object can be a source. The selection then stays as it is.
    const id = makePaintRegions(editor, selectedObjects(editor), regionGapDefaults(app));
    if (id) editor.select([id]);
  });
}

export function mergeSelection(editor: Editor): void {
  const { doc } = editor;
  const ids = selectedObjects(editor);
  // The first Paint Regions group in the selection takes in the rest. `ids` still contains it, but
  // merging skips the group itself and objects already inside it.
  const group = ids.find(id => isPaintRegions(doc.get(id)));
  if (!group) return;
  doc.transact('Merge Paint Regions', () => {
    mergeIntoPaintRegions(editor, group, ids);
    editor.select([group]);
  });
}

export async function releaseRegions(app: App): Promise<void> {
  const editor = app.editor!;
  const ids = selectedRegionGroups(editor);
  setRegionSelection(editor, null);
  await dissolveGroups(app, 'Release Paint Regions', ids, id => releasePaintRegions(editor.doc, id));
}

export async function expandRegions(app: App): Promise<void> {
  const editor = app.editor!;
  const { doc } = editor;
  const ids = selectedRegionGroups(editor);
  // Expanding keeps the generated artwork, so that has to be settled first. Releasing brings back
  // the sources and needs no wait.
  await artworkSettled(doc, ids);
  setRegionSelection(editor, null);
  await dissolveGroups(app, 'Expand Paint Regions', ids, id => expandLiveNode(doc, id)?.id ?? []);
}

/** Removes the paint from the selected faces and edges. Returns false if none are selected. */
export function clearRegionPaint(editor: Editor): boolean {
  const selected = resolveRegionSelection(editor);
  if (!selected) return false;
  const { group, faces, edges } = selected;
  // Either list may be empty. The second call reads the group again, so it keeps the faces that
  // the first one changed. Both store explicit null entries, so that no neighbor's fill or
  // source's stroke shows up instead.
  editor.doc.transact('Clear Paint', () => {
    setFacePaint(editor.doc, group.id, faces, null);
    setEdgePaint(editor.doc, group.id, edges, { stroke: null });
  });
  return true;
}
