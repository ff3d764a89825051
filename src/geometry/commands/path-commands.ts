/*
 * Declares menu commands as plain data, so the shell can ask whether an entry applies before it
 * runs anything. Each entry pairs a test of the current app state with a handler that does the
 * work. Join, reverse and average-and-join use operations imported statically; the other handlers
 * first await a module through a dynamic import and then hand over the app or its editor. The
 * entries share no changing state here, only the loaders and two prepared conditions.
 */
import { loadOnce } from '../../base/load-once';
import { hasAppearanceStroke, isPathOrCompound } from '../../core/document/appearance';
import { averageAndJoin } from '../../editing/operations/average-anchors';
import { cachedSelectedPathItems } from '../../editing/operations/engine-shapes';
import { joinPaths } from '../../editing/operations/join-paths';
import { reversePathDirection } from '../../editing/operations/reverse-paths';
import { smoothablePaths } from '../../editing/operations/smoothable-paths';
import { isGradientPaint } from '../../engines/paint/gradient';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor, selectionHas } from '../../shell/commands/conditions';
import { hasStroke, somePathItem } from './edit-paths';
import { holdsLiveOrText } from './expandable';

/**
 * These loaders hold callbacks with dynamic imports, so the dialogs and heavier operations stay
 * out of this module's static imports. A handler has to await the loader before it can reach the
 * exported function.
 */
const averaging = loadOnce(() => import('./average-dialog'));
const smoothing = loadOnce(() => import('./smooth-dialog'));
const anchors = loadOnce(() => import('./anchor-commands'));
const outlines = loadOnce(() => import('./outline-stroke'));
const shapes = loadOnce(() => import('./live-shape-commands'));
const offset = loadOnce(() => import('./offset-path'));
const simplifying = loadOnce(() => import('./simplify-dialog'));
const dividing = loadOnce(() => import('./divide-below'));
const grid = loadOnce(() => import('./split-grid'));
const cleaning = loadOnce(() => import('./clean-up'));
const pixels = loadOnce(() => import('./pixel-perfect'));
const expanding = loadOnce(() => import('./expand-dialog'));

/**
 * Without a predicate the condition asks no more of a path item. It is built once and shared by
 * the entries for offsetting, adding anchors, splitting into a grid and pixel alignment.
 */
const somePath = somePathItem();
/**
 * One matching item is enough: a path that still carries a live shape, an item with a stroke, or
 * one with a gradient fill. A path with a plain solid fill, no stroke and no shape does not match.
 */
const someExpandable = somePathItem(
  item => (item.type === 'path' && item.shape) || hasStroke(item) || isGradientPaint(item.fill),
);

/** The commands of the Object menu that join, reshape, expand and clean up paths. */
export const PATH_COMMANDS: readonly Command[] = [
  {
    id: 'path.join',
    label: 'Join',
    shortcut: 'Mod+J',
    enabled: hasSelectedObjects,
    run: onEditor(joinPaths),
  },
  {
    id: 'path.average',
    label: 'Average...',
    shortcut: 'Alt+Mod+J',
    enabled: hasSelectedObjects,
    run: async app => (await averaging()).averageDialog(app),
  },
  {
    id: 'path.reverse',
    label: 'Reverse Path Direction',
    enabled: selectionHas(isPathOrCompound),
    run: onEditor(editor => reversePathDirection(editor)),
  },
  {
    id: 'path.averageJoin',
    label: 'Average & Join',
    shortcut: 'Alt+Shift+Mod+J',
    enabled: hasSelectedObjects,
    run: onEditor(averageAndJoin),
  },
  {
    id: 'path.smooth',
    label: 'Smooth...',
    // Yields null without an editor, which counts as disabled, and keeps the path search from
    // being called with null.
    enabled: ({ editor }) => editor && smoothablePaths(editor).length > 0,
    run: async app => (await smoothing()).smoothDialog(app),
  },
  {
    id: 'path.outlineStroke',
    label: 'Outline Stroke',
    // The first test looks at path items and the second at the selected objects themselves, so a
    // stroke that only the second one finds still enables the command.
    enabled: app =>
      somePathItem(item => hasStroke(item) || hasAppearanceStroke(item))(app) ||
      selectionHas(hasAppearanceStroke)(app),
    run: async app => (await outlines()).outlineStroke(app),
  },
  {
    id: 'path.offset',
    label: 'Offset Path...',
    enabled: somePath,
    run: async app => (await offset()).offsetPath(app),
  },
  {
    id: 'path.simplify',
    label: 'Simplify...',
    enabled: somePathItem(item => item.type === 'compound' || item.anchors.length > 2),
    run: async app => (await simplifying()).simplifyPaths(app),
  },
  {
    id: 'path.addAnchors',
    label: 'Add Anchor Points',
    enabled: somePath,
    run: onEditor(async editor => (await anchors()).addAnchorPoints(editor)),
  },
  {
    id: 'path.removeAnchors',
    label: 'Remove Anchor Points',
    // An entry whose set of anchors is empty has size 0 and does not count, so a map that merely
    // has keys leaves the command off.
    enabled: ({ editor }) => editor && [...editor.anchors.values()].some(({ size }) => size),
    run: async app => (await anchors()).removeAnchorPoints(app),
  },
  {
    id: 'path.divideBelow',
    label: 'Divide Objects Below',
    // Exactly one path item must be selected: both 0 and 2 turn the command off.
    enabled: ({ editor }) => editor && cachedSelectedPathItems(editor).length === 1,
    run: async app => (await dividing()).divideObjectsBelow(app),
  },
  {
    id: 'path.splitGrid',
    label: 'Split Into Grid...',
    enabled: somePath,
    run: async app => (await grid()).splitIntoGrid(app),
  },
  {
    id: 'path.cleanUp',
    label: 'Clean Up...',
    enabled: hasEditor,
    run: async app => (await cleaning()).cleanUpDialog(app),
  },
  {
    id: 'object.pixelPerfect',
    label: 'Make Pixel Perfect',
    enabled: somePath,
    run: async app => (await pixels()).makeSelectionPixelPerfect(app),
  },
  {
    id: 'object.expand',
    label: 'Expand...',
    // The editor is checked first because the search for live objects and text needs one, while
    // the prepared condition takes the whole app.
    enabled: app => !!app.editor && (holdsLiveOrText(app.editor) || someExpandable(app)),
    run: async app => (await expanding()).expandSelection(app),
  },
  {
    id: 'shape.expand',
    label: 'Expand Shape',
    enabled: somePathItem(item => item.type === 'path' && item.shape),
    run: onEditor(async editor => (await shapes()).expandShape(editor)),
  },
  {
    id: 'shape.convert',
    label: 'Convert to Shapes',
    enabled: somePathItem(item => item.type === 'path' && !item.shape),
    // Gets the app, whereas expanding a shape, from the same module, gets only the editor.
    run: async app => (await shapes()).convertToShapes(app),
  },
];
