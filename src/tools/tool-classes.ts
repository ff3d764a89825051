import type { ToolClass } from './base/tool';
import { DirectSelectionTool } from './selection/direct-selection-tool';
import { GroupSelectionTool } from './selection/group-selection-tool';
import { LassoTool } from './selection/lasso-tool';
import { SelectionTool } from './selection/selection-tool';
import { ReflectTool, RotateTool, ScaleTool, ShearTool } from './transform/transform-tools';
import { EyedropperTool } from './view/eyedropper-tool';
import { HandTool } from './view/hand-tool';
import { RotateViewTool } from './view/rotate-view-tool';
import { ZoomTool } from './view/zoom-tool';

/**
 * The built-in tools in the order in which they are registered: selection, direct-selection, group-selection,
 * lasso, pen, add-anchor, delete-anchor, anchor-point, curvature, pencil, smooth, path-eraser, paintbrush,
 * rectangle, rounded-rectangle, ellipse, polygon, star, line, arc, spiral, rect-grid, polar-grid, rotate,
 * reflect, scale, shear, eyedropper, hand, rotate-view, zoom. Features add or replace tools afterwards.
 */
export const TOOL_CLASSES: readonly ToolClass[] = [
  SelectionTool,
  DirectSelectionTool,
  GroupSelectionTool,
  LassoTool,
  RotateTool,
  ReflectTool,
  ScaleTool,
  ShearTool,
  EyedropperTool,
  HandTool,
  RotateViewTool,
  ZoomTool,
];
