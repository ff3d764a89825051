import type { ColorFields } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { type ColorGroup, swatchById, swatchGroupsOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { previewChoice } from '../../shell/ui/preview-choice';
import { colorSets } from '../libraries/color-sets';
import { runColorAdjustDialog } from './color-adjust-dialog';
import { colorGroupColors, recolorColorGroup } from './recolor-color-group';
import {
  type RecolorAnswer,
  type RecolorFormOptions,
  type RecolorValues,
  recolorAnswerFields,
  recolorForm,
  recoloringOf,
} from './recolor-form';
import { collectColors, keepsSpotInks, recolorNodes, selectedColorTargets } from './recolor-nodes';

export interface RecolorDialogOptions {
  /** The color group to edit, instead of the selected artwork. */
  group?: string;
  /** The initial new colors, by the colors that they replace. */
  map?: ReadonlyMap<string, string>;
  title?: string;
}

/**
 * Opens the Recolor dialog for the selected artwork or a color group. Returns whether colors were changed.
 */
export async function openRecolorDialog(
  app: App,
  { group: groupId, map, title }: RecolorDialogOptions = {},
): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const group = swatchGroupsOf(editor.doc).find(({ id }) => id === groupId);
  const targets = selectedColorTargets(editor);
  const isSpot = ({ swatchId }: ColorFields) => !!swatchById(editor.doc, swatchId)?.spot;
  const artColors = collectColors(targets, color => !isSpot(color));
  const colors = group ? colorGroupColors(editor.doc, group.id) : artColors;
  const inks = group ? [] : collectColors(targets, isSpot);
  if (!colors.length && !inks.length) {
    app.notify(group ? 'The color group has no colors to edit.' : 'The selection has no colors to recolor.');
    return false;
  }
  const ask = (heading: string, more: Pick<RecolorFormOptions, 'group' | 'onChange'>) =>
    askForColors(app, heading, {
      colors,
      inks,
      map: lowerCaseKeys(map),
      sets: colorSets(editor.doc),
      ...more,
    });
  if (group) {
    const about = { name: group.name, canRecolorArt: artColors.length > 0 };
    const heading = title ?? 'Edit Color Group';
    return runColorGroupDialog(editor, heading, group, onChange => ask(heading, { group: about, onChange }));
  }
  const heading = title ?? 'Recolor';
  const recoloring = (values: RecolorValues) => ({
    ...values,
    linked: keepsSpotInks(editor.doc, values.inks),
  });
  return runColorAdjustDialog(editor, heading, async show => {
    const values = await ask(heading, {
      onChange: current => show(current.preview ? recoloring(current) : null),
    });
    return values && recoloring(values);
  });
}

async function askForColors(
  app: App,
  title: string,
  options: RecolorFormOptions,
): Promise<RecolorValues | null> {
  const form = recolorForm(options);
  const answer = await app.dialogs.open({
    title,
    className: 'recolor-dialog',
    body: form.el,
    preview: form.preview,
    hasPreview: true,
    fields: recolorAnswerFields(options),
    // When an action replays an unedited dialog, the command computes new colors for the artwork at hand.
    onOpen: () => options.onChange(recoloringOf(form.answer())),
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: form.answer }],
  });
  return answer ? recoloringOf(answer as RecolorAnswer) : null;
}

/** Recolors a color group with a live preview while `ask` is open. Returns whether it was changed. */
async function runColorGroupDialog(
  editor: Editor,
  label: string,
  group: ColorGroup,
  ask: (onChange: (values: RecolorValues) => void) => Promise<RecolorValues | null>,
): Promise<boolean> {
  const { doc } = editor;
  const apply = ({ change, art, asNew }: RecolorValues): void => {
    // Create the new spot colors first, so that the artwork can use them.
    if (asNew) recolorColorGroup(doc, group.id, change, { asNew });
    if (art) {
      // Artwork that is linked to the group's swatches changes with them.
      const linked = (id: string) => (!asNew && swatchById(doc, id)?.group === group.id ? null : undefined);
      recolorNodes(doc, selectedColorTargets(editor), change, { linked });
    }
    if (!asNew) recolorColorGroup(doc, group.id, change);
  };
  const chosen = await previewChoice<RecolorValues>(
    doc,
    label,
    values => values && apply(values),
    show => ask(values => show(values.preview ? values : null)),
  );
  return !!chosen;
}

function lowerCaseKeys(map: ReadonlyMap<string, string> = new Map()): Map<string, string> {
  return new Map(Array.from(map, ([color, next]) => [color.toLowerCase(), next]));
}
