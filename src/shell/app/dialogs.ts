/*
 * Supplies the basic dialogs of the app. The module for forms is imported when a form is first
 * requested, so `form` is asynchronous, while `transform` throws right away when called.
 */
import { loadOnce } from '../../base/load-once';
import { alertDialog, confirmDialog, showDialog } from '../ui/dialogs';
import type { App, AppDialogs } from './app';

const formDialog = loadOnce(() => import('../ui/form-dialog'));

/** Returns the built-in dialogs. Features add their own. */
export function appDialogs(app: App): AppDialogs {
  return {
    form: async options => (await formDialog()).formDialog(app, options),
    confirm: confirmDialog,
    alert: alertDialog,
    open: showDialog,
    transform() {
      throw new Error('The transform tools, which bring these dialogs, are not installed');
    },
  };
}
