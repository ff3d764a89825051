import { childRecords } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { isLiveNode } from '../../core/live/live-kinds';
import type { App } from '../../shell/app/app';
import { withGeometryBusy } from '../geometry-busy';
import { addToStep, hasStroke, selectedPathItems, type UndoStep, undoStep } from './edit-paths';
import { expandLive, readyToExpand } from './expand-appearance';
import { expandGradients, type GradientTarget, hasGradientFill } from './expand-gradients';
import { gradientMeshHook } from './gradient-mesh-hook';
import { expandShape } from './live-shape-commands';
import { outlineStroke } from './outline-stroke';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    expandGradient: { to: GradientTarget; steps: number };
  }
}

declarePreferences({ expandGradient: { to: 'steps', steps: 255 } });

interface ExpandForm {
  object: boolean;
  fill: boolean;
  stroke: boolean;
  gradientTo: GradientTarget;
  steps: number;
}

/** Expands the selected live objects. If there are none, opens a dialog that asks what to expand. */
export async function expandSelection(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  return editor.selectedNodes().some(isLiveNode) ? expandLiveObjects(app, editor) : expandDialog(app);
}

/** Returns the outermost live objects in the selection, including those in groups. */
function liveObjectsIn(editor: Editor): string[] {
  const { doc } = editor;
  const found = (node: Node): string[] =>
    isLiveNode(node) ? [node.id] : node.type === 'group' ? childRecords(doc, node).flatMap(found) : [];
  return editor.selectedNodes().flatMap(found);
}

/** Expands live objects in place. The groups around them stay selected. */
async function expandLiveObjectsIn(app: App, editor: Editor, step: UndoStep): Promise<void> {
  const { doc } = editor;
  if (!liveObjectsIn(editor).length) return;
  await withGeometryBusy(app, step.label, () => readyToExpand(doc, liveObjectsIn(editor)));
  addToStep(doc, step, () => {
    for (const id of liveObjectsIn(editor)) expandLive(doc, id);
  });
}

async function expandLiveObjects(app: App, editor: Editor): Promise<boolean> {
  const { doc } = editor;
  const live = () => editor.selectedNodes().flatMap(node => (isLiveNode(node) ? node.id : []));
  await withGeometryBusy(app, 'Expand', () => readyToExpand(doc, live()));
  doc.transact('Expand', () => {
    editor.select(live().flatMap(id => expandLive(doc, id)?.id ?? []));
  });
  return true;
}

function hasSelectedText(editor: Editor): boolean {
  const { doc } = editor;
  const isText = ({ type }: Node) => type === 'text';
  return editor.selectedNodes().some(node => isText(node) || doc.descendants(node.id).some(isText));
}

/** Asks whether to expand objects, fills and strokes, and does it as one undo step. */
async function expandDialog(app: App): Promise<boolean> {
  const { editor, prefs } = app;
  if (!editor) return false;
  const items = selectedPathItems(editor);
  const strokes = items.some(hasStroke);
  const gradients = items.some(hasGradientFill);
  const stored = prefs.get('expandGradient');
  const meshes = !!gradientMeshHook.createMeshFromPath;
  const answer = await app.dialogs.form<ExpandForm>({
    title: 'Expand',
    remember: ({ gradientTo: to, steps }) => gradients && prefs.set('expandGradient', { to, steps }),
    fields: [
      { type: 'heading', label: 'Expand' },
      { key: 'object', label: 'Object', type: 'checkbox', value: true },
      { key: 'fill', label: 'Fill', type: 'checkbox', value: true, inline: true },
      { key: 'stroke', label: 'Stroke', type: 'checkbox', value: strokes, inline: true },
      { type: 'heading', label: 'Expand Gradient To' },
      {
        key: 'gradientTo',
        label: 'Gradients become',
        type: 'radio',
        value: meshes ? stored.to : 'steps',
        options: [
          ...(meshes ? [{ value: 'mesh', label: 'Gradient Mesh' }] : []),
          { value: 'steps', label: 'Solid steps' },
        ],
        disabled: ({ fill }) => !gradients || !fill,
      },
      {
        key: 'steps',
        label: 'Number of steps',
        type: 'number',
        integer: true,
        value: stored.steps,
        min: 1,
        max: 1000,
        disabled: ({ fill, gradientTo }) => !gradients || !fill || gradientTo !== 'steps',
      },
    ],
  });
  if (!answer) return false;
  const step = undoStep('Expand');
  if (answer.object) {
    await expandLiveObjectsIn(app, editor, step);
    expandShape(editor, step);
    if (hasSelectedText(editor)) {
      const selected = editor.topSelection();
      await app.commands.run('type.createOutlines', step);
      // The strokes and gradients of all objects are expanded next.
      editor.select(selected);
    }
  }
  if (answer.stroke && strokes) await outlineStroke(app, step);
  if (answer.fill && gradients) await expandGradients(app, answer.gradientTo, answer.steps, step);
  return true;
}
