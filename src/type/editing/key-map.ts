import { IS_MAC } from '../../base/platform';
import type { TextAlign } from '../../core/document/text-types';
import { lineIndexOfChar } from '../../engines/type/layout/caret';
import { clusterEndAfter, clusterStartBefore } from '../../engines/type/layout/clusters';
import { paragraphIndexAt, paragraphRanges } from '../../engines/type/layout/paragraphs';
import { wordEndAfter, wordStartBefore } from '../../engines/type/layout/words';
import { isFunctionKey, shortcutFromEvent } from '../../shell/commands/shortcuts';
import { isCanvasOrNowhere } from '../../shell/ui/is-canvas-or-nowhere';
import { revealCaret } from './reveal-caret';
import type { TypeSession } from './type-session';

export type TypeToggle = 'underline' | 'bold' | 'italic' | 'super' | 'sub';

/** Changes of attributes that keys make; a direction is 1 or -1, and steps are counted in the preferences' units. */
export interface KeyActions {
  align(align: TextAlign): void;
  size(direction: number, steps: number): void;
  clearTracking(): void;
  clearScale(): void;
  toggle(attribute: TypeToggle): void;
  /** Kerning at the caret, or tracking of the range. */
  kern(direction: number, steps: number): void;
  leading(direction: number, steps: number): void;
  baseline(direction: number, steps: number): void;
  /** Leaves the text. */
  exit(): void;
}

/** Answers whether it has taken the key. */
export type TypeKeyHook = (session: TypeSession, event: KeyboardEvent) => boolean;

export const typeKeyHooks: TypeKeyHook[] = [];

/** Keys that change attributes, as `shortcutFromEvent` writes them. */
const ATTRIBUTE_KEYS: Readonly<Record<string, (actions: KeyActions) => void>> = {
  'mod+shift+l': actions => actions.align('left'),
  'mod+shift+c': actions => actions.align('center'),
  'mod+shift+r': actions => actions.align('right'),
  'mod+shift+j': actions => actions.align('justify'),
  'mod+shift+f': actions => actions.align('justify-all'),
  'mod+shift+.': actions => actions.size(1, 1),
  'mod+shift+,': actions => actions.size(-1, 1),
  'mod+alt+shift+.': actions => actions.size(1, 5),
  'mod+alt+shift+,': actions => actions.size(-1, 5),
  'mod+alt+q': actions => actions.clearTracking(),
  'mod+shift+x': actions => actions.clearScale(),
  'mod+shift+u': actions => actions.toggle('underline'),
  'mod+shift+b': actions => actions.toggle('bold'),
  'mod+shift+i': actions => actions.toggle('italic'),
  'mod+shift+=': actions => actions.toggle('super'),
  'mod+alt+shift+=': actions => actions.toggle('sub'),
  'alt+arrowleft': actions => actions.kern(-1, 1),
  'alt+arrowright': actions => actions.kern(1, 1),
  'mod+alt+arrowleft': actions => actions.kern(-1, 5),
  'mod+alt+arrowright': actions => actions.kern(1, 5),
  'alt+arrowup': actions => actions.leading(-1, 1),
  'alt+arrowdown': actions => actions.leading(1, 1),
  'mod+alt+arrowup': actions => actions.leading(-1, 5),
  'mod+alt+arrowdown': actions => actions.leading(1, 5),
  'alt+shift+arrowup': actions => actions.baseline(1, 1),
  'alt+shift+arrowdown': actions => actions.baseline(-1, 1),
  'mod+alt+shift+arrowup': actions => actions.baseline(1, 5),
  'mod+alt+shift+arrowdown': actions => actions.baseline(-1, 5),
};

/** Keys for the whole text and the clipboard. */
const SESSION_KEYS: Readonly<Record<string, (session: TypeSession) => void>> = {
  'mod+a': session => session.selectAll(),
  'mod+z': session => session.undo(),
  'mod+shift+z': session => session.undo(true),
  'mod+shift+v': session => void session.clipboardPaste({ plain: true }),
};
const CLIPBOARD_KEYS: Readonly<Record<string, (session: TypeSession) => unknown>> = {
  'mod+c': session => session.clipboardCopy(),
  'mod+x': session => session.clipboardCopy(true),
  'mod+v': session => session.clipboardPaste(),
};

/** In vertical text the arrows keep their meaning on the page: down is the next character. */
const VERTICAL_ARROWS: Record<string, string> = {
  ArrowDown: 'ArrowRight',
  ArrowUp: 'ArrowLeft',
  ArrowLeft: 'ArrowDown',
  ArrowRight: 'ArrowUp',
};

/** In a paragraph that runs from right to left, the next character is at the left. */
const TURNED_ARROWS: Record<string, string> = { ArrowLeft: 'ArrowRight', ArrowRight: 'ArrowLeft' };

