import { artworkReady } from '../../base/artwork-modules';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { ToolClass } from '../../editing/gestures/tool';

/** New text is measured at once, which needs the artwork modules. */
async function typeTools() {
  const [tools, further] = await Promise.all([
    import('./type-tool'),
    import('./further-type-tools'),
    artworkReady(),
  ]);
  return { ...tools, ...further };
}

export const TYPE_TOOLS: readonly ToolClass[] = [
  lazyTool(
    {
      id: 'type',
      label: 'Type Tool',
      shortcut: 'T',
      icon: 'tool-type',
      hint: 'Click to create point type | Drag to create area type | Click a path to type in or along it | Esc to finish',
      cursor: 'var(--cursor-type)',
    },
    async () => (await typeTools()).TypeTool,
  ),
  lazyTool(
    {
      id: 'area-type',
      label: 'Area Type Tool',
      icon: 'tool-area-type',
      hint: 'Click a closed path to flow type inside it | Drag to create a type area',
      cursor: 'var(--cursor-type)',
    },
    async () => (await typeTools()).AreaTypeTool,
  ),
  lazyTool(
    {
      id: 'type-on-path',
      label: 'Type on a Path Tool',
      icon: 'tool-type-on-path',
      hint: 'Click a path to place type along it | Drag the start bracket to move the type',
      cursor: 'var(--cursor-type)',
    },
    async () => (await typeTools()).TypeOnPathTool,
  ),
  lazyTool(
    {
      id: 'vertical-type',
      label: 'Vertical Type Tool',
      icon: 'tool-vertical-type',
      hint: 'Click to create vertical point type | Drag to create vertical area type',
      cursor: 'var(--cursor-type)',
    },
    async () => (await typeTools()).VerticalTypeTool,
  ),
];

/** Active after a port was pressed. Not shown in the tool bar. */
export const THREAD_TOOL: ToolClass = lazyTool(
  {
    id: 'thread-link',
    label: 'Thread Text',
    icon: 'tool-area-type',
    hint: 'Click or drag to make a linked frame | Click area type or a closed path to thread into it | Esc to cancel',
    cursor: 'copy',
    ownKeys: ['Escape'],
  },
  async () => (await import('../stories/thread-tool')).ThreadTextTool,
);

/** Registered after all other type tools. */
export const VERTICAL_FRAME_TOOLS: readonly ToolClass[] = [
  lazyTool(
    {
      id: 'vertical-area-type',
      label: 'Vertical Area Type Tool',
      icon: 'tool-vertical-area-type',
      hint: 'Click a closed path to flow vertical type inside it | Drag to create a vertical type area',
      cursor: 'var(--cursor-type)',
    },
    async () => (await typeTools()).VerticalAreaTypeTool,
  ),
  lazyTool(
    {
      id: 'vertical-type-on-path',
      label: 'Vertical Type on a Path Tool',
      icon: 'tool-vertical-type-on-path',
      hint: 'Click a path to stack upright type along it | Drag the start bracket to move the type',
      cursor: 'var(--cursor-type)',
    },
    async () => (await typeTools()).VerticalTypeOnPathTool,
  ),
];
