/*
 * Makes blends known to the app: icons, live kind, document hooks, tool, panel and commands. The
 * artwork, actions, dialog, tool and panel modules come in through dynamic imports. The document
 * callbacks have to answer at once, so they read the artwork module with `now` and cope with
 * getting nothing, while the commands are free to await their module. Which blends a command acts
 * on is decided by the selection helpers, so a selected object inside a blend counts for that
 * blend too.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { transformHooks } from '../../core/bounds/transform-hooks';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { Node, NodePatch } from '../../core/document/node';
import { leadingPaths } from '../../core/document/painted-members';
import { stepEndings } from '../../core/document/step-endings';
import type { Editor } from '../../core/editor/editor';
import type { Matrix } from '../../core/geometry/types';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { transformPaint } from '../../engines/paint/transform-paint';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { minTopSelection, onEditor } from '../../shell/commands/conditions';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { addIcons, type IconDrawing } from '../../shell/ui/icons';
import { isBlend } from './blend-options';
import { blendAndSpineSelection, selectedBlendGroups } from './selected-blends';

/**
 * Reading this with `now` can give nothing, hence the `?.` at each use and the fallback values for
 * generating and expanding.
 */
const artwork = artworkModule(() => import('./blend-artwork'));
/**
 * These are awaited before use, so they suit commands but not the synchronous callbacks of the
 * live kind.
 */
const actions = loadOnce(() => import('./blend-actions'));
const dialog = loadOnce(() => import('./blend-dialog'));

/** Installs blends, which create steps between objects. */
export function installBlends(app: App): void {
  addIcons(ICONS);
  registerLiveKind('blend', {
    label: '<Blend>',
    icon: 'tool-blend',
    test: isBlend,
    deps: () => [pathEffectState()],
    // Until the artwork module is there, the items are just the group's own children, without
    // steps between them; a node without children gives an empty list.
    generate: (doc, node) => now(artwork)?.generateBlend(doc, node) ?? { items: node.children ?? [] },
    release: (doc, node) => now(artwork)?.repaintSpines(doc, node),
    expand: (doc, node) => now(artwork)?.expandBlendGroup(doc, node.id) ?? null,
  });
  app.own(
    plug(transformHooks, moveSpineStyle),
    plug(objectKinds, BLENDS),
    plug(stepEndings, (...step) => now(artwork)?.repaintLoneSpines(...step)),
    plug(leadingPaths, node => node.type === 'path' && !!node.blendSpine),
  );
  // The id, label, shortcut, icon and hint stand outside the import, so they can be used without
  // loading the tool's module.
  app.registerTool(
    lazyTool(
      {
        id: 'blend',
        label: 'Blend Tool',
        shortcut: 'W',
        icon: 'tool-blend',
        hint: 'Click an object, then click another object to blend them | Option+Click for Blend Options',
      },
      async () => (await import('./blend-tool')).BlendTool,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'blend', title: 'Blend', icon: 'tool-blend' },
      async () => (await import('./blend-panel')).BlendPanel,
    ),
  );
  app.commands.register(COMMANDS);
}

const BLENDS: ObjectKind = {
  is: isBlend,
  // The ids refer to entries of `COMMANDS` and have to change together with them.
  bar: ({ cmdButton }) => [
    cmdButton('blend.options', 'Blend Options'),
    cmdButton('blend.expand', 'Expand'),
    cmdButton('blend.release', 'Release'),
  ],
};

/** Transforms the stored paint of a spine together with the spine. */
function moveSpineStyle(node: Node, matrix: Matrix, options: TransformOptions): NodePatch | null {
  // Null means that this hook has nothing to add to the transformation.
  if (node.type !== 'path' || !node.spineStyle) return null;
  // Only the two paints go through the matrix; the remaining fields are carried over as they are.
  // The patch holds a new `spineStyle` object, so the node's own one isn't modified.
  const { fill, stroke, ...kept } = node.spineStyle;
  const follow = (paint: typeof fill) => transformPaint(paint, matrix, null, options);
  return { spineStyle: { ...kept, fill: follow(fill), stroke: follow(stroke) } };
}

const blendIsSelected = ({ editor }: App) => selectedBlendGroups(editor).length > 0;

/** Returns a command that runs on the selected blends. */
const onBlends = (run: (editor: Editor, ids: string[]) => unknown) =>
  onEditor(editor => run(editor, selectedBlendGroups(editor)));

/**
 * `onBlends` works out the ids before the action module is awaited, so those commands act on the
 * blends that were selected when they started. The others hand over the editor or the app instead.
 */
const COMMANDS: Command[] = [
  {
    id: 'blend.make',
    label: 'Make',
    shortcut: 'Alt+Mod+B',
    enabled: minTopSelection(2),
    run: async app => (await actions()).makeBlend(app),
  },
  {
    id: 'blend.release',
    label: 'Release',
    shortcut: 'Alt+Shift+Mod+B',
    enabled: blendIsSelected,
    run: onEditor(async editor => (await actions()).releaseBlends(editor)),
  },
  {
    id: 'blend.options',
    label: 'Blend Options...',
    // This command has no `enabled` condition, so it doesn't depend on a selected blend.
    run: async app => (await dialog()).openBlendOptionsDialog(app),
  },
  {
    id: 'blend.replaceSpine',
    label: 'Replace Spine',
    // The result is an object or null and serves as the condition: exactly two selected objects,
    // in either order, one a blend and one a path with at least two anchors.
    enabled: ({ editor }) => blendAndSpineSelection(editor),
    run: onEditor(async editor => (await actions()).replaceBlendSpine(editor)),
  },
  {
    id: 'blend.reverseSpine',
    label: 'Reverse Spine',
    enabled: blendIsSelected,
    run: onBlends(async (editor, ids) => (await actions()).reverseBlendSpines(editor, ids)),
  },
  {
    id: 'blend.reverseFrontToBack',
    label: 'Reverse Front to Back',
    enabled: blendIsSelected,
    run: onBlends(async (editor, ids) => (await actions()).reverseBlendStacks(editor, ids)),
  },
  {
    id: 'blend.expand',
    label: 'Expand',
    enabled: blendIsSelected,
    run: async app => (await actions()).expandBlends(app),
  },
];

/**
 * Both orientation icons share this dashed curve and differ only in the three strokes across it.
 * `as const` keeps the entry a tuple instead of widening it to an array.
 */
const ARC = ['path', { d: 'M3 20.5Q12 15 21 20.5', 'stroke-dasharray': '2 2' }] as const;
const ICONS: Record<string, IconDrawing> = {
  'blend-orient-page': [['path', { d: 'M5 5v9M12 3v9M19 5v9' }], ARC],
  'blend-orient-path': [['path', { d: 'M2.75 6.1l4.5 7.8M12 3v9M21.25 6.1l-4.5 7.8' }], ARC],
  'blend-reverse-stack': [
    ['rect', { x: '3', y: '3', width: '10', height: '10', rx: '1' }],
    ['path', { d: 'M16 9h4a1 1 0 0 1 1 1v10a1 1 0 0 1-1 1H10a1 1 0 0 1-1-1v-4' }],
    ['path', { d: 'M17 3.5 21 6l-4 2.5M7 15.5 3 18l4 2.5', 'stroke-width': '1.5' }],
  ],
};