/** What a key does while text is edited; answers whether that settles it. */
export function handleTypeKey(session: TypeSession, event: KeyboardEvent, actions: KeyActions): boolean {
  if (event.isComposing || event.keyCode === 229 || session.composing) return false;
  const inField = event.target === session.input;
  if (!inField && !isCanvasOrNowhere(event.target)) return false;
  if (typeKeyHooks.some(hook => hook(session, event))) return true;
  // AltGr types the characters on a key's third level, though it may report Ctrl and Alt.
  if (event.getModifierState('AltGraph')) return !inField && typeCharacter(session, event);
  const keys = shortcutFromEvent(event);
  // The field hears of the browser's own copying and pasting, which needs nobody's permission.
  if (inField && keys in CLIPBOARD_KEYS) return false;
  const change = ATTRIBUTE_KEYS[keys];
  const act = SESSION_KEYS[keys] ?? CLIPBOARD_KEYS[keys];
  if (change) change(actions);
  else if (act) void act(session);
  else if (!session.node || !(moveOrEdit(session, event, actions) || passOn(session, event, inField)))
    return false;
  if (!session.ended) revealCaret(session);
  return true;
}

/** The keys that move the caret, delete, break lines and leave. */
function moveOrEdit(session: TypeSession, event: KeyboardEvent, actions: KeyActions): boolean {
  const { caret, range } = session;
  const { text, vertical } = session.node!;
  const { shiftKey: extend, altKey: alt } = event;
  const mod = IS_MAC ? event.metaKey : event.ctrlKey;
  const pointed = (vertical && VERTICAL_ARROWS[event.key]) || event.key;
  const key = (session.runsFromRight && TURNED_ARROWS[pointed]) || pointed;
  switch (key) {
    case 'ArrowLeft':
      if (mod) session.move(wordStartBefore(text, caret), extend);
      else if (!extend && range.end > range.start) session.move(range.start);
      else session.move(caret && clusterStartBefore(text, caret), extend);
      return true;
    case 'ArrowRight':
      if (mod) session.move(wordEndAfter(text, caret), extend);
      else if (!extend && range.end > range.start) session.move(range.end);
      else session.move(clusterEndAfter(text, caret), extend);
      return true;
    case 'ArrowUp':
    case 'ArrowDown': {
      const direction = key === 'ArrowUp' ? -1 : 1;
      if (mod) session.move(paragraphEdge(text, caret, direction), extend);
      else if (session.layout?.lines.length) session.moveVertical(direction, extend);
      else session.move(direction < 0 ? 0 : text.length, extend);
      return true;
    }
    case 'Home':
      if (mod) session.move(0, extend);
      else session.moveToLineEdge('start', extend);
      return true;
    case 'End':
      if (mod) session.move(text.length, extend);
      else session.moveToLineEdge('end', extend);
      return true;
    case 'PageUp':
      session.move(frameEdge(session, -1), extend);
      return true;
    case 'PageDown':
      session.move(frameEdge(session, 1), extend);
      return true;
    case 'Backspace':
      session.deleteBackward(mod && IS_MAC ? 'line' : alt || mod ? 'word' : 'char');
      return true;
    case 'Delete':
      session.deleteForward(alt || mod ? 'word' : 'char');
      return true;
    case 'Enter':
      if (event.code === 'NumpadEnter') actions.exit();
      else session.insert('\n');
      return true;
    case 'Tab':
      session.insert('\t');
      return true;
    case 'Escape':
      actions.exit();
      return true;
  }
  return false;
}

/** Where the text of the next frame begins, or that of the caret's own one and then of the one before. */
function frameEdge({ layout, caret, endsLine, node }: TypeSession, direction: 1 | -1): number {
  const lines = layout?.lines ?? [];
  const own = (layout && lines[lineIndexOfChar(layout, caret, endsLine)]?.frame) ?? 0;
  if (direction > 0) return lines.find(({ frame = 0 }) => frame > own)?.start ?? node!.text.length;
  const startOf = (index: number) => lines.find(({ frame = 0 }) => frame === index)?.start ?? 0;
  return startOf(own) < caret ? startOf(own) : startOf(own - 1);
}

/** The end (or start) of the caret's paragraph, or of the next one when the caret stands there. */
function paragraphEdge(text: string, caret: number, direction: 1 | -1): number {
  const paragraphs = paragraphRanges(text);
  const index = paragraphIndexAt(text, caret);
  const { start, end } = paragraphs[index];
  if (direction > 0) return caret < end ? end : (paragraphs[index + 1]?.end ?? text.length);
  return caret > start ? start : (paragraphs[index - 1]?.start ?? 0);
}

/** Commands that paste, arrange, lock or select objects: their keys rest, or the text would be gone while one writes. */
const FOR_OBJECTS =
  /^(object|path|layer|blend|envelope|effect|paintRegions|symbol)\.|^edit\.paste(Front|Back|InPlace|All)$|^select\.(?!none)|^view\.(make|release)Guides$/;

/** Other commands keep their keys; characters typed beside the field go into the text all the same. */
function passOn(session: TypeSession, event: KeyboardEvent, inField: boolean): boolean {
  if ((IS_MAC ? event.metaKey : event.ctrlKey) || isFunctionKey(event)) {
    const command = session.app.commands.match(event);
    if (command && !FOR_OBJECTS.test(command)) void session.app.commands.run(command);
    return !!command;
  }
  return !inField && !event.ctrlKey && !event.metaKey && typeCharacter(session, event);
}

function typeCharacter(session: TypeSession, { key }: KeyboardEvent): boolean {
  if ([...key].length !== 1) return false;
  session.insert(key);
  session.focus();
  return true;
}
