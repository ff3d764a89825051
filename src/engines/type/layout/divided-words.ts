import { meterOf } from './font-meter';
import type { CharMetrics } from './layout-types';
import { isJoinedScript } from './letter-joining';
import { endsWord } from './measure-paragraph';
import { widthInPoints } from './measure-text';

/**
 * Returns the measurements for a line that starts at `start`. If a word is divided there, its second part is
 * drawn separately and may have other ligatures than the whole word.
 */
export function measuresFrom(chars: CharMetrics, start: number): CharMetrics {
  const { text, sty, size, disp, perGlyph } = chars;
  if (!start || !chars.ligature || perGlyph?.[start]) return chars;
  // Letters of connected scripts, such as Arabic, keep their shapes in divided words.
  if (endsWord(text[start - 1]) || isJoinedScript(text[start])) return chars;
  let end = start;
  while (end < text.length && sty[end] === sty[start] && size[end] === size[start] && !endsWord(text[end]))
    end++;
  const characters = disp.slice(start, end);
  const changes = meterOf(sty[start]).joining(characters.join(''), characters);
  const [adv, ligature] = [chars.adv.slice(), chars.ligature.slice()];
  for (let i = start; i < end; i++) {
    const change = widthInPoints(changes?.[i - start] ?? 0, sty[start], size[start]);
    adv[i] += change - ligature[i];
    ligature[i] = change;
  }
  return { ...chars, adv, ligature };
}
