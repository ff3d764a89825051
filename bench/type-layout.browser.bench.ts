import { it } from 'vitest';
import { createText } from '../src/core/document/create-node';
import type { TextNode } from '../src/core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../src/core/document/node-defaults';
import { TextEngineHooks } from '../src/type/engine/hooks';
import { layoutText } from '../src/type/engine/layout';
import { replaceText } from '../src/type/engine/restyle-text';
import { loadFontFace, whenFontsIdle } from '../src/type/fonts/load-fonts';
import { loadHyphenationPatterns } from '../src/type/hyphenation/hyphenate';
import { medianTime, report } from './measure';

const SENTENCES = [
  'The compositor stands before his case and sets one letter after the other into the stick.',
  'When the line is full, he parts its words with thin and thick spaces until it is exactly as long as the measure.',
  'Every hyphenation, every awkward interval disturbs the evenness of the page.',
  'Nobody notices good typography; everybody is wearied by the other kind.',
];

/** 100 paragraphs of about 500 characters, no two of them alike. */
function storyText(): string {
  return Array.from({ length: 100 }, (_, p) =>
    Array.from({ length: 6 }, (_, s) => `${p * 7 + s} ${SENTENCES[(p * 5 + s * 3) % 4]}`).join(' '),
  ).join('\n');
}

/** Three frames high enough for the whole story; a changed head frame keeps its place among them. */
function threadOf(text: string): TextNode[] {
  const frame = (id: string, story: string, links: Partial<TextNode>) =>
    createText(story, 0, 0, {
      id,
      kind: 'area',
      width: 400,
      height: 4300,
      char: { ...CHAR_DEFAULTS },
      para: { ...TEXT_PARA_DEFAULTS, align: 'justify', hyphenate: true },
      ...links,
    });
  return [
    frame('a', text, { threadNext: 'b' }),
    frame('b', '', { threadPrev: 'a', threadNext: 'c' }),
    frame('c', '', { threadPrev: 'b' }),
  ];
}

it('sets a long story', async () => {
  await loadFontFace('Inter');
  await whenFontsIdle();
  await loadHyphenationPatterns('en-US');
  const text = storyText();
  let frames = threadOf(text);
  TextEngineHooks.story = () => frames;
  const setAll = () => frames.map(frame => layoutText(frame).lines.length);

  const whole = await medianTime(() => {
    frames = threadOf(text);
    setAll();
  });
  const middle = text.length >> 1;
  const keyPress = await medianTime(() => {
    const [head, ...rest] = frames;
    frames = [{ ...head, ...replaceText(head, middle, middle, 'x') }, ...rest];
    setAll();
  });
  const lookups = await medianTime(() => {
    for (let i = 0; i < 1000; i++) setAll();
  });
  report(`A story of ${text.length} characters on ${setAll().join(' + ')} lines in three frames`, [
    { name: 'a key press in its middle, against setting it all', ms: keyPress, baseline: whole, bound: 0.2 },
    { name: 'asking again 1,000 times, against setting it all', ms: lookups, baseline: whole, bound: 0.2 },
  ]);
});
