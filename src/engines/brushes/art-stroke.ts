/*
 * Lays brush artwork along each spine of a stroke, with its x running along the path and its y
 * across it. `artAlongPath` turns x into a distance along the path, and `besidePath` turns that
 * distance and an offset into a point. The `Bend` made from both is what `mapAnchorsThrough`
 * applies to the artwork's outlines.
 */
import { clamp } from '../../base/numbers';
import { seededRandom } from '../../base/random';
import { type Bend, mapAnchorsThrough } from './bend-anchors';
import { besidePath } from './beside-path';
import type { ArtBrush, BrushArt } from './brush';
import { anchorCount, artLength, mapBrushArt, orientedBrushArt } from './brush-art';
import { asBrushArt } from './brush-types';
import { evalVariation, strokeInput } from './brush-values';
import { strokeKeyColor } from './colorize';
import type { GenerateStroke } from './generate-stroke';
import { strokeSpines, strokeWeight } from './stroke-attributes';
import { profileStops } from './variable-width';
import { widthProfileAt, widthProfileMaxFactor } from './width-profile';

/** Bends a single piece of artwork along the whole length of each outline. */
export const artBrushStroke: GenerateStroke<ArtBrush> = (subpaths, attributes, brush, options) => {
  const given = asBrushArt(brush.art);
  if (!given) return [];
  const art = orientedBrushArt(given, brush.direction);
  const { bounds } = art;
  const middle = bounds.y + bounds.h / 2;
  const { widthProfile } = attributes;
  const widthsAt = widthProfileAt(widthProfile);
  // Drawn once for the whole stroke, so a random width doesn't jitter along it and the same seed
  // repeats the result.
  const draw = seededRandom(options.seed ?? 1)();
  const inputAt = strokeInput(brush, options.pressure);
  const weight = strokeWeight(attributes);
  const colors = { colorize: brush.colorize, strokeColor: strokeKeyColor(attributes.stroke) };

  return strokeSpines(subpaths).flatMap(({ spine }) => {
    const { length } = spine;
    const proportion = brush.scaling === 'proportional' ? length / artLength(art) : 1;
    // The width is a percentage of the stroke weight: 50 at weight 2 gives 1 without proportional
    // scaling. Negative widths count as 0, since they would mirror the artwork.
    const scaleAt = (s: number) => {
      const width = evalVariation(brush.width, inputAt(clamp(s / length, 0, 1), draw));
      return (Math.max(0, width) / 100) * weight * proportion;
    };
    const thickest = Math.max(...[0, 0.25, 0.5, 0.75, 1].map(place => scaleAt(place * length)));
    const thickness = bounds.h * thickest * widthProfileMaxFactor(widthProfile);
    const path = besidePath(spine, thickness / 2);
    const along = artAlongPath(art, brush, length, scaleAt(0));
    // These are path distances. They are mapped back to x below, because outlines are cut by their
    // x in the artwork.
    const breaks = [...path.breaks, ...profileStops(widthProfile, length)].filter(s => s > 0 && s < length);

    const bend: Bend = {
      place(x, y) {
        const s = along.place(x);
        // Positive heights lie to the left of the path and use the left profile width, negative
        // ones the right.
        const height = brush.flipAcross ? y - middle : middle - y;
        const { l, r } = widthsAt(clamp(s / length, 0, 1));
        const distance = height * scaleAt(s) * (height >= 0 ? l : r);
        return path.place(s, brush.overlap === 'adjust' ? path.withoutFold(s, distance) : distance);
      },
      turned: x => path.turned(along.place(x)),
      breaks: [...breaks.map(along.inverse), ...along.breaks],
      tolerance: clamp(thickness / 500, 0.002, 0.02),
    };
    options.claim?.(anchorCount(art));
    return mapBrushArt(
      art,
      (anchors, closed) => mapAnchorsThrough(anchors, closed, bend),
      colors,
      scaleAt(length / 2),
    );
  });
};

/** The distribution of artwork along a path. */
interface ArtSpread {
  /** Maps an x position in the artwork to a distance along the path. `inverse` is the opposite. */
  place(x: number): number;
  inverse(s: number): number;
  /** Positions where the stretching of the artwork changes. */
  breaks: readonly number[];
}

/**
 * With guides, the parts outside them keep `scale` and the part between fills the rest. Width 100,
 * guides 0.2 and 0.7, scale 0.5 and length 200 leave 200 - 50 * 0.5 = 175, a stretch of 3.5.
 */
function artAlongPath(art: BrushArt, brush: ArtBrush, length: number, scale: number): ArtSpread {
  const left = art.bounds.x;
  const width = artLength(art);
  const right = left + width;
  const flip = (x: number) => (brush.flipAlong ? left + right - x : x);
  const { start, end } = brush.guides;
  const [first, last] = [Math.min(start, end) * width, Math.max(start, end) * width];
  const rest = length - (first + width - last) * scale;
  // Spreads the artwork evenly if the fixed ends already fill the path or the guides coincide, as
  // `stretch` must be positive and finite.
  if (brush.scaling !== 'guides' || rest <= 0 || last - first < 1e-6)
    return {
      place: x => ((flip(x) - left) / width) * length,
      inverse: s => flip(left + (s / length) * width),
      breaks: [],
    };
  const stretch = rest / (last - first);
  return {
    place(x) {
      const d = flip(x) - left;
      if (d <= first) return d * scale;
      return d >= last ? length - (width - d) * scale : first * scale + (d - first) * stretch;
    },
    // Uses the limits of `place`, measured on the path. `flip` undoes itself, so it comes last
    // here and first there.
    inverse(s) {
      if (s <= first * scale) return flip(left + s / scale);
      if (s >= length - (width - last) * scale) return flip(right - (length - s) / scale);
      return flip(left + first + (s - first * scale) / stretch);
    },
    breaks: [flip(left + first), flip(left + last)],
  };
}
