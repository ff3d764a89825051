import { setBrushCatalog } from './brush-catalog';
import { BRUSH_LIBRARIES, DEFAULT_BRUSHES } from './built-in/brush-libraries';

setBrushCatalog(() => ({ defaults: DEFAULT_BRUSHES, libraries: BRUSH_LIBRARIES }));
