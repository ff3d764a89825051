/*
 * Plays one step of an action on an editor's current selection and reports the outcome as a value
 * instead of throwing. After `returnToEditor`, control branches on the kind of step: command steps
 * go to the `runCommand` callback, the others act here through the editing operations. Helpers
 * give up by throwing a `UserError`, and the one catch block turns that into the reason of the
 * result. Styles and paths carry the definitions they need, which are taken over into the document
 * inside the same transaction as the edit.
 */
import { isExpectedError, UserError } from '../../base/user-error';
import { takeOver } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { selectionCenter } from '../../editing/gestures/selection-middle';
import { applyStyleToSelection } from '../../editing/operations/apply-paint';
import { applyTransparency } from '../../editing/operations/apply-transparency';
import { changeEach, type EachEdits } from '../../editing/operations/change-each';
import { applySelectionTransform } from '../../editing/operations/transform-selection';
import { reapplyGraphicStyle } from '../../effects/styles/apply-graphic-style';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { applyFontFamily, setCharAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { returnToEditor } from '../return-to-editor';
import type { ActionStep, CommandStep, PathStep, StyleStep, TransformStep } from './action-records';
import { absoluteTransform } from './step-transform';

/** The result of a step. Without a reason, the user stopped it. */
export type StepResult = { done: true } | { done: false; reason?: string };

/**
 * Shared by all steps that succeed, so callers must not modify it.
 */
export const DONE: StepResult = { done: true };
/**
 * Has no reason on purpose: that is what tells a stop by the user from a failure.
 */
const STOPPED: StepResult = { done: false };

/** Applies a step to an editor's selection. Returns errors as reasons. `runCommand` runs command steps. */
export async function playStep(
  app: App,
  editor: Editor,
  step: ActionStep,
  runCommand: (step: CommandStep) => Promise<StepResult>,
): Promise<StepResult> {
  try {
    // Runs inside the `try`, so an error here also becomes a reason.
    returnToEditor(app, editor);
    switch (step.kind) {
      case 'command':
        // The `await` matters: without it, a rejected promise would leave this function without
        // passing through the catch block.
        return await runCommand(step);
      case 'style':
        applyStyle(app, editor, step);
        return DONE;
      case 'transform':
        transform(editor, step);
        return DONE;
      case 'select':
        selectNamed(editor, step.name);
        return DONE;
      case 'path':
        insertPaths(editor, step);
        return DONE;
      case 'stop':
        // Any falsy answer from the dialog counts as a stop.
        return (await askToContinue(app, step)) ? DONE : STOPPED;
    }
  } catch (error) {
    return { done: false, reason: reasonOf(error) };
  }
}

/** Returns an error's message. Unexpected errors are also logged. */
function reasonOf(error: unknown): string {
  if (!isExpectedError(error)) console.error(error);
  // Tolerates thrown values that aren't errors: `throw null` or an empty message gives the general
  // text.
  return (error as Partial<Error> | null)?.message || 'Something went wrong.';
}

/**
 * Chooses the operation by `step.of`; a step without it falls through to the general look at the
 * end. For `each`, the patch maps names of edits to their arguments, and each entry is applied in
 * turn.
 */
function applyStyle(app: App, editor: Editor, step: StyleStep): void {
  const { doc } = editor;
  const label = step.label || 'Set Appearance';
  doc.transact(label, () => {
    // Works on a clone so that the recorded step stays as it is and can be played again. From here
    // on, only the patch returned by `takeOver` may be used, not `step.patch`.
    const patch = takeOver(doc, step.needs ?? {}, structuredClone(step.patch));
    if (step.of === 'transparency') applyTransparency(editor, patch, label);
    else if (step.of === 'characters') setCharAttrs(app, patch, { label });
    else if (step.of === 'paragraphs') setParaAttrs(app, patch, { label });
    else if (step.of === 'font') applyFontFamily(app, String(patch.family));
    else if (step.of === 'graphicStyle') reapplyGraphicStyle(editor, patch);
    else if (step.of === 'each')
      for (const [name, how] of Object.entries(patch))
        changeEach(editor, name as keyof EachEdits, how as never, label);
    else applyStyleToSelection(editor, patch, label);
  });
}

function transform(editor: Editor, step: TransformStep): void {
  // Measured when the step is played, so the transformation is placed by what is selected now, not
  // by what was selected during recording.
  const center = selectionCenter(editor);
  if (!center) throw new UserError('Select objects to transform.');
  applySelectionTransform(editor, step.label || 'Transform', absoluteTransform(step, center), {
    copy: step.copy,
    opts: step.opts ?? undefined,
  });
}

function selectNamed(editor: Editor, name: string): void {
  const ids = findNamedObjects(editor.doc, name);
  // Thrown before `select`, so the selection stays as it was when nothing matches.
  if (!ids.length) throw new UserError(`No object is named "${name}".`);
  editor.select(ids);
}

/** Finds visible, unlocked objects by their name or notes. Doesn't search inside a match. */
function findNamedObjects(doc: Document, text: string): string[] {
  const found: string[] = [];
  const search = (nodes: readonly Node[]): void => {
    for (const node of nodes) {
      // Skips the whole subtree: an object with the right name inside a locked layer isn't found.
      if (node.hidden || node.locked) continue;
      const { notes } = node as { notes?: unknown };
      // A layer never matches itself, even with the same name, but its children are searched.
      if (node.type !== 'layer' && (node.name === text || notes === text)) found.push(node.id);
      else if (node.children) search(doc.children(node.id));
    }
  };
  // An empty text would match each object whose name or notes are an empty string, so it finds
  // nothing instead.
  if (text) search(doc.layers);
  return found;
}

function insertPaths(editor: Editor, { subs, needs = {}, label }: PathStep): void {
  const { doc } = editor;
  doc.transact(label || 'Insert Path', () => {
    const layer = editor.targetLayer();
    // Checked before `takeOver`, so a step that can't be placed doesn't bring its definitions into
    // the document.
    if (!layer || doc.isLocked(layer.id) || doc.isHidden(layer.id))
      throw new UserError('The current layer is locked or hidden.');
    const artwork = takeOver(doc, needs, structuredClone(subs));
    // Selects by the ids of the nodes that `importSubtree` returns, not by the root ids stored in
    // the step.
    editor.select(artwork.map(sub => doc.importSubtree(sub, layer.id).id));
  });
}

function askToContinue(
  app: App,
  { message, canContinue }: Extract<ActionStep, { kind: 'stop' }>,
): Promise<unknown> {
  // Without `canContinue`, Stop is the only button.
  return app.dialogs.open({
    title: 'Action Paused',
    className: 'message',
    body: buildElement('p', message || 'The action is paused.'),
    buttons: [
      { label: 'Stop', value: false },
      ...(canContinue ? [{ label: 'Continue', value: true, primary: true }] : []),
    ],
  });
}
