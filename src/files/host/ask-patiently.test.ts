import { expect, test } from 'vitest';
import { askPatiently } from './ask-patiently';

test.each(['', 'x'])('long requests arrive letter by letter, wherever they are parted (%j)', async shift => {
  const request = { text: shift + '🖍'.repeat(400_000) };
  const answer = await askPatiently(async body => new Response(body), request);
  expect((await answer.text()) === JSON.stringify(request)).toBe(true);
});
