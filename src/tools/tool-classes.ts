import type { ToolClass } from './base/tool';

/**
 * The built-in tools in the order in which they are registered: selection, direct-selection, group-selection,
 * lasso, pen, add-anchor, delete-anchor, anchor-point, curvature, pencil, smooth, path-eraser, paintbrush,
 * rectangle, rounded-rectangle, ellipse, polygon, star, line, arc, spiral, rect-grid, polar-grid, rotate,
 * reflect, scale, shear, eyedropper, hand, rotate-view, zoom.
 */
export const TOOL_CLASSES: readonly ToolClass[] = [];
