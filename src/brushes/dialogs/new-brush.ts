/*
 * Leads the user from choosing a brush type to a finished brush in the document. `newBrushFlow`
 * captures the selected artwork first, because it decides which types the chooser enables and
 * later becomes part of the brush. It then opens the options dialog on a draft, which enters the
 * document only once the user confirms. `selectionArt` is exported so that other dialogs can offer
 * the same artwork.
 */
import { randomToken } from '../../base/random';
import type { Editor } from '../../core/editor/editor';
import type { Brush, BrushArt, BrushType } from '../../engines/brushes/brush';
import { BRUSH_TYPES, brushTypeDefaults } from '../../engines/brushes/brush-types';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { answerFields, oneOf } from '../../shell/ui/recorded-answer';
import { setCurrentBrush } from '../brush-state';
import { type CapturedArt, captureBrushArt } from '../capture-brush-art';
import { uniqueBrushName } from '../document-brushes';
import { insertBrush, makeBrush } from '../edit-brushes';
import { brushOptionsDialog } from './brush-options-dialog';

const DESCRIPTIONS: Readonly<Record<BrushType, string>> = {
  calligraphic: 'A pen nib with an angle, roundness and size.',
  scatter: 'Copies of the selected artwork scattered along the path.',
  art: 'The selected artwork stretched along the path.',
  pattern: 'The selected artwork repeated as tiles along the path.',
  bristle: 'A paintbrush made of many soft bristles.',
};

/**
 * These types cannot be created without selected artwork; the chooser and the flow both rely on
 * this test.
 */
const needsArt = (type: BrushType) => type === 'scatter' || type === 'art' || type === 'pattern';

/** Creates a brush, using the selected artwork if its type needs any. Returns null if the user cancels. */
export async function newBrushFlow(app: App): Promise<Brush | null> {
  const { editor } = app;
  if (!editor) return null;
  // `art` is null if the selection holds nothing that a brush can use, and `skipped` tells that
  // some of it was left out.
  const { art, skipped } = selectionArt(editor);
  const type = await newBrushChooser(app, !!art);
  if (!type) return null;
  // The lookup cannot fail, because the chooser builds its choices from the same list.
  const { label, shortLabel } = BRUSH_TYPES.find(({ id }) => id === type)!;
  // The chooser already disables these types without artwork, but its answer is checked again,
  // since a brush made below would otherwise lack its art.
  if (needsArt(type) && !art) {
    app.notify(`Select artwork to make ${type === 'art' ? 'an' : 'a'} ${label.toLowerCase()}.`);
    return null;
  }
  // Left-out objects matter only if the chosen type uses the artwork, so the notice waits for the
  // choice.
  if (needsArt(type) && skipped) app.notify('Type and images cannot be part of a brush; they were left out.');
  const name = uniqueBrushName(editor.doc, `${shortLabel} Brush`);
  // The draft is not part of the document yet, so cancelling here leaves nothing to undo.
  const brush = await brushOptionsDialog(app, newBrush(type, name, art), {
    title: `New ${label}`,
    okLabel: 'Create',
    selectionArt: art,
  });
  if (!brush) return null;
  editor.doc.transact('New Brush', () => insertBrush(editor.doc, brush));
  // The brush has to be inserted before it is made the current one by its id.
  setCurrentBrush(app, brush.id);
  return brush;
}

/** Returns the selected artwork in a form that brushes can use. */
export function selectionArt(editor: Editor): CapturedArt {
  return captureBrushArt(
    editor.doc,
    editor.topSelection().map(id => editor.doc.get(id)),
  );
}

function newBrush(type: BrushType, name: string, art: BrushArt | null): Brush {
  if (type === 'scatter' || type === 'art') return makeBrush({ type, name, art });
  if (type !== 'pattern') return makeBrush({ type, name });
  // Pattern brushes hold artwork per tile, not in `art`. The selection becomes the side tile, and
  // the other tiles keep the defaults of the type; `side` comes after the spread so that it wins.
  return makeBrush({ type, name, tiles: { ...brushTypeDefaults(type).tiles, side: art } });
}

/** Asks for the type of a new brush. Types that need artwork are disabled without a selection. */
async function newBrushChooser(app: App, hasArt: boolean): Promise<BrushType | null> {
  // Radio buttons with the same name form one group, so a random name keeps this chooser apart
  // from any other on the page.
  const name = `brush-type-${randomToken()}`;
  // The preselected type must be one that is enabled: `art` needs a selection, while
  // `calligraphic` works without any.
  const first: BrushType = hasArt ? 'art' : 'calligraphic';
  const choices = BRUSH_TYPES.map(({ id, label }) => {
    const disabled = needsArt(id) && !hasArt;
    return buildElement(
      'label.brush-type',
      { class: disabled ? 'brush-type disabled' : 'brush-type' },
      buildElement('input', { type: 'radio', name, value: id, checked: id === first, disabled }),
      buildElement('strong', label),
      buildElement('span', DESCRIPTIONS[id] + (disabled ? ' Select artwork first.' : '')),
    );
  });
  const body = buildElement('div.brush-types', { role: 'radiogroup', 'aria-label': 'Brush type' }, choices);
  // One button is checked from the start, and a user can move the check but not remove it, so the
  // query finds an element.
  const chosen = () => ({ type: body.querySelector<HTMLInputElement>('input:checked')!.value });
  // The field description limits the type to the known brush ids, with the preselected type as the
  // initial value. Cancel carries no value, which ends up as null below.
  const answer = (await app.dialogs.open({
    title: 'New Brush',
    body,
    fields: answerFields(
      { type: first },
      { type: { label: 'Type', ...oneOf(...BRUSH_TYPES.map(({ id }) => id)) } },
    ),
    buttons: [{ label: 'Cancel' }, { label: 'Continue', primary: true, value: chosen }],
  })) as { type: BrushType } | undefined;
  return answer?.type ?? null;
}
