import { line } from '../shell/ui/icon-parts';
import type { IconDrawing } from '../shell/ui/icons';

/** Icons for work on placed images. */
export const PICTURE_ICONS: Readonly<Record<string, IconDrawing>> = {
  'image-crop': [line('M7 2v15h15M2 7h15v15'), line('m7 17 4-4 3 3')],
  'image-mosaic': [line('M4 4h16v16H4zM4 9.3h16M4 14.7h16M9.3 4v16M14.7 4v16')],
  'pixel-perfect': [line('M4 4h16v16H4z'), line('M8 8h4v4H8zM12 12h4v4h-4z')],
  'image-embed': [
    line('M12 3v9m-3.5-3.5L12 12l3.5-3.5'),
    line('M8 6H5a2 2 0 0 0-2 2v11a2 2 0 0 0 2 2h14a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-3'),
  ],
};
