/** Returns the glyph for a character code; undefined if the map has none. */
export type CharMap = (code: number) => number | undefined;

/**
 * Reads the character maps of a TrueType font, up to the first invalid one. Looks up codes in the data
 * without expanding the maps.
 */
export function readCmaps(view: DataView, table: number): Map<string, CharMap> {
  const maps = new Map<string, CharMap>();
  if (table < 0) return maps;
  try {
    for (let i = 0; i < view.getUint16(table + 2); i++) {
      const at = table + 4 + 8 * i;
      const map = readCharMap(view, table + view.getUint32(at + 4));
      if (map) maps.set(`${view.getUint16(at)},${view.getUint16(at + 2)}`, map);
    }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
  }
  return maps;
}

function readCharMap(view: DataView, at: number): CharMap | null {
  switch (view.getUint16(at)) {
    case 0:
      return code =>
        code >= 0 && code < 256 && at + 6 + code < view.byteLength ? view.getUint8(at + 6 + code) : undefined;
    case 4:
      return segments(view, at);
    case 6: {
      const first = view.getUint16(at + 6);
      const count = view.getUint16(at + 8);
      return code =>
        code >= first && code < first + count ? numberAt(view, at + 10 + 2 * (code - first)) : undefined;
    }
    case 12: {
      const count = Math.min(view.getUint32(at + 12), Math.floor((view.byteLength - at - 16) / 12));
      return code => {
        for (let i = 0, group = at + 16; i < count; i++, group += 12)
          if (code >= view.getUint32(group) && code <= view.getUint32(group + 4))
            return view.getUint32(group + 8) + code - view.getUint32(group);
        return undefined;
      };
    }
  }
  return null;
}

const numberAt = (view: DataView, at: number): number | undefined =>
  at + 2 <= view.byteLength ? view.getUint16(at) : undefined;

/**
 * Reads a map of code ranges. Each range has a number to add to its codes, or the position of a list of
 * glyphs.
 */
function segments(view: DataView, at: number): CharMap {
  const size = view.getUint16(at + 6);
  const [ends, starts] = [at + 14, at + 16 + size];
  const count = Math.min(size >> 1, Math.floor((view.byteLength - starts - 2 * size) / 2));
  return code => {
    if (code >= 0xffff) return undefined;
    for (let i = 0; i < count; i++) {
      const start = view.getUint16(starts + 2 * i);
      if (code > view.getUint16(ends + 2 * i) || code < start) continue;
      const delta = view.getUint16(starts + size + 2 * i);
      const place = starts + 2 * size + 2 * i;
      const offset = view.getUint16(place);
      const listed = offset ? numberAt(view, place + offset + 2 * (code - start)) : code;
      const gid = listed && (listed + delta) & 0xffff;
      if (gid) return gid;
    }
    return undefined;
  };
}
