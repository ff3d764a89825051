import { createText } from '../../core/document/create-node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { onTextCachesReset } from '../../engines/type/layout/hooks';
import { layoutText } from '../../engines/type/layout/layout';
import type { DimensionStyle } from './dimension-record';

/** Text widths in ems, by font and text. */
let widths = new Map<string, number>();
/** Replaced whenever fonts are added or removed, so that all labels are laid out again. */
let measured = {};

onTextCachesReset(() => {
  widths = new Map();
  measured = {};
});

export const labelMeasures = (): object => measured;

/**
 * Returns the size of a label. Caches the width of each digit, as labels change with every frame while an
 * object is dragged.
 */
export function measureDimensionLabel(
  text: string,
  { fontFamily, fontSize }: Pick<DimensionStyle, 'fontFamily' | 'fontSize'>,
): { w: number; h: number } {
  let ems = 0;
  for (const part of text.match(/\d|\D+/g) ?? []) ems += widthOf(part, fontFamily);
  return { w: ems * fontSize, h: fontSize };
}

function widthOf(text: string, fontFamily: string): number {
  const key = `${fontFamily}|${text}`;
  let width = widths.get(key);
  if (width === undefined) {
    const char = { ...CHAR_DEFAULTS, fontFamily, fontSize: 100 };
    // Measured between two characters, as trailing spaces have no width.
    const wide = (content: string) =>
      layoutText(createText(content, 0, 0, { char, para: { ...PARA_DEFAULTS } })).bounds.w / 100;
    width = wide(`0${text}0`) - wide('00') || text.length * 0.55;
    if (widths.size > 500) widths.clear();
    widths.set(key, width);
  }
  return width;
}
