import { isLiveNode } from '../../core/document/live-kinds';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';

const ARRANGE_MENU: MenuSpec[] = [
  'object.bringToFront',
  'object.bringForward',
  'object.sendBackward',
  'object.sendToBack',
  '-',
  'object.sendToLayer',
];

/** What the actions ask about the selected nodes, gathered in one pass. */
interface SelectionFacts {
  count: number;
  /** The type that all of them have. */
  type: string | null;
  hasPlainGroup: boolean;
  hasClipGroup: boolean;
  hasPath: boolean;
  isShape: boolean;
}

/** Buttons for what people do most with the kind of objects that is selected. */
export function quickActions(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  const el = buildElement('div.quick-actions');
  let shown = '';
  return {
    el,
    refresh(editor) {
      const actions = actionsFor(app, editor);
      // A button that is being pressed isn't taken away for an equal one.
      const key = actions.flat().join('\n');
      if (key === shown) return;
      shown = key;
      el.replaceChildren(
        ...actions.map(([id, label]) => (id === 'arrange' ? arrangeButton(app) : button(app, id, label))),
      );
    },
  };
}

type Action = readonly [command: string, label: string];

function actionsFor(app: App, editor: Editor): Action[] {
  const { commands } = app;
  const top = editor.topSelection().length;
  const { count, type, hasPlainGroup, hasClipGroup, hasPath, isShape } = selectionFacts(editor);
  const candidates: (readonly [applies: boolean, command: string, label?: string])[] = [
    [top > 1, 'object.group', 'Group'],
    [top > 1, 'object.clipMake', 'Make Clipping Mask'],
    [hasPlainGroup, 'object.ungroup', 'Ungroup'],
    [hasPlainGroup, 'object.isolate', 'Isolate Group'],
    [hasClipGroup, 'object.clipRelease', 'Release Clipping Mask'],
    [type === 'text', 'type.createOutlines', 'Create Outlines'],
    [type === 'image', 'object.cropImage', 'Crop Image'],
    [type === 'image', 'trace.make', 'Trace Image'],
    [type === 'image', 'image.embed', 'Embed'],
    [type === 'instance', 'symbol.edit', 'Edit Symbol'],
    [type === 'instance', 'symbol.breakLink', 'Break Link'],
    [hasPath, 'path.offset', 'Offset Path'],
    [count === 1 && isShape, 'shape.expand', 'Expand Shape'],
    [type !== 'image', 'color.recolor', 'Recolor'],
    [true, 'object.lock', 'Lock'],
    [true, 'arrange'],
    [top === 1 && (type === 'path' || type === 'compound' || type === 'text'), 'select.globalEdit'],
  ];
  return candidates.flatMap(([applies, id, label]): Action[] => {
    if (!applies) return [];
    if (id === 'arrange') return [[id, id]];
    return commands.isEnabled(id) ? [[id, label ?? commands.label(id)]] : [];
  });
}

function selectionFacts(editor: Editor): SelectionFacts {
  return editor.memo('quickActions', () => {
    const nodes = [...editor.selection].flatMap(id => editor.doc.get(id) ?? []);
    const type = nodes[0]?.type ?? null;
    return {
      count: nodes.length,
      type: nodes.every(node => node.type === type) ? type : null,
      hasPlainGroup: nodes.some(isPlainGroup),
      hasClipGroup: nodes.some(node => node.type === 'group' && node.clip),
      hasPath: nodes.some(node => node.type === 'path' || node.type === 'compound'),
      isShape: nodes.some(node => node.type === 'path' && !!node.shape),
    };
  });
}

function isPlainGroup(node: Node): boolean {
  return node.type === 'group' && !node.clip && !isLiveNode(node) && !('blend' in node && node.blend);
}

function button(app: App, command: string, label: string): HTMLElement {
  return buildElement(
    'button.btn.small.block',
    { type: 'button', dataset: { command }, onclick: () => app.commands.run(command) },
    label,
  );
}

function arrangeButton(app: App): HTMLElement {
  const opener: HTMLElement = buildElement(
    'button.btn.small.block',
    {
      type: 'button',
      'aria-haspopup': 'menu',
      onclick: () => app.showMenuAt(opener, ARRANGE_MENU, 'Arrange'),
    },
    'Arrange',
    icon('chevron-down', 12),
  );
  return opener;
}
