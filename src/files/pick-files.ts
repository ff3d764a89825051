import { confirmDialog } from '../shell/ui/dialogs';

/**
 * Whether the browser still shows a file dialog: it does so only for some seconds after a press, which a program that is
 * still loading may outlast. The user is then asked for another one; false when they cancel.
 */
export async function pressedJustNow(): Promise<boolean> {
  const press = navigator.userActivation;
  if (!press?.hasBeenActive || press.isActive) return true;
  const answer = await confirmDialog({
    title: 'Choose Files',
    message: 'Tessary is ready now. Go on to choose from the files of this computer.',
    okLabel: 'Choose Files...',
  });
  return answer === true;
}

/** Lets the user choose files with the browser's own dialog; an empty list when it is cancelled. */
export async function pickWithInput(accept: string, { multiple = true } = {}): Promise<File[]> {
  if (!(await pressedJustNow())) return [];
  return new Promise(resolve => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.multiple = multiple;
    input.hidden = true;
    const answer = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', answer, { once: true });
    input.addEventListener('cancel', answer, { once: true });
    document.body.append(input);
    input.click();
  });
}
