import { pluralCount } from '../../../base/plural-count';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { onEnter } from '../../../shell/ui/on-enter';
import { selectField } from '../../../shell/ui/small-controls';
import { activeTypeSession } from '../../../type/attributes/type-targets';
import { FIND_SPECIAL_CODES, withCaretCodes } from './find-matches';
import { findNext, lastFind, matchElsewhere, replaceAll, replaceCurrent } from './find-text';
import './find-replace-dialog.css';

const SWITCHES = {
  matchCase: 'Match Case',
  wholeWord: 'Find Whole Word',
  includeLocked: 'Check Locked Layers',
  includeHidden: 'Check Hidden Layers',
  backwards: 'Search Backwards',
} as const;

const CODES = [
  { value: '', label: 'Special...' },
  ...FIND_SPECIAL_CODES.map(({ code, label }) => ({ value: code, label: `${label} (${code})` })),
];

/** Opens the Find and Replace dialog. Its settings are also used by the menu command Find Next. */
export async function openFindReplace(app: App): Promise<void> {
  if (!app.editor) return;
  lastFind.current = null;
  const selected = withCaretCodes(activeTypeSession(app)?.selectedText ?? '');
  const find = textField('Find', selected || lastFind.query, store);
  const replace = textField('Replace With', lastFind.replace, store);
  const switches = Object.entries(SWITCHES).map(([key, label]) => {
    const name = key as keyof typeof SWITCHES;
    const input = buildElement('input', { type: 'checkbox', checked: lastFind[name], onchange: store });
    return { name, input, el: buildElement('div.form-check', buildElement('label', input, label)) };
  });
  const status = buildElement('p.find-status', { role: 'status' });

  function store(): void {
    lastFind.query = find.input.value;
    lastFind.replace = replace.input.value;
    for (const { name, input } of switches) lastFind[name] = input.checked;
  }
  const showNext = (): void => {
    const result = findNext(app);
    const nothing = find.input.value ? 'No text objects to search.' : 'Enter text to find.';
    status.textContent = { found: matchElsewhere(app), none: 'No matches found.', empty: nothing }[result];
  };
  const replaceEvery = (): void => {
    const count = replaceAll(app);
    status.textContent = count ? `Replaced ${pluralCount(count, 'match', 'matches')}.` : 'No matches found.';
  };
  const button = (label: string, act: () => unknown) =>
    buildElement(
      'button.btn',
      {
        type: 'button',
        onclick: () => {
          store();
          void app.commands.attempt(act);
        },
      },
      label,
    );
  const next = button('Find Next', showNext);
  find.input.addEventListener(
    'keydown',
    onEnter(() => next.click()),
  );

  await app.dialogs.open({
    title: 'Find and Replace',
    hasPreview: true,
    body: buildElement(
      'div.dialog-form.find-form',
      buildElement('div.form-rows', find.el, replace.el),
      buildElement(
        'div.form-checks',
        switches.map(({ el }) => el),
      ),
      buildElement(
        'div.find-buttons',
        next,
        button('Replace', () => {
          if (replaceCurrent(app)) status.textContent = '';
          else showNext();
        }),
        button('Replace & Find', () => {
          replaceCurrent(app);
          showNext();
        }),
        button('Replace All', replaceEvery),
      ),
      status,
    ),
    buttons: [{ label: 'Done' }],
    // Typing continues at the match.
    onClose: () => activeTypeSession(app)?.focus(),
  });
}

/** Builds a text field with a menu of special characters. */
function textField(label: string, value: string, store: () => void) {
  const input = buildElement('input', {
    type: 'text',
    'aria-label': label,
    autocomplete: 'off',
    spellcheck: 'false',
    value,
    oninput: () => store(),
  });
  const codes = selectField(`Insert special character in ${label}`, CODES, '', code => {
    codes.set('');
    const end = input.selectionEnd ?? input.value.length;
    input.setRangeText(code, input.selectionStart ?? end, end, 'end');
    input.focus();
    store();
  });
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', label),
    buildElement('div.form-control', input, codes.el),
  );
  return { el, input };
}
