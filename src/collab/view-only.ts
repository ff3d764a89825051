/*
 * Keeps the user from changing a read-only document by wrapping the ways to act on it: commands,
 * the choice of a tool and temporary tools. These wrappers test the state at each call, so they
 * need no update. What is visible does: `refresh` brings the toolbar, the panels and the current
 * tool in line after a change of editor, chrome or role.
 */
import { wrap } from '../base/plug';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import './view-only.css';

declare module '../shell/app/app' {
  interface AppExtras {
    /** Whether a tool can be selected now. */
    canUseTool?(id: string): boolean;
  }
}

const TOOLS: ReadonlySet<string> = new Set(['hand', 'zoom', 'comment']);
const PANELS: ReadonlySet<string> = new Set(['comments', 'navigator', 'info', 'documentInfo']);
/**
 * The dot belongs to the pattern, so `view.x` matches but `viewer.x` doesn't.
 */
const COMMAND_PREFIXES = /^(view|window|panel|theme|help|comments|collab)\./;
/**
 * Commands that stay enabled besides those with a prefix above. A command in neither is disabled
 * in a read-only document, so a new one has to be added here to work there. Even a listed command
 * is disabled if its `edits` is set.
 */
const COMMANDS: ReadonlySet<string> = new Set([
  'file.new',
  'file.newFromTemplate',
  'file.newQuick',
  'file.open',
  'file.openLocal',
  'file.close',
  'file.closeAll',
  'file.save',
  'file.saveCopy',
  'file.invite',
  'file.shareReview',
  'file.exportAs',
  'file.exportScreens',
  'file.saveForWeb',
  'file.print',
  'file.documentInfo',
  'file.info',
  'file.people',
  'edit.copy',
  'edit.preferences',
  'edit.keyboardShortcuts',
  'object.exitIsolation',
]);

const isViewOnly = ({ editor }: App): boolean => !!editor?.doc.readOnly;

/** Whether a command leaves documents unchanged. */
const isViewOnlyCommand = (app: App, id: string): boolean =>
  (COMMANDS.has(id) || COMMAND_PREFIXES.test(id)) && !app.commands.get(id)?.edits;

/** Disables everything that would change a document which the user may only view or comment on. */
export function installViewOnlyGating(app: App): void {
  const mayComment = () => !!app.comments?.canComment();
  const canUseTool = (id: string) =>
    !isViewOnly(app) || (TOOLS.has(id) && (id !== 'comment' || mayComment()));
  app.canUseTool = canUseTool;
  wrap(app.commands, 'isEnabled', isEnabled => (id, argument) => {
    // A command can be aimed at another editor through its argument. The document of that editor
    // then decides, not that of the active one.
    const editor = (argument as { editor?: Editor } | undefined)?.editor ?? app.editor;
    return (!editor?.doc.readOnly || isViewOnlyCommand(app, id)) && isEnabled(id, argument);
  });
  wrap(app, 'setTool', setTool => id => {
    if (canUseTool(id)) setTool(id);
    else
      app.notify(
        mayComment()
          ? 'You can comment on this document but not edit it.'
          : 'This document is view only for you.',
      );
  });

  let was = false;
  const refresh = (): void => {
    const is = isViewOnly(app);
    // Nothing to do while documents stay editable. The first call after leaving a read-only one
    // must still run, to take off the class, the disabled marks and `inert`.
    if (!is && !was) return;
    was = is;
    app.root.classList.toggle('collab-view-only', is);
    for (const button of app.toolbar.list.querySelectorAll<HTMLElement>('[data-tools]')) {
      // A button can stand for several tools and stays usable if one of them is: `pen hand` passes
      // because of `hand`.
      const isUsable = button.dataset.tools!.split(' ').some(canUseTool);
      button.classList.toggle('collab-disabled', !isUsable);
      if (isUsable) button.removeAttribute('aria-disabled');
      else button.setAttribute('aria-disabled', 'true');
    }
    for (const [id, { el }] of app.dock.panels) el.inert = is && !PANELS.has(id);
    // `hand` is in `TOOLS`, so this passes the wrapper above without a notice.
    if (!canUseTool(app.toolId)) app.setTool('hand');
  };
  app.on('complete', () => {
    wrap(app.input, 'setTempTool', setTempTool => tool => {
      // A call without a tool has no id to test and is passed on.
      if (!tool || canUseTool(tool.id)) setTempTool(tool);
    });
    refresh();
  });
  app.on('chrome', refresh);
  app.on('active-editor', refresh);
  app.collab?.on('role', refresh);
}
