import type { DirectSelectionPlugin } from '../../tools/selection/direct-selection-hooks';
import { dimensionToolSettings } from './dimension-choices';
import { dragDimensionHandle, hitDimensionHandle } from './handles';

/** Lets the Direct Selection tool drag the handles of selected dimensions. */
export const directDimensionPoints: DirectSelectionPlugin = {
  hover: ({ editor }, event) => editor && hitDimensionHandle(editor, event) && 'move',
  pointerDown({ app, editor }, event) {
    const handle = editor && hitDimensionHandle(editor, event);
    if (!handle) return null;
    const { associative } = dimensionToolSettings(app);
    return dragDimensionHandle(editor, handle, event, associative);
  },
};
