import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isLiveNode } from '../../core/live/live-kinds';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { objectKindOf } from '../../shell/panels/object-kinds';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';

const ARRANGE_MENU: MenuSpec[] = [
  'object.bringToFront',
  'object.bringForward',
  'object.sendBackward',
  'object.sendToBack',
  '-',
  'object.sendToLayer',
];

/** Creates buttons for the most frequent actions on the selected kind of object. */
export function quickActions(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  const el = buildElement('div.quick-actions');
  let shown = '';
  return {
    el,
    refresh(editor) {
      const actions = actionsFor(app, editor);
      // Only replace changed buttons, because one may be pressed.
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
  const kinds = selectedKinds(editor);
  const has = (...wanted: string[]) => wanted.some(kind => kinds.has(kind));
  const only = (...wanted: string[]) => kinds.size > 0 && [...kinds].every(kind => wanted.includes(kind));
  const candidates: (readonly [applies: boolean, command: string, label?: string])[] = [
    [top > 1, 'object.group', 'Group'],
    [top > 1, 'object.clipMake', 'Make Clipping Mask'],
    [has('plain group'), 'object.ungroup', 'Ungroup'],
    [has('plain group'), 'object.isolate', 'Isolate Group'],
    [has('clip group'), 'object.clipRelease', 'Release Clipping Mask'],
    ...ownActions(editor),
    [has('path', 'shape', 'compound'), 'path.offset', 'Offset Path'],
    [editor.selection.size === 1 && has('shape'), 'shape.expand', 'Expand Shape'],
    [!only('image'), 'color.recolor', 'Recolor'],
    [true, 'object.lock', 'Lock'],
    [true, 'arrange'],
    [top === 1 && (only('path', 'shape') || only('compound') || only('text')), 'select.globalEdit'],
  ];
  return candidates.flatMap(([applies, id, label]): Action[] => {
    if (!applies) return [];
    if (id === 'arrange') return [[id, id]];
    return commands.isEnabled(id) ? [[id, label ?? commands.label(id)]] : [];
  });
}

/** Returns the actions of an object kind if only objects of this kind are selected. */
function ownActions(editor: Editor): [applies: boolean, command: string, label: string][] {
  const kinds = editor.summarize(
    'objectKinds',
    'all',
    nodes => new Set(nodes.map(objectKindOf)),
    parts => new Set(parts.flatMap(kinds => [...kinds])),
  );
  const [kind] = kinds;
  const actions = (kinds.size === 1 && kind?.actions) || {};
  return Object.entries(actions).map(([command, label]) => [true, command, label]);
}

/** Returns the kinds of the selected nodes, as far as the actions distinguish them. */
function selectedKinds(editor: Editor): ReadonlySet<string> {
  return editor.summarize(
    'quickActions',
    'all',
    nodes => new Set(nodes.map(kindOf)),
    parts => new Set(parts.flatMap(kinds => [...kinds])),
  );
}

function kindOf(node: Node): string {
  if (node.type === 'path') return node.shape ? 'shape' : 'path';
  if (node.type !== 'group') return node.type;
  if (node.clip) return 'clip group';
  return isLiveNode(node) ? 'live group' : 'plain group';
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
