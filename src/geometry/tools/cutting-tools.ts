import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { ToolClass } from '../../editing/gestures/tool';

/** The tools that cut, merge, erase and join paths, in the order of registration. */
export const CUTTING_TOOLS: readonly ToolClass[] = [
  lazyTool(
    {
      id: 'shape-builder',
      label: 'Shape Builder Tool',
      shortcut: 'Shift+M',
      icon: 'tool-shape-builder',
      hint: 'Drag across regions to merge them | Click a region to separate it | Option: drag or click to delete regions',
      cursor: 'var(--cursor-shape-builder)',
    },
    async () => (await import('./shape-builder-tool')).ShapeBuilderTool,
  ),
  lazyTool(
    {
      id: 'scissors',
      label: 'Scissors Tool',
      shortcut: 'C',
      icon: 'tool-scissors',
      hint: 'Click a path to split it at that point',
      cursor: 'var(--cursor-scissors)',
    },
    async () => (await import('./scissors-tool')).ScissorsTool,
  ),
  lazyTool(
    {
      id: 'knife',
      label: 'Knife',
      icon: 'tool-knife',
      hint:
        'Drag through filled shapes to cut them | Option: cut in a straight line | Cuts the selection, or everything ' +
        'under the cut when nothing is selected',
      cursor: 'var(--cursor-knife)',
    },
    async () => (await import('./knife-tool')).KnifeTool,
  ),
  lazyTool(
    {
      id: 'eraser',
      label: 'Eraser Tool',
      shortcut: 'Shift+E',
      icon: 'tool-eraser',
      hint:
        'Drag to erase | [ and ] change the size | Option+drag erases a rectangle | Erases the selection, or everything ' +
        'unlocked when nothing is selected',
    },
    async () => (await import('./eraser-tool')).EraserTool,
  ),
  lazyTool(
    {
      id: 'merge-brush',
      label: 'Merge Brush Tool',
      shortcut: 'Shift+B',
      icon: 'tool-merge-brush',
      hint: 'Paint filled shapes that merge with overlapping shapes of the same color | [ and ] change the size',
    },
    async () => (await import('./merge-brush-tool')).MergeBrushTool,
  ),
  lazyTool(
    {
      id: 'join',
      label: 'Join Tool',
      icon: 'tool-join',
      hint: 'Scrub over the gap between two open path ends to join them',
    },
    async () => (await import('./join-tool')).JoinTool,
  ),
];
