import { createText } from '../../core/document/create-node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { layoutText } from '../../engines/type/layout/layout';

/** Returns the width of a label at a font size. Estimates it while the font is loading. */
export function measureGraphLabel(text: string, size: number): number {
  const char = { ...CHAR_DEFAULTS, fontSize: size };
  const { lines } = layoutText(createText(text, 0, 0, { char, para: { ...PARA_DEFAULTS } }));
  return Math.max(0, ...lines.map(({ width }) => width)) || text.length * size * 0.55;
}
