import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { MAX_SIZE_ADVICE } from './save-dialogs';
import { classifyStorageError } from './store/storage-errors';
import './autosave-sign.css';

/**
 * Makes the sign that stands in the status bar for as long as unsaved work can't be put aside. The answered
 * function takes the newest failure, or null when all is well; a click on the sign tells the reason.
 */
export function autosaveSign(app: App): (failure: unknown) => void {
  let reason = '';
  const explain = () =>
    app.dialogs.alert({
      title: 'Autosave Is Not Working',
      message: `If Tessary ends now, unsaved changes are lost. Save your documents yourself. ${reason}`,
    });
  const sign = buildElement(
    'button.autosave-sign',
    { type: 'button', onclick: explain },
    icon('cloud-off', 14),
    'Autosave is not working',
  );
  return failure => {
    if (!failure) {
      sign.remove();
      return;
    }
    const { kind, message } = classifyStorageError(failure);
    reason = kind === 'format' ? MAX_SIZE_ADVICE : message;
    if (sign.isConnected) return;
    app.statusbar.el.lastElementChild!.before(sign);
    app.notify('Autosave is not working. Save your documents yourself.', { error: true, timeout: 8000 });
  };
}
