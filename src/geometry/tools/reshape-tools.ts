import { lazyTool, type ToolDescription } from '../../editing/gestures/lazy-tool';
import type { ToolClass } from '../../editing/gestures/tool';

const RESIZE = 'Option+drag before pressing resizes the brush';
const OPTIONS = 'Double-click the tool for options';

/** Returns a tool that distorts paths with a brush. All of them share one class and differ by id. */
function liquifyTool(
  tool: Pick<ToolDescription, 'id' | 'label' | 'shortcut'>,
  ...hints: string[]
): ToolClass {
  const description = { ...tool, icon: `tool-${tool.id}`, hint: hints.join(' | '), cursor: 'none' };
  return lazyTool(description, async () => {
    const { LiquifyTool } = await import('./liquify/liquify-tool');
    return class extends LiquifyTool {};
  });
}

/** The tools that distort and sketch shapes, in the order of registration. */
export const RESHAPE_TOOLS: readonly ToolClass[] = [
  liquifyTool(
    { id: 'warp', label: 'Warp Tool', shortcut: 'Shift+R' },
    'Drag to push paths along with the brush',
    RESIZE,
    OPTIONS,
  ),
  liquifyTool(
    { id: 'twirl', label: 'Twirl Tool' },
    'Hold or drag to swirl paths under the brush',
    RESIZE,
    OPTIONS,
  ),
  liquifyTool(
    { id: 'pucker', label: 'Pucker Tool' },
    'Hold or drag to pull paths toward the brush center',
    RESIZE,
  ),
  liquifyTool(
    { id: 'bloat', label: 'Bloat Tool' },
    'Hold or drag to push paths away from the brush center',
    RESIZE,
  ),
  liquifyTool(
    { id: 'scallop', label: 'Scallop Tool' },
    'Hold or drag to add curved scallops toward the brush center',
    RESIZE,
  ),
  liquifyTool(
    { id: 'crystallize', label: 'Crystallize Tool' },
    'Hold or drag to add spikes pointing away from the brush center',
    RESIZE,
  ),
  liquifyTool(
    { id: 'wrinkle', label: 'Wrinkle Tool' },
    'Hold or drag to add wrinkles to paths under the brush',
    RESIZE,
  ),
  lazyTool(
    {
      id: 'pin-warp',
      label: 'Pin Warp Tool',
      icon: 'tool-pin-warp',
      hint:
        'Drag a pin to bend the artwork | Click to add a pin | Option+click a pin to remove it | Drag the ring of a ' +
        'selected pin to turn it | Enter to finish',
    },
    async () => (await import('./pin-warp/pin-warp-tool')).PinWarpTool,
  ),
  lazyTool(
    {
      id: 'sketch-shape',
      label: 'Sketch Shape Tool',
      shortcut: 'Shift+N',
      icon: 'tool-sketch-shape',
      hint:
        'Draw a rough rectangle, ellipse, triangle, polygon or line to make a clean shape | Scribble over shapes to ' +
        'delete, punch out or merge them',
      cursor: 'var(--cursor-pencil)',
    },
    async () => (await import('./sketch/sketch-shape-tool')).SketchShapeTool,
  ),
];
