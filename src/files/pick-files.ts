/** Lets the user choose files with the browser's own dialog; an empty list when it is cancelled. */
export function pickWithInput(accept: string, { multiple = true } = {}): Promise<File[]> {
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
