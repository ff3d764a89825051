import { averageDialog } from '../ui/average-dialog';
import { alertDialog, confirmDialog, showDialog } from '../ui/dialogs';
import { formDialog } from '../ui/form-dialog';
import type { App, AppDialogs } from './app';

/** The dialogs as the `App` offers them; the tools replace `transform`, which they own. */
export function appDialogs(app: App): AppDialogs {
  return {
    form: options => formDialog(app, options),
    confirm: confirmDialog,
    alert: alertDialog,
    open: showDialog,
    transform: () => Promise.resolve(undefined),
    average: () => averageDialog(app),
  };
}
