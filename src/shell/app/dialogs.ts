import { averageAnchors } from '../../tools/operations/average-anchors';
import { averageDialog } from '../ui/average-dialog';
import { alertDialog, confirmDialog, showDialog } from '../ui/dialogs';
import { formDialog } from '../ui/form-dialog';
import type { App, AppDialogs } from './app';

/** The dialogs that the `App` offers from the start; features add those that they own. */
export function appDialogs(app: App): AppDialogs {
  return {
    form: options => formDialog(app, options),
    confirm: confirmDialog,
    alert: alertDialog,
    open: showDialog,
    average: () => averageDialog(app, averageAnchors),
    transform: async () => undefined,
  };
}
