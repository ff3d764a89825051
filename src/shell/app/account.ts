/*
 * Shows who is signed in, as a button with a menu, or else a button to sign in. Rendering replaces
 * the content of the account element, so it can be repeated whenever the user, picture or handlers
 * change.
 */
import type { MenuItem } from '../commands/menu-types';
import { popupMenu } from '../commands/popup-menu';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import type { App } from './app';

/**
 * Returns the name of the signed-in user. Returns null in a plain browser, whose local store has only a
 * placeholder account.
 */
export function accountName(app: App): string | null {
  // An offline account is ignored unless the global FabrioHost exists, in which case its name is
  // shown.
  const standIn = app.cirrane?.offline && !('FabrioHost' in globalThis);
  return app.user && !standIn ? app.user.username : null;
}

/** Shows the account button, or the sign-in button if signing in is possible. */
export function renderAccount(app: App): void {
  const name = accountName(app);
  // Compares with null because an empty name still counts as signed in; its button shows a
  // question mark if there is no picture.
  const button = name !== null ? accountButton(app, name) : app.onSignIn && signInButton(app);
  app.accountEl?.replaceChildren(...(button ? [button] : []));
}

function accountButton(app: App, name: string): HTMLElement {
  const button: HTMLElement = buildElement(
    'button.account-button',
    {
      type: 'button',
      'aria-label': `Account: ${name}`,
      'aria-haspopup': 'menu',
      'data-tip': name,
      onclick: () => openAccountMenu(app, button, name),
    },
    app.picture
      ? buildElement('img', { src: app.picture, alt: '', referrerPolicy: 'no-referrer' })
      : [...name][0]?.toUpperCase() || '?',
  );
  return button;
}

function signInButton(app: App): HTMLElement {
  return buildElement(
    'button.sign-in',
    { type: 'button', onclick: () => app.onSignIn?.() },
    icon('login', 14),
    'Sign in',
  );
}

function openAccountMenu(app: App, anchor: HTMLElement, name: string): void {
  const items: MenuItem[] = [{ type: 'cmd', label: `Signed in as ${name}`, enabled: false, checked: null }];
  // Signing out is offered only outside the "app" environment and if there is a handler for it.
  if (app.env !== 'app' && app.onSignOut)
    items.push(
      { type: 'sep' },
      { type: 'cmd', label: 'Sign out', enabled: true, checked: null, run: () => app.onSignOut?.() },
    );
  const { right, bottom } = anchor.getBoundingClientRect();
  // Places the menu 200 to the left of the button's right edge: an edge at 900 gives x 700.
  popupMenu(app, items, { x: right - 200, y: bottom + 4, anchor, label: 'Account' });
}
