import type { DirectSelectionPlugin } from '../../tools/selection/direct-selection-hooks';
import { dimensionHandleDrag, hitDimensionHandle } from './handles';

/** Lets the Direct Selection tool drag the handles of selected dimensions. */
export const DIMENSION_DIRECT_SELECT_PLUGIN: DirectSelectionPlugin = {
  hover: ({ editor }, event) => editor && hitDimensionHandle(editor, event) && 'move',
  pointerDown({ app, editor }, event) {
    const handle = editor && hitDimensionHandle(editor, event);
    return handle && dimensionHandleDrag(app, editor, handle, event);
  },
};
