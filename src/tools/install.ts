import './cursors.css';
import type { App } from '../shell/app/app';
import { lazyTool } from './base/lazy-tool';
import type { ToolClass } from './base/tool';
import { AddAnchorPointTool, AnchorPointTool, DeleteAnchorPointTool } from './drawing/anchor-tools';
import { ArcTool } from './drawing/arc-tool';
import { EllipseTool, RectangleTool, RoundedRectangleTool } from './drawing/box-shape-tools';
import { CurvatureTool } from './drawing/curvature-tool';
import { PolarGridTool, RectangularGridTool } from './drawing/grid-tools';
import { LineSegmentTool } from './drawing/line-tool';
import { PenTool } from './drawing/pen-tool';
import { PolygonTool, StarTool } from './drawing/polygon-and-star-tools';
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
 * The built-in tools in the order in which they are registered. Features add or replace tools afterwards.
 */
const TOOL_CLASSES: readonly ToolClass[] = [
  SelectionTool,
  DirectSelectionTool,
  GroupSelectionTool,
  LassoTool,
  PenTool,
  AddAnchorPointTool,
  DeleteAnchorPointTool,
  AnchorPointTool,
  CurvatureTool,
  RectangleTool,
  RoundedRectangleTool,
  EllipseTool,
  PolygonTool,
  StarTool,
  LineSegmentTool,
  ArcTool,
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
  RectangularGridTool,
  PolarGridTool,
  RotateTool,
  ReflectTool,
  ScaleTool,
  ShearTool,
  EyedropperTool,
  HandTool,
  RotateViewTool,
  ZoomTool,
];

/** Registers the tools that the program always has, and the dialogs of the transform tools. */
export function installTools(app: App): void {
  for (const tool of TOOL_CLASSES) app.registerTool(tool);
  app.dialogs.transform = async (kind, options) => {
    const { openTransformDialog } = await import('./transform/transform-dialog');
    return openTransformDialog(app, kind, options);
  };
}
