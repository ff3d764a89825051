import { createText } from '../../core/document/create-node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { onTextCachesReset } from '../../engines/type/layout/hooks';
import { layoutText } from '../../engines/type/layout/layout';
import type { DimensionStyle } from './dimension-record';

/** Widths by font and text, in ems. */
let widths = new Map<string, number>();
/** Another one as soon as fonts have come or gone, after which every label may be wider. */
let measured = {};

onTextCachesReset(() => {
  widths = new Map();
  measured = {};
});

export const labelMeasures = (): object => measured;

/**
 * The size of a label. Figures are measured one by one and remembered, since the labels of a drawing that is being
 * dragged read differently in every frame.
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
    // Spaces at the end of a line take no room, and so stand between two characters.
    const wide = (content: string) =>
      layoutText(createText(content, 0, 0, { char, para: { ...PARA_DEFAULTS } })).bounds.w / 100;
    width = wide(`0${text}0`) - wide('00') || text.length * 0.55;
    if (widths.size > 500) widths.clear();
    widths.set(key, width);
  }
  return width;
}
