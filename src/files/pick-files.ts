import { confirmDialog } from '../shell/ui/dialogs';

/**
 * Makes sure that the browser will show a file dialog, which it does only for a few seconds after a click. If
 * the program took longer to load, asks for another click. Returns false if the user cancels.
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

/** Lets the user choose files with the browser's own dialog. Returns an empty list if it is canceled. */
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
