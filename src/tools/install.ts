import { loadOnce } from '../base/load-once';
import './cursors.css';
import { lazyTool } from '../editing/gestures/lazy-tool';
import type { ToolClass } from '../editing/gestures/tool';
import type { App } from '../shell/app/app';
import { editingCommands } from './commands/editing-commands';
import { EllipseTool, RectangleTool, RoundedRectangleTool } from './drawing/box-shape-tools';
import { PenTool } from './drawing/pen-tool';
import { installProperties } from './properties/install';
import { DirectSelectionTool } from './selection/direct-selection-tool';
import { SelectionTool } from './selection/selection-tool';
import { HandTool } from './view/hand-tool';
import { ZoomTool } from './view/zoom-tool';

const transformDialog = loadOnce(() => import('./transform/transform-dialog'));

/** The built-in tools, in order of registration. Features add or replace tools later. */
const TOOL_CLASSES: readonly ToolClass[] = [
  SelectionTool,
  DirectSelectionTool,
  lazyTool(
    {
      id: 'group-selection',
      label: 'Group Selection Tool',
      icon: 'tool-group-selection',
      hint: 'Click to select an object inside a group | Click again to add the next group up',
      cursor: 'var(--cursor-direct)',
    },
    async () => (await import('./selection/group-selection-tool')).GroupSelectionTool,
  ),
  lazyTool(
    {
      id: 'lasso',
      label: 'Lasso Tool',
      shortcut: 'Q',
      icon: 'tool-lasso',
      hint: 'Drag around anchor points to select them | Shift to add | Option to subtract',
      cursor: 'var(--cursor-lasso)',
    },
    async () => (await import('./selection/lasso-tool')).LassoTool,
  ),
  PenTool,
  lazyTool(
    {
      id: 'add-anchor',
      label: 'Add Anchor Point Tool',
      shortcut: '=',
      icon: 'tool-add-anchor',
      hint: 'Click a path segment to add an anchor point',
      cursor: 'var(--cursor-pen-plus)',
    },
    async () => (await import('./drawing/anchor-tools')).AddAnchorPointTool,
  ),
  lazyTool(
    {
      id: 'delete-anchor',
      label: 'Delete Anchor Point Tool',
      shortcut: '-',
      icon: 'tool-delete-anchor',
      hint: 'Click an anchor point to delete it',
      cursor: 'var(--cursor-pen-minus)',
    },
    async () => (await import('./drawing/anchor-tools')).DeleteAnchorPointTool,
  ),
  lazyTool(
    {
      id: 'anchor-point',
      label: 'Anchor Point Tool',
      shortcut: 'Shift+C',
      icon: 'tool-anchor-point',
      hint: 'Click a smooth point to make it a corner | Drag a corner point to pull out handles | Drag a handle to split it',
      cursor: 'var(--cursor-convert)',
    },
    async () => (await import('./drawing/anchor-tools')).AnchorPointTool,
  ),
  lazyTool(
    {
      id: 'curvature',
      label: 'Curvature Tool',
      shortcut: 'Shift+`',
      icon: 'tool-curvature',
      hint: 'Click to add points along a smooth curve | Option+Click for a corner | Drag a point to move it | Esc to finish',
      cursor: 'var(--cursor-pen)',
    },
    async () => (await import('./drawing/curvature-tool')).CurvatureTool,
  ),
  lazyTool(
    {
      id: 'pencil',
      label: 'Pencil Tool',
      shortcut: 'N',
      icon: 'tool-pencil',
      hint: 'Drag to draw a freeform path | Hold Option at the end to close it | Drag near a selected path end to continue it',
      cursor: 'var(--cursor-pencil)',
    },
    async () => (await import('./freehand/pencil-tool')).PencilTool,
  ),
  lazyTool(
    {
      id: 'smooth',
      label: 'Smooth Tool',
      icon: 'tool-smooth',
      hint: 'Drag along a selected path to smooth it',
      cursor: 'var(--cursor-pencil)',
    },
    async () => (await import('./freehand/smooth-tool')).SmoothTool,
  ),
  lazyTool(
    {
      id: 'path-eraser',
      label: 'Path Eraser Tool',
      icon: 'tool-path-eraser',
      hint: 'Drag along a selected path to erase parts of it',
      cursor: 'var(--cursor-eraser)',
    },
    async () => (await import('./freehand/path-eraser-tool')).PathEraserTool,
  ),
  lazyTool(
    {
      id: 'paintbrush',
      label: 'Paintbrush Tool',
      shortcut: 'B',
      icon: 'tool-paintbrush',
      hint: 'Drag to paint a stroke with round caps | [ and ] change the stroke weight',
      cursor: 'var(--cursor-brush)',
    },
    async () => (await import('./freehand/paintbrush-tool')).PaintbrushTool,
  ),
  RectangleTool,
  RoundedRectangleTool,
  EllipseTool,
  lazyTool(
    {
      id: 'polygon',
      label: 'Polygon Tool',
      icon: 'tool-polygon',
      hint: 'Drag from the center to draw a polygon | Up/Down Arrow changes the number of sides | Shift keeps it upright',
    },
    async () => (await import('./drawing/polygon-and-star-tools')).PolygonTool,
  ),
  lazyTool(
    {
      id: 'star',
      label: 'Star Tool',
      icon: 'tool-star',
      hint:
        'Drag from the center to draw a star | Up/Down Arrow changes the number of points | Shift keeps it upright | ' +
        'Command keeps the inner radius | Option straightens the sides',
    },
    async () => (await import('./drawing/polygon-and-star-tools')).StarTool,
  ),
  lazyTool(
    {
      id: 'line',
      label: 'Line Segment Tool',
      shortcut: '\\',
      icon: 'tool-line',
      hint: 'Drag to draw a line | Shift constrains to 45 degrees | Option draws from the center | Click to enter a length',
    },
    async () => (await import('./drawing/line-tool')).LineSegmentTool,
  ),
  lazyTool(
    {
      id: 'arc',
      label: 'Arc Tool',
      icon: 'tool-arc',
      hint:
        'Drag to draw an arc | Shift for equal sides | Up/Down Arrow change the slope | X flips the slope, C closes the ' +
        'arc, F swaps the base axis',
    },
    async () => (await import('./drawing/arc-tool')).ArcTool,
  ),
  lazyTool(
    {
      id: 'spiral',
      label: 'Spiral Tool',
      icon: 'tool-spiral',
      hint:
        'Drag from the center to draw a spiral | Up/Down Arrow adds or removes segments | R reverses the winding | ' +
        'Command+Drag changes the decay',
    },
    async () => (await import('./drawing/spiral-tool')).SpiralTool,
  ),
  lazyTool(
    {
      id: 'rect-grid',
      label: 'Rectangular Grid Tool',
      icon: 'tool-rect-grid',
      hint: 'Drag to draw a grid | Up/Down Arrow changes rows, Left/Right columns | F/V skew the rows, X/C the columns',
    },
    async () => (await import('./drawing/grid-tools')).RectangularGridTool,
  ),
  lazyTool(
    {
      id: 'polar-grid',
      label: 'Polar Grid Tool',
      icon: 'tool-polar-grid',
      hint:
        'Drag to draw a polar grid | Up/Down Arrow changes rings, Left/Right dividers | X/C skew the rings, F/V the ' +
        'dividers',
    },
    async () => (await import('./drawing/grid-tools')).PolarGridTool,
  ),
  lazyTool(
    {
      id: 'rotate',
      label: 'Rotate Tool',
      shortcut: 'R',
      icon: 'tool-rotate',
      hint: 'Click to set the reference point | Drag to rotate | Shift for 45 degrees | Option+Click for exact values',
    },
    async () => (await import('./transform/transform-tools')).RotateTool,
  ),
  lazyTool(
    {
      id: 'reflect',
      label: 'Reflect Tool',
      shortcut: 'O',
      icon: 'tool-reflect',
      hint: 'Click to set the axis point | Drag to reflect across an axis | Shift for 45 degrees | Option+Click for exact values',
    },
    async () => (await import('./transform/transform-tools')).ReflectTool,
  ),
  lazyTool(
    {
      id: 'scale',
      label: 'Scale Tool',
      shortcut: 'S',
      icon: 'tool-scale',
      hint: 'Click to set the reference point | Drag to scale | Shift scales proportionally | Option+Click for exact values',
    },
    async () => (await import('./transform/transform-tools')).ScaleTool,
  ),
  lazyTool(
    {
      id: 'shear',
      label: 'Shear Tool',
      icon: 'tool-shear',
      hint: 'Click to set the reference point | Drag to shear | Shift constrains to the horizontal or vertical axis',
    },
    async () => (await import('./transform/transform-tools')).ShearTool,
  ),
  lazyTool(
    {
      id: 'free-transform',
      label: 'Free Transform Tool',
      shortcut: 'E',
      icon: 'tool-free-transform',
      hint: 'Drag a handle to scale | Drag outside a corner to rotate | Drag a side handle along its edge to shear',
      cursor: 'default',
    },
    async () => (await import('./free-transform/free-transform-tool')).FreeTransformTool,
  ),
  lazyTool(
    {
      id: 'reshape',
      label: 'Reshape Tool',
      icon: 'tool-reshape',
      hint: 'Drag a point on a selected path to reshape it | Shift+Click to select more anchor points | Option widens the falloff',
      cursor: 'default',
    },
    async () => (await import('./transform/reshape-tool')).ReshapeTool,
  ),
  lazyTool(
    {
      id: 'eyedropper',
      label: 'Eyedropper Tool',
      shortcut: 'I',
      icon: 'tool-eyedropper',
      hint: 'Click an object to copy its appearance to the selection | Option+Click to apply the current appearance to an object',
      cursor: 'var(--cursor-eyedropper)',
    },
    async () => (await import('./eyedropper/eyedropper-tool')).EyedropperTool,
  ),
  HandTool,
  lazyTool(
    {
      id: 'rotate-view',
      label: 'Rotate View Tool',
      shortcut: 'Shift+H',
      icon: 'tool-rotate-view',
      hint: 'Drag to rotate the view | Shift snaps to 15 degrees | Double-click to reset',
      cursor: 'var(--cursor-rotate)',
    },
    async () => (await import('./view/rotate-view-tool')).RotateViewTool,
  ),
  ZoomTool,
];

/** Registers the built-in tools, the editing commands and the Properties panel. */
export function installTools(app: App): unknown {
  for (const tool of TOOL_CLASSES) app.registerTool(tool);
  app.commands.register(editingCommands());
  app.dialogs.transform = async (kind, options) => {
    const { openTransformDialog } = await transformDialog();
    return openTransformDialog(app, kind, options);
  };
  return installProperties(app);
}
