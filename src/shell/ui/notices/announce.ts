/** How long the region stays empty, so that the same message is read out again. */
const PAUSE = 30;

/** How long a message stands before the next one takes its place: by then it has been taken up. */
const TURN = 200;

/** What a held key says again and again is old before it is heard, so that only the newest messages wait. */
const MOST_WAITING = 3;

/** For so long a message may still be unheard, in milliseconds. */
const RECENT = 1000;

const waiting: string[] = [];
let isSpeaking = false;
let last = { message: '', at: Number.NEGATIVE_INFINITY };

const region = (): HTMLElement | null => document.getElementById('live-region');

/** Speaks a message to assistive technology through the page's live region, after those that were said before it. */
export function announce(message: string): void {
  if (!region()) return;
  if (waiting.at(-1) !== message) waiting.push(message);
  if (waiting.length > MOST_WAITING) waiting.shift();
  if (!isSpeaking) speakNext();
}

/** Speaks once more what was said a moment ago, where the region went away with a dialog before that was heard. */
export function announceAgain(): void {
  if (performance.now() - last.at >= RECENT) return;
  waiting.unshift(last.message);
  if (!isSpeaking) speakNext();
}

function speakNext(): void {
  isSpeaking = waiting.length > 0;
  if (!isSpeaking) return;
  say('');
  setTimeout(() => {
    last = { message: waiting.shift()!, at: performance.now() };
    say(last.message);
    setTimeout(speakNext, TURN);
  }, PAUSE);
}

function say(text: string): void {
  const place = region();
  if (place) place.textContent = text;
}
