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

/**
 * Actions for keys that change attributes. Directions are 1 or -1, and steps are multiples of the increments
 * in the preferences.
 */
export interface KeyActions {
  align(align: TextAlign): void;
  size(direction: number, steps: number): void;
  clearTracking(): void;
  clearScale(): void;
  toggle(attribute: TypeToggle): void;
  /** Changes the kerning at the caret, or the tracking of the selected range. */
  kern(direction: number, steps: number): void;
  leading(direction: number, steps: number): void;
  baseline(direction: number, steps: number): void;
  /** Ends text editing. */
  exit(): void;
}

/** Handles a key. Returns whether it was used. */
export type TypeKeyHook = (session: TypeSession, event: KeyboardEvent) => boolean;

export const typeKeyHooks: TypeKeyHook[] = [];

/** Keys that change attributes, in the format of `shortcutFromEvent`. */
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

/** In vertical text, arrow keys keep their directions: the down arrow moves to the next character. */
const VERTICAL_ARROWS: Record<string, string> = {
  ArrowDown: 'ArrowRight',
  ArrowUp: 'ArrowLeft',
  ArrowLeft: 'ArrowDown',
  ArrowRight: 'ArrowUp',
};

/** In right-to-left paragraphs, the next character is on the left. */
const TURNED_ARROWS: Record<string, string> = { ArrowLeft: 'ArrowRight', ArrowRight: 'ArrowLeft' };

/** Handles a key while text is edited. Returns whether it was used. */
export function handleTypeKey(session: TypeSession, event: KeyboardEvent, actions: KeyActions): boolean {
  if (event.isComposing || event.keyCode === 229 || session.composing) return false;
  const inField = event.target === session.input;
  if (!inField && !isCanvasOrNowhere(event.target)) return false;
  if (typeKeyHooks.some(hook => hook(session, event))) return true;
  // AltGr types additional characters, although some systems report it as Ctrl and Alt.
  if (event.getModifierState('AltGraph')) return !inField && typeCharacter(session, event);
  const keys = shortcutFromEvent(event);
  // The field gets the browser's own clipboard events, which need no permission.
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

/** Handles keys that move the caret, delete, insert line breaks, or end editing. */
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

/** Returns the start of the next frame's text, or going back, of the current and then the previous frame. */
function frameEdge({ layout, caret, endsLine, node }: TypeSession, direction: 1 | -1): number {
  const lines = layout?.lines ?? [];
  const own = (layout && lines[lineIndexOfChar(layout, caret, endsLine)]?.frame) ?? 0;
  if (direction > 0) return lines.find(({ frame = 0 }) => frame > own)?.start ?? node!.text.length;
  const startOf = (index: number) => lines.find(({ frame = 0 }) => frame === index)?.start ?? 0;
  return startOf(own) < caret ? startOf(own) : startOf(own - 1);
}

/** Returns the end or start of the caret's paragraph, or of the next one if the caret is already there. */
function paragraphEdge(text: string, caret: number, direction: 1 | -1): number {
  const paragraphs = paragraphRanges(text);
  const index = paragraphIndexAt(text, caret);
  const { start, end } = paragraphs[index];
  if (direction > 0) return caret < end ? end : (paragraphs[index + 1]?.end ?? text.length);
  return caret > start ? start : (paragraphs[index - 1]?.start ?? 0);
}

/** Commands for objects. Their shortcuts are off while text is edited, since they could replace it. */
const FOR_OBJECTS =
  /^(object|path|layer|blend|envelope|effect|paintRegions|symbol)\.|^edit\.paste(Front|Back|InPlace|All)$|^select\.(?!none)|^view\.(make|release)Guides$/;

/** Runs the shortcuts of other commands. Characters typed outside the field are inserted as well. */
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
